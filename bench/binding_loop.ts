/**
 * Reversible binding and nothing else: what somebody would write by hand for this
 * one model. A general simulator is measured against it.
 */
import * as Random_state from "../core/dataStructures/random_state.ts";

/** Answers how many nanoseconds an event takes. */
export function time_per_event(of_each: number, events: number): number {
	const random_state = Random_state.make(1);
	const free_a = Int32Array.from({ length: of_each }, (_, id) => id);
	const free_b = free_a.slice();
	const bound_a = new Int32Array(of_each);
	const bound_b = new Int32Array(of_each);
	let pairs = 0;
	let time = 0;
	const start = performance.now();
	for (let event = 0; event < events; event++) {
		const free = of_each - pairs;
		const binding = (free * free) / of_each;
		const activity = binding + pairs;
		time -= Math.log(1 - Random_state.float(random_state, 1)) / activity;
		if (Random_state.float(random_state, activity) < binding) {
			const a = Random_state.int(random_state, free);
			const b = Random_state.int(random_state, free);
			bound_a[pairs] = free_a[a];
			bound_b[pairs++] = free_b[b];
			free_a[a] = free_a[free - 1];
			free_b[b] = free_b[free - 1];
		} else {
			const pair = Random_state.int(random_state, pairs);
			free_a[free] = bound_a[pair];
			free_b[free] = bound_b[pair];
			bound_a[pair] = bound_a[--pairs];
			bound_b[pair] = bound_b[pairs];
		}
	}
	const elapsed = performance.now() - start;
	if (!(time > 0)) throw new Error("The clock of the loop stood still");
	return (elapsed / events) * 1e6;
}
