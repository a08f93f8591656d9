/** Numbers for people who watch them change: no more digits than the eye can follow. */

const steady = new Intl.NumberFormat("en", {
	maximumFractionDigits: 1,
	maximumSignificantDigits: 3,
	roundingPriority: "morePrecision",
});

const short = new Intl.NumberFormat("en", {
	notation: "compact",
	maximumSignificantDigits: 2,
});

const narrow_space = "\u202f";

/** `62.4`, `1 204 331` */
export const print = (number: number): string =>
	steady.format(number).replaceAll(",", narrow_space);

/** `2.1 M` */
export const print_short = (number: number): string =>
	short.format(number).replace(/(?=[A-Z])/, narrow_space);
