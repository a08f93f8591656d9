/**
 * Complexes as they leave the simulator: with names in place of numbers, so that
 * they can be shown and exchanged without the model.
 */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Agent from "./agent.ts";

/** Where a site is: the line and the place of its agent, and its own place. */
export type coordinates = readonly [
	agent: readonly [line: number, place: number],
	site: number,
];

export type port_links =
	| { readonly kind: "Unspecified" }
	| { readonly kind: "Bound_somewhere" }
	/** No target at all: the site is free. */
	| { readonly kind: "Links"; readonly targets: readonly coordinates[] }
	| {
			readonly kind: "Bound_to_type";
			readonly site_name: string;
			readonly agent_type: string;
	  };

export type cc_port = {
	readonly port_links: port_links;
	/** `undefined`: not specified; an empty list: the site has no state. */
	readonly port_states: readonly string[] | undefined;
};

export type cc_site = {
	readonly site_name: string;
	readonly site_type:
		| { readonly kind: "Port"; readonly port: cc_port }
		| { readonly kind: "Counter"; readonly value: number };
};

export type cc_node = {
	readonly node_type: string;
	/** The agent's number in the mixture, where it was asked for. */
	readonly node_id: number | undefined;
	readonly node_sites: readonly cc_site[];
};

/** Lines of agents; one that comes from a mixture has a single line. */
export type connected_component = readonly (readonly (cc_node | undefined)[])[];

// Model text

/**
 * The numbers of the bonds of a component. Sites are counted through the whole
 * component; a bond is the pair of its two sites.
 */
type bonds = {
	/** By line and place: the number of the agent's first site. */
	readonly first_sites: readonly (readonly number[])[];
	readonly sites: number;
	/** From the two sites of a bond, in the order of printing, to its number. */
	readonly numbers: Map<number, number>;
};

function number_sites(component: connected_component): bonds {
	let sites = 0;
	const first_sites = component.map((line) =>
		line.map((node) => {
			const first = sites;
			sites += node?.node_sites.length ?? 0;
			return first;
		}),
	);
	return { first_sites, sites, numbers: new Map() };
}

const site_number = (
	{ first_sites }: bonds,
	[[line, place], site]: coordinates,
): number => first_sites[line][place] + site;

/** `A(x{u}[1], y[.])`; bonds are numbered in the order of printing. */
export function print_cc(component: connected_component): string {
	const bonds = number_sites(component);
	return component
		.map((line, l) =>
			line
				.map((node, place) => print_agent(true, bonds, [l, place], node))
				.join(Pp.comma),
		)
		.join(Marks.separator + Pp.line_break);
}

function print_agent(
	with_id: boolean,
	bonds: bonds | undefined,
	at: coordinates[0],
	node: cc_node | undefined,
): string {
	if (node === undefined) return Marks.agent.absent;
	const { node_id, node_type, node_sites } = node;
	const sites = node_sites.map(
		({ site_name, site_type }, site) =>
			site_name +
			(site_type.kind === "Counter"
				? Marks.within(Marks.in_state, Marks.counter.equal + site_type.value)
				: print_port(bonds, [at, site], site_type.port)),
	);
	return (
		(with_id ? Pp.option(node_id, Agent.print_id) : "") +
		node_type +
		Marks.within(Marks.sites, sites.join(Pp.comma))
	);
}

function print_port(
	bonds: bonds | undefined,
	at: coordinates,
	{ port_links, port_states }: cc_port,
): string {
	const states =
		port_states === undefined ? Marks.any_state : port_states.join(Pp.space);
	return (
		Marks.within_unless_empty(Marks.in_state, states) +
		(bonds === undefined
			? ""
			: Marks.within(Marks.in_link, print_links(bonds, at, port_links)))
	);
}

function print_links(bonds: bonds, at: coordinates, links: port_links): string {
	switch (links.kind) {
		case "Unspecified":
			return Marks.link.any;
		case "Bound_somewhere":
			return Marks.link.some;
		case "Bound_to_type":
			return links.site_name + Marks.link.of + links.agent_type;
		case "Links":
			return links.targets.length === 0
				? Marks.link.free
				: links.targets
						.map((target) => bond_number(bonds, at, target))
						.join(Pp.space);
	}
}

/** A site bound to itself has no number. */
function bond_number(
	bonds: bonds,
	at: coordinates,
	target: coordinates,
): number {
	const from = site_number(bonds, at);
	const to = site_number(bonds, target);
	if (from === to) return -1;
	const { numbers, sites } = bonds;
	const known = numbers.get(to * sites + from);
	if (known !== undefined) return known;
	numbers.set(from * sites + to, numbers.size + 1);
	return numbers.size;
}

// DOT

/**
 * The statements of an undirected graph. `nb_cc` tells the agents of several
 * components in one graph apart.
 */
export function print_dot_cc(
	component: connected_component,
	nb_cc: number,
): string {
	const bonds = number_sites(component);
	const name = ([line, place]: coordinates[0]) =>
		Pp.dot_text(`${nb_cc}.${line}.${place}`);
	const nodes: string[] = [];
	const edges: string[] = [];
	component.forEach((line, l) => {
		line.forEach((node, place) => {
			if (node === undefined) return;
			const at = [l, place] as const;
			const label = Pp.dot_text(print_agent(false, undefined, at, node));
			const colour = Pp.dot_text(colour_of(node.node_type));
			nodes.push(
				`${name(at)} [label=${label}, style=filled, fillcolor=${colour}];`,
				`${name(at)} [group=${Pp.dot_text(String(nb_cc))}];`,
			);
			node.node_sites.forEach(({ site_name, site_type }, site) => {
				if (site_type.kind === "Counter") return;
				const { port_links } = site_type.port;
				if (port_links.kind !== "Links") return;
				for (const target of port_links.targets) {
					if (site_number(bonds, [at, site]) >= site_number(bonds, target))
						continue;
					const [[to_line, to_place], to_site] = target;
					const partner = component[to_line][to_place]?.node_sites[to_site];
					edges.push(
						`${name(at)} -- ${name(target[0])} [taillabel=${Pp.dot_text(site_name)}, headlabel=${Pp.dot_text(partner?.site_name ?? "")}];`,
					);
				}
			});
		});
	});
	return [...nodes, ...edges].join(Pp.line_break);
}

/**
 * An agent type has the same colour in every drawing, as its name decides it. It is
 * light enough for the text on it.
 */
function colour_of(name: string): string {
	let hash = 0;
	for (const character of name) {
		hash = Math.imul(hash ^ (character.codePointAt(0) ?? 0), 0x9e3779b1);
		hash ^= hash >>> 15;
	}
	const parts = [hash >>> 16, hash >>> 8, hash].map((bits) =>
		(0x80 | (bits & 0x7f)).toString(16),
	);
	return `#${parts.join("")}`;
}

// JSON

const targets = JsonUtil.list<coordinates>(
	JsonUtil.compact_pair(
		JsonUtil.compact_pair(JsonUtil.int, JsonUtil.int),
		JsonUtil.int,
	),
);

const to_type = JsonUtil.record<{ site_name: string; agent_type: string }>(
	"Not a correct cc port",
	{ site_name: JsonUtil.string, agent_type: JsonUtil.string },
);

export const port_links_codec: JsonUtil.codec<port_links> = {
	to_json: (links) => {
		switch (links.kind) {
			case "Unspecified":
				return null;
			case "Bound_somewhere":
				return true;
			case "Links":
				return targets.to_json(links.targets);
			case "Bound_to_type":
				return to_type.to_json(links);
		}
	},
	of_json: (json) => {
		if (json === null) return { kind: "Unspecified" };
		if (json === true) return { kind: "Bound_somewhere" };
		if (Json.is_list(json))
			return { kind: "Links", targets: targets.of_json(json) };
		return { kind: "Bound_to_type", ...to_type.of_json(json) };
	},
};

const unspecified: cc_port = {
	port_links: { kind: "Unspecified" },
	port_states: undefined,
};

const site = JsonUtil.record_with_defaults<cc_site>(
	"Not a correct site of a connected component",
	{ site_name: "", site_type: { kind: "Port", port: unspecified } },
	{
		site_name: JsonUtil.string,
		site_type: JsonUtil.variant<cc_site["site_type"]>(
			"Not a correct site type",
			{
				Port: [
					"port",
					{
						port: JsonUtil.record<cc_port>("Not a correct cc port", {
							port_links: port_links_codec,
							port_states: JsonUtil.option(JsonUtil.list(JsonUtil.string)),
						}),
					},
				],
				Counter: ["counter", { value: JsonUtil.int }],
			},
		),
	},
);

const node = JsonUtil.record_with_defaults<cc_node>(
	"Not a correct agent of a connected component",
	{ node_type: "", node_id: undefined, node_sites: [] },
	{
		node_type: JsonUtil.string,
		node_id: JsonUtil.option(JsonUtil.int),
		node_sites: JsonUtil.list(site),
	},
);

/** A complex may consist of most of the mixture. */
export const codec: JsonUtil.codec<connected_component> = JsonUtil.list(
	JsonUtil.list(JsonUtil.delayed(JsonUtil.option(node))),
);
