/*
 * Compiles small models and checks what becomes of them: the rules that open bonds expand to, the
 * events of those rules, who reads which quantity, rates, initial quantities, interventions, plots
 * and refusals. Most tests go through one helper, which puts shared declarations before the text
 * of the test and returns the model with its warnings and its rules printed as text. What is
 * expected depends on those declarations, because the bonds they contain decide which partners an
 * open bond can have.
 */
import { expect, test } from "vitest";
import * as Eval from "../core/compiler/eval.ts";
import type * as DepSet from "../core/dataStructures/depSet.ts";
import * as ExceptionDefn from "../core/dataStructures/exceptionDefn.ts";
import * as Operator from "../core/dataStructures/operator.ts";
import * as Agent from "../core/site_graphs/agent.ts";
import * as Instantiation from "../core/site_graphs/instantiation.ts";
import type * as Matching_agent from "../core/site_graphs/matching_agent.ts";
import type * as Signature from "../core/site_graphs/signature.ts";
import * as Dezad_uzizovo from "../core/terms/dezad_uzizovo.ts";
import * as Transformation from "../core/terms/transformation.ts";
import { compile } from "./compile.ts";
import { run, steps } from "./run.ts";

/**
 * Here x of A can be bound to B or to C, and z of B to another B, while nothing is bound to y. A
 * further bond in an %init would add readings to many of the expected lists, and a further line
 * would shift the numbers of agents, rules or lines that tests rely on.
 */
const agents = `%agent: A(x, y{u p})
%agent: B(x, z)
%agent: C(x)
%token: t
%init: 1 A(x[1]), B(x[1])
%init: 1 A(x[1]), C(x[1])
%init: 1 B(z[1]), B(z[1])
`;

async function compiled(text: string, settings: Partial<Eval.settings> = {}) {
	const warnings: string[] = [];
	const outputs: Eval.settings["outputs"] = (output) => {
		if (output.kind === "Warning") warnings.push(output.message);
	};
	// The settings are spread last, so a test that brings its own outputs replaces the collecting
	// one, and its list of warnings stays empty.
	const result = await Eval.compile(
		{ outputs, ...settings },
		compile(agents + text),
	);
	const { model } = result;
	return {
		...result,
		warnings,
		rules: model.rules.map((rule) =>
			Dezad_uzizovo.decompiled_rule(model, rule, true),
		),
	};
}

test("a rule with open bonds becomes one rule for each partner that there can be", async () => {
	// The first text of a case is the rule, the others are its readings in order. A(y{u/p}[_]) has
	// none, since no partner is possible, and so yields no rule at all.
	const cases: readonly (readonly [string, ...string[]])[] = [
		["A(x[1], y{u/p}), B(x[1])", "A(x[1], y{u/p}), B(x[1])"],
		["A(x[_], y{u/p})", "A(x[1], y{u/p}), B(x[1])", "A(x[1], y{u/p}), C(x[1])"],
		["A(x[x.C/.])", "A(x[1/.]), C(x[1/.])"],
		["A(x[_])-", "A(x[1])-, B(x[1/.])", "A(x[1])-, C(x[1/.])"],
		// Nothing is ever bound to y.
		["A(y{u/p}[_])"],
		["A(y{u/p}[.])", "A(y{u/p})"],
		["A(x[#/.], y[#/.])", "A(x[#/.])"],
		// The partner may be an agent that the rule names anyway.
		[
			"C(x[_]), A(y{u/p})",
			"C(x[1]), A(x[1], y{u/p})",
			"C(x[1]), A(x[1]), A(y{u/p})",
		],
		["C(x[_/.]), A()-", "C(x[1/.]), A(x[1])-", "C(x[1/.]), A(x[1/.]), A()-"],
		["C(x[_]), A(x[#/.])", "C(x[1]), A(x[1]), A(x[#/.])"],
		// Two open bonds may be one.
		[
			"B(z[_]), B(z[_])",
			"B(z[1]), B(z[1])",
			"B(z[1]), B(z[1]), B(z[2]), B(z[2])",
		],
	];
	for (const [rule, ...expected] of cases) {
		const { rules } = await compiled(`${rule} @ 1`);
		expect(rules, rule).toEqual(expected.map((text) => `${text} @ 1`));
	}
});

test("the readings of a rule are shown to whoever asks", async () => {
	const logged: string[] = [];
	// The open bond of A can lead to a B or to another C, which makes two readings. In each, the
	// old partner is named, and its site becomes free because A moves on to the C of the rule.
	await compiled("A(x[_/1]), C(x[1])+ @ 1", {
		compile_mode_on: true,
		outputs: (output) => {
			if (output.kind === "Log") logged.push(output.text);
		},
	});
	expect(logged.join("\n")).toContain(`Readings of the mixture: 2
A(x[2/*x.B*//1]), B(x[2/*x.A*//.]), C(x[1])+
A(x[2/*x.C*//1]), C(x[2/*x.A*//.]), C(x[1])+
`);
});

test("an event tells what the rule relied on, what it did and whom it left behind", async () => {
	// Each case is a rule, then its event as tests per agent, "=>" and actions, then the side
	// effects: what a bond was known to be before, and which sites of partners are set free.
	const cases = [
		[
			"A(x[_/.], y{u/p})",
			"A(), A(x[_]), A(y{u}) => A(x[/.]), A(y{/p})",
			"A.x was _, B.x is free",
		],
		[
			"A(x[./1]), C(x[x.A/1])",
			"A(), A(x[.]); C(), C(x[x.A]) => A(x[./1]), C(x[./1])",
			"C.x was x.A, A.x is free",
		],
		[
			"A(x[1])-, B(x[1/.], z[#/2]), C(x[2])+",
			"A(), B(), A(x[1]), B(x[1]) => C(x)+, B(x[/.]), B(z[/1]), C(x[/1]), A()-",
			"B.z was #",
		],
	];
	for (const [rule, facts, side_effects] of cases) {
		const { model } = await compiled(`${rule} @ 1`);
		const { signatures } = model.domain;
		const { inserted, instantiations } = model.rules[0];
		// Agents of the rule keep their numbers and new ones start at 100, so that the two sorts
		// can't be mixed up when replayed and applied changes are compared.
		const instance: Matching_agent.instance = (agent) =>
			agent.kind === "Existing" ? agent.agent.id : 100 + agent.id;
		const event = Instantiation.concretize_event(instantiations(), instance);
		const print = <T>(
			print: (fact: T, sigs: Signature.s) => string,
			facts: readonly T[],
		) =>
			facts
				.map((fact) => print(fact, signatures).replaceAll(/\/\*.*?\*\//g, ""))
				.join(", ");
		const tests = event.tests.map((tests) =>
			print(Instantiation.print_concrete_test, tests),
		);
		const actions = print(Instantiation.print_concrete_action, event.actions);
		expect(`${tests.join("; ")} => ${actions}`).toBe(facts);

		const end = ({ agent, site }: (typeof event.side_effects_dst)[number]) =>
			`${Agent.print(agent, signatures, false)}.${Agent.print_site(agent, signatures, site)}`;
		expect(
			[
				...event.side_effects_src.map(
					([site, bond]) =>
						`${end(site)} was ${Instantiation.print_concrete_binding_state(bond, signatures)}`,
				),
				...event.side_effects_dst.map((site) => `${end(site)} is free`),
			].join(", "),
		).toBe(side_effects);

		// Whoever replays the event brings about the same as whoever applies the rule.
		const replayed = Transformation.positive_transformations_of_ac(
			signatures,
			event.side_effects_dst,
			event.actions,
		);
		const applied = inserted.map((one) =>
			Transformation.concretize(one, instance),
		);
		// Equal length and a counterpart for each change: the order of the changes may differ
		// between the two ways.
		expect(replayed).toHaveLength(applied.length);
		for (const one of applied)
			expect(
				replayed.some((other) => Transformation.equal(one, other, Agent.equal)),
				JSON.stringify(one),
			).toBe(true);
	}
});

test("a trace names every site that an event leaves without its partner", async () => {
	const traced = await run(
		`%agent: A(x, y)
%agent: B(x)
%init: 1 A(x[1], y[2]), B(x[1]), B(x[2])
A(x[_/.], y[#/.]) @ 1`,
		{ with_trace: true },
	);
	const left_behind = steps(traced).flatMap((step) =>
		step.kind === "RuleEvent" ? step.event.side_effects_dst : [],
	);
	// Agent 0 is the A, 1 and 2 are the Bs. Both lose their partner in the same event, one through
	// _ and the other through #, and both have to be named.
	expect(left_behind.map(({ agent }) => agent.id).sort()).toEqual([1, 2]);
});

test("whatever is read knows its readers", async () => {
	// The first rule has two readings and becomes rules 0 and 1, so the next ones are 2 and 3.
	// Variables are numbered likewise: 'k' is ALG 0 and 'bound' is ALG 1.
	const { model } = await compiled(`
%var: 'k' 1
%var: 'bound' |A(x[_])| + 'k'
A(x[_], y{u/p}) @ 'k'
A(y{p/u}) @ 'bound' * |t|
A(x[.], y{p}), B(x[.]) @ [T] {'k'}
%mod: |C()| > 'k' do $STOP;
%mod: alarm 2 |C()| > 'k' do $STOP;
`);
	const print = (readers: DepSet.t) =>
		readers.map(Operator.print_rev_dep).join(", ");
	// 'k' doesn't list MODIF 1, though the second intervention reads it: having an alarm, that one
	// isn't looked at again whenever a quantity changes. The same holds for C() below.
	expect(model.algs_reverse_dependencies.map(print)).toEqual([
		"ALG 1, RULE 0, RULE 1, RULE 3, MODIF 0",
		"RULE 2",
	]);
	expect(model.tokens_reverse_dependencies.map(print)).toEqual(["RULE 2"]);
	// Only the rate of rule 3 contains [T].
	expect(print(model.dependencies_in_time)).toBe("RULE 3");
	// Patterns without a reader are skipped. A count with an open bond, such as that in 'bound',
	// depends on one pattern for each possible partner.
	const by_pattern = model.domain.dag.flatMap(({ deps }, id) =>
		deps.length === 0
			? []
			: `${Dezad_uzizovo.patterns(model, [id])}: ${print(deps)}`,
	);
	expect(by_pattern).toEqual([
		"A(x[1]), B(x[1]): ALG 1",
		"A(x[1]), C(x[1]): ALG 1",
		"A(x[1], y{u}), B(x[1]): RULE 0",
		"A(x[1], y{u}), C(x[1]): RULE 1",
		"A(y{p}): RULE 2",
		"A(x[.], y{p}): RULE 3",
		"B(x[.]): RULE 3",
		"C(): MODIF 0",
	]);
});

test("rates for agents that hang together need two groups of agents", async () => {
	const { model, warnings } = await compiled(`
A(x[.], y{u}), B(x[.]) -> A(x[1], y{p}), B(x[1]) @ 1 {2 : 3}
A(y{u/p}) @ 1 {2}
B(z[_]), B(z[_]) @ 1 {2}
B(z[_]), B(z[_]) @ 1 {2 : 3}
%agent: M(c{=0/+=9})
M(c{=v/+=1}) @ 1 {'v'}
`);
	// Each rule is shown by its main rate and by whether it has a separate one for agents that
	// hang together. A(y{u/p}) is a single group, so the rate in braces, 2, takes the place of 1
	// and no separate one is left.
	const rates = model.rules.map(({ rate, unary_rate }) => [
		Dezad_uzizovo.alg_expr(model, rate[0]),
		unary_rate !== undefined,
	]);
	// One rule each for the first two lines and two readings each for the next two make six; the
	// rules for M lie beyond the slice.
	expect(rates.slice(0, 6)).toEqual([
		["1", true],
		["2", false],
		// In the first reading, the two are bound to each other.
		["2", false],
		["1", true],
		["1", true],
		["1", true],
	]);
	// Once for a rule of the text, however many it stands for.
	expect(warnings).toHaveLength(2);
});

test("initial quantities, and what stands in their place", async () => {
	const text = `
%var: 'n' 3
%init: 'n' C()
%init: 5 t
`;
	// Only the last two quantities are printed, because the shared declarations come first. Agents
	// are made as so many copies, whereas a token is added once by a rule that carries the amount,
	// hence "1 | 5 t".
	const print = ({ model, initial_state }: Eval.compiled) =>
		initial_state
			.slice(-2)
			.map(
				([[copies], rule]) =>
					`${Dezad_uzizovo.alg_expr(model, copies)} ${Dezad_uzizovo.decompiled_rule(model, rule, false)}`,
			);
	expect(print(await compiled(text))).toEqual(["n C(x[.])+", "1 | 5 t"]);
	// Rescaling multiplies the copies of agents but, for a token, the amount within the rule,
	// whose single application stays.
	const rescaled = await compiled(text, { rescale_init: 2 });
	expect(print(rescaled)).toEqual(["n * 2. C(x[.])+", "1 | 5 * 2. t"]);
	// Taken from a model with the same declarations, so that its agents and tokens mean the same
	// in the one it goes into.
	const overwrite_init = compile(`${agents}%init: 7 t`).model.init.slice(-1);
	const replaced = await compiled(text, { overwrite_init });
	expect(print(replaced)).toEqual([
		// Its bonds stay possible.
		"0 B(x[.], z[1])+, B(x[.], z[1])+",
		"1 | 7 t",
	]);
});

test("an intervention says when it is looked at and what it does", async () => {
	const cases = [
		// A single alarm is not to go off at the start.
		["alarm 5 do $STOP", "alarm 5 [T] > 3. do $STOP; repeat [false]"],
		[
			"alarm 5 do $STOP repeat [true]",
			"alarm 5 [true] do $STOP; repeat [true]",
		],
		[
			"[true] do $TRACK A(x[_]) [true]",
			"[true] do $TRACK A(x[1]), B(x[1]) [true]; $TRACK C(x[1]), A(x[1]) [true]; repeat [false]",
		],
		[
			"|A(x[_])| > 1 do $TRACK 'r' [true] $TRACK 'v' [true]",
			"|A(x[_])| > 1 do $TRACK 'r' [true]; $TRACK 'v' [true]; repeat [false]",
		],
	];
	for (const [text, expected] of cases) {
		const { model, has_tracking } = await compiled(
			`'r' A(x[_/.], y{u/p}) @ 1
%var: 'v' |C()|
%mod: ${text}`,
			{ start_time: 3 },
		);
		const [intervention] = model.interventions;
		expect(Dezad_uzizovo.perturbation(model, intervention)).toBe(expected);
		expect(has_tracking).toBe(text.includes("$TRACK"));
	}
});

test("what can't be compiled is refused where it stands", async () => {
	// The second text of a case is the part to blame, the outer ones complete the line. 2 * 'v' is
	// refused as an initial quantity because 'v' counts the token t, so looking at the expression
	// alone isn't enough. The rule with A(), B() and C() has three groups, where a rate in braces
	// needs two.
	const cases = [
		["%mod: ", "alarm 0 do $STOP", "", /greater than 0/],
		["%init: ", "|A()|", " C()", /can't depend/],
		["%init: ", "2 * 'v'", " C()", /can't depend/],
		["A(), B(), C() @ 1 {", "2", "}", /has 3/],
		["%mod: [true] do $SPECIES_OF ", "A(), B()", ' [true] "f"', /one species/],
		["%mod: [true] do $DEL 1 ", "A(y[_])", "", /never/],
		["%mod: [true] do $TRACK ", "'nobody'", " [true]", /nobody/],
	] as const;
	const before = "%var: 'v' |t|\n";
	for (const [start, wrong, end, message] of cases) {
		const error = await compiled(before + start + wrong + end).catch(
			(error: unknown) => error,
		);
		// If the text compiles after all, the value here is the result and no error; it is thrown
		// too, and the test fails.
		if (!(error instanceof ExceptionDefn.Malformed_Decl)) throw error;
		expect(error.message).toMatch(message);
		const { from, to } = error.range;
		const line = start + wrong + end;
		// The range may be wider than the part to blame but has to cover it. Its chr counts from
		// 0, as slice does.
		expect(line.slice(from.chr, to.chr)).toContain(wrong);
		// The text before ends with a line break, so splitting gives one empty piece more, and the
		// count is the number of the line that follows.
		expect(to.line).toBe((agents + before).split("\n").length);
	}
});

test("a plot without anything that moves on by itself gets the time", async () => {
	// Time is put first only if no plotted expression moves on by itself. In the third case [T] is
	// found through the variable 'v', and in the last [E] is enough, even in another %plot.
	const cases = [
		["", "[T]"],
		["%plot: |C()|", "[T], |C()|"],
		["%var: 'v' [T] + 1\n%plot: 2 * 'v'", "2 * v"],
		["%plot: |C()|\n%plot: [E]", "|C()|, [E]"],
	];
	for (const [text, expected] of cases) {
		const { model } = await compiled(text);
		const print = ([expr]: (typeof model.observables)[number]) =>
			Dezad_uzizovo.alg_expr(model, expr);
		expect(model.observables.map(print).join(", ")).toBe(expected);
	}
});
