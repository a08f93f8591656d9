/**
 * Finds the sites that nothing tells apart. Two sites are exchangeable if the model goes on
 * in the same way, at the same rates, after they have changed places in any one agent. That
 * is so if each rule happens as often as what the exchange makes of it.
 */
import type * as LDuvov_compiler from "../../compiler/lDuvov_compiler.ts";
import * as List_util from "../../dataStructures/list_util.ts";
import type * as User_graph from "../../site_graphs/user_graph.ts";
import * as LDuvov_group_action from "./lDuvov_group_action.ts";
import type * as Symmetries_sig from "./symmetries_sig.ts";
import * as Witnesses from "./witnesses.ts";

/** For each agent type that the map has, in the order of their declarations. */
export function detect_symmetries(
	compiled: LDuvov_compiler.compiled,
	contact_map: User_graph.connected_component,
	rate_convention: Witnesses.rate_convention = 0,
): readonly Symmetries_sig.site_partition[] {
	const witnesses = Witnesses.read(compiled, rate_convention);
	const speaking = by_site(witnesses);
	const nodes = new Map(
		contact_map.flat().map((node) => [node?.node_type, node?.node_sites]),
	);
	return compiled.scope.signatures.agents.decls.flatMap(
		([agent, { decls }], agent_type) => {
			const node = nodes.get(agent);
			if (node === undefined) return [];
			const shown = new Map(node.map((site) => [site.site_name, site]));
			const classes = (moved: moved) =>
				partition(
					decls.map(([name]) => range(shown.get(name), moved)),
					(...sites) =>
						is_exchangeable(witnesses, speaking, {
							...moved,
							agent_type,
							sites,
						}),
				).map((sites) => sites.map((site) => decls[site][0]));
			return [
				{
					agent,
					over_binding_states: classes({ states: false, bonds: true }),
					over_internal_states: classes({ states: true, bonds: false }),
					over_full_states: classes({ states: true, bonds: true }),
				},
			];
		},
	);
}

type moved = Pick<LDuvov_group_action.exchange, "states" | "bonds">;

/** All that the site may be. The text is the same for another one that may be the same. */
function range(site: User_graph.cc_site | undefined, moved: moved): string {
	if (site?.site_type.kind !== "Port") return "";
	const { port_states = [], port_links } = site.site_type.port;
	const partners = port_links.kind === "Links" ? port_links.targets : [];
	return [
		...(moved.states ? port_states.map((state) => `{${state}}`) : []),
		...(moved.bonds ? partners.map(String) : []),
	]
		.sort()
		.join(" ");
}

/** Each site joins the first class whose first site it can be exchanged with. */
function partition(
	ranges: readonly string[],
	are_exchangeable: (one: number, other: number) => boolean,
): readonly (readonly number[])[] {
	const classes: number[][] = [];
	ranges.forEach((range, site) => {
		if (range === "") return;
		const joined = classes.find(
			([first]) => ranges[first] === range && are_exchangeable(first, site),
		);
		if (joined) joined.push(site);
		else classes.push([site]);
	});
	return classes.filter(({ length }) => length > 1);
}

/**
 * One exchange at a time is enough: what it makes of a witness is there as well, if it weighs
 * anything, and is looked at itself.
 */
function is_exchangeable(
	witnesses: Witnesses.t,
	speaking: speaking,
	exchange: LDuvov_group_action.exchange,
): boolean {
	const { agent_type, sites } = exchange;
	const concerned = new Set(
		sites.flatMap((site) => speaking.get(place(agent_type, site)) ?? []),
	);
	for (const { kind, agents, weight } of concerned)
		for (const image of LDuvov_group_action.images(agents, exchange))
			if (Witnesses.weight(witnesses, kind, image) !== weight) return false;
	return true;
}

/** The witnesses that say something of a site. */
type speaking = ReadonlyMap<string, readonly Witnesses.witness[]>;

const place = (agent_type: number, site: number) => `${agent_type}.${site}`;

function by_site(witnesses: Witnesses.t): speaking {
	const speaking = new Map<string, Witnesses.witness[]>();
	for (const witness of witnesses.values()) {
		const places = new Set<string>();
		for (const { type, states, ports } of witness.agents)
			ports.forEach(({ link: [link], switching }, site) => {
				if (
					states[site] !== undefined ||
					link.kind !== "ANY" ||
					switching.kind === "Freed" ||
					switching.kind === "Linked"
				)
					places.add(place(type, site));
				if (link.kind === "Bond_type")
					places.add(place(link.agent_type, link.site));
			});
		for (const place of places)
			List_util.add_to_group(speaking, place, witness);
	}
	return speaking;
}
