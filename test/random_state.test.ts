import { expect, test } from "vitest";
import * as Random_state from "../core/dataStructures/random_state.ts";

const draws = 30_000;

const mean = (draw: () => number): number => {
	let sum = 0;
	for (let i = 0; i < draws; i++) sum += draw();
	return sum / draws;
};

test.each([1, 2, 7, 1000, 3 * 2 ** 28, 2 ** 30, 3 * 2 ** 30, 3 * 2 ** 51])(
	"integers below %d are evenly spread",
	(bound) => {
		const state = Random_state.make(bound);
		const thirds = [0, 0, 0];
		const average = mean(() => {
			const value = Random_state.int(state, bound);
			if (!Number.isInteger(value)) throw new Error(`${value}`);
			thirds[Math.floor((value / bound) * 3)]++;
			return value;
		});
		expect(Math.abs(average / bound - (bound - 1) / bound / 2)).toBeLessThan(
			0.01,
		);
		if (bound > 7)
			for (const third of thirds)
				expect(Math.abs(third / draws - 1 / 3)).toBeLessThan(0.015);
	},
);

test("no integer lies below 0 or NaN", () => {
	const state = Random_state.make(1);
	for (const bound of [0, -3, Number.NaN, 2 ** 54])
		expect(() => Random_state.int(state, bound)).toThrow("below");
});

test("neighbouring seeds begin with unrelated numbers", () => {
	let seed = 0;
	let last = 0;
	const first = () => Random_state.float(Random_state.make(seed++), 1);
	expect(mean(first)).toBeCloseTo(0.5, 1);
	const product = mean(() => {
		const before = last;
		last = first() - 0.5;
		return before * last;
	});
	expect(Math.abs(product)).toBeLessThan(0.003);
	const starts = [0, 1, -1, 2 ** 32, 2 ** 40, [1, 2], [2, 1], []].map((seed) =>
		Random_state.float(Random_state.make(seed), 1),
	);
	expect(new Set(starts).size).toBe(starts.length);
});

test("a seed gives the same numbers for ever, and a copy goes on alike", () => {
	const state = Random_state.make(42);
	const numbers = [1, 2, 3].map(() => Random_state.int(state, 1_000_000));
	expect(numbers).toMatchInlineSnapshot(`
		[
		  755397,
		  95522,
		  817657,
		]
	`);
	const copy = Random_state.copy(state);
	expect(Random_state.float(copy, 8)).toBe(Random_state.float(state, 8));
	Random_state.float(copy, 8);
	expect(Random_state.float(copy, 8)).not.toBe(Random_state.float(state, 8));
});

test("waiting times are exponential, far into the tail", () => {
	const state = Random_state.make(3);
	const count = 2_000_000;
	const marks = [0.001, 0.1, 0.5, 1, 2, 4, 7, 8, 9, 11];
	const longer = marks.map(() => 0);
	for (let i = 0; i < count; i++) {
		const time = Random_state.waiting_time(state);
		for (let k = 0; k < marks.length && time > marks[k]; k++) longer[k]++;
	}
	marks.forEach((mark, k) => {
		const chance = Math.exp(-mark);
		const deviation = Math.sqrt((chance * (1 - chance)) / count);
		expect(Math.abs(longer[k] / count - chance)).toBeLessThan(3 * deviation);
	});
});
