/** A button that opens more about its subject, beside it. A click elsewhere or Escape closes it. */
import { useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useId } from "preact/hooks";

export function Popover({
	name,
	label = name,
	disabled = false,
	children,
}: {
	/** What it opens. */
	name: string;
	/** What the button shows, if that is more than the name. */
	label?: ComponentChildren;
	disabled?: boolean;
	/** Is made when it opens, and told how to close it. */
	children: (close: () => void) => ComponentChildren;
}) {
	const id = useId();
	const shown = useSignal(false);
	return (
		<>
			<button
				type="button"
				class="quiet"
				aria-haspopup="dialog"
				disabled={disabled}
				popovertarget={id}
			>
				{label}
			</button>
			<div
				id={id}
				role="dialog"
				aria-label={name}
				popover="auto"
				onBeforeToggle={({ newState }) => {
					shown.value = newState === "open";
				}}
			>
				{shown.value &&
					children(() => document.getElementById(id)?.hidePopover())}
			</div>
		</>
	);
}
