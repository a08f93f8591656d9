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
	for_each_value(sets, set, (value) => values.push(value));
	return values;
}

/** The sites that the set speaks of, the smallest first. */
export function sites(sets: sets, set: number): readonly number[] {
	const seen = new Set([none, all, set]);
	const found = new Set<number>();
	for (const one of seen) {
		if (one <= all) continue;
		found.add(sets.site[one]);
		seen.add(sets.low[one]).add(sets.high[one]);
	}
	return [...found].sort((a, b) => a - b);
}

/** How many rows there are, each with a value for every site that the set speaks of. */
export function count(sets: sets, set: number): number {
	const known = new Map([
		[none, 0],
		[all, 1],
	]);
	const count = (set: number): number => {
		let sum = known.get(set);
		if (sum === undefined) {
			sum = 0;
			for_each_value(sets, set, (_, rest) => {
				sum = (sum ?? 0) + count(rest);
			});
			known.set(set, sum);
		}
		return sum;
	};
	return count(set);
}

/** Each value of the smallest site, with what the rows say of the others then. */
function for_each_value(
	sets: sets,
	set: number,
	visit: (value: number, rest: number) => void,
): void {
	let from = 0;
	let rest = set;
	while (rest > all && sets.site[rest] === sets.site[set]) {
		const low = sets.low[rest];
		if (low !== none)
			for (let value = from; value <= sets.bound[rest]; value++)
				visit(value, low);
		from = sets.bound[rest] + 1;
		rest = sets.high[rest];
	}
}

/**
 * All rows, the smallest first. There may be very many: ask it of projections, and count
 * them before.
 */
export function rows(sets: sets, set: number): readonly (readonly pair[])[] {
	const rows: (readonly pair[])[] = [];
	const follow = (row: readonly pair[], set: number): void => {
		if (set === all) rows.push(row);
		else
			for_each_value(sets, set, (value, rest) =>
				follow([...row, [sets.site[set], value]], rest),
			);
	};
	if (set !== none) follow([], set);
	return rows;
}

/**
 * The smallest parts that say nothing of each other. Each is a set that speaks of its own
 * sites alone; together they are the whole set.
 */
export function factors(sets: sets, set: number): readonly number[] {
	let parts: (readonly number[])[] = [];
	const seen: number[] = [];
	for (const site of sites(sets, set)) {
		seen.push(site);
		const so_far = Boolean_mvbdu.keep(
			sets,
			set,
			Boolean_mvbdu.list(sets, seen),
		);
		const apart: (readonly number[])[] = [];
		const joined: number[] = [site];
		for (const part of parts) {
			const list = Boolean_mvbdu.list(sets, part);
			const together = Boolean_mvbdu.and(
				sets,
				Boolean_mvbdu.keep(sets, so_far, list),
				Boolean_mvbdu.forget(sets, so_far, list),
			);
			if (together === so_far) apart.push(part);
			else joined.push(...part);
		}
		parts = [...apart, joined.sort((a, b) => a - b)];
	}
	return parts.map((part) =>
		Boolean_mvbdu.keep(sets, set, Boolean_mvbdu.list(sets, part)),
	);
}
