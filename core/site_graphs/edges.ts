/**
 * The mixture of a simulation: its agents, their bonds and their states, and on
 * request the components in which they hang together. There is one mixture,
 * changed in place; a change allocates nothing.
 *
 * A site of a new agent is missing: neither bound nor free, until one of the two is
 * settled. So no pattern is found on it half-way through an event.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as IntCollection from "../dataStructures/intCollection.ts";
import * as List_util from "../dataStructures/list_util.ts";
import type * as Agent from "./agent.ts";
import * as Components from "./components.ts";
import * as Counter_chains from "./counter_chains.ts";
import type * as Signature from "./signature.ts";
import * as Site_tables from "./site_tables.ts";
import * as Visits from "./visits.ts";

export type t = Site_tables.t & {
	/** Every number from here on is new. */
	next_id: number;
	/** Numbers of removed agents; the last one is given out first. */
	recycled: Int32Array;
	recycled_count: number;
	readonly components: Components.t | undefined;
	readonly visits: Visits.t;
	readonly chains: Counter_chains.t;
};

export const empty = (with_connected_components: boolean): t => ({
	...Site_tables.empty(),
	next_id: 0,
	recycled: new Int32Array(16),
	recycled_count: 0,
	components: with_connected_components ? Components.empty() : undefined,
	visits: Visits.create(),
	chains: Counter_chains.create(),
});

/** An independent mixture with the same content. */
export const copy = (edges: t): t => ({
	...Site_tables.copy(edges),
	next_id: edges.next_id,
	recycled: edges.recycled.slice(),
	recycled_count: edges.recycled_count,
	components: edges.components && Components.copy(edges.components),
	visits: Visits.create(),
	chains: Counter_chains.create(),
});

// Reading: for agents and sites that are known to be there

export {
	arity,
	free,
	missing,
	no_state,
	nobody,
	partner,
	partner_site,
	sort,
	state,
} from "./site_tables.ts";

// Reading, with a failure for what is not there

/** Fails for a site that no agent of the mixture has. */
function check(edges: t, id: number, site: number): void {
	if (!(site >= 0 && site < Site_tables.arity(edges, id)))
		throw new Failure.Invalid_argument(
			`Edges: there is no site ${site} of agent ${id}`,
		);
}

export const is_agent = (edges: t, { id, type }: Agent.t): boolean =>
	Site_tables.sort(edges, id) === type;

/** A missing site is not free. */
export function is_free(edges: t, id: number, site: number): boolean {
	check(edges, id, site);
	return Site_tables.partner(edges, id, site) === Site_tables.free;
}

export function is_internal(
	edges: t,
	id: number,
	site: number,
	state: number,
): boolean {
	check(edges, id, site);
	return Site_tables.state(edges, id, site) === state;
}

export function link_exists(
	edges: t,
	id1: number,
	site1: number,
	id2: number,
	site2: number,
): boolean {
	check(edges, id1, site1);
	return (
		Site_tables.partner(edges, id1, site1) === id2 &&
		Site_tables.partner_site(edges, id1, site1) === site2
	);
}

/** The partner, if it has this type and is bound by this site. */
export function exists_fresh(
	edges: t,
	id: number,
	site: number,
	type: number,
	partner_site: number,
): number | undefined {
	check(edges, id, site);
	const partner = Site_tables.partner(edges, id, site);
	return partner >= 0 &&
		Site_tables.sort(edges, partner) === type &&
		Site_tables.partner_site(edges, id, site) === partner_site
		? partner
		: undefined;
}

export function link_destination(
	edges: t,
	id: number,
	site: number,
): { readonly agent: Agent.t; readonly site: number } | undefined {
	check(edges, id, site);
	const partner = Site_tables.partner(edges, id, site);
	if (partner < 0) return undefined;
	return {
		agent: { id: partner, type: Site_tables.sort(edges, partner) },
		site: Site_tables.partner_site(edges, id, site),
	};
}

export function get_internal(edges: t, id: number, site: number): number {
	check(edges, id, site);
	const state = Site_tables.state(edges, id, site);
	if (state === Site_tables.no_state)
		throw new Failure.Failure(`Site ${site} of agent ${id} has no state`);
	return state;
}

export function get_sort(edges: t, id: number): number {
	const type = Site_tables.sort(edges, id);
	if (!(type >= 0)) throw new Failure.Failure(`Agent ${id} has no type`);
	return type;
}

export function all_agents_where(
	edges: t,
	holds: (id: number, type: number) => boolean,
): IntCollection.t {
	const agents = IntCollection.create(0);
	for (let id = 0; id < edges.next_id; id++) {
		const type = Site_tables.sort(edges, id);
		if (type !== Site_tables.nobody && holds(id, type))
			IntCollection.add(agents, id);
	}
	return agents;
}

/** How many units a counter has, from this one on; `site` leads to the next. */
export const chain_length = (edges: t, unit: number, site: number): number =>
	Counter_chains.length(edges.chains, edges, unit, site);

// Connected components

/** Fails for a mixture that does not keep them. */
function components(edges: t, operation: string): Components.t {
	if (edges.components === undefined)
		throw new ExceptionDefn.Internal_Error(
			`Edges.${operation}: the mixture keeps no connected components`,
		);
	return edges.components;
}

/** One of the agents that hang together with this one, the same for all of them. */
export const get_connected_component = (edges: t, id: number): number =>
	Components.name(components(edges, "get_connected_component"), id);

/** How many agents hang together in the component of this name. */
export const component_size = (edges: t, name: number): number =>
	Components.size(components(edges, "component_size"), name);

/** Begins with the agents that have been absorbed or have split off last. */
export const last_part = (edges: t): Int32Array =>
	components(edges, "last_part").last_part;

/** How many these are. */
export const last_part_size = (edges: t): number =>
	components(edges, "last_part_size").last_part_size;

export function in_same_connected_component(
	edges: t,
	id1: number,
	id2: number,
): boolean {
	const all = components(edges, "in_same_connected_component");
	return Components.name(all, id1) === Components.name(all, id2);
}

// Changing

/** Adds an agent, with the number that is asked for or the next one that is to be had. */
export function add_agent(
	edges: t,
	requested: number | undefined,
	signatures: Signature.s,
	type: number,
): number {
	const id = requested === undefined ? new_id(edges) : claim(edges, requested);
	Site_tables.add(edges, signatures, id, type);
	Counter_chains.forget(edges.chains, id);
	if (edges.components !== undefined) Components.add(edges.components, id);
	return id;
}

const new_id = (edges: t): number =>
	edges.recycled_count > 0
		? edges.recycled[--edges.recycled_count]
		: edges.next_id++;

function claim(edges: t, id: number): number {
	if (id >= edges.next_id) {
		for (let skipped = id - 1; skipped >= edges.next_id; skipped--)
			recycle(edges, skipped);
		edges.next_id = id + 1;
		return id;
	}
	const { recycled, recycled_count } = edges;
	const place = recycled.lastIndexOf(id, recycled_count - 1);
	if (recycled_count === 0 || place === -1)
		throw new ExceptionDefn.Internal_Error(
			`An agent was to be added with a number that is not to be had: ${id}`,
		);
	recycled.copyWithin(place, place + 1, recycled_count);
	edges.recycled_count--;
	return id;
}

function recycle(edges: t, id: number): void {
	edges.recycled = List_util.with_room(
		edges.recycled,
		edges.recycled_count + 1,
	);
	edges.recycled[edges.recycled_count++] = id;
}

/** Its bonds have to be removed before. */
export function remove_agent(edges: t, id: number): void {
	get_sort(edges, id);
	Site_tables.remove(edges, id);
	recycle(edges, id);
}

// Changing bonds and states, of agents and sites that are known to be there

export function add_free(edges: t, id: number, site: number): void {
	Site_tables.set_link(edges, id, site, Site_tables.free, 0);
}

/** Makes a free site missing. */
export function remove_free(edges: t, id: number, site: number): void {
	Failure.assert(
		is_free(edges, id, site),
		"Edges.remove_free: the site is not free",
	);
	Site_tables.set_link(edges, id, site, Site_tables.missing, 0);
}

/** In place of a component: none has changed its name, or none are kept. */
export const no_component = Components.none;

/**
 * Binds two sites. Answers the component that has been absorbed by another, which
 * is now that of both agents, or `no_component`.
 */
export function add_link(
	edges: t,
	id1: number,
	site1: number,
	id2: number,
	site2: number,
): number {
	Site_tables.set_link(edges, id1, site1, id2, site2);
	Site_tables.set_link(edges, id2, site2, id1, site1);
	return edges.components === undefined
		? no_component
		: Components.merge(edges.components, edges, id1, id2);
}

/**
 * Breaks a bond; both sites are missing then. Answers the component that has split
 * off, which is now that of one of the agents, or `no_component`.
 */
export function remove_link(
	edges: t,
	id1: number,
	site1: number,
	id2: number,
	site2: number,
): number {
	Site_tables.set_link(edges, id1, site1, Site_tables.missing, 0);
	Site_tables.set_link(edges, id2, site2, Site_tables.missing, 0);
	return edges.components === undefined
		? no_component
		: Components.split(edges.components, edges, edges.visits, id1, id2);
}

export function add_internal(
	edges: t,
	id: number,
	site: number,
	state: number,
): void {
	Site_tables.set_state(edges, id, site, state);
}

/** Answers the state that the site had. */
export function remove_internal(edges: t, id: number, site: number): number {
	const state = Site_tables.state(edges, id, site);
	add_internal(edges, id, site, Site_tables.no_state);
	return state;
}

// Text

/** One agent a line, all in numbers: `4: type 1 (0{2}[7.0] 1[?] 2)`, where 1 is missing. */
export function debug_print(edges: t): string {
	const lines: string[] = [];
	for (let id = 0; id < edges.next_id; id++) {
		const type = Site_tables.sort(edges, id);
		if (type === Site_tables.nobody) continue;
		const sites: string[] = [];
		for (let site = 0; site < Site_tables.arity(edges, id); site++) {
			const state = Site_tables.state(edges, id, site);
			const partner = Site_tables.partner(edges, id, site);
			const bond =
				partner === Site_tables.missing
					? "[?]"
					: partner === Site_tables.free
						? ""
						: `[${partner}.${Site_tables.partner_site(edges, id, site)}]`;
			sites.push(
				`${site}${state === Site_tables.no_state ? "" : `{${state}}`}${bond}`,
			);
		}
		lines.push(`${id}: type ${type} (${sites.join(" ")})`);
	}
	return lines.join("\n");
}
