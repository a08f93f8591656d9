/** Ordered sets. They are immutable; `SetMap.Make` makes their operations. */
import * as Balanced_tree from "./balanced_tree.ts";
import * as Failure from "./failure.ts";

export type t<K> = Balanced_tree.t<K, undefined>;

const { empty, is_empty, report, silent } = Balanced_tree;

// What needs no order

const node = <K>(left: t<K>, x: K, right: t<K>): t<K> =>
	Balanced_tree.node(left, x, undefined, right);

const balance = <K>(left: t<K>, x: K, right: t<K>): t<K> =>
	Balanced_tree.balance(left, x, undefined, right);

const singleton = <K>(x: K): t<K> => node(empty, x, empty);

const cardinal = (s: t<unknown>): number => s.size;

const min_elt = <K>(s: t<K>): K | undefined => Balanced_tree.first(s).key;

const max_elt = <K>(s: t<K>): K | undefined => Balanced_tree.last(s).key;

function iter<K>(f: (x: K) => void, s: t<K>): void {
	if (s.height === 0) return;
	iter(f, s.left);
	f(s.key);
	iter(f, s.right);
}

/** Each element before those beneath it. */
function iter_from_root<K>(f: (x: K) => void, s: t<K>): void {
	if (s.height === 0) return;
	f(s.key);
	iter_from_root(f, s.left);
	iter_from_root(f, s.right);
}

function fold<K, A>(f: (x: K, acc: A) => A, s: t<K>, acc: A): A {
	if (s.height === 0) return acc;
	return fold(f, s.right, f(s.key, fold(f, s.left, acc)));
}

function fold_decreasing<K, A>(f: (x: K, acc: A) => A, s: t<K>, acc: A): A {
	if (s.height === 0) return acc;
	return fold_decreasing(f, s.left, f(s.key, fold_decreasing(f, s.right, acc)));
}

function elements<K>(s: t<K>): readonly K[] {
	const all: K[] = [];
	iter((x) => all.push(x), s);
	return all;
}

const for_all = <K>(p: (x: K) => boolean, s: t<K>): boolean =>
	s.height === 0 || (p(s.key) && for_all(p, s.left) && for_all(p, s.right));

const exists = <K>(p: (x: K) => boolean, s: t<K>): boolean =>
	s.height > 0 && (p(s.key) || exists(p, s.left) || exists(p, s.right));

/**
 * Any element, each as likely as the others, for one draw. Within a subtree the
 * left side is numbered first, then the right one, then the root.
 */
function random<K>(draw: (bound: number) => number, s: t<K>): K | undefined {
	if (s.height === 0) return undefined;
	let place = s;
	let number = draw(s.size);
	while (number < place.size - 1)
		if (number < place.left.size) place = place.left;
		else {
			number -= place.left.size;
			place = place.right;
		}
	return place.key;
}

type warn<P, E> = Balanced_tree.warn<P, E>;

/** The `_with_logs` twin of an operation: it reports the problem if `is_misused`. */
const reporting =
	<A extends readonly unknown[], R>(
		operation: (...args: A) => R,
		is_misused: (result: R, ...args: A) => boolean,
		exception: () => Error,
		problem: string,
	) =>
	<P, E>(warn: warn<P, E>, parameters: P, error: E, ...args: A): R => {
		const result = operation(...args);
		if (is_misused(result, ...args))
			report(warn, parameters, error, exception(), problem);
		return result;
	};

// What needs it

export function Make<K>(ordered: Balanced_tree.ordered<K>) {
	const tree = Balanced_tree.Make(ordered);

	const mem = (x: K, s: t<K>): boolean => tree.find(x, s).height > 0;

	const add = (x: K, s: t<K>): t<K> => tree.add(x, undefined, s);

	const remove = (x: K, s: t<K>): t<K> => tree.remove(x, s);

	/** All elements of `left` are less than `x`, all those of `right` greater. */
	function join(left: t<K>, x: K, right: t<K>): t<K> {
		if (left.height === 0) return add(x, right);
		if (right.height === 0) return add(x, left);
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
		return join(
			s1,
			Balanced_tree.first(s2).key,
			Balanced_tree.remove_first(s2),
		);
	}

	const join_nodes = (left: t<K>, x: K, _: undefined, right: t<K>): t<K> =>
		join(left, x, right);

	const cut = (x: K, s: t<K>): Balanced_tree.parts<K, undefined> =>
		tree.split(join_nodes, x, s);

	function split(x: K, s: t<K>) {
		const { less, found, greater } = cut(x, s);
		return { less, present: found.height > 0, greater };
	}

	/** The root of the higher set cuts the other; `add` takes what is single. */
	function unite(add: (x: K, s: t<K>) => t<K>, s1: t<K>, s2: t<K>): t<K> {
		if (s1.height === 0) return s2;
		if (s2.height === 0) return s1;
		if (s2.height < s1.height) {
			if (s2.height === 1) return add(s2.key, s1);
			const { less, greater } = cut(s1.key, s2);
			const left = unite(add, s1.left, less);
			return join(left, s1.key, unite(add, s1.right, greater));
		}
		if (s1.height === 1) return add(s1.key, s2);
		const { less, greater } = cut(s2.key, s1);
		const left = unite(add, less, s2.left);
		return join(left, s2.key, unite(add, greater, s2.right));
	}

	const union = (s1: t<K>, s2: t<K>): t<K> => unite(add, s1, s2);

	/** The union of two sets that have no element in common. */
	function disjoint_union(s1: t<K>, s2: t<K>): t<K> | undefined {
		const all = union(s1, s2);
		return all.size === s1.size + s2.size ? all : undefined;
	}

	function inter(s1: t<K>, s2: t<K>): t<K> {
		if (s1.height === 0 || s2.height === 0) return empty;
		const { less, found, greater } = cut(s1.key, s2);
		const left = inter(s1.left, less);
		const right = inter(s1.right, greater);
		return found.height > 0 ? join(left, s1.key, right) : concat(left, right);
	}

	/** The elements of `s1` that `s2` lacks. */
	function diff(s1: t<K>, s2: t<K>): t<K> {
		if (s1.height === 0 || s2.height === 0) return s1;
		const { less, found, greater } = cut(s1.key, s2);
		const left = diff(s1.left, less);
		const right = diff(s1.right, greater);
		return found.height > 0 ? concat(left, right) : join(left, s1.key, right);
	}

	function filter(p: (x: K) => boolean, s: t<K>): t<K> {
		let kept: t<K> = empty;
		iter_from_root((x) => {
			if (p(x)) kept = add(x, kept);
		}, s);
		return kept;
	}

	/** The elements that satisfy `p`, and those that don't. */
	function partition(
		p: (x: K) => boolean,
		s: t<K>,
	): readonly [satisfying: t<K>, others: t<K>] {
		let satisfying: t<K> = empty;
		let others: t<K> = empty;
		iter_from_root((x) => {
			if (p(x)) satisfying = add(x, satisfying);
			else others = add(x, others);
		}, s);
		return [satisfying, others];
	}

	const subset = (s1: t<K>, s2: t<K>): boolean =>
		s1 === s2 || (s1.size <= s2.size && for_all((x) => mem(x, s2), s1));

	/** The order of dictionaries on the increasing elements. */
	function compare(s1: t<K>, s2: t<K>): number {
		if (s1 === s2) return 0;
		const walk1 = Balanced_tree.walk(s1);
		const walk2 = Balanced_tree.walk(s2);
		for (;;) {
			const a = Balanced_tree.next(walk1);
			const b = Balanced_tree.next(walk2);
			if (a.height === 0) return b.height === 0 ? 0 : -1;
			if (b.height === 0) return 1;
			const order = ordered.compare(a.key, b.key);
			if (order !== 0) return order;
		}
	}

	const print = (s: t<K>): string => elements(s).map(ordered.print).join(", ");

	// Twins that report

	const already_there = () => new Failure.Failure("Set.add");

	const add_with_logs = reporting(
		add,
		(added, _, s) => added === s,
		already_there,
		"already an element",
	);

	/** The result is too small where `x` was there before. */
	const join_with_logs = reporting(
		join,
		(joined, left, _, right) => joined.size === left.size + right.size,
		already_there,
		"already an element",
	);

	const concat_with_logs = reporting(
		concat,
		(all, s1, s2) => all.size < s1.size + s2.size,
		already_there,
		"already an element",
	);

	const remove_with_logs = reporting(
		remove,
		(rest, _, s) => rest === s,
		() => new Failure.Not_found("Set.remove"),
		"not an element",
	);

	const min_elt_with_logs = reporting(
		min_elt<K>,
		(_, s) => s.height === 0,
		() => new Failure.Not_found("Set.min_elt"),
		"the set is empty",
	);

	const remove_min_elt_with_logs = reporting(
		Balanced_tree.remove_first<K, undefined>,
		(_, s) => s.height === 0,
		() => new Failure.Not_found("Set.remove_min_elt"),
		"the set is empty",
	);

	/** The union, where `adder` decides about an element that is there already. */
	const union_gen = <P, E>(
		adder: typeof add_with_logs<P, E>,
		warn: warn<P, E>,
		parameters: P,
		error: E,
		s1: t<K>,
		s2: t<K>,
	): t<K> => unite((x, s) => adder(warn, parameters, error, x, s), s1, s2);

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

		add_with_logs,
		remove_with_logs,
		min_elt_with_logs,
		remove_min_elt_with_logs,
		join_with_logs,
		concat_with_logs,
		union_gen,
		add_while_testing_freshness: silent((x: K, s: t<K>) => {
			const set = add(x, s);
			return { fresh: set !== s, set };
		}),
		remove_while_testing_existence: silent((x: K, s: t<K>) => {
			const set = remove(x, s);
			return { existed: set !== s, set };
		}),
		balance_with_logs: silent(balance<K>),
		split_with_logs: silent(split),
		inter_with_logs: silent(inter),
		diff_with_logs: silent(diff),
		minus_with_logs: silent(diff),
		filter_with_logs: silent(filter),
		partition_with_logs: silent(partition),
	};
}
