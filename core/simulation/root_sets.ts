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
 *
 * Where one type has many sets with few members, pages would be all but empty. Such
 * sets are scattered: the places of all their members stand in one part of the table,
 * where an entry is sought by set and agent, from a place on that follows from these.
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
	/** The entries of scattered sets: where they begin, how many fit in, and are there. */
	entries: number;
	entry_room: number;
	entry_count: number;
};

export type kind = {
	/** The type of its agents. */
	readonly type: number;
	/** Whether few of them are going to be members. */
	readonly is_rare: boolean;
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

/** In place of a width. */
const scattered = -1;

/** So many rare sets of one type may have pages. */
const most_rare = 32;

/** An entry tells the agent, counted from 1, the set and the place. */
const entry_length = 4;
const entry_set = 1;
const entry_place = 2;

export function create(kinds: readonly kind[]): t {
	const blank = page_length << greatest_width;
	const empty: t = {
		sizes: new Int32Array(0),
		layouts: new Int32Array(0),
		table: new Int32Array(2 * blank),
		end: blank,
		unused: new Int32Array(32),
		entries: 0,
		entry_room: 0,
		entry_count: 0,
	};
	add_sets(empty, kinds);
	return empty;
}

export const copy = (sets: t): t => ({
	...sets,
	sizes: sets.sizes.slice(),
	layouts: sets.layouts.slice(),
	table: sets.table.slice(),
	unused: sets.unused.slice(),
});

/** The same with sets that are there already: they stay as they are. */
export function add_sets(sets: t, kinds: readonly kind[]): void {
	const { sizes, layouts } = sets;
	sets.sizes = new Int32Array(kinds.length);
	sets.sizes.set(sizes);
	sets.layouts = new Int32Array(kinds.length * layout_length);
	sets.layouts.set(layouts);
	const rare = new Map<number, number[]>();
	const others = new Map<number, number[]>();
	for (let set = sizes.length; set < kinds.length; set++) {
		const { type, is_rare } = kinds[set];
		List_util.add_to_group(is_rare ? rare : others, type, set);
	}
	for (const [type, same_type] of rare)
		for (const set of same_type)
			if (same_type.length > most_rare)
				sets.layouts[set * layout_length + width] = scattered;
			else List_util.add_to_group(others, type, set);
	for (const same_type of others.values())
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
function entry_of(sets: t, set: number, agent: number): number {
	const { layouts, table } = sets;
	const layout = set * layout_length;
	const bits = layouts[layout + width];
	const index = agent >>> page_bits;
	let page = blank_page;
	if (index < layouts[layout + page_count])
		page = table[layouts[layout + page_list] + index];
	else if (bits === scattered) return scattered_entry(sets, set, agent);
	return page + ((agent & last_of_page) << bits) + layouts[layout + column];
}

/** It may be on the blank page. */
function scattered_entry(sets: t, set: number, agent: number): number {
	if (sets.entry_room === 0) return blank_page;
	const entry = seek(sets, set, agent);
	return sets.table[entry] === 0 ? blank_page : entry + entry_place;
}

/** The entry for this member, or the one that it could have. */
function seek(sets: t, set: number, agent: number): number {
	const { table } = sets;
	let entry = first_choice(sets, set, agent);
	while (
		table[entry] !== 0 &&
		(table[entry] !== agent + 1 || table[entry + entry_set] !== set)
	)
		entry = next_entry(sets, entry);
	return entry;
}

function first_choice(
	{ entries, entry_room }: t,
	set: number,
	agent: number,
): number {
	const mixed = Math.imul(agent ^ Math.imul(set, 0x85ebca6b), 0x9e3779b1);
	return entries + entry_length * ((mixed ^ (mixed >>> 15)) & (entry_room - 1));
}

const next_entry = ({ entries, entry_room }: t, entry: number): number =>
	entry + entry_length === entries + entry_length * entry_room
		? entries
		: entry + entry_length;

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

/** Answers whether the agent was no member before. */
export function add(sets: t, set: number, agent: number): boolean {
	const entry = open_entry(sets, set, agent);
	if (sets.table[entry] > 0) return false;
	const { sizes, layouts } = sets;
	const layout = set * layout_length;
	const size = sizes[set];
	if (size === layouts[layout + room]) grow(sets, set);
	const { table } = sets;
	table[layouts[layout + members] + size] = agent;
	table[entry] = size + 1;
	sizes[set] = size + 1;
	return true;
}

/**
 * The last member takes the place of the one that goes. Answers whether the agent was
 * a member.
 */
export function remove(sets: t, set: number, agent: number): boolean {
	const { table, sizes, layouts } = sets;
	const entry = entry_of(sets, set, agent);
	const place = table[entry];
	if (place === 0) return false;
	table[entry] = 0;
	const size = sizes[set] - 1;
	sizes[set] = size;
	const layout = set * layout_length;
	const first = layouts[layout + members];
	const last = table[first + size];
	if (last !== agent) {
		table[first + place - 1] = last;
		table[entry_of(sets, set, last)] = place;
	}
	if (layouts[layout + width] === scattered)
		close_entry(sets, entry - entry_place);
	return true;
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
	const { table } = sets;
	table.copyWithin(longer, block, block + length);
	table.fill(0, longer + length, longer + 2 * length);
	give_up(sets, block, length);
	return longer;
}

function give_up({ table, unused }: t, block: number, length: number): void {
	const kind = 31 - Math.clz32(length);
	table[block] = unused[kind];
	unused[kind] = block;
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

/** An entry of its own, off the blank page, for an agent that may not be a member. */
function open_entry(sets: t, set: number, agent: number): number {
	if (sets.layouts[set * layout_length + width] === scattered)
		return open_scattered(sets, set, agent);
	const entry = entry_of(sets, set, agent);
	if (!is_blank(entry)) return entry;
	open_page(sets, set, agent);
	return entry_of(sets, set, agent);
}

function open_scattered(sets: t, set: number, agent: number): number {
	if (4 * sets.entry_count >= sets.entry_room) scatter(sets);
	const entry = seek(sets, set, agent);
	const { table } = sets;
	if (table[entry] === 0) {
		table[entry] = agent + 1;
		table[entry + entry_set] = set;
		table[entry + entry_place] = 0;
		sets.entry_count++;
	}
	return entry + entry_place;
}

/** Later entries move up where the gap would keep them from being found. */
function close_entry(sets: t, entry: number): void {
	const { table } = sets;
	const last = entry_length * sets.entry_room - 1;
	let gap = entry;
	for (
		let next = next_entry(sets, gap);
		table[next] !== 0;
		next = next_entry(sets, next)
	) {
		const choice = first_choice(sets, table[next + entry_set], table[next] - 1);
		if (((next - choice) & last) < ((next - gap) & last)) continue;
		move_entry(table, next, gap);
		gap = next;
	}
	table[gap] = 0;
	sets.entry_count--;
}

function move_entry(table: Int32Array, from: number, to: number): void {
	table[to] = table[from];
	table[to + entry_set] = table[from + entry_set];
	table[to + entry_place] = table[from + entry_place];
}

const least_entries = 1024;

/** Makes room for twice as many entries, and seeks new places for all. */
function scatter(sets: t): void {
	const { entries, entry_room } = sets;
	const room = Math.max(least_entries, 2 * entry_room);
	const begin = allocate(sets, entry_length * room);
	const { table } = sets;
	table.fill(0, begin, begin + entry_length * room);
	sets.entries = begin;
	sets.entry_room = room;
	const end = entries + entry_length * entry_room;
	for (let old = entries; old < end; old += entry_length)
		if (table[old] !== 0)
			move_entry(
				table,
				old,
				seek(sets, table[old + entry_set], table[old] - 1),
			);
	if (entry_room > 0) give_up(sets, entries, entry_length * entry_room);
}
