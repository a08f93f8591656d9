/** The shortest form of an order: without what already follows from the rest. */
import * as IntLists from "../dataStructures/intLists.ts";

/** By event: events that come before it. */
export type relation = IntLists.t;

/**
 * Drops the predecessors from which a longer way leads to the same event. The past of all
 * events would not fit into memory at once: it is computed for 32 events at a time, up to
 * the last event that has one of them as its predecessor.
 */
export function reduction(relation: relation): relation {
	const { size, begins, items } = relation;
	const last_successors = new Int32Array(size);
	const is_needed = new Uint8Array(items.length);
	/** By event: which of the 32 events lie in its past, or are the event itself. */
	const pasts = new Int32Array(size);
	for (let event = 0; event < size; event++)
		for (let at = begins[event]; at < begins[event + 1]; at++)
			last_successors[items[at]] = event;
	for (let first = 0; first < size; first += 32) {
		const end = Math.min(first + 32, size);
		let last = 0;
		for (let event = first; event < end; event++)
			last = Math.max(last, last_successors[event]);
		for (let event = first; event <= last; event++) {
			let past = 0;
			/** What lies in the past of a predecessor. */
			let farther = 0;
			for (let at = begins[event]; at < begins[event + 1]; at++) {
				const predecessor = items[at];
				if (predecessor < first) continue;
				past |= pasts[predecessor];
				farther |=
					predecessor < end
						? pasts[predecessor] & ~(1 << (predecessor - first))
						: pasts[predecessor];
			}
			for (let at = begins[event]; at < begins[event + 1]; at++) {
				const place = items[at] - first;
				if (place >= 0 && place < 32 && (farther & (1 << place)) === 0)
					is_needed[at] = 1;
			}
			pasts[event] = event < end ? past | (1 << (event - first)) : past;
		}
	}
	const reduced = IntLists.create();
	for (let event = 0; event < size; event++) {
		for (let at = begins[event]; at < begins[event + 1]; at++)
			if (is_needed[at] === 1) IntLists.push(reduced, items[at]);
		IntLists.close(reduced);
	}
	return reduced;
}
