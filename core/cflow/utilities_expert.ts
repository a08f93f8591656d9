/** How the observations of a trace are gone through without keeping others waiting. */
import type * as Cflow_handler from "./cflow_handler.ts";

/** So many milliseconds may pass between two looks at what others want. */
const pass = 50;

/**
 * Does something with each observation, in their order. A pass goes on where the last one
 * has ended, however long a single observation has taken.
 */
export async function fold_over_the_causal_past_of_observables<observation>(
	{ pause }: Cflow_handler.context,
	observations: readonly observation[],
	f: (observation: observation, place: number) => void,
): Promise<void> {
	for (let next = 0; next < observations.length; ) {
		await pause();
		const end = performance.now() + pass;
		do {
			f(observations[next], next);
			next++;
		} while (next < observations.length && performance.now() < end);
	}
}
