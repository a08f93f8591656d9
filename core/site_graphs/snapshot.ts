/** The mixture at one moment, as species: complexes that differ, and the copies of each. */
import * as Complex from "./complex.ts";
import * as Signature from "./signature.ts";
import * as Site_tables from "./site_tables.ts";
import type * as User_graph from "./user_graph.ts";

export type species = { copies: number; readonly complex: Complex.t };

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
	raw: boolean,
	complex: Complex.t,
	{ species, current }: t,
): void {
	if (!raw) Complex.renumber(complex, Complex.first_agent(complex), current);
	const counted = raw ? complex : current;
	const hash = Complex.hash(counted);
	const alike = species.get(hash);
	const known = raw
		? undefined
		: alike?.find((one) => Complex.equal(one.complex, counted));
	if (known !== undefined) known.copies++;
	else {
		const found = { copies: 1, complex: Complex.copy(counted) };
		if (alike === undefined) species.set(hash, [found]);
		else alike.push(found);
	}
}

export function fold<Acc>(
	f: (acc: Acc, copies: number, complex: Complex.t) => Acc,
	start: Acc,
	{ species }: t,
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
	raw: boolean,
	sigs: Signature.s,
	snapshot: t,
): readonly counted[] =>
	fold<counted[]>(
		(list, copies, complex) => {
			list.push([copies, cc_to_user_cc(sigs, complex, { raw })]);
			return list;
		},
		[],
		snapshot,
	);

export { export_species as export };

/**
 * Names in place of numbers, and the value of each counter in place of the agents
 * that stand for it. With `raw`, agents keep the number that they have in the
 * mixture.
 */
export function cc_to_user_cc(
	sigs: Signature.s,
	complex: Complex.t,
	{ raw = false, keep_inverted_counters = false } = {},
): User_graph.connected_component {
	const { size, types, ids, starts, sites } = complex;
	const has_twins =
		!keep_inverted_counters && sigs.counter_agent_info !== undefined;
	const is_hidden = (type: number, site: number): boolean =>
		has_twins &&
		Signature.is_inverted_counter(Signature.print_site(sigs, type, site));
	const place_of_site = (type: number, site: number): number => {
		let place = site;
		for (let before = 0; before < site; before++)
			if (is_hidden(type, before)) place--;
		return place;
	};
	const places = new Int32Array(size);
	let shown = 0;
	for (let agent = 0; agent < size; agent++)
		if (!Signature.is_counter_agent(sigs, types[agent]))
			places[agent] = shown++;

	const site_type = (
		type: number,
		site: number,
		at: number,
	): User_graph.cc_site["site_type"] => {
		const partner = sites[at];
		if (partner >= 0 && Signature.is_counter_agent(sigs, types[partner])) {
			const counter = Signature.site_has_counter(
				site,
				Signature.get(sigs, type),
			);
			const value =
				(counter?.min ?? 0) + chain_length(sigs, complex, partner) - 1;
			return { kind: "Counter", value };
		}
		const targets: User_graph.coordinates[] = [];
		if (partner >= 0)
			targets.push([
				[0, places[partner]],
				place_of_site(types[partner], sites[at + 1]),
			]);
		const state = sites[at + 2];
		const port_states =
			state === Site_tables.no_state
				? []
				: [Signature.print_internal_state(sigs, type, site, state)];
		return {
			kind: "Port",
			port: { port_links: { kind: "Links", targets }, port_states },
		};
	};

	const nodes: User_graph.cc_node[] = [];
	for (let agent = 0; agent < size; agent++) {
		const type = types[agent];
		if (Signature.is_counter_agent(sigs, type)) continue;
		const node_sites: User_graph.cc_site[] = [];
		for (let site = 0; site < Signature.arity(sigs, type); site++)
			if (!is_hidden(type, site))
				node_sites.push({
					site_name: Signature.print_site(sigs, type, site),
					site_type: site_type(type, site, starts[agent] + 3 * site),
				});
		nodes.push({
			node_type: Signature.print_agent(sigs, type),
			node_id: raw ? ids[agent] : undefined,
			node_sites,
		});
	}
	return [nodes];
}

/** The number of counter agents from this one to the end of its chain. */
function chain_length(
	sigs: Signature.s,
	{ starts, sites }: Complex.t,
	first: number,
): number {
	const [, after] = Signature.get_counter_agent_info(sigs).ports;
	let length = 0;
	for (let agent = first; agent >= 0; length++)
		agent = sites[starts[agent] + 3 * after];
	return length;
}
