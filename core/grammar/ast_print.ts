/**
 * Writes a model as text. What is written reads back as the same model, but for
 * its places in the text.
 */
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Signature from "../site_graphs/signature.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import type * as Configuration from "../terms/configuration.ts";
import * as Interventions from "../terms/interventions.ts";
import * as LDuvov from "../terms/lDuvov.ts";
import * as Primitives from "../terms/primitives.ts";
import * as Rule_printer from "../terms/rule_printer.ts";
import type * as Ast from "./ast.ts";

/** One declaration a line. */
export function print_parsing_compil_duvov(model: Ast.parsing_compil): string {
	const { statement } = Marks;
	// Declarations are grouped by kind, in a fixed order, and keep the model's order within a
	// kind. Names and expressions go through the printers below, so the text of an expression is
	// the same in a variable, a rate or an effect.
	const declarations = [
		...model.configurations.map(print_configuration),
		...model.signatures.map(
			(agent) =>
				`${statement.agent} ${print_ast_agent(print_counter_sig, agent)}`,
		),
		...model.tokens.map(([name]) => `${statement.token} ${name}`),
		...model.variables.map(
			([[name], definition]) =>
				`${statement.variable} ${print_label(name)} ${print_expr(definition)}`,
		),
		...model.observables.map((expr) => `${statement.plot} ${print_expr(expr)}`),
		...model.rules.map(({ label, rule: [rule] }) =>
			Pp.words(
				Pp.option(label, ([name]) => print_label(name)),
				print_ast_rule(rule),
			),
		),
		...model.perturbations.map(([intervention]) =>
			print_perturbation(intervention),
		),
		...model.init.map(print_init),
	];
	return Pp.list(
		declarations,
		Pp.line_break,
		(declaration) => declaration,
		Pp.line_break,
	);
}

const print_label = (name: string): string => Marks.within(Marks.label, name);

const print_configuration = ([
	name,
	values,
]: Configuration.declaration): string =>
	Pp.words(
		Marks.statement.parameter,
		...[name, ...values].map(([text]) => Marks.within(Marks.text, text)),
	);

/**
 * The quantity comes first, followed by either one mixture or the bare names of the tokens.
 */
const print_init = ({ quantity, content }: Ast.init_statement): string =>
	Pp.words(
		Marks.statement.initial,
		print_expr(quantity),
		...(content.kind === "INIT_MIX"
			? [print_ast_mix(Loc.value(content.mixture))]
			: content.tokens.map(Loc.value)),
	);

// Agents

/** `c{=0/+=5}` or, where it starts elsewhere than at its minimum, `c{=0/+=5:2}` */
function print_counter_sig(counter: Ast.counter_sig): string {
	const min = counter.counter_sig_min?.[0];
	// The bounds are pairs of a value and a place, so the conditions ask whether a bound was
	// written, and a minimum of 0 is still printed. The default is compared with the minimum: 0
	// and 0 print no default, 0 and 2 do, and so does a default without a minimum. Parts that are
	// missing are then filtered out.
	const declaration = [
		counter.counter_sig_min && Signature.print_min(min),
		counter.counter_sig_max &&
			Signature.print_max(Loc.value(counter.counter_sig_max)),
		counter.counter_sig_default !== min &&
			Marks.counter.default + counter.counter_sig_default,
	];
	return (
		Loc.value(counter.counter_sig_name) +
		Marks.within(Marks.in_state, declaration.filter(Boolean).join(""))
	);
}

/**
 * CEQ and CVAR use the same mark, so only what follows it, a number or a name, tells them apart.
 */
function print_counter_test(test: Ast.counter_test): string {
	switch (test.kind) {
		case "CEQ":
			return Marks.counter.equal + test.value;
		case "CGTE":
			return Marks.counter.at_least + test.value;
		case "CLTE":
			return Marks.counter.at_most + test.value;
		case "CVAR":
			return Marks.counter.equal + test.name;
	}
}

/** Without a test the change is there even if it is 0, or the site would be a port. */
function print_counter(counter: Ast.counter): string {
	// The test and the change combine in three ways. A test for 2 with change 0 prints the test
	// alone, with change 3 it prints both, and with no test the change is printed whatever it is.
	const test = counter.counter_test;
	const delta = Loc.value(counter.counter_delta);
	const change = Marks.counter.change + delta;
	const content =
		test === undefined
			? change
			: print_counter_test(Loc.value(test)) +
				(delta === 0 ? "" : Marks.becomes + change);
	return (
		Loc.value(counter.counter_name) + Marks.within(Marks.in_state, content)
	);
}

const link_printers = {
	port: Loc.value<string>,
	agent_type: Loc.value<string>,
	// Bonds here have no annotation, so there is nothing to write after the number.
	annotation: () => "",
};

function print_port(port: Ast.port): string {
	const { port_int, port_int_mod, port_link, port_link_mod } = port;
	let text = Loc.value(port.port_name);
	// The state part also appears when only a modification is present. A state without a name is
	// written as the mark for any state, so that it does not vanish from the list.
	if (port_int.length > 0 || port_int_mod !== undefined)
		text += Marks.within(
			Marks.in_state,
			port_int.map(([state]) => state ?? Marks.any_state).join(Pp.space) +
				Pp.option(port_int_mod, Loc.value, Marks.becomes),
		);
	// The links and their modification are joined before the brackets are added. A port with
	// neither is left without brackets.
	return (
		text +
		Marks.within_unless_empty(
			Marks.in_link,
			port_link
				.map(([link]) => LDuvov.print_link(link, link_printers))
				.join(Pp.space) +
				Pp.option(port_link_mod, print_link_mod, Marks.becomes),
		)
	);
}

const print_link_mod = (mod: Ast.link_mod): string =>
	mod.kind === "Free" ? Marks.link.free : String(Loc.value(mod.bond));

/**
 * Goes behind the closing mark of the sites. An agent that is neither created nor removed gets
 * nothing.
 */
const agent_marks = {
	NoMod: "",
	Create: Marks.agent.created,
	Erase: Marks.agent.removed,
} as const;

/**
 * The printer for counters is a parameter because declarations show bounds and mixtures show tests
 * and changes, while everything else about an agent is written alike.
 */
function print_ast_agent<counter>(
	print_counter: (counter: counter) => string,
	agent: Ast.parametric_agent<counter>,
): string {
	if (agent.kind === "Absent") return Marks.agent.absent;
	const sites = agent.sites.map((site) =>
		site.kind === "Port" ? print_port(site.port) : print_counter(site.counter),
	);
	return (
		Loc.value(agent.name) +
		Marks.within(Marks.sites, sites.join(Pp.comma)) +
		agent_marks[agent.mod]
	);
}

/**
 * The groups run together into one list. Absent agents are written too, so every agent keeps its
 * position in it.
 */
const print_ast_mix = (mixture: Ast.mixture): string =>
	mixture
		.flat()
		.map((agent) => print_ast_agent(print_counter, agent))
		.join(Pp.comma);

// Expressions

const expression_printers: Alg_expr.printers<Ast.mixture, string> = {
	pattern_count: print_ast_mix,
	// Tokens stand bare, while variables are enclosed in the marks for labels.
	token: (name) => name,
	variable: print_label,
};

/**
 * Drops the place and prints either an algebraic or a boolean expression with the same printers.
 */
export const print_expr = ([expr]: Loc.annoted<
	Ast.alg_expr | Ast.bool_expr
>): string => Alg_expr.print(expr, expression_printers);

// Rules

const no_rate: Ast.rate = Alg_expr.int(0);

/**
 * The arrow follows the bidirectional flag, but the reverse rates are printed from k_op and
 * k_op_un alone.
 */
export function print_ast_rule(rule: Ast.rule): string {
	const { k_def, k_un, k_op, k_op_un } = rule;
	const forward = Rule_printer.print_rates_one_dir(k_def, k_un, print_expr);
	// One reverse rate is enough to print the pair. If only the unary one is given, 0 is written
	// for the other, since the printer needs a main rate.
	const reverse =
		k_op === undefined && k_op_un === undefined
			? ""
			: Pp.comma +
				Rule_printer.print_rates_one_dir(k_op ?? no_rate, k_op_un, print_expr);
	return (
		`${print_rule_content(rule.bidirectional, rule.rewrite)} ` +
		`${Marks.rule.rate} ${forward}${reverse}`
	);
}

/**
 * The direction matters only in arrow notation; an edit has one side and ignores it. The rates are
 * left to the caller.
 */
export const print_rule_content = (
	two_way: boolean,
	rewrite: Ast.rewrite,
): string =>
	rewrite.kind === "Edit"
		? print_one_side(rewrite.delta_token, rewrite.mix)
		: Pp.words(
				print_one_side(rewrite.rm_token, rewrite.lhs),
				two_way ? Marks.rule.two_way : Marks.rule.arrow,
				print_one_side(rewrite.add_token, rewrite.rhs),
			);

/**
 * The mark for tokens is written only if there are changes. Each change reads amount first, as in
 * 2 t for an amount of 2 and a token t.
 */
const print_one_side = (
	changes: readonly Ast.token_change[],
	mixture: Ast.mixture,
): string =>
	Pp.words(
		print_ast_mix(mixture),
		changes.length === 0 ? "" : Marks.rule.tokens,
		changes
			.map(([amount, [token]]) => `${print_expr(amount)} ${token}`)
			.join(Pp.comma),
	);

// Interventions

function print_perturbation(perturbation: Ast.perturbation): string {
	const { alarm, condition, effect, repeat } = perturbation;
	// The order is alarm, condition, effects, repetition. Each optional part brings its own
	// keyword with it, so leaving one out leaves no stray word. Effects are separated by a
	// terminator, and the end mark follows the last of them, even if there is only one.
	return Pp.words(
		Marks.statement.intervention,
		Pp.option(
			alarm,
			(time) => Nbr.print_operand(time).text,
			`${Marks.intervention.alarm} `,
		),
		Pp.option(condition, print_expr),
		Marks.intervention.do,
		effect.map(print_modif).join(Pp.terminator) + Marks.end_of_effect,
		Pp.option(repeat, print_expr, `${Marks.intervention.repeat} `),
	);
}

const print_modif = (modif: Ast.modif_expr): string =>
	Pp.words(...modif_parts(modif));

/**
 * Gives the words of an effect in order, for print_modif to join. An empty string stands for a
 * part that is not there.
 */
function modif_parts(modif: Ast.modif_expr): readonly string[] {
	const { effect, to_file } = Marks;
	switch (modif.kind) {
		case "PLOTENTRY":
			return [effect.plot_entry];
		case "APPLY":
			// Only the rewrite of the rule is written, and as a one-way rule: its rates do not
			// appear, and the number of times stands before it.
			return [
				effect.apply,
				print_expr(modif.times),
				print_rule_content(false, Loc.value(modif.rule).rewrite),
			];
		case "UPDATE":
			return [
				effect.update,
				print_label(Loc.value(modif.variable)),
				print_expr(modif.value),
			];
		case "STOP":
			return [effect.stop, print_print_expr(modif.file)];
		case "SNAPSHOT":
			// The file is followed by the word for on if the snapshot is raw, and by nothing
			// otherwise.
			return [
				effect.snapshot,
				print_print_expr(modif.file),
				modif.raw ? Interventions.print_on_or_off(true) : "",
			];
		case "PRINT":
			// The text comes before the file. A file without pieces means that no target was
			// given, and the keyword for it is then left out as well.
			return [
				effect.print_to_file,
				print_print_expr(modif.text),
				...(modif.file.length === 0
					? []
					: [to_file, print_print_expr(modif.file)]),
			];
		// Tracking by label and by mixture share one keyword; the label marks show which of the
		// two is meant.
		case "CFLOWLABEL":
			return [
				effect.track,
				print_label(Loc.value(modif.label)),
				Interventions.print_on_or_off(modif.on),
			];
		case "CFLOW":
			return [
				effect.track,
				print_ast_mix(Loc.value(modif.mixture)),
				Interventions.print_on_or_off(modif.on),
			];
		// DIN and DINOFF share their keyword too. The final on or off separates them, and only the
		// first has a kind to write.
		case "DIN":
			return [
				effect.flux_map,
				print_print_expr(modif.file),
				Interventions.print_din_kind(modif.din_kind),
				Interventions.print_on_or_off(true),
			];
		case "DINOFF":
			return [
				effect.flux_map,
				print_print_expr(modif.file),
				Interventions.print_on_or_off(false),
			];
		// The target is written in every case here, unlike for PRINT, where it depends on the file
		// having pieces.
		case "SPECIES_OF":
			return [
				effect.species,
				print_ast_mix(Loc.value(modif.mixture)),
				Interventions.print_on_or_off(modif.on),
				to_file,
				print_print_expr(modif.file),
			];
	}
}

/**
 * The expressions inside a text come without a place, so they go to Alg_expr.print directly and
 * not through print_expr.
 */
const print_print_expr = (pieces: Ast.print_expr): string =>
	Primitives.print_print_expr(pieces, (expr) =>
		Alg_expr.print(expr, expression_printers),
	);
