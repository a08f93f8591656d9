/** Ordered maps. They are immutable; `SetMap.Make` makes their operations. */
import type * as Balanced_set from "./balanced_set.ts";
import * as Balanced_tree from "./balanced_tree.ts";
import * as Json from "./json.ts";
import * as JsonUtil from "./jsonUtil.ts";
import * as Stop from "./stop.ts";

export type t<K, D> = Balanced_tree.t<K, D>;

const { balance, empty, is_empty, merge, node } = Balanced_tree;

// What needs no order

const size = (m: t<unknown, unknown>): number => m.size;

const binding = <K, D>({ key, data }: t<K, D>): readonly [key: K, data: D] => [
	key,
	data,
];

const choose_binding = <K, D>(
	m: t<K, D>,
): readonly [key: K, data: D] | undefined =>
	m.height === 0 ? undefined : binding(Balanced_tree.first(m));

const max_key = <K>(m: t<K, unknown>): K | undefined =>
	Balanced_tree.last(m).key;

function iter<K, D>(m: t<K, D>, f: (key: K, data: D) => void): void {
	if (m.height === 0) return;
	iter(m.left, f);
	f(m.key, m.data);
	iter(m.right, f);
}

function fold<K, D, A>(
	m: t<K, D>,
	acc: A,
	f: (acc: A, key: K, data: D) => A,
): A {
	if (m.height === 0) return acc;
	return fold(m.right, f(fold(m.left, acc, f), m.key, m.data), f);
}

/** Ends at the first step that stops, or in which the user breaks it off. */
function fold_with_interruption<K, D, A, B>(
	m: t<K, D>,
	acc: A,
	f: (acc: A, key: K, data: D) => Stop.t<A, B>,
): Stop.t<A, B> {
	const pending = Balanced_tree.walk(m);
	let outcome: Stop.t<A, B> = Stop.continue_with(acc);
	while (outcome.kind === "going_on") {
		const place = Balanced_tree.next(pending);
		if (place.height === 0) break;
		try {
			outcome = f(outcome.value, place.key, place.data);
		} catch (exception) {
			if (exception instanceof Stop.Break) break;
			throw exception;
		}
	}
	return outcome;
}

function bindings<K, D>(m: t<K, D>): readonly (readonly [key: K, data: D])[] {
	const all: (readonly [K, D])[] = [];
	iter(m, (key, data) => all.push([key, data]));
	return all;
}

/** Some binding that satisfies `p`; those near the root are tried first. */
function filter_one<K, D>(
	m: t<K, D>,
	p: (key: K, data: D) => boolean,
): readonly [key: K, data: D] | undefined {
	if (m.height === 0) return undefined;
	if (p(m.key, m.data)) return binding(m);
	return filter_one(m.left, p) ?? filter_one(m.right, p);
}

const for_all = <K, D>(m: t<K, D>, p: (key: K, data: D) => boolean): boolean =>
	m.height === 0 ||
	(p(m.key, m.data) && for_all(m.right, p) && for_all(m.left, p));

function map<K, A, B>(m: t<K, A>, f: (data: A) => B): t<K, B> {
	if (m.height === 0) return empty;
	const left = map(m.left, f);
	const data = f(m.data);
	return node(left, m.key, data, map(m.right, f));
}

/** All keys of `left` are less than `key`, all those of `right` greater. */
function join<K, D>(left: t<K, D>, key: K, data: D, right: t<K, D>): t<K, D> {
	let m = balance(left, key, data, right);
	while (Math.abs(m.left.height - m.right.height) > Balanced_tree.tolerance)
		m = balance(m.left, m.key, m.data, m.right);
	return m;
}

/** The least binding of a node given by its parts, and what is left without it. */
function extract_min_binding<K, D>(
	left: t<K, D>,
	key: K,
	data: D,
	right: t<K, D>,
): readonly [least: readonly [key: K, data: D], rest: t<K, D>] {
	const m = node(left, key, data, right);
	return [binding(Balanced_tree.first(m)), Balanced_tree.remove_first(m)];
}

/** Data are numbers, texts, and lists, records and native sets and maps of such. */
function equal_data(a: unknown, b: unknown): boolean {
	if (Object.is(a, b) || a === b) return true;
	if (typeof a !== "object" || typeof b !== "object" || !a || !b) return false;
	const [listed_a, listed_b] = [a, b].map(
		(one) => (one instanceof Set || one instanceof Map) && [...one].sort(),
	);
	if (listed_a || listed_b) return equal_data(listed_a, listed_b);
	const names = Object.keys(a);
	return (
		Array.isArray(a) === Array.isArray(b) &&
		names.length === Object.keys(b).length &&
		names.every(
			(name) =>
				Object.hasOwn(b, name) &&
				equal_data(a[name as keyof typeof a], b[name as keyof typeof b]),
		)
	);
}

// Misuse

const { reporting, unchanged } = Balanced_tree;
const missing = "the key is not bound";

// What needs it

export function Make<K>(ordered: Balanced_tree.ordered<K>) {
	const tree = Balanced_tree.Make(ordered);
	const { add, find, order, remove } = tree;

	const mem = (m: t<K, unknown>, key: K): boolean => find(m, key).height > 0;

	const find_option = <D>(m: t<K, D>, key: K): D | undefined =>
		find(m, key).data;

	function find_default<D>(m: t<K, D>, key: K, otherwise: D): D {
		const found = find(m, key);
		return found.height > 0 ? found.data : otherwise;
	}

	/** The datum of the key, and the map without it. */
	const pop = <D>(
		m: t<K, D>,
		key: K,
	): readonly [data: D | undefined, rest: t<K, D>] => [
		find(m, key).data,
		remove(m, key),
	];

	const cut = <D>(m: t<K, D>, key: K): Balanced_tree.parts<K, D> =>
		tree.split(join, key, m);

	function split<D>(m: t<K, D>, key: K) {
		const { less, found, greater } = cut(m, key);
		const data: D | undefined = found.data;
		return { less, data, greater };
	}

	// Two maps

	function equal<A, B>(
		m1: t<K, A>,
		m2: t<K, B>,
		eq: (a: A, b: B) => boolean,
	): boolean {
		if (m1.size !== m2.size) return false;
		const walk1 = Balanced_tree.walk(m1);
		const walk2 = Balanced_tree.walk(m2);
		for (;;) {
			const a = Balanced_tree.next(walk1);
			if (a.height === 0) return true;
			const b = Balanced_tree.next(walk2);
			if (order(a.key, b.key) !== 0 || !eq(a.data, b.data)) return false;
		}
	}

	/**
	 * The bindings of both. The root of the higher map cuts the other one, whose
	 * datum is taken where both have the key; `update` gives one of them the say.
	 */
	function union<D>(m1: t<K, D>, m2: t<K, D>): t<K, D> {
		if (m1.height === 0) return m2;
		if (m2.height === 0) return m1;
		const root = m2.height <= m1.height ? m1 : m2;
		const { less, found, greater } = cut(root === m1 ? m2 : m1, root.key);
		const { key, data } = root;
		const chosen = found.height > 0 ? found.data : data;
		return root === m1
			? join(union(m1.left, less), key, chosen, union(m1.right, greater))
			: join(union(less, m2.left), key, chosen, union(greater, m2.right));
	}

	/** The bindings of both; `m2` wins. What the two share is not looked at. */
	function update<D>(m1: t<K, D>, m2: t<K, D>): t<K, D> {
		if (m1 === m2 || m1.height === 0) return m2;
		if (m2.height === 0) return m1;
		const { less, found, greater } = cut(m2, m1.key);
		const data = found.height > 0 ? found.data : m1.data;
		const left = update(m1.left, less);
		return join(left, m1.key, data, update(m1.right, greater));
	}

	/**
	 * All keys of both. `rest` gets the parts of `m2` that lie between two
	 * neighbouring keys of `m1`.
	 */
	function combine<A, B, C>(
		m1: t<K, A>,
		m2: t<K, B>,
		first: (data1: A) => C,
		rest: (part: t<K, B>) => t<K, C>,
		both: (data1: A, data2: B) => C,
	): t<K, C> {
		if (m1.height === 0) return rest(m2);
		const { less, found, greater } = cut(m2, m1.key);
		const left = combine(m1.left, less, first, rest, both);
		const right = combine(m1.right, greater, first, rest, both);
		const data = found.height > 0 ? both(m1.data, found.data) : first(m1.data);
		return join(left, m1.key, data, right);
	}

	const map2 = <D>(
		m1: t<K, D>,
		m2: t<K, D>,
		f: (data1: D, data2: D) => D,
	): t<K, D> =>
		combine(
			m1,
			m2,
			(data) => data,
			(part) => part,
			f,
		);

	/** What each map has that the other lacks or has with another datum. */
	function diff_pred<A, B>(
		m1: t<K, A>,
		m2: t<K, B>,
		same: (data2: B, data1: A) => boolean,
	): readonly [only1: t<K, A>, only2: t<K, B>] {
		if (m1.height === 0 || m2.height === 0) return [m1, m2];
		const { less, found, greater } = cut(m2, m1.key);
		const [left1, left2] = diff_pred(m1.left, less, same);
		const [right1, right2] = diff_pred(m1.right, greater, same);
		if (found.height > 0 && same(found.data, m1.data))
			return [merge(left1, right1), merge(left2, right2)];
		return [
			join(left1, m1.key, m1.data, right1),
			found.height > 0
				? join(left2, m1.key, found.data, right2)
				: merge(left2, right2),
		];
	}

	const diff = <D>(m1: t<K, D>, m2: t<K, D>) => diff_pred(m1, m2, equal_data);

	/** All keys of both maps, in increasing order. */
	function fold2<D1, D2, A>(
		m1: t<K, D1>,
		m2: t<K, D2>,
		acc: A,
		both: (acc: A, key: K, data1: D1, data2: D2) => A,
		only1: (acc: A, key: K, data1: D1) => A,
		only2: (acc: A, key: K, data2: D2) => A,
	): A {
		const walk1 = Balanced_tree.walk(m1);
		const walk2 = Balanced_tree.walk(m2);
		let a = Balanced_tree.next(walk1);
		let b = Balanced_tree.next(walk2);
		let result = acc;
		while (a.height > 0 || b.height > 0) {
			const side =
				a.height === 0 ? 1 : b.height === 0 ? -1 : order(a.key, b.key);
			if (side < 0) result = only1(result, a.key, a.data);
			else if (side > 0) result = only2(result, b.key, b.data);
			else result = both(result, a.key, a.data, b.data);
			if (side <= 0) a = Balanced_tree.next(walk1);
			if (side >= 0) b = Balanced_tree.next(walk2);
		}
		return result;
	}

	/**
	 * The keys that both maps have, in increasing order. The smaller map is walked
	 * and the larger one searched.
	 */
	function fold2_sparse<D1, D2, A>(
		m1: t<K, D1>,
		m2: t<K, D2>,
		acc: A,
		f: (acc: A, key: K, data1: D1, data2: D2) => A,
	): A {
		if (m1.size > m2.size)
			return fold2_sparse(m2, m1, acc, (acc, key, b, a) => f(acc, key, a, b));
		return fold(m1, acc, (acc, key, data) => {
			const other = find(m2, key);
			return other.height > 0 ? f(acc, key, data, other.data) : acc;
		});
	}

	/** The elements of the set that are keys of the map. */
	const fold_restriction = <D, A>(
		m: t<K, D>,
		s: Balanced_set.t<K>,
		acc: A,
		f: (acc: A, key: K, data: D) => A,
	): A => fold2_sparse(s, m, acc, (acc, key, _, data) => f(acc, key, data));

	/** All elements of the set; `missing` gets those that are no keys of the map. */
	const fold_elements = <D, A>(
		m: t<K, D>,
		s: Balanced_set.t<K>,
		acc: A,
		f: (acc: A, key: K, data: D) => A,
		missing: (acc: A, key: K) => A,
	): A =>
		fold(s, acc, (acc, key) => {
			const found = find(m, key);
			return found.height > 0 ? f(acc, key, found.data) : missing(acc, key);
		});

	const is_missing = (_: unknown, m: t<K, unknown>, key: K): boolean =>
		!mem(m, key);

	const have_other_keys = (
		_: unknown,
		m1: t<K, unknown>,
		m2: t<K, unknown>,
	): boolean => !equal(m1, m2, () => true);

	// Text and JSON

	const print = <D>(m: t<K, D>, print_data: (data: D) => string): string =>
		bindings(m)
			.map(([key, data]) => `${ordered.print(key)}: ${print_data(data)}`)
			.join(", ");

	/** A list with an object for each binding; a later one replaces an earlier. */
	function codec<D>(
		key: JsonUtil.codec<K>,
		data: JsonUtil.codec<D>,
		{
			lab_key = "key",
			lab_value = "value",
			error_msg = JsonUtil.exn_msg_cant_import_from_json("map"),
		} = {},
	): JsonUtil.codec<t<K, D>> {
		const labels = { lab1: lab_key, lab2: lab_value, error_msg };
		const binding = JsonUtil.pair(key, data, labels);
		return {
			to_json: (m) => bindings(m).map(binding.to_json),
			of_json: (json) => {
				if (!Json.is_list(json)) return Json.refuse(error_msg, json);
				let m: t<K, D> = empty;
				for (const item of json) m = add(m, ...binding.of_json(item));
				return m;
			},
		};
	}

	return {
		empty,
		is_empty,
		size,
		choose_binding,
		max_key,
		add,
		remove,
		pop,
		mem,
		find_option,
		find_default,
		filter_one,
		for_all,
		iter,
		fold,
		fold_with_interruption,
		map,
		bindings,
		equal,
		merge,
		join,
		split,
		union,
		update,
		diff,
		diff_pred,
		map2,
		combine,
		fold2,
		fold2_sparse,
		fold_restriction,
		fold_elements,
		extract_min_binding,
		print,
		codec,
		add_while_testing_freshness: <D>(m: t<K, D>, key: K, data: D) => {
			const map = add(m, key, data);
			return { fresh: map.size > m.size, map };
		},
		remove_while_testing_existence: <D>(m: t<K, D>, key: K) => {
			const map = remove(m, key);
			return { existed: map !== m, map };
		},

		add_with_logs: reporting(
			add,
			(added: t<K, unknown>, m: t<K, unknown>) => added.size === m.size,
			"the key is already bound",
		),
		remove_with_logs: reporting(remove, unchanged, missing),
		find_option_with_logs: reporting(find_option, is_missing, missing),
		find_default_with_logs: reporting(find_default, is_missing, missing),
		map2z_with_logs: reporting(map2, have_other_keys, missing),
		fold2z_with_logs: reporting(fold2_sparse, have_other_keys, missing),
	};
}

export type operations<K> = ReturnType<typeof Make<K>>;
