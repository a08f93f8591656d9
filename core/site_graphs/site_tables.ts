/**
 * What every site of the mixture shows, in integer tables that are changed in
 * place. Tables are replaced when they grow: read them through the record each
 * time, and never keep one.
 *
 * The plain reads and writes here check nothing; they are for agents that are
 * known to be there.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Signature from "./signature.ts";

export type t = {
	/**
	 * Two numbers for each agent: its type, counted from 1 so that untouched memory
	 * is nobody, and where its sites begin.
	 */
	agents: Int32Array;
	/** Three numbers for each site: the partner, the partner's site, the state. */
	sites: Int32Array;
	/** Where `sites` has never been used. */
	sites_end: number;
	/**
	 * By number of sites: where an agent of that size has left room, and there, where
	 * the one before it did; -1 at the end.
	 */
	room: Int32Array;
	/** By agent type: the number of sites. */
	arities: Int32Array;
};

/** In place of a type: no agent has this number. */
export const nobody = -1;

/** In place of a partner: the site is free, or nothing is settled about it yet. */
export const free = -1;
export const missing = -2;

/** In place of a state. */
export const no_state = -1;

export const empty = (): t => ({
	agents: new Int32Array(16),
	sites: new Int32Array(64),
	sites_end: 0,
	room: new Int32Array(0),
	arities: new Int32Array(0),
});

export const copy = (tables: t): t => ({
	agents: tables.agents.slice(),
	sites: tables.sites.slice(),
	sites_end: tables.sites_end,
	room: tables.room.slice(),
	arities: tables.arities,
});

// Reading

/** The type of the agent, or `nobody`. */
export const sort = (tables: t, id: number): number =>
	tables.agents[2 * id] - 1;

export const arity = (tables: t, id: number): number =>
	tables.arities[tables.agents[2 * id] - 1];

/** The agent at the other end of the bond, `free` or `missing`. */
export const partner = (tables: t, id: number, site: number): number =>
	tables.sites[tables.agents[2 * id + 1] + 3 * site];

/** Says something only where there is a partner. */
export const partner_site = (tables: t, id: number, site: number): number =>
	tables.sites[tables.agents[2 * id + 1] + 3 * site + 1];

/** The internal state, or `no_state`. */
export const state = (tables: t, id: number, site: number): number =>
	tables.sites[tables.agents[2 * id + 1] + 3 * site + 2];

// Writing

export function set_link(
	{ agents, sites }: t,
	id: number,
	site: number,
	partner: number,
	partner_site: number,
): void {
	const place = agents[2 * id + 1] + 3 * site;
	sites[place] = partner;
	sites[place + 1] = partner_site;
}

export function set_state(
	{ agents, sites }: t,
	id: number,
	site: number,
	state: number,
): void {
	sites[agents[2 * id + 1] + 3 * site + 2] = state;
}

/** Makes a place for an agent of which nothing is settled yet. */
export function add(
	tables: t,
	sigs: Signature.s,
	id: number,
	type: number,
): void {
	if (tables.arities.length === 0) learn_arities(tables, sigs);
	const arity = Failure.element(tables.arities, type, "Edges.add_agent");
	tables.agents = with_room(tables.agents, 2 * id + 2);
	let place = tables.room[arity];
	if (place !== -1) tables.room[arity] = tables.sites[place];
	else {
		place = tables.sites_end;
		tables.sites_end += 3 * arity;
		tables.sites = with_room(tables.sites, tables.sites_end);
	}
	tables.agents[2 * id] = type + 1;
	tables.agents[2 * id + 1] = place;
	const { sites } = tables;
	for (const end = place + 3 * arity; place < end; place += 3) {
		sites[place] = missing;
		sites[place + 1] = 0;
		sites[place + 2] = no_state;
	}
}

/** The table, or a longer one with the same content. */
export function with_room(table: Int32Array, length: number): Int32Array {
	if (length <= table.length) return table;
	const longer = new Int32Array(Math.max(length, 2 * table.length));
	longer.set(table);
	return longer;
}

function learn_arities(tables: t, sigs: Signature.s): void {
	tables.arities = Int32Array.from(sigs.agents.decls, (_, type) =>
		Signature.arity(sigs, type),
	);
	tables.room = new Int32Array(Math.max(0, ...tables.arities) + 1).fill(-1);
}

export function remove(tables: t, id: number): void {
	const sites = arity(tables, id);
	if (sites > 0) {
		const place = tables.agents[2 * id + 1];
		tables.sites[place] = tables.room[sites];
		tables.room[sites] = place;
	}
	tables.agents[2 * id] = 0;
}
