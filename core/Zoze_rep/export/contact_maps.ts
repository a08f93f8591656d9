/** Which agents there are, what their sites may be and what may bind them. */
import * as List_util from "../../dataStructures/list_util.ts";
import type * as User_graph from "../../site_graphs/user_graph.ts";
import * as Handler from "../frontend/handler.ts";
import type * as Analyzer from "../reachability_analysis/analyzer.ts";
import * as Views_domain from "../reachability_analysis/views_domain.ts";

/** What is possible. */
export type possible = {
	readonly agent_type: (type: number) => boolean;
	readonly value: (site: number, value: number) => boolean;
};

/** Whatever the model writes somewhere. */
export const written: possible = {
	agent_type: () => true,
	value: () => true,
};

/** Whatever may happen. */
export function reached(analysis: Analyzer.t): possible {
	const { types, views, complex } = analysis;
	const values = complex.handler.sites.map(
		(_, site) => new Set(Views_domain.all_values(views, site)),
	);
	return {
		agent_type: (type) => types[type].is_there,
		value: (site, value) => values[site].has(value),
	};
}

/** All types in one line. Types and sites come by name; a counter is a site without anything. */
export function make(
	handler: Handler.t,
	possible: possible,
): User_graph.connected_component {
	const types = Handler.types_by_name(handler).filter(possible.agent_type);
	/** By the number of a site: where it stands in the map. */
	const coordinates = new Map<number, User_graph.coordinates>();
	const names = types.map((type, place) => {
		const names = new Map<string, number[]>();
		for (const site of handler.agents[type].sites) {
			List_util.add_to_group(names, handler.sites[site].name, site);
			coordinates.set(site, [[0, place], names.size - 1]);
		}
		return names;
	});
	const port = (sites: readonly number[]): User_graph.cc_port => ({
		port_states: sites.flatMap((site) => {
			const one = handler.sites[site];
			return one.kind === "States"
				? one.states.filter((_, value) => possible.value(site, value))
				: [];
		}),
		port_links: {
			kind: "Links",
			targets: sites
				.flatMap((site) =>
					Handler.partners(handler, site).flatMap((partner, i) => {
						const target = coordinates.get(partner);
						return target && possible.value(site, i + 1) ? [target] : [];
					}),
				)
				.sort(([[, a], x], [[, b], y]) => a - b || x - y),
		},
	});
	return [
		types.map((type, place) => ({
			node_type: handler.agents[type].name,
			node_id: undefined,
			node_sites: [...names[place]].map(([site_name, sites]) => ({
				site_name,
				site_type: { kind: "Port", port: port(sites) },
			})),
		})),
	];
}
