/** Mixtures as patterns, for whoever reasons about species and not about agents. */
import * as Mods from "../dataStructures/mods.ts";
import type * as Agent from "../site_graphs/agent.ts";
import type * as Contact_map from "../site_graphs/contact_map.ts";
import * as Edges from "../site_graphs/edges.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Pattern_pre_env from "../site_graphs/pattern_pre_env.ts";

/**
 * One pattern for each complex of the mixture, which says all that is known of it;
 * equal complexes have the same one. As in the patterns of rules, nothing is said of
 * the bond of a site that is never bound.
 */
export function patterns_of_mixture(
	contact_map: Contact_map.t,
	pre_env: Pattern_pre_env.t,
	edges: Edges.t,
): readonly Pattern.cc[] {
	const patterns: Pattern.cc[] = [];
	const nodes = new Map<number, Agent.t>();
	for (let start = 0; start < edges.next_id; start++) {
		if (Edges.sort(edges, start) === Edges.nobody || nodes.has(start)) continue;
		const work = Pattern_pre_env.begin_new(pre_env);
		const add_node = (id: number): Agent.t => {
			const node = Pattern_pre_env.new_node(work, Edges.sort(edges, id));
			nodes.set(id, node);
			return node;
		};
		add_node(start);
		const complex = [start];
		// The loop also visits the partners that are added on the way.
		for (const id of complex) {
			const node = nodes.get(id) as Agent.t;
			for (let site = 0; site < Edges.arity(edges, id); site++) {
				const state = Edges.state(edges, id, site);
				if (state !== Edges.no_state)
					Pattern_pre_env.new_internal_state(work, node, site, state);
				const partner = Edges.partner(edges, id, site);
				if (partner === Edges.free) {
					const partners = contact_map[node.type][site].partners;
					if (!Mods.Int2SetMap.Set.is_empty(partners))
						Pattern_pre_env.new_free(work, node, site);
				}
				const is_bound = work.nodes.get(node.id)?.[site].link.kind === "Bound";
				if (partner < 0 || is_bound) continue;
				if (!nodes.has(partner)) complex.push(partner);
				const other = nodes.get(partner) ?? add_node(partner);
				const end = Edges.partner_site(edges, id, site);
				Pattern_pre_env.new_link(work, node, site, other, end);
			}
		}
		patterns.push(Pattern_pre_env.finish_new(work).pattern);
	}
	return patterns;
}
