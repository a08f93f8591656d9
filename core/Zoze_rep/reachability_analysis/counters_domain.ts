/**
 * The values of counters, and what they count. A counter is looked at together with the
 * sites that some agent of a rule names beside it: a number for the counter, and for each
 * value of a site one that is 1 if the site has it, else 0.
 */
import type * as Public_data from "../../api/public_data.ts";
import * as List_util from "../../dataStructures/list_util.ts";
import * as Union_find from "../../dataStructures/union_find.ts";
import type * as Intervalles from "../abstract_domains/intervalles.ts";
import type * as Numerical_domain from "../abstract_domains/numerical_domain.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Handler from "../frontend/handler.ts";
import * as Site_graphs from "../frontend/site_graphs.ts";
import type * as Communication from "./communication.ts";
import * as Composite_domain from "./composite_domain.ts";

/**
 * Sites of one type of agent, with a single `value` for all such agents together. Only `apply`
 * changes `reached`, and the steps that have read `fact` then wait again.
 */
type pack<value> = {
	readonly fact: number;
	readonly sites: readonly number[];
	/** By site: the variable of the counter, or of the first value. */
	readonly variables: ReadonlyMap<number, number>;
	/** By variable: where its range may stop growing. */
	readonly limits: readonly (readonly number[])[];
	/** What all agents together have been, once there is one. */
	reached: value | undefined;
};

type domain<value> = {
	readonly queue: Composite_domain.t;
	readonly handler: Handler.t;
	readonly numbers: Numerical_domain.t<value>;
	readonly packs: readonly pack<value>[];
	readonly of_site: ReadonlyMap<number, pack<value>>;
};

/** The same for whatever is known of the numbers. */
export type t = {
	readonly may_apply: (values: Communication.t) => boolean;
	readonly apply: (values: Communication.t) => void;
	/** The range of each counter that a rule names. */
	readonly ranges: () => readonly Public_data.lemma[];
};

/**
 * The closures hide what `value` is, so the analysis can hold intervals or octagons alike.
 */
export function make<value>(
	queue: Composite_domain.t,
	complex: Cctolva_sig.complex,
	numbers: Numerical_domain.t<value>,
): t {
	const domain = create(queue, complex, numbers);
	return {
		may_apply: (values) => may_apply(domain, values),
		apply: (values) => apply(domain, values),
		ranges: () => ranges(domain),
	};
}

function create<value>(
	queue: Composite_domain.t,
	{ handler, rules, initial }: Cctolva_sig.complex,
	numbers: Numerical_domain.t<value>,
): domain<value> {
	const is_counter = (site: number) => handler.sites[site].kind === "Counter";
	const groups = Union_find.create(handler.sites.length);
	const needed = new Set<number>();
	for (const { agents } of rules)
		for (const { named } of agents) {
			// Only agents that name a counter bring sites together. If one names counter 4 and
			// site 5, and another counter 4 and site 6, all three get into one pack.
			if (!named.some(is_counter)) continue;
			for (const site of named) {
				needed.add(site);
				Union_find.union(groups, site, named[0]);
			}
		}
	const limits = counter_limits(handler, [...rules, ...initial]);
	const sites_of = new Map<number, number[]>();
	// The order of the sites in a pack settles the order of its variables, and `created` lists its
	// numbers in the same order.
	for (const site of [...needed].sort((a, b) => a - b))
		List_util.add_to_group(sites_of, Union_find.find(groups, site), site);
	const packs = [...sites_of.values()].map((sites): pack<value> => {
		// A counter takes one variable, another site one for each value. With a counter first and
		// then a site of three values, the constant is variable 0, the counter 1, and the values 2
		// to 4.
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
	return { queue, handler, numbers, packs, of_site };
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
	// Sites that aren't counters have no set in `limits` and are passed over. A counter from 0 to
	// 5 with default 0, tested from 3 without an upper end, gets 0, 1, 3 and 5, as infinite ends
	// are dropped below.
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

/** What the variables of a site may be when it is in this state. */
function* tests(
	handler: Handler.t,
	variables: ReadonlyMap<number, number>,
	site: number,
	{ from, to }: Pick<Cctolva_sig.state, "from" | "to">,
): Generator<readonly [variable: number, range: Intervalles.range]> {
	const first = variables.get(site) ?? 0;
	if (handler.sites[site].kind === "Counter") {
		yield [first, [from, to]];
		return;
	}
	// Values outside the range get 0, but one gets 1 only if it is the single value left. With
	// three values, from 1 to 1 gives 0, 1, 0, while from 0 to 1 says only that the third is 0.
	for (let value = 0; value < Handler.values(handler, site); value++)
		if (value < from || value > to) yield [first + value, [0, 0]];
		else if (from === to) yield [first + value, [1, 1]];
}

/** The agents that are in all these states, if there may be some. */
function ask<value>(
	{ queue, handler, numbers }: domain<value>,
	pack: pack<value>,
	side: Cctolva_sig.side,
): value | undefined {
	// Read before any answer, so that a step refused here waits again when the pack grows.
	Composite_domain.read(queue, pack.fact);
	let value = pack.reached;
	if (value === undefined) return undefined;
	const asked = pack.sites.flatMap((site) => {
		const state = side.get(site);
		return state ? [...tests(handler, pack.variables, site, state)] : [];
	});
	// Most rules fail here, without a look at the equations.
	for (const [variable, [from, to]] of asked) {
		const range = numbers.range(value, variable);
		if (range[0] > to || range[1] < from) return undefined;
	}
	for (const [variable, range] of asked) {
		value = numbers.test(value, variable, range);
		if (value === undefined) return undefined;
	}
	return asked.length === 0 ? value : numbers.tighten(value);
}

function change<value>(
	{ handler, numbers }: domain<value>,
	pack: pack<value>,
	{ left, right }: Cctolva_sig.agent,
	value: value,
): value | undefined {
	let changed: value | undefined = value;
	for (const site of pack.sites) {
		const before = left?.get(site);
		const after = right?.get(site);
		// Compared by identity, as in `Communication.given`: the same object on both sides means
		// that the rule leaves the site alone.
		if (after === undefined || after === before) continue;
		const first = pack.variables.get(site) ?? 0;
		if (handler.sites[site].kind === "Counter")
			changed = numbers.add(changed, first, after.added);
		else if (before !== undefined && before.from === before.to) {
			// The old value is known, so the 1 moves from its variable to that of the new value.
			// Going from 1 to 2 among three values turns 0, 1, 0 into 0, 0, 1.
			changed = numbers.add(changed, first + before.from, -1);
			changed = numbers.add(changed, first + after.from, 1);
		} else {
			// The old value is open, so no single shift fits all agents. The variables are first
			// set loose between 0 and 1, then the tests pin them to the new state; without
			// forgetting, only agents that were in it already would pass.
			for (let i = 0; i < Handler.values(handler, site); i++)
				changed = numbers.forget(changed, first + i, [0, 1]);
			for (const [variable, range] of tests(
				handler,
				pack.variables,
				site,
				after,
			)) {
				changed = numbers.test(changed, variable, range);
				if (changed === undefined) return undefined;
			}
		}
	}
	return changed;
}

/** A created agent is in one state at each site. */
function created<value>(
	{ handler, numbers }: domain<value>,
	{ sites }: pack<value>,
	side: Cctolva_sig.side,
): value {
	return numbers.point(
		sites.flatMap((site) => {
			// A site that the new agent doesn't mention counts as 0, a counter too. A counter at 2
			// and a site of three values at 1 give 2, 0, 1, 0; the constant isn't in this list.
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

const packs_of = <value>(
	{ packs, of_site, handler }: domain<value>,
	{ type, named, left }: Cctolva_sig.agent,
): ReadonlySet<pack<value>> =>
	new Set(
		left === undefined
			? packs.filter(({ sites }) => handler.sites[sites[0]].agent_type === type)
			: named.flatMap((site) => of_site.get(site) ?? []),
	);

const may_apply = <value>(
	domain: domain<value>,
	{ change }: Communication.t,
): boolean =>
	change.agents.every((agent) => {
		// A created agent needs nobody to be there, so it can't hold the rule back.
		const { left } = agent;
		return (
			left === undefined ||
			[...packs_of(domain, agent)].every(
				(pack) => ask(domain, pack, left) !== undefined,
			)
		);
	});

function apply<value>(domain: domain<value>, values: Communication.t): void {
	for (const agent of values.change.agents) {
		const { left, right } = agent;
		// A removed agent takes nothing away from `reached`, which keeps whatever agents have
		// been.
		if (right === undefined) continue;
		for (const pack of packs_of(domain, agent)) {
			// Asked anew, as an agent before this one may have grown the same pack. It also makes
			// this step a reader, so a rule that raises a counter wakes itself until joining adds
			// nothing.
			const before = left && ask(domain, pack, left);
			const added = left
				? before && change(domain, pack, agent, before)
				: created(domain, pack, right);
			if (added === undefined) continue;
			const { reached } = pack;
			pack.reached = reached
				? domain.numbers.join(reached, added, pack.limits)
				: added;
			// By identity: the steps come to rest only if `join` gives back `reached` itself once
			// nothing is new. The first agent counts as growth too, as `reached` was undefined
			// before.
			if (pack.reached !== reached)
				Composite_domain.grow(domain.queue, pack.fact);
		}
	}
}

// Results

const ranges = <value>({
	handler,
	numbers,
	packs,
}: domain<value>): readonly Public_data.lemma[] =>
	packs.flatMap(({ sites, variables, reached }) => {
		// A pack that no agent has reached tells no ranges.
		const value = reached && numbers.tighten(reached);
		if (value === undefined) return [];
		return sites.flatMap((site) => {
			const { kind, agent_type } = handler.sites[site];
			if (kind !== "Counter") return [];
			const [from, to] = numbers.range(value, variables.get(site) ?? 0);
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
