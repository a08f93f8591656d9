/** What the static analyser finds out about a model, as the page and others get it. */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as User_graph from "../site_graphs/user_graph.ts";

const { bool_word, exn_msg_cant_import_from_json, int, items, option, string } =
	JsonUtil;

const record = <T extends object>(
	kind: string,
	fields: Parameters<typeof JsonUtil.record<T>>[1],
): JsonUtil.codec<T> =>
	JsonUtil.record<T>(exn_msg_cant_import_from_json(kind), fields);

/** An object whose one member says what it holds. */
const titled = <T>(title: string, codec: JsonUtil.codec<T>) =>
	JsonUtil.map(
		record<{ [title]: T }>(title, { [title]: codec }),
		(value: T) => ({ [title]: value }),
		(object) => object[title],
	);

// How exact a result is

/** From the quickest to the most exact. */
export type accuracy_level = "low" | "medium" | "high" | "full";

/** Those that are worth choosing from: higher ones would show the same. */
export const contact_map_accuracy_levels = ["low", "medium"] as const;

const accuracy = JsonUtil.enumeration<accuracy_level>(
	exn_msg_cant_import_from_json("accuracy level"),
	{ low: "low", medium: "medium", high: "high", full: "full" },
);

// What binds what

/** One line of agent types; their links name the place of the partner in it. */
export type contact_map = {
	readonly accuracy: accuracy_level;
	readonly map: User_graph.connected_component;
};

const contact_map: JsonUtil.codec<contact_map> = JsonUtil.refused_whole(
	exn_msg_cant_import_from_json("contact map"),
	titled(
		"contact map",
		record<contact_map>("contact map", { accuracy, map: User_graph.codec }),
	),
);

// Rules and variables

export type rule = {
	/** The place among all rules; the two directions of a rule have one each. */
	readonly rule_id: number;
	/** Empty for a rule without a name. */
	readonly label: string;
	/** This direction alone, without rates. */
	readonly ast: string;
	readonly position: Loc.t;
	readonly direction: "direct" | "reverse";
	/** The way back of a rule without a name. */
	readonly rule_hidden: boolean;
};

export type variable = Pick<rule, "rule_id" | "label" | "ast" | "position">;

export type node =
	| { readonly kind: "rule"; readonly rule: rule }
	| { readonly kind: "variable"; readonly variable: variable };

const position: JsonUtil.codec<Loc.t> = JsonUtil.map(
	Loc.annoted(JsonUtil.unit),
	(range: Loc.t) => [undefined, range] as const,
	Loc.range_of,
);

const rule = record<rule>("rule", {
	rule_id: int,
	label: string,
	ast: string,
	position,
	direction: JsonUtil.enumeration("Not a direction of a rule", {
		direct: "direct",
		reverse: "reverse",
	}),
	rule_hidden: bool_word,
});

const variable = record<variable>("variable", {
	rule_id: int,
	label: string,
	ast: string,
	position,
});

const node: JsonUtil.codec<node> = {
	to_json: (node) =>
		Json.object([
			node.kind === "rule"
				? ["rule", rule.to_json(node.rule)]
				: ["variable", variable.to_json(node.variable)],
		]),
	of_json: (json) => {
		const [member, surplus] = Json.is_object(json) ? Json.members(json) : [];
		if (surplus === undefined && member?.[0] === "rule")
			return { kind: "rule", rule: rule.of_json(member[1]) };
		if (surplus === undefined && member?.[0] === "variable")
			return { kind: "variable", variable: variable.of_json(member[1]) };
		return Json.refuse("Neither a rule nor a variable", json);
	},
};

const positions = items(Loc.annoted(node));

// What never happens

export type agent_kind = {
	readonly agent_id: number;
	readonly ast: string;
	readonly position_list: readonly Loc.t[];
};

/**
 * The steps of a rule that nothing undoes: what an agent is before, and what it has
 * become. Each is a text like `S(t{u})`.
 */
export type separating_transition = readonly [
	rule: rule,
	contexts: readonly (readonly [before: string, after: string])[],
];

const dead_rules = titled("dead rules", items(rule));

const dead_agents = titled(
	"dead agents",
	items(
		record<agent_kind>("agent kind", {
			agent_id: int,
			ast: string,
			position_list: items(position),
		}),
	),
);

const separating_transitions = titled(
	"separating transitions",
	items(
		JsonUtil.compact_pair(rule, items(JsonUtil.compact_pair(string, string))),
	),
);

// What always holds

export type binding_state =
	| { readonly kind: "Free" }
	| { readonly kind: "Wildcard" }
	| { readonly kind: "Bound_to_unknown" }
	| { readonly kind: "Bond_id"; readonly bond: number }
	| {
			readonly kind: "Binding_type";
			readonly agent: string;
			readonly site: string;
	  };

/** A bound that is `undefined` is infinite. */
export type counter_state = {
	readonly inf: number | undefined;
	readonly sup: number | undefined;
};

/** A part that is `undefined` says nothing of the site. */
export type site_state = {
	readonly prop: string | undefined;
	readonly bind: binding_state | undefined;
	readonly counter: counter_state | undefined;
};

export type agent = {
	readonly agent: string;
	readonly interface: readonly {
		readonly site: string;
		readonly stateslist: site_state;
	}[];
};

export type site_graph = readonly agent[];

/** Whatever fits the hypothesis fits one of the refinements, too. */
export type lemma = {
	readonly hyp: site_graph;
	readonly refinement: readonly site_graph[];
};

export type lemmas = {
	readonly domain_name: string;
	readonly refinements_list: readonly lemma[];
};

const binding_type = record<{ agent: string; site: string }>("binding type", {
	agent: string,
	site: string,
});

const constant_binding_states = {
	Free: "",
	Wildcard: "?",
	Bound_to_unknown: "bound to",
} as const;

const binding_state: JsonUtil.codec<binding_state> = {
	to_json: (state) =>
		Json.object([
			state.kind === "Bond_id"
				? ["bond id", state.bond]
				: state.kind === "Binding_type"
					? ["binding type", binding_type.to_json(state)]
					: [constant_binding_states[state.kind], null],
		]),
	of_json: (json) => {
		const refuse = () => Json.refuse("wrong binding state", json);
		if (!Json.is_object(json) || json.names.length !== 1) return refuse();
		const [[name, value]] = Json.members(json);
		if (name === "bond id" && typeof value === "number")
			return { kind: "Bond_id", bond: value };
		if (name === "binding type")
			return { kind: "Binding_type", ...binding_type.of_json(value) };
		for (const kind of ["Free", "Wildcard", "Bound_to_unknown"] as const)
			if (name === constant_binding_states[kind] && value === null)
				return { kind };
		return refuse();
	},
};

const site_graph = items(
	record<agent>("site graph", {
		agent: string,
		interface: items(
			record<agent["interface"][number]>("interface", {
				site: string,
				stateslist: record<site_state>("state", {
					prop: option(string),
					bind: option(binding_state),
					counter: option(
						record<counter_state>("counter state", {
							inf: option(int),
							sup: option(int),
						}),
					),
				}),
			}),
		),
	}),
);

const lemmas_list = JsonUtil.refused_whole(
	exn_msg_cant_import_from_json("refinement lemmas list"),
	titled(
		"refinement_lemmas",
		items(
			record<lemmas>("lemmas", {
				domain_name: string,
				refinements_list: items(
					record<lemma>("lemma", {
						hyp: site_graph,
						refinement: items(site_graph),
					}),
				),
			}),
		),
	),
);

// As text

/** `K(s[1]), S(k[1], x{p})`, in the marks of the model language. */
export const print_site_graph = (graph: site_graph): string =>
	graph
		.map(
			({ agent, interface: sites }) =>
				agent +
				Marks.within(
					Marks.sites,
					sites
						.map(({ site, stateslist }) => site + print_state(stateslist))
						.join(Pp.comma),
				),
		)
		.join(Pp.comma);

const print_state = ({ prop, bind, counter }: site_state): string =>
	(prop === undefined ? "" : Marks.within(Marks.in_state, prop)) +
	(counter === undefined
		? ""
		: Marks.within(
				Marks.in_state,
				`${counter.inf ?? Marks.counter.no_minimum}..${counter.sup ?? Marks.counter.no_maximum}`,
			)) +
	(bind === undefined
		? ""
		: Marks.within(Marks.in_link, print_binding_state(bind)));

function print_binding_state(state: binding_state): string {
	switch (state.kind) {
		case "Free":
			return Marks.link.free;
		case "Wildcard":
			return Marks.link.any;
		case "Bound_to_unknown":
			return Marks.link.some;
		case "Bond_id":
			return String(state.bond);
		case "Binding_type":
			return state.site + Marks.link.of + state.agent;
	}
}

// Requests

/** What can be asked of the analyser about a model. */
export type results = {
	/** Of low accuracy if nothing is said. */
	readonly get_contact_map: (
		accuracy: accuracy_level | undefined,
	) => contact_map;
	/** Of all rules, then of all variables. */
	readonly get_pos_of_rules_and_vars: () => readonly Loc.annoted<node>[];
	readonly get_dead_rules: () => readonly rule[];
	readonly get_dead_agents: () => readonly agent_kind[];
	readonly get_non_weakly_reversible_transitions: () => readonly separating_transition[];
	readonly get_constraints_list: () => readonly lemmas[];
};

type request<given extends readonly unknown[], answer> = {
	readonly tag: string;
	/** What follows the tag. Null stands for what is left out. */
	readonly given: { readonly [i in keyof given]: JsonUtil.codec<given[i]> };
	readonly answer: JsonUtil.codec<answer>;
};

const by_method: {
	readonly [method in keyof results]: request<
		Parameters<results[method]>,
		ReturnType<results[method]>
	>;
} = {
	get_contact_map: {
		tag: "contact map",
		given: [option(accuracy)],
		answer: contact_map,
	},
	get_pos_of_rules_and_vars: {
		tag: "node positions",
		given: [],
		answer: positions,
	},
	get_dead_rules: { tag: "dead rules", given: [], answer: dead_rules },
	get_dead_agents: { tag: "dead agents", given: [], answer: dead_agents },
	get_non_weakly_reversible_transitions: {
		tag: "separating transitions",
		given: [],
		answer: separating_transitions,
	},
	get_constraints_list: { tag: "constraints", given: [], answer: lemmas_list },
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
