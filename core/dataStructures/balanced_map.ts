/**
 * Ordered maps. They are immutable; `SetMap.Make` makes their operations, to
 * which `Logged_map` adds those that hand on parameters and report misuse.
 */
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

function iter<K, D>(f: (key: K, data: D) => void, m: t<K, D>): void {
	if (m.height === 0) return;
	iter(f, m.left);
	f(m.key, m.data);
	iter(f, m.right);
}

function fold<K, D, A>(
	f: (key: K, data: D, acc: A) => A,
	m: t<K, D>,
	acc: A,
): A {
	if (m.height === 0) return acc;
	return fold(f, m.right, f(m.key, m.data, fold(f, m.left, acc)));
}

/** Ends at the first step that stops, or in which the user breaks it off. */
function fold_with_interruption<K, D, A, B>(
	f: (key: K, data: D, acc: A) => Stop.t<A, B>,
	m: t<K, D>,
	acc: A,
): Stop.t<A, B> {
	const pending = Balanced_tree.walk(m);
	let outcome: Stop.t<A, B> = Stop.continue_with(acc);
	while (outcome.kind === "going_on") {
		const place = Balanced_tree.next(pending);
		if (place.height === 0) break;
		try {
			outcome = f(place.key, place.data, outcome.value);
		} catch (exception) {
			if (exception instanceof Stop.Break) break;
			throw exception;
		}
	}
	return outcome;
}

function bindings<K, D>(m: t<K, D>): readonly (readonly [key: K, data: D])[] {
	const all: (readonly [K, D])[] = [];
	iter((key, data) => all.push([key, data]), m);
	return all;
}

/** Some binding that satisfies `p`; those near the root are tried first. */
function filter_one<K, D>(
	p: (key: K, data: D) => boolean,
	m: t<K, D>,
): readonly [key: K, data: D] | undefined {
	if (m.height === 0) return undefined;
	if (p(m.key, m.data)) return binding(m);
	return filter_one(p, m.left) ?? filter_one(p, m.right);
}

const for_all = <K, D>(p: (key: K, data: D) => boolean, m: t<K, D>): boolean =>
	m.height === 0 ||
	(p(m.key, m.data) && for_all(p, m.right) && for_all(p, m.left));

function map<K, A, B>(f: (data: A) => B, m: t<K, A>): t<K, B> {
	if (m.height === 0) return empty;
	const left = map(f, m.left);
	const data = f(m.data);
	return node(left, m.key, data, map(f, m.right));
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

/** Data are numbers, texts, and lists and records of such. */
function equal_data(a: unknown, b: unknown): boolean {
	if (Object.is(a, b) || a === b) return true;
	if (typeof a !== "object" || typeof b !== "object" || !a || !b) return false;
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

// What needs it

export function Make<K>(ordered: Balanced_tree.ordered<K>) {
	const tree = Balanced_tree.Make(ordered);
	const { add, find, order, remove } = tree;

	const mem = (key: K, m: t<K, unknown>): boolean => find(key, m).height > 0;

	const find_option = <D>(key: K, m: t<K, D>): D | undefined =>
		find(key, m).data;

	function find_default<D>(otherwise: D, key: K, m: t<K, D>): D {
		const found = find(key, m);
		return found.height > 0 ? found.data : otherwise;
	}

	/** The datum of the key, and the map without it. */
	const pop = <D>(
		key: K,
		m: t<K, D>,
	): readonly [data: D | undefined, rest: t<K, D>] => [
		find(key, m).data,
		remove(key, m),
	];

	const cut = <D>(key: K, m: t<K, D>): Balanced_tree.parts<K, D> =>
		tree.split(join, key, m);

	function split<D>(key: K, m: t<K, D>) {
		const { less, found, greater } = cut(key, m);
		const data: D | undefined = found.data;
		return { less, data, greater };
	}

	// Two maps

	function equal<A, B>(
		eq: (a: A, b: B) => boolean,
		m1: t<K, A>,
		m2: t<K, B>,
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
		const { less, found, greater } = cut(root.key, root === m1 ? m2 : m1);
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
		const { less, found, greater } = cut(m1.key, m2);
		const data = found.height > 0 ? found.data : m1.data;
		const left = update(m1.left, less);
		return join(left, m1.key, data, update(m1.right, greater));
	}

	/**
	 * All keys of both. `rest` gets the parts of `m2` that lie between two
	 * neighbouring keys of `m1`.
	 */
	function combine<A, B, C>(
		first: (data1: A) => C,
		rest: (part: t<K, B>) => t<K, C>,
		both: (data1: A, data2: B) => C,
		m1: t<K, A>,
		m2: t<K, B>,
	): t<K, C> {
		if (m1.height === 0) return rest(m2);
		const { less, found, greater } = cut(m1.key, m2);
		const left = combine(first, rest, both, m1.left, less);
		const right = combine(first, rest, both, m1.right, greater);
		const data = found.height > 0 ? both(m1.data, found.data) : first(m1.data);
		return join(left, m1.key, data, right);
	}

	const map2 = <D>(
		f: (data1: D, data2: D) => D,
		m1: t<K, D>,
		m2: t<K, D>,
	): t<K, D> =>
		combine(
			(data) => data,
			(part) => part,
			f,
			m1,
			m2,
		);

	/** What each map has that the other lacks or has with another datum. */
	function diff_pred<A, B>(
		same: (data2: B, data1: A) => boolean,
		m1: t<K, A>,
		m2: t<K, B>,
	): readonly [only1: t<K, A>, only2: t<K, B>] {
		if (m1.height === 0 || m2.height === 0) return [m1, m2];
		const { less, found, greater } = cut(m1.key, m2);
		const [left1, left2] = diff_pred(same, m1.left, less);
		const [right1, right2] = diff_pred(same, m1.right, greater);
		if (found.height > 0 && same(found.data, m1.data))
			return [merge(left1, right1), merge(left2, right2)];
		return [
			join(left1, m1.key, m1.data, right1),
			found.height > 0
				? join(left2, m1.key, found.data, right2)
				: merge(left2, right2),
		];
	}

	const diff = <D>(m1: t<K, D>, m2: t<K, D>) => diff_pred(equal_data, m1, m2);

	/** All keys of both maps, in increasing order. */
	function fold2<D1, D2, A>(
		both: (key: K, data1: D1, data2: D2, acc: A) => A,
		only1: (key: K, data1: D1, acc: A) => A,
		only2: (key: K, data2: D2, acc: A) => A,
		m1: t<K, D1>,
		m2: t<K, D2>,
		acc: A,
	): A {
		const walk1 = Balanced_tree.walk(m1);
		const walk2 = Balanced_tree.walk(m2);
		let a = Balanced_tree.next(walk1);
		let b = Balanced_tree.next(walk2);
		let result = acc;
		while (a.height > 0 || b.height > 0) {
			const side =
				a.height === 0 ? 1 : b.height === 0 ? -1 : order(a.key, b.key);
			if (side < 0) result = only1(a.key, a.data, result);
			else if (side > 0) result = only2(b.key, b.data, result);
			else result = both(a.key, a.data, b.data, result);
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
		f: (key: K, data1: D1, data2: D2, acc: A) => A,
		m1: t<K, D1>,
		m2: t<K, D2>,
		acc: A,
	): A {
		if (m1.size > m2.size)
			return fold2_sparse((key, b, a, acc) => f(key, a, b, acc), m2, m1, acc);
		return fold(
			(key, data, acc) => {
				const other = find(key, m2);
				return other.height > 0 ? f(key, data, other.data, acc) : acc;
			},
			m1,
			acc,
		);
	}

	/** The elements of the set that are keys of the map. */
	const fold_restriction = <D, A>(
		f: (key: K, data: D, acc: A) => A,
		s: Balanced_set.t<K>,
		m: t<K, D>,
		acc: A,
	): A => fold2_sparse((key, _, data, acc) => f(key, data, acc), s, m, acc);

	/** All elements of the set; `missing` gets those that are no keys of the map. */
	const fold_elements = <D, A>(
		f: (key: K, data: D, acc: A) => A,
		missing: (key: K, acc: A) => A,
		s: Balanced_set.t<K>,
		m: t<K, D>,
		acc: A,
	): A =>
		fold(
			(key, _, acc) => {
				const found = find(key, m);
				return found.height > 0 ? f(key, found.data, acc) : missing(key, acc);
			},
			s,
			acc,
		);

	// Text and JSON

	const print = <D>(print_data: (data: D) => string, m: t<K, D>): string =>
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
				for (const item of json) m = add(...binding.of_json(item), m);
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
	};
}

export type operations<K> = ReturnType<typeof Make<K>>;
