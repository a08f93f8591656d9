/*
 * Compares weighted and uniform drawing with plain arrays, sets and maps that hold the same
 * contents. Where a draw can be foretold, a copy of the random state supplies the number first,
 * and the structure must then pick the matching entry. Elsewhere many draws are counted and held
 * against the expected share. Each random state is made from a fixed number, and the order of
 * draws matters, because every draw moves the shared state on.
 */
import { describe, expect, test } from "vitest";
import * as IntCollection from "../core/dataStructures/intCollection.ts";
import * as Random_groups from "../core/dataStructures/random_groups.ts";
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Random_tree from "../core/dataStructures/random_tree.ts";
import * as ValMap from "../core/dataStructures/valMap.ts";

/** The number that the next draw will use; the state stays as it is. */
const next_int = (state: Random_state.t, bound: number): number =>
	Random_state.int(Random_state.copy(state), bound);
/**
 * Must be called before the real draw: once the state has moved on, the copy would give the number
 * after it.
 */
const next_float = (state: Random_state.t, bound: number): number =>
	Random_state.float(Random_state.copy(state), bound);

const sum = (weights: Iterable<number>): number =>
	[...weights].reduce((a, b) => a + b, 0);

describe("a tree of weights", () => {
	const tree_of = (...weights: number[]): Random_tree.t => {
		const tree = Random_tree.create(weights.length);
		weights.forEach((weight, id) => {
			Random_tree.add(tree, id, weight);
		});
		return tree;
	};

	test.each([1, 3, 16, 17, 300, 5000])(
		"of %d ids draws the one whose stretch is hit",
		(capacity) => {
			const state = Random_state.make(capacity);
			const weights = new Array<number>(capacity).fill(0);
			const tree = Random_tree.create(capacity);
			for (let round = 0; round < 20_000; round++) {
				const id = Random_state.int(state, capacity);
				weights[id] = Random_state.int(state, 4);
				Random_tree.add(tree, id, weights[id]);
				// Totals and draws are compared in every hundredth round only, so that many
				// changes pile up between two readings of the tree.
				if (round % 100 > 0) continue;
				// The weights are whole numbers from 0 to 3, so their sums are exact and can be
				// compared without tolerance.
				const total = sum(weights);
				expect(Random_tree.total(tree)).toBe(total);
				if (total === 0) continue;
				let rest = next_float(state, total);
				// Walks along the stretches: with weights 2, 0, 3 and a drawn 2.5, the rest goes
				// 0.5, 0.5, -2.5, and id 2 is hit. Testing for less than zero, not for zero, keeps
				// an id without weight from being hit.
				const hit = weights.findIndex((weight) => {
					rest -= weight;
					return rest < 0;
				});
				expect(Random_tree.random(tree, state)).toBe(hit);
				expect(Random_tree.find(tree, hit)).toBe(weights[hit]);
			}
		},
	);

	test("forgets weights that dwarfed the others", () => {
		const state = Random_state.make(5);
		const tree = tree_of(0.1, 0, 0.2);
		// Next to 1e30, a 0.3 is lost in a floating-point sum. A total kept up by adding and
		// subtracting differences would not find its way back to 0.3 once the large weight is
		// gone.
		for (const [id, weight] of [
			[1, 1e30],
			[1, 1e10],
			[1, 0],
		])
			Random_tree.add(tree, id, weight);
		expect(Random_tree.total(tree)).toBeCloseTo(0.3, 12);
		const drawn = Array.from({ length: 3000 }, () =>
			Random_tree.random(tree, state),
		);
		const share = drawn.filter((id) => id === 2).length / drawn.length;
		// Id 2 holds 0.2 of 0.3. One digit of precision allows a deviation below 0.05, far more
		// than chance brings in 3000 draws.
		expect(share).toBeCloseTo(2 / 3, 1);
		Random_tree.add(tree, 0, 0);
		Random_tree.add(tree, 2, 0);
		expect(Random_tree.total(tree)).toBe(0);
		expect(() => Random_tree.random(tree, state)).toThrow("no weight");
	});

	test("draws infinite weights before all others", () => {
		const state = Random_state.make(1);
		const tree = tree_of(1, Number.POSITIVE_INFINITY, 5, 2);
		// Taken while only id 1 is infinite; the checks on it further down show that later changes
		// to the first tree do not reach it.
		const other = Random_tree.copy(tree);
		Random_tree.add(tree, 2, Number.POSITIVE_INFINITY);
		expect(Random_tree.total(tree)).toBe(Number.POSITIVE_INFINITY);
		// An infinite weight is reported as 0 here, so a caller has to ask is_infinite to tell it
		// from no weight.
		expect(Random_tree.find(tree, 1)).toBe(0);
		const drawn = new Set<number>();
		for (let i = 0; i < 50; i++) drawn.add(Random_tree.random(tree, state));
		// While infinite weights exist, the finite ids 0 and 3 must not turn up, and both infinite
		// ones must.
		expect([...drawn].sort()).toEqual([1, 2]);
		Random_tree.add(tree, 1, 0);
		Random_tree.add(tree, 2, 4);
		expect(Random_tree.is_infinite(tree, 1)).toBe(false);
		expect(Random_tree.total(tree)).toBe(7);
		expect(Random_tree.is_infinite(other, 1)).toBe(true);
		// The first tree is copied into the second, which is larger and keeps what lies beyond: 1
		// + 0 + 4 + 2 from the copy and the fifth 9 make 16.
		expect(
			Random_tree.total(Random_tree.copy_in(tree, tree_of(9, 9, 9, 9, 9))),
		).toBe(16);
		expect(Random_tree.debug_print(other)).toBe(
			"consistent: [0:1.000000, 1:0.000000 infinite, 2:5.000000, 3:2.000000]",
		);
	});

	test("refuses what is no weight and no id", () => {
		const tree = tree_of(1, 2);
		expect(() => Random_tree.add(tree, 0, -1)).toThrow("Negative value");
		expect(() => Random_tree.add(tree, 0, Number.NaN)).toThrow();
		expect(() => Random_tree.add(tree, 2, 1)).toThrow("no id 2");
		expect(() => Random_tree.find(tree, -1)).toThrow("no id -1");
		// The refused calls must leave nothing behind: the total is still 1 + 2.
		expect(Random_tree.total(tree)).toBe(3);
		expect(Random_tree.total(Random_tree.create(0))).toBe(0);
	});
});

test("weights with a common factor are drawn like all others", () => {
	const state = Random_state.make(2);
	const groups = [
		[1, 3, 4],
		[6, 2],
	];
	const all = Random_groups.create(8, groups);
	const weights = new Array<number>(8).fill(0);
	const factors = [0, 0];
	// Ids 0, 5 and 7 are in no group and count with factor 1. A factor of 0 is handled apart,
	// since 0 times infinity would be NaN instead of no weight.
	const real = (id: number): number => {
		const group = groups.findIndex((ids) => ids.includes(id));
		const factor = factors[group] ?? 1;
		return factor === 0 ? 0 : factor * weights[id];
	};
	for (let round = 0; round < 300; round++) {
		const id = Random_state.int(state, 8);
		// The first fifty rounds of each hundred pick finite weights only; the other fifty may
		// pick the infinite one too, so the groups go into and out of that state repeatedly.
		weights[id] = [0, 1, 2, 3, 4, Number.POSITIVE_INFINITY][
			Random_state.int(state, round % 100 < 50 ? 5 : 6)
		];
		const group = groups.findIndex((ids) => ids.includes(id));
		// Inside a group, a weight is stored under its position and not its id: id 2 is number 1
		// of the second group.
		if (group === -1) Random_tree.add(all.tree, id, weights[id]);
		else
			Random_tree.add(
				all.groups[group].weights,
				groups[group].indexOf(id),
				weights[id],
			);
		factors[round % 2] = Random_state.int(state, 3);
		factors.forEach((factor, group) => {
			Random_groups.set_factor(all, group, factor);
		});
		const expected = weights.map((_, id) => real(id));
		const total = sum(expected);
		expect(Random_groups.total(all)).toBe(total);
		expect(
			expected.map((_, id) =>
				Random_groups.is_infinite(all, id)
					? Number.POSITIVE_INFINITY
					: Random_groups.find(all, id),
			),
		).toEqual(expected);
		if (total === 0) continue;
		const draws = 400;
		const hits = expected.map(() => 0);
		for (let i = 0; i < draws; i++) hits[Random_groups.random(all, state)]++;
		const heaviest = Math.max(...expected);
		// With an infinite weight around, the infinite ones share all draws equally and finite
		// ones get none; weight divided by total would give NaN.
		const share = (weight: number): number => {
			if (heaviest < Number.POSITIVE_INFINITY) return weight / total;
			return weight === heaviest
				? 1 / expected.filter((other) => other === heaviest).length
				: 0;
		};
		expected.forEach((weight, id) => {
			const mean = draws * share(weight);
			// Allows five standard deviations of a binomial count. A share of 0.25 means 100 hits,
			// give or take 43. For a share of 0 or 1 the allowance is 0, so an id without weight
			// must not be drawn even once.
			expect(Math.abs(hits[id] - mean)).toBeLessThanOrEqual(
				5 * Math.sqrt(mean * (1 - share(weight))),
			);
		});
	}
});

// Adding a key again replaces its weight: key 2 ends with 3, not 9 or 12. The weights 2, 3 and 5
// then add up to 10.
test("a map of weights draws each key as often as it weighs", () => {
	const map = [
		[2, 9],
		[1, 2],
		[3, 5],
		[2, 3],
	].reduce<ValMap.t>(
		(m, [key, weight]) => ValMap.add(m, key, weight),
		ValMap.empty,
	);
	const state = Random_state.make(3);
	for (let i = 0; i < 100; i++) {
		// Each key stands in the list as often as it weighs, in ascending order, so the foretold
		// number from 0 to 9 is directly the index of the key to be drawn.
		const key = [1, 1, 2, 2, 2, 3, 3, 3, 3, 3][next_int(state, 10)];
		expect(ValMap.random(map, state)).toBe(key);
	}
	expect(() => ValMap.random(ValMap.empty, state)).toThrow("no weight");
});

describe("a collection of integers", () => {
	test("agrees with a set under random changes", () => {
		const state = Random_state.make(1);
		const model = new Set<number>();
		const collection = IntCollection.create(0);
		const ids = [0, 5, 1023, 1024, 1025, 4096, 70_000, 1_000_000];
		for (let round = 0; round < 5000; round++) {
			const id = ids[Random_state.int(state, ids.length)];
			if (Random_state.int(state, 2) === 0) {
				IntCollection.add(collection, id);
				model.add(id);
			} else {
				IntCollection.remove(collection, id);
				model.delete(id);
			}
			expect(IntCollection.size(collection)).toBe(model.size);
			for (const id of ids)
				expect(IntCollection.mem(collection, id)).toBe(model.has(id));
			const drawn = IntCollection.random(collection, state);
			// An empty collection draws undefined, which is right only while the model is empty
			// too.
			expect(drawn === undefined ? model.size === 0 : model.has(drawn)).toBe(
				true,
			);
		}
	});

	test("fills gaps with its last element and draws all alike", () => {
		const collection = IntCollection.create(2);
		expect(IntCollection.print(collection)).toBe("∅");
		for (const id of [5, 7, 9, 7]) IntCollection.add(collection, id);
		const copy = IntCollection.copy(collection);
		// The second 7 was not stored again, so the order is 5, 7, 9. Removing 5 moves the last
		// element, 9, into its place, while the copy made before keeps all three.
		IntCollection.remove(collection, 5);
		expect(IntCollection.print(collection)).toBe("{ 9, 7 }");
		expect(IntCollection.mem(collection, -1)).toBe(false);
		expect(() => IntCollection.add(collection, -1)).toThrow("-1");
		const state = Random_state.make(8);
		const counts = new Map([5, 7, 9].map((id) => [id, 0]));
		for (let i = 0; i < 9000; i++) {
			// A missing draw would be counted under -1 and give the map a fourth key, which the
			// check of its size then catches.
			const id = IntCollection.random(copy, state) ?? -1;
			counts.set(id, (counts.get(id) ?? 0) + 1);
		}
		expect(counts.size).toBe(3);
		// Each of three ids expects 3000 of 9000 draws with a standard deviation of about 45, so
		// 200 leaves room for chance but not for a bias of a tenth.
		for (const count of counts.values())
			expect(Math.abs(count - 3000)).toBeLessThan(200);
	});
});
