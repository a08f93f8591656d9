/** What an event has to tell: the steps of a trace, and whatever is being tracked. */
import type * as Agent from "../site_graphs/agent.ts";
import * as Edges from "../site_graphs/edges.ts";
import * as Instantiation from "../site_graphs/instantiation.ts";
import * as Matching from "../site_graphs/matching.ts";
import type * as Matching_agent from "../site_graphs/matching_agent.ts";
import type * as Paths from "../site_graphs/paths.ts";
import * as Species from "../site_graphs/species.ts";
import type * as Trace from "../trace/trace.ts";
import * as Trace_text from "../trace/trace_text.ts";
import type * as Graph_state from "./graph_state.ts";
import * as Instances from "./instances.ts";
import * as Rule_program from "./rule_program.ts";
import type * as Tracking from "./tracking.ts";

type info = Trace.simulation_info<undefined>;
type event = Instantiation.event<Agent.t>;
type test = Instantiation.test<Agent.t>;
type site = Instantiation.site<Agent.t>;

/** Reports an event that has just been applied to the instance in place. */
export function event(
	graph: Graph_state.t,
	program: Rule_program.t,
	origin: Trace.event_kind,
	path: Paths.t | undefined,
): void {
	const { trace, counter, gained } = graph;
	// An event of a rule is counted once it is over.
	const number = counter.events + Number(origin.kind === "Rule");
	if (trace !== undefined)
		write_event(trace, graph, program, origin, info(graph, number), path);
	if (gained !== undefined) observations(graph, gained, number);
	if (trace !== undefined && Trace_text.is_full(trace)) output_trace(graph);
}

function write_event(
	trace: Trace_text.t,
	graph: Graph_state.t,
	program: Rule_program.t,
	origin: Trace.event_kind,
	info: info,
	path: Paths.t | undefined,
): void {
	const is_like_others =
		origin.kind !== "Intervention" &&
		graph.freed.length === 0 &&
		path === undefined;
	const make = (agents: Int32Array, info: info): Trace.step =>
		step(origin, Rule_program.concrete_event(program, agents), info);
	if (
		!is_like_others ||
		!Trace_text.write_event(trace, program, graph.images, info, make)
	)
		Trace_text.write_step(
			trace,
			step(origin, concrete_event(graph, program, path), info),
		);
}

/** Hands out the steps that have been collected since the last time. */
export function output_trace({ trace, outputs }: Graph_state.t): void {
	if (trace !== undefined && trace.length > 0)
		outputs({ kind: "TraceSteps", json: Trace_text.take(trace) });
}

function step(origin: Trace.event_kind, event: event, info: info): Trace.step {
	switch (origin.kind) {
		case "Rule":
			return { kind: "RuleEvent", rule: origin.rule, event, info };
		case "Intervention":
			return { kind: "InterventionEvent", name: origin.name, event, info };
		case "Init":
			return { kind: "InitialState", actions: event.actions };
	}
}

const info = ({ counter }: Graph_state.t, event: number): info => ({
	story_id: counter.stories,
	story_time: counter.time,
	story_event: event,
	profiling_info: undefined,
});

function concrete_event(
	{ images, edges, freed }: Graph_state.t,
	program: Rule_program.t,
	path: Paths.t | undefined,
): event {
	const event = Rule_program.concrete_event(program, images);
	if (freed.length === 0 && path === undefined) return event;
	const side_effects_dst: site[] = [...event.side_effects_dst];
	for (let i = 0; i < freed.length; i += 2) {
		const agent = { id: freed[i], type: Edges.sort(edges, freed[i]) };
		side_effects_dst.push({ agent, site: freed[i + 1] });
	}
	return {
		...event,
		side_effects_dst,
		connectivity_tests: connectivity_tests(event, path ?? []),
	};
}

/** What has to hold for the two patterns of the rule to hang together. */
function connectivity_tests(event: event, path: Paths.t): readonly test[] {
	const known = new Set(
		event.tests
			.flat()
			.flatMap((test) =>
				test.kind === "BoundToSite" ? [key(test.site), key(test.partner)] : [],
			),
	);
	const seen = new Set<number>();
	const tests: test[] = [];
	for (const { reached, left } of path) {
		for (const { agent } of [reached, left]) {
			if (!seen.has(agent.id)) tests.push({ kind: "AgentPresent", agent });
			seen.add(agent.id);
		}
		if (!known.has(key(reached)) && !known.has(key(left)))
			tests.push({ kind: "BoundToSite", site: reached, partner: left });
	}
	return tests;
}

const key = ({ agent, site }: site): string => `${agent.id} ${site}`;

/** Looks at each new instance of a tracked pattern. */
function observations(
	graph: Graph_state.t,
	gained: Matching.found,
	event: number,
): void {
	const { tracking, trace } = graph;
	const seen = new Set<number>();
	for (let i = 0; i < gained.length; i += 2) {
		const pattern = gained.items[i];
		const root = gained.items[i + 1];
		if (seen.has(instance(pattern, root))) continue;
		if (trace !== undefined)
			for (const entry of tracking.tracked_patterns?.get(pattern) ?? [])
				observe(trace, graph, entry, event, pattern, root, seen);
		seen.add(instance(pattern, root));
		for (const { name } of tracking.tracked_species.get(pattern) ?? [])
			graph.outputs({
				kind: "Species",
				file: name,
				time: graph.counter.time,
				species: Species.species(
					graph.edges,
					root,
					graph.model.domain.signatures,
				),
			});
	}
}

const instance = (pattern: number, root: number): number =>
	pattern * 2 ** 32 + root;

/**
 * Reports every instance of the observable that the new one has a part in, but for
 * those that have been reported with another part, which is among the `seen` ones.
 */
function observe(
	trace: Trace_text.t,
	graph: Graph_state.t,
	{ name, patterns, tests }: Tracking.entry,
	event: number,
	pattern: number,
	root: number,
	seen: ReadonlySet<number>,
): void {
	const { matcher, counter } = graph;
	const combination = Instances.combination(graph, patterns);
	const images = new Int32Array(combination.places[patterns.length]);
	const in_place: Matching_agent.instance = (agent) => {
		if (agent.kind === "Fresh") return undefined;
		const { component } = agent;
		const node = Matching.node_place(
			matcher,
			patterns[component],
			agent.agent.id,
		);
		return images[combination.places[component] + node];
	};
	const is_known = (): boolean =>
		patterns.some((pattern, component) =>
			seen.has(instance(pattern, images[combination.places[component]])),
		);
	const report = (): void => {
		if (is_known()) return;
		counter.stories++;
		Trace_text.write_step(trace, {
			kind: "Observation",
			name,
			tests: tests.map((tests) =>
				tests.map((test) => Instantiation.concretize_test(test, in_place)),
			),
			info: info(graph, event),
		});
	};
	patterns.forEach((other, component) => {
		if (other === pattern)
			Instances.for_each(graph, combination, images, report, {
				component,
				root,
			});
	});
}
