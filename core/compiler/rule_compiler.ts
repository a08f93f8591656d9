/** Rules of the model text, one for each direction and each value of a counter. */
import * as Loc from "../dataStructures/loc.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Ast_mixture from "../grammar/ast_mixture.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import type * as LDuvov from "../terms/lDuvov.ts";
import * as Arrow_notation from "./arrow_notation.ts";
import * as Counter_variables from "./counter_variables.ts";
import * as Expression_compiler from "./expression_compiler.ts";
import * as Rule_agents from "./rule_agents.ts";
import type * as Scope from "./scope.ts";

/** What a rule does, whichever way it was written. */
export type change = {
	/** In edit notation. */
	readonly mixture: Ast.mixture;
	readonly delta_tokens: readonly Ast.token_change[];
	/**
	 * False for arrow rules, although their mixture is in edit notation by then; `assemble_rule`
	 * hands the negation on when it annotates the agents.
	 */
	readonly edit_style: boolean;
};

/** One direction of a rule, its names not yet looked up. */
export type one_way_rule = change & {
	readonly label: Loc.annoted<string> | undefined;
	readonly range: Loc.t;
	readonly rate: Ast.rate;
	readonly unary_rate: LDuvov.unary_rate<Ast.rate> | undefined;
};

/**
 * The amount is still an expression, so it is wrapped and not computed: 2 becomes -(2).
 */
const minus = ([amount, token]: Ast.token_change): Ast.token_change => [
	Loc.annot_with_dummy({ kind: "Unary", op: "UMINUS", operand: amount }),
	token,
];

/**
 * Brings both notations into one form, so that later steps handle edits only. An arrow rule that
 * uses up 2 tokens and yields 3 gets the amounts -(2) and 3, in this order.
 */
export const change_of_rewrite = (
	reading: Scope.reading,
	rewrite: Ast.rewrite,
): change =>
	rewrite.kind === "Edit"
		? {
				mixture: rewrite.mix,
				delta_tokens: rewrite.delta_token,
				edit_style: true,
			}
		: {
				mixture: Arrow_notation.edit_of_arrow(
					reading,
					rewrite.lhs,
					rewrite.rhs,
				),
				delta_tokens: [...rewrite.rm_token.map(minus), ...rewrite.add_token],
				edit_style: false,
			};

/**
 * Stands in for a backward rate that wasn't given and for the rate of an intervention.
 */
const no_rate: Ast.rate = Alg_expr.int(0);

/**
 * For each split the forward rule comes first, directly followed by its reverse if there is one.
 * Three splits of a rule in both directions give six rules.
 */
export function one_way_rules(
	reading: Scope.reading,
	agents: readonly Ast.agent_sig[],
	{ label, rule: [rule, range] }: Ast.labelled_rule,
): readonly one_way_rule[] {
	const { rewrite, k_def, k_un, k_op = no_rate, k_op_un } = rule;
	const change = change_of_rewrite(reading, rewrite);
	const rules: one_way_rule[] = [];
	// Each split brings its own `update_rate`, which has to be applied to all rates that go with
	// its mixture, backward ones and distances included.
	for (const {
		mixture,
		update_rate,
	} of Counter_variables.split_for_each_counter_var_val(
		reading.warn,
		agents,
		change.mixture,
	)) {
		const update_unary = (unary: typeof k_un) =>
			unary && {
				rate: update_rate(unary.rate),
				max_distance: unary.max_distance && update_rate(unary.max_distance),
			};
		// `mixture` has to come after the spread, or the unsplit one would win.
		rules.push({
			...change,
			label,
			range,
			mixture,
			rate: update_rate(k_def),
			unary_rate: update_unary(k_un),
		});
		// The reverse is derived from the split mixture, so it stays with the same counter value.
		// Tokens change sides: added ones are now negated, removed ones are given back. A missing
		// backward rate still makes a rule, with rate 0.
		if (rule.bidirectional && rewrite.kind === "Arrow")
			rules.push({
				label: label && Loc.map_annot(label, Ast_mixture.reverse_label),
				range,
				mixture: Arrow_notation.backwards(mixture),
				delta_tokens: [...rewrite.add_token.map(minus), ...rewrite.rm_token],
				edit_style: false,
				rate: update_rate(k_op),
				unary_rate: update_unary(k_op_un),
			});
	}
	return rules;
}

type variables = Ast.parsing_compil["variables"][number][];

/**
 * A rate can't count agents by itself. One that does becomes a variable, behind the
 * `declared` ones, so that it may use them.
 */
export function add_un_variable(
	declared: ReadonlySet<string>,
	variables: variables,
	rule: one_way_rule,
	number: number,
): one_way_rule {
	const as_variable = (rate: Ast.rate, name: string): Ast.rate => {
		// A rate without patterns to count stays where it is.
		if (Alg_expr.extract_cc(rate).length === 0) return rate;
		// Underscores are added until the name is free: `rate_of_rule_4` turns into
		// `rate_of_rule_4_` if the model declares the former. Names made here aren't added to
		// `declared`, so each rule needs a `number` of its own.
		let id = `${name}_of_rule_${number}`;
		while (declared.has(id)) id += "_";
		// Extends the caller's list; the rate keeps its place in the text while the variable gets
		// a dummy one.
		variables.push([Loc.annot_with_dummy(id), rate]);
		return Loc.copy_annot(rate, { kind: "Alg_var", id });
	};
	const { rate, unary_rate } = rule;
	return {
		...rule,
		rate: as_variable(rate, "rate"),
		unary_rate: unary_rate && {
			rate: as_variable(unary_rate.rate, "unary_rate"),
			max_distance:
				unary_rate.max_distance &&
				as_variable(unary_rate.max_distance, "distance"),
		},
	};
}

/**
 * Here names become ids, so every variable that `add_un_variable` made must be in the scope
 * already.
 */
export function assemble_rule(
	scope: Scope.t,
	rule: Omit<one_way_rule, "label" | "range">,
): LDuvov.rule {
	const { edit_style, unary_rate } = rule;
	const agents = Rule_agents.annotate_edit_mixture(
		scope,
		rule.mixture,
		!edit_style,
	);
	// The pairs are turned round: amount and name go in, and quantity comes before token id in the
	// result too, but both are now resolved.
	const delta_tokens = rule.delta_tokens.map(([amount, name]) => {
		const token = Expression_compiler.convert_token_name(scope, name);
		const quantity = Expression_compiler.alg_expr_of_ast(scope, amount);
		return [quantity, token] as const;
	});
	const rate = Expression_compiler.alg_expr_of_ast(scope, rule.rate);
	return {
		...agents,
		delta_tokens,
		rate,
		unary_rate: unary_rate && {
			rate: Expression_compiler.alg_expr_of_ast(scope, unary_rate.rate),
			max_distance:
				unary_rate.max_distance &&
				Expression_compiler.alg_expr_of_ast(scope, unary_rate.max_distance),
		},
		edit_style,
	};
}

/** The rule of an intervention, which has no rate. */
export const applied_rule = (scope: Scope.t, change: change): LDuvov.rule =>
	assemble_rule(scope, {
		...change,
		rate: no_rate,
		unary_rate: undefined,
	});
