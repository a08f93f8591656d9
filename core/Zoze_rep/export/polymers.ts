/** Which chains of agents can grow without end. */
import type * as Public_data from "../../api/public_data.ts";
import * as Contact_map_scc from "../../site_graphs/contact_map_scc.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Handler from "../frontend/handler.ts";
import * as Analyzer from "../reachability_analysis/analyzer.ts";
import * as Communication from "../reachability_analysis/communication.ts";
import type * as Contact_maps from "./contact_maps.ts";

/** Without an analysis, a chain may leave an agent by any site but the one that it came by. */
export function make(
	handler: Handler.t,
	possible: Contact_maps.possible,
	analysis?: Analyzer.t,
): Public_data.polymers["map"] {
	const end = ({ agent, site }: Contact_map_scc.end): Public_data.end => ({
		agent: handler.agents[agent].name,
		site_name: handler.sites[site].name,
	});
	return Contact_map_scc.polymers(
		links(handler, possible),
		analysis && reached(analysis),
	).map((links) => links.map(({ from, to }) => [end(from), end(to)]));
}

/** By the names of the agent and the site that they come from, then of those that they go to. */
function links(
	handler: Handler.t,
	possible: Contact_maps.possible,
): readonly Contact_map_scc.link[] {
	const ends = Handler.types_by_name(handler).flatMap((agent) =>
		handler.agents[agent].sites.map((site) => ({ agent, site })),
	);
	const place = new Map(ends.map(({ site }, i) => [site, i]));
	return ends.flatMap((from) =>
		Handler.partners(handler, from.site)
			.flatMap((partner, i) =>
				possible.value(from.site, i + 1) ? (place.get(partner) ?? []) : [],
			)
			.sort((a, b) => a - b)
			.map((i) => ({ from, to: ends[i] })),
	);
}

/** Whether there may be three agents, one beside the other, that two links join. */
function reached(
	analysis: Analyzer.t,
): (one: Contact_map_scc.link, other: Contact_map_scc.link) => boolean {
	const { handler } = analysis.complex;
	const ask = (...links: readonly Contact_map_scc.link[]) =>
		Analyzer.may_occur(analysis, row(handler, links));
	const pairs = new Map<Contact_map_scc.link, ReturnType<typeof ask>>();
	return (one, other) => {
		if (!Contact_map_scc.follows(one, other)) return false;
		if (!pairs.has(one)) pairs.set(one, ask(one));
		const pair = pairs.get(one);
		// Most answers are known from the agent in the middle.
		const { site } = other.from;
		const bound = Handler.bound_to(handler, site, other.to.site);
		return (
			pair !== undefined &&
			Communication.before(pair, 1, site).includes(bound) &&
			ask(one, other) !== undefined
		);
	};
}

/** Agents side by side, each joined to the next one. */
function row(
	handler: Handler.t,
	links: readonly Contact_map_scc.link[],
): Cctolva_sig.change {
	const bonds = links.map(
		({ from, to }, place): Cctolva_sig.bond => [
			{ agent: place, site: from.site },
			{ agent: place + 1, site: to.site },
		],
	);
	const sides = [links[0].from, ...links.map(({ to }) => to)].map(
		({ agent }) => ({
			type: agent,
			left: new Map<number, Cctolva_sig.state>(),
		}),
	);
	for (const [one, other] of bonds)
		for (const [{ agent, site }, partner] of [
			[one, other],
			[other, one],
		]) {
			const value = Handler.bound_to(handler, site, partner.site);
			const state = { from: value, to: value, partner, added: 0 };
			sides[agent].left.set(site, state);
		}
	return {
		agents: sides.map(({ type, left }) => ({
			type,
			named: [...left.keys()],
			left,
			right: left,
		})),
		made: [],
		kept: bonds,
		broken: [],
		lost: [],
	};
}
