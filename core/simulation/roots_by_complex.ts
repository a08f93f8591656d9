/**
 * The instances of one pattern, complex by complex, for rules that act within one
 * complex. A complex has the name that the mixture gives it, and an instance that of
 * the agent under its root.
 */
import * as List_util from "../dataStructures/list_util.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Edges from "../site_graphs/edges.ts";

/**
 * The roots of one complex form a ring, so that two complexes are merged in a few
 * steps however many roots they have. Agents are counted from 1 here: 0 is nobody.
 */
export type t = {
	/** By complex: the number of roots, and one of them. */
	counts: Int32Array;
	some_root: Int32Array;
	/** By root: its neighbours on the ring. */
	next: Int32Array;
	previous: Int32Array;
};

export const empty = (): t => ({
	counts: new Int32Array(0),
	some_root: new Int32Array(0),
	next: new Int32Array(0),
	previous: new Int32Array(0),
});

export const count = ({ counts }: t, complex: number): number =>
	complex < counts.length ? counts[complex] : 0;

/** One of the roots, the only one if there are no more; -1 where there is none. */
export const some = (roots: t, complex: number): number =>
	count(roots, complex) === 0 ? -1 : roots.some_root[complex] - 1;

export function add(roots: t, root: number, complex: number): void {
	make_room(roots, Math.max(root, complex));
	const { counts, some_root, next, previous } = roots;
	const id = root + 1;
	if (next[id] !== 0) return;
	const before = some_root[complex] || id;
	const after = next[before] || id;
	next[before] = id;
	previous[id] = before;
	next[id] = after;
	previous[after] = id;
	some_root[complex] = id;
	counts[complex]++;
}

function make_room(roots: t, id: number): void {
	if (id + 1 < roots.next.length) return;
	const size = id + 2;
	roots.counts = List_util.with_room(roots.counts, size);
	roots.some_root = List_util.with_room(roots.some_root, size);
	roots.next = List_util.with_room(roots.next, size);
	roots.previous = List_util.with_room(roots.previous, size);
}

export function remove(roots: t, root: number, complex: number): void {
	const { counts, some_root, next, previous } = roots;
	const id = root + 1;
	if (!(next[id] > 0)) return;
	const after = next[id];
	next[previous[id]] = after;
	previous[after] = previous[id];
	next[id] = 0;
	some_root[complex] = after === id ? 0 : after;
	counts[complex]--;
}

/** The roots of the absorbed complex go over to the other. */
export function merge(roots: t, kept: number, absorbed: number): void {
	if (count(roots, absorbed) === 0) return;
	make_room(roots, kept);
	const { counts, some_root, next, previous } = roots;
	const first = some_root[absorbed];
	const other = some_root[kept];
	if (other === 0) some_root[kept] = first;
	else {
		const after_first = next[first];
		const after_other = next[other];
		next[first] = after_other;
		previous[after_other] = first;
		next[other] = after_first;
		previous[after_first] = other;
	}
	counts[kept] += counts[absorbed];
	some_root[absorbed] = 0;
	counts[absorbed] = 0;
}

/**
 * The roots in the part that has just split off from a complex go over to it. They
 * are sought among the roots of the complex or the agents of the part, whichever
 * are fewer.
 */
export function split(
	roots: t,
	former: number,
	part: number,
	edges: Edges.t,
): void {
	let left = count(roots, former);
	if (left === 0) return;
	make_room(roots, part);
	const { next, some_root } = roots;
	const size = Edges.component_size(edges, part);
	if (left > size) {
		const agents = Edges.last_part(edges);
		for (let i = 0; i < size; i++)
			if (next[agents[i] + 1] > 0) move(roots, agents[i], former, part);
		return;
	}
	for (let id = some_root[former]; left > 0; left--) {
		const root = id - 1;
		id = next[id];
		if (Edges.get_connected_component(edges, root) === part)
			move(roots, root, former, part);
	}
}

function move(roots: t, root: number, former: number, part: number): void {
	remove(roots, root, former);
	add(roots, root, part);
}

/** Each root of the complex is equally likely; -1 where there is none. */
export function random(
	roots: t,
	random_state: Random_state.t,
	complex: number,
): number {
	const size = count(roots, complex);
	if (size === 0) return -1;
	let id = roots.some_root[complex];
	for (let steps = Random_state.int(random_state, size); steps > 0; steps--)
		id = roots.next[id];
	return id - 1;
}

export function list(roots: t, complex: number): readonly number[] {
	const found: number[] = [];
	let id = count(roots, complex) === 0 ? 0 : roots.some_root[complex];
	while (found.length < count(roots, complex)) {
		found.push(id - 1);
		id = roots.next[id];
	}
	return found;
}
