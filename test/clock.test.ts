/*
 * Runs small models whose rates and interventions depend on the clock, and compares counts, prints
 * and plots with values that can be worked out by hand. A model is compiled, begun and then
 * carried on until its limit or its deadlock, and several tests step in between to type effects.
 */
import { expect, test } from "vitest";
import * as Kparser4 from "../core/grammar/kparser4.ts";
import * as Evaluator from "../core/simulation/evaluator.ts";
import * as State_interpreter from "../core/simulation/state_interpreter.ts";
import {
	all,
	begin,
	column,
	compiled,
	go_on,
	type options,
	printed,
	run,
} from "./run.ts";

// Each mean is the integral of the rate from 0 to 10: 10 over the last 5 units gives 50, and 0.1 +
// [T] gives 1 + 50. The rule adds an A without needing one, so the mixture has no influence.
test.each<[rate: string, mean: number, options: options]>([
	["[T] > 5 ? 10 : 0", 50, {}],
	["0.1 + [T]", 51, {}],
	["0.1 + 't'", 51, { period: { kind: "DE", events: 1 } }],
	["1 + [sin] 't'", 10 + 1 - Math.cos(10), {}],
])(
	"with the rate %s there are %d events by time 10",
	async (rate, mean, options) => {
		const model = await compiled(`%agent: A()\n%var: 't' [T]\nA()+ @ ${rate}`);
		const runs = 300;
		let events = 0;
		// The seeds are fixed, so a result near the bound can't pass once and fail the next time.
		for (let seed = 0; seed < runs; seed++) {
			const run = await begin(model, { seed, until: 10, ...options });
			go_on(run);
			expect(all(run, "Log")).toEqual([]);
			events += run.graph.counter.events;
		}
		// Such counts vary by the root of their mean. For 50 events and 300 runs, the mean of all
		// runs has an error of about 0.41, and three times that, 1.22, is allowed.
		expect(Math.abs(events / runs - mean)).toBeLessThan(
			3 * Math.sqrt(mean / runs),
		);
	},
);

test("a run without limit ends when no rate can bring anything back", async () => {
	for (const rule of [
		"A(x[.])- @ [T]",
		// The last agent is drawn against itself.
		"A(x[.]), A(x[.]) -> A(x[1]), A(x[1]) @ 1 + [T]",
	]) {
		// These rates keep growing, so only the mixture can end the run: all A are gone, or two
		// pairs are bound and the fifth A has no partner but itself.
		const { state } = await run(`%agent: A(x)\n%init: 5 A()\n${rule}`);
		expect(state.end).toBe("Deadlock");
	}
});

/**
 * The one event is to be expected after 1e9 units of time, far beyond the limits used here.
 */
const quiet = "%agent: A(s{u p})\n%init: 1 A()\nA(s{u/p}) @ 1e-9\n";

test("what waits for a time doesn't wait for an event", async () => {
	const waiting = await run(
		`${quiet}%var: 'next' 2
		%mod: [T] > 5 do $PRINT ("once " . [int] [T]);
		%mod: [T] > 'next' do $UPDATE 'next' 'next' + 3; $PRINT ("again " . [int] [T]); repeat [true]
		%mod: [T] > 7 do $PRINT "until the next event"; repeat [true]
		%mod: alarm 0.7 do $PLOTENTRY; repeat [true]`,
		{ until: 9 },
	);
	// 'next' goes from 2 to 5, 8 and 11, and the last lies beyond the limit of 9. The condition on
	// 7 stays true, and repeating it would need an event, so it prints once.
	expect(printed(waiting)).toEqual([
		"again 2",
		"once 5",
		"again 5",
		"until the next event",
		"again 8",
	]);
	const awaited = await begin(await compiled(quiet));
	const until = Evaluator.get_pause_criteria(
		awaited.state,
		Kparser4.standalone_bool_expr("[T] > 20"),
	);
	const outcome = State_interpreter.run_slice(awaited.state, 1e4, until);
	// The pause is reached by the clock alone, close to 20 and not at some later event.
	expect(outcome).toBe("Reached");
	expect(awaited.graph.counter.time).toBeCloseTo(20, 1);
});

test("alarms and typed effects are no events", async () => {
	// Both conditions on [E] add one A for each event, so after 3 events there are 4 + 6 agents
	// and the plot shows 10 - 6 = 4. An alarm or typed effect that counted as an event would
	// change this number.
	const started = await begin(
		await compiled(`%agent: A(s{u p})\n%init: 4 A()\nA(s{u/p}) @ 1
			%mod: [E] > 0 do $ADD 1 A(); repeat [true]
			%mod: [T] > 0 && [E] > 0 do $ADD 1 A(); repeat [true]
			%mod: alarm 0.1 do $PLOTENTRY; repeat [true]
			%plot: |A()| - 2 * [E]`),
		{ until: 3 },
	);
	go_on(started, () => {
		Evaluator.do_interactive_directives(
			started.state,
			Kparser4.standalone_effect_list('$PRINT "typed"'),
		);
		return false;
	});
	// Without events the next check would hold for no good reason.
	expect(started.graph.counter.events).toBeGreaterThan(0);
	expect(new Set(column(started, 1))).toEqual(new Set([4]));
});

test("the plot of a run that has ended is not ahead of its clock", async () => {
	const ended = await run(
		"%agent: A()\n%init: 5 A()\n'r' A()- @ 1\n%plot: |A()|",
	);
	// The counter is read again in each round and has to follow the run, so it is taken once as an
	// object and not as a number.
	const { counter } = ended.graph;
	for (let i = 0; i < 3; i++) {
		expect(ended.state.end).toBe("Deadlock");
		expect(column(ended, 0).at(-1)).toBe(counter.time);
		go_on(ended);
		// The ended run gets new agents and a point in the plot, then goes on until they are gone
		// as well.
		Evaluator.do_interactive_directives(
			ended.state,
			Kparser4.standalone_effect_list("$ADD 5 A(); $PLOTENTRY"),
		);
		go_on(ended);
	}
	const times = column(ended, 0);
	expect(times).toEqual(times.toSorted((a, b) => a - b));
	expect(column(ended, 1).at(-1)).toBe(0);
});
