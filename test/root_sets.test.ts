/*
 * Compares many sets of agents kept in one table with ordinary `Set` twins, through 60,000 random
 * additions and removals. Afterwards it adds a set to the table, clears another and draws random
 * members.
 */
import { expect, test } from "vitest";
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Root_sets from "../core/simulation/root_sets.ts";
import { below } from "./site_graphs.ts";

/**
 * Members are read by place and sorted, so the comparison does not depend on their order in the
 * table.
 */
const members = (set: number, sets: Root_sets.t): number[] =>
	Array.from({ length: sets.sizes[set] }, (_, place) =>
		Root_sets.member(sets, set, place),
	).sort((a, b) => a - b);

test.each([
	["", 5, false],
	["rare ", 50, true],
])("%ssets in one table don't touch each other", (_, count, is_rare) => {
	const draw = below(5);
	const kinds = Array.from({ length: count }, (_, set) => ({
		type: set & 1,
		is_rare,
	}));
	const sets = Root_sets.create(kinds);
	const twins = Array.from({ length: 5 }, () => new Set<number>());
	for (let step = 0; step < 60_000; step++) {
		const set = draw(5);
		// The ranges grow with the set, from 10 agents for set 0 to 100,000 for set 4, so small
		// and large sets lie side by side.
		const agent = draw(10 ** (set + 1));
		// Now they mostly grow, now they mostly shrink.
		if (draw(10) < (step % 20_000 < 12_000 ? 8 : 1)) {
			Root_sets.add(sets, set, agent);
			twins[set].add(agent);
		} else {
			// An agent that is not in the set is replaced by the first one of the twin, so
			// `remove` only gets members. With an empty twin the step is skipped.
			const gone = twins[set].has(agent) ? agent : [...twins[set]][0];
			if (gone === undefined) continue;
			Root_sets.remove(sets, set, gone);
			twins[set].delete(gone);
		}
		expect(Root_sets.mem(sets, set, agent)).toBe(twins[set].has(agent));
		// Comparing whole sets is slow, so it happens only at every 5,000th step.
		if (step % 5_000 === 0)
			twins.forEach((twin, set) => {
				expect(members(set, sets)).toEqual([...twin].sort((a, b) => a - b));
			});
	}
	// The list repeats the old kinds and adds one, so the new set has the number `count`. The old
	// sets must keep their members.
	Root_sets.add_sets(sets, [...kinds, kinds[0]]);
	Root_sets.add(sets, count, 7);
	Root_sets.clear(sets, 4);
	expect([members(4, sets), members(count, sets)]).toEqual([[], [7]]);
	expect(members(0, sets)).toEqual([...twins[0]].sort((a, b) => a - b));
	const random_state = Random_state.make(1);
	expect(Root_sets.random(sets, random_state, 4)).toBe(-1);
	expect(Root_sets.random(sets, random_state, count)).toBe(7);
});
