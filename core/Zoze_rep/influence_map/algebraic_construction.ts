/**
 * Whether an influence is possible when one looks further than at one site: what somebody
 * asks for is laid on what the rule says of its agents, beginning with the agent that the
 * rule touches.
 */
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Handler from "../frontend/handler.ts";
import * as Analyzer from "../reachability_analysis/analyzer.ts";
import * as Influence_map from "./influence_map.ts";
import * as Quark from "./quark.ts";

/** By the place of who is asked for: the place of the same agent in the rule, if it is there. */
type places = readonly (number | undefined)[];

/** Answers `undefined` if the agents contradict each other. */
function lay({
	side,
	touched,
	test,
}: Influence_map.influence): places | undefined {
	const places: (number | undefined)[] = [];
	places[test.place] = touched.place;
	const waiting = [test.place];
	for (const place of waiting) {
		const said = touched.agents[places[place] ?? 0][side];
		for (const [site, one] of test.group.agents[place].left ?? []) {
			const other = said?.get(site);
			if (other === undefined) continue;
			if (one.from > other.to || one.to < other.from) return undefined;
			if (one.partner === undefined || other.partner === undefined) continue;
			const known = places[one.partner.agent];
			if (known === other.partner.agent) continue;
			if (known !== undefined || places.includes(other.partner.agent))
				return undefined;
			places[one.partner.agent] = other.partner.agent;
			waiting.push(one.partner.agent);
		}
	}
	return places;
}

/** The agents around fit as well. */
export const fits = (influence: Influence_map.influence): boolean =>
	lay(influence) !== undefined;

/**
 * There may be such agents, both for whoever asks for them and for the rule. The two are
 * not looked for together: an agent that is asked for may be another one of the rule.
 */
export function occurs(
	analysis: Analyzer.t,
): (influence: Influence_map.influence) => boolean {
	/** Many influences lead to the same question. */
	const answers = new Map<string, boolean>();
	const may_occur = (
		agents: readonly Cctolva_sig.agent[],
		others: readonly Cctolva_sig.agent[],
	): boolean => {
		const key = Quark.text(agents);
		let answer = answers.get(key);
		if (answer === undefined) {
			answer =
				Analyzer.may_occur(analysis, pattern(agents), others) !== undefined;
			answers.set(key, answer);
		}
		return answer;
	};
	return (influence) => {
		const places = lay(influence);
		return (
			places !== undefined &&
			may_occur(asked_agents(influence, places), influence.test.group.agents) &&
			may_occur(rule_agents(influence, places), influence.touched.agents)
		);
	};
}

const pattern = (agents: readonly Cctolva_sig.agent[]): Cctolva_sig.change => ({
	agents,
	made: [],
	kept: agents.flatMap(({ left }, agent) =>
		[...(left ?? [])].flatMap(([site, { partner }]): Cctolva_sig.bond[] =>
			partner !== undefined &&
			(agent < partner.agent ||
				(agent === partner.agent && site < partner.site))
				? [[{ agent, site }, partner]]
				: [],
		),
	),
	broken: [],
	lost: [],
});

/** Whoever is asked for, with what the rule says of them on this side. */
function asked_agents(
	{ side, touched, test }: Influence_map.influence,
	places: places,
): readonly Cctolva_sig.agent[] {
	const back = inverse(places);
	return test.group.agents.map((agent, i) => {
		const place = places[i];
		const said = place === undefined ? undefined : touched.agents[place][side];
		return said ? joined(agent, said, back) : agent;
	});
}

/**
 * The agents that the rule finds, with whatever is asked of them and was so before the event:
 * not what the rule writes, nor that a site is free if the rule may have set it free. Of a
 * partner that one of them loses, only the kind is known: it may be another one of them.
 */
function rule_agents(
	{ side, touched, test, site, before }: Influence_map.influence,
	places: places,
): readonly Cctolva_sig.agent[] {
	const { agents, label, place, releases } = touched;
	if (label < 0) {
		const named = agents.slice(0, -1);
		const own = named.map((_, i) => i);
		return named.map((agent) =>
			agent.left
				? joined(Quark.unchanged(agent.type, new Map()), agent.left, own)
				: agent,
		);
	}
	const back = inverse(places);
	return agents.map((agent, i) => {
		const { type, left, right } = agent;
		if (left === undefined) return agent;
		const found = new Map(left);
		if (i === place && site !== undefined)
			found.set(site, { ...nothing, ...left.get(site), ...before });
		const asked = [...(test.group.agents[back[i] ?? -1]?.left ?? [])].filter(
			([site, { to }]) =>
				side === "left" ||
				(right?.get(site) === left.get(site) &&
					!(releases && to === Handler.free)),
		);
		return joined(Quark.unchanged(type, found), asked, places);
	});
}

const inverse = (places: places): places => {
	const inverse: (number | undefined)[] = [];
	places.forEach((place, i) => {
		if (place !== undefined) inverse[place] = i;
	});
	return inverse;
};

/** `places` tells which of the partners stand beside the agent. Of others, the kind stays. */
function joined(
	{ type, left }: Cctolva_sig.agent,
	said: Iterable<readonly [site: number, state: Cctolva_sig.state]>,
	places: places,
): Cctolva_sig.agent {
	const side = new Map(left);
	for (const [site, state] of said) {
		const own = side.get(site) ?? nothing;
		const agent = places[state.partner?.agent ?? -1];
		side.set(site, {
			...Influence_map.meet(own, state),
			partner:
				own.partner ??
				(state.partner && agent !== undefined
					? { ...state.partner, agent }
					: undefined),
			added: 0,
		});
	}
	return Quark.unchanged(type, side);
}

/** What is known of a site that nobody speaks of. */
const nothing: Cctolva_sig.state = {
	from: -Infinity,
	to: Infinity,
	partner: undefined,
	added: 0,
};
