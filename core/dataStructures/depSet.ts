/**
 * What depends on one value. A set is an array without repetitions, in the order
 * of `Operator.compare_rev_dep`: it is walked and searched like any other array,
 * and never changed.
 */
import * as JsonUtil from "./jsonUtil.ts";
import * as List_util from "./list_util.ts";
import * as Operator from "./operator.ts";

export type t = readonly Operator.rev_dep[];

export const empty: t = [];

/** Where the element is, or where it would have to stand. */
function place(element: Operator.rev_dep, set: t): number {
	let low = 0;
	let high = set.length;
	while (low < high) {
		const middle = (low + high) >> 1;
		if (Operator.compare_rev_dep(set[middle], element) < 0) low = middle + 1;
		else high = middle;
	}
	return low;
}

const is_at = (place: number, element: Operator.rev_dep, set: t): boolean =>
	place < set.length && Operator.compare_rev_dep(set[place], element) === 0;

export const mem = (element: Operator.rev_dep, set: t): boolean =>
	is_at(place(element, set), element, set);

/** The set itself if the element is already there. */
export function add(element: Operator.rev_dep, set: t): t {
	const at = place(element, set);
	return is_at(at, element, set) ? set : set.toSpliced(at, 0, element);
}

/** Adds to a set that is still growing, at its end if elements come in their order. */
export function insert(
	element: Operator.rev_dep,
	set: Operator.rev_dep[],
): void {
	const at = place(element, set);
	if (!is_at(at, element, set)) set.splice(at, 0, element);
}

export const union = (a: t, b: t): t =>
	List_util.merge_uniq(Operator.compare_rev_dep, a, b);

const of_list = (elements: readonly Operator.rev_dep[]): t =>
	List_util.remove_consecutive_double(
		Operator.compare_rev_dep,
		elements.toSorted(Operator.compare_rev_dep),
	);

export const codec: JsonUtil.codec<t> = JsonUtil.map(
	JsonUtil.list(Operator.rev_dep_codec, "Incorrect dependency set"),
	(set) => set,
	of_list,
);
