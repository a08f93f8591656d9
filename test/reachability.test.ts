/** What the analyser says can never happen, and that it is right. */
import { expect, test } from "vitest";
import * as Public_data from "../core/api/public_data.ts";
import * as Export from "../core/Zoze_rep/export/export.ts";
import * as Settings from "../core/Zoze_rep/reachability_analysis/settings.ts";
import * as All_states from "./all_states.ts";
import { analysed, analyser } from "./analyser.ts";
import { small_models } from "./small_models.ts";

const names = (labelled: readonly { readonly label: string }[]) =>
	labelled.map(({ label }) => label).join(" ");

test("rules that never apply are found, and those that do are spared", () => {
	const cases: readonly (readonly [model: string, dead: string])[] = [
		// Only a partner that is taken away frees the site.
		[
			`%agent: A(x)
			%agent: B(y, s{u p})
			'cut' A()- @ 1
			'next' B(y[.], s{p/u}) @ 1
			%init: 1 A(x[1]), B(y[1], s{p})`,
			"",
		],
		// Each agent is there, but never beside the other.
		[
			`%agent: K(s, a{r g})
			%agent: S(k, x{r g})
			'rr' K(s[./1], a{r}), S(k[./1], x{r}) @ 1
			'gg' K(s[./1], a{g}), S(k[./1], x{g}) @ 1
			'mix' K(s[1], a{r}), S(k[1], x{g}) @ 1
			%init: 1 K(a{r}), K(a{g}), S(x{r}), S(x{g})`,
			"mix",
		],
		// Two bonds that are always made to one partner don't lead to two.
		[
			`%agent: A(x, y)
			%agent: B(x, y)
			'first' A(x[./1], y[.]), B(x[./1], y[.]) @ 1
			'second' A(x[1], y[./2]), B(x[1], y[./2]) @ 1
			'cross' A(x[1], y[2]), B(x[1]), B(y[2]) @ 1
			%init: 1 A(), B()`,
			"cross",
		],
		[
			`%agent: A(x, y)
			%agent: B(x, y)
			'first' A(x[./1], y[.]), B(x[./1], y[.]) @ 1
			'any' A(y[./2]), B(y[./2]) @ 1
			'cross' A(x[1], y[2]), B(x[1]), B(y[2]) @ 1
			%init: 1 A(), B()`,
			"",
		],
		// The old bond of A isn't shown; its new partner is another one than the old.
		[
			`%agent: A(x, y)
			%agent: B(x, y)
			'new' A(x[.]), B(x[.], y[.]) -> A(x[1]), B(x[1], y[.]) @ 1
			'two' A(x[1], y[2]), B(x[1]), B(y[2]) @ 1
			%init: 1 A(y[1]), B(y[1])
			%init: 1 B()`,
			"",
		],
		// A new bond may lead to a partner that A has already, though another one is shown.
		[
			`%agent: A(x, y, z)
			%agent: B(x, y, z)
			'new' A(x[1], z[./2]), B(x[1]), B(z[./2]) @ 1
			'one' A(y[1], z[2]), B(y[1], z[2]) @ 1
			'other' A(x[1], z[2]), B(x[1], z[2]) @ 1
			%init: 1 A(x[1], y[2]), B(x[1]), B(y[2])`,
			"other",
		],
		// What changes in a bound agent is seen from its partner, too.
		[
			`%agent: A(x, s{u p})
			%agent: B(x, t{u p})
			'bind' A(x[./1], s{u}), B(x[./1], t{u}) @ 1
			'change' A(x[_], s{u/p}) @ 1
			'see' A(x[1], s{p}), B(x[1], t{u}) @ 1
			%init: 1 A(), B()`,
			"",
		],
		// Whatever the state was, the mark is counted.
		[
			`%agent: A(s{u p}, c{=0/+=3})
			'mark' A(s{#/p}, c{+=1}) @ 1
			'two' A(s{p}, c{=2}) @ 1
			%init: 1 A()`,
			"",
		],
		// Together, the counters are always 3. What is named stands for each value.
		[
			`%agent: A(c{=0/+=5:3}, d{=0/+=5})
			A(c{+=-1}, d{+=1}) @ 1
			A(c{=v/+=1}, d{+=-1}) @ 1
			'two' A(c{=1}, d{=1}) @ 1
			'late' A(c{=v/+=1}, d{=3}), A(d{=4}) @ 'v'
			%init: 1 A()`,
			"late two",
		],
		// A way back is a rule of its own, and interventions are rules, too.
		[
			`%agent: A(x{u p q})
			'there' A(x{u}) <-> A(x{p}) @ 1, 1
			'never' A(x{q}) <-> A(x{p}) @ 1, 1
			A(x{q/q}) @ 1
			%init: 1 A(x{p})
			%mod: alarm 3 do $ADD 1 A(x{q});`,
			"",
		],
		[
			`%agent: A(x{u p q})
			'once' A(x{u}) -> A(x{p}) @ 1
			'never' A(x{q}) <-> A(x{u}) @ 1, 1
			%init: 1 A(x{p})`,
			"never_rev never once",
		],
	];
	for (const [model, dead] of cases)
		expect(names(analyser(model).get_dead_rules())).toBe(dead);
});

test("sites that change in pairs are no trouble, however many a rule names", () => {
	const pairs = Array.from({ length: 30 }, (_, i) => [`a${i}`, `b${i}`]);
	const all = (text: string) =>
		pairs
			.flat()
			.map((site) => site + text)
			.join(", ");
	const rules = pairs.map(([a, b]) => `P(${a}{u/p}, ${b}{u/p}) @ 1`);
	const model = `%agent: P(${all("{u p}")})
		${rules.join("\n")}
		'all back' P(${all("{p/u}")}) @ 1
		'one of two' P(a7{u}, b7{p}) @ 1
		%init: 1 P()`;
	expect(names(analyser(model).get_dead_rules())).toBe("one of two");
});

const print = ({ hyp, refinement }: Public_data.lemma): string =>
	`${Public_data.print_site_graph(hyp)} => ${refinement.map(Public_data.print_site_graph).join(" v ")}`;

test("constraints say in few words how sites depend on each other", () => {
	const cases: readonly (readonly [
		model: string,
		group: string,
		lines: readonly string[],
	])[] = [
		[
			`%agent: A(x)
			%agent: B(y, s{u p}, t{u p})
			'cut' A()- @ 1
			'next' B(y[.], s{p/u}) @ 1
			'free' B(t{u}) <-> B(t{p}) @ 1, 1
			%init: 1 A(x[1]), B(y[1], s{p})`,
			"Relations between sites",
			["B() => B(s{u}, y[.]) v B(s{p}, y[.]) v B(s{p}, y[x.A])"],
		],
		// A long relation is told by the values of the site that matters most.
		[
			`%agent: P(a{u p}, b{u p}, c{u p}, d{u p}, e{u p}, z{off on})
			P(a{u/p}, z{on}) @ 1
			P(b{u/p}, z{on}) @ 1
			P(c{u/p}, z{on}) @ 1
			P(d{u/p}, z{on}) @ 1
			P(e{u/p}, d{p}, z{on}) @ 1
			P(z{off/on}, a{u}, b{u}, c{u}, d{u}, e{u}) @ 1
			%init: 1 P()`,
			"Relations between sites",
			[
				"P(z{off}) => P(a{u}, b{u}, c{u}, d{u}, e{u}, z{off})",
				"P(z{on}) => P(d{u}, e{u}, z{on}) v P(d{p}, e{u}, z{on}) v P(d{p}, e{p}, z{on})",
			],
		],
		[
			`%agent: K(s, a{r g})
			%agent: S(k, x{r g})
			'rr' K(s[./1], a{r}), S(k[./1], x{r}) @ 1
			'gg' K(s[./1], a{g}), S(k[./1], x{g}) @ 1
			'mix' K(s[1], a{r}), S(k[1], x{g}) @ 1
			%init: 1 K(a{r}), K(a{g}), S(x{r}), S(x{g})`,
			"Relations across bonds",
			[
				"K(s[1]), S(k[1]) => K(a{r}, s[1]), S(k[1], x{r}) v K(a{g}, s[1]), S(k[1], x{g})",
			],
		],
		[
			`%agent: A(x, y)
			%agent: B(x, y)
			A(x[./1], y[./2]), B(x[./1], y[./2]) @ 1
			%init: 1 A(), B()`,
			"Parallel bonds",
			[
				"A(x[x.B], y[y.B]) => A(x[1], y[2]), B(x[1], y[2])",
				"B(x[x.A], y[y.A]) => B(x[1], y[2]), A(x[1], y[2])",
			],
		],
		// The counter counts the marks, and then the bonds.
		[
			`%agent: A(x{u p}, y{u p}, c{=0/+=9})
			A(x{u/p}, c{+=1}) @ 1
			A(y{u/p}, c{+=1}) @ 1
			A(x{p/u}, c{+=-1}) @ 1
			%init: 1 A()`,
			"Counters",
			["A(c) => A(c{0..2})"],
		],
		[
			`%agent: A(s, t, c{=0/+=9}, free{=-3:0/+oo})
			%agent: B(x)
			A(s[./1], c{+=1}), B(x[./1]) @ 1
			A(t[./1], c{+=1}), B(x[./1]) @ 1
			A(free{+=2}) @ 1
			%init: 1 A(), B()`,
			"Counters",
			["A(c) => A(c{0..2})", "A(free) => A(free{0..+oo})"],
		],
		[
			`%agent: B(y{u p}, s{u p}[r.C])
			%agent: C(r[s.B])
			%agent: D(t)
			B(y{u/p}) @ 1
			%init: 1 B(), C(r[.])`,
			"Sites that never have some of their states",
			["B(s) => B(s{u})", "C(r) => C(r[.])"],
		],
	];
	for (const [model, group, lines] of cases) {
		const { refinements_list } =
			analyser(model)
				.get_constraints_list()
				.find(({ domain_name }) => domain_name === group) ?? {};
		expect(refinements_list?.map(print)).toEqual(lines);
	}
});

test("what happens in some state is never said to be impossible", () => {
	let tried = 0;
	for (const { text, ast, results } of small_models(150)) {
		tried++;
		const types = new Set<string>();
		const lemmas = results
			.get_constraints_list()
			.flatMap(({ refinements_list }) => refinements_list);
		const broken = new Set<Public_data.lemma>();
		const { applied } = All_states.explore(ast, (state) => {
			for (const { type } of state) types.add(type);
			for (const lemma of lemmas)
				if (!All_states.holds(lemma, state)) broken.add(lemma);
		});
		const dead = results.get_dead_rules().map(({ rule_id }) => rule_id);
		const missing = results.get_dead_agents().map(({ ast }) => ast);
		expect([
			text,
			dead.filter((rule) => applied.has(rule)),
			missing.filter((type) => types.has(type)),
			[...broken].map(print),
		]).toEqual([text, [], [], []]);
	}
	expect(tried).toBeGreaterThan(100);
});

const { whole } = Settings;

const settings: readonly Settings.t[] = [
	whole,
	{ ...whole, views: false },
	{ ...whole, double_bonds: false },
	{ ...whole, sites_across_bonds: false },
	{ ...whole, contact_map: "static" },
	{ ...whole, counters: "non-rel" },
	{ ...whole, counters: "oct" },
];

test("an analysis that looks at less claims less, and is right as well", () => {
	const found = settings.map(() => 0);
	for (const { text, ast } of small_models(100)) {
		const analyses = settings.map((settings) => {
			const { results } = Export.create(() => ast, settings);
			return {
				dead: results.get_dead_rules().map(({ rule_id }) => rule_id),
				lemmas: results
					.get_constraints_list()
					.flatMap(({ refinements_list }) => refinements_list),
			};
		});
		const broken = new Set<Public_data.lemma>();
		const { applied } = All_states.explore(ast, (state) => {
			for (const { lemmas } of analyses)
				for (const lemma of lemmas)
					if (!All_states.holds(lemma, state)) broken.add(lemma);
		});
		const wrong = analyses.map(({ dead }) =>
			dead.filter(
				(rule) => applied.has(rule) || !analyses[0].dead.includes(rule),
			),
		);
		analyses.forEach(({ dead }, i) => {
			found[i] += dead.length;
		});
		expect([text, wrong, [...broken].map(print)]).toEqual([
			text,
			settings.map(() => []),
			[],
		]);
	}
	expect(Math.min(...found)).toBeGreaterThan(100);
});

test("each setting has a rule that only it finds dead", () => {
	const across = `%agent: K(s, a{r g})
		%agent: S(k, x{r g})
		'rr' K(s[./1], a{r}), S(k[./1], x{r}) @ 1
		'gg' K(s[./1], a{g}), S(k[./1], x{g}) @ 1
		'mix' K(s[1], a{r}), S(k[1], x{g}) @ 1
		%init: 1 K(a{r}), K(a{g}), S(x{r}), S(x{g})`;
	const parallel = `%agent: A(x, y)
		%agent: B(x, y)
		'both' A(x[./1], y[./2]), B(x[./1], y[./2]) @ 1
		'cross' A(x[1], y[2]), B(x[1]), B(y[2]) @ 1
		%init: 1 A(), B()`;
	const views = `%agent: A(x{u p}, y{u p})
		'x' A(x{u/p}, y{u}) @ 1
		'y' A(x{u}, y{u/p}) @ 1
		'xy' A(x{p}, y{p}) @ 1
		%init: 1 A()`;
	const itself = `%agent: A(x, y)
		'other' A(x[./1]), A(y[./1]) @ 1
		'own' A(x[1], y[1]) @ 1
		%init: 1 A()`;
	const counters = `%agent: A(c{=0/+=5:3}, d{=0/+=5})
		A(c{+=-1}, d{+=1}) @ 1
		A(c{+=1}, d{+=-1}) @ 1
		'two' A(c{=1}, d{=1}) @ 1
		%init: 1 A()`;
	const marks = `%agent: A(x{u p}, y{u p}, c{=0/+=5})
		A(x{u/p}, c{+=1}) @ 1
		A(y{u/p}, c{+=1}) @ 1
		'three' A(c{=3}) @ 1
		%init: 1 A()`;
	const cases: readonly (readonly [
		model: string,
		settings: Settings.t,
		dead: string,
	])[] = [
		[across, whole, "mix"],
		[across, { ...whole, sites_across_bonds: false }, ""],
		[parallel, whole, "cross"],
		[parallel, { ...whole, double_bonds: false }, ""],
		[views, whole, "xy"],
		[views, { ...whole, views: false }, ""],
		[itself, whole, "own"],
		[itself, { ...whole, contact_map: "static" }, ""],
		[counters, whole, "two"],
		[counters, { ...whole, counters: "oct" }, "two"],
		[counters, { ...whole, counters: "non-rel" }, ""],
		// An octagon knows two numbers at a time.
		[marks, whole, "three"],
		[marks, { ...whole, counters: "oct" }, ""],
	];
	for (const [model, settings, expected] of cases) {
		const { results } = analysed(model, settings);
		const dead = names(results.get_dead_rules());
		expect([model, settings, dead]).toEqual([model, settings, expected]);
	}
});

test("steps that nothing leads back from", () => {
	const transitions = (model: string) =>
		analyser(model)
			.get_non_weakly_reversible_transitions()
			.map(([{ label }, steps]) => [
				label,
				...steps.map((step) => step.join()),
			]);
	expect(
		transitions(`
%agent: A(x)
%agent: B(y, s{u p})
'cut' A()- @ 1
'next' B(y[.], s{p/u}) @ 1
%init: 1 A(x[1]), B(y[1], s{p})`),
	).toEqual([
		["next", "B(s{p}),B(s{u})"],
		["cut", "B(y[x.A]),B(y[.])"],
	]);
	// Round in a ring everything returns.
	expect(
		transitions(`
%agent: R(a{u p}, b{u p}, c{u p})
'1' R(a{u/p}, b{u}) @ 1
'2' R(b{u/p}, a{p}) @ 1
'3' R(a{p/u}, b{p}) @ 1
'4' R(b{p/u}, a{u}) @ 1
'out' R(c{u/p}) @ 1
%init: 1 R()`),
	).toEqual([["out", "R(c{u}),R(c{p})"]]);
	// a does return to u, but b has changed by then.
	expect(
		transitions(`
%agent: R(a{u p}, b{u p})
'there' R(a{u/p}, b{u}) @ 1
'b' R(a{p}, b{u/p}) @ 1
'back' R(a{p/u}, b{p}) @ 1
%init: 1 R()`),
	).toEqual([
		["back", "R(a{p}, b{p}),R(a{u}, b{p})"],
		["b", "R(b{u}),R(b{p})"],
		["there", "R(a{u}, b{u}),R(a{p}, b{u})"],
	]);
});

test("no agent ever returns from a step that is said to have no return", () => {
	let told = 0;
	for (const { text, ast, results } of small_models(100)) {
		const steps = results.get_non_weakly_reversible_transitions();
		const { returning, happened } = All_states.returns(ast, steps);
		told += happened;
		expect([text, returning]).toEqual([text, []]);
	}
	expect(told).toBeGreaterThan(20);
});
