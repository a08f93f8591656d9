/** What can be asked of the static analyser about a model. */
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import type * as Loc from "../dataStructures/loc.ts";
import * as Public_data from "./public_data.ts";

const { int, option } = JsonUtil;

/** By what is asked. */
export type results = {
	/** Of low accuracy if nothing is said. */
	readonly get_contact_map: (
		accuracy: Public_data.accuracy_level | undefined,
	) => Public_data.contact_map;
	/** Of all rules, then of all variables. */
	readonly get_pos_of_rules_and_vars: () => readonly Loc.annoted<Public_data.node>[];
	readonly get_dead_rules: () => readonly Public_data.rule[];
	readonly get_dead_agents: () => readonly Public_data.agent_kind[];
	readonly get_non_weakly_reversible_transitions: () => readonly Public_data.separating_transition[];
	readonly get_constraints_list: () => readonly Public_data.lemmas[];
	/** The whole map as JSON text: it may be large, and only goes into a file. */
	readonly get_influence_map_raw: (
		accuracy: Public_data.accuracy_level | undefined,
	) => string;
	readonly get_all_nodes_of_influence_map: (
		accuracy: Public_data.accuracy_level | undefined,
	) => Public_data.nodes_of_influence_map;
	/** The nodes within some steps along influences, against them, and in all. */
	readonly get_local_influence_map: (
		accuracy: Public_data.accuracy_level | undefined,
		fwd: number | undefined,
		bwd: number | undefined,
		total: number | undefined,
		origin: Public_data.short_node | undefined,
	) => Public_data.local_influence_map;
	/** The first of all nodes. */
	readonly get_default_node: () => Public_data.node | undefined;
	/** All nodes stand in a ring. */
	readonly get_next_node: (
		node: Public_data.short_node | undefined,
	) => Public_data.node | undefined;
	readonly get_previous_node: (
		node: Public_data.short_node | undefined,
	) => Public_data.node | undefined;
	readonly get_polymers: (
		accuracy_cm: Public_data.accuracy_level | undefined,
		accuracy_scc: Public_data.accuracy_level | undefined,
	) => Public_data.polymers;
};

type request<given extends readonly unknown[], answer> = {
	readonly tag: string;
	/** What follows the tag. Null stands for what is left out. */
	readonly given: { readonly [i in keyof given]: JsonUtil.codec<given[i]> };
	/** Whether the first one may also be missing in front of all others. */
	readonly may_lack_first?: true;
	readonly answer: JsonUtil.codec<answer>;
};

export const by_method: {
	readonly [method in keyof results]: request<
		Parameters<results[method]>,
		ReturnType<results[method]>
	>;
} = {
	get_contact_map: {
		tag: "contact map",
		given: [option(Public_data.accuracy)],
		answer: Public_data.contact_map,
	},
	get_pos_of_rules_and_vars: {
		tag: "node positions",
		given: [],
		answer: Public_data.positions,
	},
	get_dead_rules: {
		tag: "dead rules",
		given: [],
		answer: Public_data.dead_rules,
	},
	get_dead_agents: {
		tag: "dead agents",
		given: [],
		answer: Public_data.dead_agents,
	},
	get_non_weakly_reversible_transitions: {
		tag: "separating transitions",
		given: [],
		answer: Public_data.separating_transitions,
	},
	get_constraints_list: {
		tag: "constraints",
		given: [],
		answer: Public_data.lemmas_list,
	},
	get_influence_map_raw: {
		tag: "influence map",
		given: [option(Public_data.accuracy)],
		answer: JsonUtil.text,
	},
	get_all_nodes_of_influence_map: {
		tag: "influence nodes",
		given: [option(Public_data.accuracy)],
		answer: Public_data.nodes_of_influence_map,
	},
	get_local_influence_map: {
		tag: "local influence map",
		given: [
			option(Public_data.accuracy),
			option(int),
			option(int),
			option(int),
			option(Public_data.short_node),
		],
		may_lack_first: true,
		answer: Public_data.local_influence_map,
	},
	get_default_node: {
		tag: "default node",
		given: [],
		answer: option(Public_data.node),
	},
	get_next_node: {
		tag: "next node",
		given: [option(Public_data.short_node)],
		answer: option(Public_data.node),
	},
	get_previous_node: {
		tag: "previous node",
		given: [option(Public_data.short_node)],
		answer: option(Public_data.node),
	},
	get_polymers: {
		tag: "polymers",
		given: [option(Public_data.accuracy), option(Public_data.accuracy)],
		answer: Public_data.polymers,
	},
};

/** For whoever treats them all alike. */
export const requests = Object.entries(by_method).map(([method, request]) => ({
	method,
	...request,
})) as unknown as readonly ({
	readonly method: keyof results;
} & request<readonly unknown[], unknown>)[];

/** The request that says which model all others are about. It follows, as `Sent_model` has it. */
export const initialise = "initialise";
