/**
 * A model once it has been compiled: the one value that the simulator, the
 * analyser and the story compressor read. Variables, tokens, rules and
 * interventions are numbered from 0 without gaps; the rules of the model text
 * from 1.
 */
import * as DepSet from "../dataStructures/depSet.ts";
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as NamedDecls from "../dataStructures/namedDecls.ts";
import * as Tools from "../dataStructures/tools.ts";
import * as Contact_map from "../site_graphs/contact_map.ts";
import * as Pattern_env from "../site_graphs/pattern_env.ts";
import * as Signature from "../site_graphs/signature.ts";
import * as Alg_constants from "./alg_constants.ts";
import type * as Alg_dependencies from "./alg_dependencies.ts";
import * as Alg_expr from "./alg_expr.ts";
import * as Interventions from "./interventions.ts";
import * as LDuvov from "./lDuvov.ts";
import * as Primitives from "./primitives.ts";
import * as Rule_printer from "./rule_printer.ts";

export type syntactic_rule = {
	readonly label: Loc.annoted<string> | undefined;
	readonly rule: Loc.annoted<LDuvov.rule>;
};

export type t = Alg_dependencies.t & {
	readonly filenames: readonly string[];
	/** Every pattern that the model uses. */
	readonly domain: Pattern_env.t;
	readonly tokens: NamedDecls.t<undefined>;
	readonly algs: NamedDecls.t<Loc.annoted<Primitives.alg_expr>>;
	readonly observables: readonly Loc.annoted<Primitives.alg_expr>[];
	readonly ast_rules: readonly syntactic_rule[];
	readonly rules: readonly Primitives.elementary_rule[];
	readonly interventions: readonly Interventions.perturbation[];
	readonly contact_map: Contact_map.t;
};

/** What a run begins with: copies of what a rule creates, or amounts of tokens. */
export type initial_state = readonly (readonly [
	copies: Loc.annoted<Primitives.alg_expr>,
	rule: Primitives.elementary_rule,
])[];

// Looking things up

export const num_of_alg = (model: t, name: Loc.annoted<string>): number =>
	NamedDecls.elt_id(model.algs, name, "variable");

/** Rules of the model text are numbered from 1. */
export const get_ast_rule_with_label = (
	{ ast_rules }: t,
	syntactic_rule: number,
): syntactic_rule =>
	Failure.element(ast_rules, syntactic_rule - 1, "Model.get_ast_rule");

/** Where the rate stands in the text, or the one for agents that hang together. */
export function get_ast_rule_rate_pos(
	model: t,
	unary: boolean,
	syntactic_rule: number,
): Loc.t {
	const [{ rate, unary_rate }] = get_ast_rule_with_label(
		model,
		syntactic_rule,
	).rule;
	if (!unary) return Loc.range_of(rate);
	if (unary_rate === undefined)
		throw new Failure.Failure(
			`Rule ${syntactic_rule} has no unary rate whose place could be shown`,
		);
	return Loc.range_of(unary_rate.rate);
}

/** The compiled rules that come from a rule with this label, the last one first. */
export function nums_of_rule(model: t, name: string): readonly number[] {
	const found: number[] = [];
	model.rules.forEach(({ syntactic_rule }, id) => {
		const { label } = get_ast_rule_with_label(model, syntactic_rule);
		if (label !== undefined && Loc.value(label) === name) found.push(id);
	});
	return found.reverse();
}

/** Those of the variables, the observables and the rules. */
export const expressions = ({
	algs,
	observables,
	rules,
}: t): readonly Loc.annoted<Primitives.alg_expr>[] => [
	...algs.decls.map(([, definition]) => definition),
	...observables,
	...rules.flatMap(Primitives.expressions_of_rule),
];

/** Visits everything that the expressions of the model count. */
export const fold_mixture_in_expr = <Acc>(
	model: t,
	start: Acc,
	f: (acc: Acc, mix: Primitives.pattern_count) => Acc,
): Acc =>
	[
		...expressions(model),
		...model.interventions.flatMap(Interventions.expressions_of_perturbation),
	].reduce((acc, expr) => Alg_expr.fold_on_mixture(expr, acc, f), start);

/** The time has its column in every plot; as the first observable it is that column. */
export function plotted<mix, id>(
	all: readonly Alg_expr.annoted<mix, id>[],
): readonly Alg_expr.annoted<mix, id>[] {
	const first = all.at(0)?.[0];
	return first?.kind === "State" && first.op === "TIME_VAR"
		? all.slice(1)
		: all;
}

// Before a run

/** New definitions for some variables. Of two for one variable the later one holds. */
export type overrides = readonly (readonly [
	variable: number,
	value: Primitives.alg_expr,
])[];

type definition = readonly [string, Loc.annoted<Primitives.alg_expr>];

function overwritten({ algs }: t, overrides: overrides): definition[] {
	const definitions = [...algs.decls];
	for (const [id, value] of overrides)
		definitions[id] = [definitions[id][0], Loc.annot_with_dummy(value)];
	return definitions;
}

export const overwrite_vars = (model: t, overrides: overrides): t => ({
	...model,
	algs: { ...model.algs, decls: overwritten(model, overrides) },
});

/** Computes whatever does not depend on the run. */
export function propagate_constant(
	model: t,
	known: Omit<Alg_constants.propagation<Primitives.pattern_count>, "variables">,
	overrides: overrides,
): t {
	// Each definition is computed with those before it, which are already done.
	const variables = overwritten(model, overrides);
	const all_known = { ...known, variables };
	const alg = (expr: Loc.annoted<Primitives.alg_expr>) =>
		Alg_constants.propagate_constant(expr, all_known);
	const bool = (expr: Loc.annoted<Primitives.bool_expr>) =>
		Alg_constants.propagate_constant(expr, all_known);
	variables.forEach(([name, definition], id) => {
		variables[id] = [name, alg(definition)];
	});
	const interventions = model.interventions.map((intervention) =>
		Interventions.map_expr_perturbation(intervention, alg, bool),
	);
	return {
		...model,
		interventions,
		rules: model.rules.map((rule) => Primitives.map_expr_rule(rule, alg)),
		observables: model.observables.map(alg),
		algs: { ...model.algs, decls: variables },
	};
}

/** For runs without limits: refuses a model that would go on for ever. */
export function check_if_counter_is_filled_eno({ interventions }: t): void {
	const can_stop = interventions.some(({ effect }) =>
		effect.some(({ kind }) => kind === "Stop"),
	);
	if (!can_stop)
		throw new ExceptionDefn.Malformed_Decl(
			`There is no way for the simulation to stop: give it a limit, or an intervention with ${Marks.effect.stop}`,
			Loc.dummy,
		);
}

// Names. Without a model the number stands for the name.

const numbered = (kind: string, id: number): string => `${kind}${id}`;

export function print_alg(model: t | undefined, id: number): string {
	if (model === undefined) return numbered("variable_", id);
	const name = NamedDecls.elt_name(model.algs, id);
	return Tools.not_an_id(name) ? Marks.within(Marks.label, name) : name;
}

export const print_token = (model: t | undefined, id: number): string =>
	model === undefined
		? numbered("token_", id)
		: NamedDecls.elt_name(model.tokens, id);

export const print_agent = (model: t | undefined, type: number): string =>
	model === undefined
		? numbered("agent_", type)
		: Signature.print_agent(model.domain.signatures, type);

/** What rules need to be printed as model text. */
export const names = (model: t, no_counters = false): Rule_printer.names => ({
	signatures: model.domain.signatures,
	counters_info: model.domain.counters_info,
	no_counters,
	token: (id) => print_token(model, id),
	variable: (id) => print_alg(model, id),
});

/** What the number 0 stands for where events are told apart by their rule. */
export const interventions_label = "Interventions";

/** The label of a rule of the model text, or else the rule without its rates. */
export function print_ast_rule(
	model: t | undefined,
	syntactic_rule: number,
	no_counters = false,
): string {
	if (syntactic_rule === 0) return interventions_label;
	if (model === undefined) return numbered("rule_", syntactic_rule);
	const { label, rule } = get_ast_rule_with_label(model, syntactic_rule);
	return label === undefined
		? Rule_printer.print_rule(names(model, no_counters), false, Loc.value(rule))
		: Loc.value(label);
}

export const print_rule = (model: t | undefined, id: number): string =>
	model === undefined
		? numbered("elementary_rule_", id)
		: print_ast_rule(
				model,
				Failure.element(model.rules, id, "Model.print_rule").syntactic_rule,
			);

// JSON

const invalid_model = "Incorrect model";

function model_codec(range: JsonUtil.codec<Loc.t>): JsonUtil.codec<t> {
	const without_range = <T>(codec: JsonUtil.codec<T>) =>
		JsonUtil.map<T, Loc.annoted<T>>(codec, Loc.value, Loc.annot_with_dummy);
	const expr = without_range(Primitives.alg_expr_codec(range));
	const label = JsonUtil.option(without_range(JsonUtil.string));
	const rule = without_range(LDuvov.rule_codec(range));
	const dependencies = JsonUtil.list(DepSet.codec);
	return JsonUtil.record<t>(
		invalid_model,
		{
			filenames: Loc.filenames,
			domain: Pattern_env.codec,
			tokens: NamedDecls.codec(JsonUtil.unit),
			algs: NamedDecls.codec(expr),
			observables: JsonUtil.list(expr),
			ast_rules: JsonUtil.list(
				JsonUtil.row<syntactic_rule>(invalid_model, { label, rule }),
			),
			rules: JsonUtil.list(Primitives.rule_codec(range)),
			contact_map: Contact_map.codec,
			interventions: JsonUtil.list(Interventions.perturbation_codec(range)),
			dependencies_in_time: DepSet.codec,
			dependencies_in_event: DepSet.codec,
			algs_reverse_dependencies: dependencies,
			tokens_reverse_dependencies: dependencies,
		},
		{ domain: "update", rules: "elementary_rules" },
	);
}

/**
 * The counters' names and places in the text are not written: what is read back
 * knows their bounds only.
 */
export const codec: JsonUtil.codec<t> = Loc.document(model_codec);
