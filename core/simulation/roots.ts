/**
 * The instances of every pattern in the mixture. The agent under the root of a
 * pattern settles where all its other agents are, so an instance is known by that
 * agent alone.
 */
import type * as Random_state from "../dataStructures/random_state.ts";
import * as Edges from "../site_graphs/edges.ts";
import * as Pattern from "../site_graphs/pattern.ts";
import type * as Pattern_env from "../site_graphs/pattern_env.ts";
import * as Root_sets from "./root_sets.ts";
import * as Roots_by_complex from "./roots_by_complex.ts";
import * as Waiting from "./waiting.ts";

export type t = {
	/** By pattern. */
	readonly roots_of_patterns: Root_sets.t;
	/** Only for the patterns of rules that act within one complex. */
	readonly roots_of_unary_patterns: readonly (Roots_by_complex.t | undefined)[];
	readonly unary_patterns: readonly Pattern.id[];
	/** The complexes in which such rules may have other instances than before. */
	readonly mod_connectivity_store: Waiting.t;
};

export function empty(
	env: Pattern_env.t,
	unary_patterns: readonly Pattern.id[],
): t {
	const roots_of_unary_patterns: (Roots_by_complex.t | undefined)[] = [];
	for (const pattern of unary_patterns)
		roots_of_unary_patterns[pattern] = Roots_by_complex.empty();
	return {
		roots_of_patterns: Root_sets.create(kinds(env)),
		roots_of_unary_patterns,
		unary_patterns,
		mod_connectivity_store: Waiting.create(0),
	};
}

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
	roots: t,
	edges: Edges.t,
	pattern: Pattern.id,
	root: number,
): void {
	Root_sets.add(roots.roots_of_patterns, pattern, root);
	if (roots.unary_patterns.length === 0) return;
	const by_complex = roots.roots_of_unary_patterns[pattern];
	if (by_complex === undefined) return;
	const complex = Edges.get_connected_component(edges, root);
	Roots_by_complex.add(by_complex, root, complex);
	Waiting.add(roots.mod_connectivity_store, complex);
}

/** While the root still has the complex that it was added with. */
export function remove(
	roots: t,
	edges: Edges.t,
	pattern: Pattern.id,
	root: number,
): void {
	Root_sets.remove(roots.roots_of_patterns, pattern, root);
	if (roots.unary_patterns.length === 0) return;
	const by_complex = roots.roots_of_unary_patterns[pattern];
	if (by_complex === undefined) return;
	const complex = Edges.get_connected_component(edges, root);
	Roots_by_complex.remove(by_complex, root, complex);
	Waiting.add(roots.mod_connectivity_store, complex);
}

// Complexes that change

/** Follows a new bond of an agent; `absorbed` is what `Edges.add_link` answered. */
export function merge_cc(
	roots: t,
	edges: Edges.t,
	agent: number,
	absorbed: number,
): void {
	const kept = Edges.get_connected_component(edges, agent);
	// A bond within one complex also counts: it makes ways shorter.
	Waiting.add(roots.mod_connectivity_store, kept);
	if (absorbed === Edges.no_component) return;
	Waiting.add(roots.mod_connectivity_store, absorbed);
	for (const pattern of roots.unary_patterns) {
		const by_complex = roots.roots_of_unary_patterns[pattern];
		if (by_complex) Roots_by_complex.merge(by_complex, kept, absorbed);
	}
}

/** Follows a broken bond between two agents; `part` is what `Edges.remove_link` answered. */
export function break_apart_cc(
	roots: t,
	edges: Edges.t,
	agent: number,
	partner: number,
	part: number,
): void {
	const one = Edges.get_connected_component(edges, agent);
	const other = Edges.get_connected_component(edges, partner);
	Waiting.add(roots.mod_connectivity_store, one);
	if (part === Edges.no_component) return;
	Waiting.add(roots.mod_connectivity_store, other);
	const former = one === part ? other : one;
	for (const pattern of roots.unary_patterns) {
		const by_complex = roots.roots_of_unary_patterns[pattern];
		if (by_complex) Roots_by_complex.split(by_complex, former, part, edges);
	}
}

export function number_in_complex(
	{ roots_of_unary_patterns }: t,
	pattern: Pattern.id,
	complex: number,
): number {
	const roots = roots_of_unary_patterns[pattern];
	return roots === undefined ? 0 : Roots_by_complex.count(roots, complex);
}

/** Whether two patterns have one root each in this complex, and it is the same agent. */
export function share_only_root(
	{ roots_of_unary_patterns }: t,
	one: Pattern.id,
	other: Pattern.id,
	complex: number,
): boolean {
	const roots = roots_of_unary_patterns[one];
	const others = roots_of_unary_patterns[other];
	return (
		roots !== undefined &&
		others !== undefined &&
		Roots_by_complex.count(roots, complex) === 1 &&
		Roots_by_complex.count(others, complex) === 1 &&
		Roots_by_complex.some(roots, complex) ===
			Roots_by_complex.some(others, complex)
	);
}

export function list_in_complex(
	{ roots_of_unary_patterns }: t,
	pattern: Pattern.id,
	complex: number,
): readonly number[] {
	const roots = roots_of_unary_patterns[pattern];
	return roots === undefined ? [] : Roots_by_complex.list(roots, complex);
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

/** Each root of the pattern in this complex is equally likely; -1 where there is none. */
export function random_in_complex(
	roots: t,
	random_state: Random_state.t,
	edges: Edges.t,
	pattern: Pattern.id,
	complex: number,
): number {
	const by_complex = roots.roots_of_unary_patterns[pattern];
	if (by_complex === undefined) return -1;
	const size = Roots_by_complex.count(by_complex, complex);
	if (size * size <= number(roots, pattern))
		return Roots_by_complex.random(by_complex, random_state, complex);
	// In a large complex, trying roots from anywhere is faster than counting along.
	for (;;) {
		const root = Root_sets.random(
			roots.roots_of_patterns,
			random_state,
			pattern,
		);
		if (Edges.get_connected_component(edges, root) === complex) return root;
	}
}
