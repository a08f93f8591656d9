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
function place(set: t, element: Operator.rev_dep): number {
	let low = 0;
	let high = set.length;
	while (low < high) {
		const middle = (low + high) >> 1;
		if (Operator.compare_rev_dep(set[middle], element) < 0) low = middle + 1;
		else high = middle;
	}
	return low;
}

const is_at = (set: t, place: number, element: Operator.rev_dep): boolean =>
	place < set.length && Operator.compare_rev_dep(set[place], element) === 0;

export const mem = (set: t, element: Operator.rev_dep): boolean =>
	is_at(set, place(set, element), element);

/** The set itself if the element is already there. */
export function add(set: t, element: Operator.rev_dep): t {
	const at = place(set, element);
	return is_at(set, at, element) ? set : set.toSpliced(at, 0, element);
}

/** Adds to a set that is still growing, at its end if elements come in their order. */
export function insert(
	set: Operator.rev_dep[],
	element: Operator.rev_dep,
): void {
	const at = place(set, element);
	if (!is_at(set, at, element)) set.splice(at, 0, element);
}

export const union = (a: t, b: t): t =>
	List_util.merge_uniq(a, b, Operator.compare_rev_dep);

const of_list = (elements: readonly Operator.rev_dep[]): t =>
	List_util.remove_consecutive_double(
		elements.toSorted(Operator.compare_rev_dep),
		Operator.compare_rev_dep,
	);

export const codec: JsonUtil.codec<t> = JsonUtil.map(
	JsonUtil.list(Operator.rev_dep_codec, "Incorrect dependency set"),
	(set) => set,
	of_list,
);
