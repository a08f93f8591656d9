/**
 * Which values two sites have had together, one at each end of a bond. They are tracked
 * where a rule side names both: for no other bonds and sites would it matter.
 */
import type * as Public_data from "../../api/public_data.ts";
import * as List_util from "../../dataStructures/list_util.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Handler from "../frontend/handler.ts";
import * as Site_graphs from "../frontend/site_graphs.ts";
import * as Communication from "./communication.ts";
import * as Composite_domain from "./composite_domain.ts";

/** Serves the bond from both its ends. */
type table = {
	/**
	 * Kept in one order: the smaller bond site comes first, and where both ends are the same site,
	 * the smaller tracked site does. `sites[i]` belongs to the agent at `bond[i]`.
	 */
	readonly bond: readonly [number, number];
	readonly sites: readonly [number, number];
	/** A byte for each pair of values. */
	readonly seen: Uint8Array;
	/**
	 * Stands for the table as a whole, so a reader of one pair also depends on the others.
	 */
	readonly fact: number;
};

/** A table as one end of the bond sees it. */
type view = {
	readonly table: table;
	readonly bond: readonly [own: number, other: number];
	readonly sites: readonly [own: number, other: number];
	/** How far the places of two neighbouring values are apart. */
	readonly steps: readonly [own: number, other: number];
};

/**
 * The views in both maps share the tables' bytes, so a pair added through one end is at once seen
 * from the other.
 */
export type t = {
	readonly queue: Composite_domain.t;
	readonly handler: Handler.t;
	readonly tables: readonly table[];
	/** By the site at this end of the bond. */
	readonly by_bond: ReadonlyMap<number, readonly view[]>;
	/** By the site whose values are tracked at this end. */
	readonly by_site: ReadonlyMap<number, readonly view[]>;
};

/**
 * Collects the tables from both sides of the rules, without duplicates, then indexes two views of
 * each. Bonds that a rule keeps count on both sides, since the sites named beside them may differ.
 */
export function create(
	queue: Composite_domain.t,
	{ handler, rules }: Cctolva_sig.complex,
): t {
	const tables = new Map<string, table>();
	const add = (
		bond: readonly [number, number],
		sites: readonly [number, number],
	): void => {
		// Without one fixed order, the same bond read from its other end would get a second table,
		// and pairs added to one would be missed in the other. The swapped call is in order, so it
		// goes no deeper.
		const is_in_order =
			bond[0] < bond[1] || (bond[0] === bond[1] && sites[0] <= sites[1]);
		if (!is_in_order) {
			add([bond[1], bond[0]], [sites[1], sites[0]]);
			return;
		}
		const key = [bond, sites].join();
		if (tables.has(key)) return;
		const [first, second] = sites.map((site) => Handler.values(handler, site));
		const fact = Composite_domain.new_fact(queue);
		tables.set(key, {
			bond,
			sites,
			seen: new Uint8Array(first * second),
			fact,
		});
	};
	const is_counter = (site: number) => handler.sites[site].kind === "Counter";
	for (const { agents, made, kept, broken } of rules)
		for (const [bonds, side] of [
			[[...kept, ...broken], "left"],
			[[...kept, ...made], "right"],
		] as const)
			for (const [one, other] of bonds) {
				// Leaves out the bond's own site, counters, and sites that this side of the rule
				// doesn't have.
				const named = ({ agent, site }: Cctolva_sig.end) =>
					agents[agent].named.filter(
						(own) =>
							own !== site && !is_counter(own) && agents[agent][side]?.has(own),
					);
				for (const own of named(one))
					for (const opposite of named(other))
						add([one.site, other.site], [own, opposite]);
			}
	const by_bond = new Map<number, view[]>();
	const by_site = new Map<number, view[]>();
	// Sorted so that the results don't depend on the order of the rules.
	const all = [...tables.values()].sort(in_order);
	for (const table of all) {
		const { bond, sites } = table;
		const width = Handler.values(handler, sites[1]);
		// Both views must reach the same byte. With a width of 3, value 2 at the first site and 1
		// at the second are at 2 * 3 + 1 = 7; from the other end, 1 * 1 + 2 * 3 = 7.
		const views: readonly view[] = [
			{ table, bond, sites, steps: [width, 1] },
			{
				table,
				bond: [bond[1], bond[0]],
				sites: [sites[1], sites[0]],
				steps: [1, width],
			},
		];
		for (const view of views) {
			List_util.add_to_group(by_bond, view.bond[0], view);
			List_util.add_to_group(by_site, view.sites[0], view);
		}
	}
	return { queue, handler, tables: all, by_bond, by_site };
}

const in_order = (a: table, b: table): number =>
	a.bond[0] - b.bond[0] ||
	a.bond[1] - b.bond[1] ||
	a.sites[0] - b.sites[0] ||
	a.sites[1] - b.sites[1];

/**
 * Where a bond joins two equal sites, both views of a table are found, so both directions are
 * tested and filled.
 */
const views_of = (
	{ by_bond }: t,
	[one, other]: Cctolva_sig.bond,
): readonly view[] =>
	(by_bond.get(one.site) ?? []).filter(({ bond }) => bond[1] === other.site);

// Pairs of values

function has(
	{ queue }: t,
	{ table, steps }: view,
	own: number,
	other: number,
): boolean {
	// Comes before the lookup, so that a negative answer is recorded as a read too.
	Composite_domain.read(queue, table.fact);
	return table.seen[own * steps[0] + other * steps[1]] === 1;
}

function add(
	{ queue }: t,
	{ table, steps }: view,
	own: number,
	other: number,
): void {
	const place = own * steps[0] + other * steps[1];
	// A pair that is known already must not count as growth. Bytes only go from 0 to 1, so a table
	// can grow only as often as it has pairs.
	if (table.seen[place] === 1) return;
	table.seen[place] = 1;
	Composite_domain.grow(queue, table.fact);
}

// Rules

/** Whether the sites that are asked at both ends of each bond fit each other. */
export function may_apply(domain: t, values: Communication.t): boolean {
	const { agents, kept, broken } = values.change;
	// Each view needs just one pair that fits, and views are judged apart from each other: two of
	// them may be satisfied by different values of the same site.
	return [...kept, ...broken].every((bond) => {
		const [one, other] = bond;
		return views_of(domain, bond).every((view) => {
			const [own, opposite] = view.sites;
			// The table may stem from another rule; where this one doesn't ask for both sites, it
			// sets no condition.
			if (
				!agents[one.agent].left?.has(own) ||
				!agents[other.agent].left?.has(opposite)
			)
				return true;
			const allowed = Communication.before(values, other.agent, opposite);
			return Communication.before(values, one.agent, own).some((value) =>
				allowed.some((partner) => has(domain, view, value, partner)),
			);
		});
	});
}

/**
 * New bonds get every combination of the values that both ends may have afterwards. Bonds that
 * stay are handled from the sites that receive a value.
 */
export function apply(domain: t, values: Communication.t): void {
	const { agents, made } = values.change;
	for (const bond of made) {
		const [one, other] = bond;
		for (const view of views_of(domain, bond)) {
			const partners = Communication.after(values, other.agent, view.sites[1]);
			for (const value of Communication.after(values, one.agent, view.sites[0]))
				for (const partner of partners) add(domain, view, value, partner);
		}
	}
	agents.forEach(({ named }, agent) => {
		for (const site of named) {
			const given = Communication.given(values, agent, site);
			if (given === undefined) continue;
			for (const view of domain.by_site.get(site) ?? [])
				change_at_bond(domain, values, agent, view, given);
		}
	});
}

/** The agent's own site gets another value, while a bond stays. */
function change_at_bond(
	domain: t,
	values: Communication.t,
	agent: number,
	view: view,
	given: number,
): void {
	const { left, right } = values.change.agents[agent];
	const [here, there] = view.bond;
	const [own, opposite] = view.sites;
	const state = left?.get(here);
	// A bond that the rule makes or breaks is no concern here; a site that neither side mentions
	// passes, as both lookups give `undefined`.
	if (left === undefined || state !== right?.get(here)) return;
	const partner = state?.partner;
	if (partner !== undefined && partner.site !== there) return;
	const bound = Handler.bound_to(domain.handler, here, there);
	if (!Communication.before(values, agent, here).includes(bound)) return;
	// An unshown partner may have any value, and the pairs seen so far narrow this down. A shown
	// one is limited to what the rule lets it have.
	const possible =
		partner === undefined
			? Array.from(
					{ length: Handler.values(domain.handler, opposite) },
					(_, value) => value,
				)
			: Communication.before(values, partner.agent, opposite);
	// Where the rule sets both ends, the old pair leads to the pair of new values. Otherwise the
	// partner keeps its value: if (0, 1) was seen and 2 is given, (2, 1) is added. Value 0 counts
	// as given, hence `??`.
	const new_value =
		partner && Communication.given(values, partner.agent, opposite);
	for (const value of Communication.before(values, agent, own))
		for (const other of possible)
			if (has(domain, view, value, other))
				add(domain, view, given, new_value ?? other);
}

// Results

/** The pairs of sites of which not every value goes with every other one. */
export function relations({
	handler,
	tables,
}: t): readonly Public_data.lemma[] {
	return tables.flatMap(({ bond, sites, seen }) => {
		const width = Handler.values(handler, sites[1]);
		const pairs: (readonly [number, number])[] = [];
		seen.forEach((is_seen, place) => {
			if (is_seen) pairs.push([Math.floor(place / width), place % width]);
		});
		// Counts the different values at each end. Pairs (0, 0) and (1, 1) are 2 out of 2 * 2, so
		// they are told; (0, 0) and (0, 1) are all of 1 * 2, so they aren't. An empty table gives
		// 0 = 0 and is left out as well.
		const [first, second] = [0, 1].map(
			(end) => new Set(pairs.map((pair) => pair[end])).size,
		);
		if (pairs.length === first * second) return [];
		// Without a pair it draws the bare bond, which is the hypothesis; with one, also the value
		// at each end.
		const graph = (pair?: readonly [number, number]) =>
			bond.map((site, end) =>
				Site_graphs.agent(handler, handler.sites[site].agent_type, [
					[site, Site_graphs.bond(1)],
					...(pair
						? [[sites[end], Site_graphs.value(pair[end])] as const]
						: []),
				]),
			);
		return [{ hyp: graph(), refinement: pairs.map(graph) }];
	});
}
