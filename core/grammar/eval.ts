/**
 * The last step from a model's text to its simulation: patterns are gathered, rules
 * become elementary ones, and whatever reads something is filed under it.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as NamedDecls from "../dataStructures/namedDecls.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Operator from "../dataStructures/operator.ts";
import type * as Data from "../simulation/data.ts";
import type * as State_interpreter from "../simulation/state_interpreter.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Pattern_dag from "../site_graphs/pattern_dag.ts";
import * as Pattern_pre_env from "../site_graphs/pattern_pre_env.ts";
import * as Alg_dependencies from "../terms/alg_dependencies.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import type * as Interventions from "../terms/interventions.ts";
import * as LDuvov from "../terms/lDuvov.ts";
import type * as Model from "../terms/model.ts";
import * as Pattern_compiler from "../terms/pattern_compiler.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as LDuvov_compiler from "./lDuvov_compiler.ts";
import type * as Scope from "./scope.ts";

export type context = Pattern_compiler.context & {
	readonly warn: Scope.warning;
};

// Expressions

/** `origin` is what has to be looked at again when a counted pattern comes or goes. */
const translate =
	(context: context, origin?: Operator.rev_dep) =>
	(
		reference: Alg_expr.reference<LDuvov.rule_mixture, number>,
	): Primitives.alg_expr =>
		reference.kind === "Pattern_count"
			? {
					kind: "Pattern_count",
					mix: Pattern_compiler.connected_components_sum_of_pattern(
						context,
						reference.mix,
						origin,
					).map(({ patterns }) => patterns),
				}
			: reference;

export const compile_alg = (
	context: context,
	expr: Loc.annoted<LDuvov.alg_expr>,
	origin?: Operator.rev_dep,
): Loc.annoted<Primitives.alg_expr> =>
	Alg_expr.map(translate(context, origin), expr);

export const compile_bool = (
	context: context,
	expr: Loc.annoted<LDuvov.bool_expr>,
	origin?: Operator.rev_dep,
): Loc.annoted<Primitives.bool_expr> =>
	Alg_expr.map(translate(context, origin), expr);

/** An expression that counts nothing by itself, as rates do. */
export const compile_pure_alg = (
	expr: Loc.annoted<LDuvov.alg_expr>,
): Loc.annoted<Primitives.alg_expr> =>
	Alg_expr.map((reference, range) => {
		if (reference.kind !== "Pattern_count") return reference;
		throw new ExceptionDefn.Internal_Error(
			"A pattern stands where only variables can count",
			range,
		);
	}, expr);

export const compile_print_expr = (
	context: context,
	pieces: readonly Primitives.print_piece<LDuvov.rule_mixture, number>[],
): Primitives.print_expr =>
	pieces.map((piece) =>
		piece.kind === "Text_piece"
			? piece
			: { kind: "Expr_piece", expr: compile_alg(context, piece.expr) },
	);

// Rules

/**
 * The elementary rules of one rule of the text. The first one is to have the number
 * `first_id` in the model; rules that the model doesn't keep have none.
 */
export function rules_of_ast(
	context: context,
	syntactic_rule: number,
	rule: LDuvov.rule,
	first_id?: number,
): readonly Primitives.elementary_rule[] {
	const delta_tokens = rule.delta_tokens.map(
		([quantity, token]) => [compile_alg(context, quantity), token] as const,
	);
	const rate = compile_pure_alg(rule.rate);
	const unary_rate = rule.unary_rate && {
		rate: compile_pure_alg(rule.unary_rate.rate),
		max_distance:
			rule.unary_rate.max_distance &&
			Loc.value(compile_pure_alg(rule.unary_rate.max_distance)),
	};
	return Pattern_compiler.connected_components_sum_of_am(
		context,
		rule.mixture,
		rule.created,
		(n) =>
			first_id === undefined ? undefined : { kind: "RULE", id: first_id + n },
	).map((compiled) => ({
		...rates(context, compiled.connected_components.length, rate, unary_rate),
		...compiled,
		delta_tokens,
		syntactic_rule,
	}));
}

/** Only two patterns can lie in one complex or in two. */
function rates(
	{ warn }: context,
	patterns: number,
	rate: Primitives.elementary_rule["rate"],
	unary_rate: Primitives.elementary_rule["unary_rate"],
): Pick<Primitives.elementary_rule, "rate" | "unary_rate"> {
	if (unary_rate === undefined || patterns === 2) return { rate, unary_rate };
	const range = Loc.range_of(unary_rate.rate);
	if (patterns > 2)
		throw new ExceptionDefn.Malformed_Decl(
			`A rate for agents that hang together needs two groups of agents; this rule has ${patterns}`,
			range,
		);
	warn(
		range,
		"The agents of this rule always hang together: this rate is its only one",
	);
	return { rate: unary_rate.rate, unary_rate: undefined };
}

// Interventions

/** What is tracked under a label. */
export type labelled = (label: string) => readonly LDuvov.rule_mixture[];

/** What the rules with the label find, or else what the variable counts. */
export const labelled =
	(rules: Model.t["ast_rules"], counted: labelled): labelled =>
	(label) => {
		const found = rules.flatMap(({ label: name, rule: [rule] }) =>
			name?.[0] === label ? [LDuvov.to_maintained(rule.mixture)] : [],
		);
		return found.length > 0 ? found : counted(label);
	};

export const effects_of_modifs = (
	context: context,
	labelled: labelled,
	effects: readonly LDuvov_compiler.effect[],
): readonly Interventions.modification[] =>
	effects.flatMap((effect) => modifications(context, labelled, effect));

function modifications(
	context: context,
	labelled: labelled,
	effect: LDuvov_compiler.effect,
): readonly Interventions.modification[] {
	const text = (pieces: Parameters<typeof compile_print_expr>[1]) =>
		compile_print_expr(context, pieces);
	switch (effect.kind) {
		case "PLOTENTRY":
			return [{ kind: "Plot_entry" }];
		case "APPLY":
			return [
				{
					kind: "Iter_rule",
					times: compile_alg(context, effect.times),
					rule: applied_rule(context, effect.rule),
				},
			];
		case "UPDATE":
			return [
				{
					kind: "Update",
					variable: Loc.value(effect.variable),
					value: compile_alg(context, effect.value),
				},
			];
		case "SNAPSHOT":
			return [{ kind: "Snapshot", raw: effect.raw, file: text(effect.file) }];
		case "STOP":
			return [{ kind: "Stop", file: text(effect.file) }];
		case "PRINT":
			return [
				{ kind: "Print", file: text(effect.file), text: text(effect.text) },
			];
		case "DIN":
			return [
				{
					kind: "Flux_on",
					din_kind: effect.din_kind,
					file: text(effect.file),
				},
			];
		case "DINOFF":
			return [{ kind: "Flux_off", file: text(effect.file) }];
		case "CFLOWLABEL": {
			const [label, range] = effect.label;
			const found = labelled(label);
			if (found.length === 0)
				throw new ExceptionDefn.Malformed_Decl(
					`No rule and no pattern is called "${label}"`,
					range,
				);
			return found.flatMap((mixture) =>
				tracked(context, effect.on, label, mixture),
			);
		}
		case "CFLOW":
			return tracked(context, effect.on, undefined, Loc.value(effect.mixture));
		case "SPECIES_OF": {
			const file = text(effect.file);
			if (!effect.on) return [{ kind: "Species_off", file }];
			const [mixture, range] = effect.mixture;
			return Pattern_compiler.connected_components_sum_of_pattern(
				context,
				mixture,
			).map(({ patterns, tests }) => {
				if (patterns.length === 1)
					return { kind: "Species_on", file, patterns, tests };
				throw new ExceptionDefn.Malformed_Decl(
					"Only agents that hang together can be followed as one species",
					range,
				);
			});
		}
	}
}

function applied_rule(
	context: context,
	[rule, range]: Loc.annoted<LDuvov.rule>,
): Primitives.elementary_rule {
	const rules = rules_of_ast(context, 0, rule);
	if (rules.length === 1) return rules[0];
	throw new ExceptionDefn.Malformed_Decl(
		rules.length === 0
			? "This can never be done: the rules never make such a bond"
			: `This can be read in ${rules.length} ways: say what the open bonds lead to`,
		range,
	);
}

const tracked = (
	context: context,
	on: boolean,
	name: string | undefined,
	mixture: LDuvov.rule_mixture,
): readonly Interventions.modification[] =>
	Pattern_compiler.connected_components_sum_of_pattern(context, mixture).map(
		({ patterns, tests }) =>
			on
				? { kind: "Cflow_on", name, patterns, tests }
				: { kind: "Cflow_off", name, patterns },
	);

function intervention(
	context: context,
	start_time: number,
	labelled: labelled,
	id: number,
	[
		{ alarm, condition, effect, repeat },
		range,
	]: Loc.annoted<LDuvov_compiler.intervention>,
): Interventions.perturbation {
	if (alarm !== undefined && Nbr.compare(alarm, Nbr.zero) <= 0)
		throw new ExceptionDefn.Malformed_Decl(
			"The time between two alarms has to be greater than 0",
			range,
		);
	// An alarm wakes an intervention by itself.
	const origin: Operator.rev_dep | undefined =
		alarm === undefined ? { kind: "MODIF", id } : undefined;
	const compiled_condition = compile_bool(
		context,
		condition ??
			Loc.annot_with_dummy(
				alarm !== undefined && repeat === undefined
					? has_begun(start_time)
					: { kind: "True" },
			),
		origin,
	);
	const effects = effects_of_modifs(context, labelled, effect);
	return {
		alarm,
		condition: compiled_condition,
		effect: effects,
		repeat: compile_bool(
			context,
			repeat ?? Loc.annot_with_dummy({ kind: "False" }),
		),
		needs_backtrack: effects.some(
			({ kind }) =>
				kind === "Iter_rule" || kind === "Update" || kind === "Stop",
		),
	};
}

/**
 * All interventions are looked at when a run starts. A single alarm is not to go
 * off then already.
 */
const has_begun = (start_time: number): LDuvov.bool_expr => ({
	kind: "Compare",
	op: "GREATER",
	left: Loc.annot_with_dummy({ kind: "State", op: "TIME_VAR" }),
	right: Alg_expr.float(start_time),
});

// Initial states

export type initial_state = State_interpreter.initial_state;

/** `rescale` is a factor for all quantities. */
export function compile_inits(
	warn: Scope.warning,
	rescale: number | undefined,
	model: Model.t,
	init: readonly LDuvov_compiler.init_statement[],
): initial_state {
	const { signatures } = model.domain;
	const context: context = {
		warn,
		contact_map: model.contact_map,
		pre_env: Pattern_pre_env.empty(signatures, model.counters_info),
	};
	const definition = (variable: number) =>
		Loc.value(NamedDecls.elt_val(model.algs, variable));
	return init.map(({ quantity: written, content }) => {
		const [, range] = written;
		if (Alg_expr.has_mix(compile_alg(context, written)[0], definition))
			throw new ExceptionDefn.Malformed_Decl(
				"An initial quantity can't depend on what the mixture holds",
				range,
			);
		const quantity: typeof written =
			rescale === undefined
				? written
				: Alg_expr.mult(written, Alg_expr.float(rescale));
		const is_mixture = content.kind === "INIT_MIX";
		const [rule] = rules_of_ast(context, 0, {
			mixture: [],
			created: is_mixture ? Loc.value(content.mixture) : [],
			delta_tokens: is_mixture
				? []
				: content.tokens.map(([token]) => [quantity, token]),
			rate: Alg_expr.const(Nbr.zero),
			unary_rate: undefined,
			edit_style: is_mixture,
		});
		const copies: typeof written = is_mixture
			? quantity
			: Alg_expr.const(Nbr.one);
		return [Loc.value(compile_alg(context, copies)), rule];
	});
}

// Whole models

export type settings = {
	readonly outputs: Data.outputs;
	/** Lets other work go first. */
	readonly pause: () => Promise<void>;
	readonly sharing: Pattern.sharing_level;
	/** Whether to tell how mixtures with open bonds were completed. */
	readonly compile_mode_on: boolean;
	/** The time at which the run is going to start. */
	readonly start_time: number;
	/** In place of the initial state of the model. */
	readonly overwrite_init:
		| readonly LDuvov_compiler.init_statement[]
		| undefined;
	readonly rescale_init: number | undefined;
};

export const default_settings: settings = {
	outputs: () => {},
	pause: async () => {},
	sharing: "Compatible_patterns",
	compile_mode_on: false,
	start_time: 0,
	overwrite_init: undefined,
	rescale_init: undefined,
};

export type compiled = {
	readonly model: Model.t;
	/** Whether an intervention follows stories or species. */
	readonly has_tracking: boolean;
	readonly initial_state: initial_state;
};

export async function compile(
	settings: Partial<settings>,
	{ scope, tokens, model }: LDuvov_compiler.compiled,
): Promise<compiled> {
	const {
		outputs,
		pause,
		sharing,
		compile_mode_on,
		start_time,
		overwrite_init = model.init,
		rescale_init,
	} = { ...default_settings, ...settings };
	const log = (text: string) => outputs({ kind: "Log", text });
	const { contact_map, signatures, counters_info } = scope;
	const context: context = {
		contact_map,
		pre_env: Pattern_pre_env.empty(signatures, counters_info),
		warn: (range, message) => outputs({ kind: "Warning", range, message }),
		report: compile_mode_on ? log : undefined,
	};

	log("Compiling the variables");
	const algs = NamedDecls.create(
		model.variables.map(([name, definition], id) => [
			name,
			compile_alg(context, definition, { kind: "ALG", id }),
		]),
	);
	const dependencies = Alg_dependencies.setup_alg_vars_rev_dep(
		tokens,
		algs.decls,
	);
	await pause();

	log("Compiling the rules");
	const rules: Primitives.elementary_rule[] = [];
	model.rules.forEach(({ rule: [rule] }, i) => {
		for (const one of rules_of_ast(context, i + 1, rule, rules.length)) {
			const reader: Operator.rev_dep = { kind: "RULE", id: rules.length };
			if (one.unary_rate !== undefined)
				Alg_dependencies.add_dep(dependencies, reader, one.unary_rate.rate);
			Alg_dependencies.add_dep(dependencies, reader, one.rate);
			rules.push(one);
		}
	});
	await pause();

	log("Compiling the interventions");
	const tracked = labelled(model.rules, (label) => {
		const id = algs.finder.get(label);
		const definition = id === undefined ? id : model.variables[id][1][0];
		return definition?.kind === "Pattern_count" ? [definition.mix] : [];
	});
	const interventions = model.perturbations.map((one, id) => {
		const compiled = intervention(context, start_time, tracked, id, one);
		if (compiled.alarm === undefined)
			Alg_dependencies.add_dep(
				dependencies,
				{ kind: "MODIF", id },
				compiled.condition,
			);
		return compiled;
	});
	await pause();

	log("Compiling the observables");
	const observables = model.observables.map((expr) =>
		compile_alg(context, expr),
	);
	// A plot always has something that moves on.
	if (
		!observables.some((expr) =>
			Alg_dependencies.has_progress_dep(false, dependencies, expr),
		)
	)
		observables.unshift(
			Loc.annot_with_dummy({ kind: "State", op: "TIME_VAR" }),
		);
	await pause();

	log("Ordering the patterns");
	const { env, statistics } = Pattern_dag.finalize(
		context.pre_env,
		sharing,
		contact_map,
	);
	log(
		`${statistics.sub_observables} patterns were added to find the others, in ${statistics.navigation_steps} steps`,
	);
	const compiled: Model.t = {
		filenames: model.filenames,
		domain: env,
		tokens,
		algs,
		observables,
		ast_rules: model.rules,
		rules,
		interventions,
		...dependencies,
		contact_map,
		counters_info,
	};
	await pause();

	return {
		model: compiled,
		has_tracking: interventions.some(({ effect }) =>
			effect.some(({ kind }) => kind === "Cflow_on" || kind === "Species_on"),
		),
		initial_state: compile_inits(
			context.warn,
			rescale_init,
			compiled,
			overwrite_init,
		),
	};
}
