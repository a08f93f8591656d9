/**
 * Keeps up how often each rule fires: its rate for each of its instances. Only the
 * rules that an event has made outdated are looked at.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Random_groups from "../dataStructures/random_groups.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Random_tree from "../dataStructures/random_tree.ts";
import * as Model from "../terms/model.ts";
import * as Expr_interpreter from "./expr_interpreter.ts";
import * as Graph_state from "./graph_state.ts";
import * as Roots from "./roots.ts";
import * as Unary_instances from "./unary_instances.ts";
import * as Waiting from "./waiting.ts";

export const activity = ({ activities }: Graph_state.t): number =>
	Random_groups.total(activities.activity_tree);

/**
 * Draws when the next event takes place. Rules fire at random, at the sum of their
 * activities; without any there is no next event.
 */
export function draw_time(graph: Graph_state.t): void {
	const { counter, random_state } = graph;
	const { activity_tree } = graph.activities;
	const activity = Random_groups.total(activity_tree);
	if (
		activity === Number.POSITIVE_INFINITY &&
		activity_tree.tree.infinite.size === 0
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
	if (graph.roots.by_complex.changed_rules.length > 0) update_complexes(graph);
	if (graph.outdated_elements.groups.length > 0)
		tell_members(graph, store !== undefined);
	if (store === undefined) update(graph);
	else update_and_tell(graph, store);
}

function update(graph: Graph_state.t): void {
	const { rules, groups } = graph.outdated_elements;
	if (graph.matchings_of_rule.size > 0) forget_listed(graph);
	for (let i = 0; i < rules.length; i++) update_rule(graph, rules.items[i]);
	if (groups.length > 0) update_groups(graph);
	Waiting.clear(rules);
}

function update_complexes(graph: Graph_state.t): void {
	const { changed_complexes, changed_rules } = graph.roots.by_complex;
	for (let i = 0; i < changed_rules.length; i++) {
		const rule = changed_rules.items[i];
		const instances = graph.unary[rule];
		if (instances !== undefined)
			Unary_instances.update_changed(instances, graph);
		Waiting.add(graph.outdated_elements.rules, rule);
	}
	Waiting.clear(changed_complexes);
	Waiting.clear(changed_rules);
}

/** What is listed stays true while nothing but time goes by. */
function forget_listed(graph: Graph_state.t): void {
	const { matchings_of_rule, changes, outdated_elements } = graph;
	for (const [rule, listed] of matchings_of_rule)
		if (
			listed.changes !== changes &&
			outdated_elements.rules.is_listed[rule] === 1
		)
			matchings_of_rule.delete(rule);
}

function update_rule(graph: Graph_state.t, rule: number): void {
	const within = graph.unary[rule];
	if (within?.is_bounded) update_distance(graph, within);
	store_instances(graph, rule);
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

/** Follows the number of instances of the rule that are not within one complex. */
export function store_instances(graph: Graph_state.t, rule: number): void {
	const { groups, activity_tree } = graph.activities;
	const count = instances(graph, rule);
	const group =
		groups.length === 0
			? Random_groups.no_group
			: activity_tree.group_of[2 * rule];
	if (group === Random_groups.no_group) store_activity(graph, 2 * rule, count);
	else store_share(graph, rule, group, count);
}

/** The activity of a rule in a group, for each instance of the shared pattern. */
function store_share(
	graph: Graph_state.t,
	rule: number,
	group: number,
	count: number,
): void {
	const { activities, outdated_elements, roots } = graph;
	const { activity_tree, groups } = activities;
	const shared = Roots.number(roots, groups[group].pattern);
	const place = activity_tree.places[2 * rule];
	Waiting.add(outdated_elements.groups, group);
	// Without any instance, the rate may be no number.
	if (shared === 0) Waiting.add(outdated_elements.put_off[group], place);
	else
		store_activity(
			graph,
			2 * rule,
			count / shared,
			activity_tree.groups[group].weights,
			place,
		);
}

/** Adds the rules of a group that have to be looked at one by one. */
function tell_members(graph: Graph_state.t, is_recorded: boolean): void {
	const { activities, outdated_elements, matchings_of_rule, roots } = graph;
	const { rules, groups, put_off } = outdated_elements;
	for (let i = 0; i < groups.length; i++) {
		const group = groups.items[i];
		const { pattern, rules: members } = activities.groups[group];
		if (is_recorded) for (const rule of members) Waiting.add(rules, rule);
		const waiting = put_off[group];
		if (waiting.length > 0 && Roots.number(roots, pattern) > 0) {
			for (let j = 0; j < waiting.length; j++)
				Waiting.add(rules, members[waiting.items[j]]);
			Waiting.clear(waiting);
		}
	}
	for (const rule of matchings_of_rule.keys()) {
		const group = activities.activity_tree.group_of[2 * rule];
		if (group !== Random_groups.no_group && groups.is_listed[group] === 1)
			Waiting.add(rules, rule);
	}
}

function update_groups(graph: Graph_state.t): void {
	const { activities, outdated_elements, roots } = graph;
	const { items, length } = outdated_elements.groups;
	for (let i = 0; i < length; i++) {
		const shared = Roots.number(roots, activities.groups[items[i]].pattern);
		const activity = Random_groups.set_factor(
			activities.activity_tree,
			items[i],
			shared,
		);
		if (activity === Number.POSITIVE_INFINITY)
			refuse_sum(graph, most_active(graph));
	}
	Waiting.clear(outdated_elements.groups);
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

function update_and_tell(graph: Graph_state.t, store: store): void {
	const { model, activities, outdated_elements } = graph;
	const { items, length } = outdated_elements.rules;
	const slots = [...items.subarray(0, length)].flatMap((rule) =>
		model.rules[rule].unary_rate === undefined
			? [2 * rule]
			: [2 * rule, 2 * rule + 1],
	);
	const before = slots.map((slot) =>
		Random_groups.find(activities.activity_tree, slot),
	);
	update(graph);
	slots.forEach((slot, i) => {
		const { syntactic_rule } = model.rules[slot >> 1];
		store(syntactic_rule, before[i], activity_of_slot(graph, slot));
	});
}

const activity_of_slot = (
	{ activities: { activity_tree } }: Graph_state.t,
	slot: number,
): number =>
	Random_groups.is_infinite(activity_tree, slot)
		? Number.POSITIVE_INFINITY
		: Random_groups.find(activity_tree, slot);

/** The slot has so many instances now. Its activity has a place in one of the trees. */
export function store_activity(
	graph: Graph_state.t,
	slot: number,
	instances: number,
	tree: Random_tree.t = graph.activities.activity_tree.tree,
	place = slot,
): void {
	const { outdated_elements, activities } = graph;
	if (instances === 0) Random_tree.add(tree, place, 0);
	else {
		if (outdated_elements.rates[slot] === 1) update_rate(graph, slot);
		const rate = activities.rates[slot];
		const activity = rate * instances;
		if (activity === Number.POSITIVE_INFINITY && rate < activity)
			refuse_sum(graph, slot);
		Random_tree.add(tree, place, activity);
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
			Random_groups.find(activity_tree, slot) >
			Random_groups.find(activity_tree, most)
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
