/**
 * The instances of a rule whose two patterns lie in one complex, counted complex by
 * complex. Where the rule bounds the number of bonds between them, the pairs that
 * are near enough are listed instead. The partner behind an open bond may make one
 * pattern of the two; its root then stands for both.
 */
import * as List_util from "../dataStructures/list_util.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Random_tree from "../dataStructures/random_tree.ts";
import type * as Edges from "../site_graphs/edges.ts";
import * as Matching from "../site_graphs/matching.ts";
import * as Paths from "../site_graphs/paths.ts";
import * as Roots from "./roots.ts";
import * as Roots_by_complex from "./roots_by_complex.ts";
import type * as Rule_program from "./rule_program.ts";

/** Where instances are sought. */
type place = {
	readonly matcher: Matching.t;
	readonly edges: Edges.t;
	readonly roots: Roots.t;
};

export type t = {
	readonly rule: number;
	readonly program: Rule_program.t;
	/** Whether the rule bounds the number of bonds between its patterns: each event asks. */
	readonly is_bounded: boolean;
	/** The greatest number of bonds when the pairs were listed, if there is one. */
	distance: number | undefined;
	/** Whether pairs are listed because draws have found next to no instance. */
	is_exact: boolean;
	/**
	 * The number of pairs by complex, for those stretches of complexes where there has
	 * been any: `first_complexes` tells where each of them begins, and `stretches` which
	 * of them a complex is in, counted from 1.
	 */
	unary_cc_weights: Random_tree.t;
	readonly first_complexes: number[];
	stretches: Int32Array;
	/** In all complexes. */
	number: number;
	/** By complex: the roots of the first pattern, then those of the second. */
	readonly unary_candidates: Map<number, readonly [Int32Array, Int32Array]>;
};

export const create = (rule: number, program: Rule_program.t): t => ({
	rule,
	program,
	is_bounded: program.rule.unary_rate?.max_distance !== undefined,
	distance: undefined,
	is_exact: false,
	unary_cc_weights: Random_tree.create(0),
	first_complexes: [],
	stretches: new Int32Array(0),
	number: 0,
	unary_candidates: new Map(),
});

export const copy = (instances: t): t => ({
	...instances,
	unary_cc_weights: Random_tree.copy(instances.unary_cc_weights),
	first_complexes: [...instances.first_complexes],
	stretches: instances.stretches.slice(),
	unary_candidates: new Map(instances.unary_candidates),
});

/** Counts the pairs again in the complexes that have changed. */
export function update_changed(instances: t, place: place): void {
	const { changed_complexes } = place.roots.by_complex;
	const { length } = changed_complexes;
	const { patterns } = instances.program;
	// When a run begins, all complexes are new to all rules.
	if (instances.number === 0 && length > Roots.number(place.roots, patterns[0]))
		update_all(instances, place);
	else
		for (let i = 0; i < length; i++)
			update(instances, place, changed_complexes.items[i]);
}

/** Counts the pairs of the whole mixture again. */
export function update_all(instances: t, place: place): void {
	const [first] = instances.program.patterns;
	for (const complex of Roots.complexes(place.roots, place.edges, first))
		update(instances, place, complex);
}

function update(instances: t, place: place, complex: number): void {
	const { by_complex } = place.roots;
	const { patterns } = instances.program;
	let count =
		patterns.length === 1
			? Roots_by_complex.number(by_complex, patterns[0], complex)
			: Roots_by_complex.pairs(by_complex, patterns[0], patterns[1], complex);
	const is_listed =
		instances.distance !== undefined ||
		(instances.is_exact && count <= most_listed);
	if (instances.unary_candidates.size > 0)
		instances.unary_candidates.delete(complex);
	if (is_listed && count > 0) count = list_near(instances, place, complex);
	set_count(instances, complex, count);
}

/** Binary logarithm of the length of a stretch. */
const stretch_bits = 6;
const last_of_stretch = (1 << stretch_bits) - 1;

function set_count(instances: t, complex: number, count: number): void {
	const index = complex >>> stretch_bits;
	if (index >= instances.stretches.length || instances.stretches[index] === 0) {
		if (count === 0) return;
		open_stretch(instances, index);
	}
	const { stretches, unary_cc_weights } = instances;
	const place =
		((stretches[index] - 1) << stretch_bits) + (complex & last_of_stretch);
	instances.number += count - Random_tree.find(unary_cc_weights, place);
	Random_tree.add(unary_cc_weights, place, count);
}

function open_stretch(instances: t, index: number): void {
	const { first_complexes, unary_cc_weights } = instances;
	first_complexes.push(index << stretch_bits);
	instances.stretches = List_util.with_room(instances.stretches, index + 1);
	instances.stretches[index] = first_complexes.length;
	const { capacity } = unary_cc_weights;
	if (first_complexes.length << stretch_bits > capacity)
		instances.unary_cc_weights = Random_tree.copy_in(
			unary_cc_weights,
			Random_tree.create(Math.max(1 << stretch_bits, 2 * capacity)),
		);
}

/** With more pairs than this in one complex, some do make an instance. */
const most_listed = 10_000;

function list_near(instances: t, place: place, complex: number): number {
	const { program, distance, unary_candidates } = instances;
	const { patterns } = program;
	const others = candidates(program, place, distance, complex);
	const images = new Int32Array(program.size);
	const pairs: [number[], number[]] = [[], []];
	const { by_complex } = place.roots;
	for (const one of Roots_by_complex.list(by_complex, patterns[0], complex))
		for (const other of others(one))
			if (
				reconstruct(program, place, one, other, images) &&
				(patterns.length === 2 || path(program, place.edges, images, distance))
			) {
				pairs[0].push(one);
				pairs[1].push(other);
			}
	if (pairs[0].length > 0)
		unary_candidates.set(complex, [
			Int32Array.from(pairs[0]),
			Int32Array.from(pairs[1]),
		]);
	return pairs[0].length;
}

/** Finds for a root of the first pattern those that may stand beside it. */
function candidates(
	program: Rule_program.t,
	place: place,
	distance: number | undefined,
	complex: number,
): (one: number) => Iterable<number> {
	if (program.patterns.length === 1) return (one) => [one];
	const others = Roots_by_complex.list(
		place.roots.by_complex,
		program.patterns[1],
		complex,
	);
	return distance === undefined
		? () => others
		: neighbours(program, place, others, distance);
}

/**
 * Finds for a root of the first pattern those of the second that are near enough. It
 * looks around the first: looking for a way to each of the others takes far longer.
 */
function neighbours(
	{ patterns: [first, second], places, groups }: Rule_program.t,
	{ matcher, edges }: place,
	others: readonly number[],
	distance: number,
): (one: number) => ReadonlySet<number> {
	const start = new Int32Array(places[1] - places[0]);
	const agents = new Int32Array(places[2] - places[1]);
	const roots_of_agent = new Map<number, number[]>();
	for (const root of others) {
		Matching.reconstruct(matcher, edges, second, root, agents, 0);
		for (const place of groups[1])
			List_util.add_to_group(roots_of_agent, agents[place - places[1]], root);
	}
	return (one) => {
		Matching.reconstruct(matcher, edges, first, one, start, 0);
		const found = new Set<number>();
		const near = Paths.agents_near(
			edges,
			groups[0].map((place) => start[place]),
			distance,
		);
		for (const agent of near)
			for (const root of roots_of_agent.get(agent) ?? []) found.add(root);
		return found;
	};
}

const reconstruct = (
	{ patterns, places }: Rule_program.t,
	{ matcher, edges }: place,
	first: number,
	second: number,
	images: Int32Array,
): boolean =>
	Matching.reconstruct(matcher, edges, patterns[0], first, images, places[0]) &&
	(patterns.length === 1 ||
		Matching.reconstruct(
			matcher,
			edges,
			patterns[1],
			second,
			images,
			places[1],
		));

/** A way with at most so many bonds between the agents that the rule names. */
export function path(
	{ groups }: Rule_program.t,
	edges: Edges.t,
	images: Int32Array,
	max_distance: number | undefined,
): Paths.t | undefined {
	const [first, second] = groups.map((group) =>
		group.map((place) => images[place]),
	);
	return Paths.are_connected(edges, first, second, max_distance);
}

/**
 * Draws a pair, each as likely as any other, and writes its agents into `images`.
 * False if an agent would stand for two.
 */
export function pick(
	instances: t,
	random_state: Random_state.t,
	place: place,
	images: Int32Array,
): boolean {
	const { program, first_complexes, unary_cc_weights, unary_candidates } =
		instances;
	const drawn = Random_tree.random(unary_cc_weights, random_state);
	const complex =
		first_complexes[drawn >>> stretch_bits] + (drawn & last_of_stretch);
	const listed = unary_candidates.get(complex);
	if (listed !== undefined) {
		const pair = Random_state.int(random_state, listed[0].length);
		return reconstruct(
			program,
			place,
			listed[0][pair],
			listed[1][pair],
			images,
		);
	}
	const root = (pattern: number): number =>
		Roots.random_in_complex(
			place.roots,
			random_state,
			place.edges,
			program.patterns[pattern],
			complex,
		);
	return reconstruct(program, place, root(0), root(1), images);
}
