/*
 * Checks the small helpers for lists, numbers and names with plain values, mostly by comparing a
 * result with a literal. Each test stands alone, and none needs a model or a run. Where a helper
 * takes functions, the tests pass in simple ones whose results show how often and in which order
 * they were called.
 */
import { expect, test } from "vitest";
import * as List_util from "../core/dataStructures/list_util.ts";
import * as Tools from "../core/dataStructures/tools.ts";

const numbers = (a: number, b: number) => a - b;

// 7 to the power of 31 is far beyond what a double holds exactly, so the expected value is worked
// out with BigInt and then wrapped to a signed 32-bit integer.
test.each([
	[5, 0, 1],
	[2, 2, 2],
	[2, 3, 8],
	[2, 5, 16],
	[2, 7, 128],
	[7, 31, Number(BigInt.asIntN(32, 7n ** 31n))],
])("pow(%i, %i) always mixes to %i", (base, exponent, result) => {
	expect(Tools.pow(base, exponent)).toBe(result);
});

test("greatest common divisors and least common multiples", () => {
	expect(Tools.gcd_2(-12, 18)).toBe(6);
	expect(Tools.gcd_2(0, 0)).toBe(0);
	expect(Tools.lcm([4, 6, 10])).toBe(60);
});

test("neighbours form intervals", () => {
	const holds = (n: number) => n % 2 === 0 || n === 3;
	// From 1 to 6 the predicate holds for 2, 3, 4 and 6. The gap at 5 ends the first interval, and
	// the lone 6 becomes an interval with equal ends.
	expect(Tools.get_interval_list(1, 6, holds)).toEqual([
		[2, 4],
		[6, 6],
	]);
});

test("the smallest class that both sides have", () => {
	const pick = (a: readonly string[], b: readonly string[]) =>
		Tools.array_min_equal_not_null(
			a.map((word) => [...word]),
			b.map((word) => [...word]),
		);
	// Classes go by length. Length 1 has two words on either side and wins over length 2, and the
	// empty lists are passed over while a longer class fits.
	expect(pick(["", "ab", "c", "d"], ["", "xy", "z", "t"])).toEqual([
		["c"],
		["z"],
	]);
	// One side has two words of length 1 and the other has one, so the sizes differ and no class
	// matches.
	expect(pick(["a", "b"], ["x", "yz"])).toBeUndefined();
	expect(pick([""], [""])).toEqual([[], []]);
});

test("equal elements are counted together", () => {
	const product = (a: number, b: number) => a * b;
	const power = (n: number) => 10 ** n;
	// 1 occurs once and 2 twice, so the result is 10 * 100.
	expect(
		Tools.get_product_image_occ([2, 1, 2], numbers, 1, product, power),
	).toBe(1000);
	const seen: string[] = [];
	const note = (a: number, b: number) => seen.push(`${a}/${b}`);
	Tools.get_product_image_occ_2(
		[3, 1, 1],
		[2, 3, 4],
		numbers,
		0,
		product,
		note,
	);
	// Elements come in ascending order with their counts on both sides: 1 gives 2/0, 2 gives 0/1,
	// 3 gives 1/1. The 4, beyond the end of the first list, gets no call.
	expect(seen).toEqual(["2/0", "0/1", "1/1"]);
	expect(Tools.remove_double_elements([2, 1, 2, 3], numbers)).toEqual([
		3, 2, 1,
	]);
});

test("every order is visited, the first chosen element last", () => {
	const orders = (word: string) =>
		Tools.fold_over_permutations([...word], [], (acc: string[], order) => [
			...acc,
			order.join(""),
		]);
	expect(orders("abc")).toEqual(["cba", "bca", "cab", "acb", "bac", "abc"]);
	expect(orders("")).toEqual([""]);
});

test("a merge gives back the list that holds everything", () => {
	const all = [1, 3, 5];
	// toBe compares identity: no new list is built when one argument already holds everything.
	expect(List_util.merge_uniq(all, [3, 5], numbers)).toBe(all);
	expect(List_util.merge_uniq([3], all, numbers)).toBe(all);
	expect(List_util.merge_uniq([1, 4], [1, 2, 6], numbers)).toEqual([
		1, 2, 4, 6,
	]);
	const [mine, other] = [{ n: 1 }, { n: 1 }];
	const by_n = (a: { n: number }, b: { n: number }) => a.n - b.n;
	// Of two equal elements the one from the first list stays. Only identity can show that, as
	// both look alike.
	expect(List_util.merge_uniq([mine], [other, { n: 2 }], by_n)[0]).toBe(mine);
});

test.each(["", "_", "1a", "a-b", "do", "inf", "é", "a\n"])(
	"the name %j needs quotes",
	(name) => {
		expect(Tools.not_an_id(name)).toBe(true);
	},
);

test.each(["_a", "A1", "x_y", "done", "__"])(
	"the name %s needs none",
	(name) => {
		expect(Tools.not_an_id(name)).toBe(false);
	},
);

test.each([
	[[], "snap.json"],
	[["snap.json"], "snap_12.json"],
	[["snap.json", "snap_12.json"], "snap_12~0.json"],
	[["snap.json", "snap_12.json", "snap_12~0.json"], "snap_12~1.json"],
])("where %j are taken, the next file is %s", (taken, free) => {
	const is_taken = (file: string) => taken.includes(file as never);
	// An ending that the name already has is replaced, so all three spellings lead to the same
	// file.
	for (const name of ["snap", "snap.json", "snap.txt"])
		expect(Tools.find_available_name(name, is_taken, "12", ".json")).toBe(free);
	expect(Tools.find_available_name("snap.json", is_taken, "12")).toBe(free);
});

test("numbers of files that were given out are not tried again", () => {
	// The map outlives the generators. Each call starts a new one, yet the second call goes on
	// with ~1 because the map remembers that ~0 was given out.
	const numbers = new Map<string, number>();
	const third = () => {
		const names = Tools.possible_names("snap.json", "12", ".json", numbers);
		return [names.next(), names.next(), names.next()][2].value;
	};
	expect([third(), third()]).toEqual(["snap_12~0.json", "snap_12~1.json"]);
});
