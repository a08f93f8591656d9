/**
 * Draws a key with a chance in proportion to its weight, where the keys are few out
 * of so many that a `Random_tree` with room for all of them would be too large.
 */
import * as Balanced_tree from "./balanced_tree.ts";
import * as Failure from "./failure.ts";
import * as Pp from "./pp.ts";
import * as Random_state from "./random_state.ts";

/**
 * A search tree that no operation changes. Weights are integers, and `total`,
 * the sum of all weights in the tree, is exact up to 2^53. The empty tree is the
 * only one of height 0.
 */
export type t = {
	readonly left: t;
	readonly key: number;
	readonly right: t;
	readonly height: number;
	readonly total: number;
};

export const empty: t = {
	left: undefined as never,
	key: -1,
	right: undefined as never,
	height: 0,
	total: 0,
};

export const is_empty = (map: t): boolean => map.height === 0;

export const accval = (map: t): number => map.total;

/** What the key of the uppermost node weighs by itself. */
const weight = ({ left, right, total }: t): number =>
	total - left.total - right.total;

const node = (left: t, key: number, weight: number, right: t): t => ({
	left,
	key,
	right,
	height: Math.max(left.height, right.height) + 1,
	total: left.total + weight + right.total,
});

/** The node, rotated once if one side is too high. */
function balance(left: t, key: number, own: number, right: t): t {
	if (left.height > right.height + Balanced_tree.tolerance) {
		const { left: outer, right: inner } = left;
		if (inner.height <= outer.height)
			return node(outer, left.key, weight(left), node(inner, key, own, right));
		return node(
			node(outer, left.key, weight(left), inner.left),
			inner.key,
			weight(inner),
			node(inner.right, key, own, right),
		);
	}
	if (right.height > left.height + Balanced_tree.tolerance) {
		const { left: inner, right: outer } = right;
		if (inner.height <= outer.height)
			return node(node(left, key, own, inner), right.key, weight(right), outer);
		return node(
			node(left, key, own, inner.left),
			inner.key,
			weight(inner),
			node(inner.right, right.key, weight(right), outer),
		);
	}
	return node(left, key, own, right);
}

export function mem(key: number, map: t): boolean {
	let place = map;
	while (place.height > 0 && place.key !== key)
		place = key < place.key ? place.left : place.right;
	return place.height > 0;
}

/** The key gets this weight, whatever it weighed before. */
export function add(key: number, own: number, map: t): t {
	if (map.height === 0) return node(empty, key, own, empty);
	const { left, right } = map;
	if (key < map.key)
		return balance(add(key, own, left), map.key, weight(map), right);
	if (key > map.key)
		return balance(left, map.key, weight(map), add(key, own, right));
	return own === weight(map) ? map : node(left, key, own, right);
}

export function remove(key: number, map: t): t {
	if (map.height === 0) return map;
	const { left, right } = map;
	if (key < map.key)
		return balance(remove(key, left), map.key, weight(map), right);
	if (key > map.key)
		return balance(left, map.key, weight(map), remove(key, right));
	if (left.height === 0) return right;
	if (right.height === 0) return left;
	let least = right;
	while (least.left.height > 0) least = least.left;
	const own = least.total - least.right.total;
	return balance(left, least.key, own, remove(least.key, right));
}

/**
 * Of the numbers below the total, the lowest belong to the left subtree, the
 * next ones to the right subtree and the highest to the node itself.
 */
export function random(random_state: Random_state.t, map: t): number {
	if (map.total <= 0) throw new Failure.Invalid_argument("Val_map.random_val");
	let place = map;
	let rest = Random_state.int(random_state, map.total);
	for (;;) {
		const { left, right } = place;
		if (rest < left.total) place = left;
		else if (rest < left.total + right.total) {
			rest -= left.total;
			place = right;
		} else return place.key;
	}
}

/** `<key,total(own weight)>[left|right]` */
export const print = (map: t): string =>
	map.height === 0
		? Pp.empty_set
		: `<${map.key},${map.total}(${weight(map)})>[${print(map.left)}|${print(map.right)}]`;
