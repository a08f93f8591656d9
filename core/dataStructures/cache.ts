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

	function add(cache: t<K>, key: K): void {
		cache.last = key;
		const set = Keys.add(cache.set, key);
		if (set === cache.set) return;
		cache.set = set;
		const { size, ring, offset } = cache;
		if (size === undefined) return;
		if (offset < ring.length) cache.set = Keys.remove(set, ring[offset]);
		ring[offset] = key;
		cache.offset = (offset + 1) % size;
	}

	const last = (cache: t<K>): K | undefined => cache.last;

	const fold = <A>(cache: t<K>, acc: A, f: (acc: A, key: K) => A): A =>
		Keys.fold(cache.set, acc, f);

	const iter = (cache: t<K>, f: (key: K) => void): void =>
		Keys.iter(cache.set, f);

	return { create, add, last, fold, iter };
}
