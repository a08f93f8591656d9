/** A line in model syntax. A click on a message about it selects what is meant. */
import { useSignalEffect } from "@preact/signals";
import { useRef } from "preact/hooks";
import type * as Project from "../state/project.ts";

export function Model_field({
	project,
	field,
	name,
	is_name_shown = true,
	text,
	proposal,
	disabled = false,
	change,
}: {
	project: Project.t;
	field: Project.field;
	name: string;
	is_name_shown?: boolean;
	text: string;
	/** Shown in grey while nothing is typed. */
	proposal: string;
	disabled?: boolean;
	change: (text: string) => void;
}) {
	const input = useRef<HTMLInputElement>(null);
	useSignalEffect(() => {
		const selected = project.to_select.value;
		if (selected?.field !== field || input.current === null) return;
		const { from, to } = selected.range;
		project.to_select.value = undefined;
		input.current.focus();
		input.current.setSelectionRange(from.chr, to.chr);
	});
	return (
		<label class="rest">
			{is_name_shown && name}
			<input
				ref={input}
				class="rest code"
				aria-label={name}
				spellcheck={false}
				value={text}
				placeholder={proposal}
				disabled={disabled}
				onInput={({ currentTarget }) => change(currentTarget.value)}
			/>
		</label>
	);
}
