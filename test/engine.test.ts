/*
 * Runs small models written as text through compiler and simulation, then looks at what was
 * reported, at the counters and at the final graph. A model is compiled, begun and carried on,
 * either in one go or with a callback between steps that can inspect the state and end the run by
 * returning true. Expected values are worked out by hand from the numbers of agents and the rates.
 * Positions in errors depend on the exact line breaks of the model texts.
 */
import { expect, test } from "vitest";
import * as Compiled_rules from "../core/compiler/compiled_rules.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Loc from "../core/dataStructures/loc.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Activities from "../core/simulation/activities.ts";
import * as Counter from "../core/simulation/counter.ts";
import * as Graph_state from "../core/simulation/graph_state.ts";
import * as Rule_interpreter from "../core/simulation/rule_interpreter.ts";
import * as State_interpreter from "../core/simulation/state_interpreter.ts";
import * as Pattern_dag from "../core/site_graphs/pattern_dag.ts";
import * as Pattern_pre_env from "../core/site_graphs/pattern_pre_env.ts";
import * as User_graph from "../core/site_graphs/user_graph.ts";
import * as Alg_expr from "../core/terms/alg_expr.ts";
import * as Primitives from "../core/terms/primitives.ts";
import { compile } from "./compile.ts";
import {
	all,
	begin,
	column,
	compiled,
	go_on,
	lines,
	printed,
	run,
	steps,
} from "./run.ts";

const agents = `%agent: A(x, s{u p q})
%token: t
`;

test("expressions keep the kinds of their numbers", async () => {
	// A trailing dot marks a floating-point result: 6 / 3 stays the integer 2, while 6 / 3. gives
	// "2.". The last case shows that NaN equals itself and is less than 1 here, unlike in
	// JavaScript's own comparison.
	const cases: readonly (readonly [expr: string, value: string])[] = [
		["7 / 2", "3.5"],
		["6 / 3", "2"],
		["6 / 3.", "2."],
		["2 ^ 10 - 7 [mod] 4", "1021"],
		["1 / 0", "inf"],
		["[int] 2.7 + [int] (-2.7)", "0"],
		["3 [min] 2 + 3 [max] 2", "5"],
		["[sqrt] 16 + [exp] 0 + [log] 1 + [sin] 0 + [cos] 0 + [tan] 0", "6."],
		// Counts are multiplied far beyond 32 bits.
		["|A(), A()| * |A()| * |A()| * |A()|", "2.43e+12"],
		["|A(s{u})| + |A(s{p})|", "300"],
		["|t| * 2", "5."],
		["[E] + [E-]", "0"],
		["[Tmax]", "3."],
		["[Emax]", "inf"],
		["|A()| > 5 && [not] (|t| > 5) ? 1 : 2", "1"],
		["|A()| < 5 || |t| != 2.5 ? 1 : 2", "2"],
		["0 / 0 = 0 / 0 && 0 / 0 < 1 ? 1 : 2", "1"],
	];
	const text = cases.map(([expr]) => `%plot: ${expr}\n`).join("");
	// The 300 agents and 2.5 tokens are what the counts above refer to; |A(), A()| counts ordered
	// pairs, 300 * 300, before the three further factors make 2.43e12.
	const started = await begin(
		await compiled(`${agents}%init: 300 A()\n%init: 2.5 t\n${text}`),
		{ until: 3 },
	);
	// The first column of a plot line is the time, so it is dropped before comparing.
	const [, ...values] = all(started, "Plot")[0].line;
	expect(values.map(Nbr.print)).toEqual(cases.map(([, value]) => value));
});

test("an expression may nest as deep as it likes", async () => {
	const { graph } = await begin(await compiled(agents));
	const one: Loc.annoted<Primitives.alg_expr> = Alg_expr.int(1);
	// Both directions are tried because a walk that loops along one side may still recurse along
	// the other, and 100,000 nested calls could exhaust the stack.
	for (const is_left of [true, false]) {
		let sum = one;
		for (let i = 0; i < 100_000; i++)
			sum = Loc.annot_with_dummy({
				kind: "Binary",
				op: "SUM",
				left: is_left ? sum : one,
				right: is_left ? one : sum,
			});
		expect(Graph_state.value_alg(graph, sum[0])).toEqual(Nbr.I(100_001));
	}
});

test("rates are checked as soon as something can fire", async () => {
	const rule = `${agents}'r' A(s{u/p}) @ `;
	// A negative rate, one that is no number, and negative infinity.
	for (const rate of ["1 - 2", "0 / 0", "-1 / 0"]) {
		await expect(run(`${rule}${rate}\n%init: 1 A()`)).rejects.toMatchObject({
			name: "Malformed_Decl",
			range: { from: { line: 3, chr: 16 } },
		});
		// The same rate passes without agents, since nothing matches the rule and it cannot fire.
		await run(`${rule}${rate}`);
	}
	const { graph } = await begin(
		await compiled(`%agent: A(x)\n%agent: B(x)
			%init: 50000 A()\n%init: 50000 B()
			A(x[.]), B(x[.]) -> A(x[1]), B(x[1]) @ 1e-9`),
	);
	// 50,000 times 50,000 pairs are 2.5e9, more than a signed 32-bit integer holds; at 1e-9 each
	// they give 2.5.
	expect(Activities.activity(graph)).toBeCloseTo(2.5);
});

test("finite rates that add up to no number are an error of one rule", async () => {
	// In the first case rule 'many' alone overflows, with 10 agents at 1e308. In the second, 1e308
	// and 1.7e308 each still fit, but their sum exceeds the largest double of about 1.8e308.
	for (const rates of [
		["1e308", "1"],
		["1e308 / 10", "1.7e308"],
	]) {
		const text = `${agents}%init: 10 A(s{u})\n%init: 1 A(s{p})
			'less' A(s{u}) -> A(s{p}) @ 1
			'many' A(s{u}) -> A(s{u}) @ ${rates[0]}
			'one' A(s{p}) -> A(s{p}) @ ${rates[1]}`;
		await expect(run(text)).rejects.toMatchObject({
			message: expect.stringMatching(/rule (many|one) is 1.*more than a num/),
		});
	}
});

test("runs end where nothing but failures is left", async () => {
	// The last agent is drawn against itself, for one complex or for two.
	for (const rate of ["1", "inf", "1 {1}", "0 {inf}"]) {
		const pairs = await run(
			`%agent: A(x, y)\n%init: 5 A()
			A(x[.]), A(x[.]) -> A(x[1]), A(x[1]) @ ${rate}`,
		);
		expect(pairs.state.end).toBe("Deadlock");
		// Five agents make two pairs and leave one over, hence two events. With "0 {inf}" only
		// partners within one complex could bind, and unbound agents have none.
		expect(pairs.graph.counter.events).toBe(rate === "0 {inf}" ? 0 : 2);
	}
	// Without anything to wait for, this would never let the clock move.
	const endless = await run("%agent: A()\nA()+ @ inf");
	expect(endless.graph.counter.events).toBe(0);
});

test("a number of copies is not cut off at a rounding error", async () => {
	const { graph } = await run(`${agents}%init: 0.29 * 100 A()
		%init: 2.9 A(s{p})\n%mod: [true] do $ADD 0.29 * 100 A(s{q});`);
	const { snapshot_agents } = Graph_state.snapshot(graph, false);
	// In floating point 0.29 * 100 is 28.999999999999996, which must count as 29, whereas 2.9 is
	// really cut down to 2.
	expect(snapshot_agents.map(([copies]) => copies)).toEqual([29, 2, 29]);
});

test("a token that falls below zero is told once, with the rule", async () => {
	const text = (amount: number) => `%agent: A()\n%token: t\n%token: rest
		%plot: |t|\n%init: 3 A()\n%init: ${amount} t\n%init: 0.3 rest
		'eat' A() | 1 t, 0.1 rest -> . @ 1`;
	// Taking 0.1 from 0.3 three times leaves about -3e-17, which must not count as falling below
	// zero.
	expect(all(await run(text(3)), "Warning")).toEqual([]);
	const owing = await run(text(1));
	// One token and three events end at -2. The amount is negative after the second event and
	// again after the third, yet one warning is expected.
	expect(column(owing, 1).at(-1)).toBe(-2);
	expect(all(owing, "Warning")).toMatchObject([
		{
			range: { from: { line: 8 } },
			message: expect.stringMatching(/less than nothing left of t .*eat/),
		},
	]);
});

test.each(["%init: 0/0 t", "%mod: alarm 1 do t <- 0/0;", "| 0/0 t @ 1"])(
	"%s is refused at its place",
	async (line) => {
		// Columns in ranges count from 0, so the index in the line is the expected column as it
		// is.
		const chr = line.indexOf("0/0");
		await expect(run(`%token: t\n${line}`)).rejects.toMatchObject({
			message: expect.stringContaining("the amount of t would be no number"),
			range: { from: { line: 2, chr } },
		});
	},
);

test("rules that undo each other in no time are told of, once", async () => {
	const endless = await begin(
		await compiled(`${agents}%init: 1 A()\nA(s{u/p}) @ inf\nA(s{p/u}) @ inf`),
		{ until: 1 },
	);
	const { events } = endless.graph.counter;
	// At infinite rates the time does not advance, so the loop is bounded by events; each slice
	// must come back unfinished instead of hanging.
	while (endless.graph.counter.events < events + 2.5e6)
		expect(State_interpreter.run_slice(endless.state, 50)).toBe("Slice");
	const warnings = all(endless, "Warning").map(({ message }) => message);
	expect(warnings).toEqual([
		expect.stringContaining("The clock stands still at time 0:"),
	]);
});

test("limits and plot points", async () => {
	const text = `${agents}%init: 100 A()\nA(s{u/p}) @ 1\nA(s{p/u}) @ 1
		%plot: |A()|`;
	const in_time = await run(text, {
		start: 10,
		until: 10.3,
		period: { kind: "DT", time: 0.1 },
	});
	// The start and the limit both get a point, so three periods give four lines.
	expect(column(in_time, 0)).toEqual([10, 10.1, 10.2, 10.3]);
	expect(in_time.state.end).toBe("Time_limit");

	const in_events = await run(text, {
		events: 10,
		period: { kind: "DE", events: 3 },
	});
	expect(in_events.graph.counter.events).toBe(10);
	// Points fall at 0, 3, 6 and 9 events; the tenth event ends the run before another is due.
	expect(lines(in_events)).toHaveLength(4);

	const counter = Counter.create({
		plot_period: { kind: "DE", events: 3 },
		nb_rules: 0,
	});
	counter.events = 7;
	// Seven events contain two whole periods of 3. Going past more than one point in a single step
	// is an error, because the values in between would be lost.
	expect(() => Counter.next_due(counter, 0)).toThrow("2 plot points");
});

test.each([
	["an alarm", "%mod: alarm 5000 do $STOP;", {}],
	["the end", "", { until: 5000 }],
])(
	"no step of a run takes long, however far away %s is",
	async (_, mod, options) => {
		const text = `${agents}%init: 1 A()\nA(s{u/p}) @ 1e-9\n%plot: |A()|\n${mod}`;
		const quiet = await begin(await compiled(text), options);
		let written = 0;
		go_on(quiet, () => {
			// The callback runs between two steps, so the difference is what one step has written.
			// A quiet model has 5001 points to write, and the bound forces that work to be spread
			// over several steps.
			expect(quiet.reported.length - written).toBeLessThanOrEqual(1001);
			written = quiet.reported.length;
			return false;
		});
		expect(column(quiet, 0)).toEqual(Array.from({ length: 5001 }, (_, i) => i));
	},
);

test("a run is the same however often its plot is written", async () => {
	const model = await compiled(`${agents}%init: 5 A()\n%plot: |A(s{p})|
		A(s{u/p}) @ 1 + [T]\n%mod: alarm 0.4 do $ADD 1 A();`);
	const [often, rarely] = await Promise.all(
		[1e-4, 1].map(async (time) => {
			const run = await begin(model, { period: { kind: "DT", time } });
			go_on(run);
			return run;
		}),
	);
	// More than 5000 lines at a spacing of 1e-4 mean the run went on past time 0.5, and so past
	// the alarm at 0.4.
	expect(lines(often).length).toBeGreaterThan(5000);
	// Rates that read the clock are brought up to date between two points.
	expect(often.state.end_time).toBeCloseTo(rarely.state.end_time ?? 0, 2);
});

test("what came of all draws is counted and passes through JSON", async () => {
	// Three agents cannot all be bound, and two can be drawn as one.
	const { graph } = await run(
		`%agent: A(x)
		%init: 3 A()
		A(x[.]), A(x[.]) <-> A(x[1]), A(x[1]) @ 1, 1
		%mod: alarm 1 do $PRINT "tick"; repeat [true]`,
		{ until: 50 },
	);
	const { stat, events } = graph.counter;
	// The alarm goes off at each whole time up to 50, and each time the waiting time drawn for the
	// next event is cut short.
	expect(stat.time_correction).toBe(50);
	expect(stat.clashing_instance).toBeGreaterThan(events / 20);
	expect(Counter.print_efficiency(graph.counter)).toContain("drawn for two");
	const text = JsonUtil.string_of_write(stat, Counter.efficiency_codec);
	const read = (text: string) =>
		JsonUtil.read_of_string(text, Counter.efficiency_codec);
	expect(read(text)).toEqual(stat);
	// Only the first brace is replaced, which adds an unknown field; reading must refuse it
	// instead of ignoring it.
	expect(() => read(text.replace("{", '{"more":1,'))).toThrow("efficiency");
});

test("a flux map tells what one event does to the other rules", async () => {
	const text = `${agents}%init: 100 A()
		'first' A(s{u/p}) @ 1
		'second' A(s{p/q}) @ 1
		%mod: [true] do $DIN "map" [true];`;
	const [{ file, flux_map }] = all(await recorded(text), "DIN");
	expect(file).toBe("map");
	expect(flux_map.din_rules).toEqual(["Interventions", "first", "second"]);
	// Each of the 100 agents passes through both rules once, and interventions cause no event.
	expect([...flux_map.din_hits]).toEqual([0, 100, 100]);
	const fluxes = [...flux_map.din_fluxs].map((flux) => Math.round(flux * 1e6));
	// The list is a matrix with one row for each cause and one column for each rule affected. An
	// event of 'first' lowers its own activity by 1 and raises that of 'second' by 1; 'second'
	// only lowers its own. Scaling by 1e6 before rounding hides small floating-point errors.
	expect(fluxes).toEqual([0, 0, 0, 0, -1e6, 1e6, 0, 0, -1e6]);
});

test("a flux map holds what interventions do while it is recorded", async () => {
	const text = `${agents}%init: 10 A()\n%var: 'k' 1\nA(s{u/p}) @ 'k'
		%mod: [true] do $ADD 100 A(); $DIN "map" "absolute" [true];
			$UPDATE 'k' 3; $ADD 1 A(); $DIN "map" [false]; $ADD 100 A();`;
	const [{ flux_map }] = all(await run(text), "DIN");
	// Recording starts with 110 agents. Raising the rate from 1 to 3 adds 2 * 110, and one more
	// agent at the new rate adds 3. The hundred added before and the hundred added after are left
	// out.
	expect([...flux_map.din_fluxs]).toEqual([0, 2 * 110 + 3, 0, 0]);
});

/**
 * Ends the simulation explicitly after the run, so that a recording which no intervention has
 * switched off is still reported. Models that switch theirs off themselves can use run directly.
 */
async function recorded(text: string, with_trace = false) {
	const done = await run(text, { with_trace });
	State_interpreter.end_of_simulation(done.state);
	return done;
}

test("species and stories are followed from one intervention to another", async () => {
	const text = `%agent: A(x)\n%agent: B(x, s{u p})\n%init: 5 A()\n%init: 5 B()
		'bind' A(x[.]), B(x[.]) -> A(x[1]), B(x[1]) @ 1
		'mark' B(x[_], s{u/p}) @ 1e-6
		%mod: [true] do $SPECIES_OF A(x[1]), B(x[1]) [true] > "pairs"; $TRACK 'mark' [true];
		%mod: |A(x[_])| = 3 do $SPECIES_OF A(x[1]), B(x[1]) [false] > "pairs";
		%mod: |B(s{p})| = 2 do $TRACK 'mark' [false];`;
	const traced = await recorded(text, true);
	// Binding is followed until three A are bound, so the third pair is still reported and the
	// fourth is not. The comments that the printer puts between the agents are removed, since
	// their numbers differ from one complex to another.
	expect(
		all(traced, "Species").map(({ file, species }) => [
			file,
			User_graph.print_cc(species).replaceAll(/\/\*\d+\*\//g, ""),
		]),
	).toEqual(new Array(3).fill(["pairs", "A(x[1]), B(x[1], s{u}[.])"]));
	const kinds = steps(traced).map(({ kind }) => kind);
	const count = (kind: string) => kinds.filter((one) => one === kind).length;
	// Five A and five B are each a step of their own at the start of the trace.
	expect(count("InitialState")).toBe(10);
	expect(count("RuleEvent")).toBe(traced.graph.counter.events);
	expect(count("Observation")).toBeGreaterThan(0);
});

test("whatever is followed is told once, however often that has been asked for", async () => {
	const traced = await run(
		`%agent: A(s{u p})\n%init: 9 A()\nA(s{u/p}) @ 1
		%mod: [true] do $SPECIES_OF A(s{p}) [true] > "f"; $TRACK A(s{p}) [true]; repeat [true]`,
		{ with_trace: true },
	);
	// The request is repeated after events, but must not add up: nine agents change once each, so
	// nine reports are due, not more with every repetition.
	expect(all(traced, "Species")).toHaveLength(9);
	const observed = steps(traced).filter(({ kind }) => kind === "Observation");
	expect(observed).toHaveLength(9);
});

// One event changes both an A and a B, so a pair of the two could be found once from each side; it
// must still be told once.
test("an observable that arises in several parts at once is observed once", async () => {
	const traced = await run(
		`%agent: A(s{u p})\n%agent: B(s{u p})\n%init: 2 A()\n%init: 2 B()
		A(s{u/p}), B(s{u/p}) @ 1
		%mod: [true] do $TRACK A(s{p}), B(s{p}) [true];`,
		{ with_trace: true },
	);
	const seen = steps(traced).flatMap((step) =>
		step.kind === "Observation"
			? [`${step.name} ${step.info.story_event}`]
			: [],
	);
	// The second event makes three new pairs of the four.
	const pair = "A(s{p}), B(s{p})";
	expect(seen).toEqual([1, 2, 2, 2].map((event) => `${pair} ${event}`));
});

test("an alarm goes off at its time, whatever happens then", async () => {
	const model = (condition: string) => `${agents}%var: 'time' [T]
		%init: 3 A()\nA(s{u/p}) @ 1
		%mod: ${condition} do $PRINT ("at " . [T] . " of " . 'time');`;
	const once = await run(model("alarm 10 'time' = 10"), { until: 35 });
	expect(printed(once)).toEqual(["at 10. of 10."]);
	await expect(run(model("'time' = 10"), { until: 35 })).rejects.toMatchObject({
		name: "Malformed_Decl",
		range: { from: { line: 6 } },
	});
	// The next multiple after the start, and a limit that is still part of the run.
	for (const [period, start, until, times] of [
		[10, 25, 40, ["30.", "40."]],
		[10, 30, 40, ["40."]],
		[0.1, 0, 0.3, ["0.1", "0.2", "0.3"]],
		[0.1, 0.3, 0.5, ["0.4", "0.5"]],
	] as const) {
		// Without "repeat" the alarm goes off a single time, however many multiples of its period
		// follow.
		const later = await run(model(`alarm ${period}`), { start, until });
		expect(all(later, "Print")).toHaveLength(1);
		const again = await run(
			`${agents}%mod: alarm ${period} [T] > ${start} do $PRINT ("" . [T]); repeat [true]`,
			{ start, until },
		);
		// Starting at 30 with period 10, the first alarm is at 40, as the start itself does not
		// count. The text "0.3" also shows that times are multiples of the period, not a running
		// sum with its rounding error.
		expect(printed(again)).toEqual(times);
	}
});

test("interventions see what those before them have done", async () => {
	// The interventions are written in reverse order of their effect: the alarm sets 'n' to 1,
	// which sets off the second, whose 2 sets off the first. Only the final 3 gives the rule a
	// rate above 0.
	const chain = await run(`${agents}%var: 'n' 0
		%init: 10 A()\nA(s{u/p}) @ 'n' > 2 ? 1 : 0
		%mod: 'n' = 2 do $UPDATE 'n' 'n' + 1; $PRINT ("" . 'n');
		%mod: 'n' = 1 do $UPDATE 'n' 'n' + 1; $PRINT ("" . 'n');
		%mod: alarm 5 do $UPDATE 'n' 1; $PRINT ("" . 'n');
		%mod: |A(s{p})| > 4 do $STOP; $PRINT "never";
		%mod: |A(s{p})| > 4 do $PRINT "never";`);
	expect(printed(chain)).toEqual(["1", "2", "3"]);
	// The fifth event makes the last condition true; stopping must cut off the rest of that
	// intervention and the one after it.
	expect(chain.graph.counter.events).toBe(5);
	expect(chain.state.end).toBe("Intervention");
});

test("a rule is applied as often as there is something to apply it to", async () => {
	const forced = await run(`%agent: A(x)\n%init: 7 A()
		%mod: alarm 1 do $APPLY 10 A(x[.]), A(x[.]) -> A(x[1]), A(x[1]);
		%mod: alarm 2 do $DEL 10 A(x[_]);`);
	// Seven agents form three pairs. Each deletion of a bound agent also frees its partner, so the
	// six bound ones allow three deletions as well.
	const after = { message: expect.stringContaining("any more, after 3 times") };
	expect(all(forced, "Warning")).toMatchObject([after, after]);
	const { snapshot_agents } = Graph_state.snapshot(forced.graph, false);
	// The agent that never found a partner and the three freed by the deletions remain.
	expect(
		snapshot_agents.map(([copies, species]) => [
			copies,
			User_graph.print_cc(species),
		]),
	).toEqual([[4, "A(x[.])"]]);
});

test("an event that is refused does not take place", async () => {
	const run = await begin(
		await compiled(`%agent: A(s{u p})\n%init: 9 A()\n%init: 1 A(s{p})
			A(s{u/p}) @ 1\nA(s{p/u}) @ 1`),
	);
	const { graph, state } = run;
	Rule_interpreter.set_events_to_block(
		graph,
		({ tests }, { syntactic_rule }) =>
			tests.flat().length > 0 && syntactic_rule === 1,
	);
	go_on(run);
	expect(state.end).toBe("Deadlock");
	expect(graph.counter.events).toBe(1);
	expect(graph.counter.stat.consecutive_blocked).toBeGreaterThan(9);
});

test("patterns that come up later are counted from then on", async () => {
	const run = await begin(
		await compiled(`%agent: A(x, s{u p})\n%init: 10 A(x[1]), A(x[1])
			A(s{u/p}) @ 1\nA(s{p/u}) @ 1`),
	);
	const { graph, state } = run;
	// Adds an expression to a model that is already running. The new patterns are built on the
	// domain and contact map of that model, so they must be compiled against the same agent
	// signature, and each one is then entered into the graph so that it gets counted.
	const ask = (text: string) => {
		const pre_env = Pattern_pre_env.of_env(graph.model.domain);
		const { scope, model } = compile(`%agent: A(x, s{u p})\n%var: 'n' ${text}`);
		const { contact_map } = graph.model;
		const context = { ...scope, contact_map, pre_env, warn: () => {} };
		const [expr] = Compiled_rules.compile_alg(context, model.variables[0][1]);
		const { env } = Pattern_dag.finalize(pre_env, "Max_sharing", contact_map);
		for (const pattern of Primitives.extract_connected_components([
			expr,
			Loc.dummy,
		]))
			Graph_state.incorporate_extra_pattern(graph, env, pattern);
		return expr;
	};
	const both = ask("|A(x[1], s{p}), A(x[1], s{p})|");
	const mixed = ask("|A(x[1], s{u}), A(x[1], s{p})|");
	const one = ask("|A(s{p})|");
	const value = (expr: Primitives.alg_expr) =>
		Nbr.to_float(Graph_state.value_alg(graph, expr));
	expect([both, mixed, one].map(value)).toEqual([0, 0, 0]);
	const kinds = new Set<string>();
	go_on(run, () => {
		const [in_both, in_mixed, in_one] = [both, mixed, one].map(value);
		// A pair with both agents in state p is matched twice, once each way round, and a mixed
		// pair once. The two counts together therefore equal the number of agents in state p after
		// every event.
		expect(in_one).toBe((in_both ?? 0) + (in_mixed ?? 0));
		kinds.add(`${in_both} ${in_mixed}`);
		return graph.counter.events === 200;
	});
	// Guards against an empty comparison: the counts have to take many different values during the
	// 200 events.
	expect(kinds.size).toBeGreaterThan(20);
	// The answer true tells the caller that the simulation is to stop.
	expect(
		State_interpreter.do_modifications(state, [{ kind: "Stop", file: [] }]),
	).toBe(true);
});

test("the changes that an event makes to all activities are told, shared or not", async () => {
	// Forty rules of different rates read the same two patterns, so one event changes the activity
	// of many rules at once.
	const rules = Array.from(
		{ length: 40 },
		(_, i) => `'r${i}' A(s{u/p}), A(x[.]) @ ${i}\nA(s{p/u}) @ 1\n`,
	);
	const text = `${agents}${rules.join("")}%init: 20 A()`;
	const told = await begin(await compiled(text), {
		events: 50,
		with_delta_activities: true,
	});
	let activity = Activities.activity(told.graph);
	go_on(told, () => {
		// Adding up the reported differences must reproduce the activity that the graph holds.
		for (const { changes } of all(told, "DeltaActivities"))
			for (const { before, after } of changes) activity += after - before;
		expect(activity).toBeCloseTo(Activities.activity(told.graph));
		// Clears the reports already added, otherwise the next step would count them again.
		told.reported.length = 0;
		return false;
	});
});

test("every rule follows a pattern that a hundred others read too", async () => {
	const rules = Array.from(
		{ length: 100 },
		(_, i) => `'r${i}' A(s{u/p}), A(x[.]) @ 1\n`,
	).join("");
	const many = await begin(
		await compiled(`${agents}${rules}%init: 20 A()\n%obs: 'u' |A(s{u})|`),
	);
	for (let left = 20; left >= 0; left--) {
		// There are 100 rules at rate 1; A(x[.]) matches all 20 agents throughout, as nothing
		// binds, and A(s{u}) matches those left. The first value is 40,000, and each event takes
		// away 2000.
		expect(Activities.activity(many.graph)).toBe(100 * 20 * left);
		// Lets one more event happen. In the last round the activity is 0, so the run ends by
		// itself and event 21 is not reached.
		go_on(many, () => many.graph.counter.events === 21 - left);
	}
});
