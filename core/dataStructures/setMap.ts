/** Ordered sets and maps over any type of elements, and ways to regroup them. */
import * as Balanced_map from "./balanced_map.ts";
import * as Balanced_set from "./balanced_set.ts";
import type * as Balanced_tree from "./balanced_tree.ts";

export type ordered<K> = Balanced_tree.ordered<K>;

export type set<K> = Balanced_set.t<K>;
export type map<K, D> = Balanced_map.t<K, D>;

/** The operations on sets of one type of elements and on maps from it. */
export const Make = <K>(ordered: ordered<K>) => ({
	Set: Balanced_set.Make(ordered),
	Map: Balanced_map.Make(ordered),
});

export type instance<K> = ReturnType<typeof Make<K>>;

/**
 * Regroups sets and maps over `A` by a function from `A` to `B`. What falls
 * together is merged in increasing order of the old keys, beginning with
 * `identity_elt`.
 */
export const Proj = <A, B>(a: instance<A>, b: instance<B>) => ({
	proj_map: <D, R>(
		m: map<A, D>,
		f: (key: A) => B,
		identity_elt: R,
		merge: (previous: R, data: D) => R,
	): map<B, R> =>
		a.Map.fold<A, D, map<B, R>>(m, b.Map.empty, (projected, key, data) => {
			const image = f(key);
			const previous = b.Map.find_default(projected, image, identity_elt);
			return b.Map.add(projected, image, merge(previous, data));
		}),

	proj_set: (s: set<A>, f: (x: A) => B): set<B> =>
		a.Set.fold(s, b.Set.empty, (images, x) => b.Set.add(images, f(x))),

	partition_set: (s: set<A>, f: (x: A) => B): map<B, set<A>> =>
		a.Set.fold<A, map<B, set<A>>>(s, b.Map.empty, (classes, x) => {
			const image = f(x);
			const members = b.Map.find_default(classes, image, a.Set.empty);
			return b.Map.add(classes, image, a.Set.add(members, x));
		}),
});

/** Regroups a map over `A` into a map over `B` of maps over `C`. */
export const Proj2 = <A, B, C>(
	a: instance<A>,
	b: instance<B>,
	c: instance<C>,
) => ({
	proj2: <D, R>(
		m: map<A, D>,
		f: (key: A) => B,
		g: (key: A) => C,
		identity_elt: R,
		merge: (previous: R, data: D) => R,
	): map<B, map<C, R>> =>
		a.Map.fold<A, D, map<B, map<C, R>>>(
			m,
			b.Map.empty,
			(projected, key, data) => {
				const outer = f(key);
				const group = b.Map.find_default(projected, outer, c.Map.empty);
				const inner = g(key);
				const previous = c.Map.find_default(group, inner, identity_elt);
				const merged = c.Map.add(group, inner, merge(previous, data));
				return b.Map.add(projected, outer, merged);
			},
		),
});
