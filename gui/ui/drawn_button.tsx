/** A part of a drawing that can be pressed: the browser's own buttons have no place there. */
import type { ComponentChildren, TargetedKeyboardEvent } from "preact";
import * as Arrow_keys from "./arrow_keys.ts";

/** Goes to another button of the same group, or presses the one that has the focus. */
function follow_key(
	event: TargetedKeyboardEvent<SVGGElement>,
	press: () => void,
): void {
	if (event.key === "Enter" || event.key === " ") {
		press();
		event.preventDefault();
	} else {
		const group = event.currentTarget.parentElement?.children ?? [];
		Arrow_keys.follow(event, [...group] as SVGElement[]);
	}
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
