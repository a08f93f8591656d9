/**
 * Rules between the model text and the compiled model. A rule is one list of
 * agents; each site says what the rule tests there and what it does to it.
 */
import * as Json from "../dataStructures/json.ts";
import type * as JsonUtil from "../dataStructures/jsonUtil.ts";
import type * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import type * as Raw_mixture from "../site_graphs/raw_mixture.ts";
import type * as Alg_expr from "./alg_expr.ts";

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
	printers: {
		readonly port: (port: port, agent_type: agent_type) => string;
		readonly agent_type: (agent_type: agent_type) => string;
		readonly annotation: (annotation: annotation) => string;
	},
	link: link<port, agent_type, annotation>,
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
			throw new Json.Type_error("Incorrect link", json);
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
	/** The sites as they were written; agents that the compiler adds have none. */
	readonly ra_syntactic:
		| {
				readonly ports: readonly port[];
				readonly ints: readonly rule_internal[];
		  }
		| undefined;
};

export type rule_mixture = readonly rule_agent[];

export type alg_expr = Alg_expr.t<rule_mixture, number>;
export type bool_expr = Alg_expr.bool<rule_mixture, number>;

export type unary_rate<rate> = {
	readonly rate: rate;
	readonly max_distance: rate | undefined;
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
