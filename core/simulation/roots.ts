/**
 * The instances of every pattern in the mixture. The agent under the root of a
 * pattern settles where all its other agents are, so an instance is known by that
 * agent alone.
 */
import * as IntCollection from "../dataStructures/intCollection.ts";
import * as Pp from "../dataStructures/pp.ts";
import type * as Random_state from "../dataStructures/random_state.ts";
import * as Edges from "../site_graphs/edges.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Roots_by_complex from "./roots_by_complex.ts";
import * as Waiting from "./waiting.ts";

export type t = {
	readonly of_pattern: IntCollection.t[];
	/** By pattern: how many roots there are, side by side for whoever reads many. */
	counts: Int32Array;
	/** Only for the patterns of rules that act within one complex. */
	readonly by_complex: readonly (Roots_by_complex.t | undefined)[];
	readonly unary_patterns: readonly Pattern.id[];
	/** The complexes in which such rules may have other instances than before. */
	readonly changed_complexes: Waiting.t;
};

export function empty(
	patterns: number,
	unary_patterns: readonly Pattern.id[],
): t {
	const by_complex: (Roots_by_complex.t | undefined)[] = [];
	for (const pattern of unary_patterns)
		by_complex[pattern] = Roots_by_complex.empty();
	return {
		of_pattern: Array.from({ length: patterns }, () => IntCollection.create(8)),
		counts: new Int32Array(patterns),
		by_complex,
		unary_patterns,
		changed_complexes: Waiting.create(0),
	};
}

/** Makes place for patterns that were not known at first. */
export function add_patterns(roots: t, patterns: number): void {
	const { of_pattern } = roots;
	while (of_pattern.length < patterns) of_pattern.push(IntCollection.create(8));
	roots.counts = Int32Array.from(of_pattern, IntCollection.size);
}

export function forget({ of_pattern, counts }: t, pattern: Pattern.id): void {
	of_pattern[pattern] = IntCollection.create(8);
	counts[pattern] = 0;
}

export const number = ({ counts }: t, pattern: Pattern.id): number =>
	counts[pattern];

export const is_root = (
	{ of_pattern }: t,
	pattern: Pattern.id,
	root: number,
): boolean => IntCollection.mem(root, of_pattern[pattern]);

export function add(
	roots: t,
	edges: Edges.t,
	pattern: Pattern.id,
	root: number,
): void {
	const instances = roots.of_pattern[pattern];
	IntCollection.add(root, instances);
	roots.counts[pattern] = instances.size;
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
	const instances = roots.of_pattern[pattern];
	IntCollection.remove(root, instances);
	roots.counts[pattern] = instances.size;
	if (roots.unary_patterns.length === 0) return;
	const by_complex = roots.by_complex[pattern];
	if (by_complex === undefined) return;
	const complex = Edges.get_connected_component(root, edges);
	Roots_by_complex.remove(root, complex, by_complex);
	Waiting.add(complex, roots.changed_complexes);
}

// Complexes that change

/** Follows a new bond of an agent; `absorbed` is what `Edges.add_link` answered. */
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

/** Follows a broken bond between two agents; `part` is what `Edges.remove_link` answered. */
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
		if (by_complex === undefined) continue;
		for (const root of Roots_by_complex.list(former, by_complex))
			if (Edges.get_connected_component(root, edges) === part) {
				Roots_by_complex.remove(root, former, by_complex);
				Roots_by_complex.add(root, part, by_complex);
			}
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
	{ of_pattern }: t,
	edges: Edges.t,
	pattern: Pattern.id,
): ReadonlySet<number> =>
	IntCollection.fold(
		(root, found) => found.add(Edges.get_connected_component(root, edges)),
		of_pattern[pattern],
		new Set<number>(),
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
	const all = roots.of_pattern[pattern];
	if (size * size <= all.size)
		return Roots_by_complex.random(random_state, complex, by_complex);
	// In a large complex, trying roots from anywhere is faster than counting along.
	for (;;) {
		const root = IntCollection.random(random_state, all) ?? -1;
		if (Edges.get_connected_component(root, edges) === complex) return root;
	}
}

export const debug_print = (
	{ of_pattern }: t,
	print_pattern: (pattern: Pattern.id) => string,
): string =>
	of_pattern
		.flatMap((roots, pattern) =>
			IntCollection.is_empty(roots)
				? []
				: [`# ${print_pattern(pattern)} ==> ${IntCollection.print(roots)}`],
		)
		.join(Pp.line_break);
