/**
 * From the syntax tree of a model to the same model with numbers in place of names:
 * agents, sites, states, variables and tokens are numbered in the order of their
 * declaration, and each rule is one list of agents.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as NamedDecls from "../dataStructures/namedDecls.ts";
import type * as Nbr from "../dataStructures/nbr.ts";
import type * as Ast from "../grammar/ast.ts";
import type * as Contact_map from "../site_graphs/contact_map.ts";
import type * as Raw_mixture from "../site_graphs/raw_mixture.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import type * as LDuvov from "../terms/lDuvov.ts";
import type * as Model from "../terms/model.ts";
import * as Primitives from "../terms/primitives.ts";
import * as Bonds from "./bonds.ts";
import * as Expression_compiler from "./expression_compiler.ts";
import * as Inverted_counters from "./inverted_counters.ts";
import * as Mistakes from "./mistakes.ts";
import * as Rule_agents from "./rule_agents.ts";
import * as Rule_compiler from "./rule_compiler.ts";
import * as Scope from "./scope.ts";
import * as Signature_of_ast from "./signature_of_ast.ts";

/**
 * The shapes of the syntax tree, with numbers for variables and with translated mixtures and
 * rules.
 */
export type effect = Ast.effect<LDuvov.rule_mixture, number, LDuvov.rule>;

export type intervention = Ast.intervention<
	LDuvov.rule_mixture,
	number,
	LDuvov.rule
>;

export type init_statement = {
	readonly quantity: Loc.annoted<LDuvov.alg_expr>;
	readonly content:
		| {
				readonly kind: "INIT_MIX";
				readonly mixture: Loc.annoted<Raw_mixture.t>;
		  }
		| {
				/**
				 * Each of the tokens gets the whole quantity; it isn't divided among them.
				 */
				readonly kind: "INIT_TOK";
				readonly tokens: readonly Loc.annoted<number>[];
		  };
};

export type model = {
	readonly filenames: readonly string[];
	/** Those of the text, then those that stand for rates. */
	readonly variables: readonly (readonly [
		name: Loc.annoted<string>,
		definition: Loc.annoted<LDuvov.alg_expr>,
	])[];
	/**
	 * One entry for each direction, so a rule written for both directions stands here twice.
	 */
	readonly rules: readonly Model.syntactic_rule[];
	readonly observables: readonly Loc.annoted<LDuvov.alg_expr>[];
	readonly init: readonly init_statement[];
	readonly perturbations: readonly Loc.annoted<intervention>[];
};

export type compiled = {
	/** For whatever else is read against this model. */
	readonly scope: Scope.t & { readonly contact_map: Contact_map.t };
	readonly tokens: NamedDecls.t<undefined>;
	/** The variables that interventions change. */
	readonly updated_variables: readonly number[];
	readonly model: model;
	/** The model lacks the statements that are wrong. */
	readonly mistakes: Mistakes.t;
};

/** Values that the user gives to variables in place of their definitions. */
export type overwrites = readonly (readonly [name: string, value: Nbr.t])[];

// Whole models

export function compil_of_ast(
	compil: Ast.parsing_compil,
	warn: Scope.warning,
	syntax_version: Ast.syntax_version,
	overwrites: overwrites,
): compiled {
	// Shared by the steps below: a wrong statement is noted here and the others are still read, so
	// that one run can tell of several mistakes.
	const mistakes = Mistakes.none();
	const reading = { warn: Scope.once(warn), syntax_version };
	const written = Mistakes.distinct(
		mistakes,
		compil.variables,
		([name]) => name,
	);
	// Only the names in the text, taken before variables for rates are added, so the user can't
	// overwrite one of those.
	const declared = new Set(written.map(([[name]]) => name));
	// `overwrite` gives a new array, which can grow while the rules are read. Whatever is added
	// for rates comes after the variables of the text and leaves their numbers as they are.
	const variables = overwrite(overwrites, declared, written);
	// Counts directions and not statements: if the first rule goes both ways, its directions are 1
	// and 2 and the next rule starts at 3.
	let number = 0;
	/** By statement. */
	const rules = Mistakes.each(
		mistakes,
		compil.rules,
		(rule) =>
			Rule_compiler.one_way_rules(reading, compil.signatures, rule).map(
				(rule) =>
					Rule_compiler.add_un_variable(declared, variables, rule, ++number),
			),
		name_of,
	);

	// Done before the counters are collected, since the rule of an APPLY can change counters too
	// and those changes are only visible in edit notation.
	const perturbations = Mistakes.each(
		mistakes,
		compil.perturbations,
		(perturbation) =>
			Loc.map_annot(perturbation, (one) => ({
				...one,
				effect: one.effect.map((effect) => with_change(reading, effect)),
			})),
	);

	// Has to come after the rates and interventions are prepared, so that no mixture is
	// overlooked, and before the signatures are declared, because a twin is one more site of its
	// agent.
	const needed = Inverted_counters.collect(
		all_mixtures(compil, variables, rules.flat(), perturbations),
	);
	const tokens = NamedDecls.create(
		Mistakes.distinct(mistakes, compil.tokens, (name) => name).map((name) => [
			name,
			undefined,
		]),
	);
	// Names can be resolved from here on. The finder of variables is built only now that the list
	// is complete, with those for rates included.
	const scope = {
		...reading,
		...Signature_of_ast.declare(
			mistakes,
			Inverted_counters.declare(mistakes, compil.signatures, needed),
		),
		tokens: tokens.finder,
		variables: NamedDecls.create(variables).finder,
	};
	// The numbers of the variables are already fixed in `scope`, so a wrong definition becomes 0
	// and keeps its place. A variable for a rate stands behind those of the text and can therefore
	// read all of them despite the limit `i - 1`.
	const model: model = {
		filenames: compil.filenames,
		variables: variables.map(([name, definition], i) => [
			name,
			Mistakes.attempt<Loc.annoted<LDuvov.alg_expr>>(
				mistakes,
				definition,
				() => Expression_compiler.alg_expr_of_ast(scope, definition, i - 1),
				Alg_expr.int(0),
			),
		]),
		rules: Mistakes.each(
			mistakes,
			rules,
			(directions) =>
				directions.map(
					(rule): Model.syntactic_rule => ({
						label: rule.label,
						rule: [Rule_compiler.assemble_rule(scope, rule), rule.range],
					}),
				),
			([rule]) => rule && name_of(rule),
		).flat(),
		observables: Mistakes.each(mistakes, compil.observables, (expr) =>
			Expression_compiler.alg_expr_of_ast(scope, expr),
		),
		perturbations: Mistakes.each(mistakes, perturbations, (perturbation) =>
			Loc.map_annot(perturbation, (perturbation) =>
				intervention_of_ast(scope, perturbation),
			),
		),
		init: Mistakes.each(mistakes, compil.init, (statement) =>
			init_of_ast(scope, statement),
		),
	};
	// A variable that several effects change is listed once for each of them.
	const updated_variables = model.perturbations.flatMap(([{ effect }]) =>
		effect.flatMap((effect) =>
			effect.kind === "UPDATE" ? [effect.variable[0]] : [],
		),
	);
	return { scope, tokens, updated_variables, model, mistakes };
}

/**
 * A rule without a label gives undefined.
 */
const name_of = ({
	label,
}: Pick<Ast.labelled_rule, "label">): string | undefined =>
	label && Mistakes.rule_name(label[0]);

type variable = Ast.parsing_compil["variables"][number];

/**
 * Throws at once instead of noting a mistake. The position is a dummy, as these values don't come
 * from the text of the model.
 */
function overwrite(
	overwrites: overwrites,
	declared: ReadonlySet<string>,
	variables: readonly variable[],
): variable[] {
	const values = new Map(overwrites);
	for (const [name] of overwrites) {
		if (!declared.has(name))
			throw new ExceptionDefn.Malformed_Decl(
				`The model has no variable '${name}' that could be given another value`,
				Loc.dummy,
			);
		// The map above keeps just the last of two values for a name, so the repetition has to be
		// looked for in the list itself.
		if (overwrites.filter(([other]) => other === name).length > 1)
			throw new ExceptionDefn.Malformed_Decl(
				`Variable '${name}' is given another value more than once`,
				Loc.dummy,
			);
	}
	// Name and place stay, and with them the number. If k is defined as 2 * 'x' and gets the value
	// 5, its entry becomes the constant 5 and no longer reads x.
	return variables.map((variable) => {
		const [name] = variable;
		const value = values.get(name[0]);
		return value === undefined ? variable : [name, Alg_expr.const(value)];
	});
}

/** Every mixture that may test or change a counter. */
function all_mixtures(
	compil: Ast.parsing_compil,
	variables: readonly variable[],
	rules: readonly Rule_compiler.one_way_rule[],
	perturbations: readonly Loc.annoted<
		Ast.intervention<Ast.mixture, string, Rule_compiler.change>
	>[],
): readonly Ast.mixture[] {
	const found: Ast.mixture[] = [];
	// Hands back what it was given, so that it can also serve as the `expr` of a translation.
	const in_expr = <expr extends Alg_expr.annoted_either<Ast.mixture, string>>(
		expr: expr,
	): expr => {
		for (const mixture of Alg_expr.extract_cc(expr)) found.push(mixture);
		return expr;
	};
	// The amount of a token can count patterns as well, and these may test counters.
	const in_change = ({ mixture, delta_tokens }: Rule_compiler.change) => {
		found.push(mixture);
		for (const [amount] of delta_tokens) in_expr(amount);
	};
	for (const rule of rules) in_change(rule);
	// These include the variables made for rates, so patterns within such rates are found here.
	for (const [, definition] of variables) in_expr(definition);
	for (const observable of compil.observables) in_expr(observable);
	for (const { quantity } of compil.init) in_expr(quantity);
	// A translation that changes nothing and is run for what it gathers. Going through
	// `map_effect` means that the search visits the same parts of an effect as the real
	// translation does.
	const in_effect: translation<Ast.mixture, string, Rule_compiler.change> = {
		expr: in_expr,
		mixture: (mixture) => {
			found.push(mixture);
			return mixture;
		},
		rule: (change) => {
			in_change(change);
			return change;
		},
		variable: Loc.value,
	};
	for (const [{ effect, condition, repeat }] of perturbations) {
		for (const one of effect) map_effect(in_effect, one);
		if (condition) in_expr(condition);
		if (repeat) in_expr(repeat);
	}
	return found;
}

// Interventions

/** An effect whose rule is in edit notation. */
type edit_effect = Ast.effect<Ast.mixture, string, Rule_compiler.change>;

/**
 * Of all effects only APPLY carries a rule, so the others pass through unchanged.
 */
const with_change = (
	reading: Scope.reading,
	effect: Ast.modif_expr,
): edit_effect =>
	effect.kind === "APPLY"
		? {
				...effect,
				rule: Loc.map_annot(effect.rule, ({ rewrite }) =>
					Rule_compiler.change_of_rewrite(reading, rewrite),
				),
			}
		: effect;

/**
 * What `map_effect` needs for each kind of part. It is filled in twice: once to gather mixtures,
 * once to put numbers in place of names.
 */
type translation<mix, id, rule> = {
	readonly expr: (expr: Loc.annoted<Ast.alg_expr>) => Alg_expr.annoted<mix, id>;
	readonly mixture: (mixture: Ast.mixture) => mix;
	readonly rule: (change: Rule_compiler.change) => rule;
	readonly variable: (name: Loc.annoted<string>) => id;
};

/** The effect with all that it names translated. */
function map_effect<mix, id, rule>(
	{ expr, mixture, rule, variable }: translation<mix, id, rule>,
	effect: edit_effect,
): Ast.effect<mix, id, rule> {
	// Names of files go through this too, since they can contain expressions just like printed
	// text.
	const text = (pieces: Ast.print_expr): Ast.text<mix, id> =>
		Primitives.map_expr_print(pieces, expr);
	switch (effect.kind) {
		case "PLOTENTRY":
		case "CFLOWLABEL":
			// A label remains a string here; it is matched with rules and variables when the
			// interventions are compiled.
			return effect;
		case "APPLY":
			return {
				kind: "APPLY",
				times: expr(effect.times),
				rule: Loc.map_annot(effect.rule, rule),
			};
		case "UPDATE":
			return {
				kind: "UPDATE",
				variable: Loc.copy_annot(effect.variable, variable(effect.variable)),
				value: expr(effect.value),
			};
		case "PRINT":
			return {
				kind: "PRINT",
				file: text(effect.file),
				text: text(effect.text),
			};
		case "CFLOW":
			return { ...effect, mixture: Loc.map_annot(effect.mixture, mixture) };
		case "SPECIES_OF":
			return {
				...effect,
				file: text(effect.file),
				mixture: Loc.map_annot(effect.mixture, mixture),
			};
		// The remaining kinds have nothing but a file to translate. A new kind that also holds an
		// expression or a mixture needs a case of its own, or that part would keep its names.
		default:
			return { ...effect, file: text(effect.file) };
	}
}

/**
 * For a single effect straight from the syntax tree. Within a whole model the two steps are apart,
 * because the counters have to be collected between them.
 */
export const modif_expr_of_ast = (
	scope: Scope.t,
	effect: Ast.modif_expr,
): effect => translate_effect(scope, with_change(scope, effect));

const translate_effect = (scope: Scope.t, effect: edit_effect): effect =>
	map_effect(
		{
			expr: (expr) => Expression_compiler.alg_expr_of_ast(scope, expr),
			mixture: (mixture) => Rule_agents.mixture_of_ast(scope, mixture),
			rule: (change) => Rule_compiler.applied_rule(scope, change),
			variable: (name) => Expression_compiler.variable_of_name(scope, name),
		},
		effect,
	);

/**
 * Expects effects whose rules are already in edit notation. A missing condition or repetition
 * stays missing.
 */
function intervention_of_ast(
	scope: Scope.t,
	{
		alarm,
		condition,
		effect,
		repeat,
	}: Ast.intervention<Ast.mixture, string, Rule_compiler.change>,
): intervention {
	const translated = effect.map((one) => translate_effect(scope, one));
	return {
		alarm,
		effect: translated,
		condition:
			condition && Expression_compiler.bool_expr_of_ast(scope, condition),
		repeat: repeat && Expression_compiler.bool_expr_of_ast(scope, repeat),
	};
}

// Initial states

/** `known` are the bonds of a compiled model, if the statement is not its own. */
export function init_of_ast(
	scope: Scope.t,
	{ quantity, content }: Ast.init_statement,
	known?: Contact_map.t,
): init_statement {
	const translated: init_statement["content"] =
		content.kind === "INIT_MIX"
			? {
					kind: "INIT_MIX",
					mixture: Loc.map_annot(content.mixture, (mixture) =>
						Rule_agents.created_mixture_of_ast(scope, mixture),
					),
				}
			: {
					kind: "INIT_TOK",
					tokens: content.tokens.map((name) =>
						Loc.copy_annot(
							name,
							Expression_compiler.convert_token_name(scope, name),
						),
					),
				};
	// Tokens have no bonds, so only mixtures are checked. `compil_of_ast` passes no `known`, which
	// skips the check for a model's own statements.
	if (known && scope.contact_map && content.kind === "INIT_MIX")
		Bonds.refuse_new_links(known, scope.contact_map, content.mixture[1]);
	return {
		quantity: Expression_compiler.alg_expr_of_ast(scope, quantity),
		content: translated,
	};
}
