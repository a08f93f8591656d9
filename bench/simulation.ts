/**
 * Events per second of models that each strain the simulator in another way.
 *
 *     npx vite build --config bench/vite.config.ts && node build/bench/simulation.js
 *
 * With words behind it, only the models whose names hold one of them are run.
 */
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Cst from "../core/grammar/cst.ts";
import * as Eval from "../core/grammar/eval.ts";
import * as LDuvov_compiler from "../core/grammar/lDuvov_compiler.ts";
import * as Parser4 from "../core/grammar/parser4.ts";
import * as Counter from "../core/simulation/counter.ts";
import * as Rule_interpreter from "../core/simulation/rule_interpreter.ts";
import * as State_interpreter from "../core/simulation/state_interpreter.ts";

/** At equilibrium about a tenth of the agents is free. */
const binding = (agents: number): string => `
	%agent: A(x)
	%agent: B(x)
	%init: ${agents} A()
	%init: ${agents} B()
	A(x[.]), B(x[.]) <-> A(x[1]), B(x[1]) @ ${100 / agents}, 1`;

/** Agents of many kinds go up and down a ladder; a step changes four activities. */
function ladders(kinds: number): string {
	// Each kind gets ten rules, two for each of its five states, so 1 kind makes 10 rules and 100
	// kinds make 1,000. The 10,000 agents are shared out, so `kinds` has to divide 10,000 to give
	// whole counts.
	const lines: string[] = [];
	const states = ["s0", "s1", "s2", "s3", "s4"];
	for (let kind = 0; kind < kinds; kind++) {
		lines.push(`%agent: K${kind}(x{${states.join(" ")}})`);
		lines.push(`%init: ${10000 / kinds} K${kind}()`);
		states.forEach((state, i) => {
			// The remainders close the ladder to a ring: from s4 the step up leads to s0, and from
			// s0 the step down, (0 + 4) % 5, leads to s4.
			lines.push(`K${kind}(x{${state}/${states[(i + 1) % 5]}}) @ 1`);
			lines.push(`K${kind}(x{${state}/${states[(i + 4) % 5]}}) @ 1`);
		});
	}
	return lines.join("\n");
}

const polymer = `
	%agent: M(a, b)
	%init: 10000 M()
	M(a[.]), M(b[.]) -> M(a[1]), M(b[1]) @ 0.001 {0.1}
	M(a[1]), M(b[1]) -> M(a[.]), M(b[.]) @ 1`;

/**
 * Only a free site goes from p back to u and only a site in p binds, so a bound site stays in p
 * until it lets go.
 */
const scaffold = `
	%agent: S(a{u p}, b{u p}, c{u p}, d{u p}, e{u p})
	%agent: P(s)
	%init: 5000 S()
	%init: 10000 P()
	${["a", "b", "c", "d", "e"]
		.map(
			(site) => `
	S(${site}{u/p}) @ 1
	S(${site}{p/u}[.]) @ 1
	S(${site}{p}[.]), P(s[.]) -> S(${site}{p}[1]), P(s[1]) @ 0.001
	S(${site}[1]), P(s[1]) -> S(${site}[.]), P(s[.]) @ 1`,
		)
		.join("")}
	S(a{p}, b{u/p}) @ 1
	S(c{p}, d{u/p}) @ 1
	S(a{p}, b{p}, c{p}, d{p/u}[.]) @ 1`;

const observed = `${binding(10000)}
	${Array.from({ length: 10 }, (_, i) => `%plot: |A(x[_])| + ${i}\n%plot: |A(x[.])| * ${i}`).join("\n")}`;

type model = {
	readonly name: string;
	readonly text: string;
	readonly with_trace?: boolean;
	/**
	 * Time between plot points. Near equilibrium, 10,000 of each make about 18,000 events in a
	 * unit of time, so 0.0001 asks for a point after about every second event.
	 */
	readonly period?: number;
};

/**
 * The binding model with 10,000 of each has to stay first, since the loop by hand is compared with
 * whatever stands there.
 */
const models: readonly model[] = [
	{ name: "binding, 10,000 of each", text: binding(10_000) },
	{ name: "binding, 1,000 of each", text: binding(1_000) },
	{ name: "binding, 1,000,000 of each", text: binding(1_000_000) },
	{ name: "10 rules", text: ladders(1) },
	{ name: "1,000 rules", text: ladders(100) },
	{ name: "polymer", text: polymer },
	{ name: "scaffold", text: scaffold },
	{ name: "binding, traced", text: binding(10_000), with_trace: true },
	{ name: "20 observables", text: observed, period: 0.0001 },
];

/** The same reaction in a loop that knows no other: nanoseconds for an event. */
function by_hand(agents: number, events: number): number {
	const random_state = Random_state.make(1);
	const partners = new Int32Array(2 * agents).fill(-1);
	// The first `free` places of both lists hold the free agents, in no order. One count serves
	// both, since a bond takes one A and one B.
	const free_a = Int32Array.from({ length: agents }, (_, i) => i);
	const free_b = free_a.map((a) => a + agents);
	const bound = new Int32Array(agents);
	let free = agents;
	let time = 0;
	const start = performance.now();
	for (let i = 0; i < events; i++) {
		const binding = (100 / agents) * free * free;
		const activity = binding + agents - free;
		// Taking the draw from 1 keeps the logarithm finite when the draw is 0.
		time -= Math.log(1 - Random_state.float(random_state, 1)) / activity;
		if (Random_state.float(random_state, activity) < binding) {
			const place_a = Random_state.int(random_state, free);
			const place_b = Random_state.int(random_state, free);
			const a = free_a[place_a];
			const b = free_b[place_b];
			// Before the count changes, `agents - free` is the first unused place among the bonds.
			// Afterwards `free` is the place of the last free agent, which fills the gap in each
			// list.
			bound[agents - free] = a;
			free--;
			free_a[place_a] = free_a[free];
			free_b[place_b] = free_b[free];
			partners[a] = b;
			partners[b] = a;
		} else {
			const place = Random_state.int(random_state, agents - free);
			const a = bound[place];
			free_a[free] = a;
			free_b[free] = partners[a];
			partners[partners[a]] = -1;
			partners[a] = -1;
			free++;
			// Now `agents - free` is the place of the last bond, which fills the gap. With 10
			// agents and 7 free, releasing bond 0 makes 8 free and moves bond 2 to place 0.
			bound[place] = bound[agents - free];
		}
	}
	// Asking for `time` keeps its computation in use, so that it can't be optimized away. 50 ms
	// for 1e6 events give 50 ns.
	return time > 0 ? ((performance.now() - start) * 1e6) / events : 0;
}

async function start({ text, with_trace = false, period = 1 }: model) {
	const begin = performance.now();
	const { statements, errors } = Parser4.model(text, "bench");
	if (errors.length > 0) throw errors[0];
	const { model, initial_state } = await Eval.compile(
		{},
		LDuvov_compiler.compil_of_ast(
			() => {},
			"V4",
			[],
			Cst.append_to_compil(statements, Ast.empty_compil),
		),
	);
	const compiled = performance.now();
	const counter = Counter.create({
		plot_period: { kind: "DT", time: period },
		nb_rules: model.rules.length,
	});
	const random_state = Random_state.make(1);
	const graph = Rule_interpreter.empty(
		with_trace,
		random_state,
		model,
		counter,
	);
	const state = State_interpreter.empty(false, counter, model);
	// Outputs are dropped, so the figures hold no time for writing them.
	const outputs = () => {};
	const one_event = () =>
		State_interpreter.one_event(
			outputs,
			State_interpreter.default_settings,
			graph,
			state,
		);
	await State_interpreter.initialize(
		async () => {},
		outputs,
		graph,
		state,
		initial_state,
	);
	return {
		counter,
		one_event,
		compiling: compiled - begin,
		filling: performance.now() - compiled,
	};
}

const milliseconds = (time: number): string => `${time.toFixed(0)} ms`;

const wanted = process.argv.slice(2);
for (const model of models) {
	if (wanted.length > 0 && !wanted.some((word) => model.name.includes(word)))
		continue;
	const { counter, one_event, compiling, filling } = await start(model);
	// The best of some short spans: the machine may have other work.
	let best = 0;
	// The spans go on with one mixture, so the early ones also warm up the machine code and take
	// the mixture towards equilibrium.
	for (let span = 0; span < 12; span++) {
		const first = counter.events;
		const begin = performance.now();
		// The clock is read once per 1,000 calls to keep its cost out of the figure; a span may
		// therefore last a little longer than 250 ms.
		while (performance.now() < begin + 250)
			for (let i = 0; i < 1000; i++) one_event();
		const events = counter.events - first;
		// Events per millisecond, divided by 1,000, are millions a second: 500,000 events in 250
		// ms give 2, which is 500 ns each.
		best = Math.max(best, events / (performance.now() - begin) / 1000);
	}
	const parts = [
		`${best.toFixed(2)} million events a second`,
		`${(1000 / best).toFixed(0)} ns each`,
	];
	if (model === models[0]) {
		const times = Array.from({ length: 5 }, () => by_hand(10_000, 1e6));
		const least = Math.min(...times);
		parts.push(
			`${(1000 / best / least).toFixed(1)} times a loop by hand (${least.toFixed(0)} ns)`,
		);
	}
	// The memory is that of the whole process, so it may include what earlier models have left;
	// naming one model on the command line avoids this.
	parts.push(
		`compiled in ${milliseconds(compiling)}`,
		`filled in ${milliseconds(filling)}`,
		`${(process.memoryUsage().rss / 2 ** 20).toFixed(0)} MB`,
	);
	console.log(`${model.name}: ${parts.join(", ")}`);
}
