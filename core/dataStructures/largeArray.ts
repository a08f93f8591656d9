/**
 * Arrays of a fixed length. Those of the language are long enough, so these are the
 * same under the names of the other containers.
 */
import * as Failure from "./failure.ts";
import * as Pp from "./pp.ts";

/**
 * Plain arrays serve as the container, so whatever takes an array takes these too. `set`, `fill`
 * and `blit` change the array in place, while `append`, `sub`, `copy` and `map` build new ones
 * that share the elements. Operations on a stretch test its bounds through `check_stretch` before
 * they touch anything.
 */
export type t<T> = T[];

function check(holds: boolean, operation: string): void {
	if (!holds) throw new Failure.Invalid_argument(operation);
}

export function init<T>(length: number, f: (index: number) => T): t<T> {
	check(length >= 0, `LargeArray.init: ${length}`);
	return Array.from({ length }, (_, index) => f(index));
}

/**
 * The slots share one element: when it is an object, changing it through one slot shows in the
 * others. `init` with a function that builds the element avoids that.
 */
export const create = <T>(length: number, element: T): t<T> =>
	init(length, () => element);

export const make = create;

export const length = (array: t<unknown>): number => array.length;

export const get = <T>(array: t<T>, index: number): T => array[index];

/**
 * The index isn't checked. It must be below the length, since assigning beyond it would lengthen
 * the array.
 */
export const set = <T>(array: t<T>, index: number, element: T): void => {
	array[index] = element;
};

export const append = <T>(first: t<T>, second: t<T>): t<T> =>
	first.concat(second);

export const concat = <T>(arrays: readonly t<T>[]): t<T> =>
	arrays.flat() as t<T>;

export function sub<T>(array: t<T>, start: number, length: number): t<T> {
	check_stretch(array, start, length, "LargeArray.sub");
	return array.slice(start, start + length);
}

function check_stretch(
	array: t<unknown>,
	start: number,
	length: number,
	operation: string,
): void {
	// The signs need their own test: start -1 with length 2 gives the sum 1, which would pass the
	// comparison below. An empty stretch at the very end is accepted.
	const is_inside = start >= 0 && length >= 0;
	check(is_inside && start + length <= array.length, operation);
}

export const copy = <T>(array: t<T>): t<T> => array.slice();

export function fill<T>(
	array: t<T>,
	start: number,
	length: number,
	element: T,
): void {
	check_stretch(array, start, length, "LargeArray.fill");
	array.fill(element, start, start + length);
}

export const of_list = <T>(list: readonly T[]): t<T> => [...list];

export const iter = <T>(array: t<T>, f: (element: T) => void): void =>
	array.forEach((element) => {
		f(element);
	});

export const iteri = <T>(
	array: t<T>,
	f: (index: number, element: T) => void,
): void =>
	array.forEach((element, index) => {
		f(index, element);
	});

/** Copies a stretch, which may lie in the same array. */
export function blit<T>(
	source: t<T>,
	source_start: number,
	target: t<T>,
	target_start: number,
	length: number,
): void {
	check_stretch(source, source_start, length, "LargeArray.blit");
	check_stretch(target, target_start, length, "LargeArray.blit");
	// `slice` copies the stretch before `splice` removes anything, so overlap does no harm: in [1,
	// 2, 3, 4], moving 3 elements from 0 to 1 gives [1, 1, 2, 3].
	target.splice(
		target_start,
		length,
		...source.slice(source_start, source_start + length),
	);
}

export const fold_lefti = <T, A>(
	array: t<T>,
	start: A,
	f: (acc: A, index: number, element: T) => A,
): A => array.reduce((acc, element, index) => f(acc, index, element), start);

export const fold_righti = <T, A>(
	array: t<T>,
	start: A,
	f: (acc: A, index: number, element: T) => A,
): A => array.reduceRight((acc, element, i) => f(acc, i, element), start);

export const map = <T, U>(array: t<T>, f: (element: T) => U): t<U> =>
	array.map((element) => f(element));

export const print = <T>(
	array: t<T>,
	separator: string,
	print_element: (element: T, index: number) => string,
): string => Pp.list(array, separator, print_element);
