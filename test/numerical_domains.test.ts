/** What the analyser knows of counters, against lists of all that they may be. */
import { expect, test } from "vitest";
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Intervalles from "../core/Zoze_rep/abstract_domains/intervalles.ts";
import * as Matrix_interval_product from "../core/Zoze_rep/abstract_domains/matrix_interval_product.ts";
import type * as Numerical_domain from "../core/Zoze_rep/abstract_domains/numerical_domain.ts";
import * as Octagon from "../core/Zoze_rep/abstract_domains/octagon.ts";

/**
 * One value for each number. The domains count their numbers from 1, so index 0 of a point is
 * number 1 there.
 */
type point = readonly number[];

/**
 * Indexed by the domains' count from 1: the entries at 1 to 3 go with the three coordinates, and
 * the one at 0 with none.
 */
const limits = [[1], [-2, 0, 1, 4], [0, 3], [-1, 1]];

/** Does the same to both, and answers the points that have been forgotten on the way. */
function lost<value>(
	numbers: Numerical_domain.t<value>,
	seed: number,
): readonly point[] {
	const state = Random_state.make(seed);
	const below = (bound: number) => Random_state.int(state, bound);
	const new_point = () => [below(5) - 2, below(5) - 2, below(5) - 2];
	const first = new_point();
	let points: readonly point[] = [first];
	let value = numbers.point(first);
	for (let step = 0; step < 12; step++) {
		const place = below(3);
		const from = below(6) - 3;
		const range: Intervalles.range = [from, from + below(4)];
		let next: value | undefined = value;
		switch (below(6)) {
			case 0:
				points = points.map((point) => point.with(place, point[place] + from));
				next = numbers.add(value, place + 1, from);
				break;
			case 1:
				// The two ends stand for the whole range: a domain that lost either would be too
				// narrow.
				points = points.flatMap((point) =>
					[range[0], range[1]].map((end) => point.with(place, end)),
				);
				next = numbers.forget(value, place + 1, range);
				break;
			case 2:
				points = points.filter(
					(point) => range[0] <= point[place] && point[place] <= range[1],
				);
				next = numbers.test(value, place + 1, range);
				next = next && numbers.tighten(next);
				break;
			default: {
				const point = new_point();
				points = [...points, point];
				next = numbers.join(value, numbers.point(point), limits);
			}
		}
		// The order matters. With no points left, the domain may answer anything, undefined
		// included. If points remain, undefined claims that nothing is possible, and they all
		// count as lost.
		if (points.length === 0) return [];
		if (next === undefined) return points;
		value = next;
		// A point is looked up by fixing its coordinates one after the other; undefined on the way
		// means that the domain rules it out. The check goes one way: a domain may allow more than
		// the points, but not less.
		const missing = points.filter(
			(point) =>
				point.reduce<value | undefined>(
					(left, x, i) => left && numbers.test(left, i + 1, [x, x]),
					value,
				) === undefined,
		);
		if (missing.length > 0) return missing;
	}
	return [];
}

test("nothing that numbers may be is forgotten", () => {
	for (let seed = 0; seed < 500; seed++)
		expect([
			seed,
			lost(Intervalles, seed),
			lost(Matrix_interval_product, seed),
			lost(Octagon, seed),
		]).toEqual([seed, [], [], []]);
});

test("an octagon knows how far two numbers are apart, and what their sum can be", () => {
	const range = (value: Octagon.t | undefined, variable: number) =>
		value && Octagon.range(value, variable);
	const limits = [[1], [0, 9], [0, 9]];
	// Both points add up to 3, and the octagon keeps that. With the first at 2 or more, the second
	// is at most 1, where separate ranges would still allow 3.
	const sum = Octagon.join(
		Octagon.point([0, 3]),
		Octagon.point([3, 0]),
		limits,
	);
	expect(range(Octagon.test(sum, 1, [2, 9]), 2)).toEqual([0, 1]);
	expect(range(Octagon.test(sum, 2, [0, 0]), 1)).toEqual([3, 3]);
	// The shift moves the sum along, to 13, so a second number of 0 gives 13.
	const moved = Octagon.add(sum, 1, 10);
	expect(range(Octagon.test(moved, 2, [0, 0]), 1)).toEqual([13, 13]);
	// Forgetting cuts the tie between the two, so fixing the second no longer narrows the first.
	const free = Octagon.forget(sum, 1, [-Infinity, 5]);
	expect(range(Octagon.test(free, 2, [0, 0]), 1)).toEqual([-Infinity, 5]);
	expect(Octagon.test(sum, 1, [-5, -1])).toBeUndefined();
});
