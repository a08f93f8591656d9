/**
 * Many sets of agents in one table. An event touches a few members of several sets:
 * it is fast as long as little memory lies between them, and every member can be
 * drawn, added or removed in a few steps.
 */
import * as Random_state from "../dataStructures/random_state.ts";

/**
 * A set has a list of its members, in no particular order, and pages that tell for
 * each agent where it is in that list, counted from 1, or 0. Stretches of agents
 * without any member share the page at the beginning of the table, which is blank.
 */
export type t = {
	/** By set: how many members it has, and how many there is room for. */
	sizes: Int32Array;
	rooms: Int32Array;
	/** By set: where the members begin in the table. */
	members: Int32Array;
	/** By set: where the places of its pages are listed, and how many. */
	page_lists: Int32Array;
	page_counts: Int32Array;
	table: Int32Array;
	/** From here on, the table has never been used. */
	end: number;
	/** By binary logarithm of its length: a block that nobody uses; it names the next. */
	readonly unused: Int32Array;
};

const page_bits = 8;
const page_length = 1 << page_bits;
const last_of_page = page_length - 1;
const blank_page = 0;

export function create(sets: number): t {
	const empty: t = {
		sizes: new Int32Array(0),
		rooms: new Int32Array(0),
		members: new Int32Array(0),
		page_lists: new Int32Array(0),
		page_counts: new Int32Array(0),
		table: new Int32Array(16 * page_length),
		end: page_length,
		unused: new Int32Array(32),
	};
	add_sets(sets, empty);
	return empty;
}

/** Makes place for so many sets in all. */
export function add_sets(count: number, sets: t): void {
	const longer = (by_set: Int32Array): Int32Array => {
		const more = new Int32Array(count);
		more.set(by_set);
		return more;
	};
	sets.sizes = longer(sets.sizes);
	sets.rooms = longer(sets.rooms);
	sets.members = longer(sets.members);
	sets.page_lists = longer(sets.page_lists);
	sets.page_counts = longer(sets.page_counts);
}

export const mem = (set: number, agent: number, sets: t): boolean =>
	sets.table[page_of(set, agent, sets) + (agent & last_of_page)] > 0;

/** The members are numbered from 0, in another way after each change. */
export const member = (set: number, place: number, sets: t): number =>
	sets.table[sets.members[set] + place];

/** Each member is equally likely; -1 if there is none. */
export function random(
	random_state: Random_state.t,
	set: number,
	sets: t,
): number {
	const size = sets.sizes[set];
	return size === 0
		? -1
		: sets.table[sets.members[set] + Random_state.int(random_state, size)];
}

function page_of(
	set: number,
	agent: number,
	{ page_lists, page_counts, table }: t,
): number {
	const page = agent >>> page_bits;
	return page < page_counts[set] ? table[page_lists[set] + page] : blank_page;
}

export function add(set: number, agent: number, sets: t): void {
	let page = page_of(set, agent, sets);
	if (sets.table[page + (agent & last_of_page)] > 0) return;
	if (page === blank_page) page = open_page(set, agent, sets);
	const { sizes, members } = sets;
	const size = sizes[set];
	if (size === sets.rooms[set]) grow(set, sets);
	const { table } = sets;
	table[members[set] + size] = agent;
	table[page + (agent & last_of_page)] = size + 1;
	sizes[set] = size + 1;
}

/** The last member takes the place of the one that goes. */
export function remove(set: number, agent: number, sets: t): void {
	const { table, sizes, members } = sets;
	const entry = page_of(set, agent, sets) + (agent & last_of_page);
	const place = table[entry];
	if (place === 0) return;
	table[entry] = 0;
	const size = sizes[set] - 1;
	sizes[set] = size;
	const last = table[members[set] + size];
	if (last === agent) return;
	table[members[set] + place - 1] = last;
	table[page_of(set, last, sets) + (last & last_of_page)] = place;
}

/** Numbers the members in the order of the agents. */
export function sort(set: number, sets: t): void {
	const { table, members, sizes } = sets;
	const list = table.subarray(members[set], members[set] + sizes[set]).sort();
	list.forEach((agent, place) => {
		table[page_of(set, agent, sets) + (agent & last_of_page)] = place + 1;
	});
}

export function clear(set: number, sets: t): void {
	while (sets.sizes[set] > 0)
		remove(set, member(set, sets.sizes[set] - 1, sets), sets);
}

// Room in the table

/** Room for a number of integers that is a power of 2. */
function allocate(length: number, sets: t): number {
	const kind = 31 - Math.clz32(length);
	const unused = sets.unused[kind];
	if (unused !== 0) {
		sets.unused[kind] = sets.table[unused];
		return unused;
	}
	const block = sets.end;
	sets.end += length;
	if (sets.end > sets.table.length) {
		const longer = new Int32Array(Math.max(sets.end, 2 * sets.table.length));
		longer.set(sets.table);
		sets.table = longer;
	}
	return block;
}

/** Copies some numbers into a block that is twice as long, and gives up theirs. */
function enlarge(block: number, length: number, sets: t): number {
	const longer = allocate(2 * length, sets);
	const { table, unused } = sets;
	table.copyWithin(longer, block, block + length);
	table.fill(0, longer + length, longer + 2 * length);
	const kind = 31 - Math.clz32(length);
	table[block] = unused[kind];
	unused[kind] = block;
	return longer;
}

const least_room = 4;

function grow(set: number, sets: t): void {
	const { rooms, members } = sets;
	if (rooms[set] === 0) {
		rooms[set] = least_room;
		members[set] = allocate(least_room, sets);
	} else {
		members[set] = enlarge(members[set], rooms[set], sets);
		rooms[set] *= 2;
	}
}

function open_page(set: number, agent: number, sets: t): number {
	const { page_counts, page_lists } = sets;
	if (page_counts[set] === 0) {
		page_lists[set] = allocate(least_room, sets);
		sets.table.fill(blank_page, page_lists[set], page_lists[set] + least_room);
		page_counts[set] = least_room;
	}
	const index = agent >>> page_bits;
	while (index >= page_counts[set]) {
		page_lists[set] = enlarge(page_lists[set], page_counts[set], sets);
		page_counts[set] *= 2;
	}
	const page = allocate(page_length, sets);
	sets.table.fill(0, page, page + page_length);
	sets.table[page_lists[set] + index] = page;
	return page;
}
