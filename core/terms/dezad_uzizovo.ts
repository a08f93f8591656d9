/**
 * Compiled models, and what they are made of, as model text. It reads back to a
 * model that behaves in the same way. `no_counters` shows the hidden agents that
 * stand for counters.
 */
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Contact_map from "../site_graphs/contact_map.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Raw_mixture from "../site_graphs/raw_mixture.ts";
import * as Signature from "../site_graphs/signature.ts";
import * as Decompiler from "./decompiler.ts";
import * as Interventions from "./interventions.ts";
import * as Model from "./model.ts";
import * as Primitives from "./primitives.ts";
import * as Rule_printer from "./rule_printer.ts";
import * as Transformation from "./transformation.ts";

// Expressions

export const alg_expr = (
	model: Model.t,
	expr: Primitives.alg_expr,
	no_counters = false,
): string =>
	Rule_printer.print_expr(
		Model.names(model, no_counters),
		Loc.value(Decompiler.alg_expr(Loc.annot_with_dummy(expr))),
	);

const bool_expr = (
	model: Model.t,
	expr: Primitives.bool_expr,
	no_counters = false,
): string =>
	Rule_printer.print_expr(
		Model.names(model, no_counters),
		Loc.value(Decompiler.bool_expr(Loc.annot_with_dummy(expr))),
	);

/**
 * Writes the expressions inside the pieces as model text, where `print_expr_val` puts their
 * values.
 */
const print_expr = (
	model: Model.t,
	pieces: Primitives.print_expr,
	no_counters: boolean,
): string =>
	Primitives.print_print_expr(pieces, (expr) =>
		alg_expr(model, expr, no_counters),
	);

/** The text that the pieces stand for at the moment. */
export const print_expr_val = (
	pieces: Primitives.print_expr,
	value: (expr: Loc.annoted<Primitives.alg_expr>) => Nbr.t,
): string =>
	pieces
		.map((piece) =>
			piece.kind === "Text_piece"
				? Loc.value(piece.text)
				: Nbr.print(value(piece.expr)),
		)
		.join("");

// Rules

/** The agents of several patterns side by side. */
export const patterns = (
	model: Model.t,
	ids: readonly Pattern.id[],
	no_counters = false,
): string =>
	Rule_printer.print_rule_mixture(
		Decompiler.mixture_of_patterns(model.domain, ids),
		[],
		Model.names(model, no_counters),
		false,
	);

/** The compiled rule as a rule of model text; `full` adds its rates. */
export const decompiled_rule = (
	model: Model.t,
	rule: Primitives.elementary_rule,
	full: boolean,
	no_counters = false,
): string =>
	Rule_printer.print_rule(
		Model.names(model, no_counters),
		full,
		Decompiler.rule(model.domain, rule),
	);

/** The agents that the rule creates, as an initial state writes them. */
export function created_agents(
	model: Model.t,
	rule: Primitives.elementary_rule,
): string {
	// The tested agents are dropped: a rule that matches one agent and creates two shows just the
	// two.
	const { created } = Decompiler.ltolva_of_elementary_rule(model.domain, rule);
	return Raw_mixture.print(created, false, false, Model.names(model));
}

/** Everything that the compiled rule holds, for whoever looks into the program. */
export function elementary_rule(
	model: Model.t,
	rule: Primitives.elementary_rule,
	no_counters = false,
): string {
	const names = Model.names(model, no_counters);
	// Used for the tokens and rates alone. The tests are printed from the patterns, and the
	// changes from the compiled transformations.
	const decompiled = Decompiler.rule(model.domain, rule);
	const changes = (transformations: Primitives.elementary_rule["removed"]) =>
		transformations
			.map((one) => Transformation.print(one, model.domain.signatures))
			.join(Pp.comma);
	// The position `i` stands beside the pattern id because transformations name a component by
	// its position. Components 12 and 5 are listed as `0 is 12` and `1 is 5`.
	return Pp.words(
		`${rule.syntactic_rule}:`,
		rule.connected_components
			.map((id, i) => `${i} is ${id}: ${patterns(model, [id], no_counters)}`)
			.join(Pp.comma),
		Rule_printer.print_delta_tokens(names, decompiled),
		`removes (${changes(rule.removed)})`,
		`inserts (${changes(rule.inserted)})`,
		Rule_printer.print_rates(names, decompiled),
	);
}

// Interventions

export function modification(
	model: Model.t,
	modification: Interventions.modification,
	no_counters = false,
): string {
	const expr = ([expr]: Loc.annoted<Primitives.alg_expr>) =>
		alg_expr(model, expr, no_counters);
	const text = (pieces: Primitives.print_expr) =>
		print_expr(model, pieces, no_counters);
	// If the patterns give an empty text, the mark for an absent agent fills their place in the
	// statement.
	const pattern = (ids: readonly Pattern.id[]) =>
		patterns(model, ids, no_counters) || Marks.agent.absent;
	const { effect, to_file } = Marks;
	// There is no default, so under strict checking a kind added to `modification` without a case
	// here is a type error.
	switch (modification.kind) {
		case "Plot_entry":
			return effect.plot_entry;
		// Prints the one rule that stood in the model, not its `readings`, of which there may be
		// several. The `false` leaves out the rates.
		case "Iter_rule":
			return Pp.words(
				effect.apply,
				expr(modification.times),
				Rule_printer.print_rule(
					Model.names(model, no_counters),
					false,
					modification.written,
				),
			);
		case "Update":
			return Pp.words(
				effect.update,
				Model.print_alg(model, modification.variable),
				expr(modification.value),
			);
		// The flag is written just when it is set; a snapshot that is not raw has no word for it.
		case "Snapshot":
			return Pp.words(
				effect.snapshot,
				text(modification.file),
				modification.raw ? Interventions.print_on_or_off(true) : "",
			);
		case "Stop":
			return Pp.words(effect.stop, text(modification.file));
		// A label takes the place of the patterns. Several modifications in a row may share it,
		// and then `effects` prints the first of them: two `Cflow_on` named `x` give one
		// statement.
		case "Cflow_on":
		case "Cflow_off":
			return Pp.words(
				effect.track,
				modification.name === undefined
					? pattern(modification.patterns)
					: Marks.within(Marks.label, modification.name),
				Interventions.print_on_or_off(modification.kind === "Cflow_on"),
			);
		// RELATIVE has no word of its own, so for that kind nothing is said between the file and
		// the switch.
		case "Flux_on":
			return Pp.words(
				effect.flux_map,
				text(modification.file),
				Interventions.print_din_kind(modification.din_kind),
				Interventions.print_on_or_off(true),
			);
		case "Flux_off":
			return Pp.words(
				effect.flux_map,
				text(modification.file),
				Interventions.print_on_or_off(false),
			);
		// Decided by the number of pieces, not by the text they give: a file made of a single
		// empty piece still counts as a file.
		case "Print":
			return modification.file.length === 0
				? Pp.words(effect.print, text(modification.text))
				: Pp.words(
						effect.print_to_file,
						text(modification.text),
						to_file,
						text(modification.file),
					);
		case "Species_on":
		case "Species_off":
			return Pp.words(
				effect.species,
				// The file is enough to know what to end; any pattern may stand here.
				modification.kind === "Species_on"
					? pattern(modification.patterns)
					: Marks.agent.absent,
				Interventions.print_on_or_off(modification.kind === "Species_on"),
				to_file,
				text(modification.file),
			);
	}
}

/** As statements of interventions hold them. */
export const effects = (
	model: Model.t,
	effects: readonly Interventions.modification[],
	no_counters = false,
): string =>
	effects
		.filter((one, i) => !is_tracked_with(one, effects[i - 1]))
		.map((one) => modification(model, one, no_counters) + Marks.end_of_effect)
		.join(Pp.space);

/** A label may stand for several patterns, each of which is tracked by itself. */
const is_tracked_with = (
	effect: Interventions.modification,
	before: Interventions.modification | undefined,
): boolean =>
	(effect.kind === "Cflow_on" || effect.kind === "Cflow_off") &&
	effect.name !== undefined &&
	before?.kind === effect.kind &&
	before.name === effect.name;

/**
 * The condition and `repeat` are written out even where they are trivial; `name_of_perturbation`
 * is the form that leaves such parts out.
 */
export const perturbation = (
	model: Model.t,
	{ alarm, condition, effect, repeat }: Interventions.perturbation,
	no_counters = false,
): string =>
	Pp.words(
		Pp.option(
			alarm,
			(time) => `${Marks.intervention.alarm} ${Nbr.print_operand(time).text}`,
		),
		bool_expr(model, Loc.value(condition), no_counters),
		Marks.intervention.do,
		effects(model, effect, no_counters),
		Marks.intervention.repeat,
		bool_expr(model, Loc.value(repeat), no_counters),
	);

/** What people call the intervention: its text, without what is understood. */
export function name_of_perturbation(
	model: Model.t,
	{ alarm, condition, effect, repeat }: Interventions.perturbation,
): string {
	// A condition with a dummy location has no place in the model text, so beside an alarm it is
	// dropped. Without an alarm it is printed all the same, since otherwise nothing would say when
	// the intervention fires.
	const when = Pp.words(
		Pp.option(
			alarm,
			(time) => `${Marks.intervention.alarm} ${Nbr.print_operand(time).text}`,
		),
		alarm !== undefined && Loc.is_annoted_with_dummy(condition)
			? ""
			: bool_expr(model, Loc.value(condition)),
	);
	const effects = effect.map((one) => short_modification(model, one));
	// Just the literal False is dropped, the case of an intervention that fires once. A condition
	// that merely comes out false is still shown.
	const again =
		Loc.value(repeat).kind === "False"
			? ""
			: `${Marks.intervention.repeat} ${bool_expr(model, Loc.value(repeat))}`;
	// One end mark follows the last effect, with terminators between them, whereas `effects` ends
	// each one by itself.
	return Pp.words(
		when,
		Marks.intervention.do,
		effects.join(Pp.terminator) + Marks.end_of_effect,
		again,
	);
}

/** A rule that only creates or removes agents has an effect of its own. */
function short_modification(
	model: Model.t,
	one: Interventions.modification,
): string {
	if (one.kind !== "Iter_rule") return modification(model, one);
	const { mixture, created, delta_tokens } = one.written;
	const names = Model.names(model);
	const effect = (mark: string, agents: string): string =>
		Pp.words(mark, alg_expr(model, Loc.value(one.times)), agents);
	// The short forms have no place for tokens, so a rule that changes any is printed in full,
	// even if its agents would fit.
	if (delta_tokens.length > 0) return modification(model, one);
	// No agent is tested, so what is left is creation: a rule that creates two agents, applied 10
	// times, becomes the word for adding, 10 and the two agents.
	if (mixture.length === 0)
		return effect(
			Marks.effect.add,
			Raw_mixture.print(created, false, false, names),
		);
	// Past this check the rule creates nothing and erases each agent that it tests. A single
	// survivor calls for the full form, because the short one would read as removing it too.
	if (created.length > 0 || mixture.some(({ ra_erased }) => !ra_erased))
		return modification(model, one);
	// The effect's own word already says that the agents go, so their mark of erasure is taken
	// off, on copies that leave `written` unchanged.
	const removed = mixture.map((agent) => ({ ...agent, ra_erased: false }));
	return effect(
		Marks.effect.remove,
		Rule_printer.print_rule_mixture(removed, [], names, false),
	);
}

// Whole models

function declarations(
	model: Model.t,
	rules: readonly string[],
	observables: readonly string[] | undefined,
	no_counters: boolean,
): string {
	const { statement } = Marks;
	const { signatures } = model.domain;
	const print = ([expr]: Loc.annoted<Primitives.alg_expr>) =>
		alg_expr(model, expr, no_counters);
	// The groups stand in the order of the text. Rules come in as finished lines, because the
	// callers differ in which rules they show. Given `observables` win even as an empty list,
	// since `??` gives way just to a missing value. Interventions without effects are left out.
	const groups: readonly (readonly string[])[] = [
		[
			// Patterns may ask for bonds that no rule makes.
			no_counters
				? Contact_map.print_duvov(model.contact_map, true, signatures)
				: Signature.print(signatures),
		],
		model.tokens.decls.map(([name]) => `${statement.token} ${name}`),
		model.algs.decls.map(([, definition], id) =>
			Pp.words(
				statement.variable,
				Model.print_alg(model, id),
				print(definition),
			),
		),
		(observables ?? model.observables.map(print)).map(
			(expr) => `${statement.plot} ${expr}`,
		),
		rules,
		model.interventions.flatMap((one) =>
			one.effect.length > 0
				? `${statement.intervention} ${perturbation(model, one, no_counters)}`
				: [],
		),
	];
	// Empty groups are dropped first, so that they leave no gap. Each group ends with a line break
	// and the join adds another: groups of two lines and of one come out as two lines, an empty
	// one and the last.
	return groups
		.filter((lines) => lines.length > 0)
		.map((lines) => lines.join(Pp.line_break) + Pp.line_break)
		.join(Pp.line_break);
}

/** `observables` are the texts of those that are plotted, if they are known. */
export function env_duvov(
	model: Model.t,
	observables?: readonly string[],
	no_counters = false,
): string {
	const names = Model.names(model, no_counters);
	const rules = model.ast_rules.map(({ label, rule: [rule] }) =>
		Pp.words(
			Pp.option(label, ([name]) => Marks.within(Marks.label, name)),
			Rule_printer.print_rule(names, true, rule),
		),
	);
	return declarations(model, rules, observables, no_counters);
}

/** With each compiled rule as a rule of its own. */
export const decompiled_env = (model: Model.t, no_counters = false): string =>
	declarations(
		model,
		model.rules.map((rule) => decompiled_rule(model, rule, true, no_counters)),
		undefined,
		no_counters,
	);

/** With the compiled rules as comments behind the model. */
export const env = (model: Model.t, no_counters = false): string =>
	[
		env_duvov(model, undefined, no_counters),
		...model.rules.map(
			(rule, id) =>
				`${Marks.line_comment} ${id}: ${elementary_rule(model, rule, no_counters)}`,
		),
	].join(Pp.line_break);
