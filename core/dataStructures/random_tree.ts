/**
 * Draws an id with a chance in proportion to its weight: the next rule, by the
 * activities of all rules. An infinite weight comes before every finite one.
 */
import * as Failure from "./failure.ts";
import * as IntCollection from "./intCollection.ts";
import * as Random_state from "./random_state.ts";

/**
 * Ids go from 0 to `capacity` - 1. `sums` is a tree in which node `k` has the
 * sixteen sons from `16 k + 1` on and holds their sum; the weights, by id, are
 * its lowest layer, which begins at `leaves`.
 */
export type t = {
	readonly capacity: number;
	readonly leaves: number;
	readonly sums: Float64Array;
	/** Their weight is 0 in `sums`. */
	readonly infinite: IntCollection.t;
	/**
	 * A change of weight is added to the sums above it, and each addition rounds.
	 * This is the sum of all totals that were rounded since the sums were last
	 * made anew, a measure of how far off they may be.
	 */
	rounded: number;
};

const fan_bits = 4;
const fan = 1 << fan_bits;

export function create(capacity: number): t {
	let leaves = 0;
	let width = 1;
	while (width < capacity) {
		leaves += width;
		width *= fan;
	}
	const blocks = Math.ceil(capacity / fan);
	return {
		capacity,
		leaves,
		sums: new Float64Array(Math.max(1, leaves + blocks * fan)),
		infinite: IntCollection.create(0),
		rounded: 0,
	};
}

export function add(tree: t, id: number, weight: number): void {
	if (!(weight >= 0))
		throw new Failure.Invalid_argument(
			"Negative value forbidden in Random_tree",
		);
	check_id(tree, id);
	if (weight === Number.POSITIVE_INFINITY) {
		IntCollection.add(tree.infinite, id);
		set(tree, id, 0);
		return;
	}
	if (tree.infinite.size > 0) IntCollection.remove(tree.infinite, id);
	set(tree, id, weight);
}

function check_id({ capacity }: t, id: number): void {
	if (!(id >= 0 && id < capacity))
		throw new Failure.Invalid_argument(
			`Random_tree: no id ${id} below ${capacity}`,
		);
}

function set(tree: t, id: number, weight: number): void {
	const { sums } = tree;
	let node = tree.leaves + id;
	const old = sums[node];
	if (weight === old) return;
	const change = weight - old;
	sums[node] = weight;
	while (node > 0) {
		node = (node - 1) >> fan_bits;
		sums[node] += change;
	}
	tree.rounded += sums[0] + old;
}

/** The weight of an id, 0 if it is infinite. */
export function find(tree: t, id: number): number {
	check_id(tree, id);
	return tree.sums[tree.leaves + id];
}

export const is_infinite = ({ infinite }: t, id: number): boolean =>
	IntCollection.mem(infinite, id);

export const total = (tree: t): number =>
	tree.infinite.size > 0 ? Number.POSITIVE_INFINITY : finite_total(tree);

/** The sum of all weights that are not infinite. */
export function finite_total(tree: t): number {
	// A sum that was too large for a number stays so, whatever is taken from it.
	if (
		tree.rounded > tree.sums[0] * 2 ** 20 ||
		tree.sums[0] === Number.POSITIVE_INFINITY
	)
		add_up(tree);
	return tree.sums[0];
}

/** Makes all sums anew from the weights. */
function add_up(tree: t): void {
	const { sums, leaves } = tree;
	sums.fill(0, 0, leaves);
	for (let node = sums.length - 1; node > 0; node--)
		sums[(node - 1) >> fan_bits] += sums[node];
	tree.rounded = 0;
}

/** The ids lie side by side in their order, each as wide as its weight. */
export function random(tree: t, random_state: Random_state.t): number {
	const drawn = IntCollection.random(tree.infinite, random_state);
	if (drawn !== undefined) return drawn;
	const all = total(tree);
	if (!(all > 0)) throw new Failure.Not_found("Random_tree.random: no weight");
	for (;;) {
		const id = id_at(tree, Random_state.float(random_state, all));
		if (id >= 0) return id;
	}
}

/** -1 behind the last id, where rounding leads once in a very long while. */
function id_at({ sums, leaves }: t, place: number): number {
	let rest = place;
	let node = 0;
	while (node < leaves) {
		node = (node << fan_bits) + 1;
		const end = node + fan;
		while (rest >= sums[node]) {
			rest -= sums[node];
			if (++node === end) return -1;
		}
	}
	return node - leaves;
}

export const copy = (tree: t): t => ({
	...tree,
	sums: tree.sums.slice(),
	infinite: IntCollection.copy(tree.infinite),
});

/**
 * Takes over the finite weights of a tree that is not larger. Which ids are
 * infinite stays as it is in the target.
 */
export function copy_in(source: t, target: t): t {
	const { leaves, capacity } = source;
	target.sums.set(
		source.sums.subarray(leaves, leaves + capacity),
		target.leaves,
	);
	add_up(target);
	return target;
}

/** Every id with its weight, and whether the sums agree with them. */
export function debug_print(tree: t): string {
	const exact = copy(tree);
	add_up(exact);
	const consistent = tree.sums.every(
		(sum, node) => Math.abs(sum - exact.sums[node]) <= exact.sums[0] * 1e-9,
	);
	const weights = Array.from({ length: tree.capacity }, (_, id) => {
		const mark = is_infinite(tree, id) ? " infinite" : "";
		return `${id}:${find(tree, id).toFixed(6)}${mark}`;
	});
	return `${consistent ? "" : "un"}consistent: [${weights.join(", ")}]`;
}
