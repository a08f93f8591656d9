/** What becomes of a rule when two sites of one of its agents change places. */
import * as Loc from "../../dataStructures/loc.ts";
import * as Signature from "../../site_graphs/signature.ts";
import type * as LDuvov from "../../terms/lDuvov.ts";
import type * as Patterns_extra from "./patterns_extra.ts";
import type * as Symmetries_sig from "./symmetries_sig.ts";

export type exchange = {
	readonly agent_type: number;
	readonly sites: readonly [number, number];
	/** Whether the sites give each other their states, their bonds or both. */
	readonly states: boolean;
	readonly bonds: boolean;
};

/** One after the other, they lead to all that the classes of sites allow. */
export const exchanges = (
	signatures: Signature.s,
	partitions: readonly Symmetries_sig.site_partition[],
): readonly exchange[] =>
	partitions.flatMap((found) => {
		const agent = Loc.annot_with_dummy(found.agent);
		const agent_type = Signature.num_of_agent(signatures, agent);
		return (
			[
				[found.over_binding_states, { states: false, bonds: true }],
				[found.over_internal_states, { states: true, bonds: false }],
				[found.over_full_states, { states: true, bonds: true }],
			] as const
		).flatMap(([classes, moved]) =>
			classes.flatMap((names) => {
				const [first, ...others] = names.map((name) =>
					Signature.id_of_site(signatures, agent, Loc.annot_with_dummy(name)),
				);
				return others.map(
					(other): exchange => ({
						...moved,
						agent_type,
						sites: [first, other],
					}),
				);
			}),
		);
	});

/**
 * One for each agent of the type that the rule has or speaks of: `x[y.A]` speaks of an A
 * that isn't in the list.
 */
export function* images(
	agents: Patterns_extra.t,
	exchange: exchange,
): Generator<Patterns_extra.t> {
	for (const [place, agent] of agents.entries()) {
		if (agent.type === exchange.agent_type)
			yield agents.with(place, {
				...agent,
				states: exchange.states
					? exchanged(agent.states, exchange.sites)
					: agent.states,
				ports: exchange.bonds
					? exchanged(agent.ports, exchange.sites)
					: agent.ports,
			});
		if (exchange.bonds)
			for (const [site, port] of agent.ports.entries()) {
				const link = image_of_partner(port.link[0], exchange);
				if (link)
					yield agents.with(place, {
						...agent,
						ports: agent.ports.with(site, {
							...port,
							link: [link, port.link[1]],
						}),
					});
			}
	}
}

const exchanged = <said>(
	by_site: readonly said[],
	[one, other]: exchange["sites"],
): readonly said[] =>
	by_site.with(one, by_site[other]).with(other, by_site[one]);

function image_of_partner(
	link: LDuvov.rule_link,
	{ agent_type, sites: [one, other] }: exchange,
): LDuvov.rule_link | undefined {
	if (link.kind !== "Bond_type" || link.agent_type !== agent_type)
		return undefined;
	if (link.site === one) return { ...link, site: other };
	return link.site === other ? { ...link, site: one } : undefined;
}
