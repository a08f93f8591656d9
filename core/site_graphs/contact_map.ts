/**
 * For every site of every agent type: the states that it can take in the model
 * and the sites that it can be bound to.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Json from "../dataStructures/json.ts";
import type * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Mods from "../dataStructures/mods.ts";
import * as Pp from "../dataStructures/pp.ts";
import type * as SetMap from "../dataStructures/setMap.ts";
import * as Signature from "./signature.ts";

export type site = {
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
	no_counters: boolean,
	signatures: Signature.s,
	contact_map: t,
): string =>
	Signature.print_declarations(no_counters, signatures, (agent, site) => {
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
export function print_cycles(signatures: Signature.s, contact_map: t): string {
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

function expect_list(json: Json.t, error_msg: string): readonly Json.t[] {
	if (!Json.is_list(json)) return Json.refuse(error_msg, json);
	return json;
}

function expect_int(json: Json.t, error_msg: string, whole = json): number {
	if (typeof json !== "number") return Json.refuse(error_msg, whole);
	return json;
}

/** For every site a list of its states and one of its partners. */
export const codec: JsonUtil.codec<t> = {
	to_json: (contact_map) =>
		contact_map.map((sites) =>
			sites.map(({ states, partners }) => [
				States.elements(states),
				Partners.elements(partners),
			]),
		),
	of_json: (json) =>
		expect_list(json, "Not a correct contact map").map((sites) =>
			expect_list(sites, "bla4").map((site) => {
				const lists = expect_list(site, "bla3");
				const [states, partners] = lists;
				if (lists.length !== 2 || !lists.every(Json.is_list))
					throw new Failure.Not_found();
				return {
					states: expect_list(states, "bla1").reduce<site["states"]>(
						(set, state) => States.add(expect_int(state, "bla1"), set),
						States.empty,
					),
					partners: expect_list(partners, "bla2").reduce<site["partners"]>(
						(set, partner) => {
							const pair = expect_list(partner, "bla2");
							if (pair.length !== 2) return Json.refuse("bla2", partner);
							const [agent, site] = pair.map((id) =>
								expect_int(id, "bla2", partner),
							);
							return Partners.add([agent, site], set);
						},
						Partners.empty,
					),
				};
			}),
		),
};
