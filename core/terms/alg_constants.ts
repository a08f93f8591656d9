/** What can be computed of the expressions of a model before it runs. */
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Operator from "../dataStructures/operator.ts";
import * as Tree from "../dataStructures/tree.ts";
import * as Alg_expr from "./alg_expr.ts";

/** What is known before a run. */
export type propagation<mix> = {
	readonly warn: (range: Loc.t, message: string) => void;
	readonly max_time: number | undefined;
	readonly max_events: number | undefined;
	/** Variables that the run may set to other values. */
	readonly updated_vars: readonly number[];
	readonly variables: Alg_expr.variables<mix, number>;
};

/**
 * The expression with everything computed that is known before the run; the
 * expression itself if that is nothing.
 */
export function propagate_constant<mix>(
	expr: Alg_expr.annoted<mix, number>,
	known: propagation<mix>,
): Alg_expr.annoted<mix, number>;
export function propagate_constant<mix>(
	expr: Alg_expr.annoted_bool<mix, number>,
	known: propagation<mix>,
): Alg_expr.annoted_bool<mix, number>;
export function propagate_constant<mix>(
	expr: Alg_expr.annoted_either<mix, number>,
	known: propagation<mix>,
): Alg_expr.annoted_either<mix, number> {
	type node = Alg_expr.annoted_either<mix, number>;
	// Operands come first: `done` holds their results in the order in which they were yielded, and
	// `simplified` builds the result of the node from them.
	return Tree.bottom_up<node, node>(
		expr,
		([node], done) =>
			node.kind === "If" ? open_branches(node, done) : Alg_expr.operands(node),
		(expr, done) => simplified(known, expr, done),
	);
}

/** Only the branch that will be taken, if the condition tells. */
function* open_branches<mix, id>(
	{ condition, yes, no }: Extract<Alg_expr.t<mix, id>, { kind: "If" }>,
	done: readonly Alg_expr.annoted_either<mix, id>[],
): Generator<Alg_expr.annoted_either<mix, id>> {
	yield condition;
	// This runs once the condition has its result, which is then the first in `done`.
	const { kind } = done[0][0];
	// With an open condition `no` comes before `yes`, so `done` is condition, no, yes. Otherwise
	// it has two entries, the second being the branch taken.
	if (kind !== "True") yield no;
	if (kind !== "False") yield yes;
}

function simplified<mix>(
	known: propagation<mix>,
	expr: Alg_expr.annoted_either<mix, number>,
	done: readonly Alg_expr.annoted_either<mix, number>[],
): Alg_expr.annoted_either<mix, number> {
	const [node, range] = expr;
	const [first, second, third] = done.map(Loc.value);
	const number = (value: Nbr.t): Alg_expr.annoted<mix, number> => [
		{ kind: "Const", value },
		range,
	];
	const truth = (holds: boolean): Alg_expr.annoted_bool<mix, number> => [
		{ kind: holds ? "True" : "False" },
		range,
	];
	switch (node.kind) {
		case "Binary":
			if (first.kind === "Const" && second.kind === "Const")
				return number(compute(first.value, second.value, node.op));
			break;
		case "Unary":
			if (first.kind === "Const")
				return number(compute_unary(first.value, node.op));
			break;
		case "Token_derivative":
		case "Pattern_derivative":
			if (first.kind === "Const") return number(Nbr.zero);
			break;
		case "State":
			if (node.op === "TMAX_VAR" || node.op === "EMAX_VAR")
				return number(limit(known, node.op, range));
			break;
		case "Alg_var": {
			// The run may change this variable, so its definition says nothing certain about its
			// value.
			if (known.updated_vars.includes(node.id)) break;
			const [definition] = known.variables[node.id][1];
			// Only a constant or another variable replaces the name; a larger definition stays
			// behind it. With x defined as y, a read of x becomes a read of y, at the range of the
			// read.
			if (definition.kind === "Const" || definition.kind === "Alg_var")
				return [definition, range];
			break;
		}
		case "If":
			// Two results mean that the condition was decided, and the branch stands for the
			// whole. With three, the branches are swapped back into the order of the operands.
			if (third === undefined) return done[1];
			return with_operands(expr, [done[0], done[2], done[1]]);
		case "Compare":
			if (first.kind === "Const" && second.kind === "Const")
				return truth(Nbr.of_compare_op(first.value, second.value, node.op));
			break;
		case "Unary_bool":
			if (first.kind === "True" || first.kind === "False")
				return truth(first.kind === "False");
			break;
		case "Binary_bool": {
			// One decisive side settles the result even if the other is unknown: False for AND,
			// True for OR.
			const decisive = node.op === "AND" ? "False" : "True";
			if (first.kind === decisive || second.kind === decisive)
				return truth(decisive === "True");
			const neutral = node.op === "AND" ? "True" : "False";
			// Both sides must be known here; with a single neutral side the node keeps its two
			// operands.
			if (first.kind === neutral && second.kind === neutral)
				return truth(neutral === "True");
		}
	}
	return with_operands(expr, done);
}

const may_overflow: ReadonlySet<Operator.bin_alg_op> = new Set([
	"SUM",
	"MINUS",
	"MULT",
	"DIV",
]);

/** As in a run, an integer too large for its kind goes on as a real. */
export function compute(x: Nbr.t, y: Nbr.t, op: Operator.bin_alg_op): Nbr.t {
	const apply = Nbr.of_bin_alg_op(op);
	const value = apply(x, y);
	if (value.kind === "F" || !may_overflow.has(op)) return value;
	// The same operation on reals serves as the check. For 32-bit integers, 2147483647 + 1 wraps
	// to -2147483648 while the real is 2147483648, so the real is returned. A difference that is
	// infinite or NaN fails the test as well.
	const real = apply(Nbr.F(Number(x.value)), Nbr.F(Number(y.value)));
	// Wrapping around is off by 2^32 at least, rounding by far less.
	const is_close = Math.abs(Number(value.value) - Number(real.value)) < 2 ** 31;
	return is_close ? value : real;
}

export function compute_unary(x: Nbr.t, op: Operator.un_alg_op): Nbr.t {
	// Taken as 0 - x so that the overflow check of `compute` applies: the negation of -2147483648
	// does not fit 32 bits. Reals are left out, as 0 - 0 would lose the sign of a negative zero.
	if (op === "UMINUS" && x.kind !== "F") return compute(Nbr.zero, x, "MINUS");
	const value = Nbr.of_un_alg_op(op)(x);
	if (op !== "INT" || x.kind !== "F") return value;
	// Where the integer differs from the truncated real, the real goes on instead. NaN also ends
	// there, as it equals nothing, not even itself.
	const whole = Math.trunc(x.value);
	return value.value === whole ? value : Nbr.F(whole);
}

function limit<mix>(
	{ warn, max_time, max_events }: propagation<mix>,
	op: "TMAX_VAR" | "EMAX_VAR",
	range: Loc.t,
): Nbr.t {
	if (op === "TMAX_VAR" && max_time !== undefined) return Nbr.F(max_time);
	// `| 0` wraps to 32 bits, so the test holds only for whole numbers in that range: 5 stays an
	// integer, while 3000000000 would turn into -1294967296 and is passed on as a real.
	if (op === "EMAX_VAR" && max_events !== undefined)
		return (max_events | 0) === max_events
			? Nbr.I(max_events)
			: Nbr.F(max_events);
	warn(
		range,
		`The run has no such limit: ${Marks.state_alg_op[op]} is taken as infinity`,
	);
	return Nbr.F(Number.POSITIVE_INFINITY);
}

/** The expression itself if these are the operands that it has. */
function with_operands<mix, id>(
	expr: Alg_expr.annoted_either<mix, id>,
	changed: readonly Alg_expr.annoted_either<mix, id>[],
): Alg_expr.annoted_either<mix, id> {
	const [node, range] = expr;
	// Compared by identity and by position, so `changed` must follow the order of `operands`.
	// Handing back the same object lets the parent see in turn that nothing changed; a node
	// without operands also comes back as it is.
	if (Alg_expr.operands(node).every((operand, i) => operand === changed[i]))
		return expr;
	return [Alg_expr.complete(node, changed), range];
}
