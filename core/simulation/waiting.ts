/** Small numbers that wait for something to be done about them, each listed once. */
import * as List_util from "../dataStructures/list_util.ts";

/**
 * Keeps a growing list of distinct numbers beside a flag for each number, so that adding one twice
 * costs a single lookup and changes nothing.
 */
export type t = {
	items: Int32Array;
	length: number;
	is_listed: Uint8Array;
};

export const create = (size: number): t => ({
	items: new Int32Array(size),
	length: 0,
	is_listed: new Uint8Array(size),
});

export function add(waiting: t, id: number): void {
	if (id >= waiting.is_listed.length) grow(waiting, id);
	if (waiting.is_listed[id] === 1) return;
	waiting.is_listed[id] = 1;
	waiting.items[waiting.length++] = id;
}

function grow(waiting: t, id: number): void {
	const { is_listed } = waiting;
	waiting.items = List_util.with_room(waiting.items, id + 1);
	// Both arrays keep one length, so the test in `add` covers both.
	waiting.is_listed = new Uint8Array(waiting.items.length);
	waiting.is_listed.set(is_listed);
}

export function clear(waiting: t): void {
	const { items, is_listed } = waiting;
	// Only listed flags are reset, so the cost follows the entries, not the capacity.
	for (let i = 0; i < waiting.length; i++) is_listed[items[i]] = 0;
	waiting.length = 0;
}
