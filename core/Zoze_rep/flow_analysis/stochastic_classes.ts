/**
 * Which sites of each agent type the rules use together. What happens at sites that no rule
 * joins can be told apart from each other.
 */

import type * as Json from "../../dataStructures/json.ts";
import * as List_util from "../../dataStructures/list_util.ts";
import * as Union_find from "../../dataStructures/union_find.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";

/** By type, as far as a rule names two of its sites: the sites with the first one of theirs. */
export type t = ReadonlyMap<
	number,
	readonly (readonly [site: number, first: number])[]
>;

export function stochastic_classes({
	handler: { agents, sites },
	rules,
}: Cctolva_sig.complex): t {
	const together = Union_find.create(sites.length);
	const types = new Set<number>();
	for (const rule of rules) {
		const named = new Map<number, number[]>();
		for (const agent of rule.agents)
			for (const site of agent.named)
				List_util.add_to_group(named, agent.type, site);
		for (const [type, [first, ...others]] of named) {
			if (others.length > 0) types.add(type);
			for (const site of others) Union_find.union(together, site, first);
		}
	}
	const first = new Map<number, number>();
	return new Map(
		[...types]
			.sort((a, b) => a - b)
			.map((type) => [
				type,
				agents[type].sites.map((site) => {
					const root = Union_find.find(together, site);
					if (!first.has(root)) first.set(root, site);
					return [site, first.get(root) ?? site];
				}),
			]),
	);
}

/** The sites of each class that has more than one. */
export function groups(classes: t): readonly (readonly number[])[] {
	const by_first = new Map<number, number[]>();
	for (const partition of classes.values())
		for (const [site, first] of partition)
			List_util.add_to_group(by_first, first, site);
	return [...by_first.values()].filter((sites) => sites.length > 1);
}

/** For each site, its place in the type and the name of the first one that it belongs to. */
export function print(
	{ agents, sites }: Cctolva_sig.complex["handler"],
	classes: t,
	sink: Json.sink,
): void {
	for (const [type, partition] of classes) {
		const own = agents[type].sites;
		const texts = partition.map(
			([, first]) => `${own.indexOf(first)}:${sites[first].name}`,
		);
		sink(`agent_type:${type}:${agents[type].name}\n`);
		sink(`site_type:[|${texts.join("; ")}|]\n`);
	}
}
