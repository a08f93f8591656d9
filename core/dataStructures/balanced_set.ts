/** Ordered sets. They are immutable; `SetMap.Make` makes their operations. */
import * as Balanced_tree from "./balanced_tree.ts";

/**
 * Every datum is `undefined`, so the tree's `add` finds the datum of a present element unchanged
 * and hands back the same tree. The tests by identity in `Make` rest on this.
 */
export type t<K> = Balanced_tree.t<K, undefined>;

const { empty, is_empty } = Balanced_tree;

// What needs no order

const node = <K>(left: t<K>, x: K, right: t<K>): t<K> =>
	Balanced_tree.node(left, x, undefined, right);

/**
 * Rotates once at most, so it suits a side that has grown or shrunk a little. For sides of any
 * height there is `join`.
 */
const balance = <K>(left: t<K>, x: K, right: t<K>): t<K> =>
	Balanced_tree.balance(left, x, undefined, right);

const singleton = <K>(x: K): t<K> => node(empty, x, empty);

const cardinal = (s: t<unknown>): number => s.size;

/**
 * On the empty set `first` gives the empty tree, whose key reads as `undefined`.
 */
const min_elt = <K>(s: t<K>): K | undefined => Balanced_tree.first(s).key;

const max_elt = <K>(s: t<K>): K | undefined => Balanced_tree.last(s).key;

function iter<K>(s: t<K>, f: (x: K) => void): void {
	if (s.height === 0) return;
	iter(s.left, f);
	f(s.key);
	iter(s.right, f);
}

/** Each element before those beneath it. */
function iter_from_root<K>(s: t<K>, f: (x: K) => void): void {
	if (s.height === 0) return;
	f(s.key);
	iter_from_root(s.left, f);
	iter_from_root(s.right, f);
}

function fold<K, A>(s: t<K>, acc: A, f: (acc: A, x: K) => A): A {
	if (s.height === 0) return acc;
	return fold(s.right, f(fold(s.left, acc, f), s.key), f);
}

function fold_decreasing<K, A>(s: t<K>, acc: A, f: (acc: A, x: K) => A): A {
	if (s.height === 0) return acc;
	return fold_decreasing(s.left, f(fold_decreasing(s.right, acc, f), s.key), f);
}

function elements<K>(s: t<K>): readonly K[] {
	const all: K[] = [];
	iter(s, (x) => all.push(x));
	return all;
}

const for_all = <K>(s: t<K>, p: (x: K) => boolean): boolean =>
	s.height === 0 || (p(s.key) && for_all(s.left, p) && for_all(s.right, p));

const exists = <K>(s: t<K>, p: (x: K) => boolean): boolean =>
	s.height > 0 && (p(s.key) || exists(s.left, p) || exists(s.right, p));

/**
 * Any element, each as likely as the others, for one draw. Within a subtree the
 * left side is numbered first, then the right one, then the root.
 */
function random<K>(s: t<K>, draw: (bound: number) => number): K | undefined {
	if (s.height === 0) return undefined;
	let place = s;
	// `draw` must give a whole number from 0 to `s.size - 1`, each equally likely; one draw
	// settles the whole descent.
	let number = draw(s.size);
	// The root has the highest number of its subtree, `size - 1`. With 2 elements on the left and
	// 1 on the right, 0 and 1 go left, 2 goes right as 0, and 3 is the root itself.
	while (number < place.size - 1)
		if (number < place.left.size) place = place.left;
		else {
			number -= place.left.size;
			place = place.right;
		}
	return place.key;
}

// Misuse

const { reporting, unchanged } = Balanced_tree;

const of_nothing = (_: unknown, s: t<unknown>): boolean => s.height === 0;

// What needs it

export function Make<K>(ordered: Balanced_tree.ordered<K>) {
	const tree = Balanced_tree.Make(ordered);

	const mem = (s: t<K>, x: K): boolean => tree.find(s, x).height > 0;

	const add = (s: t<K>, x: K): t<K> => tree.add(s, x, undefined);

	const remove = (s: t<K>, x: K): t<K> => tree.remove(s, x);

	/** All elements of `left` are less than `x`, all those of `right` greater. */
	function join(left: t<K>, x: K, right: t<K>): t<K> {
		// With one side empty, `x` goes in at the edge of the other, and `add` rebalances the
		// path. If `x` is there already, that side comes back as it is.
		if (left.height === 0) return add(right, x);
		if (right.height === 0) return add(left, x);
		// Goes down the inner edge of the higher side until the heights are close enough, then
		// rebalances each level on the way back. With heights 6 and 2, a `left.right` of height 4
		// is within the tolerance of 2 and becomes a sibling of `right` under `x`.
		if (left.height > right.height + Balanced_tree.tolerance)
			return balance(left.left, left.key, join(left.right, x, right));
		if (right.height > left.height + Balanced_tree.tolerance)
			return balance(join(left, x, right.left), right.key, right.right);
		return node(left, x, right);
	}

	/** The union, if all elements of `s1` are less than those of `s2`. */
	function concat(s1: t<K>, s2: t<K>): t<K> {
		if (s1.height === 0) return s2;
		if (s2.height === 0) return s1;
		// `join` needs an element for the middle, and the least one of `s2` lies between the two
		// sets.
		return join(
			s1,
			Balanced_tree.first(s2).key,
			Balanced_tree.remove_first(s2),
		);
	}

	// `tree.split` passes a datum to its `join`; a set has none to keep.
	const join_nodes = (left: t<K>, x: K, _: undefined, right: t<K>): t<K> =>
		join(left, x, right);

	const cut = (s: t<K>, x: K): Balanced_tree.parts<K, undefined> =>
		tree.split(join_nodes, x, s);

	function split(s: t<K>, x: K) {
		const { less, found, greater } = cut(s, x);
		return { less, present: found.height > 0, greater };
	}

	/** The root of the higher set cuts the other; `add` takes what is single. */
	function unite(s1: t<K>, s2: t<K>, add: (s: t<K>, x: K) => t<K>): t<K> {
		if (s1.height === 0) return s2;
		if (s2.height === 0) return s1;
		if (s2.height < s1.height) {
			// `add` returns `s1` itself if it has the element already, which spares the cut and
			// the new nodes.
			if (s2.height === 1) return add(s1, s2.key);
			const { less, greater } = cut(s2, s1.key);
			const left = unite(s1.left, less, add);
			return join(left, s1.key, unite(s1.right, greater, add));
		}
		// `s1` is the lower set here, or as high as `s2`, so `s2` supplies the root.
		if (s1.height === 1) return add(s2, s1.key);
		const { less, greater } = cut(s1, s2.key);
		const left = unite(less, s2.left, add);
		return join(left, s2.key, unite(greater, s2.right, add));
	}

	const union = (s1: t<K>, s2: t<K>): t<K> => unite(s1, s2, add);

	/** The union of two sets that have no element in common. */
	function disjoint_union(s1: t<K>, s2: t<K>): t<K> | undefined {
		// A shared element is counted once in the union: {1, 2} and {2, 3} give 3 elements, not 4,
		// hence `undefined`.
		const all = union(s1, s2);
		return all.size === s1.size + s2.size ? all : undefined;
	}

	function inter(s1: t<K>, s2: t<K>): t<K> {
		if (s1.height === 0 || s2.height === 0) return empty;
		// `less` can only meet the left side of `s1`, and `greater` only the right, so each half
		// is settled on its own. The elements kept are those stored in `s1`.
		const { less, found, greater } = cut(s2, s1.key);
		const left = inter(s1.left, less);
		const right = inter(s1.right, greater);
		return found.height > 0 ? join(left, s1.key, right) : concat(left, right);
	}

	/** The elements of `s1` that `s2` lacks. */
	function diff(s1: t<K>, s2: t<K>): t<K> {
		if (s1.height === 0 || s2.height === 0) return s1;
		const { less, found, greater } = cut(s2, s1.key);
		const left = diff(s1.left, less);
		const right = diff(s1.right, greater);
		// Without the root there is no middle element left, so `concat` takes one from the right
		// half.
		return found.height > 0 ? concat(left, right) : join(left, s1.key, right);
	}

	function filter(s: t<K>, p: (x: K) => boolean): t<K> {
		let kept: t<K> = empty;
		// The result is built by additions, so it is a new tree even if `p` accepts everything,
		// unless `s` is empty. Going from the root down avoids adding in increasing order, where
		// each element would land on the right edge.
		iter_from_root(s, (x) => {
			if (p(x)) kept = add(kept, x);
		});
		return kept;
	}

	/** The elements that satisfy `p`, and those that don't. */
	function partition(
		s: t<K>,
		p: (x: K) => boolean,
	): readonly [satisfying: t<K>, others: t<K>] {
		let satisfying: t<K> = empty;
		let others: t<K> = empty;
		iter_from_root(s, (x) => {
			if (p(x)) satisfying = add(satisfying, x);
			else others = add(others, x);
		});
		return [satisfying, others];
	}

	// A larger set can't be a subset, so comparing sizes first may spare the search for each
	// element.
	const subset = (s1: t<K>, s2: t<K>): boolean =>
		s1 === s2 || (s1.size <= s2.size && for_all(s1, (x) => mem(s2, x)));

	/** The order of dictionaries on the increasing elements. */
	function compare(s1: t<K>, s2: t<K>): number {
		if (s1 === s2) return 0;
		const walk1 = Balanced_tree.walk(s1);
		const walk2 = Balanced_tree.walk(s2);
		for (;;) {
			const a = Balanced_tree.next(walk1);
			const b = Balanced_tree.next(walk2);
			// A set that ends first is the lesser: {1, 2} comes before {1, 2, 3}, but {1, 3} after
			// {1, 2, 9}, as 3 and 2 decide. Trees of different shape with the same elements give
			// 0.
			if (a.height === 0) return b.height === 0 ? 0 : -1;
			if (b.height === 0) return 1;
			const order = ordered.compare(a.key, b.key);
			if (order !== 0) return order;
		}
	}

	const print = (s: t<K>): string => elements(s).map(ordered.print).join(", ");

	/** The union, where `adder` decides about an element that is there already. */
	const union_gen = (s1: t<K>, s2: t<K>, adder: typeof add): t<K> =>
		unite(s1, s2, adder);

	return {
		empty: empty as t<K>,
		is_empty,
		singleton,
		add,
		remove,
		mem,
		cardinal,
		min_elt,
		max_elt,
		choose: min_elt,
		split,
		join,
		concat,
		union,
		disjoint_union,
		inter,
		diff,
		minus: diff,
		filter,
		partition,
		for_all,
		exists,
		compare,
		subset,
		iter,
		fold,
		fold_decreasing,
		elements,
		print,
		random,

		union_gen,
		// Identity is enough here, because adding a present element returns `s`. Maps compare
		// sizes instead, since a new datum makes a new tree there.
		add_while_testing_freshness: (s: t<K>, x: K) => {
			const set = add(s, x);
			return { fresh: set !== s, set };
		},
		remove_while_testing_existence: (s: t<K>, x: K) => {
			const set = remove(s, x);
			return { existed: set !== s, set };
		},

		add_with_logs: reporting(add, unchanged, "already an element"),
		remove_with_logs: reporting(remove, unchanged, "not an element"),
		min_elt_with_logs: reporting(min_elt<K>, of_nothing, "empty set"),
		remove_min_elt_with_logs: reporting(
			Balanced_tree.remove_first<K, undefined>,
			of_nothing,
			"empty set",
		),
		join_with_logs: reporting(
			join,
			(joined: t<K>, left: t<K>, _: K, right: t<K>) =>
				joined.size <= left.size + right.size,
			"already an element",
		),
		concat_with_logs: reporting(
			concat,
			(all: t<K>, s1: t<K>, s2: t<K>) => all.size < s1.size + s2.size,
			"already an element",
		),
	};
}
