/** The compiled forms of rules and interventions. */
import type * as Loc from "../dataStructures/loc.ts";
import type * as Nbr from "../dataStructures/nbr.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import type * as Matching_agent from "../site_graphs/matching_agent.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import type * as Alg_expr from "./alg_expr.ts";
import type * as Transformation from "./transformation.ts";

/** A sum over combinations of patterns. */
export type pattern_count = readonly (readonly Pattern.id[])[];

export type alg_expr = Alg_expr.t<pattern_count, number>;
export type bool_expr = Alg_expr.bool<pattern_count, number>;

export type elementary_rule = {
	readonly rate: Loc.annoted<alg_expr>;
	/**
	 * The rate where both patterns already lie in one complex, and how many bonds
	 * may be between them.
	 */
	readonly unary_rate:
		| {
				readonly rate: Loc.annoted<alg_expr>;
				readonly max_distance: alg_expr | undefined;
		  }
		| undefined;
	readonly connected_components: readonly Pattern.id[];
	readonly removed: readonly Transformation.t<Matching_agent.t>[];
	readonly inserted: readonly Transformation.t<Matching_agent.t>[];
	readonly delta_tokens: readonly (readonly [
		quantity: Loc.annoted<alg_expr>,
		token: number,
	])[];
	/** The rule of the model text that this one comes from, from 1; 0 for none. */
	readonly syntactic_rule: number;
	readonly instantiations: Instantiation.event<Matching_agent.t>;
};

/** A piece of a text that is put together while the simulation runs. */
export type print_piece<mix, id> =
	| { readonly kind: "Text_piece"; readonly text: Loc.annoted<string> }
	| {
			readonly kind: "Expr_piece";
			readonly expr: Alg_expr.annoted<mix, id>;
	  };

export type print_expr = readonly print_piece<pattern_count, number>[];

export type din_kind = "ABSOLUTE" | "RELATIVE" | "PROBABILITY";

type tests = readonly (readonly Instantiation.test<Matching_agent.t>[])[];

export type modification =
	| { readonly kind: "Plot_entry" }
	| {
			readonly kind: "Iter_rule";
			readonly times: Loc.annoted<alg_expr>;
			readonly rule: elementary_rule;
	  }
	| {
			readonly kind: "Update";
			readonly variable: number;
			readonly value: Loc.annoted<alg_expr>;
	  }
	| {
			readonly kind: "Snapshot";
			readonly raw: boolean;
			readonly file: print_expr;
	  }
	| { readonly kind: "Stop"; readonly file: print_expr }
	| {
			readonly kind: "Cflow_on";
			readonly name: string | undefined;
			readonly patterns: readonly Pattern.id[];
			readonly tests: tests;
	  }
	| {
			readonly kind: "Flux_on";
			readonly din_kind: din_kind;
			readonly file: print_expr;
	  }
	| { readonly kind: "Flux_off"; readonly file: print_expr }
	| {
			readonly kind: "Cflow_off";
			readonly name: string | undefined;
			readonly patterns: readonly Pattern.id[];
	  }
	/** Without a file the text goes to the standard output. */
	| {
			readonly kind: "Print";
			readonly file: print_expr;
			readonly text: print_expr;
	  }
	| {
			readonly kind: "Species_on";
			readonly file: print_expr;
			readonly patterns: readonly Pattern.id[];
			readonly tests: tests;
	  }
	| { readonly kind: "Species_off"; readonly file: print_expr };

/** An intervention: when its condition holds, its effects are applied in order. */
export type perturbation = {
	/** It is looked at only at the multiples of this time. */
	readonly alarm: Nbr.t | undefined;
	readonly condition: Loc.annoted<bool_expr>;
	readonly effect: readonly modification[];
	/** After it fired it may fire again as long as this holds. */
	readonly repeat: Loc.annoted<bool_expr>;
	/** Whether it applies a rule, sets a variable or stops the run. */
	readonly needs_backtrack: boolean;
};
