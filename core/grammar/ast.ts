/** A model as it was written. Nearly every leaf knows its place in the text. */
import type * as Loc from "../dataStructures/loc.ts";
import type * as Nbr from "../dataStructures/nbr.ts";
import type * as Counters_info from "../site_graphs/counters_info.ts";
import type * as Alg_expr from "../terms/alg_expr.ts";
import type * as Configuration from "../terms/configuration.ts";
import type * as LDuvov from "../terms/lDuvov.ts";
import type * as Primitives from "../terms/primitives.ts";

/** The older and the newer way of writing models. */
export type syntax_version = "V3" | "V4";

// Sites

export type counter_test =
	| { readonly kind: "CEQ"; readonly value: number }
	| { readonly kind: "CGTE"; readonly value: number }
	| { readonly kind: "CLTE"; readonly value: number }
	/** The rates of the rule may use the counter's value under this name. */
	| { readonly kind: "CVAR"; readonly name: string };

/**
 * What a rule asks of a counter and what it adds to it. The test may be missing, the change is
 * always given.
 */
export type counter = {
	readonly counter_name: Loc.annoted<string>;
	readonly counter_test: Loc.annoted<counter_test> | undefined;
	readonly counter_delta: Loc.annoted<number>;
};

export type counter_sig = Counters_info.counter_sig;

export type link = LDuvov.link<
	Loc.annoted<string>,
	Loc.annoted<string>,
	undefined
>;

/**
 * What is asked for and what is changed are kept apart: `port_int` and `port_link` are lists that
 * may be empty or hold several entries, while there is at most one new state and one change of the
 * link.
 */
export type port = {
	readonly port_name: Loc.annoted<string>;
	/** An entry without a name is the mark for any state. */
	readonly port_int: readonly Loc.annoted<string | undefined>[];
	readonly port_int_mod: Loc.annoted<string> | undefined;
	readonly port_link: readonly Loc.annoted<link>[];
	readonly port_link_mod: link_mod | undefined;
};

export type link_mod =
	| { readonly kind: "Free" }
	| { readonly kind: "Bind"; readonly bond: Loc.annoted<number> };

/**
 * The parameter lets rules and signatures share this shape, though they say different things of a
 * counter.
 */
export type site<counter> =
	| { readonly kind: "Port"; readonly port: port }
	| { readonly kind: "Counter"; readonly counter: counter };

// Agents

export type agent_mod = "NoMod" | "Erase" | "Create";

type present<counter> = {
	readonly kind: "Present";
	readonly name: Loc.annoted<string>;
	readonly sites: readonly site<counter>[];
	readonly mod: agent_mod;
};

/**
 * An absent agent has a place but neither name nor sites, so `kind` has to be checked before these
 * are read.
 */
export type parametric_agent<counter> =
	| present<counter>
	/** Nobody stands here; an agent may on the other side of the rule. */
	| { readonly kind: "Absent"; readonly range: Loc.t };

export type agent = parametric_agent<counter>;
export type present_agent = present<counter>;
export type agent_sig = parametric_agent<counter_sig>;

/** Groups only matter where the mixture is printed. */
export type mixture = readonly (readonly agent[])[];

/**
 * Mixtures stand in the expression as written, and variables are still plain names.
 */
export type alg_expr = Alg_expr.t<mixture, string>;
export type bool_expr = Alg_expr.bool<mixture, string>;

// Rules

export type token_change = readonly [
	amount: Loc.annoted<alg_expr>,
	token: Loc.annoted<string>,
];

/**
 * One mixture serves for both sides. What changes is marked within it, by the `mod` of agents and
 * the `_mod` fields of ports, and tokens have a single list of changes.
 */
export type edit_notation = {
	readonly mix: mixture;
	readonly delta_token: readonly token_change[];
};

/**
 * Both sides are written out in full, and tokens taken away are listed apart from those added.
 */
export type arrow_notation = {
	readonly lhs: mixture;
	readonly rm_token: readonly token_change[];
	readonly rhs: mixture;
	readonly add_token: readonly token_change[];
};

export type rewrite =
	| ({ readonly kind: "Edit" } & edit_notation)
	| ({ readonly kind: "Arrow" } & arrow_notation);

export type rate = Loc.annoted<alg_expr>;

/**
 * The type does not tie `bidirectional` to `k_op` and `k_op_un`: they may be undefined either way,
 * so whoever uses them has to check.
 */
export type rule = {
	readonly rewrite: rewrite;
	readonly bidirectional: boolean;
	readonly k_def: rate;
	readonly k_un: LDuvov.unary_rate<rate> | undefined;
	readonly k_op: rate | undefined;
	readonly k_op_un: LDuvov.unary_rate<rate> | undefined;
};

export type labelled_rule = {
	readonly label: Loc.annoted<string> | undefined;
	readonly rule: Loc.annoted<rule>;
};

// Initial states and interventions

export type init_statement = {
	/**
	 * One quantity stands for the whole content, even where several tokens are listed.
	 */
	readonly quantity: Loc.annoted<alg_expr>;
	readonly content:
		| { readonly kind: "INIT_MIX"; readonly mixture: Loc.annoted<mixture> }
		| {
				readonly kind: "INIT_TOK";
				readonly tokens: readonly Loc.annoted<string>[];
		  };
};

/**
 * File names in effects are such lists of pieces too, not finished strings.
 */
export type text<mix, id> = readonly Primitives.print_piece<mix, id>[];

export type print_expr = text<mixture, string>;

/** What an intervention does, before and after its names were looked up. */
export type effect<mix, id, rule> =
	| { readonly kind: "PLOTENTRY" }
	| {
			readonly kind: "APPLY";
			readonly times: Alg_expr.annoted<mix, id>;
			readonly rule: Loc.annoted<rule>;
	  }
	| {
			readonly kind: "UPDATE";
			readonly variable: Loc.annoted<id>;
			readonly value: Alg_expr.annoted<mix, id>;
	  }
	| { readonly kind: "STOP"; readonly file: text<mix, id> }
	| {
			readonly kind: "SNAPSHOT";
			readonly raw: boolean;
			readonly file: text<mix, id>;
	  }
	| {
			readonly kind: "PRINT";
			readonly file: text<mix, id>;
			readonly text: text<mix, id>;
	  }
	| {
			/**
			 * Names what it follows by a label, where `CFLOW` gives the mixture itself. In both,
			 * `on` tells starting from stopping.
			 */
			readonly kind: "CFLOWLABEL";
			readonly on: boolean;
			readonly label: Loc.annoted<string>;
	  }
	| {
			readonly kind: "CFLOW";
			readonly on: boolean;
			readonly mixture: Loc.annoted<mix>;
	  }
	| {
			readonly kind: "DIN";
			readonly din_kind: Primitives.din_kind;
			readonly file: text<mix, id>;
	  }
	| { readonly kind: "DINOFF"; readonly file: text<mix, id> }
	| {
			readonly kind: "SPECIES_OF";
			readonly on: boolean;
			/**
			 * The file is there even if `on` is false, unlike the pair `DIN` and `DINOFF`, which
			 * are separate kinds.
			 */
			readonly file: text<mix, id>;
			readonly mixture: Loc.annoted<mix>;
	  };

export type modif_expr = effect<mixture, string, rule>;

/**
 * Alarm, condition and repetition may each be missing without the others. The alarm is already a
 * number, while the other two are expressions still to be evaluated.
 */
export type intervention<mix, id, rule> = {
	readonly alarm: Nbr.t | undefined;
	readonly condition: Alg_expr.annoted_bool<mix, id> | undefined;
	readonly effect: readonly effect<mix, id, rule>[];
	readonly repeat: Alg_expr.annoted_bool<mix, id> | undefined;
};

export type perturbation = intervention<mixture, string, rule>;

// The whole model

export type parsing_compil = {
	/** The file parsed last comes first. */
	readonly filenames: readonly string[];
	/** A variable may only use those declared before it. */
	readonly variables: readonly (readonly [
		name: Loc.annoted<string>,
		definition: Loc.annoted<alg_expr>,
	])[];
	/**
	 * By their type even these may hold absent agents, so they need the same check of `kind` as
	 * those in rules.
	 */
	readonly signatures: readonly agent_sig[];
	readonly rules: readonly labelled_rule[];
	readonly observables: readonly Loc.annoted<alg_expr>[];
	readonly init: readonly init_statement[];
	readonly perturbations: readonly Loc.annoted<perturbation>[];
	readonly configurations: readonly Configuration.declaration[];
	readonly tokens: readonly Loc.annoted<string>[];
};

/**
 * A start to be copied, as in `{ ...empty_compil, rules }`. Its arrays are shared by all such
 * copies and must not be changed in place.
 */
export const empty_compil: parsing_compil = {
	filenames: [],
	variables: [],
	signatures: [],
	rules: [],
	observables: [],
	init: [],
	perturbations: [],
	configurations: [],
	tokens: [],
};
