/** Which combinations of values the sites of one agent have had, group by group. */
import * as Boolean_mvbdu from "../abstract_domains/boolean_mvbdu.ts";
import * as Views_bdu from "../abstract_domains/views_bdu.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Composite_domain from "./composite_domain.ts";
import * as Covering_classes from "./covering_classes.ts";

export type t = {
	readonly queue: Composite_domain.t;
	readonly sets: Boolean_mvbdu.t;
	readonly groups: readonly Covering_classes.group[];
	/** The groups that hold a site, by its number. */
	readonly of_site: readonly (readonly number[])[];
	/** By group: its fact, and the combinations so far. */
	readonly facts: readonly number[];
	readonly reached: number[];
	/** By group: how many nodes its diagrams have taken. */
	readonly sizes: number[];
	/** How many sites a group has that takes too many; 0 if there is none. */
	unwieldy: number;
	/** What agents ask and change, once it has been translated. */
	readonly translations: Map<Cctolva_sig.agent, readonly view[]>;
	/** What has been found once no fact grows any more. */
	readonly settled: Map<Cctolva_sig.agent, found | undefined>;
};

/** An agent of a rule, seen through one of the groups. */
type view = {
	readonly group: number;
	readonly asked: number;
	/** Values that replace others, and the sites that have them. */
	readonly changed: Boolean_mvbdu.list | undefined;
	readonly after: number;
};

/** Far more than usual. Whoever has only a few sites may take them. */
const most_nodes = 500_000;
const few_sites = 8;

export function create(
	queue: Composite_domain.t,
	complex: Cctolva_sig.complex,
	most_sites: number,
): t {
	const groups = Covering_classes.groups(complex, most_sites);
	const of_site: number[][] = complex.handler.sites.map(() => []);
	groups.forEach((group, i) => {
		for (const site of group) of_site[site].push(i);
	});
	return {
		queue,
		sets: Boolean_mvbdu.create(),
		groups,
		of_site,
		facts: groups.map(() => Composite_domain.new_fact(queue)),
		reached: groups.map(() => Boolean_mvbdu.none),
		sizes: groups.map(() => 0),
		unwieldy: 0,
		translations: new Map(),
		settled: new Map(),
	};
}

function views(domain: t, agent: Cctolva_sig.agent): readonly view[] {
	let views = domain.translations.get(agent);
	if (views === undefined) {
		const { left, right } = agent;
		const sites = left === undefined ? (right?.keys() ?? []) : agent.named;
		const groups = new Set([...sites].flatMap((site) => domain.of_site[site]));
		views = [...groups].map((group) => view(domain, agent, group));
		domain.translations.set(agent, views);
	}
	return views;
}

function view(
	{ sets, groups }: t,
	{ left, right }: Cctolva_sig.agent,
	group: number,
): view {
	let asked = Boolean_mvbdu.all;
	let after = Boolean_mvbdu.all;
	const changed: number[] = [];
	for (const site of groups[group]) {
		const before = left?.get(site);
		if (before) {
			const range = Views_bdu.range(sets, site, before.from, before.to);
			asked = Boolean_mvbdu.and(sets, asked, range);
		}
		const state = right?.get(site);
		if (state === undefined || state === before) continue;
		changed.push(site);
		const range = Views_bdu.range(sets, site, state.from, state.to);
		after = Boolean_mvbdu.and(sets, after, range);
	}
	return {
		group,
		asked,
		changed:
			changed.length === 0 ? undefined : Boolean_mvbdu.list(sets, changed),
		after,
	};
}

function combinations({ queue, facts, reached }: t, group: number): number {
	Composite_domain.read(queue, facts[group]);
	return reached[group];
}

/** By group: the combinations that an agent of a rule may have. */
export type found = Pick<ReadonlyMap<number, number>, "get">;

/** Answers `undefined` if there is no agent like this. */
export function find(domain: t, agent: Cctolva_sig.agent): found | undefined {
	const found = new Map<number, number>();
	for (const { group, asked } of views(domain, agent)) {
		const fitting = Boolean_mvbdu.and(
			domain.sets,
			combinations(domain, group),
			asked,
		);
		if (fitting === Boolean_mvbdu.none) return undefined;
		found.set(group, fitting);
	}
	return found;
}

/**
 * The same for an agent of which more is said than of another one. This is asked very
 * often once no fact grows any more, so only sites that differ are looked at.
 */
export function find_among(
	domain: t,
	others: Cctolva_sig.agent,
	{ named, left }: Cctolva_sig.agent,
): found | undefined {
	const { sets, of_site, settled } = domain;
	if (!settled.has(others)) settled.set(others, find(domain, others));
	const found = settled.get(others);
	if (found === undefined) return undefined;
	const fewer = new Map<number, number>();
	const known = (group: number) => fewer.get(group) ?? found.get(group);
	for (const site of named) {
		const state = left?.get(site);
		const before = others.left?.get(site);
		if (
			state === undefined ||
			(state.from === before?.from && state.to === before.to)
		)
			continue;
		const asked = Views_bdu.range(sets, site, state.from, state.to);
		for (const group of of_site[site]) {
			const combinations = known(group) ?? domain.reached[group];
			const fitting = Boolean_mvbdu.and(sets, combinations, asked);
			if (fitting === Boolean_mvbdu.none) return undefined;
			fewer.set(group, fitting);
		}
	}
	return { get: known };
}

/** The values that a site of an agent may have, as all groups that hold it allow it. */
export function values(
	domain: t,
	found: found,
	site: number,
): readonly number[] {
	const { sets } = domain;
	const list = Boolean_mvbdu.list(sets, [site]);
	const allowed = domain.of_site[site].reduce(
		(allowed, group) =>
			Boolean_mvbdu.and(
				sets,
				allowed,
				Boolean_mvbdu.keep(
					sets,
					found.get(group) ?? combinations(domain, group),
					list,
				),
			),
		Boolean_mvbdu.all,
	);
	return Views_bdu.values(sets, allowed);
}

/** Adds what has become of an agent; one that the rule creates was not found. */
export function add(
	domain: t,
	agent: Cctolva_sig.agent,
	found: found | undefined,
): void {
	if (agent.right === undefined) return;
	const { queue, sets, groups, reached, facts, sizes } = domain;
	for (const { group, changed, after } of views(domain, agent)) {
		if (changed === undefined) continue;
		const before = found?.get(group);
		sizes[group] -= sets.size;
		const added =
			before === undefined
				? after
				: Views_bdu.replace(sets, before, changed, after);
		const all = Boolean_mvbdu.or(sets, reached[group], added);
		sizes[group] += sets.size;
		if (sizes[group] > most_nodes && groups[group].length > few_sites)
			domain.unwieldy = groups[group].length;
		if (all === reached[group]) continue;
		reached[group] = all;
		Composite_domain.grow(queue, facts[group]);
	}
}

/** The values that a site has ever had. */
export const all_values = (domain: t, site: number): readonly number[] =>
	values(domain, new Map(), site);

/** What a rule may do to an agent, seen through one group. */
export type move = {
	readonly group: number;
	/** The combinations that it changes. */
	readonly before: number;
	readonly changed: Boolean_mvbdu.list;
	/** The new values of the sites that change. */
	readonly after: number;
};

/** All that is done to an agent, by a rule that neither creates nor removes it. */
export function moves(domain: t, agent: Cctolva_sig.agent): readonly move[] {
	const found = agent.left && agent.right && find(domain, agent);
	if (found === undefined) return [];
	return views(domain, agent).flatMap(({ group, changed, after }) => {
		const before = found.get(group);
		return before === undefined || changed === undefined
			? []
			: [{ group, before, changed, after }];
	});
}

/** What a group shows of the agents that a rule removes. */
export const removed = (
	domain: t,
	agent: Cctolva_sig.agent,
	group: number,
): number => find(domain, agent)?.get(group) ?? domain.reached[group];

/** What it shows of one that the rule creates. */
export const created = (
	domain: t,
	agent: Cctolva_sig.agent,
	group: number,
): number =>
	views(domain, agent).find((view) => view.group === group)?.after ??
	Boolean_mvbdu.none;
