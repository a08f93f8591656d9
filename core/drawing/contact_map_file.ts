/** What can bind to what, for other programs. */
import type * as Json from "../dataStructures/json.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Graph_loggers from "../logging/graph_loggers.ts";
import type * as Graph_loggers_sig from "../logging/graph_loggers_sig.ts";
import * as Contact_map_layout from "./contact_map_layout.ts";

/** A box for each kind of agent, with its sites. Chosen bonds are red. */
export function print_dot(
	agents: readonly Contact_map_layout.agent[],
	is_chosen: (bond: Contact_map_layout.bond) => boolean,
	header: readonly string[],
	sink: Json.sink,
): void {
	const id = ({ agent, site }: Contact_map_layout.end): string =>
		Pp.dot_text(`${agent}.${site}`);
	sink(Graph_loggers.dot_comments(header));
	sink("graph contact_map {\n");
	agents.forEach(({ name, sites }, agent) => {
		sink(`\tsubgraph "cluster_${agent}" {\n`);
		sink(`\t\tlabel=${Pp.dot_text(name)};\n`);
		sites.forEach((site, place) => {
			const label = site.name + Contact_map_layout.states_text(site);
			sink(
				`\t\t${id({ agent, site: place })} [label=${Pp.dot_text(label)}];\n`,
			);
		});
		// A box with nothing in it isn't drawn.
		if (sites.length === 0) sink(`\t\t"${agent}" [style="invis"];\n`);
		sink("\t}\n");
	});
	for (const bond of Contact_map_layout.bonds(agents)) {
		const looks = is_chosen(bond) ? ' [color="red"]' : "";
		sink(`\t${id(bond.from)} -- ${id(bond.to)}${looks};\n`);
	}
	sink("}\n");
}

/** So much nearer to its agent is a site than to the sites that it can bind. */
const weight_of_site = 10;

/** Kinds of agents, and their sites that can bind, as nodes. */
export function graph(
	agents: readonly Contact_map_layout.agent[],
): Graph_loggers_sig.graph {
	const id = ({ agent, site }: Contact_map_layout.end): string =>
		`${agents[agent].name}.${agents[agent].sites[site].name}`;
	const ends = agents.flatMap(({ sites }, agent) =>
		sites.flatMap(({ partners }, site) =>
			partners.length > 0 ? [{ agent, site }] : [],
		),
	);
	return {
		nodes: agents.flatMap(({ name }, agent) => [
			{ id: name, directives: { color: "lightskyblue" } },
			...ends
				.filter((end) => end.agent === agent)
				.map((end) => ({ id: id(end), directives: {} })),
		]),
		edges: [
			...ends.map((end) => ({
				source: agents[end.agent].name,
				target: id(end),
				directives: { direction: "none", width: weight_of_site } as const,
			})),
			...Contact_map_layout.bonds(agents).map(({ from, to }) => ({
				source: id(from),
				target: id(to),
				directives: { direction: "none" } as const,
			})),
		],
	};
}
