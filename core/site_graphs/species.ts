/** Reads complexes out of a mixture: the one around an agent, or all of them. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Complex from "./complex.ts";
import * as Edges from "./edges.ts";
import type * as Signature from "./signature.ts";
import * as Snapshot from "./snapshot.ts";
import type * as User_graph from "./user_graph.ts";
import * as Visits from "./visits.ts";

/**
 * Writes the complex around an agent. The marks from `first` on must be free; the
 * agents get them in their order.
 */
function one_connected_component(
	edges: Edges.t,
	root: number,
	first: number,
	complex: Complex.t,
): void {
	const { marks } = edges.visits;
	const ahead = [root];
	complex.size = 0;
	while (ahead.length > 0) {
		const id = ahead.pop() as number;
		// An agent can wait on the stack more than once, for instance when two agents read earlier
		// are both bound to it; only its first turn counts.
		if (marks[id] >= first) continue;
		const arity = Edges.arity(edges, id);
		let at = complex.starts[complex.size];
		// The mark is the agent's place plus `first`, so it is set before `append` moves `size`
		// on.
		marks[id] = first + complex.size;
		Complex.append(complex, Edges.get_sort(edges, id), id, arity);
		for (let site = 0; site < arity; site++, at += 3) {
			complex.sites[at] = Edges.partner(edges, id, site);
			complex.sites[at + 1] = Edges.partner_site(edges, id, site);
			complex.sites[at + 2] = Edges.state(edges, id, site);
		}
		// Pushed from the last site to the first, so that the partner on the lowest site is popped
		// next.
		for (let site = arity - 1; site >= 0; site--) {
			const partner = Edges.partner(edges, id, site);
			if (partner >= 0 && marks[partner] < first) ahead.push(partner);
		}
	}
	const { sites } = complex;
	// Partners were written by their number in the mixture, as some had no place yet. Now each
	// becomes its place: with `first` at 11, a partner marked 13 becomes 2. Negative entries stay.
	for (let at = complex.starts[complex.size] - 3; at >= 0; at -= 3)
		if (sites[at] >= 0) sites[at] = marks[sites[at]] - first;
}

/** The complex around an agent, which comes first in it. Agents show their numbers. */
export function species(
	edges: Edges.t,
	root: number,
	signatures: Signature.s,
): User_graph.connected_component {
	// Negated so that undefined is refused too, which `< 0` would let pass.
	if (!(Edges.sort(edges, root) >= 0))
		throw new ExceptionDefn.Internal_Error(
			`The sort of node ${root} is unavailable`,
		);
	const complex = Complex.empty();
	const first = Visits.begin(edges.visits, edges.next_id, edges.next_id);
	one_connected_component(edges, root, first, complex);
	return Snapshot.cc_to_user_cc(signatures, complex, { raw: true });
}

export function build_snapshot(edges: Edges.t, raw: boolean): Snapshot.t {
	const snapshot = Snapshot.empty();
	const complex = Complex.empty();
	// One range of marks serves the whole snapshot: an agent is marked once, so `next_id` marks
	// are enough.
	const start = Visits.begin(edges.visits, edges.next_id, edges.next_id);
	let next = start;
	for (let id = 0; id < edges.next_id; id++) {
		if (Edges.sort(edges, id) < 0 || edges.visits.marks[id] >= start) continue;
		one_connected_component(edges, id, next, complex);
		next += complex.size;
		// The buffer can be filled again in the next round, because a new species is stored as a
		// copy.
		Snapshot.increment_in_snapshot(snapshot, raw, complex);
	}
	return snapshot;
}

export const build_user_snapshot = (
	edges: Edges.t,
	signatures: Signature.s,
	raw: boolean,
): readonly Snapshot.counted[] =>
	Snapshot.export(build_snapshot(edges, raw), raw, signatures);
