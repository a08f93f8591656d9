/*
 * Checks that a compiled model survives being printed, read again and passed through JSON, and
 * that its parts print as they were written. Most tests compile a short text in two stages, print
 * some part with Dezad_uzizovo, and compare the result with the source text or with a second
 * compilation. The later tests cover computing variables ahead of a run, finding rules by label
 * and joining text with expressions. Models are compared without their source ranges, since
 * printing moves things to other places.
 */
import { expect, test } from "vitest";
import * as Eval from "../core/compiler/eval.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Dezad_uzizovo from "../core/terms/dezad_uzizovo.ts";
import * as Model from "../core/terms/model.ts";
import type * as Primitives from "../core/terms/primitives.ts";
import { compile } from "./compile.ts";
import * as models from "./models.ts";
import { without_ranges } from "./without_ranges.ts";

/**
 * An error thrown by compile, for bad syntax or a mistake in the model, turns into a rejected
 * promise here and fails the awaiting test.
 */
const compiled = async (text: string): Promise<Model.t> =>
	(await Eval.compile({}, compile(text))).model;

/**
 * Puts many forms of effect into one model, along with a variable name that needs quotes, file
 * names built from expressions, and conditions with and without an alarm.
 */
const effects = `%agent: A(x, y{u p})
%token: atp
%var: n 1
%var: 'n of a' 2 * (n - [Tmax])
%plot: |A(x[1]), A(x[1])| * 'n of a' [max] (|atp| > 1 ? 1 : 2)
%mod: [E] > 3 || [not] n = 2 do $PLOTENTRY; $SNAPSHOT; $SNAPSHOT "a" [true]; $STOP;
%mod: alarm 2.5 do $PRINT "a" > ("b-" . [E] . ".txt"); $PRINT ([T]); $UPDATE 'n of a' -1;
%mod: [T] > 1 do $TRACK A(x[1]), A(x[1]), A(x[.]) [true]; $TRACK A(y{p}) [false];
%mod: [T] > 2 do $DIN "f" [true]; $DIN "g" "absolute" [true]; $DIN "h" "probability" [true]; $DIN "f" [false];
%mod: [T] > 3 do $SPECIES_OF A(y{u}) [true] > "s"; $SPECIES_OF A() [false] > "s"; repeat [true]
`;

const texts = {
	binding: models.binding,
	catalyst: models.catalyst,
	tokens: models.tokens,
	counters: models.counters,
	effects,
};

/**
 * Rules are represented by their labels alone; their compiled form is compared in a separate test
 * below.
 */
const content = ({ algs, observables, interventions, ast_rules }: Model.t) =>
	without_ranges({
		algs: algs.decls,
		observables,
		interventions,
		labels: ast_rules.map(({ label }) => label),
	});

test.each(Object.entries(texts))(
	"%s: a printed model reads back",
	async (_, text) => {
		const model = await compiled(text);
		const printed = Dezad_uzizovo.env_duvov(model);
		const copy = await compiled(printed);
		expect(content(copy)).toEqual(content(model));
		// Printing the copy must give the same text again, which also covers what is printed but
		// left out of content.
		expect(Dezad_uzizovo.env_duvov(copy)).toBe(printed);
	},
);

test.each(Object.entries(texts))("%s passes through JSON", async (_, text) => {
	const model = await compiled(text);
	const json = JsonUtil.string_of_write(model, Model.codec);
	const copy = JsonUtil.read_of_string(json, Model.codec);
	expect(JsonUtil.string_of_write(copy, Model.codec)).toBe(json);
	// Equal JSON alone would not reveal a field that the codec never writes, so the models
	// themselves are compared too.
	expect(content(copy)).toEqual(content(model));
	expect(Dezad_uzizovo.env_duvov(copy)).toBe(Dezad_uzizovo.env_duvov(model));
	expect(copy.interventions).toEqual(model.interventions);
});

// Compiled rules

const base = `%agent: K(s)
%agent: S(k, x{u p})
%agent: B(x, z)
%token: atp
%init: 1 K(s[1]), S(k[1])
%init: 1 B(x[1]), S(x[1])
%init: 1 B(z[1]), B(z[1])
`;

// In an edit, the part before the slash is the old value and the part after it the new one, so
// x{u/p} turns u into p.
test.each([
	"K(s[1/.]), S(k[1/.], x{u/p})",
	"K(s[./1]), S(k[./1]) | 2 atp",
	"K(s[1/.]), S(k[1], x{u})-",
	"K(s[./1]), S(k[1], x{p}[.])+",
	"K(s[1]), S(k[1], x{u}), K(s[2]), S(k[2], x{u/p})",
	"B(x[#/1], z[.]), S(x{#/p}[#/1])",
])("%s is printed from its compiled form", async (text) => {
	// The same text serves as a rule and as the target of $APPLY, so both ways of printing it are
	// held to one spelling.
	const model = await compiled(
		`${base}${text} @ 7\n%mod: [true] do $APPLY 3 ${text}`,
	);
	const [rule] = model.rules;
	expect(Dezad_uzizovo.decompiled_rule(model, rule, true)).toBe(`${text} @ 7`);
	const [apply] = model.interventions[0].effect;
	expect(Dezad_uzizovo.modification(model, apply)).toBe(`$APPLY 3 ${text}`);
});

test.each([
	"alarm 1 do $ADD 2 K(s[.]);",
	"|K()| > 3 do $DEL 1 K(s[.]); $STOP; repeat [true]",
	"alarm 2 [T] > 3 do $APPLY 2 S(x{u/p}); $PLOTENTRY;",
])("an intervention has the name that its author knows: %s", async (text) => {
	const model = await compiled(`${base}%mod: ${text}`);
	const [one] = model.interventions;
	expect(Dezad_uzizovo.name_of_perturbation(model, one)).toBe(text);
});

test("the compiled rules of a model are a model that compiles to the same rules", async () => {
	const open = `${base}
B(x[_/.]) @ 1 {2}
S(x{u/p}[_]), B() @ 1
S(x{u}[./1]), B(x[1])+ @ 2
`;
	for (const text of [...Object.values(texts), open]) {
		const model = await compiled(text);
		const copy = await compiled(Dezad_uzizovo.decompiled_env(model));
		const rules = (model: Model.t) =>
			model.rules.map((rule) =>
				Dezad_uzizovo.elementary_rule(model, {
					...rule,
					syntactic_rule: 0,
				}),
			);
		expect(rules(copy)).toEqual(rules(model));
	}
});

test("a listing shows the compiled rules behind a model that still reads", async () => {
	const model = await compiled(`${base}K(s[./1]), S(k[./1]) | 2 atp @ 7`);
	// The pattern ids are taken from the model instead of being written out, so the expected line
	// does not depend on how patterns are numbered.
	const [free_k, free_s] = model.rules[0].connected_components;
	const listing = Dezad_uzizovo.env(model);
	expect(listing).toContain(
		`// 0: 1: 0 is ${free_k}: K(s[.]), 1 is ${free_s}: S(k[.]) | 2 atp`,
	);
	// The added lines start with comment signs, so the listing can be compiled again like any
	// model.
	expect(content(await compiled(listing))).toEqual(content(model));
});

// Variables and names

const known = {
	warn: () => {},
	max_time: 10,
	max_events: undefined,
	updated_vars: [] as number[],
};

test("variables are computed before the run with the values that the user gives", async () => {
	const model = await compiled(`%agent: A()
%var: a 1
%var: b a + 1
%var: c b * [Tmax]
%plot: c + |A()|
%mod: c > 1 do $STOP;
`);
	const definitions = ({ algs }: Model.t) =>
		algs.decls.map(([, [definition]]) =>
			Dezad_uzizovo.alg_expr(model, definition),
		);
	// Variable 0 is given twice, and the later value 2 wins over 5.
	const overrides = [5, 2].map(
		(value) => [0, { kind: "Const", value: Nbr.I(value) }] as const,
	);
	expect(definitions(Model.overwrite_vars(model, overrides))).toEqual([
		...["2", "a + 1", "b * [Tmax]"],
	]);
	// With a = 2, b becomes 2 + 1 = 3 and c becomes 3 * 10 = 30, as max_time stands in for [Tmax].
	// The condition c > 1 then folds to true.
	const computed = Model.propagate_constant(model, known, overrides);
	expect(definitions(computed)).toEqual(["2", "3", "30."]);
	expect(Dezad_uzizovo.env_duvov(computed)).toContain(
		"%plot: 30. + |A()|\n\n%mod: [true] do $STOP;",
	);
	// Variable 0 may now change during the run, so b keeps its reference to a and c its reference
	// to b; only [Tmax] is replaced.
	const updated = { ...known, updated_vars: [0] };
	expect(definitions(Model.propagate_constant(model, updated, []))).toEqual([
		...["1", "a + 1", "b * 10."],
	]);
	expect(Model.check_if_counter_is_filled_eno(model)).toBeUndefined();
	// The base model has no intervention that stops it, unlike the model above with its $STOP.
	const endless = await compiled(base);
	expect(() => Model.check_if_counter_is_filled_eno(endless)).toThrow(
		"no way for the simulation to stop",
	);
});

test("rules are found by their label, and named by it", async () => {
	const model = await compiled(`%agent: A(x{u p})
'flip' A(x{u/p}) @ 1 {2}
A(x{p/u}) @ 1
'flip' A(x{u}) -> A(x{p}) @ 1
`);
	// Rules 0 and 2 share the label, and the later one comes first. An unknown label gives an
	// empty list.
	expect(Model.nums_of_rule(model, "flip")).toEqual([2, 0]);
	expect(Model.nums_of_rule(model, "flop")).toEqual([]);
	// Ids here are one higher than in nums_of_rule: 0 stands for interventions, 1 is the first
	// rule, and 2 is the unlabelled rule, shown by its text.
	expect([0, 1, 2].map((id) => Model.print_ast_rule(model, id))).toEqual([
		...["Interventions", "flip", "A(x{p/u})"],
	]);
	// Column 22, counted from 0, is the 2 inside the braces of the first rule. The second rule has
	// no such rate, so asking for it throws.
	expect(Model.get_ast_rule_rate_pos(model, true, 1).from.chr).toBe(22);
	expect(() => Model.get_ast_rule_rate_pos(model, true, 2)).toThrow("unary");
});

test("a text with expressions in it is put together without blanks", async () => {
	const pieces = async (text: string): Promise<Primitives.print_expr> => {
		const {
			interventions: [{ effect }],
		} = await compiled(`%mod: [true] do $STOP ${text};`);
		return effect[0].kind === "Stop" ? effect[0].file : [];
	};
	// Every expression is given the value 2 whatever it says, so the result shows how the pieces
	// are joined: x, 2 and "y z", whose own blank stays.
	const value = () => Nbr.I(2);
	expect(
		Dezad_uzizovo.print_expr_val(await pieces('("x" . 1 + 1 . "y z")'), value),
	).toBe("x2y z");
});
