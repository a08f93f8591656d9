/**
 * What the analyser knows of the model. While the text has mistakes, that is of the model
 * before them.
 */
import type { ComponentChildren } from "preact";
import type * as Project from "../state/project.ts";
import * as State_error from "../state/state_error.ts";

export function Last_model<Value>({
	project,
	finding: { answer, is_awaited },
	empty,
	children,
}: {
	project: Project.t;
	finding: Project.finding<Value>;
	/** Says what would be here, if there is nothing to show. */
	empty: string;
	children: (value: Value) => ComponentChildren;
}) {
	const is_former = State_error.has_mistakes(project);
	const shown = answer?.kind === "Ok" && children(answer.value);
	return (
		<div class={is_former ? "view former" : "view"}>
			{is_former && shown && (
				<p class="row">From the last model without mistakes</p>
			)}
			{shown ||
				(answer?.kind === "Error" ? (
					<p class="empty" role="alert">
						<span class="bad">The analyser has failed.</span> It starts anew
						with the next change of the model.
					</p>
				) : (
					<p class={is_awaited ? "empty late" : "empty"}>
						{is_awaited ? "The analyser is at work…" : empty}
					</p>
				))}
			{is_awaited && shown && (
				<p class="remark late">The analyser is at work…</p>
			)}
		</div>
	);
}
