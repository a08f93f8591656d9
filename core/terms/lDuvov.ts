/**
 * Rules between the model text and the compiled model. A rule is one list of
 * agents; each site says what the rule tests there and what it does to it.
 */
import type * as Loc from "../dataStructures/loc.ts";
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
