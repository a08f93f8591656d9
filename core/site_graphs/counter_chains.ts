/**
 * How long the chains of counters are. They grow and shrink at their front, where their
 * agent holds them, so what follows a unit stays the same as long as that unit is there:
 * it is counted once, however often the counter changes.
 */
import * as List_util from "../dataStructures/list_util.ts";
import * as Site_tables from "./site_tables.ts";

export type t = {
	/** By unit: how many there are from it on, or 0 as long as nobody has asked. */
	lengths: Int32Array;
};

export const create = (): t => ({ lengths: new Int32Array(0) });

/** To be called for each new agent, which may have the number of an old one. */
export function forget({ lengths }: t, agent: number): void {
	if (agent < lengths.length) lengths[agent] = 0;
}

/** Each unit leads to the next one by the same site. */
export function length(
	chains: t,
	sites: Site_tables.t,
	first: number,
	site: number,
): number {
	let unknown = 0;
	let unit = first;
	while (unit >= 0 && !(chains.lengths[unit] > 0)) {
		unknown++;
		unit = Site_tables.partner(sites, unit, site);
	}
	const length = unknown + (unit >= 0 ? chains.lengths[unit] : 0);
	unit = first;
	for (let rest = length; unknown > 0; unknown--, rest--) {
		if (unit >= chains.lengths.length)
			chains.lengths = List_util.with_room(chains.lengths, unit + 1);
		chains.lengths[unit] = rest;
		unit = Site_tables.partner(sites, unit, site);
	}
	return length;
}
