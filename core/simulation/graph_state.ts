/**
 * Everything that a run knows about its mixture: the agents, the instances of every
 * pattern, tokens and variables, and how active each rule is. There is one such
 * state, changed in place.
 *
 * What an event makes outdated is noted, and only that is computed again: activities
 * before the next draw, variables when somebody reads them.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Random_groups from "../dataStructures/random_groups.ts";
import type * as Random_state from "../dataStructures/random_state.ts";
import type * as Agent from "../site_graphs/agent.ts";
import * as Edges from "../site_graphs/edges.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import * as Matching from "../site_graphs/matching.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import type * as Pattern_env from "../site_graphs/pattern_env.ts";
import * as Species from "../site_graphs/species.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import type * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Trace from "../trace/trace.ts";
import * as Trace_text from "../trace/trace_text.ts";
import type * as Counter from "./counter.ts";
import type * as Data from "./data.ts";
import * as Expr_interpreter from "./expr_interpreter.ts";
import type * as Fluxmap from "./fluxmap.ts";
import * as Outdated from "./outdated.ts";
import * as Root_sets from "./root_sets.ts";
import * as Roots from "./roots.ts";
import * as Rule_program from "./rule_program.ts";
import * as Shared_patterns from "./shared_patterns.ts";
import * as Tracking from "./tracking.ts";
import * as Unary_instances from "./unary_instances.ts";

/**
 * How often each rule fires. Rule i has the slots 2 i and 2 i + 1; the second is for
 * its instances within one complex, where these have a rate of their own.
 */
type activities = {
	readonly activity_tree: Random_groups.t;
	readonly groups: readonly Shared_patterns.group[];
	/** By slot. */
	readonly rates: Float64Array;
	readonly rate_programs: readonly Expr_interpreter.program[];
	/** The patterns of all rules, and by rule where its own begin. */
	readonly patterns: Int32Array;
	readonly first_pattern: Int32Array;
};

export type t = {
	model: Model.t;
	matcher: Matching.t;
	readonly counter: Counter.t;
	readonly random_state: Random_state.t;
	readonly edges: Edges.t;
	readonly roots: Roots.t;
	readonly values: Expr_interpreter.t;
	readonly outdated_elements: Outdated.t;
	readonly activities: activities;
	/** Rules of the model first; others are added when they are applied. */
	readonly programs: Map<Primitives.elementary_rule, Rule_program.t>;
	rules: readonly Rule_program.t[];
	/** By rule: where it begins in the code of all rules, or -1 if it needs more care. */
	shortcuts: Int32Array;
	/** By rule: the same, as traces name it. */
	readonly origins: readonly Trace.event_kind[];
	/** By rule: its instances within complexes, if they have a rate of their own. */
	readonly unary: readonly (Unary_instances.t | undefined)[];
	/** By rule: all its instances, where draws have found next to none. */
	readonly matchings_of_rule: Map<number, listed>;
	/** How often events and effects have changed anything while such lists were kept. */
	changes: number;
	readonly expressions: WeakMap<object, Expr_interpreter.program>;
	/** Tokens that have been below zero. */
	readonly owed_tokens: Set<number>;
	/** The agents of the instance that has been drawn. */
	images: Int32Array;
	readonly found: Matching.found;
	/** All instances that the present event has made, while any pattern is tracked. */
	gained: Matching.found | undefined;
	/** Agents, each with a site that has lost its partner in the present event. */
	readonly freed: number[];
	/** Only in runs that keep a trace. */
	readonly trace: Trace_text.t | undefined;
	readonly tracking: Tracking.t;
	readonly recordings: Fluxmap.recordings;
	/** Is told whatever the run reports. */
	readonly outputs: Data.outputs;
	events_to_block: events_to_block | undefined;
	/** Stays true if an event fails half-way: the state is of no use any more. */
	is_half_changed: boolean;
};

/** Some instances of a rule; their roots stand one instance behind the other. */
export type listed = {
	readonly count: number;
	readonly roots: Int32Array;
	/** Those that had taken place by then. */
	readonly changes: number;
};

/** Tells whether an event is refused; agents that it would create have the number -1. */
export type events_to_block = (
	event: Instantiation.event<Agent.t>,
	rule: Primitives.elementary_rule,
) => boolean;

/** What somebody wants to know of a run from its start. */
export type observer = {
	readonly outputs: Data.outputs;
	readonly with_trace?: boolean;
	readonly with_delta_activities?: boolean;
};

export function empty(
	model: Model.t,
	counter: Counter.t,
	random_state: Random_state.t,
	{ outputs, with_trace = false, with_delta_activities = false }: observer,
): t {
	const matcher = Matching.compile(model.domain);
	const groups = Shared_patterns.groups(model.rules);
	const of_pattern = Outdated.of_patterns(model.domain, groups);
	const rules = Rule_program.in_one_list(
		model.rules.map((rule) => Rule_program.compile(matcher, of_pattern, rule)),
	);
	const unary = rules.map(
		(program, rule) =>
			program.rule.unary_rate && Unary_instances.create(rule, program),
	);
	const roots = Roots.empty(model.domain, model.rules);
	const values = Expr_interpreter.create(
		counter,
		roots.roots_of_patterns,
		model.tokens.decls.length,
		model.algs.decls.map(([, definition]) =>
			Expr_interpreter.compile(definition),
		),
	);
	return {
		model,
		matcher,
		counter,
		random_state,
		edges: Edges.empty(roots.by_complex.patterns.length > 0),
		roots,
		values,
		outdated_elements: Outdated.create(
			model,
			groups,
			of_pattern,
			values.is_outdated,
		),
		activities: activities(model, groups),
		programs: new Map(model.rules.map((rule, id) => [rule, rules[id]])),
		rules,
		shortcuts: shortcuts(rules),
		origins: rules.map((_, rule) => ({ kind: "Rule", rule })),
		unary,
		matchings_of_rule: new Map(),
		changes: 0,
		expressions: new WeakMap(),
		owed_tokens: new Set(),
		images: new Int32Array(
			rules.reduce((most, { size }) => Math.max(most, size), 0),
		),
		found: Matching.nothing_found(),
		gained: undefined,
		freed: [],
		trace: with_trace ? Trace_text.create() : undefined,
		tracking: Tracking.create(with_trace),
		recordings: { flux_maps: [], with_delta_activities },
		outputs,
		events_to_block: undefined,
		is_half_changed: false,
	};
}

/** Tokens and distances within complexes need more than the code of the rule. */
const shortcuts = (rules: readonly Rule_program.t[]): Int32Array =>
	Int32Array.from(rules, ({ rule, begin }) =>
		rule.unary_rate?.max_distance === undefined &&
		rule.delta_tokens.length === 0
			? begin
			: -1,
	);

function activities(
	{ rules }: Model.t,
	groups: activities["groups"],
): activities {
	const first_pattern = new Int32Array(rules.length + 1);
	rules.forEach(({ connected_components }, rule) => {
		first_pattern[rule + 1] = first_pattern[rule] + connected_components.length;
	});
	return {
		activity_tree: Random_groups.create(
			2 * rules.length,
			groups.map(({ rules }) => rules.map((rule) => 2 * rule)),
		),
		groups,
		rates: new Float64Array(2 * rules.length),
		rate_programs: rules.flatMap(({ rate, unary_rate }) => [
			Expr_interpreter.compile(rate),
			Expr_interpreter.compile(unary_rate?.rate ?? rate),
		]),
		patterns: Int32Array.from(
			rules.flatMap(({ connected_components }) => connected_components),
		),
		first_pattern,
	};
}

/** An independent state with the same content, which tells nobody what happens to it. */
export function copy(graph: t): t {
	const { activities, roots } = graph;
	const roots_of_patterns = Root_sets.copy(roots.roots_of_patterns);
	// Some of these share parts with each other, and so do their copies.
	const copied = structuredClone({
		counter: graph.counter,
		values: { ...graph.values, instances: undefined },
		outdated_elements: graph.outdated_elements,
		roots: { ...roots, roots_of_patterns: undefined },
		random_state: graph.random_state,
		matchings_of_rule: graph.matchings_of_rule,
		owed_tokens: graph.owed_tokens,
		images: graph.images,
		found: graph.found,
		gained: graph.gained,
		freed: graph.freed,
		tracking: graph.tracking,
		recordings: graph.recordings,
	});
	const unary = graph.unary.map(
		(instances) => instances && Unary_instances.copy(instances),
	);
	return {
		...graph,
		...copied,
		values: { ...copied.values, instances: roots_of_patterns },
		roots: { ...copied.roots, roots_of_patterns },
		edges: Edges.copy(graph.edges),
		activities: {
			...activities,
			activity_tree: Random_groups.copy(activities.activity_tree),
			rates: activities.rates.slice(),
		},
		programs: new Map(graph.programs),
		unary,
		trace: undefined,
		outputs: () => {},
	};
}

/**
 * Where the code of the rule begins if its events need no care: nobody wants to know
 * what they do or to refuse them, and the code does everything. Else -1, as for the
 * instances within one complex, which the code doesn't draw.
 */
export const shortcut = (graph: t, slot: number): number =>
	slot % 2 === 0 &&
	graph.trace === undefined &&
	graph.gained === undefined &&
	graph.events_to_block === undefined &&
	graph.matchings_of_rule.size === 0
		? graph.shortcuts[slot >> 1]
		: -1;

export const check_is_sound = ({ is_half_changed }: t): void =>
	Failure.assert(
		!is_half_changed,
		"An event failed half-way, and the mixture can't be used any more",
	);

/** A rule made ready; it may come from an intervention or the initial state. */
export function program(
	graph: t,
	rule: Primitives.elementary_rule,
): Rule_program.t {
	const known = graph.programs.get(rule);
	if (known !== undefined) return known;
	const { matcher, outdated_elements } = graph;
	const program = Rule_program.compile(
		matcher,
		outdated_elements.of_pattern,
		rule,
	);
	graph.programs.set(rule, program);
	if (program.size > graph.images.length)
		graph.images = new Int32Array(program.size);
	return program;
}

// Values

type expr = Primitives.alg_expr | Primitives.bool_expr;

function compiled({ expressions }: t, expr: expr): Expr_interpreter.program {
	const known = expressions.get(expr);
	if (known !== undefined) return known;
	const program = Expr_interpreter.compile(Loc.annot_with_dummy(expr));
	expressions.set(expr, program);
	return program;
}

export const value_alg = (graph: t, expr: Primitives.alg_expr): Nbr.t =>
	Expr_interpreter.value_alg(graph.values, compiled(graph, expr));

export const value_bool = (graph: t, expr: Primitives.bool_expr): boolean =>
	Expr_interpreter.value_bool(graph.values, compiled(graph, expr));

export const value_text = (graph: t, pieces: Primitives.print_expr): string =>
	Dezad_uzizovo.print_expr_val(pieces, ([expr]) => value_alg(graph, expr));

/** Computes something as it is at another time, with the mixture as it is now. */
export function at_time<T>(graph: t, time: number, compute: () => T): T {
	const { counter, outdated_elements } = graph;
	const now = counter.time;
	// Nothing has to be looked at again for a value of the present moment.
	if (time === now) return compute();
	counter.time = time;
	Outdated.progress(outdated_elements, time);
	const result = compute();
	counter.time = now;
	Outdated.progress(outdated_elements, now);
	return result;
}

/** The greatest number of bonds between the two patterns of a rule, if it has one. */
export function max_distance(
	graph: t,
	{ rule: { unary_rate } }: Rule_program.t,
): number | undefined {
	if (unary_rate?.max_distance === undefined) return undefined;
	return Nbr.to_int(value_alg(graph, unary_rate.max_distance));
}

/** From now on the variable is what the expression is now. */
export function overwrite_var(
	graph: t,
	variable: number,
	expr: Primitives.alg_expr,
): void {
	const value = value_alg(graph, expr);
	graph.values.definitions[variable] = Expr_interpreter.compile(
		Loc.annot_with_dummy({ kind: "Const", value }),
	);
	Outdated.variable(graph.outdated_elements, variable);
	graph.changes++;
}

/** The mixture as users see it. With `raw`, every agent shows its number. */
export const snapshot = (
	{ model, counter, edges, values }: t,
	raw: boolean,
): Data.snapshot => ({
	snapshot_event: counter.events,
	snapshot_time: counter.time,
	snapshot_agents: Species.build_user_snapshot(
		edges,
		model.domain.signatures,
		raw,
	),
	snapshot_tokens: model.tokens.decls.map(([name], id) => [
		name,
		Expr_interpreter.get(values.tokens, id),
	]),
});

/** How large the state is, for whoever looks into the program. */
export const print_stats = ({ model, edges, roots }: t): string =>
	`${edges.next_id - edges.recycled_count} agents, ${model.rules.length} rules, ${roots.roots_of_patterns.sizes.reduce((a, b) => a + b, 0)} instances of patterns`;

// Patterns that come up while the run is paused

/**
 * From now on the instances of the pattern are kept, too. The environment is the
 * one of the model with more patterns in it.
 */
export function incorporate_extra_pattern(
	graph: t,
	env: Pattern_env.t,
	pattern: Pattern.id,
): void {
	check_is_sound(graph);
	if (env !== graph.matcher.env) change_domain(graph, env);
	const { edges, roots, matcher } = graph;
	if (Roots.number(roots, pattern) > 0) return;
	const { elts, size } = Matching.roots_of_pattern(matcher, edges, pattern);
	for (const root of elts.subarray(0, size))
		Roots.add(roots, edges, pattern, root);
}

function change_domain(graph: t, env: Pattern_env.t): void {
	const { roots, outdated_elements, model, programs } = graph;
	const known = graph.matcher.env.dag;
	Roots.add_patterns(roots, env);
	// A number may have stood for another pattern, typed before and then refused.
	env.dag.forEach(({ content }, id) => {
		if (known[id]?.content !== content)
			Root_sets.clear(roots.roots_of_patterns, id);
	});
	graph.matcher = Matching.compile(env);
	graph.model = { ...model, domain: env };
	const of_pattern = Outdated.of_patterns(env, graph.activities.groups);
	outdated_elements.of_pattern = of_pattern;
	programs.clear();
	graph.trace?.forms.clear();
	graph.rules = Rule_program.in_one_list(
		model.rules.map((rule) =>
			Rule_program.compile(graph.matcher, of_pattern, rule),
		),
	);
	graph.shortcuts = shortcuts(graph.rules);
}
