/** How long a snapshot takes of mixtures with many, with different and with large complexes. */
import * as Edges from "../core/site_graphs/edges.ts";
import * as Snapshot from "../core/site_graphs/snapshot.ts";
import * as Species from "../core/site_graphs/species.ts";
import { below, signatures } from "../test/site_graphs.ts";
import { timed } from "./measure.ts";

const sigs = signatures("A(x, y, z{u p})");
/**
 * One sequence serves both the bonds and the states below, so changing the order of the draws
 * changes the mixtures.
 */
const draw = below(1);

/** Agents of which each is bound to the next one, where `is_bound` says so. */
function mixture(size: number, is_bound: (id: number) => boolean): Edges.t {
	const edges = Edges.empty(false);
	for (let id = 0; id < size; id++) {
		Edges.add_agent(edges, undefined, sigs, 0);
		for (let site = 0; site < 3; site++) Edges.add_free(edges, id, site);
		Edges.add_internal(edges, id, 2, 0);
	}
	// Links come in a second pass because the next agent has to exist. The remainder binds the
	// last agent to the first, which closes a ring if all are bound.
	for (let id = 0; id < size; id++)
		if (is_bound(id)) Edges.add_link(edges, id, 0, (id + 1) % size, 1);
	return edges;
}

function measure(what: string, edges: Edges.t): void {
	const [snapshot, milliseconds] = timed(() =>
		Species.build_snapshot(edges, false),
	);
	const species = Snapshot.fold(snapshot, 0, (n) => n + 1);
	console.log(`${what}: ${species} species in ${milliseconds} ms`);
}

measure(
	"1,000,000 single agents",
	mixture(1_000_000, () => false),
);
measure(
	"500,000 pairs",
	mixture(1_000_000, (id) => id % 2 === 0),
);
/**
 * About one agent in ten isn't bound to the next, so chains have some ten agents on average.
 */
const chains = mixture(1_000_000, () => draw(10) > 0);
measure("100,000 chains", chains);
// This changes the mixture in place, so the chains with equal states have to be measured before
// it.
for (let id = 0; id < 1_000_000; id++)
	Edges.add_internal(chains, id, 2, draw(2));
measure("100,000 chains with random states", chains);
measure(
	"a ring of 100,000 agents",
	mixture(100_000, () => true),
);
measure(
	"a ring of 1,000,000 agents",
	mixture(1_000_000, () => true),
);
