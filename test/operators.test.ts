/*
 * Covers three small data structures: the printing of operators, their names in JSON, and sets of
 * dependencies. The printers take operands that are printed already, so expressions here are built
 * from the inside out, and each step has to decide on parentheses from its operands alone. The
 * sets are checked for their order, for their lack of duplicates, and for giving back the same
 * object when nothing changes.
 */
import { expect, test } from "vitest";
import * as DepSet from "../core/dataStructures/depSet.ts";
import * as Json from "../core/dataStructures/json.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Operator from "../core/dataStructures/operator.ts";

const [a, b, c] = ["a", "b", "c"].map(Operator.atom);
const infix = Operator.print_bin_alg_op;
const prefix = Operator.print_un_alg_op;
const both = Operator.print_bool_op;
const not = (x: Operator.printed) => Operator.print_un_bool_op("NOT", x);
const less = Operator.print_compare_op("SMALLER", a, b);
const number = (x: number) => Nbr.print_operand(Nbr.I(x));

// Minus groups to the left and power to the right, so only the other grouping gets parentheses. A
// leading minus binds less tightly than `^`, but `[log]` binds tighter. Numbers that don't print
// as a single token are wrapped too: -2 under a power, and NaN, which is written 0 / 0.
test.each([
	["a - b - c", infix("MINUS", infix("MINUS", a, b), c)],
	["a - (b - c)", infix("MINUS", a, infix("MINUS", b, c))],
	["a + b * c", infix("SUM", a, infix("MULT", b, c))],
	["(a + b) [min] c", infix("MIN", infix("SUM", a, b), c)],
	["a ^ b ^ c", infix("POW", a, infix("POW", b, c))],
	["(a ^ b) ^ c", infix("POW", infix("POW", a, b), c)],
	["-a ^ b", prefix("UMINUS", infix("POW", a, b))],
	["(-a) ^ b", infix("POW", prefix("UMINUS", a), b)],
	["a * -b", infix("MULT", a, prefix("UMINUS", b))],
	["[log] a ^ b", infix("POW", prefix("LOG", a), b)],
	["[log] (a ^ b)", prefix("LOG", infix("POW", a, b))],
	["(-2) ^ 2", infix("POW", number(-2), number(2))],
	["-2 ^ 2", prefix("UMINUS", infix("POW", number(2), number(2)))],
	["-(2)", prefix("UMINUS", number(2))],
	["a / (0 / 0)", infix("DIV", a, Nbr.print_operand(Nbr.F(Number.NaN)))],
	["[not] a < b && a < b", both("AND", not(less), less)],
	["[not] (a < b || a < b)", not(both("OR", less, less))],
	["a < b ? a : b", Operator.print_conditional(less, a, b)],
	[
		"(a < b ? a : b) + c",
		infix("SUM", Operator.print_conditional(less, a, b), c),
	],
])("%s has the parentheses that it needs", (text, printed) => {
	expect(printed.text).toBe(text);
});

// The sum is nested 100,000 deep to the left. A printer that walked down the tree could exhaust
// the stack.
test("a long sum is printed without recursion", () => {
	let sum = a;
	for (let i = 0; i < 100_000; i++) sum = infix("SUM", sum, b);
	// One character for a and four for each " + b", which makes 400,001.
	expect(sum.text.length).toBe(1 + 100_000 * " + b".length);
	expect(sum.text.endsWith("b + b")).toBe(true);
});

test("the two minus signs share their name in JSON", () => {
	expect(Operator.un_alg_op_codec.to_json("UMINUS")).toBe("MINUS");
	expect(Operator.un_alg_op_codec.of_json("MINUS")).toBe("UMINUS");
	expect(Operator.bin_alg_op_codec.of_json("MINUS")).toBe("MINUS");
	// "toString" is a name that every plain object inherits; a careless lookup in a table would
	// find it.
	for (const json of ["UMINUS", "AND", "toString", 1])
		expect(() => Operator.un_alg_op_codec.of_json(json)).toThrow(
			Json.Type_error,
		);
});

test("a dependency set keeps one of each, and itself where nothing is new", () => {
	const json = [
		["MODIF", 0],
		["RULE", 10],
		["RULE", 9],
		["ALG", 20],
		["RULE", 10],
	];
	const set = DepSet.codec.of_json(json);
	// The kinds have a fixed order, ALG before RULE before MODIF, and ids compare as numbers: 9
	// comes before 10, which sorting as text would reverse.
	expect(DepSet.codec.to_json(set)).toEqual([
		["ALG", 20],
		["RULE", 9],
		["RULE", 10],
		["MODIF", 0],
	]);
	let grown = DepSet.empty;
	for (const element of set.toReversed()) grown = DepSet.add(grown, element);
	expect(grown).toEqual(set);
	// `toBe` asks for the same object, not an equal one, here and for the unions with a subset on
	// either side.
	expect(DepSet.add(set, { kind: "RULE", id: 9 })).toBe(set);
	expect(DepSet.mem(set, { kind: "ALG", id: 9 })).toBe(false);
	expect(DepSet.union(set, set.slice(1, 3))).toBe(set);
	expect(DepSet.union(set.slice(1, 3), set)).toBe(set);
	// Both parts contain rule 10, which must come out once.
	expect(DepSet.union(set.slice(0, 3), set.slice(2))).toEqual(set);
	expect(DepSet.codec.of_json(null)).toEqual([]);
});

// Each row is spread into arguments, so the last one passes the bare string "RULE", not a list.
// The others have a part too many, a real number as id, and an unknown kind.
test.each([
	[["RULE", 1, 2]],
	[["RULE", Json.real(1)]],
	[["TOKEN", 1]],
	["RULE"],
])("%j is no dependency", (json) => {
	expect(() => DepSet.codec.of_json([json])).toThrow("Incorrect rev_dep");
});
