/**
 * Interventions in compiled form: what changes or observes a run beside its rules,
 * written in the model or typed while it runs.
 */
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import * as Instantiation_codec from "../site_graphs/instantiation_codec.ts";
import * as Matching_agent from "../site_graphs/matching_agent.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import type * as Alg_expr from "./alg_expr.ts";
import * as LDuvov from "./lDuvov.ts";
import * as Primitives from "./primitives.ts";

type tests = readonly (readonly Instantiation.test<Matching_agent.t>[])[];

/**
 * The shape of a kind decides how it is treated: the default branches of
 * `expressions_of_modification` and `map_expr_modification` read `file`, and
 * `extract_connected_components_m` looks for a field `patterns`. A new kind with expressions
 * outside `file` needs cases of its own in the first two, and an entry in `modification_codec`.
 */
export type modification =
	| { readonly kind: "Plot_entry" }
	| {
			readonly kind: "Iter_rule";
			readonly times: Loc.annoted<Primitives.alg_expr>;
			/** As it stands in the model. */
			readonly written: LDuvov.rule;
			/** One for each way to complete its open bonds. */
			readonly readings: readonly Primitives.elementary_rule[];
	  }
	| {
			readonly kind: "Update";
			/**
			 * Position in the model's `algs.decls`, which `Model.print_alg` turns into the name.
			 */
			readonly variable: number;
			readonly value: Loc.annoted<Primitives.alg_expr>;
	  }
	| {
			readonly kind: "Snapshot";
			readonly raw: boolean;
			readonly file: Primitives.print_expr;
	  }
	| { readonly kind: "Stop"; readonly file: Primitives.print_expr }
	| {
			readonly kind: "Cflow_on";
			/**
			 * The label that is printed in place of the patterns, or undefined if they are printed
			 * themselves. Several modifications in a row may share one label.
			 */
			readonly name: string | undefined;
			readonly patterns: readonly Pattern.id[];
			readonly tests: tests;
	  }
	| {
			readonly kind: "Flux_on";
			readonly din_kind: Primitives.din_kind;
			readonly file: Primitives.print_expr;
	  }
	| { readonly kind: "Flux_off"; readonly file: Primitives.print_expr }
	| {
			readonly kind: "Cflow_off";
			readonly name: string | undefined;
			readonly patterns: readonly Pattern.id[];
	  }
	/** Without a file the text goes to the standard output. */
	| {
			readonly kind: "Print";
			/**
			 * No file is an empty list of pieces, not undefined.
			 */
			readonly file: Primitives.print_expr;
			readonly text: Primitives.print_expr;
	  }
	| {
			readonly kind: "Species_on";
			readonly file: Primitives.print_expr;
			readonly patterns: readonly Pattern.id[];
			readonly tests: tests;
	  }
	| { readonly kind: "Species_off"; readonly file: Primitives.print_expr };

/** An intervention: when its condition holds, its effects are applied in order. */
export type perturbation = {
	/** It is looked at only at the multiples of this time. */
	readonly alarm: Nbr.t | undefined;
	/**
	 * Its location matters: beside an alarm, a dummy one makes `name_of_perturbation` leave the
	 * condition out.
	 */
	readonly condition: Loc.annoted<Primitives.bool_expr>;
	readonly effect: readonly modification[];
	/** After it fired it may fire again as long as this holds. */
	readonly repeat: Loc.annoted<Primitives.bool_expr>;
	/** Whether it applies a rule, sets a variable or stops the run. */
	readonly needs_backtrack: boolean;
};

// The expressions inside

/** Those of the file names included. */
function expressions_of_modification(
	modification: modification,
): readonly Loc.annoted<Primitives.alg_expr>[] {
	switch (modification.kind) {
		case "Plot_entry":
		case "Cflow_on":
		case "Cflow_off":
			return [];
		// Taken from the readings, whose expressions are compiled; those of `written` count
		// mixtures instead of pattern ids. A rule with two readings gives the expressions of both,
		// so equal ones may come twice.
		case "Iter_rule":
			return [
				modification.times,
				...modification.readings.flatMap(Primitives.expressions_of_rule),
			];
		case "Update":
			return [modification.value];
		case "Print":
			return [
				...Primitives.expressions_of_print(modification.text),
				...Primitives.expressions_of_print(modification.file),
			];
		// Snapshot, Stop, and the Flux and Species kinds: the file name is the one part of them
		// that holds expressions.
		default:
			return Primitives.expressions_of_print(modification.file);
	}
}

/**
 * Boolean and algebraic expressions come in one list, in the order condition, effects, `repeat`.
 * This is not the order in which `map_expr_perturbation` visits them.
 */
export const expressions_of_perturbation = ({
	condition,
	effect,
	repeat,
}: perturbation): readonly Alg_expr.annoted_either<
	Primitives.pattern_count,
	number
>[] => [condition, ...effect.flatMap(expressions_of_modification), repeat];

type map_bool = (
	expr: Loc.annoted<Primitives.bool_expr>,
) => Loc.annoted<Primitives.bool_expr>;

function map_expr_modification(
	f: Primitives.map_expr,
	modification: modification,
): modification {
	switch (modification.kind) {
		case "Plot_entry":
		case "Cflow_on":
		case "Cflow_off":
			return modification;
		case "Iter_rule": {
			// The readings go through `f` before `times`. `written` is left alone, so that
			// printing after the mapping still shows the rule as it stood in the model.
			const readings = modification.readings.map((rule) =>
				Primitives.map_expr_rule(rule, f),
			);
			return { ...modification, times: f(modification.times), readings };
		}
		case "Update":
			return { ...modification, value: f(modification.value) };
		case "Print": {
			// The text goes through `f` before the file, which matters if `f` keeps something
			// between its calls.
			const text = Primitives.map_expr_print(modification.text, f);
			const file = Primitives.map_expr_print(modification.file, f);
			return { ...modification, file, text };
		}
		default: {
			const file = Primitives.map_expr_print(modification.file, f);
			return { ...modification, file };
		}
	}
}

/** Takes `repeat` first and the condition last. */
export function map_expr_perturbation(
	perturbation: perturbation,
	f_alg: Primitives.map_expr,
	f_bool: map_bool,
): perturbation {
	// Separate statements fix the order of the calls. Placed inside the returned object, they
	// would run in the order of its fields, with the condition first.
	const repeat = f_bool(perturbation.repeat);
	const effect = perturbation.effect.map((modification) =>
		map_expr_modification(f_alg, modification),
	);
	const condition = f_bool(perturbation.condition);
	// `alarm` and `needs_backtrack` are carried over as they are, not worked out again from the
	// mapped effects.
	return { ...perturbation, condition, effect, repeat };
}

/** Every pattern that the effect needs, in no particular order. */
export function extract_connected_components_m(
	modification: modification,
): readonly Pattern.id[] {
	// Patterns counted in expressions, those of file names included. Repeats are not removed: a
	// pattern that is counted in `times` and also matched by a reading comes twice.
	const counted = expressions_of_modification(modification).flatMap(
		Primitives.extract_connected_components,
	);
	if (modification.kind === "Iter_rule")
		return [
			...counted,
			...modification.readings.flatMap(
				({ connected_components }) => connected_components,
			),
		];
	// Holds for `Cflow_on`, `Cflow_off` and `Species_on`. The check is on the field, so a new kind
	// with `patterns` is covered without a change here.
	return "patterns" in modification
		? [...counted, ...modification.patterns]
		: counted;
}

// Words

export const print_on_or_off = (on: boolean): string =>
	on ? Marks.constant.true : Marks.constant.false;

/** Nothing for the kind that is meant without a word. */
export const print_din_kind = (kind: Primitives.din_kind): string =>
	kind === "RELATIVE" ? "" : Marks.within(Marks.text, Marks.din_kind[kind]);

// JSON

export const din_kind_codec: JsonUtil.codec<Primitives.din_kind> =
	JsonUtil.enumeration("Incorrect flux map kind", {
		ABSOLUTE: "ABSOLUTE",
		RELATIVE: "RELATIVE",
		PROBABILITY: "PROBABILITY",
	});

/**
 * Pattern ids are written as plain numbers, so they mean something just beside the pattern
 * environment that they belong to.
 */
const patterns = JsonUtil.list(JsonUtil.int);
const name = JsonUtil.option(JsonUtil.string);
const tests = JsonUtil.list(
	JsonUtil.list(Instantiation_codec.tree(Matching_agent.codec).test),
);

/**
 * The one `range` is handed down to the codecs of expressions, printed pieces and rules, so that
 * locations at each depth are written in the same way.
 */
function modification_codec(
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<modification> {
	const expr = Loc.annoted(Primitives.alg_expr_codec(range), range);
	// Serves for the text of `Print` too, as both are lists of pieces.
	const file = Primitives.print_expr_codec(range);
	return JsonUtil.variant<modification>("Invalid modification", {
		Plot_entry: ["Plot_entry", {}],
		Iter_rule: [
			"Iter_rule",
			{
				times: expr,
				written: LDuvov.rule_codec(range),
				readings: JsonUtil.list(Primitives.rule_codec(range)),
			},
		],
		Update: ["Update", { variable: JsonUtil.int, value: expr }],
		Snapshot: ["Snapshot", { raw: JsonUtil.bool, file }],
		Stop: ["Stop", { file }],
		Cflow_on: ["Cflow_on", { name, patterns, tests }],
		Flux_on: ["Flux_on", { din_kind: din_kind_codec, file }],
		Flux_off: ["Flux_off", { file }],
		Cflow_off: ["Cflow_off", { name, patterns }],
		Print: ["Print", { file, text: file }],
		Species_on: ["Species_on", { file, patterns, tests }],
		Species_off: ["Species_off", { file }],
	});
}

export function perturbation_codec(
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<perturbation> {
	// Used for `repeat` as well, since both are annotated boolean expressions.
	const condition = Loc.annoted(Primitives.bool_expr_codec(range), range);
	return JsonUtil.record<perturbation>("Invalid perturbation", {
		alarm: JsonUtil.option(Nbr.codec),
		condition,
		effect: JsonUtil.list(modification_codec(range)),
		repeat: condition,
		needs_backtrack: JsonUtil.bool,
	});
}
