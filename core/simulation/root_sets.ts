/**
 * Many sets of agents in one table. An event touches a few members of several sets:
 * it is fast as long as little memory lies between them, and every member can be
 * drawn, added or removed in a few steps.
 */
import * as List_util from "../dataStructures/list_util.ts";
import * as Random_state from "../dataStructures/random_state.ts";

/**
 * A set has a list of its members, in no particular order, and pages that tell for
 * each agent where it is in that list, counted from 1, or 0. Stretches of agents
 * without any member share the page at the beginning of the table, which is blank.
 *
 * Sets of agents of one type have common pages: what they say of an agent lies side
 * by side, as an event mostly changes several of them.
 */
export type t = {
	/** By set: how many members it has. */
	sizes: Int32Array;
	/** By set: the numbers below. */
	layouts: Int32Array;
	table: Int32Array;
	/** From here on, the table has never been used. */
	end: number;
	/** By binary logarithm of its length: a block that nobody uses; it names the next. */
	readonly unused: Int32Array;
};

// The layout of a set

/** Where the members begin in the table, and how many there is room for. */
const members = 0;
const room = 1;
/** Where the places of the pages are listed, and how many. */
const page_list = 2;
const page_count = 3;
/** Binary logarithm of the number of sets with these pages; which of them this is. */
const width = 4;
const column = 5;
/** Another set with these pages; from set to set, one comes round to the first. */
const neighbour = 6;
const layout_length = 8;

/** A page is about so many agents. */
const page_bits = 8;
const page_length = 1 << page_bits;
const last_of_page = page_length - 1;
const blank_page = 0;

/** What is said of one agent fits into a cache line. */
const greatest_width = 4;

/** Makes a set for each of these types of agents. */
export function create(types: readonly number[]): t {
	const blank = page_length << greatest_width;
	const empty: t = {
		sizes: new Int32Array(0),
		layouts: new Int32Array(0),
		table: new Int32Array(2 * blank),
		end: blank,
		unused: new Int32Array(32),
	};
	add_sets(empty, types);
	return empty;
}

export const copy = (sets: t): t => ({
	sizes: sets.sizes.slice(),
	layouts: sets.layouts.slice(),
	table: sets.table.slice(),
	end: sets.end,
	unused: sets.unused.slice(),
});

/** The same with sets that are there already: they stay as they are. */
export function add_sets(sets: t, types: readonly number[]): void {
	const { sizes, layouts } = sets;
	sets.sizes = new Int32Array(types.length);
	sets.sizes.set(sizes);
	sets.layouts = new Int32Array(types.length * layout_length);
	sets.layouts.set(layouts);
	const by_type = new Map<number, number[]>();
	for (let set = sizes.length; set < types.length; set++)
		List_util.add_to_group(by_type, types[set], set);
	for (const same_type of by_type.values())
		while (same_type.length > 0) {
			const bits = Math.min(greatest_width, 31 - Math.clz32(same_type.length));
			share_pages(sets, same_type.splice(0, 1 << bits), bits);
		}
}

function share_pages(
	{ layouts }: t,
	together: readonly number[],
	bits: number,
) {
	together.forEach((set, i) => {
		const layout = set * layout_length;
		layouts[layout + width] = bits;
		layouts[layout + column] = i;
		layouts[layout + neighbour] = together[(i + 1) % together.length];
	});
}

/** Where the table tells the place of the agent among the members. */
function entry_of({ layouts, table }: t, set: number, agent: number): number {
	const layout = set * layout_length;
	const index = agent >>> page_bits;
	const page =
		index < layouts[layout + page_count]
			? table[layouts[layout + page_list] + index]
			: blank_page;
	return (
		page +
		((agent & last_of_page) << layouts[layout + width]) +
		layouts[layout + column]
	);
}

const is_blank = (entry: number): boolean =>
	entry < page_length << greatest_width;

export const mem = (sets: t, set: number, agent: number): boolean =>
	sets.table[entry_of(sets, set, agent)] > 0;

/** The members are numbered from 0, in another way after each change. */
export const member = (
	{ table, layouts }: t,
	set: number,
	place: number,
): number => table[layouts[set * layout_length + members] + place];

/** Each member is equally likely; -1 if there is none. */
export function random(
	sets: t,
	random_state: Random_state.t,
	set: number,
): number {
	const size = sets.sizes[set];
	return size === 0
		? -1
		: member(sets, set, Random_state.int(random_state, size));
}

export function add(sets: t, set: number, agent: number): void {
	let entry = entry_of(sets, set, agent);
	if (sets.table[entry] > 0) return;
	if (is_blank(entry)) {
		open_page(sets, set, agent);
		entry = entry_of(sets, set, agent);
	}
	const { sizes, layouts } = sets;
	const layout = set * layout_length;
	const size = sizes[set];
	if (size === layouts[layout + room]) grow(sets, set);
	const { table } = sets;
	table[layouts[layout + members] + size] = agent;
	table[entry] = size + 1;
	sizes[set] = size + 1;
}

/** The last member takes the place of the one that goes. */
export function remove(sets: t, set: number, agent: number): void {
	const { table, sizes, layouts } = sets;
	const entry = entry_of(sets, set, agent);
	const place = table[entry];
	if (place === 0) return;
	table[entry] = 0;
	const size = sizes[set] - 1;
	sizes[set] = size;
	const first = layouts[set * layout_length + members];
	const last = table[first + size];
	if (last === agent) return;
	table[first + place - 1] = last;
	table[entry_of(sets, set, last)] = place;
}

/** Numbers the members in the order of the agents. */
export function sort(sets: t, set: number): void {
	const { table, layouts, sizes } = sets;
	const first = layouts[set * layout_length + members];
	const list = table.subarray(first, first + sizes[set]).sort();
	list.forEach((agent, place) => {
		table[entry_of(sets, set, agent)] = place + 1;
	});
}

export function clear(sets: t, set: number): void {
	while (sets.sizes[set] > 0)
		remove(sets, set, member(sets, set, sets.sizes[set] - 1));
}

// Room in the table

/** Room for a number of integers that is a power of 2. */
function allocate(sets: t, length: number): number {
	const kind = 31 - Math.clz32(length);
	const unused = sets.unused[kind];
	if (unused !== 0) {
		sets.unused[kind] = sets.table[unused];
		return unused;
	}
	const block = sets.end;
	sets.end += length;
	sets.table = List_util.with_room(sets.table, sets.end);
	return block;
}

/** Copies some numbers into a block that is twice as long, and gives up theirs. */
function enlarge(sets: t, block: number, length: number): number {
	const longer = allocate(sets, 2 * length);
	const { table, unused } = sets;
	table.copyWithin(longer, block, block + length);
	table.fill(0, longer + length, longer + 2 * length);
	const kind = 31 - Math.clz32(length);
	table[block] = unused[kind];
	unused[kind] = block;
	return longer;
}

const least_room = 4;

/** A block for one more number than there is room for. */
function larger(sets: t, block: number, length: number): number {
	if (length > 0) return enlarge(sets, block, length);
	const first = allocate(sets, least_room);
	sets.table.fill(0, first, first + least_room);
	return first;
}

function grow(sets: t, set: number): void {
	const { layouts } = sets;
	const layout = set * layout_length;
	const length = layouts[layout + room];
	layouts[layout + members] = larger(sets, layouts[layout + members], length);
	layouts[layout + room] = Math.max(least_room, 2 * length);
}

function open_page(sets: t, set: number, agent: number): void {
	const { layouts } = sets;
	const layout = set * layout_length;
	const index = agent >>> page_bits;
	let list = layouts[layout + page_list];
	let count = layouts[layout + page_count];
	while (index >= count) {
		list = larger(sets, list, count);
		count = Math.max(least_room, 2 * count);
	}
	const length = page_length << layouts[layout + width];
	const page = allocate(sets, length);
	sets.table.fill(0, page, page + length);
	sets.table[list + index] = page;
	let other = set;
	do {
		const layout = other * layout_length;
		layouts[layout + page_list] = list;
		layouts[layout + page_count] = count;
		other = layouts[layout + neighbour];
	} while (other !== set);
}
