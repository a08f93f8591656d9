/**
 * The operators of the model language: how an expression made of them is written
 * so that it reads back as the same expression, and their names in JSON. Also
 * what has to be looked at again when a value changes.
 */
import * as JsonUtil from "./jsonUtil.ts";
import * as Marks from "./marks.ts";

export type bin_alg_op = keyof typeof Marks.bin_alg_op;
export type un_alg_op = keyof typeof Marks.un_alg_op;
export type state_alg_op = keyof typeof Marks.state_alg_op;
export type bin_bool_op = keyof typeof Marks.bin_bool_op;
export type un_bool_op = keyof typeof Marks.un_bool_op;
export type compare_op = keyof typeof Marks.compare_op;

export type infix_op = bin_alg_op | bin_bool_op | compare_op;
export type prefix_op = un_alg_op | un_bool_op;

// Which operator holds its operands more tightly

/** From the loosest to the tightest. */
export const level = {
	conditional: 0,
	or: 1,
	and: 2,
	not: 3,
	comparison: 4,
	sum: 5,
	product: 6,
	negation: 7,
	power: 8,
	function: 9,
	atom: 10,
} as const;

/**
 * The level of an operation, and the loosest that its operands may have without
 * parentheses. `a - b - c` is `(a - b) - c` because the right operand of `-` has
 * to be tighter than a difference.
 */
export type binding = {
	readonly level: number;
	readonly left: number;
	readonly right: number;
};

const to_the_left = (level: number): binding => ({
	level,
	left: level,
	right: level + 1,
});

const to_the_right = (level: number): binding => ({
	level,
	left: level + 1,
	right: level,
});

const alone = (level: number): binding => ({
	level,
	left: level + 1,
	right: level + 1,
});

const bindings: { readonly [op in infix_op]: binding } = {
	OR: to_the_left(level.or),
	AND: to_the_left(level.and),
	GREATER: alone(level.comparison),
	SMALLER: alone(level.comparison),
	EQUAL: alone(level.comparison),
	DIFF: alone(level.comparison),
	SUM: to_the_left(level.sum),
	MINUS: to_the_left(level.sum),
	MULT: to_the_left(level.product),
	DIV: to_the_left(level.product),
	MODULO: to_the_left(level.product),
	MIN: to_the_left(level.product),
	MAX: to_the_left(level.product),
	POW: to_the_right(level.power),
};

export const binding = (op: infix_op): binding => bindings[op];

/** The level of a prefixed operation; its operand may be as loose as itself. */
export function prefix_level(op: prefix_op): number {
	if (op === "NOT") return level.not;
	return op === "UMINUS" ? level.negation : level.function;
}

// Printing

/**
 * A printed expression and the level of its outermost operator. Expressions are
 * printed from the operands upwards, which needs no recursion along a long sum.
 */
export type printed = {
	readonly text: string;
	readonly level: number;
	/** A number, with which a minus in front of it would merge. */
	readonly is_number?: boolean;
};

/** A name, or anything between brackets. */
export const atom = (text: string): printed => ({ text, level: level.atom });

/** The text, in parentheses if it is looser than its place allows. */
const operand = (loosest: number, inner: printed): string =>
	inner.level < loosest
		? Marks.within(Marks.in_expression, inner.text)
		: inner.text;

const infix_marks: { readonly [op in infix_op]: string } = {
	...Marks.bin_alg_op,
	...Marks.bin_bool_op,
	...Marks.compare_op,
};

const infix = (op: infix_op, first: printed, second: printed): printed => {
	const { level, left, right } = bindings[op];
	return {
		text: `${operand(left, first)} ${infix_marks[op]} ${operand(right, second)}`,
		level,
	};
};

export const print_bin_alg_op: (
	op: bin_alg_op,
	first: printed,
	second: printed,
) => printed = infix;

export const print_bool_op: (
	op: bin_bool_op,
	first: printed,
	second: printed,
) => printed = infix;

export const print_compare_op: (
	op: compare_op,
	first: printed,
	second: printed,
) => printed = infix;

export function print_un_alg_op(op: un_alg_op, inner: printed): printed {
	const own = prefix_level(op);
	if (op !== "UMINUS")
		return {
			text: `${Marks.un_alg_op[op]} ${operand(own, inner)}`,
			level: own,
		};
	const loosest = inner.is_number ? Number.POSITIVE_INFINITY : own;
	return { text: Marks.un_alg_op[op] + operand(loosest, inner), level: own };
}

export const print_un_bool_op = (op: un_bool_op, inner: printed): printed => ({
	text: `${Marks.un_bool_op[op]} ${operand(level.not, inner)}`,
	level: level.not,
});

export const print_state_alg_op = (op: state_alg_op): printed =>
	atom(Marks.state_alg_op[op]);

export const print_conditional = (
	condition: printed,
	value_if_true: printed,
	value_if_false: printed,
): printed => ({
	text:
		`${operand(level.or, condition)} ${Marks.conditional.if_true} ` +
		`${value_if_true.text} ${Marks.conditional.if_false} ${value_if_false.text}`,
	level: level.conditional,
});

// JSON

/** No two operators of any kind share a name, but for the two minus signs. */
function names<op extends string>(
	kind: string,
	marks: { readonly [name in op]: string },
	renamed: { readonly [name in op]?: string } = {},
): JsonUtil.codec<op> {
	const texts = {} as Record<op, string>;
	for (const op in marks) texts[op] = renamed[op] ?? op;
	return JsonUtil.enumeration(`Incorrect ${kind}`, texts);
}

export const bin_alg_op_codec = names("bin_alg_op", Marks.bin_alg_op);
export const un_alg_op_codec = names("un_alg_op", Marks.un_alg_op, {
	UMINUS: "MINUS",
});
export const state_alg_op_codec = names("state_alg_op", Marks.state_alg_op);
export const bin_bool_op_codec = names("boolean operator", Marks.bin_bool_op);
export const un_bool_op_codec = names("boolean operator", Marks.un_bool_op);
export const compare_op_codec = names("compare_op", Marks.compare_op);

// Dependencies

/** A variable, a rule or an intervention that reads some value, by its number. */
export type rev_dep = {
	readonly kind: "ALG" | "RULE" | "MODIF";
	readonly id: number;
};

const kinds = { ALG: 0, RULE: 1, MODIF: 2 } as const;

/** Variables come first, then rules, then interventions. */
export const compare_rev_dep = (a: rev_dep, b: rev_dep): number =>
	kinds[a.kind] - kinds[b.kind] || a.id - b.id;

export const print_rev_dep = ({ kind, id }: rev_dep): string => `${kind} ${id}`;

const incorrect = "Incorrect rev_dep";

export const rev_dep_codec = JsonUtil.refused_whole(
	incorrect,
	JsonUtil.row<rev_dep>(incorrect, {
		kind: JsonUtil.enumeration(incorrect, {
			ALG: "ALG",
			RULE: "RULE",
			MODIF: "MODIF",
		}),
		id: JsonUtil.int,
	}),
);
