/**
 * Expressions and rules over numbered patterns, as a run needs them. The patterns
 * are entered where all those of the model are gathered.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Operator from "../dataStructures/operator.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import type * as LDuvov from "../terms/lDuvov.ts";
import * as Primitives from "../terms/primitives.ts";
import * as Pattern_compiler from "./pattern_compiler.ts";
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
					mix: Pattern_compiler.pattern_count(context, reference.mix, origin),
				}
			: reference;

export const compile_alg = (
	context: context,
	expr: Loc.annoted<LDuvov.alg_expr>,
	origin?: Operator.rev_dep,
): Loc.annoted<Primitives.alg_expr> =>
	Alg_expr.map(expr, translate(context, origin));

export const compile_bool = (
	context: context,
	expr: Loc.annoted<LDuvov.bool_expr>,
	origin?: Operator.rev_dep,
): Loc.annoted<Primitives.bool_expr> =>
	Alg_expr.map(expr, translate(context, origin));

/** An expression that counts nothing by itself, as rates do. */
const compile_pure_alg = (
	expr: Loc.annoted<LDuvov.alg_expr>,
): Loc.annoted<Primitives.alg_expr> =>
	Alg_expr.map(expr, (reference, range) => {
		if (reference.kind !== "Pattern_count") return reference;
		throw new ExceptionDefn.Internal_Error(
			"A pattern stands where only variables can count",
			range,
		);
	});

export const compile_print_expr = (
	context: context,
	pieces: Ast.text<LDuvov.rule_mixture, number>,
): Primitives.print_expr =>
	Primitives.map_expr_print(pieces, (expr) => compile_alg(context, expr));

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
	const readings = Pattern_compiler.connected_components_sum_of_am(
		context,
		rule.mixture,
		rule.created,
		(n) =>
			first_id === undefined ? undefined : { kind: "RULE", id: first_id + n },
	);
	const groups = readings.map(
		({ connected_components }) => connected_components.length,
	);
	const rates = rates_by_groups(context, groups, rate, unary_rate);
	return readings.map((compiled, n) => ({
		...rates(groups[n]),
		...compiled,
		delta_tokens,
		syntactic_rule,
	}));
}

type rates = Pick<Primitives.elementary_rule, "rate" | "unary_rate">;

/**
 * Only two groups of agents can lie in one complex or in two. Where a bond is open, they
 * are one group in some readings of the rule: the partner belongs to both.
 */
function rates_by_groups(
	{ warn }: context,
	groups: readonly number[],
	rate: rates["rate"],
	unary_rate: rates["unary_rate"],
): (groups: number) => rates {
	if (unary_rate === undefined) return () => ({ rate, unary_rate });
	const range = Loc.range_of(unary_rate.rate);
	const most = Math.max(...groups);
	if (most > 2)
		throw new ExceptionDefn.Malformed_Decl(
			`A rate for agents that hang together needs two groups of agents; this rule has ${most}`,
			range,
		);
	const always_together = most < 2;
	if (always_together && groups.length > 0)
		warn(
			range,
			"The agents of this rule always hang together: this rate is its only one",
		);
	const within: rates = { rate: unary_rate.rate, unary_rate: undefined };
	return (groups) =>
		// Such a partner may still put them too far apart.
		groups === 2 || (!always_together && unary_rate.max_distance !== undefined)
			? { rate, unary_rate }
			: within;
}
