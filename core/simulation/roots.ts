/**
 * The instances of every pattern in the mixture. The agent under the root of a
 * pattern settles where all its other agents are, so an instance is known by that
 * agent alone.
 */
import type * as Random_state from "../dataStructures/random_state.ts";
import * as Edges from "../site_graphs/edges.ts";
import * as Pattern from "../site_graphs/pattern.ts";
import type * as Pattern_env from "../site_graphs/pattern_env.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Root_sets from "./root_sets.ts";
import * as Roots_by_complex from "./roots_by_complex.ts";

export type t = {
	/** By pattern. */
	readonly roots_of_patterns: Root_sets.t;
	/** Only for the patterns of rules that act within one complex. */
	readonly by_complex: Roots_by_complex.t;
};

export const empty = (
	env: Pattern_env.t,
	rules: readonly Primitives.elementary_rule[],
): t => ({
	roots_of_patterns: Root_sets.create(kinds(env)),
	by_complex: Roots_by_complex.empty(env, rules),
});

/** A pattern that says so much holds for few agents. */
const much = 4;

/** By pattern. The type of the agents under its root is -1 where nobody asks for them. */
const kinds = (env: Pattern_env.t): readonly Root_sets.kind[] =>
	env.dag.map(({ roots, content }) => ({
		type: roots?.type ?? -1,
		is_rare: Pattern.weight(content) >= much,
	}));

/** Takes in the patterns that were not known before. */
export const add_patterns = (
	{ roots_of_patterns }: t,
	env: Pattern_env.t,
): void => Root_sets.add_sets(roots_of_patterns, kinds(env));

export const number = ({ roots_of_patterns }: t, pattern: Pattern.id): number =>
	roots_of_patterns.sizes[pattern];

export const list = (
	{ roots_of_patterns }: t,
	pattern: Pattern.id,
): readonly number[] =>
	Array.from({ length: roots_of_patterns.sizes[pattern] }, (_, place) =>
		Root_sets.member(roots_of_patterns, pattern, place),
	);

export function add(
	{ roots_of_patterns, by_complex }: t,
	edges: Edges.t,
	pattern: Pattern.id,
	root: number,
): void {
	const is_new = Root_sets.add(roots_of_patterns, pattern, root);
	if (by_complex.patterns.length > 0 && is_new && by_complex.readers[pattern])
		Roots_by_complex.add(by_complex, edges, pattern, root);
}

/** While the root still has the complex that it was added with. */
export function remove(
	{ roots_of_patterns, by_complex }: t,
	edges: Edges.t,
	pattern: Pattern.id,
	root: number,
): void {
	const was_there = Root_sets.remove(roots_of_patterns, pattern, root);
	if (
		by_complex.patterns.length > 0 &&
		was_there &&
		by_complex.readers[pattern]
	)
		Roots_by_complex.remove(by_complex, edges, pattern, root);
}

// Complexes that change

/** Follows a new bond of an agent; `absorbed` is what `Edges.add_link` answered. */
export function merge_cc(
	{ by_complex }: t,
	edges: Edges.t,
	agent: number,
	absorbed: number,
): void {
	const kept = Edges.get_connected_component(edges, agent);
	if (absorbed === Edges.no_component)
		Roots_by_complex.change_distances(by_complex, kept);
	else Roots_by_complex.merge(by_complex, edges, kept, absorbed);
}

/** Follows a broken bond between two agents; `part` is what `Edges.remove_link` answered. */
export function break_apart_cc(
	{ by_complex }: t,
	edges: Edges.t,
	agent: number,
	partner: number,
	part: number,
): void {
	const one = Edges.get_connected_component(edges, agent);
	const other = Edges.get_connected_component(edges, partner);
	if (part === Edges.no_component)
		Roots_by_complex.change_distances(by_complex, one);
	else
		Roots_by_complex.split(by_complex, edges, one === part ? other : one, part);
}

/** Every complex in which the pattern has a root. */
export const complexes = (
	roots: t,
	edges: Edges.t,
	pattern: Pattern.id,
): ReadonlySet<number> =>
	new Set(
		list(roots, pattern).map((root) =>
			Edges.get_connected_component(edges, root),
		),
	);

/** Each root of the pattern in this complex is equally likely. There has to be one. */
export function random_in_complex(
	roots: t,
	random_state: Random_state.t,
	edges: Edges.t,
	pattern: Pattern.id,
	complex: number,
): number {
	const { roots_of_patterns, by_complex } = roots;
	const size = Roots_by_complex.number(by_complex, pattern, complex);
	if (size * size <= number(roots, pattern))
		return Roots_by_complex.random(by_complex, random_state, pattern, complex);
	// In a large complex, trying roots from anywhere is faster than counting along.
	for (;;) {
		const root = Root_sets.random(roots_of_patterns, random_state, pattern);
		if (Edges.get_connected_component(edges, root) === complex) return root;
	}
}
