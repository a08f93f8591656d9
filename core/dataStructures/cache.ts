/**
 * Remembers keys: all that were ever added, or the last so many distinct ones.
 * Adding a key that is still remembered does not make it younger.
 */
import * as Failure from "./failure.ts";
import * as SetMap from "./setMap.ts";

/** Changed in place. */
export type t<K> = {
	/** How many keys it remembers; all without a size. */
	readonly size: number | undefined;
	set: SetMap.set<K>;
	last: K | undefined;
	/** The keys of a cache with a size, each new one written over the oldest. */
	readonly ring: K[];
	offset: number;
};

export function Make<K>(ordered: SetMap.ordered<K>) {
	const { Set: Keys } = SetMap.Make(ordered);

	function create(size?: number): t<K> {
		if (size !== undefined && !(size >= 1))
			throw new Failure.Invalid_argument(`Cache.create: ${size}`);
		return { size, set: Keys.empty, last: undefined, ring: [], offset: 0 };
	}

	function add(key: K, cache: t<K>): void {
		cache.last = key;
		const set = Keys.add(key, cache.set);
		if (set === cache.set) return;
		cache.set = set;
		const { size, ring, offset } = cache;
		if (size === undefined) return;
		if (offset < ring.length) cache.set = Keys.remove(ring[offset], set);
		ring[offset] = key;
		cache.offset = (offset + 1) % size;
	}

	const last = (cache: t<K>): K | undefined => cache.last;

	const fold = <A>(f: (key: K, acc: A) => A, cache: t<K>, acc: A): A =>
		Keys.fold(f, cache.set, acc);

	const iter = (f: (key: K) => void, cache: t<K>): void =>
		Keys.iter(f, cache.set);

	return { create, add, last, fold, iter };
}
