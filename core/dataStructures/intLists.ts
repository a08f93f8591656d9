/**
 * Many short lists of integers side by side in one table, for millions of them. List i
 * is what stands in `items` from `begins[i]` up to `begins[i + 1]`.
 */
import * as List_util from "./list_util.ts";

export type t = {
	begins: Int32Array;
	items: Int32Array;
	/** The number of lists that are complete. */
	size: number;
	/** Where the next item goes, which belongs to the list after them. */
	end: number;
};

/** There is room for so many before the table has to grow. */
export const create = (lists = 15, items = 64): t => ({
	begins: new Int32Array(lists + 1),
	items: new Int32Array(items),
	size: 0,
	end: 0,
});

export function push(lists: t, item: number): void {
	if (lists.end === lists.items.length)
		lists.items = List_util.with_room(lists.items, lists.end + 1);
	lists.items[lists.end++] = item;
}

/** What comes now belongs to the next list. */
export function close(lists: t): void {
	const size = ++lists.size;
	if (size === lists.begins.length)
		lists.begins = List_util.with_room(lists.begins, size + 1);
	lists.begins[size] = lists.end;
}

/** Takes the last list away. */
export function drop(lists: t): void {
	lists.end = lists.begins[--lists.size];
}

export const get = ({ begins, items }: t, list: number): Int32Array =>
	items.subarray(begins[list], begins[list + 1]);

/** Gives back the room that was kept for more. */
export function trim(lists: t): void {
	lists.begins = lists.begins.slice(0, lists.size + 1);
	lists.items = lists.items.slice(0, lists.end);
}

/**
 * Lists by key. `name_all` names each item with its key; the items of one key keep their
 * order. It is called twice, as the lists are counted first.
 */
export function by_key(
	size: number,
	name_all: (add: (key: number, item: number) => void) => void,
): t {
	// While the items are put in place, each list begins one place later in the table.
	const begins = new Int32Array(size + 2);
	name_all((key) => {
		begins[key + 2]++;
	});
	for (let i = 2; i < begins.length; i++) begins[i] += begins[i - 1];
	const end = begins[size + 1];
	const items = new Int32Array(end);
	name_all((key, item) => {
		items[begins[key + 1]++] = item;
	});
	return { begins, items, size, end };
}
