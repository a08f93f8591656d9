/**
 * What the analyser knows of the model. While the text has mistakes, that is of the model
 * before them.
 */
import type { ComponentChildren } from "preact";
import { useRef } from "preact/hooks";
import type * as Project from "../state/project.ts";
import * as State_error from "../state/state_error.ts";

export function Last_model<Value>({
	project,
	finding: { answer, is_awaited },
	is_so_far = false,
	empty,
	children,
}: {
	project: Project.t;
	finding: Project.finding<Value>;
	/** Whether it is less exact than asked for, since nothing is there at the start yet. */
	is_so_far?: boolean;
	/** Says what would be here, if there is nothing to show. */
	empty: string;
	children: (value: Value) => ComponentChildren;
}) {
	// While another answer is awaited, it isn't known whether that will be less exact.
	const was_so_far = useRef(false);
	if (!is_awaited) was_so_far.current = is_so_far;
	const is_former = State_error.has_mistakes(project);
	const shown = answer?.kind === "Ok" && children(answer.value);
	const title = is_former
		? "From the last model without mistakes"
		: was_so_far.current &&
			"All that the model names: no %init: puts anything there yet";
	return (
		<div class={is_former ? "view former" : "view"}>
			{title && shown && <p class="row place">{title}</p>}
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
