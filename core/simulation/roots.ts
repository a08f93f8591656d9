/**
 * The instances of every pattern in the mixture. The agent under the root of a
 * pattern settles where all its other agents are, so an instance is known by that
 * agent alone.
 */
import type * as Random_state from "../dataStructures/random_state.ts";
import * as Edges from "../site_graphs/edges.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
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
		roots_of_patterns: Root_sets.create(types(env)),
		roots_of_unary_patterns,
		unary_patterns,
		mod_connectivity_store: Waiting.create(0),
	};
}

/** By pattern: the type of the agents under its root, or -1 where nobody asks for them. */
const types = (env: Pattern_env.t): readonly number[] =>
	env.dag.map(({ roots }) => roots?.type ?? -1);

/** Takes in the patterns that were not known before. */
export const add_patterns = (
	env: Pattern_env.t,
	{ roots_of_patterns }: t,
): void => Root_sets.add_sets(types(env), roots_of_patterns);

export const number = ({ roots_of_patterns }: t, pattern: Pattern.id): number =>
	roots_of_patterns.sizes[pattern];

export const list = (
	{ roots_of_patterns }: t,
	pattern: Pattern.id,
): readonly number[] =>
	Array.from({ length: roots_of_patterns.sizes[pattern] }, (_, place) =>
		Root_sets.member(pattern, place, roots_of_patterns),
	);

export function add(
	roots: t,
	edges: Edges.t,
	pattern: Pattern.id,
	root: number,
): void {
	Root_sets.add(pattern, root, roots.roots_of_patterns);
	if (roots.unary_patterns.length === 0) return;
	const by_complex = roots.roots_of_unary_patterns[pattern];
	if (by_complex === undefined) return;
	const complex = Edges.get_connected_component(root, edges);
	Roots_by_complex.add(root, complex, by_complex);
	Waiting.add(complex, roots.mod_connectivity_store);
}

/** While the root still has the complex that it was added with. */
export function remove(
	roots: t,
	edges: Edges.t,
	pattern: Pattern.id,
	root: number,
): void {
	Root_sets.remove(pattern, root, roots.roots_of_patterns);
	if (roots.unary_patterns.length === 0) return;
	const by_complex = roots.roots_of_unary_patterns[pattern];
	if (by_complex === undefined) return;
	const complex = Edges.get_connected_component(root, edges);
	Roots_by_complex.remove(root, complex, by_complex);
	Waiting.add(complex, roots.mod_connectivity_store);
}

// Complexes that change

/** Follows a new bond of an agent; `absorbed` is what `Edges.bind` answered. */
export function merge_cc(
	roots: t,
	edges: Edges.t,
	agent: number,
	absorbed: number,
): void {
	const kept = Edges.get_connected_component(agent, edges);
	// A bond within one complex also counts: it makes ways shorter.
	Waiting.add(kept, roots.mod_connectivity_store);
	if (absorbed === Edges.no_component) return;
	Waiting.add(absorbed, roots.mod_connectivity_store);
	for (const pattern of roots.unary_patterns) {
		const by_complex = roots.roots_of_unary_patterns[pattern];
		if (by_complex) Roots_by_complex.merge(kept, absorbed, by_complex);
	}
}

/** Follows a broken bond between two agents; `part` is what `Edges.unbind` answered. */
export function break_apart_cc(
	roots: t,
	edges: Edges.t,
	agent: number,
	partner: number,
	part: number,
): void {
	const one = Edges.get_connected_component(agent, edges);
	const other = Edges.get_connected_component(partner, edges);
	Waiting.add(one, roots.mod_connectivity_store);
	if (part === Edges.no_component) return;
	Waiting.add(other, roots.mod_connectivity_store);
	const former = one === part ? other : one;
	for (const pattern of roots.unary_patterns) {
		const by_complex = roots.roots_of_unary_patterns[pattern];
		if (by_complex) Roots_by_complex.split(former, part, edges, by_complex);
	}
}

export function number_in_complex(
	{ roots_of_unary_patterns }: t,
	pattern: Pattern.id,
	complex: number,
): number {
	const roots = roots_of_unary_patterns[pattern];
	return roots === undefined ? 0 : Roots_by_complex.count(complex, roots);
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
		Roots_by_complex.count(complex, roots) === 1 &&
		Roots_by_complex.count(complex, others) === 1 &&
		Roots_by_complex.some(complex, roots) ===
			Roots_by_complex.some(complex, others)
	);
}

export function list_in_complex(
	{ roots_of_unary_patterns }: t,
	pattern: Pattern.id,
	complex: number,
): readonly number[] {
	const roots = roots_of_unary_patterns[pattern];
	return roots === undefined ? [] : Roots_by_complex.list(complex, roots);
}

/** Every complex in which the pattern has a root. */
export const complexes = (
	roots: t,
	edges: Edges.t,
	pattern: Pattern.id,
): ReadonlySet<number> =>
	new Set(
		list(roots, pattern).map((root) =>
			Edges.get_connected_component(root, edges),
		),
	);

/** Each root of the pattern in this complex is equally likely; -1 where there is none. */
export function random_in_complex(
	random_state: Random_state.t,
	roots: t,
	edges: Edges.t,
	pattern: Pattern.id,
	complex: number,
): number {
	const by_complex = roots.roots_of_unary_patterns[pattern];
	if (by_complex === undefined) return -1;
	const size = Roots_by_complex.count(complex, by_complex);
	if (size * size <= number(roots, pattern))
		return Roots_by_complex.random(random_state, complex, by_complex);
	// In a large complex, trying roots from anywhere is faster than counting along.
	for (;;) {
		const root = Root_sets.random(
			random_state,
			pattern,
			roots.roots_of_patterns,
		);
		if (Edges.get_connected_component(root, edges) === complex) return root;
	}
}
