/**
 * For every site of every agent type: the states that it can take in the model
 * and the sites that it can be bound to.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Mods from "../dataStructures/mods.ts";
import * as Pp from "../dataStructures/pp.ts";
import type * as SetMap from "../dataStructures/setMap.ts";
import * as Signature from "./signature.ts";

type site = {
	readonly states: SetMap.set<number>;
	/** Pairs of agent type and site. */
	readonly partners: SetMap.set<Mods.pair<number>>;
};

/**
 * By agent type, then by site. While a model is compiled the entries are replaced
 * as bonds are met; an entry itself never changes, so that callers see by its
 * identity whether a bond was new.
 */
export type t = site[][];

const States = Mods.IntSetMap.Set;
const Partners = Mods.Int2SetMap.Set;

/** The declarations of agents that can do just this. */
export const print_duvov = (
	contact_map: t,
	no_counters: boolean,
	signatures: Signature.s,
): string =>
	Signature.print_declarations(signatures, no_counters, (agent, site) => {
		const { states, partners } = contact_map[agent][site];
		return {
			states: States.elements(states),
			partners: Partners.elements(partners),
		};
	});

// Cycles

type end = Mods.pair<number>;
type edge = readonly [from: end, to: end];

/**
 * The ways along bonds that lead from an agent type back to itself, each found
 * once: `A.x-y.B.z-t.`
 */
export function print_cycles(contact_map: t, signatures: Signature.s): string {
	const known = new Set<number>();
	const cycles: (readonly edge[])[] = [];
	const path: edge[] = [];
	const walk = (agent: number, arrival: number): void => {
		if (known.has(agent)) {
			const first = path.findLastIndex(([[from]]) => from === agent);
			if (first !== -1 && path[first][0][1] < arrival)
				cycles.push(path.slice(first));
			return;
		}
		known.add(agent);
		for (const [site, { partners }] of contact_map[agent].entries()) {
			if (site === arrival) continue;
			for (const partner of Partners.elements(partners)) {
				path.push([[agent, site], partner]);
				walk(...partner);
				path.pop();
			}
		}
	};
	for (let agent = contact_map.length - 1; agent >= 0; agent--)
		if (!known.has(agent)) walk(agent, -1);
	const print_edge = ([[agent, site], partner]: edge): string =>
		Signature.print_agent(signatures, agent) +
		`.${Signature.print_site(signatures, agent, site)}` +
		`-${Signature.print_site(signatures, ...partner)}.`;
	return cycles
		.reverse()
		.map((cycle) => cycle.map(print_edge).join(""))
		.join(Pp.space);
}

// JSON

const not_a_contact_map = "Not a correct contact map";

const set_codec = <K>(
	{ Set: Sets }: SetMap.instance<K>,
	element: JsonUtil.codec<K>,
	error_msg: string,
): JsonUtil.codec<SetMap.set<K>> =>
	JsonUtil.map<readonly K[], SetMap.set<K>>(
		JsonUtil.items(JsonUtil.refused_whole(error_msg, element)),
		Sets.elements,
		(elements) =>
			elements.reduce((set, element) => Sets.add(set, element), Sets.empty),
	);

const row = JsonUtil.row<site>(not_a_contact_map, {
	states: set_codec(Mods.IntSetMap, JsonUtil.int, not_a_contact_map),
	partners: set_codec(
		Mods.Int2SetMap,
		JsonUtil.compact_pair(JsonUtil.int, JsonUtil.int),
		not_a_contact_map,
	),
});

const site_codec: JsonUtil.codec<site> = {
	to_json: row.to_json,
	of_json: (json) => {
		const is_other_list =
			Json.is_list(json) && !(json.length === 2 && json.every(Json.is_list));
		if (is_other_list) throw new Failure.Not_found();
		return row.of_json(json);
	},
};

/** For every site a list of its states and one of its partners. */
export const codec: JsonUtil.codec<t> = JsonUtil.map(
	JsonUtil.items(
		JsonUtil.items(site_codec, not_a_contact_map),
		not_a_contact_map,
	),
	(contact_map) => contact_map,
	(contact_map) => contact_map.map((sites) => [...sites]),
);
