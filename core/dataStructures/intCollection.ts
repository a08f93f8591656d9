/**
 * A set of small integers from which one is drawn as fast as it is added or
 * removed: the agents that match a pattern, among all agents.
 */
import * as Failure from "./failure.ts";
import * as List_util from "./list_util.ts";
import * as Pp from "./pp.ts";
import * as Random_state from "./random_state.ts";

/**
 * The elements fill the first `size` places of `elts`, in no particular order.
 * `pages` tells for every integer where it is in `elts`, counted from 1, or 0.
 * Stretches without any element share one blank page, so that the set of a rare
 * pattern stays small among a million agents.
 */
export type t = {
	elts: Int32Array;
	size: number;
	readonly pages: Int32Array[];
};

const page_bits = 10;
const page_length = 1 << page_bits;
const last_of_page = page_length - 1;
const blank = new Int32Array(page_length);

export const create = (capacity: number): t => ({
	elts: new Int32Array(capacity),
	size: 0,
	pages: [],
});

export const copy = ({ elts, size, pages }: t): t => ({
	elts: elts.slice(),
	size,
	pages: pages.map((page) => (page === blank ? blank : page.slice())),
});

export const is_empty = (collection: t): boolean => collection.size === 0;

export const size = (collection: t): number => collection.size;

export const mem = (collection: t, element: number): boolean =>
	page_of(collection, element)[element & last_of_page] > 0;

function page_of({ pages }: t, element: number): Int32Array {
	const index = element >>> page_bits;
	return index < pages.length ? pages[index] : blank;
}

export function add(collection: t, element: number): void {
	let page = page_of(collection, element);
	if (page[element & last_of_page] > 0) return;
	if (page === blank) page = open_page(collection, element);
	if (collection.size === collection.elts.length) grow(collection);
	collection.elts[collection.size++] = element;
	page[element & last_of_page] = collection.size;
}

function open_page({ pages }: t, element: number): Int32Array {
	if (!(element >= 0))
		throw new Failure.Invalid_argument(`IntCollection.add: ${element}`);
	const index = element >>> page_bits;
	while (pages.length <= index) pages.push(blank);
	pages[index] = new Int32Array(page_length);
	return pages[index];
}

function grow(collection: t): void {
	const length = Math.max(8, collection.size + 1);
	collection.elts = List_util.with_room(collection.elts, length);
}

/** The last element takes the place of the one that goes. */
export function remove(collection: t, element: number): void {
	const page = page_of(collection, element);
	const place = page[element & last_of_page];
	if (place === 0) return;
	page[element & last_of_page] = 0;
	const { elts, pages } = collection;
	const last = elts[--collection.size];
	if (last === element) return;
	elts[place - 1] = last;
	pages[last >>> page_bits][last & last_of_page] = place;
}

/** Each element is equally likely. */
export const random = (
	{ elts, size }: t,
	random_state: Random_state.t,
): number | undefined =>
	size === 0 ? undefined : elts[Random_state.int(random_state, size)];

export function fold<A>(
	{ elts, size }: t,
	initial: A,
	f: (accumulator: A, element: number) => A,
): A {
	let accumulator = initial;
	for (let place = 0; place < size; place++)
		accumulator = f(accumulator, elts[place]);
	return accumulator;
}

export const print = ({ elts, size }: t): string =>
	size === 0 ? Pp.empty_set : `{ ${elts.subarray(0, size).join(Pp.comma)} }`;
