/**
 * Influences as they lie in a circle of rules. Each rule has an arc as long as all that it
 * does and that is done to it, and every influence leads from one arc to another. Of the
 * millions of pairs that thousands of rules make, hardly any influence each other: only
 * those are looked at.
 */

export type influence = {
	readonly from: number;
	readonly to: number;
	/** Never 0. */
	readonly value: number;
};

/** In radians, clockwise from the top. */
export type arc = { readonly startAngle: number; readonly endAngle: number };

export type chord = {
	readonly influence: influence;
	readonly source: arc;
	readonly target: arc;
};

const size = ({ value }: influence): number => Math.abs(value);

/** `gap` says how wide it is between so many arcs. Chords come with the greatest first. */
export function make(
	influences: readonly influence[],
	gap: (arcs: number) => number,
): {
	readonly arcs: ReadonlyMap<number, arc>;
	readonly chords: readonly chord[];
} {
	const sorted = influences.toSorted((a, b) => size(b) - size(a));
	const by_rule = new Map<number, { done: number[]; suffered: number[] }>();
	const ends_of = (rule: number) => {
		const known = by_rule.get(rule) ?? { done: [], suffered: [] };
		by_rule.set(rule, known);
		return known;
	};
	sorted.forEach(({ from, to }, i) => {
		ends_of(from).done.push(i);
		ends_of(to).suffered.push(i);
	});
	const between = gap(by_rule.size);
	const whole = 2 * sorted.reduce((sum, one) => sum + size(one), 0);
	const scale = (2 * Math.PI - between * by_rule.size) / whole;

	const arcs = new Map<number, arc>();
	const sources: arc[] = [];
	const targets: arc[] = [];
	let angle = 0;
	const put = (i: number, ends: arc[]): void => {
		const startAngle = angle;
		angle += size(sorted[i]) * scale;
		ends[i] = { startAngle, endAngle: angle };
	};
	for (const [rule, ends] of [...by_rule].sort(([a], [b]) => a - b)) {
		const startAngle = angle;
		for (const i of ends.done) put(i, sources);
		for (const i of ends.suffered.toReversed()) put(i, targets);
		arcs.set(rule, { startAngle, endAngle: angle });
		angle += between;
	}
	return {
		arcs,
		chords: sorted.map((influence, i) => ({
			influence,
			source: sources[i],
			target: targets[i],
		})),
	};
}
