/**
 * What the nodes of the influence map test and change. These are all rules, and after
 * them all variables; a variable that doesn't count a pattern tests nothing.
 */
import * as List_util from "../../dataStructures/list_util.ts";
import * as Union_find from "../../dataStructures/union_find.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Handler from "../frontend/handler.ts";

/** Agents that hang together. What several nodes ask for is here only once. */
export type group = {
	readonly agents: readonly Cctolva_sig.agent[];
	/** Whoever asks for them, and at which places the agents stand there. */
	readonly nodes: {
		readonly node: number;
		readonly places: readonly number[];
	}[];
};

export type test = { readonly group: group; readonly place: number };

/** An agent that a rule creates, changes, removes or sets free. */
export type touched = {
	/** Its place in the rule, or -1 - i for a partner that the agent at the place i loses. */
	readonly label: number;
	/** Those of the rule. A partner that is lost stands behind them. */
	readonly agents: readonly Cctolva_sig.agent[];
	readonly place: number;
	/** Whether the rule may set free somebody whom it doesn't name. */
	readonly releases: boolean;
};

export type t = {
	readonly handler: Handler.t;
	/** How many agents the largest node has. */
	readonly most_agents: number;
	/** By node. */
	readonly touched: readonly (readonly touched[])[];
	/** Who asks for an agent of a type, and who says something of a site. */
	readonly of_type: ReadonlyMap<number, readonly test[]>;
	readonly of_site: ReadonlyMap<number, readonly test[]>;
};

/** Leaves out the nodes that can't be found anywhere. */
export function quarkify(
	{ handler, rules, variables }: Cctolva_sig.complex,
	may_be_found: (change: Cctolva_sig.change) => boolean,
): t {
	const groups = new Map<string, group>();
	const nodes = [...rules, ...variables.map(({ pattern }) => pattern)];
	const touched = nodes.map((change, node) => {
		if (change === undefined || !may_be_found(change)) return [];
		for (const places of connected(change)) {
			const agents = places.map((place) => asked(change.agents[place], places));
			const key = text(agents);
			let group = groups.get(key);
			if (group === undefined) {
				group = { agents, nodes: [] };
				groups.set(key, group);
			}
			group.nodes.push({ node, places });
		}
		return touched_agents(handler, change);
	});
	const of_type = new Map<number, test[]>();
	const of_site = new Map<number, test[]>();
	for (const group of groups.values())
		group.agents.forEach(({ type, named }, place) => {
			const test = { group, place };
			List_util.add_to_group(of_type, type, test);
			for (const site of named) List_util.add_to_group(of_site, site, test);
		});
	const most_agents = nodes.reduce(
		(most, change) => Math.max(most, change?.agents.length ?? 0),
		0,
	);
	return { handler, most_agents, touched, of_type, of_site };
}

/** Where nothing may be bound, nobody is found by a bond. */
export const may_be_found = ({ agents }: Cctolva_sig.change): boolean =>
	agents.every(({ left }) =>
		[...(left?.values() ?? [])].every(({ from, to }) => from <= to),
	);

// Tests

/** The places of the agents that are found, put together as they are bound. */
function connected({
	agents,
	kept,
	broken,
}: Cctolva_sig.change): Iterable<readonly number[]> {
	const parts = Union_find.create(agents.length);
	for (const [one, other] of [...kept, ...broken])
		Union_find.union(parts, one.agent, other.agent);
	const connected = new Map<number, number[]>();
	agents.forEach(({ left }, place) => {
		if (left)
			List_util.add_to_group(connected, Union_find.find(parts, place), place);
	});
	return connected.values();
}

/** What is asked of an agent, beside those at these places. */
function asked(
	{ type, left }: Cctolva_sig.agent,
	places: readonly number[],
): Cctolva_sig.agent {
	const side = new Map<number, Cctolva_sig.state>();
	for (const [site, { from, to, partner }] of left ?? [])
		side.set(site, {
			from,
			to,
			partner: partner && {
				agent: places.indexOf(partner.agent),
				site: partner.site,
			},
			added: 0,
		});
	return unchanged(type, side);
}

export const unchanged = (
	type: number,
	side: Cctolva_sig.side,
): Cctolva_sig.agent => ({
	type,
	named: [...side.keys()].sort((a, b) => a - b),
	left: side,
	right: side,
});

/** The same for agents that ask for the same. */
export function text(agents: readonly Cctolva_sig.agent[]): string {
	let text = "";
	for (const { type, named, left } of agents) {
		text += `;${type}`;
		for (const site of named) {
			const state = left?.get(site);
			if (state === undefined) continue;
			text += ` ${site} ${state.from} ${state.to}`;
			if (state.partner) text += `.${state.partner.agent}`;
		}
	}
	return text;
}

// Changes

function touched_agents(
	handler: Handler.t,
	change: Cctolva_sig.change,
): readonly touched[] {
	const releases = change.lost.length > 0;
	const { agents } = change;
	const touched: touched[] = [];
	agents.forEach(({ left, right, named }, place) => {
		const is_touched =
			left === undefined ||
			right === undefined ||
			named.some((site) => left.get(site) !== right.get(site));
		if (is_touched) touched.push({ label: place, agents, place, releases });
	});
	for (const end of change.lost) {
		const { from, to } = agents[end.agent].left?.get(end.site) ?? {
			from: 1,
			to: Handler.partners(handler, end.site).length,
		};
		for (let value = Math.max(1, from); value <= to; value++)
			touched.push({
				label: -1 - end.agent,
				agents: with_partner(handler, agents, end, value),
				place: agents.length,
				releases,
			});
	}
	return touched;
}

/** With the partner that an agent loses, of which nothing else is known. */
function with_partner(
	handler: Handler.t,
	agents: readonly Cctolva_sig.agent[],
	end: Cctolva_sig.end,
	value: number,
): readonly Cctolva_sig.agent[] {
	const site = Handler.partners(handler, end.site)[value - 1];
	const bound = (value: number, partner: Cctolva_sig.end) => ({
		from: value,
		to: value,
		partner,
		added: 0,
	});
	const agent = agents[end.agent];
	const partner = { agent: agents.length, site };
	return [
		...agents.with(end.agent, {
			...agent,
			left: new Map(agent.left).set(end.site, bound(value, partner)),
		}),
		{
			type: handler.sites[site].agent_type,
			named: [site],
			left: new Map([
				[site, bound(Handler.bound_to(handler, site, end.site), end)],
			]),
			right: new Map([[site, free]]),
		},
	];
}

const free: Cctolva_sig.state = {
	from: Handler.free,
	to: Handler.free,
	partner: undefined,
	added: 0,
};
