import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Loc from "../core/dataStructures/loc.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import type * as Matching_agent from "../core/site_graphs/matching_agent.ts";
import * as Pattern_env from "../core/site_graphs/pattern_env.ts";
import * as Dezad_uzizovo from "../core/terms/dezad_uzizovo.ts";
import type * as Interventions from "../core/terms/interventions.ts";
import * as Model from "../core/terms/model.ts";
import type * as Primitives from "../core/terms/primitives.ts";
import type * as Transformation from "../core/terms/transformation.ts";
import { compiled } from "./compiled.ts";
import * as models from "./models.ts";
import { without_ranges } from "./without_ranges.ts";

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
	catalyst: models.catalyst.replace("s[_]", "s[.]"),
	tokens: models.tokens,
	counters: models.counters,
	effects,
};

const content = ({ algs, observables, interventions, ast_rules }: Model.t) =>
	without_ranges({
		algs: algs.decls,
		observables,
		interventions,
		labels: ast_rules.map(({ label }) => label),
	});

test.each(Object.entries(texts))(
	"%s: a printed model reads back",
	(_, text) => {
		const model = compiled(text);
		const printed = Dezad_uzizovo.env_duvov(false, model);
		const copy = compiled(printed);
		expect(content(copy)).toEqual(content(model));
		expect(Dezad_uzizovo.env_duvov(false, copy)).toBe(printed);
	},
);

test.each(Object.entries(texts))("%s passes through JSON", (_, text) => {
	const model = compiled(text);
	const json = JsonUtil.string_of_write(Model.codec, model);
	const copy = JsonUtil.read_of_string(Model.codec, json);
	expect(JsonUtil.string_of_write(Model.codec, copy)).toBe(json);
	expect(content(copy)).toEqual(content(model));
	expect(Dezad_uzizovo.env_duvov(false, copy)).toBe(
		Dezad_uzizovo.env_duvov(false, model),
	);
	expect(copy.interventions).toEqual(model.interventions);
});

// Compiled rules

const base = `%agent: K(s)
%agent: S(k, x{u p})
%token: atp
`;
const matched = compiled(`${base}
%plot: |K(s[1]), S(k[1], x{u})|
%plot: |K(s[.])|
%plot: |S(k[.])|
`);
const [complex, free_k, free_s] = matched.observables.map(([expr]) =>
	expr.kind === "Pattern_count" ? expr.mix[0][0] : -1,
);
const [K, S, k, s, x] = [0, 1, 0, 0, 1];

/** The agent of this type in one of the patterns of a rule. */
const agent = (
	type: number,
	pattern: number,
	component = 0,
): Matching_agent.t => {
	const { nodes_by_type } = Pattern_env.get(matched.domain, pattern).content;
	const [id] = nodes_by_type[type];
	return { kind: "Existing", agent: { id, type }, component };
};
const new_s: Matching_agent.t = { kind: "Fresh", type: S, id: 0 };

type changes = readonly Transformation.t<Matching_agent.t>[];
const free = (agent: Matching_agent.t, site: number): changes[number] => ({
	kind: "Freed",
	site: { agent, site },
});
const bind = (
	a: Matching_agent.t,
	a_site: number,
	b: Matching_agent.t,
	b_site: number,
): changes[number] => ({
	kind: "Linked",
	site: { agent: a, site: a_site },
	partner: { agent: b, site: b_site },
});
const to_p = (agent: Matching_agent.t): changes[number] => ({
	kind: "PositiveInternalized",
	site: { agent, site: x },
	state: 1,
});

const number = (value: number): Loc.annoted<Primitives.alg_expr> =>
	Loc.annot_with_dummy({ kind: "Const", value: Nbr.I(value) });

const rule = (
	connected_components: readonly number[],
	inserted: changes,
	removed: changes = [],
): Primitives.elementary_rule => ({
	rate: number(7),
	unary_rate: undefined,
	connected_components,
	removed,
	inserted,
	delta_tokens: [],
	syntactic_rule: 0,
	instantiations: {
		tests: [],
		actions: [],
		side_effects_src: [],
		side_effects_dst: [],
		connectivity_tests: [],
	},
});

const [bound_k, bound_s] = [agent(K, complex), agent(S, complex)];
const rules: readonly [string, Primitives.elementary_rule][] = [
	[
		"K(s[1/.]), S(k[1/.], x{u/p})",
		rule([complex], [free(bound_k, s), free(bound_s, k), to_p(bound_s)]),
	],
	[
		"K(s[./1]), S(k[./1]) | 2 atp",
		{
			...rule(
				[free_k, free_s],
				[bind(agent(K, free_k), s, agent(S, free_s, 1), k)],
			),
			delta_tokens: [[number(2), 0]],
		},
	],
	[
		"K(s[1/.]), S(k[1], x{u})-",
		rule([complex], [free(bound_k, s)], [{ kind: "Agent", agent: bound_s }]),
	],
	[
		"K(s[./1]), S(k[1], x{p}[.])+",
		rule(
			[free_k],
			[
				{ kind: "Agent", agent: new_s },
				bind(agent(K, free_k), s, new_s, k),
				to_p(new_s),
			],
		),
	],
	[
		"K(s[1]), S(k[1], x{u}), K(s[2]), S(k[2], x{u/p})",
		rule([complex, complex], [to_p(agent(S, complex, 1))]),
	],
];

test.each(rules)("%s is printed from its compiled form", (text, rule) => {
	const printed = Dezad_uzizovo.decompiled_rule(false, true, matched, rule);
	expect(printed).toBe(`${text} @ 7`);
	const model = compiled(base + printed);
	expect(Dezad_uzizovo.env_duvov(false, model)).toContain(printed);
	const apply: Interventions.modification = {
		kind: "Iter_rule",
		times: number(3),
		rule,
	};
	expect(Dezad_uzizovo.modification(false, matched, apply)).toBe(
		`$APPLY 3 ${text}`,
	);
});

test("a listing shows the compiled rules behind a model that still reads", () => {
	const [, [, binding]] = rules;
	const model = { ...matched, rules: [binding] };
	const listing = Dezad_uzizovo.env(false, model);
	expect(listing).toContain(
		`// 0: 0: 0 is ${free_k}: K(s[.]), 1 is ${free_s}: S(k[.]) | 2 atp`,
	);
	expect(content(compiled(listing))).toEqual(content(matched));
	expect(
		compiled(Dezad_uzizovo.decompiled_env(false, model)).ast_rules.length,
	).toBe(1);
});

// Variables and names

const known = {
	warn: () => {},
	max_time: 10,
	max_events: undefined,
	updated_vars: [] as number[],
};

test("variables are computed before the run with the values that the user gives", () => {
	const model = compiled(`%agent: A()
%var: a 1
%var: b a + 1
%var: c b * [Tmax]
%plot: c + |A()|
%mod: c > 1 do $STOP;
`);
	const definitions = ({ algs }: Model.t) =>
		algs.decls.map(([, [definition]]) =>
			Dezad_uzizovo.alg_expr(false, model, definition),
		);
	const overrides = [5, 2].map(
		(value) => [0, Loc.value(number(value))] as const,
	);
	expect(definitions(Model.overwrite_vars(overrides, model))).toEqual([
		...["2", "a + 1", "b * [Tmax]"],
	]);
	const computed = Model.propagate_constant(known, overrides, model);
	expect(definitions(computed)).toEqual(["2", "3", "30."]);
	expect(Dezad_uzizovo.env_duvov(false, computed)).toContain(
		"%plot: 30. + |A()|\n\n%mod: [true] do $STOP;",
	);
	const updated = { ...known, updated_vars: [0] };
	expect(definitions(Model.propagate_constant(updated, [], model))).toEqual([
		...["1", "a + 1", "b * 10."],
	]);
	expect(Model.check_if_counter_is_filled_eno(model)).toBeUndefined();
	expect(() => Model.check_if_counter_is_filled_eno(matched)).toThrow(
		"no way for the simulation to stop",
	);
});

test("rules are found by their label, and named by it", () => {
	const model = compiled(`%agent: A(x{u p})
'flip' A(x{u/p}) @ 1 {2}
A(x{p/u}) @ 1
'flip' A(x{u}) -> A(x{p}) @ 1
`);
	const from = (syntactic_rule: number) => ({
		...rule([], []),
		syntactic_rule,
	});
	const with_rules = { ...model, rules: [1, 2, 3, 1].map(from) };
	expect(Model.nums_of_rule("flip", with_rules)).toEqual([3, 2, 0]);
	expect(Model.nums_of_rule("flop", with_rules)).toEqual([]);
	expect([0, 1, 2].map((id) => Model.print_ast_rule(model, id))).toEqual([
		...["Interventions", "flip", "A(x{p/u})"],
	]);
	expect(Model.get_ast_rule_rate_pos(true, model, 1).from.chr).toBe(22);
	expect(() => Model.get_ast_rule_rate_pos(true, model, 2)).toThrow("unary");
});

test("a text with expressions in it is put together without blanks", () => {
	const pieces = (text: string): Primitives.print_expr => {
		const [{ effect }] = compiled(
			`%mod: [true] do $STOP ${text};`,
		).interventions;
		return effect[0].kind === "Stop" ? effect[0].file : [];
	};
	const value = () => Nbr.I(2);
	expect(
		Dezad_uzizovo.print_expr_val(value, pieces('("x" . 1 + 1 . "y z")')),
	).toBe("x2y z");
});
