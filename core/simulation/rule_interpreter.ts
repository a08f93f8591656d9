/** Draws instances of rules in the mixture of a run, and applies the rules to them. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Random_tree from "../dataStructures/random_tree.ts";
import type * as Paths from "../site_graphs/paths.ts";
import * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Trace from "../trace/trace.ts";
import * as Activities from "./activities.ts";
import * as Expr_interpreter from "./expr_interpreter.ts";
import * as Graph_state from "./graph_state.ts";
import * as Instances from "./instances.ts";
import * as Outdated from "./outdated.ts";
import * as Reports from "./reports.ts";
import * as Roots from "./roots.ts";
import * as Rule_execution from "./rule_execution.ts";
import type * as Rule_program from "./rule_program.ts";
import * as Unary_instances from "./unary_instances.ts";

/** Whatever is not `Applied` leaves the mixture as it was. */
export type apply_outcome = Rule_execution.outcome | "Blocked";

/** No memory has room for more copies, and to find that out would take minutes. */
export const most_copies = 500_000_000;

// Rules of the model

/** Draws an instance for one of the activities, and applies the rule to it. */
export function apply_instance(
	graph: Graph_state.t,
	slot: number,
): apply_outcome {
	const rule = slot >> 1;
	const shortcut = Graph_state.shortcut(graph, slot);
	if (shortcut >= 0) return run_shortcut(graph, shortcut);
	const program = graph.rules[rule];
	const origin = graph.origins[rule];
	const instances = graph.unary[rule];
	if (slot % 2 === 0 || instances === undefined)
		return pick_a_rule_instance(graph, program, rule)
			? apply_given_instance(graph, program, origin)
			: "No_instance";
	if (!Unary_instances.pick(instances, graph.random_state, graph, graph.images))
		return "No_instance";
	// Only stories ask which bonds join the two patterns.
	const path =
		graph.trace &&
		Unary_instances.path(program, graph.edges, graph.images, undefined);
	return transform_by_a_rule(graph, program, origin, path);
}

function run_shortcut(graph: Graph_state.t, begin: number): apply_outcome {
	if (graph.freed.length > 0) graph.freed.length = 0;
	graph.is_half_changed = true;
	const outcome = Rule_execution.run(graph, graph.rules[0].code, begin);
	graph.is_half_changed = false;
	return outcome;
}

function pick_a_rule_instance(
	graph: Graph_state.t,
	program: Rule_program.t,
	rule: number,
): boolean {
	const listed =
		graph.matchings_of_rule.size > 0
			? graph.matchings_of_rule.get(rule)
			: undefined;
	return listed === undefined
		? Instances.pick(graph, program)
		: pick_listed(graph, program, listed);
}

function pick_listed(
	graph: Graph_state.t,
	program: Rule_program.t,
	{ count, roots }: Graph_state.listed,
): boolean {
	if (count === 0) return false;
	const length = program.patterns.length;
	const start = length * Random_state.int(graph.random_state, count);
	return Instances.put(graph, program, roots.subarray(start, start + length));
}

/**
 * For a rule whose draws have come to nothing so many times in a row: lists the
 * instances that there are, so that its activity is that of real ones until one of
 * its patterns changes. Where there is more to list than has been drawn already,
 * drawing is still the shorter way.
 */
export function list_instances(
	graph: Graph_state.t,
	slot: number,
	failures: number,
): void {
	const rule = slot >> 1;
	const program = graph.rules[rule];
	const instances = graph.unary[rule];
	if (slot % 2 === 1 && instances !== undefined) {
		if (instances.is_exact || failures < instances.number) return;
		instances.is_exact = true;
		Unary_instances.update_all(instances, graph);
		Activities.store_activity(graph, slot, instances.number);
	} else if (failures >= number_of_instances(graph, program)) {
		graph.matchings_of_rule.set(rule, Instances.all_injections(graph, program));
		Activities.store_instances(graph, rule);
	}
}

const number_of_instances = (
	{ roots }: Graph_state.t,
	{ patterns }: Rule_program.t,
): number =>
	patterns.reduce((count, pattern) => count * Roots.number(roots, pattern), 1);

// Any rule

/** Draws an instance of any rule and applies it. */
export function apply_given_rule(
	graph: Graph_state.t,
	rule: Primitives.elementary_rule,
	origin: Trace.event_kind,
): apply_outcome {
	Graph_state.check_is_sound(graph);
	const program = Graph_state.program(graph, rule);
	return Instances.pick(graph, program)
		? apply_given_instance(graph, program, origin)
		: "No_instance";
}

/**
 * Applies the rule if there is any instance at all, however hard to find. Those of all
 * its readings are alike likely. Answers whether there was one; if not, a warning tells
 * so, and how often it has been applied just before.
 */
export function force_rule(
	graph: Graph_state.t,
	readings: readonly Primitives.elementary_rule[],
	origin: Trace.event_kind,
	times_before: number,
): boolean {
	const programs = readings.map((rule) => Graph_state.program(graph, rule));
	const drawn = one_of(
		graph,
		programs.map((program) => number_of_instances(graph, program)),
	);
	if (apply_given_rule(graph, readings[drawn], origin) === "Applied")
		return true;
	const listed = programs.map((program) =>
		Instances.all_injections(graph, program),
	);
	const found = one_of(
		graph,
		listed.map(({ count }) => count),
	);
	if (pick_listed(graph, programs[found], listed[found]))
		return transform_by_a_rule(graph, programs[found], origin) === "Applied";
	const left =
		times_before === 0
			? ""
			: ` any more, after ${Pp.counted(times_before, "time")}`;
	graph.outputs({
		kind: "Warning",
		range: undefined,
		message: `At time ${Nbr.short_text(graph.counter.time)} there was nothing to apply this to${left}: ${name_of(graph, readings[0], origin)}`,
	});
	return false;
}

const name_of = (
	{ model }: Graph_state.t,
	{ syntactic_rule }: Primitives.elementary_rule,
	origin: Trace.event_kind,
): string =>
	origin.kind === "Intervention"
		? origin.name
		: Model.print_ast_rule(model, syntactic_rule);

/** Draws a reading, given the number of instances of each. */
function one_of(
	{ random_state }: Graph_state.t,
	instances: readonly number[],
): number {
	if (instances.length === 1) return 0;
	const readings = Random_tree.create(instances.length);
	instances.forEach((count, reading) => {
		Random_tree.add(readings, reading, count);
	});
	return Random_tree.total(readings) === 0
		? 0
		: Random_tree.random(readings, random_state);
}

// One event

function apply_given_instance(
	graph: Graph_state.t,
	program: Rule_program.t,
	origin: Trace.event_kind,
): apply_outcome {
	return Instances.is_apart(graph, program)
		? transform_by_a_rule(graph, program, origin)
		: "Connectivity_mismatch";
}

/** Applies the rule to the instance in place. */
function transform_by_a_rule(
	graph: Graph_state.t,
	program: Rule_program.t,
	origin: Trace.event_kind,
	path?: Paths.t,
): apply_outcome {
	const { freed, gained } = graph;
	if (Instances.is_blocked(graph, program)) return "Blocked";
	// Amounts of tokens are those before the event.
	const token_changes =
		program.tokens.length === 0 ? undefined : changes_of_tokens(graph, program);
	graph.is_half_changed = true;
	graph.changes++;

	if (freed.length > 0) freed.length = 0;
	if (gained !== undefined) gained.length = 0;
	Rule_execution.run(graph, program.code, program.first_change);
	if (token_changes !== undefined) {
		change_tokens(graph, token_changes);
		if (origin.kind !== "Init")
			warn_of_debts(graph, program.rule, origin, token_changes);
	}

	if (graph.trace !== undefined || gained !== undefined)
		Reports.event(graph, program, origin, path);
	graph.is_half_changed = false;
	return "Applied";
}

type token_change = readonly [token: number, quantity: Nbr.t];

const changes_of_tokens = (
	{ values, model, counter }: Graph_state.t,
	{ tokens, rule }: Rule_program.t,
): readonly token_change[] =>
	tokens.map(({ token, quantity }, i) => {
		const change = Expr_interpreter.value_alg(values, quantity);
		if (Number.isNaN(values.tokens.values[token] + Number(change.value)))
			throw new ExceptionDefn.Malformed_Decl(
				`At time ${Nbr.short_text(counter.time)} the amount of ${Model.print_token(model, token)} would be no number`,
				Loc.range_of(rule.delta_tokens[i][0]),
			);
		return [token, change];
	});

function change_tokens(
	{ values, outdated_elements }: Graph_state.t,
	changes: readonly token_change[],
): void {
	for (const [token, quantity] of changes) {
		Expr_interpreter.increase(values.tokens, token, quantity);
		Outdated.token(outdated_elements, token);
	}
}

/** A rule goes on when there is nothing left of a token. Users are told the first time. */
function warn_of_debts(
	graph: Graph_state.t,
	rule: Primitives.elementary_rule,
	origin: Trace.event_kind,
	changes: readonly token_change[],
): void {
	const { model, counter, values, owed_tokens } = graph;
	for (const [token, change] of changes) {
		// What is left of 0.3 after three times 0.1 may be a little less than nothing.
		const rounding = 1e-9 * Math.abs(Number(change.value));
		if (values.tokens.values[token] >= -rounding || owed_tokens.has(token))
			continue;
		owed_tokens.add(token);
		const name = Model.print_token(model, token);
		graph.outputs({
			kind: "Warning",
			range:
				origin.kind === "Rule"
					? Loc.range_of(
							Model.get_ast_rule_with_label(model, rule.syntactic_rule).rule,
						)
					: undefined,
			message: `At time ${Nbr.short_text(counter.time)} there is less than nothing left of ${name} after this: ${name_of(graph, rule, origin)}. Only a rate that depends on |${name}| prevents that`,
		});
	}
}

/** From now on the events that the predicate holds for are refused. */
export function set_events_to_block(
	graph: Graph_state.t,
	predicate: Graph_state.events_to_block | undefined,
): void {
	graph.matchings_of_rule.clear();
	graph.events_to_block = predicate;
}
