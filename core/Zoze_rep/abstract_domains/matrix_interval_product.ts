/**
 * What is known of some numbers that belong together: a range for each, and the equations
 * that always hold between them. Values are never changed, and the same one comes back
 * where nothing is new.
 */
import * as Sparse_matrix from "./sparse_matrix.ts";

/** Both ends count themselves, unless they are infinite. */
export type range = readonly [from: number, to: number];

export type t = {
	/** The first is that of the 1 which each point begins with. */
	readonly ranges: readonly range[];
	readonly rows: Sparse_matrix.t;
};

const one: range = [1, 1];

export const point = (values: readonly number[]): t => ({
	ranges: [one, ...values.map((value): range => [value, value])],
	rows: [[1n, ...values.map(BigInt)]],
});

const is_empty = ([from, to]: range): boolean => from > to;

/** Leaves the values within the range; `undefined` if there is none. */
export function test(
	{ ranges, rows }: t,
	variable: number,
	[from, to]: range,
): t | undefined {
	const old = ranges[variable];
	const range: range = [Math.max(old[0], from), Math.min(old[1], to)];
	if (is_empty(range)) return undefined;
	const left =
		range[0] === range[1]
			? Sparse_matrix.cut(rows, variable, BigInt(range[0]))
			: rows;
	return Sparse_matrix.has_point(left)
		? { ranges: ranges.with(variable, range), rows: left }
		: undefined;
}

export const add = (
	{ ranges, rows }: t,
	variable: number,
	amount: number,
): t => {
	const [from, to] = ranges[variable];
	return {
		ranges: ranges.with(variable, [from + amount, to + amount]),
		rows: Sparse_matrix.add(rows, variable, BigInt(amount)),
	};
};

/** The number may be anything within the range. */
export const forget = (
	{ ranges, rows }: t,
	variable: number,
	range: range,
): t => ({
	ranges: ranges.with(variable, range),
	rows: Sparse_matrix.insert(
		rows,
		ranges.map((_, i) => (i === variable ? 1n : 0n)),
	),
});

/**
 * All that either of them allows. Where the second exceeds the first, the range goes on to
 * the next limit at once, so that it doesn't grow for ever.
 */
export function join(a: t, b: t, limits: readonly (readonly number[])[]): t {
	let { ranges, rows } = a;
	for (const row of b.rows)
		if (!rows.includes(row)) rows = Sparse_matrix.insert(rows, row);
	b.ranges.forEach(([from, to], variable) => {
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
	return ranges === a.ranges && rows === a.rows ? a : { ranges, rows };
}

// Ranges and equations

const most_rounds = 50;

/** Lets ranges and equations restrict each other; `undefined` if no value is left. */
export function tighten(value: t): t | undefined {
	for (;;) {
		const { rows } = value;
		const ranges = narrowed(value);
		if (ranges === undefined) return undefined;
		let left: t | undefined = { ranges, rows };
		ranges.forEach((range, variable) => {
			if (left && variable > 0 && range[0] === range[1])
				left = test(left, variable, range);
		});
		if (left === undefined || left.rows === rows) return left;
		value = left;
	}
}

function narrowed({ ranges, rows }: t): readonly range[] | undefined {
	const equations = Sparse_matrix.equations(rows);
	const narrow = [...ranges];
	for (let round = 0; round < most_rounds; round++) {
		let has_changed = false;
		for (const equation of equations)
			for (const [variable, factor] of equation) {
				const [from, to] = solve(narrow, equation, variable, Number(factor));
				const old = narrow[variable];
				const range: range = [Math.max(old[0], from), Math.min(old[1], to)];
				if (is_empty(range)) return undefined;
				if (range[0] === old[0] && range[1] === old[1]) continue;
				narrow[variable] = range;
				has_changed = true;
			}
		if (!has_changed) break;
	}
	return narrow;
}

/** Where a variable has to lie for the sum to be 0. */
function solve(
	ranges: readonly range[],
	equation: Sparse_matrix.equation,
	variable: number,
	factor: number,
): range {
	let from = 0;
	let to = 0;
	for (const [other, number] of equation) {
		if (other === variable) continue;
		const ends = ranges[other].map((end) =>
			end === 0 ? 0 : -end * Number(number),
		);
		from += Math.min(...ends);
		to += Math.max(...ends);
	}
	// Beyond this, sums are no longer exact.
	if (!(Math.abs(from) <= Number.MAX_SAFE_INTEGER)) from = -Infinity;
	if (!(Math.abs(to) <= Number.MAX_SAFE_INTEGER)) to = Infinity;
	const ends = [from / factor, to / factor];
	return [Math.ceil(Math.min(...ends)), Math.floor(Math.max(...ends))];
}
