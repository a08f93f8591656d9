import { expect, test } from "vitest";
import type * as Loc from "../core/dataStructures/loc.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Alg_expr from "../core/terms/alg_expr.ts";
import * as Alg_expr_extra from "../core/terms/alg_expr_extra.ts";
import * as Dezad_uzizovo from "../core/terms/dezad_uzizovo.ts";
import * as Primitives from "../core/terms/primitives.ts";
import { compiled } from "./run.ts";

type expr = Loc.annoted<Primitives.alg_expr>;

const model = async (...texts: readonly string[]) => {
	const plots = texts.map((text) => `%plot: ${text}`).join("\n");
	const { model } = await compiled(
		`%agent: A()\n%agent: B()\n%token: a\n%token: b\n%var: k 3\n${plots}`,
	);
	return model;
};

const exprs = async (...texts: readonly string[]): Promise<readonly expr[]> =>
	(await model(...texts)).observables.slice(-texts.length);

const [count_a, count_b] = (await exprs("|A()|", "|B()|")).map(([expr]) =>
	expr.kind === "Pattern_count" ? expr.mix : { written: [], combinations: [] },
);

/** The value with these amounts of the token a and of the agent A. */
const value = (expr: expr, token: number, count: number): number =>
	Alg_expr.fold<Primitives.pattern_count, number, number>(
		expr,
		([node], [first, second, third]) => {
			switch (node.kind) {
				case "Binary":
					return Number(
						Nbr.of_bin_alg_op(node.op)(Nbr.F(first), Nbr.F(second)).value,
					);
				case "Unary":
					return Number(Nbr.of_un_alg_op(node.op)(Nbr.F(first)).value);
				case "Const":
					return Number(node.value.value);
				case "Token_value":
					return node.id === 0 ? token : 5;
				case "Pattern_count":
					return Primitives.equal_pattern_counts(node.mix, count_a) ? count : 7;
				case "Compare":
					return Number(
						Nbr.of_compare_op(Nbr.F(first), Nbr.F(second), node.op),
					);
				case "If":
					return first ? second : third;
				default:
					throw new Error(`${node.kind} has no value here`);
			}
		},
	);

test.each([
	"4 - |a| * |b| + |A()|",
	"|a| / |A()| - |A()| / (1 + |a|)",
	"(|a| * |A()|) ^ 3 + 0 * |a|",
	"|a| ^ |A()| * 1",
	"[exp] (|a| / |A()|) - [log] (|a| * |A()|)",
	"[sqrt] (|a| + |A()|) / 1",
	"[sin] |a| * [cos] |A()| + [tan] (|a| - |A()|)",
	"-(|a| * --|A()|)",
	"|a| > |A()| ? |a| ^ 2 : |A()| ^ 2 * |a|",
])("%s changes as its derivatives say", async (text) => {
	const [expr] = await exprs(text);
	const [token, count, step] = [1.3, 2.1, 1e-5];
	expect(value(Alg_expr_extra.simplify(expr), token, count)).toBeCloseTo(
		value(expr, token, count),
		10,
	);
	const slope = (along: (change: number) => number) =>
		(along(step) - along(-step)) / (2 * step);
	expect(value(Alg_expr_extra.diff_token(expr, 0), token, count)).toBeCloseTo(
		slope((change) => value(expr, token + change, count)),
		5,
	);
	expect(
		value(Alg_expr_extra.diff_mixture(expr, count_a, undefined), token, count),
	).toBeCloseTo(
		slope((change) => value(expr, token, count + change)),
		5,
	);
});

test("what cannot be differentiated stays a derivative", async () => {
	const texts = ["k * |a| + k", "[T] * |A()|"];
	const [variable, time] = await exprs(...texts);
	const names = await model(...texts);
	const print = ([expr]: expr) => Dezad_uzizovo.alg_expr(names, expr);
	expect(print(Alg_expr_extra.diff_token(variable, 0))).toBe(
		"d(k)/d|a| * |a| + k + d(k)/d|a|",
	);
	expect(() => Alg_expr_extra.diff_mixture(time, count_a, undefined)).toThrow(
		"time",
	);
	expect(print(Alg_expr_extra.diff_mixture(time, count_a, count_b))).toBe(
		"[T]",
	);
});

test.each([
	["2 * k / 4", "k / 2", true],
	["k * 3", "3 * k", true],
	["-k * |a|", "k * (-1 * |a|)", true],
	["2 / 4", "1 / 2", true],
	["|A()| / (2 * k)", "|A()| / k / 2", true],
	["k", "k * 2", false],
	["k", "1", false],
	["|a|", "|b|", false],
	["65536 * (65536 * k)", "0 * k", false],
])("%s and %s: the same rate? %s", async (a, b, same) => {
	const rates = (await exprs(a, b)).map(Alg_expr_extra.get_corrected_rate);
	expect(Alg_expr_extra.necessarily_equal(rates[0], rates[1])).toBe(same);
});

test("a rate is shown with its factor", async () => {
	const [rate] = (await exprs("3 / 2 * |a|")).map(
		Alg_expr_extra.get_corrected_rate,
	);
	expect(Alg_expr_extra.print(rate, () => "rest")).toBe("(3/2).rest");
	expect(Alg_expr_extra.print({ ...rate, rest: undefined }, () => "")).toBe(
		"(3/2)",
	);
	expect(Alg_expr_extra.print(undefined, () => "")).toBe("None");
	expect(Alg_expr_extra.necessarily_equal(undefined, undefined)).toBe(false);
});

test("a value depends on what it is made of, not on its conditions", async () => {
	const sets: Alg_expr_extra.dependency_sets<string> = {
		empty: "",
		add_mixture: ({ combinations: [[pattern]] }, set) => `${set}${pattern};`,
		add_token: (token, set) => `${set}t${token};`,
		union: (a, b) => a + b,
		of_variable: (variable) => `v${variable};`,
	};
	const [expr, time] = await exprs("|a| > 1 ? |b| : k", "[T] + [E]");
	expect(Alg_expr_extra.dep(expr, sets, undefined)).toBe("v0;t1;");
	const nine = { written: [], combinations: [[9]] };
	expect(Alg_expr_extra.dep(time, sets, nine)).toBe("9;");
	expect(() => Alg_expr_extra.dep(time, sets, undefined)).toThrow("time");
});

test("every mention of a pattern in a model is visited", async () => {
	const mentions = Alg_expr_extra.fold_over_mixtures_in_alg_expr(
		await model("|A()| + |B()|", "|A()|"),
		[],
		(acc: number[], pattern) => [...acc, pattern],
	);
	const [[[a]], [[b]]] = [count_a.combinations, count_b.combinations];
	expect(mentions.toSorted((a, b) => a - b)).toEqual([a, a, b]);
});
