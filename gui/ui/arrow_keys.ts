/** In a group of which only one part is reached with Tab, the arrow keys lead to the others. */

/** Which of its neighbours a key leads to; -1 is the last one. */
const steps: Record<string, (index: number) => number> = {
	ArrowLeft: (index) => index - 1,
	ArrowUp: (index) => index - 1,
	ArrowRight: (index) => index + 1,
	ArrowDown: (index) => index + 1,
	Home: () => 0,
	End: () => -1,
};

/** Gives the focus to the one that the key leads to, and answers it. */
export function follow<part extends HTMLElement | SVGElement>(
	event: KeyboardEvent,
	group: readonly part[],
): part | undefined {
	const step = steps[event.key];
	const index = group.indexOf(event.target as part);
	if (step === undefined || index < 0) return;
	event.preventDefault();
	const next = group.at(step(index) % group.length);
	next?.focus();
	return next;
}
