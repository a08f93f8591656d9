/**
 * Numbers and conditions that a model computes: rates, variables, observables,
 * amounts. What a pattern count counts (`mix`) and how variables and tokens are
 * named (`id`) changes on the way from model text to the compiled model; the
 * expressions stay the same.
 *
 * A sum may have a hundred thousand terms and nests to the left: whatever walks
 * an expression does it in a loop.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Operator from "../dataStructures/operator.ts";
import * as Tree from "../dataStructures/tree.ts";

export type t<mix, id> =
	| {
			readonly kind: "Binary";
			readonly op: Operator.bin_alg_op;
			readonly left: annoted<mix, id>;
			readonly right: annoted<mix, id>;
	  }
	| {
			readonly kind: "Unary";
			readonly op: Operator.un_alg_op;
			readonly operand: annoted<mix, id>;
	  }
	| { readonly kind: "State"; readonly op: Operator.state_alg_op }
	| { readonly kind: "Alg_var"; readonly id: id }
	| { readonly kind: "Pattern_count"; readonly mix: mix }
	| { readonly kind: "Token_value"; readonly id: id }
	| { readonly kind: "Const"; readonly value: Nbr.t }
	| {
			readonly kind: "If";
			readonly condition: annoted_bool<mix, id>;
			readonly yes: annoted<mix, id>;
			readonly no: annoted<mix, id>;
	  }
	| {
			readonly kind: "Token_derivative";
			readonly operand: annoted<mix, id>;
			readonly id: id;
	  }
	| {
			readonly kind: "Pattern_derivative";
			readonly operand: annoted<mix, id>;
			readonly mix: mix;
	  };

export type bool<mix, id> =
	| { readonly kind: "True" }
	| { readonly kind: "False" }
	| {
			readonly kind: "Binary_bool";
			readonly op: Operator.bin_bool_op;
			readonly left: annoted_bool<mix, id>;
			readonly right: annoted_bool<mix, id>;
	  }
	| {
			readonly kind: "Unary_bool";
			readonly op: Operator.un_bool_op;
			readonly operand: annoted_bool<mix, id>;
	  }
	| {
			readonly kind: "Compare";
			readonly op: Operator.compare_op;
			readonly left: annoted<mix, id>;
			readonly right: annoted<mix, id>;
	  };

export type annoted<mix, id> = Loc.annoted<t<mix, id>>;

export type annoted_bool<mix, id> = Loc.annoted<bool<mix, id>>;

/** Most operations do the same for numbers and for conditions. */
export type either<mix, id> = t<mix, id> | bool<mix, id>;

export type annoted_either<mix, id> = Loc.annoted<either<mix, id>>;

/** The variables of a model in their order. One may use those before it. */
export type variables<mix, id> = readonly (readonly [
	name: string,
	definition: annoted<mix, id>,
])[];

// Making expressions

const constant = <mix, id>(value: Nbr.t): annoted<mix, id> =>
	Loc.annot_with_dummy({ kind: "Const", value });

export { constant as const };

export const int = <mix, id>(value: number): annoted<mix, id> =>
	constant(Nbr.I(value));

export const float = <mix, id>(value: number): annoted<mix, id> =>
	constant(Nbr.F(value));

/** Stands where the first factor stood. */
export const mult = <mix, id>(
	left: annoted<mix, id>,
	right: annoted<mix, id>,
): annoted<mix, id> =>
	Loc.copy_annot(left, { kind: "Binary", op: "MULT", left, right });

// Walking

/** In the order in which they are written. */
export function operands<mix, id>(
	node: either<mix, id>,
): readonly annoted_either<mix, id>[] {
	switch (node.kind) {
		case "Binary":
		case "Compare":
		case "Binary_bool":
			return [node.left, node.right];
		case "Unary":
		case "Unary_bool":
		case "Token_derivative":
		case "Pattern_derivative":
			return [node.operand];
		case "If":
			return [node.condition, node.yes, node.no];
		default:
			return [];
	}
}

/** The expression and everything in it; what holds a part comes before it. */
export function* parts<mix, id>(
	expr: annoted_either<mix, id>,
): Generator<annoted_either<mix, id>> {
	const stack = [expr];
	for (;;) {
		const next = stack.pop();
		if (next === undefined) return;
		yield next;
		stack.push(...operands(next[0]).toReversed());
	}
}

/** Which of its operands an operation looks at first. */
type order = "left_first" | "right_first";

/** Computes something of an expression from what was computed of its operands. */
export const fold = <mix, id, result>(
	expr: annoted_either<mix, id>,
	combine: (
		expr: annoted_either<mix, id>,
		operands: readonly result[],
	) => result,
	order: order = "left_first",
): result =>
	order === "left_first"
		? Tree.bottom_up(expr, ([node]) => operands(node), combine)
		: Tree.bottom_up(
				expr,
				([node]) => operands(node).toReversed(),
				(expr, done) => combine(expr, done.reverse()),
			);

/** A node without its operands: what it does. */
export type head = {
	readonly kind: either<unknown, unknown>["kind"];
	readonly op?: string;
	readonly id?: unknown;
	readonly mix?: unknown;
};

/** The node with this head and these operands, in the order of `operands`. */
export function complete<mix, id>(
	head: head,
	[first, second, third]: readonly annoted_either<mix, id>[],
): either<mix, id> {
	let node: object = head;
	if (third !== undefined)
		node = { ...head, condition: first, yes: second, no: third };
	else if (second !== undefined) node = { ...head, left: first, right: second };
	else if (first !== undefined) node = { ...head, operand: first };
	return node as either<mix, id>;
}

/** The parts of an expression that name something outside it. */
export type reference<mix, id> = Extract<
	t<mix, id>,
	{ readonly kind: "Alg_var" | "Token_value" | "Pattern_count" }
>;

type translation<mix, id, new_mix, new_id> = (
	reference: reference<mix, id>,
	range: Loc.t,
) => t<new_mix, new_id>;

/** The expression with other things in place of what it names. */
export function map<mix, id, new_mix, new_id>(
	expr: annoted<mix, id>,
	translate: translation<mix, id, new_mix, new_id>,
	order?: order,
): annoted<new_mix, new_id>;
export function map<mix, id, new_mix, new_id>(
	expr: annoted_bool<mix, id>,
	translate: translation<mix, id, new_mix, new_id>,
	order?: order,
): annoted_bool<new_mix, new_id>;
export function map<mix, id, new_mix, new_id>(
	expr: annoted_either<mix, id>,
	translate: translation<mix, id, new_mix, new_id>,
	order?: order,
): annoted_either<new_mix, new_id> {
	return fold<mix, id, annoted_either<new_mix, new_id>>(
		expr,
		([node, range], done) => {
			switch (node.kind) {
				case "Alg_var":
				case "Token_value":
				case "Pattern_count":
					return [translate(node, range), range];
				case "Token_derivative":
				case "Pattern_derivative": {
					const by = translate(
						node.kind === "Token_derivative"
							? { kind: "Token_value", id: node.id }
							: { kind: "Pattern_count", mix: node.mix },
						range,
					);
					return [complete({ ...by, kind: node.kind }, done), range];
				}
				default:
					return [complete(node, done), range];
			}
		},
		order,
	);
}

/** Whether they are the same wherever they stand in the text. */
export function equal<mix, id>(
	a: annoted_either<mix, id>,
	b: annoted_either<mix, id>,
	equal_mixture: (a: mix, b: mix) => boolean,
): boolean {
	const pairs = [[a[0], b[0]]];
	for (;;) {
		const pair = pairs.pop();
		if (pair === undefined) return true;
		const [x, y] = pair;
		if (x === y) continue;
		if (!equal_heads(equal_mixture, x, y)) return false;
		const others = operands(y);
		operands(x).forEach(([operand], i) => {
			pairs.push([operand, others[i][0]]);
		});
	}
}

function equal_heads<mix, id>(
	equal_mixture: (a: mix, b: mix) => boolean,
	x: either<mix, id>,
	y: either<mix, id>,
): boolean {
	if (x.kind !== y.kind) return false;
	if ("op" in x) return x.op === (y as typeof x).op;
	if ("id" in x) return x.id === (y as typeof x).id;
	if ("mix" in x) return equal_mixture(x.mix, (y as typeof x).mix);
	if (x.kind !== "Const") return true;
	const { value } = y as typeof x;
	return x.value.kind === value.kind && Nbr.is_equal(x.value, value);
}

// Asking

/**
 * Whether the value depends on the mixture or on a token. Variables are looked
 * into if their definitions are given.
 */
export function has_mix<mix, id>(
	expr: t<mix, id>,
	definition?: (variable: id) => t<mix, id>,
): boolean {
	const seen = new Set<id>();
	const unread = [expr];
	for (const next of unread)
		for (const [node] of parts(Loc.annot_with_dummy(next))) {
			if (node.kind === "Pattern_count" || node.kind === "Token_value")
				return true;
			if (node.kind === "Alg_var" && definition && !seen.has(node.id)) {
				seen.add(node.id);
				unread.push(definition(node.id));
			}
		}
	return false;
}

/** What the expression counts, the last one first. */
export function extract_cc<mix, id>(expr: annoted_either<mix, id>): mix[] {
	const counted: mix[] = [];
	for (const [node] of parts(expr))
		if (node.kind === "Pattern_count") counted.push(node.mix);
	return counted.reverse();
}

export function fold_on_mixture<mix, id, result>(
	expr: annoted_either<mix, id>,
	start: result,
	f: (acc: result, mix: mix) => result,
): result {
	let acc = start;
	for (const [node] of parts(expr))
		if (node.kind === "Pattern_count") acc = f(acc, node.mix);
		else if (node.kind === "Pattern_derivative")
			throw new Failure.Failure("fold_on_mixture: derivative by a pattern");
	return acc;
}

// Printing

/** How what an expression names is written, without the bars around amounts. */
export type printers<mix, id> = {
	readonly pattern_count: (mix: mix) => string;
	readonly token: (id: id) => string;
	readonly variable: (id: id) => string;
};

/** The expression as model text. */
export const print = <mix, id>(
	expr: t<mix, id> | bool<mix, id>,
	printers: printers<mix, id>,
): string =>
	fold<mix, id, Operator.printed>(
		Loc.annot_with_dummy(expr) as annoted_either<mix, id>,
		([node], operands) => print_node(printers, node, operands),
	).text;

function print_node<mix, id>(
	{ pattern_count, token, variable }: printers<mix, id>,
	node: either<mix, id>,
	[first, second, third]: readonly Operator.printed[],
): Operator.printed {
	const amount = (text: string) =>
		Operator.atom(Marks.within(Marks.amount, text));
	// No model text has derivatives; these are for reading only.
	const derivative = (by: Operator.printed) =>
		Operator.atom(`d(${first.text})/d${by.text}`);
	switch (node.kind) {
		case "Binary":
			return Operator.print_bin_alg_op(node.op, first, second);
		case "Unary":
			return Operator.print_un_alg_op(node.op, first);
		case "State":
			return Operator.print_state_alg_op(node.op);
		case "Alg_var":
			return Operator.atom(variable(node.id));
		case "Pattern_count":
			return amount(pattern_count(node.mix));
		case "Token_value":
			return amount(token(node.id));
		case "Const":
			return Nbr.print_operand(node.value);
		case "If":
			return Operator.print_conditional(first, second, third);
		case "Token_derivative":
			return derivative(amount(token(node.id)));
		case "Pattern_derivative":
			return derivative(amount(pattern_count(node.mix)));
		case "True":
			return Operator.atom(Marks.constant.true);
		case "False":
			return Operator.atom(Marks.constant.false);
		case "Binary_bool":
			return Operator.print_bool_op(node.op, first, second);
		case "Unary_bool":
			return Operator.print_un_bool_op(node.op, first);
		case "Compare":
			return Operator.print_compare_op(node.op, first, second);
	}
}
