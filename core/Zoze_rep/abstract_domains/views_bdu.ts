/** Rows put into sets, and read out of them. */
import * as Boolean_mvbdu from "./boolean_mvbdu.ts";

type sets = Boolean_mvbdu.t;

const { all, none } = Boolean_mvbdu;

export type pair = readonly [site: number, value: number];

/** All rows in which the site has a value between these, which count themselves. */
export function range(
	sets: sets,
	site: number,
	from: number,
	to: number,
): number {
	if (from > to) return none;
	const up_to = Boolean_mvbdu.node(sets, site, to, all, none);
	return Boolean_mvbdu.node(sets, site, from - 1, none, up_to);
}

/** All rows with these values. */
export const row = (sets: sets, pairs: readonly pair[]): number =>
	pairs.reduce(
		(row, [site, value]) =>
			Boolean_mvbdu.and(sets, row, range(sets, site, value, value)),
		all,
	);

/** Every row with other values at some sites: `row` has them, `list` the sites. */
export const replace = (
	sets: sets,
	set: number,
	list: Boolean_mvbdu.list,
	row: number,
): number =>
	Boolean_mvbdu.and(sets, Boolean_mvbdu.forget(sets, set, list), row);

/** The values of the one site that the set speaks of. */
export function values(sets: sets, set: number): readonly number[] {
	const values: number[] = [];
	let from = 0;
	for (let rest = set; rest > all; rest = sets.high[rest]) {
		if (sets.low[rest] !== none)
			for (let value = from; value <= sets.bound[rest]; value++)
				values.push(value);
		from = sets.bound[rest] + 1;
	}
	return values;
}
