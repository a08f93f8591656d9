/**
 * The chains of agents that can grow without end, as a person reads them: each once, although
 * it can be followed from both of its ends, and its bonds in an order in which they may stand.
 */
import type * as Public_data from "../api/public_data.ts";
import * as List_util from "../dataStructures/list_util.ts";

export type chain = {
	readonly agents: readonly string[];
	/** `r.Ligand – l.Receptor` */
	readonly bonds: readonly string[];
};

type link = readonly [from: Public_data.end, to: Public_data.end];

const end_name = ({ agent, site_name }: Public_data.end): string =>
	`${site_name}.${agent}`;

/** The same from both ends. */
const bond_name = (link: link): string => link.map(end_name).sort().join(" ");

export function make({ map }: Public_data.polymers): readonly chain[] {
	const chains = new Map<string, chain>();
	for (const links of map) {
		const name = [...new Set(links.map(bond_name))].sort().join();
		if (chains.has(name)) continue;
		const row = in_a_row(links);
		chains.set(name, {
			agents: [...new Set(row.flat().map(({ agent }) => agent))],
			bonds: row.map((link) => link.map(end_name).join(" – ")),
		});
	}
	return [...chains.values()];
}

/** Each bond behind one that it can follow, as far as that is possible. */
function in_a_row(links: readonly link[]): readonly link[] {
	const leaving = new Map<string, link[]>();
	for (const link of links)
		List_util.add_to_group(leaving, link[0].agent, link);
	const placed = new Set<string>();
	const row: link[] = [];
	for (const first of links) {
		let next: link | undefined = first;
		while (next !== undefined && !placed.has(bond_name(next))) {
			placed.add(bond_name(next));
			row.push(next);
			const { agent, site_name }: Public_data.end = next[1];
			next = leaving
				.get(agent)
				?.find(
					(link) =>
						link[0].site_name !== site_name && !placed.has(bond_name(link)),
				);
		}
	}
	return row;
}
