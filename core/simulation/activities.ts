/**
 * Keeps up how often each rule fires: its rate for each of its instances. Only the
 * rules that an event has made outdated are looked at.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Random_tree from "../dataStructures/random_tree.ts";
import * as Model from "../terms/model.ts";
import * as Expr_interpreter from "./expr_interpreter.ts";
import * as Graph_state from "./graph_state.ts";
import * as Unary_instances from "./unary_instances.ts";
import * as Waiting from "./waiting.ts";

export const activity = ({ activities }: Graph_state.t): number =>
	Random_tree.total(activities.activity_tree);

/**
 * Draws when the next event takes place. Rules fire at random, at the sum of their
 * activities; without any there is no next event.
 */
export function draw_time(graph: Graph_state.t): void {
	const { counter, random_state } = graph;
	const { activity_tree } = graph.activities;
	const activity = Random_tree.total(activity_tree);
	if (
		activity === Number.POSITIVE_INFINITY &&
		activity_tree.infinite.size === 0
	)
		refuse_sum(graph, most_active(graph));
	counter.next_time =
		activity === 0
			? Number.POSITIVE_INFINITY
			: counter.time + Random_state.waiting_time(random_state) / activity;
}

/** Is told how the activity of a rule of the model text changes. */
type store = (syntactic_rule: number, before: number, after: number) => void;

export function update_outdated_activities(
	graph: Graph_state.t,
	store?: store,
): void {
	const { rules } = graph.outdated_elements;
	if (graph.roots.mod_connectivity_store.length > 0) update_complexes(graph);
	for (let i = 0; i < rules.length; i++) {
		const rule = rules.items[i];
		if (store === undefined) update_rule(graph, rule);
		else update_and_tell(graph, rule, store);
	}
	Waiting.clear(rules);
}

function update_complexes(graph: Graph_state.t): void {
	const { mod_connectivity_store } = graph.roots;
	for (const instances of graph.unary_rules) {
		for (let i = 0; i < mod_connectivity_store.length; i++)
			Unary_instances.update(instances, graph, mod_connectivity_store.items[i]);
		Waiting.add(graph.outdated_elements.rules, instances.rule);
	}
	Waiting.clear(mod_connectivity_store);
}

function update_rule(graph: Graph_state.t, rule: number): void {
	const { matchings_of_rule, changes } = graph;
	const within = graph.unary[rule];
	if (within !== undefined) update_distance(graph, within);
	// What is listed stays true while nothing but time goes by.
	if (
		matchings_of_rule.size > 0 &&
		matchings_of_rule.get(rule)?.changes !== changes
	)
		matchings_of_rule.delete(rule);
	store_activity(graph, 2 * rule, instances(graph, rule));
	if (within !== undefined) store_activity(graph, 2 * rule + 1, within.number);
}

/** In how many ways the patterns of the rule can be combined, or the rule applied. */
export function instances(
	{ activities, matchings_of_rule, roots }: Graph_state.t,
	rule: number,
): number {
	if (matchings_of_rule.size > 0) {
		const listed = matchings_of_rule.get(rule);
		if (listed !== undefined) return listed.count;
	}
	const { patterns, first_pattern } = activities;
	const { sizes } = roots.roots_of_patterns;
	// Two rules may well have more pairs of agents between them than 32 bits can hold.
	let count = 1;
	for (let i = first_pattern[rule]; i < first_pattern[rule + 1]; i++)
		count *= sizes[patterns[i]];
	return count;
}

function update_distance(
	graph: Graph_state.t,
	instances: Unary_instances.t,
): void {
	const distance = Graph_state.max_distance(graph, instances.program);
	if (distance === instances.distance) return;
	instances.distance = distance;
	graph.matchings_of_rule.delete(instances.rule);
	Unary_instances.update_all(instances, graph);
}

function update_and_tell(
	graph: Graph_state.t,
	rule: number,
	store: store,
): void {
	const { activity_tree } = graph.activities;
	const { syntactic_rule, unary_rate } = graph.model.rules[rule];
	const before = Random_tree.find(activity_tree, 2 * rule);
	const before_within = Random_tree.find(activity_tree, 2 * rule + 1);
	update_rule(graph, rule);
	store(syntactic_rule, before, activity_of_slot(graph, 2 * rule));
	if (unary_rate !== undefined)
		store(syntactic_rule, before_within, activity_of_slot(graph, 2 * rule + 1));
}

const activity_of_slot = (
	{ activities: { activity_tree } }: Graph_state.t,
	slot: number,
): number =>
	Random_tree.is_infinite(activity_tree, slot)
		? Number.POSITIVE_INFINITY
		: Random_tree.find(activity_tree, slot);

/** The slot has so many instances now. */
export function store_activity(
	graph: Graph_state.t,
	slot: number,
	instances: number,
): void {
	const { outdated_elements, activities } = graph;
	if (instances === 0) Random_tree.add(activities.activity_tree, slot, 0);
	else {
		if (outdated_elements.rates[slot] === 1) update_rate(graph, slot);
		const rate = activities.rates[slot];
		const activity = rate * instances;
		if (activity === Number.POSITIVE_INFINITY && rate < activity)
			refuse_sum(graph, slot);
		Random_tree.add(activities.activity_tree, slot, activity);
	}
}

function update_rate(graph: Graph_state.t, slot: number): void {
	const { rates, rate_programs } = graph.activities;
	const rate = Expr_interpreter.value_float(graph.values, rate_programs[slot]);
	const { patterns } = graph.rules[slot >> 1];
	// A rule that needs nothing would fire for ever at one point in time.
	if (patterns.length === 0 && !Number.isFinite(rate)) rates[slot] = 0;
	else if (rate >= 0) rates[slot] = rate;
	else refuse_rate(graph, slot, rate);
	graph.outdated_elements.rates[slot] = 0;
}

function most_active({ activities }: Graph_state.t): number {
	const { activity_tree, rates } = activities;
	let most = 0;
	for (let slot = 1; slot < rates.length; slot++)
		if (
			Random_tree.find(activity_tree, slot) >
			Random_tree.find(activity_tree, most)
		)
			most = slot;
	return most;
}

/** Each rate is finite, but no time could be drawn for all instances together. */
const refuse_sum = (graph: Graph_state.t, slot: number): never =>
	refuse_rate(
		graph,
		slot,
		graph.activities.rates[slot],
		", and all rates together are more than a number can hold",
	);

function refuse_rate(
	{ model, counter }: Graph_state.t,
	slot: number,
	rate: number,
	reason = "",
): never {
	const is_unary = slot % 2 === 1;
	const { syntactic_rule } = model.rules[slot >> 1];
	throw new ExceptionDefn.Malformed_Decl(
		`At time ${Nbr.short_text(counter.time)} the ${is_unary ? "unary " : ""}rate ` +
			`of rule ${Model.print_rule(model, slot >> 1)} is ${Nbr.short_text(rate)}${reason}`,
		Model.get_ast_rule_rate_pos(model, is_unary, syntactic_rule),
	);
}
