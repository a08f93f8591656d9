/** What arrays can't do by themselves. */

export function exists_uniq<T>(
	holds: (element: T) => boolean,
	elements: readonly T[],
): boolean {
	const first = elements.findIndex(holds);
	return first !== -1 && !elements.some((x, i) => i > first && holds(x));
}

/**
 * Merges two sorted lists; of two equal elements the first list's stays. A list
 * that holds everything is itself the result.
 */
export function merge_uniq<T>(
	compare: (a: T, b: T) => number,
	first: readonly T[],
	second: readonly T[],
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

export const remove_consecutive_double = <T>(
	equal: (a: T, b: T) => boolean,
	elements: readonly T[],
): readonly T[] =>
	elements.filter((x, i) => i === 0 || !equal(elements[i - 1], x));

/** The values of the elements that have one. */
export function map_option<A, B>(
	f: (element: A) => B | undefined,
	elements: readonly A[],
): readonly B[] {
	const values: B[] = [];
	for (const element of elements) {
		const value = f(element);
		if (value !== undefined) values.push(value);
	}
	return values;
}
