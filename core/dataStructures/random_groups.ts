/**
 * Draws an id with a chance in proportion to its weight, where the weights of many
 * ids have a factor in common: the activities of all rules that need one enzyme. A
 * new factor is one step, however many weights it changes.
 */
import type * as Random_state from "./random_state.ts";
import * as Random_tree from "./random_tree.ts";

type group = {
	readonly ids: Int32Array;
	/** In the order of the ids, and without the factor. */
	readonly weights: Random_tree.t;
	factor: number;
};

/**
 * The tree holds the weights of ids without a group, which are changed there. For each
 * group it has one more place, with all its finite weights; infinite ones stand under
 * their own id.
 */
export type t = {
	readonly tree: Random_tree.t;
	readonly ids: number;
	readonly groups: readonly group[];
	/** By id: its group, or `no_group`, and its place there. */
	readonly group_of: Int32Array;
	readonly places: Int32Array;
};

export const no_group = -1;

/** At first all weights and factors are 0. No id is in two groups. */
export function create(ids: number, groups: readonly (readonly number[])[]): t {
	const group_of = new Int32Array(ids).fill(no_group);
	const places = new Int32Array(ids);
	groups.forEach((members, group) => {
		members.forEach((id, place) => {
			group_of[id] = group;
			places[id] = place;
		});
	});
	return {
		tree: Random_tree.create(ids + groups.length),
		ids,
		groups: groups.map((members) => ({
			ids: Int32Array.from(members),
			weights: Random_tree.create(members.length),
			factor: 0,
		})),
		group_of,
		places,
	};
}

export const copy = (all: t): t => ({
	...all,
	tree: Random_tree.copy(all.tree),
	groups: all.groups.map((group) => ({
		...group,
		weights: Random_tree.copy(group.weights),
	})),
});

/**
 * To be called when the factor or any weight of the group has changed. Answers the sum
 * of its finite weights; if that is more than a number can hold, nothing has changed.
 */
export function set_factor(
	{ tree, ids, groups }: t,
	group: number,
	factor: number,
): number {
	const { weights, ids: members } = groups[group];
	const sum = factor === 0 ? 0 : factor * Random_tree.finite_total(weights);
	if (sum === Number.POSITIVE_INFINITY) return sum;
	groups[group].factor = factor;
	Random_tree.add(tree, ids + group, sum);
	if (weights.infinite.size + tree.infinite.size > 0)
		members.forEach((id, place) => {
			const is_infinite = factor > 0 && Random_tree.is_infinite(weights, place);
			Random_tree.add(tree, id, is_infinite ? Number.POSITIVE_INFINITY : 0);
		});
	return sum;
}

/** The weight of an id with its factor, 0 if it is infinite. */
export function find(all: t, id: number): number {
	const group = all.group_of[id];
	if (group === no_group) return Random_tree.find(all.tree, id);
	const { weights, factor } = all.groups[group];
	return factor * Random_tree.find(weights, all.places[id]);
}

export const is_infinite = ({ tree }: t, id: number): boolean =>
	Random_tree.is_infinite(tree, id);

export const total = ({ tree }: t): number => Random_tree.total(tree);

export function random(all: t, random_state: Random_state.t): number {
	const drawn = Random_tree.random(all.tree, random_state);
	if (drawn < all.ids) return drawn;
	const { ids, weights } = all.groups[drawn - all.ids];
	return ids[Random_tree.random(weights, random_state)];
}
