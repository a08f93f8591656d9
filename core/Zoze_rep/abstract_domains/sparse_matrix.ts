/**
 * Equations between whole numbers, told by what fulfils them: all sums of some rows. The
 * first column is 1 for a point and 0 for a direction.
 *
 * Each row begins, with its first entry that isn't 0, in a column where all others have 0.
 * Its entries have no common divisor.
 */
type row = readonly bigint[];

export type t = readonly row[];

const beginning = (row: row): number => row.findIndex((entry) => entry !== 0n);

/** Whether some sum of the rows is a point. */
export const has_point = (rows: t): boolean =>
	rows.some((row) => row[0] !== 0n);

function reduced(row: row): row {
	let divisor = 0n;
	for (const entry of row) divisor = common_divisor(divisor, entry);
	if (divisor === 0n) return row;
	if (row[beginning(row)] < 0n !== divisor < 0n) divisor = -divisor;
	return divisor === 1n ? row : row.map((entry) => entry / divisor);
}

function common_divisor(a: bigint, b: bigint): bigint {
	while (b !== 0n) [a, b] = [b, a % b];
	return a;
}

/** The row that has 0 for `wrong` where `right` takes as much as is needed off it. */
const without = (row: row, wrong: bigint, other: row, right: bigint): row =>
	reduced(row.map((entry, i) => entry * right - other[i] * wrong));

/** The rows themselves if the new one is a sum of them. */
export function insert(rows: t, row: row): t {
	let rest = row;
	for (const other of rows) {
		const column = beginning(other);
		if (rest[column] !== 0n)
			rest = without(rest, rest[column], other, other[column]);
	}
	const column = beginning(rest);
	if (column < 0) return rows;
	const added = reduced(rest);
	return [
		...rows.map((other) =>
			other[column] === 0n
				? other
				: without(other, other[column], added, added[column]),
		),
		added,
	];
}

/** Leaves the sums that have this value in the column. */
export function cut(rows: t, column: number, value: bigint): t {
	const excess = (row: row) => row[column] - value * row[0];
	const wrong = rows.filter((row) => excess(row) !== 0n);
	if (wrong.length === 0) return rows;
	const last = wrong.reduce((a, b) => (beginning(a) < beginning(b) ? b : a));
	return rows.flatMap((row) => {
		if (row === last) return [];
		const too_much = excess(row);
		return [too_much === 0n ? row : without(row, too_much, last, excess(last))];
	});
}

/** Adds an amount to all points. */
export function add(rows: t, column: number, amount: bigint): t {
	const other = rows.find((row) => beginning(row) === column);
	return rows.map((row) => {
		if (row[0] === 0n) return row;
		const moved = row.with(column, row[column] + amount * row[0]);
		return other ? without(moved, moved[column], other, other[column]) : moved;
	});
}

/** With the values as factors, the sum is 0 for all points. */
export type equation = readonly (readonly [column: number, factor: bigint])[];

/** A column where no row begins is a sum of those where one does. */
export function equations(rows: t): readonly equation[] {
	const begin = rows.map(beginning);
	const columns = rows[0]?.map((_, column) => column) ?? [];
	return columns
		.filter((column) => !begin.includes(column))
		.map((column) => {
			let multiple = 1n;
			for (const [i, row] of rows.entries()) {
				const first = row[begin[i]];
				const divisor = common_divisor(multiple, first);
				multiple = (multiple * first) / divisor;
			}
			return [
				[column, -multiple] as const,
				...rows.flatMap((row, i) =>
					row[column] === 0n
						? []
						: [[begin[i], (row[column] * multiple) / row[begin[i]]] as const],
				),
			];
		});
}
