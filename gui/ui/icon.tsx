/** Small signs on buttons. They have no name: the button has one. */
const shapes = {
	start: "M2 1 9 5 2 9z",
	pause: "M1.5 1h2.5v8H1.5zM6 1h2.5v8H6z",
	stop: "M1.5 1.5h7v7h-7z",
	add: "M4.4 1h1.2v3.4H9v1.2H5.6V9H4.4V5.6H1V4.4h3.4z",
	menu: "M1 1.5h8v1H1zM1 4.5h8v1H1zM1 7.5h8v1H1z",
	close:
		"M2.1 1.2 5 4.1l2.9-2.9.9.9L5.9 5l2.9 2.9-.9.9L5 5.9 2.1 8.8l-.9-.9L4.1 5 1.2 2.1z",
	first: "M1.6 1.5h1.2v7H1.6zM8 1.5 8.9 2.4 6.3 5l2.6 2.6-.9.9L4.5 5z",
	previous: "M6.4 1.5 7.3 2.4 4.7 5l2.6 2.6-.9.9L2.9 5z",
	next: "M3.6 1.5 2.7 2.4 5.3 5 2.7 7.6l.9.9L7.1 5z",
	wide: "M0 5 3 2v2.4h4V2l3 3-3 3V5.6H3V8z",
	up: "M5 2.5 9 6.9l-.9.9L5 4.4 1.9 7.8 1 6.9z",
	down: "M5 7.5 1 3.1l.9-.9L5 5.6l3.1-3.4.9.9z",
} as const;

/**
 * The paths are drawn in the units of the viewBox, 0 to 10 both ways, so a new sign has to fit in
 * that square. Screen readers skip it because of aria-hidden, so a button that holds nothing else
 * needs an aria-label.
 */
export const Icon = ({ shape }: { shape: keyof typeof shapes }) => (
	<svg class="icon" viewBox="0 0 10 10" aria-hidden="true">
		<path d={shapes[shape]} />
	</svg>
);
