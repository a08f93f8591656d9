/**
 * Elementary changes of a mixture per second: bonds made and broken, states set,
 * agents replaced by new ones.
 */
import * as Edges from "../core/site_graphs/edges.ts";
import { below as draws, signatures } from "../test/site_graphs.ts";
import { time_of_one, timed } from "./measure.ts";

const sigs = signatures("A(x, y, z)");
const below = draws(1);

/**
 * Turns nanoseconds for a change into millions a second: 50 ns give 1000 / 50 = 20. An attempt
 * that answers 0 adds its time but no change.
 */
function measure(what: string, agents: number, change: () => number): void {
	const time = time_of_one(() => {
		let changes = 0;
		for (let i = 0; i < 10_000; i++) changes += change();
		return changes;
	});
	console.log(
		`${agents} agents, ${what}: ${(1000 / time).toFixed(1)} million changes a second`,
	);
}

for (const agents of [1_000, 100_000, 1_000_000]) {
	for (const with_components of [false, true]) {
		const [edges, milliseconds] = timed(() => {
			const edges = Edges.empty(with_components);
			// Relies on agents getting the ids 0, 1, 2 and so on in the order they are added,
			// since the sites are set free under the loop's own id.
			for (let id = 0; id < agents; id++) {
				Edges.add_agent(edges, undefined, sigs, 0);
				for (let s = 0; s < 3; s++) Edges.add_free(edges, id, s);
			}
			return edges;
		});
		console.log(`${agents} agents made in ${milliseconds} ms`);
		const suffix = with_components ? " with components" : "";
		// Bonds join site 0 of two agents. A bound agent loses its bond, which counts as three
		// changes with the two sites set free; a free one gets a bond, which counts as one.
		measure(`bonds${suffix}`, agents, () => {
			const a = below(agents);
			const b = Edges.partner(edges, a, 0);
			if (b >= 0) {
				Edges.remove_link(edges, a, 0, b, 0);
				Edges.add_free(edges, a, 0);
				Edges.add_free(edges, b, 0);
				return 3;
			}
			const other = below(agents);
			// A partner that is taken, or the agent itself, is turned down without another try.
			if (Edges.partner(edges, other, 0) >= 0 || other === a) return 0;
			Edges.add_link(edges, a, 0, other, 0);
			return 1;
		});
		// States and agents are measured only in the mixture without components.
		if (with_components) continue;
		measure("states", agents, () => {
			const a = below(agents);
			Edges.add_internal(edges, a, 1, 1 - Edges.state(edges, a, 1));
			return 1;
		});
		// Works on the mixture that the bonds above have left, so an agent may still have a
		// partner. Cutting that bond takes time but isn't counted: the 2 stands for one agent
		// removed and one added.
		measure("agents", agents, () => {
			const a = below(agents);
			const b = Edges.partner(edges, a, 0);
			if (b >= 0) Edges.remove_link(edges, a, 0, b, 0);
			Edges.remove_agent(edges, a);
			Edges.add_agent(edges, undefined, sigs, 0);
			return 2;
		});
	}
}
