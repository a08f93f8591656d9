/**
 * Rules between the model text and the compiled model. A rule is one list of
 * agents; each site says what the rule tests there and what it does to it.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Raw_mixture from "../site_graphs/raw_mixture.ts";
import * as Signature from "../site_graphs/signature.ts";
import type * as Alg_expr from "./alg_expr.ts";
import * as Alg_expr_codec from "./alg_expr_codec.ts";

/** What is said of a site's bond. */
export type link<port, agent_type, annotation> =
	/** Nothing was written; where an agent is created from it, the site is free. */
	| { readonly kind: "ANY_FREE" }
	| { readonly kind: "FREE" }
	| { readonly kind: "ANY" }
	/** Bound, to whatever it is. */
	| { readonly kind: "SOME" }
	| {
			readonly kind: "Bond";
			readonly bond: number;
			readonly annotation: annotation;
	  }
	| {
			readonly kind: "Bond_type";
			readonly site: port;
			readonly agent_type: agent_type;
	  };

/** What stands between the brackets of `x[y.B]`. */
export function print_link<port, agent_type, annotation>(
	link: link<port, agent_type, annotation>,
	printers: {
		readonly port: (port: port, agent_type: agent_type) => string;
		readonly agent_type: (agent_type: agent_type) => string;
		readonly annotation: (annotation: annotation) => string;
	},
): string {
	switch (link.kind) {
		case "ANY_FREE":
			return "";
		case "FREE":
			return Marks.link.free;
		case "ANY":
			return Marks.link.any;
		case "SOME":
			return Marks.link.some;
		case "Bond":
			return link.bond + printers.annotation(link.annotation);
		case "Bond_type":
			return (
				printers.port(link.site, link.agent_type) +
				Marks.link.of +
				printers.agent_type(link.agent_type)
			);
	}
}

/**
 * `[5, ...]` with the items of the annotation, which is written as a list and never
 * of one item: `[2, 0]` is a site of some agent type.
 */
export function link_codec<port, agent_type, annotation>(
	port: JsonUtil.codec<port>,
	agent_type: JsonUtil.codec<agent_type>,
	annotation: JsonUtil.codec<annotation>,
): JsonUtil.codec<link<port, agent_type, annotation>> {
	return {
		to_json: (link) => {
			switch (link.kind) {
				case "ANY":
					return null;
				case "Bond": {
					const items = annotation.to_json(link.annotation);
					return [link.bond, ...(Json.is_list(items) ? items : [items])];
				}
				case "Bond_type":
					return [port.to_json(link.site), agent_type.to_json(link.agent_type)];
				default:
					return link.kind;
			}
		},
		of_json: (json) => {
			if (json === null) return { kind: "ANY" };
			if (json === "ANY_FREE" || json === "FREE" || json === "SOME")
				return { kind: json };
			if (Json.is_list(json)) {
				const [first, ...rest] = json;
				if (rest.length === 1)
					return {
						kind: "Bond_type",
						site: port.of_json(first),
						agent_type: agent_type.of_json(rest[0]),
					};
				if (typeof first === "number")
					return {
						kind: "Bond",
						bond: first,
						annotation: annotation.of_json(rest),
					};
			}
			return Json.refuse("Incorrect link", json);
		},
	};
}

/** The other end of a bond. */
export type partner = { readonly site: number; readonly agent_type: number };

export type rule_link = link<number, number, partner>;

/** What a rule does to a site's bond. */
export type switching =
	| { readonly kind: "Freed" }
	| { readonly kind: "Maintained" }
	| { readonly kind: "Erased" }
	/** The other end is the site, or the created agent's site, with this number. */
	| { readonly kind: "Linked"; readonly bond: number };

export const maintained: switching = { kind: "Maintained" };

/** What a rule tests and changes of a site's state. */
export type rule_internal =
	| { readonly kind: "Any_state" }
	| { readonly kind: "Any_erased" }
	| { readonly kind: "Any_changed"; readonly to: number }
	/** Equal states: tested and kept. */
	| {
			readonly kind: "Val_changed";
			readonly from: number;
			readonly to: number;
	  }
	| { readonly kind: "Val_erased"; readonly from: number };

export type port = {
	readonly link: Loc.annoted<rule_link>;
	readonly switching: switching;
};

export type rule_agent = {
	readonly ra_type: number;
	readonly ra_erased: boolean;
	/** By site. The compiler completes the arrays of agents that it has copied. */
	readonly ra_ports: port[];
	readonly ra_ints: rule_internal[];
};

export type rule_mixture = readonly rule_agent[];

/** The sites of an agent of the model text, as they were written. */
export const ra_syntactic = ({ ra_ports, ra_ints }: rule_agent) => ({
	ports: ra_ports,
	ints: ra_ints,
});

export type alg_expr = Alg_expr.t<rule_mixture, number>;
export type bool_expr = Alg_expr.bool<rule_mixture, number>;

export type unary_rate<rate, distance = rate> = {
	readonly rate: rate;
	readonly max_distance: distance | undefined;
};

export type rule = {
	readonly mixture: rule_mixture;
	readonly created: Raw_mixture.t;
	readonly delta_tokens: readonly (readonly [
		quantity: Loc.annoted<alg_expr>,
		token: number,
	])[];
	readonly rate: Loc.annoted<alg_expr>;
	readonly unary_rate: unary_rate<Loc.annoted<alg_expr>> | undefined;
	/** Whether it was written as one side with changes inside the agents. */
	readonly edit_style: boolean;
};

// Conversions

/** The same agent with other sites. */
function with_sites(
	agent: rule_agent,
	ra_erased: boolean,
	ra_ports: port[],
	ra_ints: rule_internal[],
): rule_agent {
	return { ...agent, ra_erased, ra_ports, ra_ints };
}

/** An equal agent whose arrays may be changed. */
export const copy_rule_agent = (agent: rule_agent): rule_agent =>
	with_sites(agent, agent.ra_erased, [...agent.ra_ports], [...agent.ra_ints]);

/** What is tested of a state, `undefined` if nothing is. */
export const tested_state = (state: rule_internal): number | undefined =>
	"from" in state ? state.from : undefined;

export const agent_to_erased = (
	agent: rule_agent,
	signatures: Signature.s,
): rule_agent =>
	with_sites(
		agent,
		true,
		agent.ra_ports.map(({ link }) => ({
			link,
			switching: { kind: "Erased" },
		})),
		agent.ra_ints.map((state, site) => {
			const from = tested_state(state);
			if (from !== undefined) return { kind: "Val_erased", from };
			const has_states =
				Signature.default_internal_state(signatures, agent.ra_type, site) !==
				undefined;
			return { kind: has_states ? "Any_erased" : "Any_state" };
		}),
	);

/** What a rule tests, as a rule that changes nothing. */
export const to_maintained = (mixture: rule_mixture): rule_mixture =>
	mixture.map((agent) =>
		with_sites(
			agent,
			false,
			agent.ra_ports.map(({ link }) => ({ link, switching: maintained })),
			agent.ra_ints.map((state) => {
				const from = tested_state(state);
				return from === undefined
					? { kind: "Any_state" }
					: { kind: "Val_changed", from, to: from };
			}),
		),
	);

/** The largest bond number of the mixture, 0 without any. */
export function max_link_id(mixture: rule_mixture): number {
	let max = 0;
	for (const { ra_ports } of mixture)
		for (const { link, switching } of ra_ports) {
			const [tested] = link;
			if (tested.kind === "Bond") max = Math.max(max, tested.bond);
			if (switching.kind === "Linked") max = Math.max(max, switching.bond);
		}
	return max;
}

// JSON

const switching_codec: JsonUtil.codec<switching> = {
	to_json: (switching) =>
		switching.kind === "Linked" ? switching.bond : switching.kind,
	of_json: (json) =>
		json === "Freed" || json === "Maintained" || json === "Erased"
			? { kind: json }
			: { kind: "Linked", bond: JsonUtil.int.of_json(json) },
};

const rule_internal_codec: JsonUtil.codec<rule_internal> = {
	to_json: (state) => {
		switch (state.kind) {
			case "Any_state":
				return null;
			case "Any_erased":
				return "ERASED";
			case "Any_changed":
				return ["ANY", state.to];
			case "Val_changed":
				return [state.from, state.to];
			case "Val_erased":
				return [state.from, "ERASED"];
		}
	},
	of_json: (json) => {
		if (json === null) return { kind: "Any_state" };
		if (json === "ERASED") return { kind: "Any_erased" };
		if (Json.is_list(json) && json.length === 2) {
			const [from, to] = json;
			if (typeof from === "number" && to === "ERASED")
				return { kind: "Val_erased", from };
			if (from === "ANY" && typeof to === "number")
				return { kind: "Any_changed", to };
			if (typeof from === "number" && typeof to === "number")
				return { kind: "Val_changed", from, to };
		}
		return Json.refuse("Incorrect internal state of a rule", json);
	},
};

/** Makes the reader of the agent refuse all of it. */
function misshapen(): never {
	throw new Failure.Not_found("No such part of a rule agent");
}

const items = <T>(codec: JsonUtil.codec<T>): JsonUtil.codec<T[]> => ({
	to_json: (values) => values.map(codec.to_json),
	of_json: (json) =>
		Json.is_list(json) ? json.map(codec.of_json) : misshapen(),
});

const partner_codec: JsonUtil.codec<partner> = {
	to_json: ({ site, agent_type }) => [site, agent_type],
	of_json: (json) => {
		const [site, agent_type] =
			Json.is_list(json) && json.length === 2 ? json : [];
		return typeof site === "number" && typeof agent_type === "number"
			? { site, agent_type }
			: misshapen();
	},
};

export function rule_mixture_codec(
	range?: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<rule_mixture> {
	const link = Loc.annoted<rule_link>(
		link_codec(JsonUtil.int, JsonUtil.int, partner_codec),
		range,
	);
	const port: JsonUtil.codec<port> = {
		to_json: ({ link: tested, switching }) => [
			link.to_json(tested),
			switching_codec.to_json(switching),
		],
		of_json: (json) =>
			Json.is_list(json) && json.length === 2
				? {
						link: link.of_json(json[0]),
						switching: switching_codec.of_json(json[1]),
					}
				: misshapen(),
	};
	const agent = JsonUtil.record<rule_agent>(
		"Invalid rule agent",
		{
			ra_type: JsonUtil.int,
			ra_ports: items(port),
			ra_ints: items(rule_internal_codec),
			ra_erased: JsonUtil.bool,
		},
		{
			ra_type: "type",
			ra_ports: "bindings",
			ra_ints: "states",
			ra_erased: "erased",
		},
	);
	return JsonUtil.list(agent);
}

/** The expressions of rules, without their own range. */
const lalg_expr_codec = (
	range?: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<alg_expr> =>
	Alg_expr_codec.codec(rule_mixture_codec(range), JsonUtil.int, range);

export const unary_rate_codec = <rate, distance>(
	error_msg: string,
	rate: JsonUtil.codec<rate>,
	distance: JsonUtil.codec<distance>,
): JsonUtil.codec<unary_rate<rate, distance> | undefined> =>
	JsonUtil.option(
		JsonUtil.record<unary_rate<rate, distance>>(
			error_msg,
			{ rate, max_distance: JsonUtil.option(distance) },
			{ rate: "first", max_distance: "second" },
		),
	);

/** `range` says how files are named, here and in all codecs above. */
export function rule_codec(
	range?: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<rule> {
	const message = "Incorrect rule";
	const expr = Loc.annoted(lalg_expr_codec(range), range);
	const codec = JsonUtil.record<rule>(message, {
		mixture: rule_mixture_codec(range),
		created: Raw_mixture.codec,
		delta_tokens: JsonUtil.list(
			JsonUtil.pair(expr, JsonUtil.int, { lab1: "quantity", lab2: "token" }),
		),
		rate: expr,
		unary_rate: unary_rate_codec(message, expr, expr),
		edit_style: JsonUtil.bool,
	});
	return {
		to_json: codec.to_json,
		of_json: (json) =>
			codec.of_json(
				Json.is_object(json) && Json.member(json, "unary_rate") === undefined
					? Json.object([...Json.members(json), ["unary_rate", null]])
					: json,
			),
	};
}
