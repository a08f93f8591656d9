/** A model as the list of all that may tell two sites of an agent apart. */
import * as Compiled_interventions from "../../compiler/compiled_interventions.ts";
import type * as LDuvov_compiler from "../../compiler/lDuvov_compiler.ts";
import * as Loc from "../../dataStructures/loc.ts";
import * as Alg_expr from "../../terms/alg_expr.ts";
import type * as LDuvov from "../../terms/lDuvov.ts";
import * as Affine_combinations from "./affine_combinations.ts";
import * as LDuvov_auto from "./lDuvov_auto.ts";
import * as Patterns_extra from "./patterns_extra.ts";

/**
 * By what rates are divided before they are compared: by nothing, by the number of ways in
 * which all that a rule tests looks the same, or by those in which the whole rule does.
 */
export type rate_convention = 0 | 1 | 2;

/** All rules of one form, all initial mixtures of one, or a pattern. */
export type witness = {
	/** Only witnesses of the same kind can take each other's place. */
	readonly kind: string;
	readonly agents: Patterns_extra.t;
	/** How often it happens or how much of it there is; a pattern is like no other. */
	readonly weight: string;
};

/** By kind and form. What isn't there weighs nothing. */
export type t = ReadonlyMap<string, witness>;

export const weight = (witnesses: t, kind: string, agents: Patterns_extra.t) =>
	witnesses.get(key(kind, LDuvov_auto.cannonic_form(agents)))?.weight ?? "";

const key = (kind: string, { text }: LDuvov_auto.form) => `${kind}: ${text}`;

export function read(
	{ scope: { signatures }, model }: LDuvov_compiler.compiled,
	rate_convention: rate_convention,
): t {
	const of_mixture = (mixture: LDuvov.rule_mixture) =>
		Patterns_extra.of_mixture(signatures, mixture);
	const names: Affine_combinations.names<LDuvov.rule_mixture> = {
		pattern: (mixture) => LDuvov_auto.cannonic_form(of_mixture(mixture)).text,
		definition: (variable) => {
			// Only the compiler's own variables have no place in the text.
			const [name, definition] = model.variables[variable];
			return Loc.is_annoted_with_dummy(name) ? definition : undefined;
		},
		atoms: new Map(),
	};
	const sum = (expr: Loc.annoted<LDuvov.alg_expr>) =>
		Affine_combinations.linearise(names, expr);

	const found: found = new Map();
	for (const { rule } of model.rules) {
		const agents = Patterns_extra.of_rule(signatures, rule[0]);
		const divisor = divide_rule_rate_by(agents, rate_convention);
		for (const [kind, rate] of all_rates(rule[0], sum))
			add(found, `rule ${kind}`, agents, sum(rate), divisor);
	}
	for (const { quantity, content } of model.init)
		if (content.kind === "INIT_MIX") {
			const mixture = Patterns_extra.of_created(signatures, content.mixture[0]);
			for (const { agents } of LDuvov_auto.groups(mixture))
				add(found, "initial", agents, sum(quantity));
		}
	for (const mixture of all_patterns(model))
		add(found, "pattern", of_mixture(mixture));
	for (const rule of applied_rules(model)) {
		const agents = Patterns_extra.of_rule(signatures, rule);
		add(found, `applied ${token_changes(rule, sum)}`, agents);
	}
	return new Map(
		[...found].map(([name, { total, ...witness }]) => [
			name,
			{ ...witness, weight: Affine_combinations.print(total) },
		]),
	);
}

type found = Map<
	string,
	Omit<witness, "weight"> & { readonly total: Affine_combinations.t }
>;

/** It happens at the rate for each way to find its agents. Without a rate it is alone. */
function add(
	found: found,
	kind: string,
	agents: Patterns_extra.t,
	rate?: Affine_combinations.t,
	divisor = 1n,
): void {
	const form = LDuvov_auto.cannonic_form(agents);
	const name = key(kind, form);
	const { total } = found.get(name) ?? { total: new Map() };
	found.set(name, { kind, agents, total });
	Affine_combinations.sum(
		total,
		Affine_combinations.mul_scal(
			rate ?? Affine_combinations.atom(name),
			Affine_combinations.fraction(form.sides, divisor),
		),
	);
}

// Rules

type sum = (expr: Loc.annoted<LDuvov.alg_expr>) => Affine_combinations.t;

/**
 * With all but its agents that tells the rule from others. One with a rate of its own for
 * agents that hang together counts as two.
 */
function all_rates(
	rule: LDuvov.rule,
	sum: sum,
): readonly (readonly [kind: string, rate: LDuvov.rule["rate"]])[] {
	const tokens = token_changes(rule, sum);
	const { rate, unary_rate } = rule;
	if (unary_rate === undefined) return [[tokens, rate]];
	const { max_distance } = unary_rate;
	const distance = max_distance && Affine_combinations.print(sum(max_distance));
	return [
		[`${tokens} apart ${distance}`, rate],
		[`${tokens} together ${distance}`, unary_rate.rate],
	];
}

const token_changes = ({ delta_tokens }: LDuvov.rule, sum: sum): string =>
	delta_tokens
		.map(
			([quantity, token]) =>
				`${token} ${Affine_combinations.print(sum(quantity))}`,
		)
		.sort()
		.join();

export function divide_rule_rate_by(
	agents: Patterns_extra.t,
	rate_convention: rate_convention,
): bigint {
	if (rate_convention === 0) return 1n;
	return LDuvov_auto.cannonic_form(
		rate_convention === 1 ? Patterns_extra.tested(agents) : agents,
	).sides;
}

// Interventions and observables

const effects = ({ perturbations }: LDuvov_compiler.model) =>
	perturbations.flatMap(([{ effect }]) => effect);

const applied_rules = (model: LDuvov_compiler.model): readonly LDuvov.rule[] =>
	effects(model).flatMap((effect) =>
		effect.kind === "APPLY" ? [effect.rule[0]] : [],
	);

/** All that is counted anywhere, and what interventions follow. */
function all_patterns(
	model: LDuvov_compiler.model,
): readonly LDuvov.rule_mixture[] {
	const labelled = Compiled_interventions.find_labelled(model.rules, () => []);
	const expressions: (
		| Alg_expr.annoted_either<LDuvov.rule_mixture, number>
		| undefined
	)[] = [
		...model.variables.map(([, definition]) => definition),
		...model.observables,
		...[
			...model.rules.map(({ rule: [rule] }) => rule),
			...applied_rules(model),
		].flatMap(({ delta_tokens }) => delta_tokens.map(([quantity]) => quantity)),
		...model.perturbations.flatMap(([{ condition, repeat }]) => [
			condition,
			repeat,
		]),
	];
	const followed: LDuvov.rule_mixture[] = [];
	for (const effect of effects(model)) {
		if (effect.kind === "CFLOWLABEL")
			followed.push(...labelled(effect.label[0]));
		if ("mixture" in effect) followed.push(effect.mixture[0]);
		if ("times" in effect) expressions.push(effect.times);
		if ("value" in effect) expressions.push(effect.value);
		for (const text of [
			"file" in effect ? effect.file : [],
			"text" in effect ? effect.text : [],
		])
			for (const piece of text)
				if (piece.kind === "Expr_piece") expressions.push(piece.expr);
	}
	return [
		...followed,
		...expressions.flatMap((expr) => (expr ? Alg_expr.extract_cc(expr) : [])),
	];
}
