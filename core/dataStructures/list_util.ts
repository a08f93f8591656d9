/** What arrays can't do by themselves. */

type compare<T> = (a: T, b: T) => number;

/**
 * Merges two sorted lists; of two equal elements the first list's stays. A list
 * that holds everything is itself the result.
 */
export function merge_uniq<T>(
	first: readonly T[],
	second: readonly T[],
	compare: compare<T>,
): readonly T[] {
	const merged: T[] = [];
	let only_first = true;
	let only_second = true;
	let i = 0;
	let j = 0;
	while (i < first.length || j < second.length) {
		const order =
			i === first.length
				? 1
				: j === second.length
					? -1
					: compare(first[i], second[j]);
		const element = order <= 0 ? first[i] : second[j];
		if (order > 0) only_first = false;
		if (order < 0 || element !== second[j]) only_second = false;
		if (order <= 0) i++;
		if (order >= 0) j++;
		merged.push(element);
	}
	if (only_first) return first;
	return only_second ? second : merged;
}

/** Of neighbours that compare as equal the first one stays. */
export const remove_consecutive_double = <T>(
	elements: readonly T[],
	compare: compare<T>,
): readonly T[] =>
	elements.filter((x, i) => i === 0 || compare(elements[i - 1], x) !== 0);

/** Whether just one element satisfies `holds`. */
export const exists_uniq = <T>(
	elements: readonly T[],
	holds: (element: T) => boolean,
): boolean => elements.filter(holds).length === 1;

/** Up to the last element that satisfies `holds`. */
export const remove_suffix_after_last_occurrence = <T>(
	elements: readonly T[],
	holds: (element: T) => boolean,
): readonly T[] => elements.slice(0, elements.findLastIndex(holds) + 1);

/** The values of the elements that have one. */
export function map_option<A, B>(
	elements: readonly A[],
	f: (element: A) => B | undefined,
): readonly B[] {
	const values: B[] = [];
	for (const element of elements) {
		const value = f(element);
		if (value !== undefined) values.push(value);
	}
	return values;
}

/** Appends an element to the list under a key, which begins with the first one. */
export function add_to_group<K, T>(
	groups: Map<K, T[]>,
	key: K,
	element: T,
): void {
	const group = groups.get(key);
	if (group === undefined) groups.set(key, [element]);
	else group.push(element);
}

/** The table, or a longer one with the same content. */
export function with_room(table: Int32Array, length: number): Int32Array {
	if (length <= table.length) return table;
	const longer = new Int32Array(Math.max(length, 2 * table.length));
	longer.set(table);
	return longer;
}
