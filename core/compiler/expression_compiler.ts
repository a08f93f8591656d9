/** Expressions with numbers in place of the names of variables and tokens. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import type * as Loc from "../dataStructures/loc.ts";
import * as Spelling from "../dataStructures/spelling.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Token from "../grammar/token.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import type * as LDuvov from "../terms/lDuvov.ts";
import * as Rule_agents from "./rule_agents.ts";
import type * as Scope from "./scope.ts";

/**
 * Throws at `range` if the name is unknown. A similar spelling is only suggested if the name
 * belongs to neither an agent nor a variable.
 */
export function convert_token_name(
	{ tokens, variables, signatures }: Scope.t,
	[name, range]: Loc.annoted<string>,
): number {
	const token = tokens.get(name);
	if (token !== undefined) return token;
	const advice = signatures.agents.finder.has(name)
		? `, but an agent: ${name}()`
		: variables.has(name)
			? ", but a variable"
			: Spelling.hint(name, tokens.keys());
	throw new ExceptionDefn.Malformed_Decl(
		`'${name}' is not a declared token${advice}`,
		range,
	);
}

/**
 * The first kind that fits decides the advice, so a name that is both a token and an agent is
 * explained as a token. `is_rule` may be missing from the scope, and then the advice about rates
 * is passed over.
 */
export function variable_of_name(
	{ tokens, variables, signatures, is_rule }: Scope.t,
	[name, range]: Loc.annoted<string>,
): number {
	const variable = variables.get(name);
	if (variable !== undefined) return variable;
	const word = Token.with_brackets(name);
	const advice = tokens.has(name)
		? `, but a token: |${name}| is its amount`
		: signatures.agents.finder.has(name)
			? `, but an agent: |${name}()| is the number of its copies`
			: word !== undefined
				? `. Did you mean '${word}'?`
				: is_rule?.(name)
					? ", but a rule. Its rate can be changed if it is a variable, as in @ 'k'"
					: Spelling.hint(name, variables.keys());
	throw new ExceptionDefn.Malformed_Decl(
		`'${name}' is not a declared variable${advice}`,
		range,
	);
}

/**
 * Takes the scope first and gives a function that `Alg_expr.map` can call on the references within
 * an expression.
 */
const translate =
	(scope: Scope.t, max_allowed_var: number) =>
	(
		reference: Alg_expr.reference<Ast.mixture, string>,
		range: Loc.t,
	): LDuvov.alg_expr => {
		switch (reference.kind) {
			case "Alg_var": {
				const id = variable_of_name(scope, [reference.id, range]);
				// Checked after the lookup, so an unknown name is reported as undeclared and not
				// as used too early. The definition of variable 3 is read with a limit of 2: it
				// may use 0, 1 and 2, but neither itself nor later ones, which rules out cycles.
				// Variable 0 has the limit -1 and can use none.
				if (id > max_allowed_var)
					throw new ExceptionDefn.Malformed_Decl(
						`Variable '${reference.id}' is not yet defined here: a variable may only use those before it`,
						range,
					);
				return { kind: "Alg_var", id };
			}
			case "Token_value": {
				const id = convert_token_name(scope, [reference.id, range]);
				return { kind: "Token_value", id };
			}
			case "Pattern_count": {
				const mix = Rule_agents.mixture_of_ast(scope, reference.mix);
				return { kind: "Pattern_count", mix };
			}
		}
	};

/** Variables beyond `max_allowed_var` are refused. */
export const alg_expr_of_ast = (
	scope: Scope.t,
	expr: Loc.annoted<Ast.alg_expr>,
	max_allowed_var = Number.POSITIVE_INFINITY,
): Loc.annoted<LDuvov.alg_expr> =>
	Alg_expr.map(expr, translate(scope, max_allowed_var), "right_first");

/**
 * Conditions have no place in the order of the variables, so they may read any of them.
 */
export const bool_expr_of_ast = (
	scope: Scope.t,
	condition: Loc.annoted<Ast.bool_expr>,
): Loc.annoted<LDuvov.bool_expr> =>
	Alg_expr.map(
		condition,
		translate(scope, Number.POSITIVE_INFINITY),
		"right_first",
	);
