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
	readonly sets: Root_sets.t;
	/** Only for the patterns of rules that act within one complex. */
	readonly by_complex: readonly (Roots_by_complex.t | undefined)[];
	readonly unary_patterns: readonly Pattern.id[];
	/** The complexes in which such rules may have other instances than before. */
	readonly changed_complexes: Waiting.t;
};

export function empty(
	env: Pattern_env.t,
	unary_patterns: readonly Pattern.id[],
): t {
	const by_complex: (Roots_by_complex.t | undefined)[] = [];
	for (const pattern of unary_patterns)
		by_complex[pattern] = Roots_by_complex.empty();
	return {
		sets: Root_sets.create(types(env)),
		by_complex,
		unary_patterns,
		changed_complexes: Waiting.create(0),
	};
}

/** By pattern: the type of the agents under its root, or -1 where nobody asks for them. */
const types = (env: Pattern_env.t): readonly number[] =>
	env.dag.map(({ roots }) => roots?.type ?? -1);

/** Takes in the patterns that were not known before. */
export const add_patterns = (env: Pattern_env.t, { sets }: t): void =>
	Root_sets.add_sets(types(env), sets);

export const number = ({ sets }: t, pattern: Pattern.id): number =>
	sets.sizes[pattern];

export const list = ({ sets }: t, pattern: Pattern.id): readonly number[] =>
	Array.from({ length: sets.sizes[pattern] }, (_, place) =>
		Root_sets.member(pattern, place, sets),
	);

export function add(
	roots: t,
	edges: Edges.t,
	pattern: Pattern.id,
	root: number,
): void {
	Root_sets.add(pattern, root, roots.sets);
	if (roots.unary_patterns.length === 0) return;
	const by_complex = roots.by_complex[pattern];
	if (by_complex === undefined) return;
	const complex = Edges.get_connected_component(root, edges);
	Roots_by_complex.add(root, complex, by_complex);
	Waiting.add(complex, roots.changed_complexes);
}

/** While the root still has the complex that it was added with. */
export function remove(
	roots: t,
	edges: Edges.t,
	pattern: Pattern.id,
	root: number,
): void {
	Root_sets.remove(pattern, root, roots.sets);
	if (roots.unary_patterns.length === 0) return;
	const by_complex = roots.by_complex[pattern];
	if (by_complex === undefined) return;
	const complex = Edges.get_connected_component(root, edges);
	Roots_by_complex.remove(root, complex, by_complex);
	Waiting.add(complex, roots.changed_complexes);
}

// Complexes that change

/** Follows a new bond of an agent; `absorbed` is what `Edges.bind` answered. */
export function merge_complexes(
	roots: t,
	edges: Edges.t,
	agent: number,
	absorbed: number,
): void {
	const kept = Edges.get_connected_component(agent, edges);
	// A bond within one complex also counts: it makes ways shorter.
	Waiting.add(kept, roots.changed_complexes);
	if (absorbed === Edges.no_component) return;
	Waiting.add(absorbed, roots.changed_complexes);
	for (const pattern of roots.unary_patterns) {
		const by_complex = roots.by_complex[pattern];
		if (by_complex) Roots_by_complex.merge(kept, absorbed, by_complex);
	}
}

/** Follows a broken bond between two agents; `part` is what `Edges.unbind` answered. */
export function split_complex(
	roots: t,
	edges: Edges.t,
	agent: number,
	partner: number,
	part: number,
): void {
	const one = Edges.get_connected_component(agent, edges);
	const other = Edges.get_connected_component(partner, edges);
	Waiting.add(one, roots.changed_complexes);
	if (part === Edges.no_component) return;
	Waiting.add(other, roots.changed_complexes);
	const former = one === part ? other : one;
	for (const pattern of roots.unary_patterns) {
		const by_complex = roots.by_complex[pattern];
		if (by_complex) Roots_by_complex.split(former, part, edges, by_complex);
	}
}

export function number_in_complex(
	{ by_complex }: t,
	pattern: Pattern.id,
	complex: number,
): number {
	const roots = by_complex[pattern];
	return roots === undefined ? 0 : Roots_by_complex.count(complex, roots);
}

/** Whether two patterns have one root each in this complex, and it is the same agent. */
export function share_only_root(
	{ by_complex }: t,
	one: Pattern.id,
	other: Pattern.id,
	complex: number,
): boolean {
	const roots = by_complex[one];
	const others = by_complex[other];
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
	{ by_complex }: t,
	pattern: Pattern.id,
	complex: number,
): readonly number[] {
	const roots = by_complex[pattern];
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
	const by_complex = roots.by_complex[pattern];
	if (by_complex === undefined) return -1;
	const size = Roots_by_complex.count(complex, by_complex);
	if (size * size <= number(roots, pattern))
		return Roots_by_complex.random(random_state, complex, by_complex);
	// In a large complex, trying roots from anywhere is faster than counting along.
	for (;;) {
		const root = Root_sets.random(random_state, pattern, roots.sets);
		if (Edges.get_connected_component(root, edges) === complex) return root;
	}
}
