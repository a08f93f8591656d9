/**
 * What every site of the mixture shows, in one integer table that is changed in
 * place: a row for each agent, with its type and three numbers for each site.
 *
 * Rows are equally long while they fit into a cache line, so that the place of an
 * agent follows from its number. With larger agents, each row is as long as it has
 * to be, and `rows` tells where it begins.
 *
 * The tables are replaced when they grow: read them through the record each time,
 * and never keep one. The plain reads and writes here check nothing; they are for
 * agents that are known to be there.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as List_util from "../dataStructures/list_util.ts";
import * as Signature from "./signature.ts";

export type t = {
	/**
	 * In a row: the type, counted from 1 so that untouched memory is nobody, then for
	 * each site the partner, the partner's site and the state.
	 */
	sites: Int32Array;
	/** The length of all rows, or 0. */
	row_length: number;
	/** By agent: its row, where they differ in length. Row 0 is nobody's. */
	rows: Int32Array;
	/** Where `sites` has never been used by such rows. */
	end: number;
	/**
	 * By number of sites: a row that an agent has left. It begins with the place of the
	 * one that was left before; 0 at the end.
	 */
	left: Int32Array;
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

const cache_line = 16;

export const empty = (): t => ({
	sites: new Int32Array(64),
	row_length: 0,
	rows: new Int32Array(16),
	end: 1,
	left: new Int32Array(0),
	arities: new Int32Array(0),
});

export const copy = (tables: t): t => ({
	sites: tables.sites.slice(),
	row_length: tables.row_length,
	rows: tables.rows.slice(),
	end: tables.end,
	left: tables.left.slice(),
	arities: tables.arities,
});

// Reading

const row = ({ row_length, rows }: t, id: number): number =>
	row_length > 0 ? row_length * id : rows[id];

const place = (tables: t, id: number, site: number): number =>
	row(tables, id) + 3 * site + 1;

/** The type of the agent, or `nobody`. */
export const sort = (tables: t, id: number): number =>
	tables.sites[row(tables, id)] - 1;

export const arity = (tables: t, id: number): number =>
	tables.arities[tables.sites[row(tables, id)] - 1];

/** Where the partners of an agent stand in `sites`: from here on, */
export const begin = (tables: t, id: number): number => row(tables, id) + 1;

/** up to here, */
export const end = (tables: t, id: number): number =>
	row(tables, id) + 3 * arity(tables, id) + 1;

/** and so far from each other. */
export const site_length = 3;

/** The agent at the other end of the bond, `free` or `missing`. */
export const partner = (tables: t, id: number, site: number): number =>
	tables.sites[place(tables, id, site)];

/** Says something only where there is a partner. */
export const partner_site = (tables: t, id: number, site: number): number =>
	tables.sites[place(tables, id, site) + 1];

/** The internal state, or `no_state`. */
export const state = (tables: t, id: number, site: number): number =>
	tables.sites[place(tables, id, site) + 2];

// Writing

export function set_link(
	tables: t,
	id: number,
	site: number,
	partner: number,
	partner_site: number,
): void {
	const at = place(tables, id, site);
	tables.sites[at] = partner;
	tables.sites[at + 1] = partner_site;
}

export function set_state(
	tables: t,
	id: number,
	site: number,
	state: number,
): void {
	tables.sites[place(tables, id, site) + 2] = state;
}

/** Makes a row for an agent of which nothing is settled yet. */
export function add(
	tables: t,
	sigs: Signature.s,
	id: number,
	type: number,
): void {
	if (tables.arities.length === 0) prepare(tables, sigs);
	const arity = Failure.element(tables.arities, type, "Edges.add_agent");
	if (tables.row_length > 0)
		tables.sites = List_util.with_room(
			tables.sites,
			tables.row_length * (id + 1),
		);
	else {
		tables.rows = List_util.with_room(tables.rows, id + 1);
		tables.rows[id] = take_row(tables, arity);
	}
	const { sites } = tables;
	let at = row(tables, id);
	sites[at++] = type + 1;
	for (const end = at + 3 * arity; at < end; at += 3) {
		sites[at] = missing;
		sites[at + 1] = 0;
		sites[at + 2] = no_state;
	}
}

function take_row(tables: t, arity: number): number {
	const row = tables.left[arity];
	if (row !== 0) {
		tables.left[arity] = tables.sites[row];
		return row;
	}
	const { end } = tables;
	tables.end += 3 * arity + 1;
	tables.sites = List_util.with_room(tables.sites, tables.end);
	return end;
}

/** Learns from the signatures how long the rows are. */
function prepare(tables: t, sigs: Signature.s): void {
	tables.arities = Int32Array.from(sigs.agents.decls, (_, type) =>
		Signature.arity(sigs, type),
	);
	const greatest = tables.arities.reduce((a, b) => Math.max(a, b), 0);
	if (3 * greatest < cache_line) tables.row_length = 3 * greatest + 1;
	else tables.left = new Int32Array(greatest + 1);
}

export function remove(tables: t, id: number): void {
	const at = row(tables, id);
	if (tables.row_length > 0) tables.sites[at] = 0;
	else {
		const sites = arity(tables, id);
		tables.sites[at] = tables.left[sites];
		tables.left[sites] = at;
		tables.rows[id] = 0;
	}
}
