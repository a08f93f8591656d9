/** Ordered sets and maps over any type of elements, and ways to regroup them. */
import * as Balanced_map from "./balanced_map.ts";
import * as Balanced_set from "./balanced_set.ts";
import type * as Balanced_tree from "./balanced_tree.ts";
import * as Logged_map from "./logged_map.ts";

export type ordered<K> = Balanced_tree.ordered<K>;
export type warn<P, E> = Balanced_tree.warn<P, E>;

export type set<K> = Balanced_set.t<K>;
export type map<K, D> = Balanced_map.t<K, D>;

/** The operations on sets of one type of elements and on maps from it. */
export function Make<K>(ordered: ordered<K>) {
	const map = Balanced_map.Make(ordered);
	return {
		Set: Balanced_set.Make(ordered),
		Map: { ...map, ...Logged_map.Make(map) },
	};
}

export type instance<K> = ReturnType<typeof Make<K>>;

/**
 * Regroups sets and maps over `A` by a function from `A` to `B`. What falls
 * together is merged in increasing order of the old keys, beginning with
 * `identity_elt`.
 */
export function Proj<A, B>(a: instance<A>, b: instance<B>) {
	const proj_map = <D, R>(
		f: (key: A) => B,
		identity_elt: R,
		merge: (previous: R, data: D) => R,
		m: map<A, D>,
	): map<B, R> =>
		a.Map.fold<A, D, map<B, R>>(
			(key, data, projected) => {
				const image = f(key);
				const previous = b.Map.find_default(identity_elt, image, projected);
				return b.Map.add(image, merge(previous, data), projected);
			},
			m,
			b.Map.empty,
		);

	const proj_set = (f: (x: A) => B, s: set<A>): set<B> =>
		a.Set.fold((x, images) => b.Set.add(f(x), images), s, b.Set.empty);

	const partition_set = (f: (x: A) => B, s: set<A>): map<B, set<A>> =>
		a.Set.fold<A, map<B, set<A>>>(
			(x, classes) => {
				const image = f(x);
				const members = b.Map.find_default(a.Set.empty, image, classes);
				return b.Map.add(image, a.Set.add(x, members), classes);
			},
			s,
			b.Map.empty,
		);

	return { proj_map, proj_set, partition_set };
}

/** Regroups a map over `A` into a map over `B` of maps over `C`. */
export function Proj2<A, B, C>(a: instance<A>, b: instance<B>, c: instance<C>) {
	const proj2 = <D, R>(
		f: (key: A) => B,
		g: (key: A) => C,
		identity_elt: R,
		merge: (previous: R, data: D) => R,
		m: map<A, D>,
	): map<B, map<C, R>> =>
		a.Map.fold<A, D, map<B, map<C, R>>>(
			(key, data, projected) => {
				const outer = f(key);
				const inner = g(key);
				const group = b.Map.find_default(c.Map.empty, outer, projected);
				const previous = c.Map.find_default(identity_elt, inner, group);
				const merged = c.Map.add(inner, merge(previous, data), group);
				return b.Map.add(outer, merged, projected);
			},
			m,
			b.Map.empty,
		);

	return { proj2 };
}
