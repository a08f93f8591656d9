/** Interventions with compiled rules, patterns and expressions. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Operator from "../dataStructures/operator.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import type * as Interventions from "../terms/interventions.ts";
import * as LDuvov from "../terms/lDuvov.ts";
import type * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Compiled_rules from "./compiled_rules.ts";
import type * as LDuvov_compiler from "./lDuvov_compiler.ts";
import * as Pattern_compiler from "./pattern_compiler.ts";

/**
 * The order matters: the alarm is checked, then the effects are compiled, and the condition only
 * after that. `id` goes into the dependency that the condition's counted patterns carry, so it has
 * to be the number by which the model knows this intervention.
 */
export function compile(
	context: Compiled_rules.context,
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
	const effects = effects_of_modifs(context, labelled, effect);
	// Effects that all came to nothing leave the condition and the repeat uncompiled, so no
	// pattern is entered for an intervention that can't do anything.
	if (effects.length === 0) return idle;
	// With a start at 10, alarms of 5 and of 10 are warned about, one of 20 is not. A condition in
	// the text says itself when to act, and a repeat that is literally true asks for every alarm,
	// so neither gets the warning.
	if (
		alarm !== undefined &&
		condition === undefined &&
		repeat?.[0].kind !== "True" &&
		Nbr.compare(alarm, Nbr.F(start_time)) <= 0
	) {
		const time = Nbr.print(alarm);
		context.warn(
			range,
			`The run starts at ${start_time}, and this alarm still goes off: write 'alarm ${time} [T] = ${time} do' if it is for time ${time} alone`,
		);
	}
	// An alarm wakes an intervention by itself.
	const origin: Operator.rev_dep | undefined =
		alarm === undefined ? { kind: "MODIF", id } : undefined;
	// A condition from the text always wins. Otherwise a lone alarm waits until time is greater
	// than the start, and all others get True. The dummy location marks the condition as made
	// here, which `starting_at` relies on.
	const compiled_condition = Compiled_rules.compile_bool(
		context,
		condition ??
			Loc.annot_with_dummy(
				alarm !== undefined && repeat === undefined
					? has_begun(start_time)
					: { kind: "True" },
			),
		origin,
	);
	// The repeat is compiled without an origin, so its patterns don't note this intervention as
	// dependent on them; those of the condition do, if there is no alarm. A missing repeat becomes
	// False.
	return {
		alarm,
		condition: compiled_condition,
		effect: effects,
		repeat: Compiled_rules.compile_bool(
			context,
			repeat ?? Loc.annot_with_dummy({ kind: "False" }),
		),
		needs_backtrack: effects.some(
			({ kind }) =>
				kind === "Iter_rule" || kind === "Update" || kind === "Stop",
		),
	};
}

/** Keeps the place of one that has nothing to do, and never interrupts a run. */
const idle: Interventions.perturbation = {
	alarm: undefined,
	condition: Loc.annot_with_dummy({ kind: "False" }),
	effect: [],
	repeat: Loc.annot_with_dummy({ kind: "False" }),
	needs_backtrack: false,
};

/**
 * All interventions are looked at when a run starts. A single alarm is not to go
 * off then already.
 */
const has_begun = <mix>(start_time: number): Alg_expr.bool<mix, number> => ({
	kind: "Compare",
	op: "GREATER",
	left: Loc.annot_with_dummy({ kind: "State", op: "TIME_VAR" }),
	right: Alg_expr.float(start_time),
});

/**
 * The same model for a run that begins at another time than it was compiled for.
 */
export const starting_at = (model: Model.t, start_time: number): Model.t => ({
	...model,
	interventions: model.interventions.map((one) => {
		const [condition] = one.condition;
		// Only the condition that `has_begun` made is replaced: it is a comparison without a place
		// in the text. A written comparison has a range and stays, as does the default True of an
		// alarm with a repeat.
		if (
			one.alarm === undefined ||
			condition.kind !== "Compare" ||
			!Loc.is_annoted_with_dummy(one.condition)
		)
			return one;
		return { ...one, condition: Loc.annot_with_dummy(has_begun(start_time)) };
	}),
});

// Effects

/** What is tracked under a label. */
export type labelled = (label: string) => readonly LDuvov.rule_mixture[];

/** What the rules with the label find, or else what the variable counts. */
export const find_labelled =
	(rules: Model.t["ast_rules"], counted: labelled): labelled =>
	(label) => {
		// Several rules may share a label, and each of them adds its mixture.
		const found = rules.flatMap(({ label: name, rule: [rule] }) =>
			name?.[0] === label ? [LDuvov.to_maintained(rule.mixture)] : [],
		);
		// A rule hides a variable of the same name: `counted` is asked only if no rule has the
		// label.
		return found.length > 0 ? found : counted(label);
	};

/** An effect that could only follow what never occurs is left out. */
export const effects_of_modifs = (
	context: Compiled_rules.context,
	labelled: labelled,
	effects: readonly LDuvov_compiler.effect[],
): readonly Interventions.modification[] =>
	effects.flatMap((effect) => modifications(context, labelled, effect));

function modifications(
	context: Compiled_rules.context,
	labelled: labelled,
	effect: LDuvov_compiler.effect,
): readonly Interventions.modification[] {
	const text = (pieces: Ast.text<LDuvov.rule_mixture, number>) =>
		Compiled_rules.compile_print_expr(context, pieces);
	switch (effect.kind) {
		case "PLOTENTRY":
			return [{ kind: "Plot_entry" }];
		// `readings` throws rather than give an empty list, so this effect is never dropped
		// silently.
		case "APPLY":
			return [
				{
					kind: "Iter_rule",
					times: Compiled_rules.compile_alg(context, effect.times),
					written: Loc.value(effect.rule),
					readings: readings(context, effect.rule),
				},
			];
		case "UPDATE":
			return [
				{
					kind: "Update",
					variable: Loc.value(effect.variable),
					value: Compiled_rules.compile_alg(context, effect.value),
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
			// An unknown label is an error, whereas a known one whose patterns can't occur only
			// brings the warning in `followed`.
			if (found.length === 0)
				throw new ExceptionDefn.Malformed_Decl(
					`'${label}' is neither a rule nor a plain count of agents, as |A()| is`,
					range,
				);
			// Two rules under one label with two alternatives each give four modifications, all
			// with the same name.
			const effects = found.flatMap((mixture) =>
				tracked(context, effect.on, label, mixture),
			);
			return followed(context, range, effects);
		}
		case "CFLOW": {
			const [mixture, range] = effect.mixture;
			const effects = tracked(context, effect.on, undefined, mixture);
			return followed(context, range, effects);
		}
		case "SPECIES_OF": {
			const file = text(effect.file);
			// Switching off goes by the file alone, so the mixture is not compiled.
			if (!effect.on) return [{ kind: "Species_off", file }];
			const [mixture, range] = effect.mixture;
			const effects = Pattern_compiler.connected_components_sum_of_pattern(
				context,
				mixture,
			).map(({ patterns, tests }): Interventions.modification => {
				// Each alternative has to be exactly one connected pattern. A single one that
				// falls into two refuses the whole effect.
				if (patterns.length === 1)
					return { kind: "Species_on", file, patterns, tests };
				throw new ExceptionDefn.Malformed_Decl(
					"Only agents that hang together can be followed as one species",
					range,
				);
			});
			return followed(context, range, effects);
		}
	}
}

function followed(
	{ warn }: Compiled_rules.context,
	range: Loc.t,
	effects: readonly Interventions.modification[],
): readonly Interventions.modification[] {
	// The empty list is still returned, and if no other effect remains, `compile` makes the
	// intervention idle.
	if (effects.length === 0)
		warn(range, "This never occurs: the rules never make such a bond");
	return effects;
}

function readings(
	context: Compiled_rules.context,
	[rule, range]: Loc.annoted<LDuvov.rule>,
): readonly Primitives.elementary_rule[] {
	// No first number is passed, so the patterns get no dependency on a rule of the model.
	const rules = Compiled_rules.rules_of_ast(context, 0, rule);
	if (rules.length > 0) return rules;
	throw new ExceptionDefn.Malformed_Decl(
		"This can never be done: the rules never make such a bond",
		range,
	);
}

/**
 * One modification for each alternative of the mixture. Switching off carries the patterns without
 * their tests.
 */
const tracked = (
	context: Compiled_rules.context,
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
