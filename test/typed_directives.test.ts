/*
 * Types effects and conditions into runs that are already under way, as a person would between two
 * events. Most tests begin a run, call type to change its state at once, and then ask with holds
 * whether a condition is true of the graph. Others let the run go on with go_on, or check that a
 * refused line leaves the reports, the counter and the mixture as they were. The last test
 * searches for the patterns of a compiled model in a small graph and needs no run.
 */
import { expect, test } from "vitest";
import * as ExceptionDefn from "../core/dataStructures/exceptionDefn.ts";
import * as IntCollection from "../core/dataStructures/intCollection.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";
import * as Evaluator from "../core/simulation/evaluator.ts";
import * as Graph_state from "../core/simulation/graph_state.ts";
import * as Edges from "../core/site_graphs/edges.ts";
import * as Pattern_env from "../core/site_graphs/pattern_env.ts";
import * as Dezad_uzizovo from "../core/terms/dezad_uzizovo.ts";
import * as Transformation from "../core/terms/transformation.ts";
import * as Models from "./models.ts";
import { all, begin, compiled, go_on, type options, type run } from "./run.ts";

/**
 * Compiles the model anew for each run, since typed effects change the state and runs must not
 * share it.
 */
const start = async (model: string, options?: options): Promise<run> =>
	begin(await compiled(model), options);

/**
 * Parsing and doing are one call here, so a mistake in the text and an effect that fails both come
 * out as an exception.
 */
const type = ({ state }: run, effects: string) =>
	Evaluator.do_interactive_directives(
		state,
		Kparser4.standalone_effect_list(effects),
	);

/**
 * Compiles the text against the state but doesn't evaluate it, so the result can be asked again
 * and again while the run goes on.
 */
const condition = ({ state }: run, text: string) =>
	Evaluator.get_pause_criteria(state, Kparser4.standalone_bool_expr(text));

/** Whether the typed condition holds now. */
const holds = (run: run, text: string): boolean =>
	Graph_state.value_bool(run.graph, condition(run, text));

test("typed effects happen at once, with patterns that the model has never seen", async () => {
	// Worked through for some: the binding model begins with 100 A and 100 B, so adding five pairs
	// gives 105 A, and 2 + |B(x[.])| is 102. In the second line for tokens, |P(x{p})| already
	// counts the two agents that the effect before it has added. Of 20 M, two are moved to 1 and
	// 18 stay at 0.
	const cases = [
		[Models.binding, "$ADD 5 A(x[1]), B(x[1])", "'AB' = 5 && |A()| = 105"],
		[
			Models.binding,
			"$DEL 40 B(x[.]); $ADD 1 A()",
			"|B()| = 60 && |A()| = 101",
		],
		[
			Models.binding,
			"$APPLY 3 A(x[./1]), B(x[./1])",
			"'AB' = 3 && |B(x[_])| = 3",
		],
		[Models.binding, "$UPDATE 'AB' 2 + |B(x[.])|", "'AB' = 102"],
		[Models.tokens, "atp <- 3", "|atp| = 3"],
		[Models.tokens, "$ADD 2 P(x{p}); atp <- |atp| + |P(x{p})|", "|atp| = 32"],
		[
			Models.counters,
			"$APPLY 2 M(c{=0}) -> M(c{+=1})",
			"|M(c{=1})| = 2 && |M(c{<=0})| = 18",
		],
	];
	for (const [model, effects, expected] of cases) {
		const run = await start(model);
		type(run, effects);
		expect(holds(run, expected), effects).toBe(true);
	}
});

test("a removed agent leaves nothing of its counters behind", async () => {
	for (const removal of ["$DEL 20 M()", "$DEL 20 M(c{>=1})"]) {
		const run = await start(Models.counters);
		// Goes on until no counter is at 0, so the agents are removed with values that have
		// changed, and the second pattern, c{>=1}, fits all of them.
		go_on(run, () => holds(run, "|M(c{=0})| = 0"));
		type(run, `${removal}; $SNAPSHOT`);
		const [{ snapshot }] = all(run, "Snapshot");
		expect(snapshot.snapshot_agents).toEqual([]);
		// An empty snapshot isn't enough: the graph's own store of agents must be empty too.
		const left = Edges.all_agents_where(run.graph.edges, () => true);
		expect(IntCollection.is_empty(left)).toBe(true);
	}
});

test("an open bond counts once, whoever the partner is", async () => {
	const run = await start(`%agent: A(x)
%agent: B(x)
%agent: C(x)
%init: 3 A(x[1]), B(x[1])
%init: 2 A(x[1]), C(x[1])
%init: 4 A()
`);
	// Three A are bound to B, two to C, and four are free. Unconnected patterns multiply: 5 bound
	// A times 3 B is 15, 3 times 3 is 9, and 2 pairs of A and C times 5 bound A is 10, even where
	// both parts use the same A.
	for (const counts of [
		"|A(x[_])| = 5 && |A(x[x.C])| = 2 && |A(x[.])| = 4",
		// Agents that nothing connects are counted apart.
		"|A(x[_]), B()| = 15 && |A(x[x.B]), B(x[x.A])| = 9",
		"|A(x[1]), C(x[1]), A(x[_])| = 10",
	])
		expect(holds(run, counts), counts).toBe(true);
});

test("an effect with an open bond finds all partners alike", async () => {
	const run = await start(`%agent: A(x)
%agent: B(x)
%agent: C(x)
%init: 300 A(x[1]), B(x[1])
%init: 100 A(x[1]), C(x[1])
`);
	// Half of the 400 bound A go, and three in four of them have a B as partner. Choosing the kind
	// of partner first, with equal chances, would free about 100 B and fall outside the range.
	type(run, "$DEL 200 A(x[_])");
	// The mean is 150, with a standard deviation of 4.3.
	expect(holds(run, "|A()| = 200 && |B(x[.])| > 137 && |B(x[.])| < 163")).toBe(
		true,
	);
	// Only 200 bonds are left for 999 applications. The effect ends when nothing fits any more,
	// with no error.
	type(run, "$APPLY 999 A(x[_/.])");
	expect(holds(run, "|A(x[.])| = 200 && |C(x[.])| = 100")).toBe(true);
});

test("a run pauses right after the event that makes the condition true", async () => {
	const run = await start(Models.binding, { until: 100 });
	// Compiled once and evaluated as the run goes on. The bound on [T] ends the run if the pairs
	// never form.
	const enough = condition(run, "|B(x[x.A])| > 5 || [T] > 50");
	go_on(run, () => Graph_state.value_bool(run.graph, enough));
	// Exactly 6, the first number above 5: one event more would already show.
	expect(holds(run, "'AB' = 6")).toBe(true);
});

test("what can't be typed is refused, and the run stays as it was", async () => {
	const run = await start(Models.binding);
	const refuse = (
		message: string | RegExp,
		wrong: string,
		f: () => unknown,
	) => {
		const count = run.reported.length;
		// Each of these two calls f again, so a line is refused twice, and neither attempt may
		// report anything.
		expect(f, wrong).toThrow(ExceptionDefn.Malformed_Decl);
		expect(f, wrong).toThrow(message);
		expect(run.reported).toHaveLength(count);
	};
	// In the second and third lines the first effect is fine by itself. It must not happen either,
	// which the count of 100 B shows further down.
	for (const [effects, message] of [
		["$ADD 1 A(x[1]), A(x[1])", "Creating new link type is forbidden"],
		["$ADD 1 B(); $ADD 1 C()", /'C'/],
		["$ADD 1 B(); $TRACK 'nobody' [true]", /nobody/],
		["$UPDATE 'bind' 0.1", "but a rule. Its rate can be changed if"],
	] as const)
		refuse(message, effects, () => type(run, effects));
	const moment = "|A(x[.]), B(x[.])| > 0 && [T] = 5";
	refuse("[T] can only be used in inequalities", moment, () =>
		condition(run, moment),
	);
	expect(holds(run, "|A()| = 100 && |B()| = 100 && [T] < 5")).toBe(true);
	// The run still works after all the refusals: with two bonds made, 98 B are free.
	go_on(run, () => holds(run, "|A(x[1]), B(x[1])| = 2"));
	expect(holds(run, "|B(x[.])| = 98")).toBe(true);
});

test("a line of effects that fails half-way changes nothing", async () => {
	// Five A to begin with. The first intervention fails as soon as there are seven, and the
	// second is there to print on every occasion, so reports that should have been taken back
	// would be noticed.
	const model = `%agent: A(s{u p})\n%var: 'k' 1\n%init: 5 A()\nA(s{u/p}) @ 'k'
		%mod: |A()| = 7 do $ADD 1/0 A();\n%mod: |A()| > 0 do $PRINT "anew"; repeat [true]`;
	const run = await start(model);
	// A second run of the same model that nobody types into, to compare with.
	const untouched = await start(model);
	// In the third line there are 6 A by the time of the update, so 'k' would become 5 - 6 = -1,
	// and the plot entry before it has to be undone. With 1e308 for 'k' it is the rate for all
	// five A that overflows a double.
	for (const [wrong, message] of [
		["$ADD 1/0 A()", "without end"],
		["$ADD 1e9 A()", "so often"],
		["$ADD 1 A(); $PLOTENTRY; $UPDATE 'k' 5 - |A()|", "is -1"],
		["$UPDATE 'k' 1e308", "more than a number"],
		// It is an intervention of the model that fails then.
		["$ADD 2 A()", "without end"],
	]) {
		expect(() => type(run, wrong), wrong).toThrow(message);
		expect(run.reported, wrong).toEqual(untouched.reported);
		expect(run.graph.counter, wrong).toEqual(untouched.graph.counter);
	}
	// What is legal only after the effects before it is no mistake.
	const { effects } = type(
		run,
		"$DEL 2 A(); $UPDATE 'k' 4 - |A()|; $STOP; $ADD 1 A()",
	);
	// With all five A the update would give 4 - 5 = -1, but two are gone by then, so 'k' is 4 - 3
	// = 1. $STOP ends the line: the last $ADD is neither listed nor done, and three A remain.
	expect(effects.map(({ kind }) => kind)).toEqual([
		"Iter_rule",
		"Update",
		"Stop",
	]);
	expect(holds(run, "'k' = 1 && |A()| = 3")).toBe(true);
	go_on(run);
	// The run can go on in spite of $STOP. Each of the three A changes from u to p once, and then
	// no rule applies.
	expect(run.graph.counter.events).toBe(3);
});

test("a typed change can't take a counter past its maximum", async () => {
	const run = await start(`%agent: A(c{=0/+=2}, x{u p})
A(x{u/p}) @ 1
%init: 5 A()`);
	expect(() => type(run, "$APPLY 9 A(c{+=1})")).toThrow("passing 2");
	// Testing for 0 lets each A be used once. After five applications nothing fits, so the other
	// four do nothing and no counter gets past 1.
	type(run, "$APPLY 9 A(c{=0/+=1})");
	expect(holds(run, "|A(c{=1})| = 5")).toBe(true);
});

test("the patterns of a model are found in what a pattern describes", async () => {
	const { model } = await compiled(Models.catalyst);
	const bound = model.rules[1].connected_components[0];
	// The content of a pattern is turned into a graph of its own, and the search then runs on that
	// as it would on a mixture.
	const { content } = Pattern_env.get(model.domain, bound);
	const embeddings = Evaluator.find_all_embeddings(
		model,
		Transformation.fully_specified_pattern_to_pos(content),
	);
	const found = embeddings.map(({ pattern }) =>
		Dezad_uzizovo.patterns(model, [pattern]),
	);
	// Sorted, because the order in which embeddings are found isn't what is tested. The bare bond
	// fits as well as the full pattern, since it asks for less.
	expect(found.sort()).toEqual(["K(s[1]), S(k[1])", "K(s[1]), S(k[1], x{u})"]);
	expect(Evaluator.find_all_embeddings(model, [])).toEqual([]);
});
