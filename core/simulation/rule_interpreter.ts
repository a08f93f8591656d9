/**
 * Applies rules to the mixture. An event looks for the instances of all patterns
 * that it breaks, changes the mixture, and looks for those that it makes; what it
 * makes outdated is noted on the way.
 */
import * as Nbr from "../dataStructures/nbr.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Edges from "../site_graphs/edges.ts";
import * as Matching from "../site_graphs/matching.ts";
import type * as Paths from "../site_graphs/paths.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Questions from "../site_graphs/questions.ts";
import * as Species from "../site_graphs/species.ts";
import * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Data from "./data.ts";
import * as Expr_interpreter from "./expr_interpreter.ts";
import * as Graph_state from "./graph_state.ts";
import * as Instances from "./instances.ts";
import * as Outdated from "./outdated.ts";
import * as Reports from "./reports.ts";
import * as Roots from "./roots.ts";
import * as Rule_program from "./rule_program.ts";
import type * as Trace from "./trace.ts";
import * as Tracking from "./tracking.ts";
import * as Unary_instances from "./unary_instances.ts";

export {
	activity,
	empty,
	incorporate_extra_pattern,
	overwrite_var,
	update_outdated_activities,
	value_alg,
	value_bool,
	value_text,
} from "./graph_state.ts";

export type t = Graph_state.t;

/** Whatever is not `Applied` leaves the mixture as it was. */
export type apply_outcome =
	| "Applied"
	| "No_instance"
	/** The patterns hang together, or don't, and the rate was for the other case. */
	| "Connectivity_mismatch"
	| "Blocked";

// One event

/** Applies the rule to the instance in place. */
function transform_by_a_rule(
	outputs: Data.outputs,
	graph: t,
	program: Rule_program.t,
	origin: Trace.event_kind,
	path?: Paths.t,
): apply_outcome {
	const { roots, edges, images, outdated, found, freed, tracking } = graph;
	if (Instances.is_blocked(graph, program)) return "Blocked";
	// Amounts of tokens are those before the event.
	const token_changes =
		program.tokens.length === 0 ? undefined : changes_of_tokens(graph, program);
	graph.is_half_changed = true;

	const { lost_roots, gained_roots } = program;
	look(graph, program.lost);
	for (let i = 0; i < lost_roots.length; i += 2)
		Roots.remove(roots, edges, lost_roots[i], images[lost_roots[i + 1]]);
	for (let i = 0; i < found.length; i += 2) {
		Roots.remove(roots, edges, found.items[i], found.items[i + 1]);
		Outdated.pattern(outdated, found.items[i]);
	}
	if (freed.length > 0) freed.length = 0;
	change(graph, program.changes);
	look(graph, program.gained);
	if (freed.length > 0) free_partners(graph);
	for (let i = 0; i < gained_roots.length; i += 2)
		Roots.add(roots, edges, gained_roots[i], images[gained_roots[i + 1]]);
	for (let i = 0; i < found.length; i += 2) {
		Roots.add(roots, edges, found.items[i], found.items[i + 1]);
		Outdated.pattern(outdated, found.items[i]);
	}
	Outdated.patterns(outdated, program.readers);
	if (token_changes !== undefined) change_tokens(graph, token_changes);

	if (tracking.stories !== undefined || tracking.species.size > 0)
		Reports.event(outputs, graph, program, origin, path);
	graph.is_half_changed = false;
	return "Applied";
}

type token_change = readonly [token: number, quantity: Nbr.t];

const changes_of_tokens = (
	{ values }: t,
	{ tokens }: Rule_program.t,
): readonly token_change[] =>
	tokens.map(({ token, quantity }) => [
		token,
		Expr_interpreter.value_alg(values, quantity),
	]);

function change_tokens(
	{ values, outdated }: t,
	changes: readonly token_change[],
): void {
	for (const [token, quantity] of changes) {
		Expr_interpreter.increase(values.tokens, token, quantity);
		Outdated.token(outdated, token);
	}
}

/** Finds the instances around each of these places. */
function look(graph: t, places: Int32Array): void {
	const { domain, edges, images, found } = graph;
	found.length = 0;
	for (let at = 0; at < places.length; at += 4) {
		const a = places[at + 1];
		const b = places[at + 2];
		switch (places[at]) {
			case Rule_program.answers:
				Questions.answer(
					domain.programs,
					edges,
					a,
					images[b],
					images[places[at + 3]],
					found,
				);
				break;
			case Rule_program.shows_link:
				Matching.observables_from_link(domain, edges, images[a], b, found);
				break;
			default:
				Matching.observables_from_internal(domain, edges, images[a], b, found);
		}
	}
}

function change(graph: t, changes: Int32Array): void {
	const { domain, edges, images } = graph;
	for (let at = 0; at < changes.length; at += 5) {
		const place = changes[at + 1];
		const a = changes[at + 2];
		const b = changes[at + 3];
		switch (changes[at]) {
			case Rule_program.create_agent:
				images[place] = Edges.add_agent(
					undefined,
					domain.env.signatures,
					a,
					edges,
				);
				break;
			case Rule_program.unlink:
				unlink(graph, images[place], a, images[b], changes[at + 4]);
				break;
			case Rule_program.cut: {
				const partner = Edges.partner(edges, images[place], a);
				if (partner < 0) break;
				const site = Edges.partner_site(edges, images[place], a);
				unlink(graph, images[place], a, partner, site);
				graph.freed.push(partner, site);
				break;
			}
			case Rule_program.free:
				Edges.add_free(images[place], a, edges);
				break;
			case Rule_program.link:
				link(graph, images[place], a, images[b], changes[at + 4]);
				break;
			case Rule_program.set_state:
				Edges.add_internal(images[place], a, b, edges);
				break;
			default:
				Edges.remove_agent(images[place], edges);
		}
	}
}

function link(
	{ edges, roots }: t,
	agent: number,
	site: number,
	partner: number,
	partner_site: number,
): void {
	const absorbed = Edges.add_link(agent, site, partner, partner_site, edges);
	if (roots.unary_patterns.length > 0)
		Roots.merge_complexes(roots, edges, agent, absorbed);
}

function unlink(
	{ edges, roots }: t,
	agent: number,
	site: number,
	partner: number,
	partner_site: number,
): void {
	const part = Edges.remove_link(agent, site, partner, partner_site, edges);
	if (roots.unary_patterns.length > 0)
		Roots.split_complex(roots, edges, agent, partner, part);
}

/** Frees the sites that have lost their partner, unless the rule has seen to them. */
function free_partners({ domain, edges, found, freed }: t): void {
	const left = freed.splice(0);
	for (let i = 0; i < left.length; i += 2) {
		const agent = left[i];
		const site = left[i + 1];
		if (
			Edges.sort(edges, agent) === Edges.nobody ||
			Edges.partner(edges, agent, site) !== Edges.missing
		)
			continue;
		Edges.add_free(agent, site, edges);
		freed.push(agent, site);
		Matching.observables_from_link(domain, edges, agent, site, found);
	}
}

export function set_events_to_block(
	predicate: Graph_state.events_to_block | undefined,
	graph: t,
): void {
	graph.listed.clear();
	graph.events_to_block = predicate;
}

// Drawing an instance

/** Draws an instance of a rule of the model, for one of its two rates, and applies it. */
export function apply_drawn_instance(
	outputs: Data.outputs,
	graph: t,
	rule: number,
	is_unary: boolean,
): apply_outcome {
	const program = graph.rules[rule];
	const origin = graph.origins[rule];
	const instances = graph.unary[rule];
	if (!is_unary || instances === undefined)
		return pick(graph, program, rule)
			? apply_given_instance(outputs, graph, program, origin)
			: "No_instance";
	if (!Unary_instances.pick(graph.random_state, instances, graph, graph.images))
		return "No_instance";
	// Only stories ask which bonds join the two patterns.
	const path =
		graph.tracking.stories &&
		Unary_instances.path(program, graph.edges, graph.images, undefined);
	return transform_by_a_rule(outputs, graph, program, origin, path);
}

function pick(graph: t, program: Rule_program.t, rule: number): boolean {
	const listed = graph.listed.size > 0 ? graph.listed.get(rule) : undefined;
	return listed === undefined
		? Instances.pick(graph, program)
		: pick_listed(graph, program, listed);
}

function pick_listed(
	graph: t,
	program: Rule_program.t,
	{ count, roots }: Graph_state.listed,
): boolean {
	if (count === 0) return false;
	const length = program.patterns.length;
	const start = length * Random_state.int(graph.random_state, count);
	return Instances.put(graph, program, roots.subarray(start, start + length));
}

function apply_given_instance(
	outputs: Data.outputs,
	graph: t,
	program: Rule_program.t,
	origin: Trace.event_kind,
): apply_outcome {
	return Instances.is_apart(graph, program)
		? transform_by_a_rule(outputs, graph, program, origin)
		: "Connectivity_mismatch";
}

/**
 * For a rule whose draws have come to nothing so many times in a row: lists the
 * instances that there are, so that its activity is that of real ones until one of
 * its patterns changes. Where there is more to list than has been drawn already,
 * drawing is still the shorter way.
 */
export function list_instances(
	graph: t,
	rule: number,
	is_unary: boolean,
	failures: number,
): void {
	const program = graph.rules[rule];
	const instances = graph.unary[rule];
	if (is_unary && instances !== undefined) {
		if (instances.is_exact || failures < Unary_instances.number(instances))
			return;
		instances.is_exact = true;
		Unary_instances.update_all(instances, graph);
		const count = Unary_instances.number(instances);
		Graph_state.store_activity(graph, 2 * rule + 1, count);
	} else if (failures >= Roots.combinations(graph.roots, program.patterns)) {
		const listed = Instances.list(graph, program);
		graph.listed.set(rule, listed);
		Graph_state.store_activity(graph, 2 * rule, listed.count);
	}
}

/** Draws an instance of any rule and applies it. */
export function apply_given_rule(
	outputs: Data.outputs,
	graph: t,
	rule: Primitives.elementary_rule,
	origin: Trace.event_kind,
): apply_outcome {
	Graph_state.check_is_sound(graph);
	const program = Graph_state.program(graph, rule);
	return Instances.pick(graph, program)
		? apply_given_instance(outputs, graph, program, origin)
		: "No_instance";
}

/**
 * Applies the rule if there is any instance at all, however hard to find. Answers
 * whether there was; if not, a warning tells so.
 */
export function force_rule(
	outputs: Data.outputs,
	graph: t,
	rule: Primitives.elementary_rule,
	origin: Trace.event_kind,
): boolean {
	if (apply_given_rule(outputs, graph, rule, origin) === "Applied") return true;
	const program = Graph_state.program(graph, rule);
	if (pick_listed(graph, program, Instances.list(graph, program)))
		return transform_by_a_rule(outputs, graph, program, origin) === "Applied";
	const { counter, model } = graph;
	const name =
		origin.kind === "Intervention"
			? origin.name
			: Model.print_ast_rule(model, rule.syntactic_rule);
	outputs({
		kind: "Warning",
		range: undefined,
		message: `At time ${Nbr.short_text(counter.time)} there was nothing to apply this to: ${name}`,
	});
	return false;
}

// Tracking

/** Stories can only be told of runs that keep a trace. */
export function add_tracked(
	outputs: Data.outputs,
	entry: Tracking.entry,
	{ tracking }: t,
): void {
	if (tracking.stories !== undefined) Tracking.add(entry, tracking.stories);
	else
		outputs({
			kind: "Warning",
			range: undefined,
			message: `"${entry.name}" can't be tracked: this run keeps no trace`,
		});
}

/** Without a name, the observables with these patterns are no longer tracked. */
export function remove_tracked(
	patterns: readonly Pattern.id[],
	name: string | undefined,
	{ tracking: { stories } }: t,
): void {
	if (stories === undefined) return;
	if (name === undefined) Tracking.remove_by_patterns(patterns, stories);
	else Tracking.remove_by_name(name, stories);
}

export const add_tracked_species = (
	entry: Tracking.entry,
	{ tracking }: t,
): void => Tracking.add(entry, tracking.species);

export const remove_tracked_species = (file: string, { tracking }: t): void =>
	Tracking.remove_by_name(file, tracking.species);

// The mixture as users see it

/** With `raw`, every agent shows its number. */
export const snapshot = (
	raw: boolean,
	{ model, counter, edges, values }: t,
): Data.snapshot => ({
	snapshot_event: counter.events,
	snapshot_time: counter.time,
	snapshot_agents: Species.build_user_snapshot(
		raw,
		model.domain.signatures,
		edges,
	),
	snapshot_tokens: model.tokens.decls.map(([name], id) => [
		name,
		Expr_interpreter.get(values.tokens, id),
	]),
});
