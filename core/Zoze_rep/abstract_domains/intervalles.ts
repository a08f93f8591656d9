/**
 * What is known of some numbers: a range for each. Values are never changed, and the same
 * one comes back where nothing is new.
 */

/** Both ends count themselves, unless they are infinite. */
export type range = readonly [from: number, to: number];

export type t = readonly range[];

/** That of the number that comes first. */
const one: range = [1, 1];

export const point = (values: readonly number[]): t => [
	one,
	...values.map((value): range => [value, value]),
];

export const range = (ranges: t, variable: number): range => ranges[variable];

export const is_empty = ([from, to]: range): boolean => from > to;

export function test(
	ranges: t,
	variable: number,
	[from, to]: range,
): t | undefined {
	const old = ranges[variable];
	if (from <= old[0] && old[1] <= to) return ranges;
	const range: range = [Math.max(old[0], from), Math.min(old[1], to)];
	return is_empty(range) ? undefined : ranges.with(variable, range);
}

export const add = (ranges: t, variable: number, amount: number): t => {
	const [from, to] = ranges[variable];
	return ranges.with(variable, [from + amount, to + amount]);
};

export const forget = (ranges: t, variable: number, range: range): t =>
	ranges.with(variable, range);

export function join(a: t, b: t, limits: readonly (readonly number[])[]): t {
	let ranges = a;
	b.forEach(([from, to], variable) => {
		const range = ranges[variable];
		if (range[0] <= from && to <= range[1]) return;
		const known = limits[variable];
		ranges = ranges.with(variable, [
			from < range[0]
				? (known.findLast((limit) => limit <= from) ?? -Infinity)
				: range[0],
			to > range[1]
				? (known.find((limit) => limit >= to) ?? Infinity)
				: range[1],
		]);
	});
	return ranges;
}

export const tighten = (ranges: t): t => ranges;
