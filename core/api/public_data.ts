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
export const titled = <T>(title: string, codec: JsonUtil.codec<T>) =>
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
export const influence_accuracy_levels = ["low", "medium", "high"] as const;
export const polymer_accuracy_levels = ["low", "medium"] as const;

export const accuracy = JsonUtil.enumeration<accuracy_level>(
	exn_msg_cant_import_from_json("accuracy level"),
	{ low: "low", medium: "medium", high: "high", full: "full" },
);

// What binds what

/** One line of agent types; their links name the place of the partner in it. */
export type contact_map = {
	readonly accuracy: accuracy_level;
	readonly map: User_graph.connected_component;
};

export const contact_map: JsonUtil.codec<contact_map> = JsonUtil.refused_whole(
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

export const node: JsonUtil.codec<node> = {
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

export const positions = items(Loc.annoted(node));

// What influences what

/** A rule or a variable by its number among its like. */
export type short_node = {
	readonly kind: "rule" | "variable";
	readonly id: number;
};

export const short_node_of_refined_node = (node: node): short_node => ({
	kind: node.kind,
	id: node.kind === "rule" ? node.rule.rule_id : node.variable.rule_id,
});

/** An agent of a node by its place there, or whoever may be freed by what becomes of it. */
export type location = {
	readonly kind: "Direct" | "Side_effect";
	readonly agent: number;
};

/** Each source with its targets, and for these the ways in which it influences them. */
export type influences = readonly {
	readonly key: short_node;
	readonly value: readonly {
		readonly key: short_node;
		readonly value: readonly (readonly [source: location, target: location])[];
	}[];
}[];

/** `half` is how the influences of one kind are at hand. */
export type influence_map<half = influences> = {
	readonly nodes: readonly node[];
	/** Whose events make new instances of what. */
	readonly wakeup: half;
	/** Whose events end instances of what. */
	readonly inhibition: half;
};

/** What lies around a node: a bound that is `undefined` allows everything. */
export type local_influence_map = {
	readonly accuracy: accuracy_level;
	readonly total: number | undefined;
	readonly fwd: number | undefined;
	readonly bwd: number | undefined;
	readonly origin: node | undefined;
	readonly map: influence_map;
};

export const short_node: JsonUtil.codec<short_node> = {
	to_json: ({ kind, id }) => Json.object([[kind, id]]),
	of_json: (json) => {
		const [member, surplus] = Json.is_object(json) ? Json.members(json) : [];
		if (surplus === undefined && typeof member?.[1] === "number")
			for (const kind of ["rule", "variable"] as const)
				if (member[0] === kind) return { kind, id: member[1] };
		return Json.refuse("Neither a rule nor a variable", json);
	},
};

const titles_of_locations = {
	Direct: "direct",
	Side_effect: "side effect",
} as const;

export const location: JsonUtil.codec<location> = {
	to_json: ({ kind, agent }) =>
		Json.object([[titles_of_locations[kind], agent]]),
	of_json: (json) => {
		const [member, surplus] = Json.is_object(json) ? Json.members(json) : [];
		if (surplus === undefined && typeof member?.[1] === "number")
			for (const kind of ["Direct", "Side_effect"] as const)
				if (member[0] === titles_of_locations[kind])
					return { kind, agent: member[1] };
		return Json.refuse("Not a place in a rule", json);
	},
};

const by_node = <T>(codec: JsonUtil.codec<T>) =>
	items(
		record<{ readonly key: short_node; readonly value: T }>("influence", {
			key: short_node,
			value: codec,
		}),
	);

export const influences: JsonUtil.codec<influences> = by_node(
	by_node(items(JsonUtil.compact_pair(location, location))),
);

const influence_map = <half>(half: JsonUtil.codec<half>) =>
	record<influence_map<half>>("influence map", {
		nodes: items(node),
		wakeup: half,
		inhibition: half,
	});

/** All of it. There may be a million influences, so that the halves are rather text. */
export const whole_influence_map = <half>(half: JsonUtil.codec<half>) =>
	titled(
		"influence map",
		record<{
			readonly accuracy: accuracy_level;
			readonly map: influence_map<half>;
		}>("influence map", { accuracy, map: influence_map(half) }),
	);

export type nodes_of_influence_map = {
	readonly accuracy: accuracy_level;
	readonly map: Pick<influence_map, "nodes">;
};

export const nodes_of_influence_map = titled(
	"nodes of influence map",
	record<nodes_of_influence_map>("nodes of influence map", {
		accuracy,
		map: record<nodes_of_influence_map["map"]>("nodes of influence map", {
			nodes: items(node),
		}),
	}),
);

export const local_influence_map: JsonUtil.codec<local_influence_map> =
	JsonUtil.refused_whole(
		exn_msg_cant_import_from_json("influence map"),
		titled(
			"influence map",
			record<local_influence_map>("influence map", {
				accuracy,
				total: option(int),
				fwd: option(int),
				bwd: option(int),
				origin: option(node),
				map: influence_map(influences),
			}),
		),
	);

// What can chain

export type end = { readonly agent: string; readonly site_name: string };

/** Links that can follow one another without end, each read from one of its ends. */
export type polymers = {
	readonly accuracy_cm: accuracy_level;
	readonly accuracy_scc: accuracy_level;
	readonly map: readonly (readonly (readonly [end, end])[])[];
};

const end = record<end>("end of a bond", { agent: string, site_name: string });

export const polymers: JsonUtil.codec<polymers> = JsonUtil.refused_whole(
	exn_msg_cant_import_from_json("scc contact maps"),
	titled(
		"scc contact maps",
		record<polymers>("scc contact maps", {
			accuracy_cm: accuracy,
			accuracy_scc: accuracy,
			map: items(items(JsonUtil.compact_pair(end, end))),
		}),
	),
);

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

export const dead_rules = titled("dead rules", items(rule));

export const dead_agents = titled(
	"dead agents",
	items(
		record<agent_kind>("agent kind", {
			agent_id: int,
			ast: string,
			position_list: items(position),
		}),
	),
);

export const separating_transitions = titled(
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
type counter_state = {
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

export const lemmas_list = JsonUtil.refused_whole(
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
