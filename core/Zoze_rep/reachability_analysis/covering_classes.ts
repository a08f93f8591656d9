/** Which sites of an agent are looked at together. */
import * as List_algebra from "../abstract_domains/list_algebra.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";

/** Sites of one type, in their order. */
export type group = readonly number[];

/**
 * For each agent that a rule changes, the sites that it names; for one that it removes,
 * the named ones with each other site in turn; and each site by itself. Counters are in
 * no group, and none is a part of another one. The smallest site decides the order.
 * Where a group would have more sites than `most_sites`, its parts have to do.
 */
export function groups(
	{ handler, rules }: Cctolva_sig.complex,
	most_sites: number,
): readonly group[] {
	const is_counter = (site: number) => handler.sites[site].kind === "Counter";
	const found = new Map<string, group>();
	const add = (sites: readonly number[]): void => {
		if (sites.length <= most_sites) found.set(sites.join(), sites);
	};
	for (const { agents } of rules)
		for (const { type, named, left, right } of agents) {
			if (left === undefined) continue;
			const sites = named.filter((site) => !is_counter(site));
			if (right === undefined) {
				for (const site of handler.agents[type].sites)
					if (!is_counter(site) && !sites.includes(site))
						add([...sites, site].sort((a, b) => a - b));
				add(sites);
			} else if (named.some((site) => left.get(site) !== right.get(site)))
				add(sites);
		}
	handler.sites.forEach((_, site) => {
		if (!is_counter(site)) add([site]);
	});
	return without_parts([...found.values()]).sort(List_algebra.compare);
}

function without_parts(groups: readonly group[]): group[] {
	const by_site = new Map<number, Set<number>[]>();
	const whole: group[] = [];
	for (const group of [...groups].sort((a, b) => b.length - a.length)) {
		if (group.length === 0) continue;
		const is_part = by_site
			.get(group[0])
			?.some((other) => group.every((site) => other.has(site)));
		if (is_part) continue;
		whole.push(group);
		const sites = new Set(group);
		for (const site of group) {
			const others = by_site.get(site);
			if (others === undefined) by_site.set(site, [sites]);
			else others.push(sites);
		}
	}
	return whole;
}
