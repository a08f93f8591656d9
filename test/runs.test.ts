/*
 * Simulates whole models and checks what they report: plot columns, snapshots, the number of
 * events and the reason for the end. Seeds are fixed, by default to 1, so a run can be repeated
 * exactly. Most checks are about quantities that chance cannot change, such as sums that are
 * conserved.
 */
import { expect, test } from "vitest";
import * as User_graph from "../core/site_graphs/user_graph.ts";
import * as Models from "./models.ts";
import { all, column, lines, run } from "./run.ts";

const up_to = (last: number): number[] =>
	Array.from({ length: last + 1 }, (_, i) => i);

const increasing = (values: readonly number[]): number[] =>
	values.toSorted((a, b) => a - b);

test("binding and unbinding settle at their equilibrium", async () => {
	for (const seed of [1, 2, 3]) {
		const binding = await run(Models.binding, { seed, until: 200 });
		expect(column(binding, 0)).toEqual(up_to(200));
		for (const [, ab, free] of lines(binding)) expect(ab + free).toBe(100);
		// The first 20 lines, times 0 to 19, are left out of the mean because the mixture is still
		// on its way to equilibrium.
		const settled = column(binding, 1).slice(20);
		const mean = settled.reduce((a, b) => a + b) / settled.length;
		expect(Math.abs(mean - 38.2)).toBeLessThan(2);
		const again = await run(Models.binding, { seed, until: 200 });
		expect(lines(again)).toEqual(lines(binding));
	}
});

test("a catalyst changes every substrate and is free in the end", async () => {
	const catalyst = await run(Models.catalyst);
	expect(catalyst.graph.counter.events).toBe(150);
	expect(catalyst.state.end).toBe("Deadlock");
	const changed = column(catalyst, 1);
	expect(changed).toEqual(increasing(changed));
	expect(changed.at(-1)).toBe(50);
	expect(Math.max(...column(catalyst, 2))).toBeLessThanOrEqual(10);
	expect(column(catalyst, 2).at(-1)).toBe(0);
});

test("tokens are used up and made", async () => {
	const tokens = await run(Models.tokens);
	expect(tokens.graph.counter.events).toBe(60);
	for (const [, atp, adp] of lines(tokens)) {
		expect(atp + adp).toBe(30);
		// The sum alone would also hold with a negative amount on one side.
		expect(atp).toBeGreaterThanOrEqual(0);
	}
	expect(lines(tokens).at(-1)?.slice(1)).toEqual([0, 30, 30]);
});

test("a counter goes up to its end", async () => {
	// The added intervention fires once the 20 agents have reached their last state. Three steps
	// of the counter and one change of x for each of them make the 80 events.
	const text = `${Models.counters}%mod: |M(c{=3}, x{p})| = 20 do $SNAPSHOT;`;
	const counters = await run(text);
	expect(counters.graph.counter.events).toBe(80);
	for (const [, high, low] of lines(counters)) expect(high + low).toBe(20);
	expect(column(counters, 3).at(-1)).toBe(20);
	const [{ snapshot }] = all(counters, "Snapshot");
	expect(
		snapshot.snapshot_agents.map(([copies, species]) => [
			copies,
			User_graph.print_cc(species),
		]),
	).toEqual([[20, "M(c{=3}, x{p}[.])"]]);
});

// Two events lead from 99998 to the upper bound, where the rule no longer applies; the snapshot is
// taken at the second.
test("a counter at a hundred thousand runs like any other", async () => {
	const far = await run(`%agent: M(c{=0/+=100000})
		M(c{+=1}) @ 1
		%mod: [E] = 2 do $SNAPSHOT;
		%init: 1 M(c{=99998})`);
	const [{ snapshot }] = all(far, "Snapshot");
	const [[copies, species]] = snapshot.snapshot_agents;
	expect([copies, User_graph.print_cc(species)]).toEqual([1, "M(c{=100000})"]);
});

test("interventions come at their times", async () => {
	const interventions = await run(Models.interventions);
	expect(interventions.graph.counter.time).toBe(18);
	expect(interventions.state.end).toBe("Intervention");
	expect(
		all(interventions, "Snapshot").map(({ snapshot }) => [
			snapshot.snapshot_time,
			snapshot.snapshot_agents.reduce((sum, [copies]) => sum + copies, 0),
		]),
	).toEqual([
		[0, 100],
		[5, 100],
		[10, 150],
		[15, 150],
	]);
	expect(column(interventions, 2)).toEqual(
		up_to(18).map((time) => (time <= 8 ? 100 : 150)),
	);
	// Equal neighbours are allowed. Reversing is harmless to the column, since increasing returns
	// a sorted copy.
	const after_14 = column(interventions, 1).slice(14);
	expect(after_14).toEqual(increasing(after_14).reverse());
});
