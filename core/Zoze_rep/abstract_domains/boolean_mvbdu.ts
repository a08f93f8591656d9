/**
 * Sets of rows, as decision diagrams. A row gives each site a value; a site that a set
 * doesn't speak of may have any. Equal sets are the same number, so that `===` tells
 * whether anything has changed.
 *
 * A node asks whether a site has a value up to its bound. The set for larger values may
 * ask for the same site again, with a larger bound. The smallest site is asked first.
 */
import * as List_util from "../../dataStructures/list_util.ts";

export type t = {
	site: Int32Array;
	bound: Int32Array;
	/** What holds for values up to the bound, and for those above. */
	low: Int32Array;
	high: Int32Array;
	size: number;
	/** Finds a node by its content; 0 is an empty place. */
	table: Int32Array;
	/** Results of operations, four numbers each. A newer one takes the place of another. */
	readonly memory: Int32Array;
	readonly lists: Map<string, list>;
};

/** Some sites, for operations that are repeated with the same ones. */
export type list = { readonly id: number; readonly sites: ReadonlySet<number> };

/** No row at all. */
export const none = 0;
/** All rows. */
export const all = 1;

const memory_size = 1 << 14;

const first_room = 512;

export const create = (): t => ({
	site: new Int32Array(first_room),
	bound: new Int32Array(first_room),
	low: new Int32Array(first_room),
	high: new Int32Array(first_room),
	size: 2,
	table: new Int32Array(2 * first_room),
	memory: new Int32Array(4 * memory_size),
	lists: new Map(),
});

export function list(sets: t, sites: readonly number[]): list {
	const key = sites.join();
	let list = sets.lists.get(key);
	if (list === undefined) {
		list = { id: sets.lists.size, sites: new Set(sites) };
		sets.lists.set(key, list);
	}
	return list;
}

// Nodes

const hash = (a: number, b: number, c: number, d: number): number => {
	let hash = Math.imul(a, 0x9e3779b1) ^ Math.imul(b, 0x85ebca6b);
	hash ^= Math.imul(c, 0xc2b2ae35) ^ Math.imul(d, 0x27d4eb2f);
	return (hash ^ (hash >>> 15)) >>> 0;
};

export function node(
	sets: t,
	site: number,
	bound: number,
	low: number,
	high: number,
): number {
	if (low === high) return low;
	if (high > all && sets.site[high] === site && sets.low[high] === low)
		return high;
	if (sets.size === sets.site.length) grow(sets);
	const { table } = sets;
	const mask = table.length - 1;
	let place = hash(site, bound, low, high) & mask;
	for (let known = table[place]; known !== 0; known = table[place]) {
		if (
			sets.site[known] === site &&
			sets.bound[known] === bound &&
			sets.low[known] === low &&
			sets.high[known] === high
		)
			return known;
		place = (place + 1) & mask;
	}
	const added = sets.size++;
	table[place] = added;
	sets.site[added] = site;
	sets.bound[added] = bound;
	sets.low[added] = low;
	sets.high[added] = high;
	return added;
}

function grow(sets: t): void {
	const { size } = sets;
	for (const column of ["site", "bound", "low", "high"] as const)
		sets[column] = List_util.with_room(sets[column], size + 1);
	const table = new Int32Array(2 * sets.site.length);
	const mask = table.length - 1;
	for (let one = all + 1; one < size; one++) {
		let place =
			hash(sets.site[one], sets.bound[one], sets.low[one], sets.high[one]) &
			mask;
		while (table[place] !== 0) place = (place + 1) & mask;
		table[place] = one;
	}
	sets.table = table;
}

// Operations

const AND = 0;
const OR = 1;
const FIRST_LIST = 2;

/** The result of an operation, or -1 if it isn't remembered. */
function recall(
	{ memory }: t,
	operation: number,
	a: number,
	b: number,
): number {
	const place = 4 * (hash(operation, a, b, 0) & (memory_size - 1));
	return memory[place] === operation &&
		memory[place + 1] === a &&
		memory[place + 2] === b
		? memory[place + 3]
		: -1;
}

function remember(
	{ memory }: t,
	operation: number,
	a: number,
	b: number,
	result: number,
): number {
	const place = 4 * (hash(operation, a, b, 0) & (memory_size - 1));
	memory[place] = operation;
	memory[place + 1] = a;
	memory[place + 2] = b;
	memory[place + 3] = result;
	return result;
}

/** The rows that are in both sets. */
export function and(sets: t, a: number, b: number): number {
	if (a === none || b === none) return none;
	if (a === all || a === b) return b;
	if (b === all) return a;
	return a < b ? combine(sets, AND, and, a, b) : combine(sets, AND, and, b, a);
}

/** The rows that are in either set. */
export function or(sets: t, a: number, b: number): number {
	if (a === all || b === all) return all;
	if (a === none || a === b) return b;
	if (b === none) return a;
	return a < b ? combine(sets, OR, or, a, b) : combine(sets, OR, or, b, a);
}

function combine(
	sets: t,
	operation: number,
	on_sets: typeof and,
	a: number,
	b: number,
): number {
	const known = recall(sets, operation, a, b);
	if (known >= 0) return known;
	const site = Math.min(sets.site[a], sets.site[b]);
	const a_asks = sets.site[a] === site;
	const b_asks = sets.site[b] === site;
	const bound = Math.min(
		a_asks ? sets.bound[a] : Infinity,
		b_asks ? sets.bound[b] : Infinity,
	);
	const low = on_sets(sets, a_asks ? sets.low[a] : a, b_asks ? sets.low[b] : b);
	const high = on_sets(
		sets,
		a_asks && sets.bound[a] === bound ? sets.high[a] : a,
		b_asks && sets.bound[b] === bound ? sets.high[b] : b,
	);
	const result = node(sets, site, bound, low, high);
	return remember(sets, operation, a, b, result);
}

/** What the rows say of these sites alone. */
export const keep = (sets: t, set: number, list: list): number =>
	project(sets, set, list, true);

/** What the rows say of all others. */
export const forget = (sets: t, set: number, list: list): number =>
	project(sets, set, list, false);

function project(sets: t, set: number, list: list, keeps: boolean): number {
	if (set <= all) return set;
	const operation = FIRST_LIST + 2 * list.id + (keeps ? 1 : 0);
	const known = recall(sets, operation, set, 0);
	if (known >= 0) return known;
	const low = project(sets, sets.low[set], list, keeps);
	const high = project(sets, sets.high[set], list, keeps);
	const site = sets.site[set];
	const result =
		list.sites.has(site) === keeps
			? node(sets, site, sets.bound[set], low, high)
			: or(sets, low, high);
	return remember(sets, operation, set, 0, result);
}
