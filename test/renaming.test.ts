/*
 * Checks finite maps from number to number through small examples: lookup, adding, inverse,
 * composition, cycles, printing and JSON. The tests share only a helper that builds a map from
 * pairs. Since some operations change a map in place, the order of calls within a test matters.
 */
import { expect, test } from "vitest";
import * as Json from "../core/dataStructures/json.ts";
import * as Renaming from "../core/dataStructures/renaming.ts";

/**
 * The pairs go in without a look at the outcome, so callers must not repeat a source or an image
 * by accident.
 */
const renaming = (...pairs: (readonly [number, number])[]): Renaming.t => {
	const made = Renaming.empty();
	for (const [source, image] of pairs)
		Renaming.unsafe_imperative_add(made, source, image);
	return made;
};

test("numbers have the images they were given, and no others", () => {
	const made = renaming([3, 1], [0, 4]);
	expect([0, 1, 3].map((x) => Renaming.find(made, x))).toEqual([4, -1, 1]);
	// 1 and 4 are images here, not sources, so a lookup in the wrong direction would show.
	for (const source of [1, 4, 100, -1])
		expect(() => Renaming.apply(made, source)).toThrow(Renaming.Unmapped);
	expect(Renaming.image(made)).toEqual([1, 4]);
	// The image of the smallest source, 0, not the smallest image and not the pair added first.
	expect(Renaming.first_image(made)).toBe(4);
	expect(Renaming.to_list(Renaming.identity([5, 3]))).toEqual([
		[3, 3],
		[5, 5],
	]);
});

test("no image is given twice", () => {
	const made = renaming([0, 5]);
	expect(Renaming.add(made, 1, 5)).toBeUndefined();
	expect(Renaming.to_list(made)).toEqual([[0, 5]]);
	expect(Renaming.to_list(Renaming.add(made, 1, 4) ?? made)).toHaveLength(2);
	// The answer false does not undo the change: 1->5 now stands beside 0->5, which is why the
	// inverse fails next.
	expect(Renaming.imperative_add(made, 1, 5)).toBe(false);
	expect(() => Renaming.inverse(made)).toThrow(Renaming.NotBijective);
	expect(() => Renaming.imperative_add(made, 0, 6, true)).toThrow(
		Renaming.Clashing,
	);
	// Without the last argument the new image replaces the old one. With 0->6 and 1->5 the images
	// differ again, and an inverse exists.
	expect(Renaming.imperative_add(made, 0, 6)).toBe(true);
	expect(Renaming.to_list(Renaming.inverse(made))).toEqual([
		[5, 1],
		[6, 0],
	]);
	expect(() => Renaming.imperative_add(made, -1, 2)).toThrow("-1");
});

test("renamings follow one another", () => {
	const second = renaming([2, 7], [0, 3]);
	const both = Renaming.compose(renaming([1, 2], [4, 0]), second);
	expect(Renaming.to_list(both)).toEqual([
		[1, 7],
		[4, 3],
	]);
	const same = Renaming.identity([0, 2]);
	expect(Renaming.compose(same, second)).toBe(second);
	// The last argument asks for a map that can be changed without touching `second`.
	const extended = Renaming.compose(same, second, true);
	Renaming.imperative_add(extended, 1, 1);
	expect(Renaming.mem(second, 1)).toBe(false);
	expect(Renaming.apply(extended, 2)).toBe(7);
});

test("a cycle ends where it should", () => {
	const cycle = Renaming.cyclic_permutation_from_list;
	// The cycle closes at 3, so the 4 after it is left out.
	expect(Renaming.print(cycle(3, [1, 2, 3, 4]))).toBe("1->2, 2->3, 3->1");
	expect(Renaming.print_full(cycle(1, [1, 2]))).toBe("[, 1]");
	expect(() => cycle(1, [])).toThrow("cyclic_permutation_from_list");
	expect(() => cycle(5, [1, 2])).toThrow("5");
});

test("JSON lists the largest number first and is checked", () => {
	const made = renaming([0, 2], [1, 0]);
	const json = Renaming.codec.to_json(made);
	expect(Json.to_string(json)).toBe("[[1,0],[0,2]]");
	expect(Renaming.codec.of_json(json)).toEqual(made);
	for (const wrong of ["null", "[1]", "[[1]]", "[[1,2.0]]", "[[0,1],[2,1]]"])
		expect(() => Renaming.codec.of_json(Json.of_string(wrong))).toThrow(
			Json.Type_error,
		);
});
