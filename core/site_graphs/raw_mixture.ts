/**
 * Agents as plain lists of sites: the agents that a rule creates, and initial
 * states. A bond is a number that stands on exactly two sites.
 */
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Counters_info from "./counters_info.ts";
import * as Signature from "./signature.ts";

export type agent = {
	readonly type: number;
	/** By site: the bond, `undefined` when the site is free. */
	readonly sites: (number | undefined)[];
	/** By site: the internal state, if the site has one. */
	readonly internals: (number | undefined)[];
};

export type t = readonly agent[];

/**
 * The agents as model text, `created` with the mark of new ones. Chains of hidden
 * agents are shown as the values that they stand for, unless `no_counters` asks to
 * see them.
 */
export function print_agents(
	mixture: t,
	no_counters: boolean,
	created: boolean,
	vocabulary: Counters_info.vocabulary,
): readonly string[] {
	const { signatures } = vocabulary;
	const value_at = no_counters
		? () => undefined
		: counter_reader(mixture, signatures);
	const print_site = (agent: agent, site: number): string | undefined => {
		const name = Signature.print_site(signatures, agent.type, site);
		const bond = agent.sites[site];
		const above_min = value_at(bond);
		if (above_min !== undefined) {
			if (Signature.is_inverted_counter(name)) return undefined;
			const value =
				Counters_info.get_minimum(vocabulary, agent.type, site) + above_min;
			return name + Marks.within(Marks.in_state, Marks.counter.equal + value);
		}
		return (
			Signature.print_site_internal_state(
				signatures,
				agent.type,
				site,
				agent.internals[site],
			) + Marks.within(Marks.in_link, String(bond ?? Marks.link.free))
		);
	};
	return mixture
		.filter(
			({ type }) =>
				no_counters || !Signature.is_counter_agent(signatures, type),
		)
		.map((agent) => {
			const sites = agent.sites.flatMap(
				(_, site) => print_site(agent, site) ?? [],
			);
			return (
				Signature.print_agent(signatures, agent.type) +
				Marks.within(Marks.sites, sites.join(Pp.comma)) +
				(created ? Marks.agent.created : "")
			);
		});
}

export const print = (
	mixture: t,
	no_counters: boolean,
	created: boolean,
	vocabulary: Counters_info.vocabulary,
): string =>
	print_agents(mixture, no_counters, created, vocabulary).join(Pp.comma);

/**
 * Finds how far above its minimum the counter is whose chain begins with a bond;
 * nothing for the bonds of other sites.
 */
export function counter_reader(
	mixture: t,
	signatures: Signature.s,
): (bond: number | undefined) => number | undefined {
	if (signatures.counter_agent_info === undefined) return () => undefined;
	const {
		id,
		ports: [before, after],
	} = signatures.counter_agent_info;
	const units = new Map<number | undefined, agent>();
	for (const agent of mixture)
		if (agent.type === id) units.set(agent.sites[before], agent);
	units.delete(undefined);
	return (first) => {
		const { length } = Signature.chain(units.get(first), ({ sites }) =>
			units.get(sites[after]),
		);
		return length === 0 ? undefined : length - 1;
	};
}

// JSON

const numbers = (error_msg: string): JsonUtil.codec<(number | undefined)[]> =>
	JsonUtil.map(
		JsonUtil.items(
			JsonUtil.refused_whole(error_msg, JsonUtil.option(JsonUtil.int)),
			error_msg,
		),
		(values) => values,
		(values) => [...values],
	);

export const codec: JsonUtil.codec<t> = JsonUtil.items(
	JsonUtil.record<agent>("Invalid raw_agent", {
		type: JsonUtil.int,
		sites: numbers("Invalid site link"),
		internals: numbers("Invalid internal state"),
	}),
	"Invalid raw_mixture",
);
