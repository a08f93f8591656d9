/*
 * Tests the sets and maps built on balanced trees against plain arrays and the native Map. Two
 * long random tests keep a pool of trees, apply a drawn operation to members of it, compare the
 * result with the plain model and put it back, so that later rounds work on trees shaped by
 * earlier ones. The shorter tests fix what a random comparison leaves open, such as drawing order,
 * warnings, interruption, JSON and projections.
 */
import { describe, expect, test } from "vitest";
import * as Failure from "../core/dataStructures/failure.ts";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Mods from "../core/dataStructures/mods.ts";
import * as SetMap from "../core/dataStructures/setMap.ts";
import * as Stop from "../core/dataStructures/stop.ts";
import { below } from "./site_graphs.ts";

const { Set: Ints, Map: Int_map } = Mods.IntSetMap;

type ints = SetMap.set<number>;
type texts = SetMap.map<number, string>;

const set = (...elements: number[]): ints =>
	elements.reduce((s, x) => Ints.add(s, x), Ints.empty);

const map = (bindings: Iterable<readonly [number, string]>): texts =>
	[...bindings].reduce<texts>(
		(m, [key, data]) => Int_map.add(m, key, data),
		Int_map.empty,
	);

/** Whether sizes, heights and order are right at every node. */
function check(tree: SetMap.map<number, unknown>, tolerance: number): void {
	// Height 0 is the empty tree, where the recursion ends.
	if (tree.height === 0) return;
	const { left, right, key } = tree;
	check(left, tolerance);
	check(right, tolerance);
	// The heights are tested before the keys are asked for, so a key is taken from non-empty
	// subtrees only. The tolerance is how far the heights of two siblings may lie apart.
	const sound =
		tree.size === left.size + right.size + 1 &&
		tree.height === Math.max(left.height, right.height) + 1 &&
		Math.abs(left.height - right.height) <= tolerance &&
		(left.height === 0 || (Int_map.max_key(left) ?? 0) < key) &&
		(right.height === 0 || (Int_map.choose_binding(right)?.[0] ?? 0) > key);
	if (!sound) throw new Error(`Unsound at ${key}`);
}

test("sets agree with sorted arrays under random operations", () => {
	const draw = below(1);
	const model = (s: ints): readonly number[] => Ints.elements(s);
	const pool: ints[] = [Ints.empty];
	for (let round = 0; round < 20_000; round++) {
		const s1 = pool[draw(pool.length)];
		const s2 = pool[draw(pool.length)];
		const [m1, m2] = [model(s1), model(s2)];
		const x = draw(60);
		const error: string[] = [];
		const warn = (problem: string) => error.push(problem);
		const both = m1.filter((y) => m2.includes(y));
		const only1 = m1.filter((y) => !m2.includes(y));
		const all = [...only1, ...m2].sort((a, b) => a - b);
		const less = m1.filter((y) => y < x);
		const greater = m1.filter((y) => y > x);
		const is_even = (y: number): boolean => y % 2 === 0;
		// The cases are functions, so just the drawn one is carried out. Concat and join rely on
		// their order: what stands on the left must be below x and what stands on the right above
		// it. A disjoint union of overlapping sets gives no set, and s1 then takes its place on
		// both sides of the comparison.
		const cases: readonly (() => readonly [ints, readonly number[]])[] = [
			() => [Ints.union(s1, s2), all],
			() => [Ints.inter(s1, s2), both],
			() => [Ints.diff(s1, s2), only1],
			() => [Ints.split(s1, x).less, less],
			() => [Ints.split(s1, x).greater, greater],
			() => [Ints.concat(set(...less), set(...greater)), [...less, ...greater]],
			() => [
				Ints.join(set(...less), x, set(...greater)),
				model(Ints.add(s1, x)),
			],
			() => [Ints.filter(s1, is_even), m1.filter(is_even)],
			() => [Ints.partition(s1, is_even)[1], m1.filter((y) => !is_even(y))],
			() => [Ints.disjoint_union(s1, s2) ?? s1, both.length > 0 ? m1 : all],
			() => [
				Ints.remove_while_testing_existence(s1, x).set,
				[...less, ...greater],
			],
		];
		const [result, expected] = cases[draw(cases.length)]();
		expect(model(result)).toEqual(expected);
		expect(error).toEqual([]);

		const there = m1.includes(x);
		const added = Ints.add_with_logs(warn, result, x);
		const present = expected.includes(x);
		// An addition or removal that changes nothing must hand back the very same tree, not an
		// equal copy.
		expect(added === result).toBe(present);
		expect(error).toEqual(present ? ["already an element"] : []);
		expect(Ints.mem(s1, x)).toBe(there);
		expect(Ints.remove(s1, x) === s1).toBe(!there);
		expect(Ints.subset(s1, s2)).toBe(only1.length === 0);
		check(added, 2);
		// While the pool has fewer than 30 trees, its length as index appends: with 12 trees the
		// new one gets place 12. At 30 the remainder is 0, so place 0 is overwritten and the pool
		// stops growing. The other branch replaces one of the first eight.
		pool[draw(2) === 0 || pool.length < 8 ? pool.length % 30 : draw(8)] = added;
	}
});

describe("sets", () => {
	test("an element is drawn by its number: left, right, root", () => {
		const s = set(1, 2, 3, 4, 5, 6);
		// The bound handed to the drawing function must be the size of the set; with another bound
		// the stub answers -1 and the expected list is missed.
		const drawn = [0, 1, 2, 3, 4, 5].map((number) =>
			Ints.random(s, (bound) => (bound === 6 ? number : -1)),
		);
		// Adding 1 to 6 in turn leaves 2 at the root, 1 on its left and 4 on its right, with 3 and
		// 5 below 4 and 6 below 5. Taking left, right, then root gives this order.
		expect(drawn).toEqual([1, 3, 6, 5, 4, 2]);
		const draw = (): number => expect.fail("nothing to draw from");
		expect(Ints.random(Ints.empty, draw)).toBeUndefined();
	});

	// The first differing element decides, not the size: 3 against 2 makes [1, 3] the greater. A
	// set that runs out first is the smaller one.
	test.each([
		[[], [], 0],
		[[1, 2], [1, 2, 3], -1],
		[[1, 3], [1, 2, 3], 1],
		[[3, 1, 2], [1, 2, 3], 0],
	])("%j against %j is %i", (a, b, order) => {
		expect(Ints.compare(set(...a), set(...b))).toBe(order);
	});

	test("misuse is reported, and the operation goes on", () => {
		const error: string[] = [];
		const warn = (problem: string) => error.push(problem);
		const s = set(1, 2, 3);
		expect(Ints.remove_with_logs(warn, s, 4)).toBe(s);
		expect(Ints.min_elt_with_logs(warn, Ints.empty)).toBeUndefined();
		expect(Ints.remove_min_elt_with_logs(warn, Ints.empty)).toBe(Ints.empty);
		expect(Ints.join_with_logs(warn, Ints.empty, 2, s)).toBe(s);
		const add = (s: ints, x: number) => Ints.add_with_logs(warn, s, x);
		// The 3 is added to the larger set, which has it already. That explains the last warning
		// and why s itself comes back.
		expect(Ints.union_gen(set(3), s, add)).toBe(s);
		expect(error).toEqual([
			"not an element",
			"empty set",
			"empty set",
			"already an element",
			"already an element",
		]);
	});
});

test("maps agree with the language's own under random operations", () => {
	const draw = below(2);
	const pool: texts[] = [Int_map.empty];
	// A native Map leaves an overwritten key at its old place, so merged bindings have to be
	// sorted before they are compared.
	const sorted = (m: Iterable<readonly [number, string]>) =>
		[...m].sort(([a], [b]) => a - b);
	for (let round = 0; round < 10_000; round++) {
		const m1 = pool[draw(pool.length)];
		const m2 = pool[draw(pool.length)];
		const b1 = Int_map.bindings(m1);
		const b2 = Int_map.bindings(m2);
		const [plain1, plain2] = [new Map(b1), new Map(b2)];
		const key = draw(60);
		const data = "abc"[draw(3)];
		const error: string[] = [];
		const warn = (problem: string) => error.push(problem);
		const cases: readonly (() => readonly [
			texts,
			Iterable<readonly [number, string]>,
		])[] = [
			() => [Int_map.update(m1, m2), new Map([...b1, ...b2])],
			() => [Int_map.map2(m1, m2, (a) => a), new Map([...b2, ...b1])],
			() => [
				Int_map.diff(m1, m2)[0],
				b1.filter(([k, d]) => plain2.get(k) !== d),
			],
			() => [
				Int_map.diff(m1, m2)[1],
				b2.filter(([k, d]) => plain1.get(k) !== d),
			],
			() => [Int_map.split(m1, key).less, b1.filter(([k]) => k < key)],
			() => [Int_map.split(m1, key).greater, b1.filter(([k]) => k > key)],
			() => [Int_map.pop(m1, key)[1], b1.filter(([k]) => k !== key)],
		];
		const [result, expected] = cases[draw(cases.length)]();
		expect(Int_map.bindings(result)).toEqual(sorted(expected));

		// For a shared key, the datum that a union takes depends on the heights of the two trees.
		// Only the size and the origin of the data can be checked here.
		const united = Int_map.union(m1, m2);
		expect(united.size).toBe(new Map([...plain1, ...plain2]).size);
		const is_from_either = (k: number, d: string): boolean =>
			plain1.get(k) === d || plain2.get(k) === d;
		expect(Int_map.for_all(united, is_from_either)).toBe(true);

		expect(Int_map.find_option(m1, key)).toBe(plain1.get(key));
		expect(Int_map.remove(m1, key) === m1).toBe(!plain1.has(key));
		expect(error).toEqual([]);
		const added = Int_map.add_with_logs(warn, result, key, data);
		expect(Int_map.find_option(added, key)).toBe(data);
		const present = Int_map.mem(result, key);
		expect(error).toEqual(present ? ["the key is already bound"] : []);
		// With 60 possible keys the heights of siblings cannot differ by 60, so this checks sizes,
		// heights and order but leaves balance open.
		check(added, 60);
		pool[draw(2) === 0 || pool.length < 8 ? pool.length % 30 : draw(8)] = added;
	}
});

describe("maps", () => {
	const abc = map([
		[1, "a"],
		[2, "b"],
		[3, "c"],
	]);
	const other = map([
		[2, "B"],
		[4, "D"],
	]);

	test("the higher map cuts the other, whose datum a union takes", () => {
		const one = map([[2, "x"]]);
		expect(Int_map.find_option(Int_map.union(one, map([[2, "y"]])), 2)).toBe(
			"y",
		);
		// The map with three keys is the higher one on either side, so the datum of the lower map,
		// x, is kept both times. At equal heights the second map's datum is taken, as in the case
		// above.
		expect(Int_map.find_option(Int_map.union(one, abc), 2)).toBe("x");
		expect(Int_map.find_option(Int_map.union(abc, one), 2)).toBe("x");
	});

	test("a key may be bound to nothing", () => {
		const nothing = Int_map.add(Int_map.empty, 1, undefined);
		expect(Int_map.mem(nothing, 1)).toBe(true);
		// The default is for a missing key only; a key bound to undefined gives undefined, not x.
		expect(
			Int_map.find_default(
				nothing as SetMap.map<number, string | undefined>,
				1,
				"x",
			),
		).toBeUndefined();
		expect(Int_map.union(nothing, nothing).size).toBe(1);
	});

	test("walks over two maps, or a set and a map, go by increasing keys", () => {
		const only = (side: string) => (acc: string, key: number, d: string) =>
			`${acc} ${side}${key}${d}`;
		const both = (acc: string, key: number, d1: string, d2: string) =>
			`${acc} =${key}${d1}${d2}`;
		const keys = set(5, 3, 1);
		// Key 5 is in the set but not in the map: fold_restriction passes over it, while
		// fold_elements hands it to its last function. The sparse fold visits just the shared key
		// 2.
		expect([
			Int_map.fold2(abc, other, "", both, only("<"), only(">")),
			Int_map.fold2_sparse(abc, other, "", both),
			Int_map.fold_restriction(abc, keys, "", only("&")),
			Int_map.fold_elements(
				abc,
				keys,
				"",
				only("&"),
				(acc, key) => `${acc} ${key}?`,
			),
		]).toEqual([" <1a =2bB <3c >4D", " =2bB", " &1a &3c", " &1a &3c 5?"]);
	});

	test("misuse is reported, and the operation goes on", () => {
		const error: string[] = [];
		const warn = (problem: string) => error.push(problem);
		expect(Int_map.remove_with_logs(warn, abc, 4)).toBe(abc);
		expect(Int_map.find_option_with_logs(warn, abc, 4)).toBeUndefined();
		expect(Int_map.find_default_with_logs(warn, abc, 4, "z")).toBe("z");
		// Bindings found on one side are kept as they are, and the whole walk adds a single
		// warning to the three from looking for key 4.
		const zipped = Int_map.map2z_with_logs(warn, abc, other, (a, b) => a + b);
		expect(Int_map.print(zipped, (d) => d)).toBe("1: a, 2: bB, 3: c, 4: D");
		expect(error).toEqual(Array(4).fill("the key is not bound"));
	});

	test("native sets are told apart by what they hold", () => {
		const one = (...x: number[]) =>
			Int_map.add(Int_map.empty, 1, new Set(x)) as SetMap.map<number, unknown>;
		expect(Int_map.diff(one(1, 2), one(2, 1))[0].size).toBe(0);
		expect(Int_map.diff(one(1, 2), one(1, 3))[0].size).toBe(1);
	});

	test("a walk ends where it is stopped or broken off", () => {
		const walk = (second: (acc: string) => Stop.t<string, number>) =>
			Int_map.fold_with_interruption(
				abc,
				"",
				(acc: string, key, data: string) =>
					key === 2 ? second(acc) : Stop.continue_with(acc + data),
			);
		expect(walk((acc) => Stop.stop_with(acc.length))).toEqual(
			Stop.stop_with(1),
		);
		expect(walk(Stop.continue_with)).toEqual(Stop.continue_with("ac"));
		// The result is a function, which can be called for its value or given to toThrow. Break
		// ends the walk with what was gathered before key 2, here "a"; another exception passes
		// through.
		const breaking = (exception: Error) => () =>
			walk(() => {
				throw exception;
			});
		expect(breaking(new Stop.Break())()).toEqual(Stop.continue_with("a"));
		expect(breaking(new Failure.Not_found())).toThrow(Failure.Not_found);
	});

	test("a map is a JSON list of its bindings", () => {
		const codec = Int_map.codec(JsonUtil.int, JsonUtil.string, {
			lab_key: "id",
		});
		const text = '[{"id":2,"value":"B"},{"id":4,"value":"D"}]';
		expect(JsonUtil.string_of_write(other, codec)).toBe(text);
		// Replacing the first 4 gives both entries the key 2, and the later one wins.
		const repeated = text.replace("4", "2");
		const read = JsonUtil.read_of_string(repeated, codec);
		expect(Int_map.bindings(read)).toEqual([[2, "D"]]);
		expect(() => codec.of_json(null)).toThrow(Json.Type_error);
		expect(() => codec.of_json([1])).toThrow(Json.Type_error);
	});
});

test("pairs and texts have their order and their text", () => {
	const { Int2SetMap, StringSetMap } = Mods;
	const pairs = [
		[2, 1],
		[1, 5],
		[2, 0],
	] as const;
	const of_pairs = pairs.reduce(
		(s, pair) => Int2SetMap.Set.add(s, pair),
		Int2SetMap.Set.empty,
	);
	expect(Int2SetMap.Set.print(of_pairs)).toBe("(1, 5), (2, 0), (2, 1)");
	const words = ["b", "\u{1f600}", "\uffee", "ab", "a", ""];
	const of_words = words.reduce(
		(s, word) => StringSetMap.Set.add(s, word),
		StringSetMap.Set.empty,
	);
	expect(StringSetMap.Set.elements(of_words)).toEqual(
		words.sort((a, b) => Buffer.compare(Buffer.from(a), Buffer.from(b))),
	);
});

test("projections merge what falls together, in the order of the old keys", () => {
	const { IntSetMap, StringSetMap } = Mods;
	const { proj_map, partition_set, proj_set } = SetMap.Proj(
		IntSetMap,
		StringSetMap,
	);
	const parity = (x: number): string => (x % 2 === 0 ? "even" : "odd");
	const m = map([
		[3, "c"],
		[2, "b"],
		[1, "a"],
	]);
	const seen: string[] = [];
	const merge = (previous: string, d: string) => {
		seen.push(d);
		return `${previous}+${d}`;
	};
	// The start value "0" is used afresh for each new key: 2 gives 0+b, while 1 and 3 fall
	// together as 0+a+c.
	const merged = proj_map(m, parity, "0", merge);
	expect(StringSetMap.Map.print(merged, (d) => d)).toBe(
		"even: 0+b, odd: 0+a+c",
	);
	expect(seen).toEqual(["a", "b", "c"]);
	const s = set(4, 3, 2, 1);
	expect(StringSetMap.Set.print(proj_set(s, parity))).toBe("even, odd");
	expect(StringSetMap.Map.print(partition_set(s, parity), Ints.print)).toBe(
		"even: 2, 4, odd: 1, 3",
	);
	const { proj2 } = SetMap.Proj2(IntSetMap, StringSetMap, IntSetMap);
	const third = (x: number): number => Math.trunc(x / 3);
	// The parity chooses the outer key and a third the inner one. 1 and 3 are both odd, but their
	// thirds are 0 and 1, so their lengths are not added up.
	const groups = proj2(m, parity, third, 0, (sum, d: string) => sum + d.length);
	const print = (group: SetMap.map<number, number>) =>
		`{${Int_map.print(group, String)}}`;
	expect(StringSetMap.Map.print(groups, print)).toBe(
		"even: {0: 1}, odd: {0: 1, 1: 1}",
	);
});
