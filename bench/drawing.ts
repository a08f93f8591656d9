/**
 * What a simulated event draws, and how patterns are placed: nanoseconds for
 * each operation.
 */
import * as IntCollection from "../core/dataStructures/intCollection.ts";
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Random_tree from "../core/dataStructures/random_tree.ts";
import * as Renaming from "../core/dataStructures/renaming.ts";
import { time_of_one } from "./measure.ts";

/**
 * All measurements draw from this one sequence. The seed is fixed, but how far a later measurement
 * finds it advanced depends on the machine, as time_of_one repeats work for a span of time.
 */
const random_state = Random_state.make(1);

/** Keeps results in use, or the compiler would leave the work out. */
let kept = 0;

/**
 * Runs 10,000 operations between two looks at the clock, so that reading it hardly counts. The
 * call of the operation and the addition are part of the figure.
 */
function measure(what: string, operation: () => number): void {
	const time = time_of_one(() => {
		for (let i = 0; i < 10_000; i++) kept += operation();
		return 10_000;
	});
	console.log(`${what}: ${time.toFixed(1)} ns`);
}

measure("an integer below 1000", () => Random_state.int(random_state, 1000));
measure("a real below 3.5", () => Random_state.float(random_state, 3.5));

for (const size of [1_000, 1_000_000]) {
	const agents = IntCollection.create(0);
	// Only even ids are members: a size of 1000 gives 0, 2 and so on up to 1998.
	for (let id = 0; id < 2 * size; id += 2) IntCollection.add(agents, id);
	const draw = () => IntCollection.random(agents, random_state) ?? 0;
	measure(`one of ${size} agents`, draw);
	measure(`one of ${size} agents, taken out and put back`, () => {
		const id = draw();
		IntCollection.remove(agents, id);
		IntCollection.add(agents, id);
		return id;
	});
}

for (const rules of [2, 10, 1_000, 100_000]) {
	// Rule r has its weight at 2 * r, from 1 to 7 at first; the odd places get none, so a drawn id
	// can be halved to find its rule.
	const activities = Random_tree.create(2 * rules);
	for (let rule = 0; rule < rules; rule++)
		Random_tree.add(activities, 2 * rule, 1 + (rule % 7));
	measure(`one of ${rules} rules, five activities changed`, () => {
		const id = Random_tree.random(activities, random_state);
		for (let i = 0; i < 5; i++) {
			// Steps of 37 spread the changes: of 10 rules, rule 3 leads to 3, 0, 7, 4 and 1. With
			// 2 rules the five changes take turns between both.
			const rule = (id / 2 + i * 37) % rules;
			const weight = Random_tree.find(activities, 2 * rule);
			// Weights climb by 0.3 and fall back to 0.1 once above 9, so they stay positive and
			// bounded however long this runs.
			Random_tree.add(activities, 2 * rule, weight > 9 ? 0.1 : weight + 0.3);
		}
		return Random_tree.total(activities);
	});
}

/**
 * Node 4 goes to 3 by the inclusion, and 3 to 3000 by the placement made anew each time.
 */
const inclusion = Renaming.identity([1, 2]);
Renaming.imperative_add(inclusion, 4, 3);
measure("a pattern of three agents placed by way of another", () => {
	const placement = Renaming.empty();
	for (let node = 1; node < 4; node++)
		Renaming.imperative_add(placement, node, 1000 * node);
	return Renaming.apply(Renaming.compose(inclusion, placement), 4);
});

console.log(kept > 0 ? "" : "Nothing was drawn");
