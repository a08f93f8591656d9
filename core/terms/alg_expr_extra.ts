/**
 * What the analyser asks of compiled expressions: whether two rates are the same
 * but for a factor, what a value depends on, and how it changes with the amount of
 * a pattern or of a token.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Operator from "../dataStructures/operator.ts";
import * as Tree from "../dataStructures/tree.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Alg_constants from "./alg_constants.ts";
import * as Alg_expr from "./alg_expr.ts";
import * as Model from "./model.ts";
import * as Primitives from "./primitives.ts";

/**
 * Shortens expressions, compares rates up to a numeric factor, collects what a value depends on
 * and differentiates by a pattern or a token. Operations are built through binary, unary and
 * choice, which compute constants and drop idle operands on the spot, so factoring and
 * differentiation need no separate pass to tidy their results. Rates are first split by
 * get_corrected_rate and then compared by necessarily_equal. Both derivatives run through diff_gen
 * and differ only in the rules for leaves that they hand to it.
 */
type count = Primitives.pattern_count;
type expr = Loc.annoted<Primitives.alg_expr>;
type condition = Loc.annoted<Primitives.bool_expr>;
type any_expr = Alg_expr.annoted_either<count, number>;

/**
 * Compares structure, not value: operands are matched in their order, so x + y and y + x differ,
 * and so do an integer and a floating constant.
 */
const equal = (a: any_expr, b: any_expr): boolean =>
	Alg_expr.equal(a, b, Primitives.equal_pattern_counts);

// Shorter expressions of the same value

const zero: expr = Alg_expr.const(Nbr.zero);
const one: expr = Alg_expr.const(Nbr.one);

/**
 * Looks at the value alone, so an integer 0 and a floating 0 both count as 0.
 */
const is_number = ([expr]: expr, value: number): boolean =>
	expr.kind === "Const" && Number(expr.value.value) === value;

/** The operation, or something shorter where an operand makes no difference. */
function binary(op: Operator.bin_alg_op, left: expr, right: expr): expr {
	// Two constants are computed before any shortcut is tried. Thus 0 / 0 goes to compute and does
	// not become 0 by the rule for DIV.
	if (left[0].kind === "Const" && right[0].kind === "Const")
		return Alg_expr.const(
			Alg_constants.compute(left[0].value, right[0].value, op),
		);
	switch (op) {
		case "SUM":
			if (is_number(left, 0)) return right;
			if (is_number(right, 0)) return left;
			break;
		case "MINUS":
			if (is_number(right, 0)) return left;
			// Going through unary can shorten it once more: 0 - (-y) gives y.
			if (is_number(left, 0)) return unary("UMINUS", right);
			break;
		case "MULT":
			if (is_number(left, 0) || is_number(right, 0)) return zero;
			if (is_number(left, 1)) return right;
			if (is_number(right, 1)) return left;
			break;
		case "DIV":
			if (is_number(left, 0)) return zero;
			if (is_number(right, 1)) return left;
			break;
		case "POW":
			if (is_number(right, 0)) return one;
			if (is_number(right, 1)) return left;
	}
	return Loc.annot_with_dummy({ kind: "Binary", op, left, right });
}

function unary(op: Operator.un_alg_op, operand: expr): expr {
	const [inner] = operand;
	if (inner.kind === "Const")
		return Alg_expr.const(Alg_constants.compute_unary(inner.value, op));
	// A double minus cancels: -(-x) is x.
	if (op === "UMINUS" && inner.kind === "Unary" && inner.op === op)
		return inner.operand;
	return Loc.annot_with_dummy({ kind: "Unary", op, operand });
}

/**
 * Equal branches make the condition irrelevant, so it is dropped.
 */
const choice = (condition: condition, yes: expr, no: expr): expr =>
	equal(yes, no)
		? yes
		: Loc.annot_with_dummy({ kind: "If", condition, yes, no });

/** An expression without places in the text and without idle operations. */
export const simplify = (expr: expr): expr =>
	Alg_expr.fold<count, number, any_expr>(expr, ([node], done) => {
		// For an If the first operand is really a condition, despite the cast; that case takes it
		// from done[0]. As operands are finished first, (x * 1) + 0 becomes x + 0 and then x.
		const [first, second, third] = done as expr[];
		switch (node.kind) {
			case "Binary":
				return binary(node.op, first, second);
			case "Unary":
				return unary(node.op, first);
			case "If":
				return choice(done[0] as condition, second, third);
			default:
				return Loc.annot_with_dummy(Alg_expr.complete(node, done));
		}
	}) as expr;

// Rates that differ by a factor

/** `num / den`, times the rest if there is one. */
type corrected_rate = {
	/**
	 * A pair instead of a quotient, so that no division is carried out.
	 */
	readonly num: Nbr.t;
	readonly den: Nbr.t;
	readonly rest: expr | undefined;
};

/** Takes the numeric factors out of products and quotients. */
export const get_corrected_rate = (expr: expr): corrected_rate =>
	Tree.bottom_up<any_expr, corrected_rate>(
		expr,
		([node]) =>
			node.kind === "Binary" && (node.op === "MULT" || node.op === "DIV")
				? [node.left, node.right]
				: node.kind === "Unary" && node.op === "UMINUS"
					? [node.operand]
					: [],
		(factor, [first, second]) => {
			const [node] = factor;
			if (node.kind === "Const")
				return { num: node.value, den: Nbr.one, rest: undefined };
			// Anything but a constant, product, quotient or minus stays in one piece: 2 * x + 2 *
			// y keeps both its twos in the rest.
			if (first === undefined)
				return { num: Nbr.one, den: Nbr.one, rest: simplify(factor as expr) };
			if (second === undefined) return { ...first, num: Nbr.neg(first.num) };
			const is_quotient = node.kind === "Binary" && node.op === "DIV";
			// Dividing by num / den multiplies by den / num. For (2 * x) / 4 the left side is 2/1
			// times x and the right side 4/1, which gives 2/4 times x.
			const [num, den] = is_quotient
				? [second.den, second.num]
				: [second.num, second.den];
			const rest =
				second.rest === undefined
					? first.rest
					: binary(
							is_quotient ? "DIV" : "MULT",
							first.rest ?? one,
							second.rest,
						);
			return { num: times(first.num, num), den: times(first.den, den), rest };
		},
	);

const times = (x: Nbr.t, y: Nbr.t): Nbr.t =>
	Alg_constants.compute(x, y, "MULT");

/** True only if the rates are equal for certain. */
export function necessarily_equal(
	a: corrected_rate | undefined,
	b: corrected_rate | undefined,
): boolean {
	// Two missing rates are not equal either.
	if (a === undefined || b === undefined) return false;
	const same_rest =
		a.rest === undefined || b.rest === undefined
			? a.rest === b.rest
			: equal(a.rest, b.rest);
	// Cross products spare the reduction of fractions: 2/4 and 1/2 agree because 2 * 2 equals 4 *
	// 1.
	return same_rest && Nbr.is_equal(times(a.num, b.den), times(a.den, b.num));
}

export function print(
	rate: corrected_rate | undefined,
	print_rest: (rest: expr) => string,
): string {
	if (rate === undefined) return "None";
	const factor = `(${Nbr.print(rate.num)}/${Nbr.print(rate.den)})`;
	return rate.rest === undefined
		? factor
		: `${factor}.${print_rest(rate.rest)}`;
}

// What a value depends on

export type dependency_sets<set> = {
	readonly empty: set;
	readonly add_mixture: (mix: count, set: set) => set;
	readonly add_token: (token: number, set: set) => set;
	readonly union: (a: set, b: set) => set;
	readonly of_variable: (variable: number) => set;
};

/**
 * The patterns and tokens that the value is made of; conditions do not count. The
 * time needs a pattern that stands for it (`time`).
 */
export function dep<set>(
	expr: expr,
	sets: dependency_sets<set>,
	time: count | undefined,
): set {
	let found = sets.empty;
	// Grows while the loop below runs over it; the loop ends once no operand is left to add.
	const rest = [expr];
	for (const [node, range] of rest)
		switch (node.kind) {
			case "Binary":
				rest.push(node.right, node.left);
				break;
			case "If":
				rest.push(node.no, node.yes);
				break;
			case "Unary":
			case "Token_derivative":
			case "Pattern_derivative":
				// Only the operand is followed; the token or pattern by which it is derived is not
				// added.
				rest.push(node.operand);
				break;
			case "Alg_var":
				// The definition of a variable is not opened here; the caller supplies its set.
				found = sets.union(sets.of_variable(node.id), found);
				break;
			case "Pattern_count":
				found = sets.add_mixture(node.mix, found);
				break;
			case "Token_value":
				found = sets.add_token(node.id, found);
				break;
			case "State":
				if (node.op !== "TIME_VAR") break;
				if (time === undefined)
					throw new ExceptionDefn.Internal_Error(
						"A variable for time shall be provided to analyse the dependences in a time-dependent expression",
						range,
					);
				found = sets.add_mixture(time, found);
		}
	return found;
}

// Derivatives

/** The derivatives of the leaves, and of what has none by the rules. */
type leaves = {
	readonly mixture: (mix: count) => expr;
	readonly token: (token: number) => expr;
	/**
	 * A function, so that an expression without time never triggers the error that diff_mixture
	 * raises when no pattern stands for time.
	 */
	readonly time: () => expr;
	/**
	 * Gets the underived expression and wraps it in a derivative node.
	 */
	readonly symbolic: (expr: expr) => expr;
};

export const diff_token = (expr: expr, token: number): expr =>
	diff_gen(
		{
			mixture: () => zero,
			token: (other) => (other === token ? one : zero),
			time: () => zero,
			symbolic: (operand) =>
				Loc.annot_with_dummy({ kind: "Token_derivative", operand, id: token }),
		},
		expr,
	);

export const diff_mixture = (
	expr: expr,
	mix: count,
	time: count | undefined,
): expr => {
	const is_it = (other: count) =>
		Primitives.equal_pattern_counts(other, mix) ? one : zero;
	return diff_gen(
		{
			mixture: is_it,
			token: () => zero,
			time: () => {
				// Time counts as the amount of its pattern, so its derivative is 1 if that is the
				// pattern asked for and 0 otherwise.
				if (time !== undefined) return is_it(time);
				throw new ExceptionDefn.Internal_Error(
					"A time-dependent expression cannot be differentiated without specifying a variable for time progress",
				);
			},
			symbolic: (operand) =>
				Loc.annot_with_dummy({ kind: "Pattern_derivative", operand, mix }),
		},
		expr,
	);
};

/**
 * Works from the leaves up; each rule gets the original node together with the finished
 * derivatives of its operands.
 */
const diff_gen = (leaves: leaves, expr: expr): expr =>
	Tree.bottom_up<expr, expr>(
		expr,
		([node]) => {
			if (node.kind === "Binary") return [node.left, node.right];
			if (node.kind === "Unary") return [node.operand];
			// The condition is not differentiated and returns unchanged in the result. If both
			// branches have the same derivative it vanishes: a choice between 2 and 3 gives 0.
			return node.kind === "If" ? [node.yes, node.no] : [];
		},
		(expr, [first, second]) => {
			const [node] = expr;
			switch (node.kind) {
				case "Binary":
					return diff_binary(leaves, expr, node, first, second);
				case "Unary":
					return diff_unary(leaves, expr, node, first);
				case "If":
					return choice(node.condition, first, second);
				case "State":
					return node.op === "TIME_VAR" ? leaves.time() : zero;
				case "Pattern_count":
					return leaves.mixture(node.mix);
				case "Token_value":
					return leaves.token(node.id);
				case "Const":
					return zero;
				default:
					// Variables end up here, since their definitions are not at hand, and so do
					// derivatives that are already symbolic.
					return leaves.symbolic(expr);
			}
		},
	);

type of_kind<kind> = Extract<Primitives.alg_expr, { readonly kind: kind }>;

/** `da` and `db` are the derivatives of the operands a and b. */
function diff_binary(
	{ symbolic }: leaves,
	expr: expr,
	{ op, left: a, right: b }: of_kind<"Binary">,
	da: expr,
	db: expr,
): expr {
	// Comes before the switch so that operations without a rule also give 0 when neither operand
	// changes, instead of a symbolic derivative.
	if (is_number(da, 0) && is_number(db, 0)) return zero;
	const times = (x: expr, y: expr) => binary("MULT", x, y);
	const over = (x: expr, y: expr) => binary("DIV", x, y);
	switch (op) {
		case "SUM":
		case "MINUS":
			return binary(op, da, db);
		case "MULT":
			return binary("SUM", times(da, b), times(a, db));
		case "DIV":
			// With an unchanging divisor this is enough and avoids the square of b that the full
			// rule brings in.
			if (is_number(db, 0)) return over(da, b);
			return over(binary("MINUS", times(da, b), times(a, db)), times(b, b));
		case "POW": {
			// The power rule b * a^(b - 1) * da, free of logarithms: x^3 gives 3 * x^2.
			if (is_number(db, 0)) {
				const lower = binary("POW", a, binary("MINUS", b, one));
				return times(times(b, lower), da);
			}
			// The general rule a^b * (db * log a + b * da / a), where expr is a^b itself. For 2^x
			// the second term drops out and 2^x * log 2 remains.
			const growth = times(db, unary("LOG", a));
			return times(expr, binary("SUM", growth, over(times(b, da), a)));
		}
		default:
			return symbolic(expr);
	}
}

function diff_unary(
	{ symbolic }: leaves,
	expr: expr,
	{ op, operand: a }: of_kind<"Unary">,
	da: expr,
): expr {
	// Holds for INT as well, which otherwise has only a symbolic derivative.
	if (is_number(da, 0)) return zero;
	const times = (factor: expr) => binary("MULT", factor, da);
	const over = (divisor: expr) => binary("DIV", da, divisor);
	switch (op) {
		case "UMINUS":
			return unary("UMINUS", da);
		case "EXP":
			// The derivative of exp a contains exp a, so the original node is used again.
			return times(expr);
		case "LOG":
			return over(a);
		case "SQRT":
			// Here expr is the root itself: da / (2 * sqrt a).
			return over(binary("MULT", Alg_expr.int(2), expr));
		case "SINUS":
			return times(unary("COSINUS", a));
		case "COSINUS":
			return unary("UMINUS", times(unary("SINUS", a)));
		case "TAN": {
			const cosine = unary("COSINUS", a);
			// Uses 1 / cos² as the derivative of the tangent.
			return over(binary("MULT", cosine, cosine));
		}
		case "INT":
			return symbolic(expr);
	}
}

// All patterns of a model

/** Every mention counts; interventions are left out. */
export function fold_over_mixtures_in_alg_expr<Acc>(
	model: Model.t,
	start: Acc,
	f: (acc: Acc, pattern: Pattern.id) => Acc,
): Acc {
	// Handed from one call of f to the next across all expressions; a model that mentions no
	// pattern gives start back.
	let acc = start;
	for (const expr of Model.expressions(model))
		for (const pattern of Primitives.extract_connected_components(expr))
			acc = f(acc, pattern);
	return acc;
}
