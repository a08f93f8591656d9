/**
 * A table that grows as it is written to. Places that were never written hold
 * the default, which all of them share: it must not be changed in place. Walks
 * and searches are those of the array `slots`.
 */
import * as Failure from "./failure.ts";

export type t<T> = { readonly slots: T[]; readonly default_element: T };

export const create = <T>(length: number, default_element: T): t<T> =>
	init(length, default_element, () => default_element);

export function init<T>(
	length: number,
	default_element: T,
	f: (index: number) => T,
): t<T> {
	if (!(length >= 0))
		throw new Failure.Invalid_argument(`DynArray.init: ${length}`);
	const slots: T[] = [];
	for (let index = 0; index < length; index++) slots.push(f(index));
	return { slots, default_element };
}

export const length = (table: t<unknown>): number => table.slots.length;

export function get<T>({ slots }: t<T>, index: number): T {
	if (index >= 0 && index < slots.length) return slots[index];
	throw new Failure.Not_found(`DynArray.get: ${index}`);
}

export function set<T>(table: t<T>, index: number, value: T): void {
	const { slots, default_element } = table;
	if (!(index >= 0))
		throw new Failure.Invalid_argument(`DynArray.set: ${index}`);
	while (slots.length < index) slots.push(default_element);
	slots[index] = value;
}

/** A table of its own with the same elements. */
export const copy = <T>({ slots, default_element }: t<T>): t<T> => ({
	slots: slots.slice(),
	default_element,
});
