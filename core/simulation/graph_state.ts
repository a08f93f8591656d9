/**
 * Everything that a run knows about its mixture: the agents, the instances of every
 * pattern, tokens and variables, and how active each rule is. There is one such
 * state, changed in place.
 *
 * What an event makes outdated is noted, and only that is computed again, by
 * `update_outdated_activities`. Variables are up to date whenever they are read.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Random_state from "../dataStructures/random_state.ts";
import * as Random_tree from "../dataStructures/random_tree.ts";
import type * as Agent from "../site_graphs/agent.ts";
import * as Edges from "../site_graphs/edges.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import * as Matching from "../site_graphs/matching.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import type * as Pattern_env from "../site_graphs/pattern_env.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Counter from "./counter.ts";
import * as Expr_interpreter from "./expr_interpreter.ts";
import * as Outdated from "./outdated.ts";
import * as Roots from "./roots.ts";
import * as Rule_program from "./rule_program.ts";
import type * as Trace from "./trace.ts";
import * as Tracking from "./tracking.ts";
import * as Unary_instances from "./unary_instances.ts";
import * as Waiting from "./waiting.ts";

export type t = {
	model: Model.t;
	domain: Matching.t;
	readonly counter: Counter.t;
	readonly random_state: Random_state.t;
	readonly edges: Edges.t;
	readonly roots: Roots.t;
	readonly values: Expr_interpreter.t;
	readonly outdated: Outdated.t;
	/**
	 * Rule i has the slots 2 i and 2 i + 1. The second is for its instances within
	 * one complex, where these have a rate of their own.
	 */
	readonly activities: Random_tree.t;
	/** By slot. */
	readonly rates: Float64Array;
	readonly rate_programs: readonly Expr_interpreter.program[];
	/** Rules of the model first; others are added when they are applied. */
	readonly programs: Map<Primitives.elementary_rule, Rule_program.t>;
	rules: readonly Rule_program.t[];
	/** By rule: the same, as traces name it. */
	readonly origins: readonly Trace.event_kind[];
	readonly unary: readonly (Unary_instances.t | undefined)[];
	/** By rule: all its instances, where draws have found next to none. */
	readonly listed: Map<number, listed>;
	readonly expressions: WeakMap<object, Expr_interpreter.program>;
	/** The agents of the instance that has been drawn. */
	images: Int32Array;
	readonly found: Matching.found;
	/** Agents, each with a site that has lost its partner in the present event. */
	readonly freed: number[];
	readonly tracking: Tracking.t;
	events_to_block: events_to_block | undefined;
	/** Stays true if an event fails half-way: the state is of no use any more. */
	is_half_changed: boolean;
};

/** Some instances of a rule; their roots stand one instance behind the other. */
export type listed = { readonly count: number; readonly roots: Int32Array };

/** Tells whether an event is refused; agents that it would create have the number -1. */
export type events_to_block = (
	event: Instantiation.event<Agent.t>,
	rule: Primitives.elementary_rule,
) => boolean;

export function empty(
	with_trace: boolean,
	random_state: Random_state.t,
	model: Model.t,
	counter: Counter.t,
): t {
	const domain = Matching.compile(model.domain);
	const rules = model.rules.map((rule) => Rule_program.compile(domain, rule));
	const unary_patterns = [...Model.unary_patterns(model)];
	const roots = Roots.empty(model.domain.dag.length, unary_patterns);
	const values = Expr_interpreter.create(
		counter,
		roots.of_pattern,
		model.tokens.decls.length,
		model.algs.decls.map(([, definition]) =>
			Expr_interpreter.compile(definition),
		),
	);
	return {
		model,
		domain,
		counter,
		random_state,
		edges: Edges.empty(unary_patterns.length > 0),
		roots,
		values,
		outdated: Outdated.create(model, values.is_outdated),
		activities: Random_tree.create(2 * rules.length),
		rates: new Float64Array(2 * rules.length),
		rate_programs: model.rules.flatMap(({ rate, unary_rate }) => [
			Expr_interpreter.compile(rate),
			Expr_interpreter.compile(unary_rate?.rate ?? rate),
		]),
		programs: new Map(model.rules.map((rule, id) => [rule, rules[id]])),
		rules,
		origins: rules.map((_, rule) => ({ kind: "Rule", rule })),
		unary: rules.map((program) => {
			const { unary_rate } = program.rule;
			return unary_rate && Unary_instances.create(program);
		}),
		listed: new Map(),
		expressions: new WeakMap(),
		images: new Int32Array(Math.max(0, ...rules.map(({ size }) => size))),
		found: Matching.nothing_found(),
		freed: [],
		tracking: Tracking.create(with_trace),
		events_to_block: undefined,
		is_half_changed: false,
	};
}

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
	const program = Rule_program.compile(graph.domain, rule);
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
	Dezad_uzizovo.print_expr_val(([expr]) => value_alg(graph, expr), pieces);

/** Computes something as it is at another time, with the mixture as it is now. */
export function at_time<T>(graph: t, time: number, compute: () => T): T {
	const { counter, outdated } = graph;
	const now = counter.time;
	counter.time = time;
	Outdated.progress(outdated);
	const result = compute();
	counter.time = now;
	Outdated.progress(outdated);
	return result;
}

/** From now on the variable is what the expression is now. */
export function overwrite_var(
	variable: number,
	graph: t,
	expr: Primitives.alg_expr,
): void {
	const value = value_alg(graph, expr);
	graph.values.definitions[variable] = Expr_interpreter.compile(
		Loc.annot_with_dummy({ kind: "Const", value }),
	);
	Outdated.variable(graph.outdated, variable);
}

// Activities

export const activity = ({ activities }: t): number =>
	Random_tree.total(activities);

/** Is told how the activity of a rule of the model text changes. */
export type store = (
	syntactic_rule: number,
	before: number,
	after: number,
) => void;

/** Brings the activities up to date of all rules that have changed. */
export function update_outdated_activities(graph: t, store?: store): void {
	const { rules } = graph.outdated;
	if (graph.roots.changed_complexes.length > 0) update_complexes(graph);
	for (let i = 0; i < rules.length; i++)
		update_rule(graph, rules.items[i], store);
	Waiting.clear(rules);
}

function update_complexes(graph: t): void {
	const { roots, outdated, unary, listed } = graph;
	const { changed_complexes } = roots;
	unary.forEach((instances, rule) => {
		if (instances === undefined) return;
		for (let i = 0; i < changed_complexes.length; i++)
			Unary_instances.update(instances, graph, changed_complexes.items[i]);
		listed.delete(rule);
		Waiting.add(rule, outdated.rules);
	});
	Waiting.clear(changed_complexes);
}

function update_rule(graph: t, rule: number, store: store | undefined): void {
	const { roots, listed, unary } = graph;
	const { patterns } = graph.rules[rule];
	if (listed.size > 0) listed.delete(rule);
	const combinations = Roots.combinations(roots, patterns);
	store_activity(graph, 2 * rule, combinations, store);
	const instances = unary[rule];
	if (instances === undefined) return;
	update_distance(graph, instances);
	store_activity(graph, 2 * rule + 1, Unary_instances.number(instances), store);
}

function update_distance(graph: t, instances: Unary_instances.t): void {
	const distance = max_distance(graph, instances.program);
	if (distance === instances.distance) return;
	instances.distance = distance;
	Unary_instances.update_all(instances, graph);
}

/** The greatest number of bonds between the two patterns of a rule, if it has one. */
export function max_distance(
	graph: t,
	{ rule: { unary_rate } }: Rule_program.t,
): number | undefined {
	if (unary_rate?.max_distance === undefined) return undefined;
	return Nbr.to_int(value_alg(graph, unary_rate.max_distance));
}

export function store_activity(
	graph: t,
	slot: number,
	instances: number,
	store?: store,
): void {
	const { outdated, rates, activities } = graph;
	let after = 0;
	if (instances > 0) {
		if (outdated.rates[slot] === 1) update_rate(graph, slot);
		after = rates[slot] * instances;
	}
	if (store === undefined) Random_tree.add(slot, after, activities);
	else {
		const before = Random_tree.find(slot, activities);
		Random_tree.add(slot, after, activities);
		store(graph.model.rules[slot >> 1].syntactic_rule, before, after);
	}
}

function update_rate(graph: t, slot: number): void {
	const { rules, outdated, rates } = graph;
	const { rule, patterns } = rules[slot >> 1];
	const is_unary = slot % 2 === 1;
	const [expr] = is_unary && rule.unary_rate ? rule.unary_rate.rate : rule.rate;
	const rate = Expr_interpreter.value_float(
		graph.values,
		compiled(graph, expr),
	);
	if (patterns.length === 0 && !Number.isFinite(rate)) rates[slot] = 0;
	else if (rate >= 0) rates[slot] = rate;
	else refuse_rate(graph, slot, rate);
	outdated.rates[slot] = 0;
}

function refuse_rate(graph: t, slot: number, rate: number): never {
	const { model, counter } = graph;
	const is_unary = slot % 2 === 1;
	const { syntactic_rule } = model.rules[slot >> 1];
	throw new ExceptionDefn.Malformed_Decl(
		`At time ${Nbr.short_text(counter.time)} the ${is_unary ? "unary " : ""}rate ` +
			`of rule ${Model.print_rule(model, slot >> 1)} is ${Nbr.short_text(rate)}`,
		Model.get_ast_rule_rate_pos(is_unary, model, syntactic_rule),
	);
}

// Patterns that come up while the run is paused

/**
 * From now on the instances of the pattern are kept, too. The environment is the
 * one of the model with more patterns in it.
 */
export function incorporate_extra_pattern(
	env: Pattern_env.t,
	graph: t,
	pattern: Pattern.id,
): void {
	check_is_sound(graph);
	if (env !== graph.domain.env) change_domain(env, graph);
	const { edges, roots, domain } = graph;
	const type = env.dag[pattern].roots?.type;
	if (type === undefined || Roots.number(roots, pattern) > 0) return;
	for (let id = 0; id < edges.next_id; id++)
		if (
			Edges.sort(edges, id) === type &&
			Matching.is_root_of(domain, edges, { id, type }, pattern)
		)
			Roots.add(roots, edges, pattern, id);
}

function change_domain(env: Pattern_env.t, graph: t): void {
	const { roots, outdated, model, programs } = graph;
	const known = graph.domain.env.dag;
	Roots.add_patterns(roots, env.dag.length);
	// A number may have stood for another pattern, typed before and then refused.
	env.dag.forEach(({ content }, id) => {
		if (known[id]?.content !== content) Roots.forget(roots, id);
	});
	graph.domain = Matching.compile(env);
	graph.model = { ...model, domain: env };
	outdated.of_pattern = Outdated.of_patterns(env);
	programs.clear();
	graph.rules = model.rules.map((rule) => program(graph, rule));
}
