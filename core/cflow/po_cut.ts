/** What an event goes back to. */
import type * as Graph_closure from "./graph_closure.ts";

/** The event, its causes, their causes and so on, in the order of the trace. */
export function cut(
	{ begins, items }: Graph_closure.relation,
	event: number,
): Int32Array {
	const is_kept = new Uint8Array(event + 1);
	is_kept[event] = 1;
	let size = 0;
	for (let one = event; one >= 0; one--) {
		if (is_kept[one] === 0) continue;
		size++;
		for (let at = begins[one]; at < begins[one + 1]; at++)
			is_kept[items[at]] = 1;
	}
	const past = new Int32Array(size);
	for (let one = event; one >= 0; one--)
		if (is_kept[one] === 1) past[--size] = one;
	return past;
}
