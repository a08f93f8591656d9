/**
 * The search tree beneath the ordered sets and maps. No operation changes a
 * tree: an update makes the nodes on its path anew and shares all others with
 * the tree that it was given. Where there is nothing to change it returns that
 * very tree, so callers may compare by identity.
 */

/**
 * Keys on the left are less than `key`, keys on the right greater. The empty
 * tree is a node too, the only one of height 0, which spares every look at a
 * height a test; its key and datum read as `undefined`.
 */
export type t<K, D> = {
	readonly left: t<K, D>;
	readonly key: K;
	readonly data: D;
	readonly right: t<K, D>;
	readonly height: number;
	readonly size: number;
};

/** Keys that compare as 0 are the same key. */
export type ordered<K> = {
	readonly compare: (a: K, b: K) => number;
	readonly print: (key: K) => string;
};

export const empty: t<never, never> = {
	left: undefined as never,
	key: undefined as never,
	data: undefined as never,
	right: undefined as never,
	height: 0,
	size: 0,
};

export const is_empty = (tree: t<unknown, unknown>): boolean =>
	tree.height === 0;

export const node = <K, D>(
	left: t<K, D>,
	key: K,
	data: D,
	right: t<K, D>,
): t<K, D> => ({
	left,
	key,
	data,
	right,
	height: Math.max(left.height, right.height) + 1,
	size: left.size + right.size + 1,
});

/** How much higher than its neighbour a subtree may be. */
export const tolerance = 2;

/** The node, rotated once if one side is too high. */
export function balance<K, D>(
	left: t<K, D>,
	key: K,
	data: D,
	right: t<K, D>,
): t<K, D> {
	if (left.height > right.height + tolerance) {
		const { left: outer, right: inner } = left;
		if (inner.height <= outer.height)
			return node(outer, left.key, left.data, node(inner, key, data, right));
		return node(
			node(outer, left.key, left.data, inner.left),
			inner.key,
			inner.data,
			node(inner.right, key, data, right),
		);
	}
	if (right.height > left.height + tolerance) {
		const { left: inner, right: outer } = right;
		if (inner.height <= outer.height)
			return node(node(left, key, data, inner), right.key, right.data, outer);
		return node(
			node(left, key, data, inner.left),
			inner.key,
			inner.data,
			node(inner.right, right.key, right.data, outer),
		);
	}
	return node(left, key, data, right);
}

// The ends

export function first<K, D>(tree: t<K, D>): t<K, D> {
	let found = tree;
	while (found.height > 0 && found.left.height > 0) found = found.left;
	return found;
}

export function last<K, D>(tree: t<K, D>): t<K, D> {
	let found = tree;
	while (found.height > 0 && found.right.height > 0) found = found.right;
	return found;
}

export function remove_first<K, D>(tree: t<K, D>): t<K, D> {
	if (tree.height === 0) return tree;
	if (tree.left.height === 0) return tree.right;
	return balance(remove_first(tree.left), tree.key, tree.data, tree.right);
}

/** Both trees in one; all keys of the first are less than those of the second. */
export function merge<K, D>(left: t<K, D>, right: t<K, D>): t<K, D> {
	if (left.height === 0) return right;
	if (right.height === 0) return left;
	const { key, data } = first(right);
	return balance(left, key, data, remove_first(right));
}

// Two trees side by side

/** The nodes still to come of a walk in increasing order, the next one on top. */
export type walk<K, D> = t<K, D>[];

export function walk<K, D>(tree: t<K, D>): walk<K, D> {
	const pending: walk<K, D> = [];
	descend(pending, tree);
	return pending;
}

function descend<K, D>(pending: walk<K, D>, tree: t<K, D>): void {
	for (let next = tree; next.height > 0; next = next.left) pending.push(next);
}

/** The next node of the walk, the empty tree at its end. */
export function next<K, D>(pending: walk<K, D>): t<K, D> {
	const node = pending.pop();
	if (node === undefined) return empty;
	descend(pending, node.right);
	return node;
}

// What needs the order of the keys

export const int_compare = (a: number, b: number): number =>
	a < b ? -1 : a > b ? 1 : 0;

export type parts<K, D> = {
	readonly less: t<K, D>;
	/** The node of the key itself, or the empty tree. */
	readonly found: t<K, D>;
	readonly greater: t<K, D>;
};

export function Make<K>({ compare }: ordered<K>) {
	// All instances run the same code, in which a call of one of many comparisons
	// can't be inlined. Integers, by far the most frequent keys, do without it.
	const are_integers = (compare as unknown) === int_compare;
	const order = (a: K, b: K): number =>
		are_integers ? (a as number) - (b as number) : compare(a, b);

	/** The node of the key, or the empty tree. */
	function find<D>(tree: t<K, D>, key: K): t<K, D> {
		let place = tree;
		while (place.height > 0) {
			const side = order(key, place.key);
			if (side === 0) break;
			place = side < 0 ? place.left : place.right;
		}
		return place;
	}

	/** A key that is there stays as it is stored and gets the new datum. */
	function add<D>(tree: t<K, D>, key: K, data: D): t<K, D> {
		if (tree.height === 0) return node(empty, key, data, empty);
		const side = order(key, tree.key);
		if (side === 0)
			return data === tree.data
				? tree
				: node(tree.left, tree.key, data, tree.right);
		if (side < 0) {
			const left = add(tree.left, key, data);
			if (left === tree.left) return tree;
			return balance(left, tree.key, tree.data, tree.right);
		}
		const right = add(tree.right, key, data);
		if (right === tree.right) return tree;
		return balance(tree.left, tree.key, tree.data, right);
	}

	function remove<D>(tree: t<K, D>, key: K): t<K, D> {
		if (tree.height === 0) return tree;
		const side = order(key, tree.key);
		if (side === 0) return merge(tree.left, tree.right);
		if (side < 0) {
			const left = remove(tree.left, key);
			if (left === tree.left) return tree;
			return balance(left, tree.key, tree.data, tree.right);
		}
		const right = remove(tree.right, key);
		if (right === tree.right) return tree;
		return balance(tree.left, tree.key, tree.data, right);
	}

	/** Sets and maps each put the halves together with a `join` of their own. */
	function split<D>(
		join: (left: t<K, D>, key: K, data: D, right: t<K, D>) => t<K, D>,
		key: K,
		tree: t<K, D>,
	): parts<K, D> {
		if (tree.height === 0) return { less: empty, found: empty, greater: empty };
		const side = order(key, tree.key);
		if (side === 0)
			return { less: tree.left, found: tree, greater: tree.right };
		if (side < 0) {
			const { less, found, greater } = split(join, key, tree.left);
			const rest = join(greater, tree.key, tree.data, tree.right);
			return { less, found, greater: rest };
		}
		const { less, found, greater } = split(join, key, tree.right);
		const rest = join(tree.left, tree.key, tree.data, less);
		return { less: rest, found, greater };
	}

	return { order, find, add, remove, split };
}

// Reports

/** Is told of every misuse that an operation ending in `_with_logs` meets. */
type warn = (problem: string) => void;

/**
 * An operation that can be misused, with a report: an element added twice, a
 * missing one looked up. It answers what the plain operation does.
 */
export const reporting =
	<A extends readonly unknown[], R>(
		operation: (...args: A) => R,
		is_misused: (...result_and_args: never[]) => boolean,
		problem: string,
	) =>
	(warn: warn, ...args: A): R => {
		const result = operation(...args);
		if (is_misused(...([result, ...args] as never[]))) warn(problem);
		return result;
	};

/** Where an operation should have changed the tree, but has handed it back. */
export const unchanged = (result: unknown, tree: unknown): boolean =>
	result === tree;
