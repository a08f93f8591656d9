/**
 * Instances of several patterns at once, as rules need them: a root for each
 * pattern, and no agent in two of them. The agents of an instance are written into
 * a list of images, in the places that the rule gives them.
 */
import * as Edges from "../site_graphs/edges.ts";
import * as Matching from "../site_graphs/matching.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Graph_state from "./graph_state.ts";
import * as Root_sets from "./root_sets.ts";
import * as Roots from "./roots.ts";
import * as Rule_program from "./rule_program.ts";
import * as Unary_instances from "./unary_instances.ts";

/** Patterns, and where the agents of each begin; last, where they end. */
export type combination = Pick<Rule_program.t, "patterns" | "places">;

export function combination(
	{ matcher }: Graph_state.t,
	patterns: readonly Pattern.id[],
): combination {
	const places = new Int32Array(patterns.length + 1);
	patterns.forEach((pattern, i) => {
		places[i + 1] = places[i] + Matching.size(matcher, pattern);
	});
	return { patterns: Int32Array.from(patterns), places };
}

// Drawing

/**
 * Draws a root for each pattern, all alike likely. False if a pattern has none, or
 * if an agent would stand for two.
 */
export function pick(graph: Graph_state.t, program: Rule_program.t): boolean {
	const { patterns, places } = program;
	for (let i = 0; i < patterns.length; i++)
		if (!pick_one(graph, patterns[i], places[i])) return false;
	return true;
}

/** Finds only the first `agents` of the instance, if there are more. */
export function pick_one(
	{ random_state, matcher, edges, roots, images }: Graph_state.t,
	pattern: Pattern.id,
	place: number,
	agents?: number,
): boolean {
	const root = Root_sets.random(roots.roots_of_patterns, random_state, pattern);
	return (
		root >= 0 &&
		Matching.reconstruct(matcher, edges, pattern, root, images, place, agents)
	);
}

/** Puts the instance with these roots in place, if there is one. */
export function put(
	{ matcher, edges, images }: Graph_state.t,
	{ patterns, places }: combination,
	roots: ArrayLike<number>,
): boolean {
	for (let i = 0; i < patterns.length; i++)
		if (
			!Matching.reconstruct(
				matcher,
				edges,
				patterns[i],
				roots[i],
				images,
				places[i],
			)
		)
			return false;
	return true;
}

/** Whether the agents that were drawn with these roots still are an instance. */
export const is_correct_instance = (
	graph: Graph_state.t,
	program: Rule_program.t,
	roots: ArrayLike<number>,
): boolean =>
	program.patterns.every((pattern, i) =>
		Root_sets.mem(graph.roots.roots_of_patterns, pattern, roots[i]),
	) && put(graph, program, roots);

// Enumerating

/** Visits every instance; `fixed` settles the root of one of the patterns. */
export function for_each(
	{ matcher, edges, roots }: Graph_state.t,
	{ patterns, places }: combination,
	images: Int32Array,
	visit: () => void,
	fixed?: { readonly component: number; readonly root: number },
): void {
	const choose = (component: number): void => {
		if (component === patterns.length) {
			visit();
			return;
		}
		const pattern = patterns[component];
		const place = places[component];
		const go_on = (root: number): void => {
			if (Matching.reconstruct(matcher, edges, pattern, root, images, place))
				choose(component + 1);
		};
		if (fixed?.component === component) go_on(fixed.root);
		else
			for (let i = 0; i < Roots.number(roots, pattern); i++)
				go_on(Root_sets.member(roots.roots_of_patterns, pattern, i));
	};
	choose(0);
}

/**
 * Whether the instance in place is one for the ordinary rate of its rule. In a rule
 * with another rate within complexes, its patterns must not hang together.
 */
export function is_apart(
	graph: Graph_state.t,
	program: Rule_program.t,
): boolean {
	if (program.rule.unary_rate === undefined) return true;
	const { edges, images } = graph;
	const distance = Graph_state.max_distance(graph, program);
	return distance === undefined
		? !Edges.in_same_connected_component(
				edges,
				images[program.places[0]],
				images[program.places[1]],
			)
		: Unary_instances.path(program, edges, images, distance) === undefined;
}

export function is_blocked(
	{ events_to_block, images }: Graph_state.t,
	program: Rule_program.t,
): boolean {
	if (events_to_block === undefined) return false;
	images.fill(-1, program.places[program.patterns.length]);
	return events_to_block(
		Rule_program.concrete_event(program, images),
		program.rule,
	);
}

/** Every instance to which the rule can be applied with its ordinary rate. */
export function all_injections(
	graph: Graph_state.t,
	program: Rule_program.t,
): Graph_state.listed {
	const roots: number[] = [];
	let count = 0;
	for_each(graph, program, graph.images, () => {
		if (!is_apart(graph, program) || is_blocked(graph, program)) return;
		count++;
		for (let i = 0; i < program.patterns.length; i++)
			roots.push(graph.images[program.places[i]]);
	});
	return { count, roots: Int32Array.from(roots), changes: graph.changes };
}
