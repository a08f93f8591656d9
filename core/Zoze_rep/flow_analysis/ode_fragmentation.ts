/**
 * How information flows between sites: what becomes of a site depends on all that rules ask
 * of the agents around it. Whoever describes a model by equations has to follow sites
 * together between which information flows, and only those.
 */
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Handler from "../frontend/handler.ts";

/** By site: those that it has a say in. */
type flow = ReadonlyMap<number, ReadonlySet<number>>;

export type t = {
	/** From site to site of one agent. */
	readonly internal: flow;
	/** Along a bond, from one end to the other. */
	readonly external: flow;
};

export function scan_rule_set({ handler, rules }: Cctolva_sig.complex): t {
	const internal = new Map<number, Set<number>>();
	const external = new Map<number, Set<number>>();
	const add = (flow: typeof internal, from: number, to: number): void => {
		flow.set(from, (flow.get(from) ?? new Set()).add(to));
	};
	for (const rule of rules) {
		const modified = rule.agents.map((agent) => modified_sites(handler, agent));
		const bonds = [...rule.kept, ...rule.broken].flatMap(
			([one, other]): readonly Cctolva_sig.bond[] => [
				[one, other],
				[other, one],
			],
		);
		rule.agents.forEach(({ left }, agent) => {
			const anchors = bonds.filter(
				([here, there]) =>
					here.agent === agent &&
					there.agent !== agent &&
					leads_to_change(bonds, modified, there.agent, agent),
			);
			for (const [here, there] of anchors) add(external, here.site, there.site);
			for (const from of left?.keys() ?? [])
				for (const to of [
					...modified[agent],
					...anchors.map(([here]) => here.site),
				])
					if (from !== to) add(internal, from, to);
		});
		for (const { agent, site } of rule.lost) {
			const { from, to } = rule.agents[agent].left?.get(site) ?? {
				from: 1,
				to: Infinity,
			};
			for (const partner of Handler.partners(handler, site).slice(from - 1, to))
				add(external, site, partner);
		}
	}
	return { internal, external };
}

/** An agent that is removed is gone with all its sites. */
function modified_sites(
	handler: Handler.t,
	{ type, named, left, right }: Cctolva_sig.agent,
): readonly number[] {
	if (left === undefined) return [];
	return right === undefined
		? handler.agents[type].sites.filter(
				(site) => Handler.values(handler, site) !== 1,
			)
		: named.filter((site) => left.get(site) !== right.get(site));
}

/** Whether bonds lead from an agent to one that changes, without a way over another one. */
function leads_to_change(
	bonds: readonly Cctolva_sig.bond[],
	modified: readonly (readonly number[])[],
	start: number,
	without: number,
): boolean {
	const reached = new Set([start]);
	for (const agent of reached) {
		if (modified[agent].length > 0) return true;
		for (const [here, there] of bonds)
			if (here.agent === agent && there.agent !== without)
				reached.add(there.agent);
	}
	return false;
}
