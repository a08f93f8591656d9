/**
 * Which agents hang together, kept up bond by bond. A component is called after
 * one of its agents. When components merge, the smaller one is renamed, and a
 * search for a split goes on from both ends of the broken bond in turn, so that it
 * ends with the smaller part.
 */
import * as Site_tables from "./site_tables.ts";
import * as Visits from "./visits.ts";

export type t = {
	/** By agent: the name of its component, -1 where nobody is. */
	names: Int32Array;
	/** By name: the number of agents. */
	sizes: Int32Array;
	/** The agents that a search has reached from either end of a bond, and how many. */
	reached: readonly [Int32Array, Int32Array];
	readonly counts: Int32Array;
};

/** No component has changed its name. */
export const none = -1;

export const empty = (): t => ({
	names: new Int32Array(0),
	sizes: new Int32Array(0),
	reached: [new Int32Array(0), new Int32Array(0)],
	counts: new Int32Array(2),
});

export const copy = ({ names, sizes, reached }: t): t => ({
	names: names.slice(),
	sizes: sizes.slice(),
	reached: [
		new Int32Array(reached[0].length),
		new Int32Array(reached[1].length),
	],
	counts: new Int32Array(2),
});

/** A new agent is a component of its own. */
export function add(components: t, id: number): void {
	if (id >= components.names.length) {
		const length = id + 1 + (id >> 1);
		const { names, sizes } = components;
		components.names = new Int32Array(length).fill(-1, names.length);
		components.names.set(names);
		components.sizes = new Int32Array(length);
		components.sizes.set(sizes);
		components.reached = [new Int32Array(length), new Int32Array(length)];
	}
	components.names[id] = id;
	components.sizes[id] = 1;
}

/**
 * Follows a new bond. Answers the name that has disappeared, or `none` if the two
 * agents were together before.
 */
export function merge(
	{ names, sizes, reached: [renamed] }: t,
	tables: Site_tables.t,
	a: number,
	b: number,
): number {
	if (names[a] === names[b]) return none;
	const from = sizes[names[a]] <= sizes[names[b]] ? a : b;
	const absorbed = names[from];
	const kept = names[from === a ? b : a];
	sizes[kept] += sizes[absorbed];
	names[from] = kept;
	renamed[0] = from;
	for (let i = 0, count = 1; i < count; i++) {
		const id = renamed[i];
		for (let site = Site_tables.arity(tables, id) - 1; site >= 0; site--) {
			const partner = Site_tables.partner(tables, id, site);
			if (partner < 0 || names[partner] !== absorbed) continue;
			names[partner] = kept;
			renamed[count++] = partner;
		}
	}
	return absorbed;
}

export function remove({ names }: t, id: number): void {
	names[id] = -1;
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
	const { names, sizes, reached, counts } = components;
	const mark = Visits.begin(visits, names.length, 2);
	const { marks } = visits;
	marks[a] = mark;
	marks[b] = mark + 1;
	reached[0][0] = a;
	reached[1][0] = b;
	counts.fill(1);
	let side = 0;
	let next = 0;
	while (next < counts[side]) {
		if (meets(components, tables, marks, mark, side, next)) return none;
		next += side;
		side = 1 - side;
	}
	const old = names[a];
	if (marks[old] === mark + side) {
		side = 1 - side;
		while (next < counts[side])
			meets(components, tables, marks, mark, side, next++);
	}
	const part = reached[side];
	const size = counts[side];
	// The agent farthest from the break: a chain that loses one end after the other
	// is not renamed each time.
	const name = part[size - 1];
	for (let i = 0; i < size; i++) names[part[i]] = name;
	sizes[name] = size;
	sizes[old] -= size;
	return name;
}

/**
 * Reaches the partners of one agent. Answers whether the search from the other
 * side has been there.
 */
function meets(
	{ reached, counts }: t,
	tables: Site_tables.t,
	marks: Int32Array,
	mark: number,
	side: number,
	next: number,
): boolean {
	const id = reached[side][next];
	for (let site = Site_tables.arity(tables, id) - 1; site >= 0; site--) {
		const partner = Site_tables.partner(tables, id, site);
		if (partner < 0 || marks[partner] === mark + side) continue;
		if (marks[partner] === mark + 1 - side) return true;
		marks[partner] = mark + side;
		reached[side][counts[side]++] = partner;
	}
	return false;
}
