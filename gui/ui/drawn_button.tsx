/** A part of a drawing that can be pressed: the browser's own buttons have no place there. */
import type { ComponentChildren } from "preact";

/** Which of its neighbours a key leads to; -1 is the last one. */
const steps: Record<string, (index: number) => number> = {
	ArrowLeft: (index) => index - 1,
	ArrowUp: (index) => index - 1,
	ArrowRight: (index) => index + 1,
	ArrowDown: (index) => index + 1,
	Home: () => 0,
	End: () => -1,
};

/** Goes to another button of the same group, or presses the one that has the focus. */
function follow_key(event: KeyboardEvent, press: () => void): void {
	const button = event.currentTarget as SVGElement;
	const step = steps[event.key];
	if (event.key === "Enter" || event.key === " ") press();
	else if (step === undefined) return;
	else {
		const group = [...(button.parentElement?.children ?? [])];
		const next = group.at(step(group.indexOf(button)) % group.length);
		if (next instanceof SVGElement) next.focus();
	}
	event.preventDefault();
}

export const Drawn_button = ({
	name,
	press,
	point_at,
	is_first = true,
	is_pressed,
	class: look,
	x = 0,
	y = 0,
	children,
}: {
	name: string;
	press: () => void;
	/** Is called when somebody points at it, or comes to it with the keyboard. */
	point_at?: () => void;
	/** The arrow keys lead from the first button of a group to the others. */
	is_first?: boolean;
	is_pressed?: boolean;
	class?: string;
	x?: number;
	y?: number;
	children: ComponentChildren;
}) => (
	// biome-ignore lint/a11y/useSemanticElements: a drawing can't hold other buttons
	<g
		role="button"
		class={look}
		tabindex={is_first ? 0 : -1}
		aria-label={name}
		aria-pressed={is_pressed}
		transform={`translate(${x} ${y})`}
		onClick={press}
		onKeyDown={(event) => follow_key(event, press)}
		onMouseEnter={point_at}
		onFocus={({ currentTarget }) => {
			if (currentTarget.matches(":focus-visible")) point_at?.();
		}}
	>
		{children}
	</g>
);
