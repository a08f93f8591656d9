/** What is known of the agents of a rule while it is looked at. */
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Views_domain from "./views_domain.ts";

export type t = {
	readonly change: Cctolva_sig.change;
	readonly views: Views_domain.t;
	/** By place. Agents that the rule creates are not found. */
	readonly found: readonly (Views_domain.found | undefined)[];
	/** By place, then by site, as far as somebody has asked. */
	readonly known: readonly Map<number, readonly number[]>[];
};

/**
 * Answers `undefined` if an agent of the rule is missing. `others` may have agents of which
 * less is said, at the same places, if no fact grows any more.
 */
export function create(
	views: Views_domain.t,
	change: Cctolva_sig.change,
	others: readonly Cctolva_sig.agent[] = [],
): t | undefined {
	const found: (Views_domain.found | undefined)[] = [];
	for (const [place, agent] of change.agents.entries()) {
		const one =
			agent.left &&
			(others.length > 0
				? Views_domain.find_among(views, others[place], agent)
				: Views_domain.find(views, agent));
		if (agent.left && one === undefined) return undefined;
		found.push(one);
	}
	return { change, views, found, known: found.map(() => new Map()) };
}

/** The values that a site may have when the rule applies; none if it creates the agent. */
export function before(
	{ views, found, known }: t,
	agent: number,
	site: number,
): readonly number[] {
	const agent_found = found[agent];
	if (agent_found === undefined) return [];
	let values = known[agent].get(site);
	if (values === undefined) {
		values = Views_domain.values(views, agent_found, site);
		known[agent].set(site, values);
	}
	return values;
}

/** The value that the rule gives to a site, if it does. */
export function given(
	{ change }: t,
	agent: number,
	site: number,
): number | undefined {
	const { left, right } = change.agents[agent];
	const state = right?.get(site);
	return state === left?.get(site) ? undefined : state?.from;
}

export function after(t: t, agent: number, site: number): readonly number[] {
	const value = given(t, agent, site);
	return value === undefined ? before(t, agent, site) : [value];
}
