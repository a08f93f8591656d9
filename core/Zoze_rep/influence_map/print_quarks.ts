/** Lists what rules and variables test, what rules change, and what influences what. */
import * as Public_data from "../../api/public_data.ts";
import type * as Json from "../../dataStructures/json.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Site_graphs from "../frontend/site_graphs.ts";
import * as Influence_map from "./influence_map.ts";
import type * as Quark from "./quark.ts";

/** Each line names the kind of what it tells, then the agent or site, then who does it where. */
export function print_quarks(
	{ handler, of_type, of_site, touched }: Quark.t,
	names: readonly string[],
	sink: Json.sink,
): void {
	// Only the range matters for the text. Partner and amount are emptied, so the site is shown
	// without the agent at its other end.
	const site_text = (site: number, { from, to }: Cctolva_sig.state): string =>
		Public_data.print_site_graph([
			Site_graphs.with_side(
				handler,
				handler.sites[site].agent_type,
				new Map([[site, { from, to, partner: undefined, added: 0 }]]),
			),
		]);
	// `label` is the place of the agent in the rule or variable, or a negative number for a side
	// effect.
	const line = (kind: string, what: string, node: number, label: number) =>
		sink(`${kind}: ${what}: ${names[node]}: ${print_label(label)}\n`);
	// Nodes that ask for the same agents share a group. `places` leads from a place in the group
	// to the label that the agent has in each node, so one test may give several lines.
	for (const [type, tests] of of_type)
		for (const { group, place } of tests)
			for (const { node, places } of group.nodes)
				line("agent_test", handler.agents[type].name, node, places[place]);
	for (const [site, tests] of of_site)
		for (const { group, place } of tests) {
			// Without a state on the left there is nothing that is asked of the site, and no line
			// is written.
			const state = group.agents[place].left?.get(site);
			if (state)
				for (const { node, places } of group.nodes)
					line("site_test", site_text(site, state), node, places[place]);
		}
	touched.forEach((touched, node) => {
		for (const { label, agents, place } of touched) {
			const { type, named, left, right } = agents[place];
			const { name } = handler.agents[type];
			// An agent that appears or vanishes gets one line as a whole, and its sites aren't
			// listed.
			if (left === undefined) line("agent_modif_plus", name, node, label);
			else if (right === undefined)
				line("agent_modif_minus", name, node, label);
			else
				for (const site of named) {
					const before = left.get(site);
					const after = right.get(site);
					// An unchanged site has the same object on both sides.
					if (after === before) continue;
					// A change from u to p gives a plus line with p and a minus line with u. A
					// site that is written without being tested has no state before, and gives
					// only the plus line.
					if (after)
						line("site_modif_plus", site_text(site, after), node, label);
					if (before)
						line("site_modif_minus", site_text(site, before), node, label);
				}
		}
	});
}

/** The agents of both sides stand behind, like `0 -> 1`. */
export function print_influences(
	map: Influence_map.t,
	names: readonly string[],
	sink: Json.sink,
): void {
	for (const [kind, relation] of [
		["wake_up", map.wakeup],
		["inhibition", map.inhibition],
	] as const)
		relation.forEach(({ targets, first, pairs }, source) => {
			targets.forEach((target, i) => {
				// `first` has one entry more than there are targets, so the last target has an end
				// too. With 0, 2, 3 the first target owns pairs 0 and 1, and the second one pair
				// 2.
				const labels = Array.from(
					pairs.subarray(first[i], first[i + 1]),
					(pair) =>
						Influence_map.labels(map, pair).map(print_label).join(" -> "),
				);
				sink(
					`${kind}: ${names[source]} -> ${names[target]}: ${labels.join(", ")}\n`,
				);
			});
		});
}

/**
 * Side effects count down from -1, because 0 is already the label of an agent: -1 is printed as
 * `side effect of 0` and -3 as `side effect of 2`.
 */
const print_label = (label: number): string =>
	label < 0 ? `side effect of ${-1 - label}` : String(label);
