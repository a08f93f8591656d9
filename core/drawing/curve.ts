/** Curves through points, written as the paths of a drawing. */

/**
 * It has a gap wherever a point has no place. Each piece has its first point twice, so
 * that a point between two gaps is seen.
 */
export function line(xs: readonly number[], ys: readonly number[]): string {
	const path: string[] = [];
	let is_gap = true;
	xs.forEach((x, i) => {
		const was_gap = is_gap;
		is_gap = !Number.isFinite(x + ys[i]);
		if (is_gap) return;
		if (was_gap) path.push("M", pixels(x), pixels(ys[i]));
		path.push(pixels(x), pixels(ys[i]));
	});
	return path.join(" ");
}

/**
 * Which points a curve needs if nobody can tell those within one strip of the sheet apart:
 * the highest and the lowest of each strip, and the last of all. Gaps stay.
 */
export function peaks(
	strips: readonly number[],
	value: (point: number) => number,
): readonly number[] {
	const points: number[] = [];
	const last = strips.length - 1;
	for (let point = 0; point <= last; point++) {
		let highest = point;
		let lowest = point;
		let max = value(point);
		let min = max;
		while (point + 1 < last && strips[point + 1] === strips[point]) {
			const next = value(point + 1);
			if (Number.isNaN(next - min)) break;
			point++;
			if (next > max) {
				max = next;
				highest = point;
			} else if (next < min) {
				min = next;
				lowest = point;
			}
		}
		points.push(Math.min(highest, lowest));
		if (highest !== lowest) points.push(Math.max(highest, lowest));
	}
	return points;
}

const pixel_texts = new Map<number, string>();

/** To a tenth. Most of the time for a plot would go into writing the same few thousand numbers. */
function pixels(length: number): string {
	const tenths = Math.round(10 * length);
	let text = pixel_texts.get(tenths);
	if (text === undefined) {
		text = String(tenths / 10);
		pixel_texts.set(tenths, text);
	}
	return text;
}

/** Around the place of a point. */
const outlines = [
	"m-3 0a3 3 0 1 0 6 0a3 3 0 1 0-6 0",
	"m-2.6-2.6h5.2v5.2h-5.2z",
	"m0-3.8l3.8 3.8l-3.8 3.8l-3.8-3.8z",
	"m0-3.6l3.6 6.2h-7.2z",
	"m0 3.6l3.6-6.2h-7.2z",
	"m-1.1-3.4h2.2v2.3h2.3v2.2h-2.3v2.3h-2.2v-2.3h-2.3v-2.2h2.3z",
	"m-3.4-1.9l3.4-1.9l3.4 1.9v3.8l-3.4 1.9l-3.4-1.9z",
] as const;

export function marks(
	xs: readonly number[],
	ys: readonly number[],
	shape: number,
): string {
	const outline = outlines[shape % outlines.length];
	const path: string[] = [];
	xs.forEach((x, i) => {
		if (Number.isFinite(x + ys[i]))
			path.push("M", pixels(x), pixels(ys[i]), outline);
	});
	return path.join(" ");
}

export type point = { readonly x: number; readonly y: number };

/** From one point to another, bent by so much to the right, or else to the left. */
export function bent(from: point, to: point, by: number): string {
	const across = to.x - from.x;
	const down = to.y - from.y;
	const share = by / (Math.hypot(across, down) || 1);
	const x = (from.x + to.x) / 2 - share * down;
	const y = (from.y + to.y) / 2 + share * across;
	return ["M", from.x, from.y, "Q", x, y, to.x, to.y]
		.map((part) => (typeof part === "number" ? pixels(part) : part))
		.join(" ");
}
