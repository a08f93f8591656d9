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
	readonly translations: WeakMap<Cctolva_sig.agent, readonly view[]>;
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
		translations: new WeakMap(),
	};
}

function views(domain: t, agent: Cctolva_sig.agent): readonly view[] {
	let views = domain.translations.get(agent);
	if (views === undefined) {
		views = translate(domain, agent);
		domain.translations.set(agent, views);
	}
	return views;
}

function translate(
	{ sets, of_site }: t,
	{ named, left, right }: Cctolva_sig.agent,
): readonly view[] {
	type rows = { asked: number; after: number; readonly changed: number[] };
	const by_group = new Map<number, rows>();
	for (const site of left === undefined ? (right?.keys() ?? []) : named) {
		const rows = (state: Cctolva_sig.state | undefined): number =>
			state === undefined
				? Boolean_mvbdu.all
				: Views_bdu.range(sets, site, state.from, state.to);
		const before = left?.get(site);
		const after = right?.get(site);
		const is_changed = after !== undefined && after !== before;
		const asked = rows(before);
		const given = is_changed ? rows(after) : Boolean_mvbdu.all;
		for (const group of of_site[site]) {
			let view = by_group.get(group);
			if (view === undefined) {
				view = {
					asked: Boolean_mvbdu.all,
					after: Boolean_mvbdu.all,
					changed: [],
				};
				by_group.set(group, view);
			}
			view.asked = Boolean_mvbdu.and(sets, view.asked, asked);
			view.after = Boolean_mvbdu.and(sets, view.after, given);
			if (is_changed) view.changed.push(site);
		}
	}
	return Array.from(by_group, ([group, { asked, after, changed }]) => ({
		group,
		asked,
		changed:
			changed.length === 0 ? undefined : Boolean_mvbdu.list(sets, changed),
		after,
	}));
}

function combinations({ queue, facts, reached }: t, group: number): number {
	Composite_domain.read(queue, facts[group]);
	return reached[group];
}

/** By group: the combinations that an agent of a rule may have. */
export type found = ReadonlyMap<number, number>;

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
