/**
 * Reads numbers and conditions. A parenthesis may open either, and a conditional
 * expression begins with a condition: both are read as one kind of expression, which
 * then has to fit its place.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Operator from "../dataStructures/operator.ts";
import type * as Ast from "./ast.ts";
import * as Mixture from "./mixture.ts";
import * as Reader from "./reader.ts";
import * as Token from "./token.ts";

/**
 * A value with its range in the text. Whether it is a number or a condition is decided only by its
 * kind, when something takes it as an operand.
 */
type expression = Loc.annoted<Ast.alg_expr | Ast.bool_expr>;

export const number = (reader: Reader.t): Loc.annoted<Ast.alg_expr> =>
	as_number(reader, expression(reader));

export const condition = (reader: Reader.t): Loc.annoted<Ast.bool_expr> =>
	as_condition(reader, expression(reader));

/**
 * Has to name every kind of condition. The compiler doesn't check this list against the type, and
 * a kind left out would pass for a number.
 */
const is_condition = (value: expression[0]): value is Ast.bool_expr =>
	value.kind === "True" ||
	value.kind === "False" ||
	value.kind === "Compare" ||
	value.kind === "Binary_bool" ||
	value.kind === "Unary_bool";

function as_number(
	reader: Reader.t,
	[value, range]: expression,
): Loc.annoted<Ast.alg_expr> {
	if (!is_condition(value)) return [value, range];
	const what = "a number, and this is a condition";
	throw new ExceptionDefn.Syntax_Error(Reader.expectation(reader, what), range);
}

function as_condition(
	reader: Reader.t,
	[value, range]: expression,
): Loc.annoted<Ast.bool_expr> {
	if (is_condition(value)) return [value, range];
	// A lone name may be a misspelt word rather than a number, so the message then shows it as it
	// would be written in brackets. For other numbers the word is false and the general advice is
	// given.
	const word = value.kind === "Alg_var" && Token.with_brackets(value.id);
	const what = word
		? `'${word}'`
		: "a condition as in [T] > 5, and this is a number";
	throw new ExceptionDefn.Syntax_Error(Reader.expectation(reader, what), range);
}

// Operators

/** What waits for an operand that is still being read. */
type unfinished =
	/** Takes what stands behind it, up to the next operator looser than this. */
	| {
			/**
			 * The operator is completed once the next one has a level below this; at the same
			 * level it goes on waiting.
			 */
			readonly kind: "operator";
			readonly loosest: number;
			readonly finish: (operand: expression) => expression;
	  }
	/** The place of the parenthesis. */
	| { readonly kind: "parenthesis"; readonly start: number }
	/** Between the two marks of a conditional expression. */
	| { readonly kind: "branch"; readonly condition: Loc.annoted<Ast.bool_expr> };

/**
 * Neither a long sum nor deep parentheses need recursion: what is unfinished waits
 * on a stack until a looser operator, or the end, completes it.
 */
function expression(reader: Reader.t): expression {
	const { if_true, if_false } = Marks.conditional;
	const [, close] = Marks.in_expression;
	// For `2 * (a + 1)` the stack holds the product, then the parenthesis, then the sum. The
	// closing mark completes the sum and removes the parenthesis, and the end of the expression
	// completes the product.
	const unfinished: unfinished[] = [];
	let operand = first_operand(reader, unfinished);
	for (;;) {
		const op = infix_op(reader);
		// Whatever is no operator counts as looser than all of them, so a closing mark or the end
		// completes every operator down to the nearest parenthesis or branch.
		const level = op
			? Operator.binding(op).level
			: Reader.sees_mark(reader, if_true)
				? Operator.level.conditional
				: Number.NEGATIVE_INFINITY;
		let last = unfinished.at(-1);
		// Strictly greater matters: a conditional has the same level on both sides, so in the last
		// value of one, another may begin and becomes part of that value. The loop never passes a
		// parenthesis or a branch.
		while (last?.kind === "operator" && last.loosest > level) {
			operand = last.finish(operand);
			unfinished.pop();
			last = unfinished.at(-1);
		}
		if (op) {
			// OR is written with two marks that are read as separate tokens, hence two steps.
			reader.at += op === "OR" ? 2 : 1;
			unfinished.push(infix(reader, op, operand));
		} else if (Reader.accept(reader, if_true)) {
			// The tighter operators have been completed by now, so the operand is the whole
			// condition, and a number in its place is refused here.
			const condition = as_condition(reader, operand);
			unfinished.push({ kind: "branch", condition });
		} else if (last?.kind === "parenthesis") {
			Reader.expect(reader, close, `an operator or '${close}'`);
			unfinished.pop();
			// The value stays the same, but its range grows to take in both parentheses. An
			// expression in parentheses is itself an operand, so an operator has to be looked for
			// next and not another operand.
			operand = [operand[0], Reader.range_from(reader, last.start)];
			continue;
		} else if (last?.kind === "branch") {
			Reader.expect(reader, if_false, `an operator or '${if_false}'`);
			unfinished.pop();
			// The branch becomes an operator that waits for the second value, so a conditional
			// ends by the same loop as a sum does.
			unfinished.push(otherwise(reader, last.condition, operand));
		} else return operand;
		operand = first_operand(reader, unfinished);
	}
}

const infix_ops = Marks.meanings({
	...Marks.bin_alg_op,
	...Marks.compare_op,
	...Marks.bin_bool_op,
});

/** Comparisons that many expect, by what says the same. */
const missing_ops: ReadonlyMap<string, string> = new Map([
	[
		Marks.counter.at_least,
		`${Marks.un_bool_op.NOT} a ${Marks.compare_op.SMALLER} b`,
	],
	[
		Marks.counter.at_most,
		`${Marks.un_bool_op.NOT} a ${Marks.compare_op.GREATER} b`,
	],
]);

/**
 * Only looks at the next token without stepping over it; the caller moves on once the looser
 * operators are completed.
 */
function infix_op(reader: Reader.t): Operator.infix_op | undefined {
	const { kind, text } = Reader.next(reader);
	if (kind !== "mark") return undefined;
	const instead = missing_ops.get(text);
	if (instead !== undefined)
		Reader.refuse(
			reader,
			`Only counters have '${text}'. Instead of 'a ${text} b' write '${instead}'`,
		);
	const op = infix_ops.get(text);
	if (op || !Reader.sees_joined(reader, Marks.bin_bool_op.OR)) return op;
	return "OR";
}

function infix(
	reader: Reader.t,
	op: Operator.infix_op,
	first: expression,
): unfinished {
	// The operands are judged only when both are complete, because a parenthesis may turn out to
	// hold either kind. The first one is already whole when the operator is pushed.
	const finish = (second: expression): expression => {
		const range = Loc.merge(first[1], second[1]);
		if (op === "AND" || op === "OR") {
			const left = as_condition(reader, first);
			const right = as_condition(reader, second);
			return [{ kind: "Binary_bool", op, left, right }, range];
		}
		const left = as_number(reader, first);
		const right = as_number(reader, second);
		// AND and OR are dealt with above, so an operator that is no comparison has to be an
		// arithmetic one.
		return Object.hasOwn(Marks.compare_op, op)
			? [{ kind: "Compare", op: op as Operator.compare_op, left, right }, range]
			: [{ kind: "Binary", op: op as Operator.bin_alg_op, left, right }, range];
	};
	// An operator whose right level is above its own level groups to the left, as its equal
	// completes it; otherwise equal operators group to the right.
	return { kind: "operator", loosest: Operator.binding(op).right, finish };
}

const otherwise = (
	reader: Reader.t,
	condition: Loc.annoted<Ast.bool_expr>,
	value_if_true: expression,
): unfinished => ({
	kind: "operator",
	loosest: Operator.level.conditional,
	finish: (value_if_false) => {
		const yes = as_number(reader, value_if_true);
		const no = as_number(reader, value_if_false);
		return [{ kind: "If", condition, yes, no }, Loc.merge(condition[1], no[1])];
	},
});

const prefix_ops = Marks.meanings({
	...Marks.un_alg_op,
	...Marks.un_bool_op,
});

function prefix(reader: Reader.t, op: Operator.prefix_op): unfinished {
	// Taken while the operator is still the next token; first_operand steps over it only after
	// this call.
	const start = Reader.range_of_next(reader);
	const finish = (inner: expression): expression => {
		const range = Loc.merge(start, inner[1]);
		return op === "NOT"
			? [
					{ kind: "Unary_bool", op, operand: as_condition(reader, inner) },
					range,
				]
			: [{ kind: "Unary", op, operand: as_number(reader, inner) }, range];
	};
	return { kind: "operator", loosest: Operator.prefix_level(op), finish };
}

// Operands

/** Goes through the prefixed operators and the parentheses in front of it. */
function first_operand(reader: Reader.t, unfinished: unfinished[]): expression {
	for (;;) {
		const start = reader.at;
		// The constant is tried first, so that `-3` becomes one number and not a minus applied to
		// 3. Both leave the reader where it was if they find nothing.
		const value = constant(reader) ?? operand(reader);
		if (value) return [value, Reader.range_from(reader, start)];
		const { kind, text } = Reader.next(reader);
		const op = kind === "mark" ? prefix_ops.get(text) : undefined;
		if (op) unfinished.push(prefix(reader, op));
		else if (Reader.sees_mark(reader, Marks.in_expression[0]))
			unfinished.push({ kind: "parenthesis", start });
		else Reader.expected(reader, "an expression");
		// Steps over the prefix or the parenthesis that was just pushed. In `-(a` both go on the
		// stack, the minus below, before `a` is returned.
		reader.at++;
	}
}

/** A minus belongs to the number behind it, but `-2 ^ 2` is `-(2 ^ 2)`. */
function constant(reader: Reader.t): Ast.alg_expr | undefined {
	// For `-2 ^ 2` the minus and the 2 are read, then the power is seen and the reader goes back.
	// The minus is then taken as a prefix, and the next try finds a plain 2. A minus in front of a
	// name goes back in the same way.
	const start = reader.at;
	const minus = Reader.accept(reader, Marks.un_alg_op.UMINUS);
	const value = Reader.number(reader, minus ? "-" : "");
	if (value && !(minus && Reader.sees_mark(reader, Marks.bin_alg_op.POW)))
		return { kind: "Const", value };
	reader.at = start;
	return undefined;
}

const state_ops = Marks.meanings(Marks.state_alg_op);

function operand(reader: Reader.t): expression[0] | undefined {
	const [open] = Marks.amount;
	if (Reader.accept(reader, open)) return amount(reader);
	const [sites] = Marks.sites;
	// A name with its sites is a pattern, which counts as a number only between bars; without this
	// check the name alone would be taken for a variable.
	if (Reader.sees(reader, "name") && Reader.sees_mark(reader, sites, 1))
		Reader.expected(reader, "an expression");
	const variable = Reader.take(reader, "label") ?? Reader.take(reader, "name");
	if (variable) return { kind: "Alg_var", id: variable[0] };
	if (Reader.accept(reader, Marks.constant.true)) return { kind: "True" };
	if (Reader.accept(reader, Marks.constant.false)) return { kind: "False" };
	const op = state_ops.get(Reader.meaning(Reader.next(reader)));
	if (op === undefined) return undefined;
	reader.at++;
	return { kind: "State", op };
}

/** Between bars: the amount of a token, or the number of instances of a pattern. */
function amount(reader: Reader.t): Ast.alg_expr {
	const [, close] = Marks.amount;
	// `|A|` is the amount of a token, because the bar follows the name directly. With sites behind
	// the name, as in `|A(x)|`, it is read as a pattern.
	if (Reader.sees(reader, "name") && Reader.sees_mark(reader, close, 1)) {
		const [id] = Reader.name(reader, "a token");
		reader.at++;
		return { kind: "Token_value", id };
	}
	const mix = Mixture.mixture(reader);
	Reader.expect(reader, close);
	return { kind: "Pattern_count", mix };
}
