/**
 * Which agents hang together, kept up bond by bond. A component is called after
 * one of its agents. When components merge, the smaller one is renamed, and a
 * search for a split goes on from both ends of the broken bond in turn, so that it
 * ends with the smaller part.
 */
import * as Site_tables from "./site_tables.ts";
import * as Visits from "./visits.ts";

export type t = {
	/**
	 * By agent: the name of its component. The agent after which that is called has the
	 * number of agents there instead, below zero.
	 */
	names: Int32Array;
	/** Room for the agents that a search reaches from either end of a bond. */
	reached: readonly [Int32Array, Int32Array];
	/** The one of the two that begins with the agents that have been renamed last. */
	last_part: Int32Array;
	/** How many these are. */
	last_part_size: number;
};

/** No component has changed its name. */
export const none = -1;

export const empty = (): t => ({
	names: new Int32Array(0),
	reached: [new Int32Array(0), new Int32Array(0)],
	last_part: new Int32Array(0),
	last_part_size: 0,
});

export const copy = ({ names, reached, last_part, ...others }: t): t => ({
	names: names.slice(),
	reached: [reached[0].slice(), reached[1].slice()],
	last_part: last_part.slice(),
	...others,
});

export function name({ names }: t, id: number): number {
	const written = names[id];
	return written < 0 ? id : written;
}

export const size = ({ names }: t, name: number): number => -names[name];

/** A new agent is a component of its own. */
export function add(components: t, id: number): void {
	if (id >= components.names.length) {
		const length = id + 1 + (id >> 1);
		const { names } = components;
		components.names = new Int32Array(length);
		components.names.set(names);
		components.reached = [new Int32Array(length), new Int32Array(length)];
	}
	components.names[id] = -1;
}

/**
 * Follows a new bond. Answers the name that has disappeared, or `none` if the two
 * agents were together before.
 */
export function merge(
	components: t,
	tables: Site_tables.t,
	a: number,
	b: number,
): number {
	const {
		names,
		reached: [renamed],
	} = components;
	const name_a = name(components, a);
	const name_b = name(components, b);
	if (name_a === name_b) return none;
	const is_a_smaller = size(components, name_a) <= size(components, name_b);
	const absorbed = is_a_smaller ? name_a : name_b;
	const kept = is_a_smaller ? name_b : name_a;
	const all = size(components, name_a) + size(components, name_b);
	names[absorbed] = kept;
	// Until the search has ended, which looks for agents that have another name.
	names[kept] = kept;
	renamed[0] = absorbed;
	components.last_part = renamed;
	components.last_part_size = reach_all(tables, names, kept, renamed, 0, 1);
	names[kept] = -all;
	return absorbed;
}

/**
 * Follows a broken bond. Answers the new name of the part that has split off, or
 * `none` if the two agents still hang together.
 */
export function split(
	components: t,
	tables: Site_tables.t,
	visits: Visits.t,
	a: number,
	b: number,
): number {
	if (a === b) return none;
	const {
		reached: [from_a, from_b],
	} = components;
	const mark_a = Visits.begin(visits, components.names.length, 2);
	const mark_b = mark_a + 1;
	const { marks } = visits;
	marks[a] = mark_a;
	marks[b] = mark_b;
	from_a[0] = a;
	from_b[0] = b;
	let count_a = 1;
	let count_b = 1;
	let next = 0;
	for (; next < count_a && next < count_b; next++) {
		count_a = reach(tables, marks, mark_a, mark_b, from_a, next, count_a);
		count_b = reach(tables, marks, mark_b, mark_a, from_b, next, count_b);
		if (count_a === none || count_b === none) return none;
	}
	// The part with the agent after which the whole is called keeps the name.
	const old = name(components, a);
	const mark = marks[old];
	const a_keeps_name = next === count_a ? mark === mark_a : mark !== mark_b;
	if (a_keeps_name) {
		count_b = reach_all(tables, marks, mark_b, from_b, next, count_b);
		return split_off(components, old, from_b, count_b);
	}
	count_a = reach_all(tables, marks, mark_a, from_a, next, count_a);
	return split_off(components, old, from_a, count_a);
}

function split_off(
	components: t,
	old: number,
	part: Int32Array,
	count: number,
): number {
	const { names } = components;
	components.last_part = part;
	components.last_part_size = count;
	// An agent in the middle mostly stays with the larger part when the next bond
	// breaks, so that the smaller one is renamed.
	const new_name = part[count >> 1];
	for (let i = 0; i < count; i++) names[part[i]] = new_name;
	names[new_name] = -count;
	names[old] += count;
	return new_name;
}

/**
 * Marks the partners of the next agent that a search has reached, and lists them.
 * Answers how many are listed then, or `none` if a partner has the other mark.
 */
function reach(
	tables: Site_tables.t,
	marks: Int32Array,
	mark: number,
	other_mark: number,
	reached: Int32Array,
	next: number,
	count: number,
): number {
	const { sites } = tables;
	const id = reached[next];
	const end = Site_tables.end(tables, id);
	let now = count;
	for (
		let at = Site_tables.begin(tables, id);
		at < end;
		at += Site_tables.site_length
	) {
		const partner = sites[at];
		if (partner < 0 || marks[partner] === mark) continue;
		if (marks[partner] === other_mark) return none;
		marks[partner] = mark;
		reached[now++] = partner;
	}
	return now;
}

/** The same for all that are still to come. */
function reach_all(
	tables: Site_tables.t,
	marks: Int32Array,
	mark: number,
	reached: Int32Array,
	first: number,
	count: number,
): number {
	let now = count;
	for (let next = first; next < now; next++)
		now = reach(tables, marks, mark, none, reached, next, now);
	return now;
}
