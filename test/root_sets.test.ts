import { expect, test } from "vitest";
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Root_sets from "../core/simulation/root_sets.ts";
import { below } from "./site_graphs.ts";

const members = (set: number, sets: Root_sets.t): number[] =>
	Array.from({ length: sets.sizes[set] }, (_, place) =>
		Root_sets.member(set, place, sets),
	).sort((a, b) => a - b);

test("sets in one table grow and shrink without touching each other", () => {
	const draw = below(5);
	const sets = Root_sets.create([0, 1, 0, 1, 0]);
	const twins = Array.from({ length: 5 }, () => new Set<number>());
	for (let step = 0; step < 60_000; step++) {
		const set = draw(5);
		const agent = draw(10 ** (set + 1));
		// Now they mostly grow, now they mostly shrink.
		if (draw(10) < (step % 20_000 < 12_000 ? 8 : 1)) {
			Root_sets.add(set, agent, sets);
			twins[set].add(agent);
		} else {
			const gone = twins[set].has(agent) ? agent : [...twins[set]][0];
			if (gone === undefined) continue;
			Root_sets.remove(set, gone, sets);
			twins[set].delete(gone);
		}
		expect(Root_sets.mem(set, agent, sets)).toBe(twins[set].has(agent));
		if (step % 5_000 === 0)
			twins.forEach((twin, set) => {
				expect(members(set, sets)).toEqual([...twin].sort((a, b) => a - b));
			});
	}
	Root_sets.add_sets([0, 1, 0, 1, 0, 0], sets);
	Root_sets.add(5, 7, sets);
	Root_sets.clear(4, sets);
	expect([members(4, sets), members(5, sets)]).toEqual([[], [7]]);
	expect(members(0, sets)).toEqual([...twins[0]].sort((a, b) => a - b));
	const random_state = Random_state.make(1);
	expect(Root_sets.random(random_state, 4, sets)).toBe(-1);
	expect(Root_sets.random(random_state, 5, sets)).toBe(7);
});
