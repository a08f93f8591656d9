/*
 * Builds algebraic expressions by hand and checks what can be done with them: printing, passing
 * through JSON, translating names, comparing, finding dependencies and computing constants before
 * a run. Small builders wrap each node with a range of its own, so that a lost or mixed-up range
 * shows. Patterns are plain strings and variables and tokens are numbers, which keeps compiled
 * models out of these tests. The later tests share one list of variable definitions, and propagate
 * records its warnings in a shared array that it empties on each call.
 */
import { expect, test } from "vitest";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Loc from "../core/dataStructures/loc.ts";
import * as NamedDecls from "../core/dataStructures/namedDecls.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import type * as Operator from "../core/dataStructures/operator.ts";
import * as Alg_constants from "../core/terms/alg_constants.ts";
import * as Alg_dependencies from "../core/terms/alg_dependencies.ts";
import * as Alg_expr from "../core/terms/alg_expr.ts";
import * as Alg_expr_codec from "../core/terms/alg_expr_codec.ts";

type number_expr = Alg_expr.annoted<string, number>;
type condition = Alg_expr.annoted_bool<string, number>;

/** The n-th expression of a text: each has its own range. */
const at = (chr: number): Loc.t => ({
	file: "model",
	from: { line: 1, chr },
	to: { line: 1, chr: chr + 1 },
});

/**
 * Counts up for the whole module, so no two nodes made by place have the same range.
 */
let column = 0;
const place = <T>(node: T): Loc.annoted<T> => [node, at(column++)];

const two = place<Alg_expr.t<string, number>>({
	kind: "Const",
	value: Nbr.I(2),
});
const three = Alg_expr.int<string, number>(3);
const time: number_expr = place({ kind: "State", op: "TIME_VAR" });
const variable = (id: number): number_expr => place({ kind: "Alg_var", id });
const count = (mix: string): number_expr =>
	place({ kind: "Pattern_count", mix });
const token = (id: number): number_expr => place({ kind: "Token_value", id });
const binary = (
	op: Operator.bin_alg_op,
	left: number_expr,
	right: number_expr,
): number_expr => place({ kind: "Binary", op, left, right });
const unary = (op: Operator.un_alg_op, operand: number_expr): number_expr =>
	place({ kind: "Unary", op, operand });
const compare = (
	op: Operator.compare_op,
	left: number_expr,
	right: number_expr,
): condition => place({ kind: "Compare", op, left, right });
const both = (left: condition, right: condition): condition =>
	place({ kind: "Binary_bool", op: "AND", left, right });
const not = (operand: condition): condition =>
	place({ kind: "Unary_bool", op: "NOT", operand });
const choice = (
	condition: condition,
	yes: number_expr,
	no: number_expr,
): number_expr => place({ kind: "If", condition, yes, no });
const always: condition = place({ kind: "True" });

/**
 * These give the bare names. The bars around patterns and tokens are added by Alg_expr.print,
 * which turns t1 into |t1|.
 */
const printers: Alg_expr.printers<string, number> = {
	pattern_count: (mix) => mix,
	token: (id) => `t${id}`,
	variable: (id) => `'v${id}'`,
};
const print = ([expr]: Alg_expr.annoted_either<string, number>) =>
	Alg_expr.print(expr, printers);

const files = new Map([["model", 7]]);
/**
 * Writing turns the file name into 7 through the map, and reading takes entry 7 of this list. The
 * seven digits before "model" are there to put it at that index.
 */
const range = Loc.compact(files, [..."0123456", "model"]);
const number_codec = Loc.annoted(
	Alg_expr_codec.codec(JsonUtil.string, JsonUtil.int, range),
	range,
);
const condition_codec = Loc.annoted(
	Alg_expr_codec.bool_codec(JsonUtil.string, JsonUtil.int, range),
	range,
);

/**
 * Combines conditions, a choice, operators, counts, tokens and derivatives, so that printing and
 * the JSON round trip meet many kinds of node in one expression.
 */
const everything = choice(
	both(not(compare("DIFF", time, variable(0))), always),
	binary("MINUS", unary("UMINUS", count("A()")), token(1)),
	binary(
		"POW",
		place({ kind: "Token_derivative", operand: two, id: 1 }),
		place({ kind: "Pattern_derivative", operand: three, mix: "B()" }),
	),
);

test("an expression is printed as it would be typed", () => {
	expect(print(everything)).toBe(
		"[not] [T] != 'v0' && [true] ? -|A()| - |t1| : d(2)/d|t1| ^ d(3)/d|B()|",
	);
});

test("an expression passes through JSON text with its ranges", () => {
	const text = JsonUtil.string_of_write(everything, number_codec);
	// The range holds the number of the file and not its name.
	expect(text).toContain('"file":7');
	expect(JsonUtil.read_of_string(text, number_codec)).toEqual(everything);
	// The kind of a number has to survive as well as its value: a float 2 must not come back as an
	// integer, nor a 64-bit one as a smaller one. Infinity needs care because JSON has no number
	// for it.
	const constants = [Nbr.F(2), Nbr.I64(2n), Nbr.F(Infinity)].map((value) =>
		Alg_expr.const<string, number>(value),
	);
	for (const constant of constants)
		expect(number_codec.of_json(number_codec.to_json(constant))).toEqual(
			constant,
		);
});

// Among these are an operator that lacks its second operand, a variable whose number is not an
// integer, and a choice without its last branch.
test.each([
	[["MINUS", 1]],
	[["VAR", Json.real(1)]],
	[["IF", true, 1]],
	["TIME"],
	[null],
	[[]],
])("%j is no expression", (json) => {
	expect(() => number_codec.of_json(Json.object([["val", json]]))).toThrow(
		Json.Type_error,
	);
});

test("a condition of neither booleans nor numbers is refused", () => {
	// The sum is a valid expression, but its value is a number, so it cannot stand where a
	// condition is expected.
	const one = Json.object([["val", 1]]);
	expect(() =>
		condition_codec.of_json(Json.object([["val", ["SUM", one, one]]])),
	).toThrow("boolean expression");
});

test("a long sum is no danger to the stack", () => {
	let sum = count("A()");
	// Nests 29,999 sums to the left around 30,000 counts. A function that called itself once for
	// each level could run out of stack here, so every operation below is tried on it.
	for (let i = 1; i < 30_000; i++) sum = binary("SUM", sum, count("A()"));
	const copy = JsonUtil.read_of_string(
		JsonUtil.string_of_write(sum, number_codec),
		number_codec,
	);
	expect(Alg_expr.equal(copy, sum, (a, b) => a === b)).toBe(true);
	expect(Alg_expr.extract_cc(sum).length).toBe(30_000);
	// Replaces each count by 2, which lets the whole sum be computed: 30,000 * 2 = 60,000.
	const numbers = Alg_expr.map<string, number, string, number>(
		sum,
		() => two[0],
	);
	expect(propagate(numbers)[0]).toEqual({
		kind: "Const",
		value: Nbr.I(60_000),
	});
	// Each term takes the eight characters of "|A()| + ", except that the last has no " + " after
	// it: 240,000 - 3.
	expect(print(sum).length).toBe(30_000 * "|A()| + ".length - 3);
});

test("names are translated in the order that was asked for", () => {
	const seen: unknown[] = [];
	const expr = binary(
		"SUM",
		variable(1),
		choice(always, variable(2), token(3)),
	);
	// The order matters to a caller whose translation has side effects, such as handing out
	// numbers. It reaches into the branches of a choice too, as 3, 2, 1 shows.
	for (const order of ["left_first", "right_first"] as const)
		Alg_expr.map(
			expr,
			(reference) => {
				seen.push("id" in reference && reference.id);
				return reference;
			},
			order,
		);
	expect(seen).toEqual([1, 2, 3, 3, 2, 1]);
});

test("expressions are equal wherever they stand", () => {
	const equal = (a: number_expr, b: number_expr) =>
		Alg_expr.equal(a, b, (a, b) => a === b);
	// The same node under a dummy range is still equal: ranges take no part in the comparison.
	expect(equal(everything, Loc.annot_with_dummy(everything[0]))).toBe(true);
	expect(equal(variable(1), variable(1))).toBe(true);
	expect(equal(variable(1), token(1))).toBe(false);
	expect(equal(unary("LOG", count("A()")), unary("LOG", count("B()")))).toBe(
		false,
	);
	// An integer 2 and a float 2 are different constants.
	expect(equal(two, Alg_expr.float(2))).toBe(false);
});

// v0 = [T], v1 = v0 + 2, v2 = 2, v3 = v2 * [T], v4 = |t0|, v5 = v4
const definitions = [
	time,
	binary("SUM", variable(0), two),
	two,
	binary("MULT", variable(2), time),
	token(0),
	variable(4),
];
const variables = definitions.map((value, i) => [`v${i}`, value] as const);
const tokens = NamedDecls.create([[["t0", Loc.dummy], undefined]]);

test("it is known which values move with the time", () => {
	const dependencies = Alg_dependencies.setup_alg_vars_rev_dep(
		tokens,
		variables,
	);
	// Dependencies are stored from the used value to its users: v2 is used by v3, and the token by
	// v4. Only direct users are listed, so v5 is missing from the second list.
	expect(dependencies.algs_reverse_dependencies[2]).toEqual([
		{ kind: "ALG", id: 3 },
	]);
	expect(dependencies.tokens_reverse_dependencies[0]).toEqual([
		{ kind: "ALG", id: 4 },
	]);
	const moves = (expr: number_expr) =>
		Alg_dependencies.has_progress_dep(dependencies, true, expr);
	// v0 is the time, v1 reaches it through v0, and v3 uses it directly. v4 and v5 depend on a
	// token, which is not counted as moving with the time.
	expect(definitions.map((_, i) => moves(variable(i)))).toEqual([
		...[true, true, false, true, false, false],
	]);
	const at_a_time = (condition: condition) =>
		Alg_dependencies.has_time_equality(dependencies, condition);
	// The equality is found inside the conjunction, and v1 moves with the time. A comparison with
	// GREATER does not count, nor does an equality between values that stand still, such as v2 and
	// 2.
	expect(at_a_time(both(always, compare("EQUAL", variable(1), two)))).toBe(
		true,
	);
	expect(at_a_time(compare("GREATER", variable(1), two))).toBe(false);
	expect(at_a_time(compare("EQUAL", variable(2), two))).toBe(false);
});

test("an expression depends on the mixture directly or through variables", () => {
	const [[through_variables]] = [variable(5)];
	const definition = (id: number) => definitions[id][0];
	// Without definitions a variable is not followed. With them, v5 leads to v4 and so to a token,
	// which counts as part of the mixture.
	expect(Alg_expr.has_mix(through_variables)).toBe(false);
	expect(Alg_expr.has_mix(through_variables, definition)).toBe(true);
	expect(Alg_expr.has_mix(variable(3)[0], definition)).toBe(false);
});

const warnings: Loc.t[] = [];
/**
 * Fills in a run without limits, in which no variable is updated, unless known says otherwise.
 * Emptying the array first means that warnings holds those of the last call alone, so a test has
 * to look at it before calling again.
 */
function propagate(
	expr: number_expr,
	known: Partial<Alg_constants.propagation<string>> = {},
): number_expr {
	warnings.length = 0;
	return Alg_constants.propagate_constant(expr, {
		warn: (range) => warnings.push(range),
		max_time: undefined,
		max_events: undefined,
		updated_vars: [],
		variables,
		...known,
	});
}

const last: number_expr = place({ kind: "State", op: "TMAX_VAR" });
const most_events: number_expr = place({ kind: "State", op: "EMAX_VAR" });

// Results beyond 32 bits become floats, printed with a final point: 50,000 * 50,000 is above
// 2,147,483,647. The variable v5 is replaced by v4, which it merely names, but v4 stays because it
// reads a token. In the conjunction one false part decides, though the time is unknown.
test.each<[string, number_expr, string]>([
	["a sum", binary("SUM", two, three), "5"],
	[
		"a product beyond 32 bits",
		binary("MULT", Alg_expr.int(50_000), Alg_expr.int(50_000)),
		"2500000000.",
	],
	[
		"the integer part of much",
		unary("INT", Alg_expr.float(3e9)),
		"3000000000.",
	],
	["a variable", binary("SUM", variable(2), two), "4"],
	["a name for a variable", variable(5), "'v4'"],
	["the branch taken", choice(always, variable(2), last), "2"],
	[
		"a negated comparison",
		choice(not(compare("GREATER", two, three)), two, last),
		"2",
	],
	[
		"a condition with one false part",
		choice(
			both(compare("GREATER", time, two), not(always)),
			two,
			unary("INT", three),
		),
		"3",
	],
	[
		"a derivative",
		place({ kind: "Token_derivative", operand: two, id: 0 }),
		"0",
	],
])("%s is computed before the run", (_, expr, text) => {
	expect(print(propagate(expr))).toBe(text);
	// Some cases have the time limit in the branch not taken. With no limit set, computing it
	// would warn, so an empty list shows that this branch was left alone.
	expect(warnings).toEqual([]);
});

test("what is not known before the run stays the same", () => {
	const sum = binary("SUM", two, count("A()"));
	const open = choice(compare("GREATER", time, two), sum, variable(2));
	// An expression in which nothing can be computed comes back as the same object.
	expect(propagate(sum)).toBe(sum);
	// An updated variable may change during the run, so v2 must not be replaced by its initial 2.
	// The next line replaces it, as nothing updates it there.
	expect(propagate(open, { updated_vars: [2] })).toBe(open);
	expect(print(propagate(open))).toBe("[T] > 2 ? 2 + |A()| : 2");
});

test("limits that a run does not have are infinite, with a warning", () => {
	expect(print(propagate(last))).toBe("inf");
	// The warning carries the range of the expression that asked for the limit.
	expect(warnings).toEqual([Loc.range_of(last)]);
	expect(print(propagate(last, { max_time: 10 }))).toBe("10.");
	expect(print(propagate(most_events, { max_events: 1000 }))).toBe("1000");
	// A limit that is given raises no warning. The time limit prints as the float 10. and the
	// event limit as the integer 1000.
	expect(warnings).toEqual([]);
});
