/** The mixture at one moment, as species: complexes that differ, and the copies of each. */
import * as List_util from "../dataStructures/list_util.ts";
import * as Complex from "./complex.ts";
import * as Signature from "./signature.ts";
import * as Site_tables from "./site_tables.ts";
import type * as User_graph from "./user_graph.ts";

type species = { copies: number; readonly complex: Complex.t };

export type t = {
	/** By the hash of their complex, numbered from its first agent. */
	readonly species: Map<number, species[]>;
	/** The complex that is being counted. */
	readonly current: Complex.t;
};

export const empty = (): t => ({
	species: new Map(),
	current: Complex.empty(),
});

/**
 * Counts a complex. A raw snapshot shows the number of every agent, so each complex
 * stays a species of its own there.
 */
export function increment_in_snapshot(
	{ species, current }: t,
	raw: boolean,
	complex: Complex.t,
): void {
	if (!raw) Complex.renumber(complex, Complex.first_agent(complex), current);
	const counted = raw ? complex : current;
	const hash = Complex.hash(counted);
	const alike = species.get(hash);
	const known = raw
		? undefined
		: alike?.find((one) => Complex.equal(one.complex, counted));
	if (known !== undefined) known.copies++;
	else
		List_util.add_to_group(species, hash, {
			copies: 1,
			complex: Complex.copy(counted),
		});
}

export function fold<Acc>(
	{ species }: t,
	start: Acc,
	f: (acc: Acc, copies: number, complex: Complex.t) => Acc,
): Acc {
	let acc = start;
	for (const alike of species.values())
		for (const { copies, complex } of alike) acc = f(acc, copies, complex);
	return acc;
}

/** What a snapshot shows to users. */
export type counted = readonly [
	copies: number,
	species: User_graph.connected_component,
];

const export_species = (
	snapshot: t,
	raw: boolean,
	signatures: Signature.s,
): readonly counted[] =>
	fold<counted[]>(snapshot, [], (list, copies, complex) => {
		list.push([copies, cc_to_user_cc(signatures, complex, { raw })]);
		return list;
	});

export { export_species as export };

/**
 * Names in place of numbers, and the value of each counter in place of the agents
 * that stand for it. With `raw`, agents keep the number that they have in the
 * mixture.
 */
export function cc_to_user_cc(
	signatures: Signature.s,
	complex: Complex.t,
	{ raw = false, keep_inverted_counters = false } = {},
): User_graph.connected_component {
	const { size, types, ids, starts, sites } = complex;
	const is_unit = (agent: number): boolean =>
		Signature.is_counter_agent(signatures, types[agent]);
	// Where agents and sites stand once the hidden ones are left out
	let shown = 0;
	const agent_places = new Int32Array(size).map((_, agent) =>
		is_unit(agent) ? -1 : shown++,
	);
	const site_places: (readonly number[])[] = [];
	const places_of_sites = (type: number): readonly number[] => {
		let place = 0;
		site_places[type] ??= Signature.get(signatures, type).decls.map(([name]) =>
			keep_inverted_counters || !Signature.is_inverted_counter(name)
				? place++
				: -1,
		);
		return site_places[type];
	};

	const port = (type: number, site: number, at: number): User_graph.cc_port => {
		const partner = sites[at];
		const targets: User_graph.coordinates[] = [];
		if (partner >= 0) {
			const place = places_of_sites(types[partner])[sites[at + 1]];
			targets.push([[0, agent_places[partner]], place]);
		}
		const state = sites[at + 2];
		const port_states =
			state === Site_tables.no_state
				? []
				: [Signature.print_internal_state(signatures, type, site, state)];
		return { port_links: { kind: "Links", targets }, port_states };
	};

	const node = (agent: number): User_graph.cc_node => {
		const type = types[agent];
		const node_sites: User_graph.cc_site[] = [];
		Signature.get(signatures, type).decls.forEach(
			([site_name, declared], site) => {
				if (places_of_sites(type)[site] === -1) return;
				const at = starts[agent] + 3 * site;
				if (sites[at] >= 0 && is_unit(sites[at])) {
					const above_min = chain_length(signatures, complex, sites[at]) - 1;
					const value = (declared.counter_info?.min ?? 0) + above_min;
					node_sites.push({ site_name, site_type: { kind: "Counter", value } });
				} else
					node_sites.push({
						site_name,
						site_type: { kind: "Port", port: port(type, site, at) },
					});
			},
		);
		return {
			node_type: Signature.print_agent(signatures, type),
			node_id: raw ? ids[agent] : undefined,
			node_sites,
		};
	};

	const nodes: User_graph.cc_node[] = [];
	for (let agent = 0; agent < size; agent++)
		if (!is_unit(agent)) nodes.push(node(agent));
	return [nodes];
}

/** The number of counter agents from this one to the end of its chain. */
function chain_length(
	signatures: Signature.s,
	{ starts, sites }: Complex.t,
	first: number,
): number {
	const [, after] = Signature.get_counter_agent_info(signatures).ports;
	return Signature.chain(first, (unit) => {
		const next = sites[starts[unit] + 3 * after];
		return next >= 0 ? next : undefined;
	}).length;
}
