/**
 * The values of counters, and what they count. A counter is looked at together with the
 * sites that some agent of a rule names beside it: a number for the counter, and for each
 * value of a site one that is 1 if the site has it, else 0.
 */
import type * as Public_data from "../../api/public_data.ts";
import * as List_util from "../../dataStructures/list_util.ts";
import * as Matrix_interval_product from "../abstract_domains/matrix_interval_product.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Handler from "../frontend/handler.ts";
import * as Site_graphs from "../frontend/site_graphs.ts";
import * as Union_find from "../more_datastructures/union_find.ts";
import type * as Communication from "./communication.ts";
import * as Composite_domain from "./composite_domain.ts";

type pack = {
	readonly fact: number;
	readonly sites: readonly number[];
	/** By site: the variable of the counter, or of the first value. */
	readonly variables: ReadonlyMap<number, number>;
	/** By variable: where its range may stop growing. */
	readonly limits: readonly (readonly number[])[];
	/** What all agents together have been, once there is one. */
	reached: Matrix_interval_product.t | undefined;
};

export type t = {
	readonly queue: Composite_domain.t;
	readonly handler: Handler.t;
	readonly packs: readonly pack[];
	readonly of_site: ReadonlyMap<number, pack>;
};

export function create(
	queue: Composite_domain.t,
	{ handler, rules, initial }: Cctolva_sig.complex,
): t {
	const is_counter = (site: number) => handler.sites[site].kind === "Counter";
	const groups = Union_find.create(handler.sites.length);
	const needed = new Set<number>();
	for (const { agents } of rules)
		for (const { named } of agents) {
			if (!named.some(is_counter)) continue;
			for (const site of named) {
				needed.add(site);
				Union_find.union(groups, site, named[0]);
			}
		}
	const limits = counter_limits(handler, [...rules, ...initial]);
	const sites_of = new Map<number, number[]>();
	for (const site of [...needed].sort((a, b) => a - b))
		List_util.add_to_group(sites_of, Union_find.find(groups, site), site);
	const packs = [...sites_of.values()].map((sites): pack => {
		const variables = new Map<number, number>();
		/** That of the constant, which comes first. */
		const all_limits: (readonly number[])[] = [[1]];
		for (const site of sites) {
			variables.set(site, all_limits.length);
			if (is_counter(site)) all_limits.push(limits.get(site) ?? []);
			else
				for (let value = 0; value < Handler.values(handler, site); value++)
					all_limits.push([0, 1]);
		}
		return {
			fact: Composite_domain.new_fact(queue),
			sites,
			variables,
			limits: all_limits,
			reached: undefined,
		};
	});
	const of_site = new Map(
		packs.flatMap((pack) => pack.sites.map((site) => [site, pack] as const)),
	);
	return { queue, handler, packs, of_site };
}

/** The numbers that the model names for each counter, the least first. */
function counter_limits(
	{ sites }: Handler.t,
	changes: readonly Cctolva_sig.change[],
): ReadonlyMap<number, readonly number[]> {
	const limits = new Map<number, Set<number>>();
	sites.forEach((site, i) => {
		if (site.kind === "Counter")
			limits.set(i, new Set([0, 1, site.min, site.max, site.default]));
	});
	for (const { agents } of changes)
		for (const { left, right } of agents)
			for (const side of [left, right])
				for (const [site, { from, to }] of side ?? [])
					limits.get(site)?.add(from).add(to);
	return new Map(
		[...limits].map(([site, limits]) => [
			site,
			[...limits].filter(Number.isFinite).sort((a, b) => a - b),
		]),
	);
}

// One agent

type value = Matrix_interval_product.t;

/** What the variables of a site may be when it is in this state. */
function* tests(
	{ handler }: t,
	{ variables }: pack,
	site: number,
	{ from, to }: Pick<Cctolva_sig.state, "from" | "to">,
): Generator<
	readonly [variable: number, range: Matrix_interval_product.range]
> {
	const first = variables.get(site) ?? 0;
	if (handler.sites[site].kind === "Counter") {
		yield [first, [from, to]];
		return;
	}
	for (let value = 0; value < Handler.values(handler, site); value++)
		if (value < from || value > to) yield [first + value, [0, 0]];
		else if (from === to) yield [first + value, [1, 1]];
}

/** The agents that are in all these states, if there may be some. */
function ask(domain: t, pack: pack, side: Cctolva_sig.side): value | undefined {
	Composite_domain.read(domain.queue, pack.fact);
	let value = pack.reached;
	if (value === undefined) return undefined;
	const asked = pack.sites.flatMap((site) => {
		const state = side.get(site);
		return state ? [...tests(domain, pack, site, state)] : [];
	});
	// Most rules fail here, without a look at the equations.
	for (const [variable, [from, to]] of asked) {
		const range = value.ranges[variable];
		if (range[0] > to || range[1] < from) return undefined;
	}
	for (const [variable, range] of asked) {
		value = Matrix_interval_product.test(value, variable, range);
		if (value === undefined) return undefined;
	}
	return asked.length === 0 ? value : Matrix_interval_product.tighten(value);
}

function change(
	domain: t,
	pack: pack,
	{ left, right }: Cctolva_sig.agent,
	value: value,
): value | undefined {
	let changed: value | undefined = value;
	for (const site of pack.sites) {
		const before = left?.get(site);
		const after = right?.get(site);
		if (after === undefined || after === before) continue;
		const first = pack.variables.get(site) ?? 0;
		if (domain.handler.sites[site].kind === "Counter")
			changed = Matrix_interval_product.add(changed, first, after.added);
		else if (before !== undefined && before.from === before.to) {
			changed = Matrix_interval_product.add(changed, first + before.from, -1);
			changed = Matrix_interval_product.add(changed, first + after.from, 1);
		} else {
			for (let i = 0; i < Handler.values(domain.handler, site); i++)
				changed = Matrix_interval_product.forget(changed, first + i, [0, 1]);
			for (const [variable, range] of tests(domain, pack, site, after)) {
				changed = Matrix_interval_product.test(changed, variable, range);
				if (changed === undefined) return undefined;
			}
		}
	}
	return changed;
}

/** A created agent is in one state at each site. */
function created(
	{ handler }: t,
	{ sites }: pack,
	side: Cctolva_sig.side,
): value {
	return Matrix_interval_product.point(
		sites.flatMap((site) => {
			const value = side.get(site)?.from ?? 0;
			return handler.sites[site].kind === "Counter"
				? [value]
				: Array.from({ length: Handler.values(handler, site) }, (_, i) =>
						i === value ? 1 : 0,
					);
		}),
	);
}

// Rules

const packs_of = (
	{ packs, of_site, handler }: t,
	{ type, named, left }: Cctolva_sig.agent,
): ReadonlySet<pack> =>
	new Set(
		left === undefined
			? packs.filter(({ sites }) => handler.sites[sites[0]].agent_type === type)
			: named.flatMap((site) => of_site.get(site) ?? []),
	);

export const may_apply = (domain: t, { change }: Communication.t): boolean =>
	change.agents.every((agent) => {
		const { left } = agent;
		return (
			left === undefined ||
			[...packs_of(domain, agent)].every(
				(pack) => ask(domain, pack, left) !== undefined,
			)
		);
	});

export function apply(domain: t, values: Communication.t): void {
	for (const agent of values.change.agents) {
		const { left, right } = agent;
		if (right === undefined) continue;
		for (const pack of packs_of(domain, agent)) {
			const before = left && ask(domain, pack, left);
			const added = left
				? before && change(domain, pack, agent, before)
				: created(domain, pack, right);
			if (added === undefined) continue;
			const { reached } = pack;
			pack.reached = reached
				? Matrix_interval_product.join(reached, added, pack.limits)
				: added;
			if (pack.reached !== reached)
				Composite_domain.grow(domain.queue, pack.fact);
		}
	}
}

// Results

/** The range of each counter that a rule names. */
export const ranges = ({ handler, packs }: t): readonly Public_data.lemma[] =>
	packs.flatMap(({ sites, variables, reached }) => {
		const value = reached && Matrix_interval_product.tighten(reached);
		if (value === undefined) return [];
		return sites.flatMap((site) => {
			const { kind, agent_type } = handler.sites[site];
			if (kind !== "Counter") return [];
			const [from, to] = value.ranges[variables.get(site) ?? 0];
			const graph = (said: Site_graphs.said) => [
				Site_graphs.agent(handler, agent_type, [[site, said]]),
			];
			return [
				{
					hyp: graph(Site_graphs.nothing),
					refinement: [graph({ kind: "Range", from, to })],
				},
			];
		});
	});
