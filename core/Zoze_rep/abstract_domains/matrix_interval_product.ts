/**
 * What is known of some numbers that belong together: a range for each, and the equations
 * that always hold between them. Values are never changed, and the same one comes back
 * where nothing is new.
 */
import * as Intervalles from "./intervalles.ts";
import * as Sparse_matrix from "./sparse_matrix.ts";

export type t = {
	/** The first is that of the 1 which each point begins with. */
	readonly ranges: Intervalles.t;
	readonly rows: Sparse_matrix.t;
};

export const point = (values: readonly number[]): t => ({
	ranges: Intervalles.point(values),
	rows: [[1n, ...values.map(BigInt)]],
});

export const range = ({ ranges }: t, variable: number): Intervalles.range =>
	ranges[variable];

export function test(
	{ ranges, rows }: t,
	variable: number,
	range: Intervalles.range,
): t | undefined {
	const narrower = Intervalles.test(ranges, variable, range);
	if (narrower === undefined) return undefined;
	const [from, to] = narrower[variable];
	const left =
		from === to ? Sparse_matrix.cut(rows, variable, BigInt(from)) : rows;
	return Sparse_matrix.has_point(left)
		? { ranges: narrower, rows: left }
		: undefined;
}

export const add = (
	{ ranges, rows }: t,
	variable: number,
	amount: number,
): t => ({
	ranges: Intervalles.add(ranges, variable, amount),
	rows: Sparse_matrix.add(rows, variable, BigInt(amount)),
});

export const forget = (
	{ ranges, rows }: t,
	variable: number,
	range: Intervalles.range,
): t => ({
	ranges: Intervalles.forget(ranges, variable, range),
	rows: Sparse_matrix.insert(
		rows,
		ranges.map((_, i) => (i === variable ? 1n : 0n)),
	),
});

export function join(a: t, b: t, limits: readonly (readonly number[])[]): t {
	let { rows } = a;
	for (const row of b.rows)
		if (!rows.includes(row)) rows = Sparse_matrix.insert(rows, row);
	const ranges = Intervalles.join(a.ranges, b.ranges, limits);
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

function narrowed({ ranges, rows }: t): Intervalles.t | undefined {
	const equations = Sparse_matrix.equations(rows);
	const narrow = [...ranges];
	for (let round = 0; round < most_rounds; round++) {
		let has_changed = false;
		for (const equation of equations)
			for (const [variable, factor] of equation) {
				const [from, to] = solve(narrow, equation, variable, Number(factor));
				const old = narrow[variable];
				const range: Intervalles.range = [
					Math.max(old[0], from),
					Math.min(old[1], to),
				];
				if (Intervalles.is_empty(range)) return undefined;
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
	ranges: Intervalles.t,
	equation: Sparse_matrix.equation,
	variable: number,
	factor: number,
): Intervalles.range {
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
