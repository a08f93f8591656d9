/** Ways from one agent of a mixture to another, bond by bond. */
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Agent from "./agent.ts";
import * as Edges from "./edges.ts";
import type * as Instantiation from "./instantiation.ts";
import type * as Signature from "./signature.ts";
import * as Visits from "./visits.ts";

type end = Instantiation.site<Agent.t>;

/** One bond, from the agent that was left to the one that was reached. */
type step = { readonly reached: end; readonly left: end };

/** The last bond comes first. */
export type t = readonly step[];

export const is_valid_path = (path: t, edges: Edges.t): boolean =>
	path.every(
		({ reached, left }) =>
			Edges.is_agent(edges, reached.agent) &&
			Edges.is_agent(edges, left.agent) &&
			Edges.link_exists(
				edges,
				left.agent.id,
				left.site,
				reached.agent.id,
				reached.site,
			),
	);

/**
 * A shortest way of at least one bond from one of the first agents to one of the
 * others. One bond is tried even when `max_distance` is 0.
 */
export function are_connected(
	edges: Edges.t,
	nodes_x: readonly number[],
	nodes_y: readonly number[],
	max_distance: number | undefined,
): t | undefined {
	if (!Edges.in_same_connected_component(edges, nodes_x[0], nodes_y[0]))
		return undefined;
	const wanted = Visits.begin(edges.visits, edges.next_id, 2);
	const reached = wanted + 1;
	const { marks } = edges.visits;
	for (const id of nodes_y) marks[id] = wanted;
	for (const id of nodes_x) marks[id] = reached;
	// For each agent that was reached: the one before it, by its place here, and the
	// site that was left there.
	const agents = [...nodes_x];
	const before = nodes_x.map(() => -1);
	const sites_left = nodes_x.map(() => -1);
	for (let depth = 1, level = 0; level < agents.length; depth++) {
		const next_level = agents.length;
		for (let place = next_level - 1; place >= level; place--) {
			const id = agents[place];
			for (let site = Edges.arity(edges, id) - 1; site >= 0; site--) {
				const partner = Edges.partner(edges, id, site);
				if (partner < 0 || marks[partner] === reached) continue;
				const is_found = marks[partner] === wanted;
				marks[partner] = reached;
				agents.push(partner);
				before.push(place);
				sites_left.push(site);
				if (is_found) return way_back(edges, agents, before, sites_left);
			}
		}
		if (max_distance !== undefined && depth >= max_distance) return undefined;
		level = next_level;
	}
	return undefined;
}

/** The way to the last agent. */
function way_back(
	edges: Edges.t,
	agents: readonly number[],
	before: readonly number[],
	sites_left: readonly number[],
): t {
	const agent = (id: number): Agent.t => ({ id, type: Edges.sort(edges, id) });
	const path: step[] = [];
	for (
		let place = agents.length - 1;
		before[place] !== -1;
		place = before[place]
	) {
		const from = agents[before[place]];
		const site = sites_left[place];
		path.push({
			reached: {
				agent: agent(agents[place]),
				site: Edges.partner_site(edges, from, site),
			},
			left: { agent: agent(from), site },
		});
	}
	return path;
}

/** The agents that `are_connected` would find, one by one, from the same start. */
export function agents_near(
	edges: Edges.t,
	start: Iterable<number>,
	max_distance: number,
): readonly number[] {
	const reached = Visits.begin(edges.visits, edges.next_id, 1);
	const { marks } = edges.visits;
	const agents = [...start];
	const first = agents.length;
	for (const id of agents) marks[id] = reached;
	let place = 0;
	for (let depth = 1; place < agents.length; depth++) {
		for (const end = agents.length; place < end; place++) {
			const id = agents[place];
			for (let site = Edges.arity(edges, id) - 1; site >= 0; site--) {
				const partner = Edges.partner(edges, id, site);
				if (partner < 0 || marks[partner] === reached) continue;
				marks[partner] = reached;
				agents.push(partner);
			}
		}
		if (depth >= max_distance) break;
	}
	return agents.slice(first);
}

/** The agent that a step leaves is named where the next step in the list does not. */
export const print_path = (
	path: t,
	signatures: Signature.s | undefined,
): string =>
	path.length === 0
		? Pp.empty_set
		: path
				.map(({ reached, left }, i) => {
					const next = path.at(i + 1);
					const is_named =
						next !== undefined && Agent.equal(left.agent, next.reached.agent);
					return (
						print_end(signatures, reached) +
						"-" +
						(is_named
							? Agent.print_site(left.agent, signatures, left.site)
							: print_end(signatures, left))
					);
				})
				.join(Pp.space);

const print_end = (
	signatures: Signature.s | undefined,
	{ agent, site }: end,
): string =>
	Agent.print(agent, signatures, true) +
	Marks.link.of +
	Agent.print_site(agent, signatures, site);
