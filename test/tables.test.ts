/*
 * Pins down how three small containers behave at their limits: a growing table, a queue that is
 * never changed in place, and a cache of limited size.
 */
import { expect, test } from "vitest";
import * as Cache from "../core/dataStructures/cache.ts";
import * as DynArray from "../core/dataStructures/dynArray.ts";
import * as Failure from "../core/dataStructures/failure.ts";
import * as Fifo from "../core/dataStructures/fifo.ts";
import * as Mods from "../core/dataStructures/mods.ts";

test("a table grows with its default, and a copy goes its own way", () => {
	const table = DynArray.create(1, "-");
	DynArray.set(table, 3, "x");
	const copy = DynArray.copy(table);
	DynArray.set(copy, 0, "y");
	expect(table.slots).toEqual(["-", "-", "-", "x"]);
	expect(DynArray.get(copy, 0)).toBe("y");
	// Setting slot 3 has made four slots, so 4 is the first index beyond the end.
	for (const index of [-1, 4])
		expect(() => DynArray.get(table, index)).toThrow(Failure.Not_found);
});

test("a queue gives back the oldest element, and stays what it was", () => {
	let queue: Fifo.t<number> = Fifo.push(Fifo.push(Fifo.empty, 1), 2);
	const full = queue;
	const popped: (number | undefined)[] = [];
	// Pops and pushes take turns, then three pops empty the queue; the last finds nothing and
	// gives undefined.
	for (const pushed of [3, 4, undefined, undefined, undefined]) {
		const [rest, oldest] = Fifo.pop(queue);
		popped.push(oldest);
		queue = pushed === undefined ? rest : Fifo.push(rest, pushed);
	}
	expect(popped).toEqual([1, 2, 3, 4, undefined]);
	expect(Fifo.is_empty(queue)).toBe(true);
	expect(Fifo.pop(full)[1]).toBe(1);
});

test.each([
	[1, "abbd", "d"],
	[2, "abcbd", "cd"],
	[3, "abcadeaa", "ade"],
	[undefined, "cabc", "abc"],
])("a cache of size %j that gets %s remembers %s", (size, keys, remembered) => {
	// Adding a key again doesn't renew it: in "abcbd" with size 2, b is still the older one when d
	// comes, so c and d remain. The fold goes by key, not by age.
	const Keys = Cache.Make({ compare: Mods.string_compare, print: String });
	const cache = Keys.create(size);
	for (const key of keys) Keys.add(cache, key);
	expect(Keys.fold(cache, "", (text, key) => text + key)).toBe(remembered);
	// The last key counts even if it was already there.
	expect(Keys.last(cache)).toBe(keys.at(-1));
});
