/** What becomes of a rule when two sites of one of its agents change places. */
import type * as LDuvov from "../../terms/lDuvov.ts";
import type * as Patterns_extra from "./patterns_extra.ts";

export type exchange = {
	readonly agent_type: number;
	readonly sites: readonly [number, number];
	/** Whether the sites give each other their states, their bonds or both. */
	readonly states: boolean;
	readonly bonds: boolean;
};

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
