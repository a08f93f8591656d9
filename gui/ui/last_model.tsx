/** What is known of the model. While the text has mistakes, that is of the model before them. */
import type { ComponentChildren } from "preact";
import type * as Project from "../state/project.ts";
import * as State_error from "../state/state_error.ts";

export function Last_model({
	project,
	children,
}: {
	project: Project.t;
	children: ComponentChildren;
}) {
	const is_former = State_error.has_mistakes(project);
	return (
		<div class={is_former ? "view former" : "view"}>
			{is_former && <p class="row">From the last model without mistakes</p>}
			{children}
		</div>
	);
}
