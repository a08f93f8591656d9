/**
 * The trace of a run made fit for stories: each agent has a number of its own, in the order
 * of creation, and each complex of the initial state is an event.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as IntLists from "../dataStructures/intLists.ts";
import type * as Json from "../dataStructures/json.ts";
import * as List_util from "../dataStructures/list_util.ts";
import type * as Agent from "../site_graphs/agent.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import * as Signature from "../site_graphs/signature.ts";
import * as Model from "../terms/model.ts";
import * as Trace from "../trace/trace.ts";
import * as Trace_file from "../trace/trace_file.ts";
import * as Trace_printer from "../trace/trace_printer.ts";
import * as Story_trace from "./story_trace.ts";

const { absent, present, free, bound, cut_off, add_pair } = Story_trace;

/** The trace of a run, with what else is known of its events. */
export type run = {
	readonly trace: Story_trace.t;
	readonly model: Model.t;
	/** By event: when it happened, as a time and as a number of events of rules. */
	readonly times: number[];
	readonly event_numbers: number[];
	readonly observations: readonly observation[];
};

export type observation = { readonly event: number; readonly info: info };

type info = Trace.simulation_info<undefined>;
type test = Instantiation.test<Agent.t>;
type action = Instantiation.action<Agent.t>;
type site = Instantiation.site<Agent.t>;

type reader = run & {
	readonly labels: Story_trace.label[];
	readonly observations: observation[];
	/** The place of a label, by its kind and text, or by the rule that it stands for. */
	readonly label_places: Map<string | number, number>;
	/** By the number that the simulator gives to agents: the latest one that has it. */
	readonly agents: number[];
	/** By agent: the latest event, plus 1, that tests one of its sites. */
	readonly tested: number[];
	/** Numbers that stand for another agent in the next step. */
	readonly substitution: Map<number, number>;
	/** What has been observed since the last event. */
	readonly observed: Set<string>;
};

/** So many steps are read between two looks at what others want: some 50 milliseconds. */
const pass = 10_000;

/** Reads a trace that begins with the next character. `pause` is told how many steps were read. */
export async function read(
	lexer: Json.lexer,
	pause: (steps: number) => Promise<void>,
): Promise<run> {
	const { model, steps } = Trace_file.read_trace(lexer);
	const run = begin(model);
	let count = 0;
	for (const step of steps) {
		add_step(run, step);
		if (++count % pass === 0) await pause(count);
	}
	IntLists.trim(run.trace.events);
	return run;
}

function begin(model: Model.t): reader {
	const labels: Story_trace.label[] = [];
	return {
		trace: Story_trace.create(model.domain.signatures, labels),
		model,
		times: [],
		event_numbers: [],
		observations: [],
		labels,
		label_places: new Map(),
		agents: [],
		tested: [],
		substitution: new Map(),
		observed: new Set(),
	};
}

function add_step(reader: reader, step: Trace.step): void {
	switch (step.kind) {
		case "EmptyStep":
			return;
		case "Substitution":
			reader.substitution.set(step.id, agent_of(reader, { id: step.of }));
			return;
		case "InitialState":
			for (const actions of together(step.actions))
				add_event(reader, initial_label(reader, actions), [], actions);
			break;
		case "Observation":
			observe(reader, step);
			break;
		default: {
			const { tests, connectivity_tests, actions } = step.event;
			const label =
				step.kind === "RuleEvent"
					? rule_label(reader, step.rule)
					: find_label(reader, "Intervention", step.name);
			const all_tests = [...tests, connectivity_tests];
			add_event(reader, label, all_tests, actions, step.info);
		}
	}
	// To clear what is empty would cost more than all the rest.
	if (step.kind !== "Observation" && reader.observed.size > 0)
		reader.observed.clear();
	if (reader.substitution.size > 0) reader.substitution.clear();
}

function agent_of(
	{ agents, substitution }: reader,
	{ id }: Pick<Agent.t, "id">,
): number {
	const agent = substitution.get(id) ?? agents[id];
	if (agent === undefined)
		throw new Failure.Failure(
			`The trace is damaged: nothing tells where agent ${id} comes from`,
		);
	return agent;
}

/** The actions of an initial state, apart for agents that no bonds hold together. */
function together(actions: readonly action[]): Iterable<readonly action[]> {
	const leaders = new Map<number, number>();
	const leader = (id: number): number => {
		for (let one = id; ; ) {
			const next = leaders.get(one);
			if (next === undefined) return one;
			leaders.set(one, leaders.get(next) ?? next);
			one = next;
		}
	};
	for (const action of actions)
		if ("partner" in action) {
			const first = leader(action.site.agent.id);
			const second = leader(action.partner.agent.id);
			if (first !== second) leaders.set(second, first);
		}
	const groups = new Map<number, action[]>();
	for (const action of actions) {
		const { id } = "agent" in action ? action.agent : action.site.agent;
		List_util.add_to_group(groups, leader(id), action);
	}
	return groups.values();
}

// Labels

function find_label(
	{ labels, label_places }: reader,
	kind: Story_trace.label["kind"],
	text: string,
): number {
	const key = `${kind} ${text}`;
	const place = label_places.get(key) ?? labels.length;
	if (place === labels.length) {
		labels.push({ kind, text });
		label_places.set(key, place);
	}
	return place;
}

function rule_label(
	{ labels, label_places, model }: reader,
	rule: number,
): number {
	const place = label_places.get(rule) ?? labels.length;
	if (place === labels.length) {
		labels.push({ kind: "Rule", text: Model.print_rule(model, rule), rule });
		label_places.set(rule, place);
	}
	return place;
}

function initial_label(reader: reader, actions: readonly action[]): number {
	const { model } = reader;
	const agent_types = Trace.created_agents_of_actions(actions)
		.map(({ type }) => type)
		.filter(
			(type) => !Signature.is_counter_agent(model.domain.signatures, type),
		);
	const text =
		agent_types.length === 1
			? Model.print_agent(model, agent_types[0])
			: Trace_printer.print_event_kind(model, { kind: "Init", agent_types });
	return find_label(reader, "Init", text);
}

// Events

function add_event(
	reader: reader,
	label: number,
	tests: readonly (readonly test[])[],
	actions: readonly action[],
	info?: info,
): void {
	const { trace, times, event_numbers } = reader;
	const { events } = trace;
	const event = events.size;
	times[event] = info?.story_time ?? 0;
	event_numbers[event] = info?.story_event ?? 0;
	IntLists.push(events, label);
	IntLists.push(events, event);
	IntLists.push(events, 0);
	const first_test = events.end;
	for (const group of tests) for (const test of group) add_test(reader, test);
	// Whoever tests a site of an agent needs no test that the agent is there.
	for (const group of tests)
		for (const test of group)
			if (test.kind === "AgentPresent") {
				const agent = agent_of(reader, test.agent);
				if (reader.tested[agent] !== event + 1)
					add_pair(trace, trace.first_facts[agent], present);
			}
	events.items[first_test - 1] = (events.end - first_test) / 2;

	const begun = { trace, first_test, first_new_agent: trace.agents };
	// A created agent may have the number of one that is removed.
	const removed = actions.flatMap((action) =>
		action.kind === "RemoveAgent" ? [agent_of(reader, action.agent)] : [],
	);
	for (const action of actions) add_action(reader, begun, action);
	for (const agent of removed) remove(begun, agent);
	IntLists.close(events);
}

/** An event that is still being written. */
type begun = {
	readonly trace: Story_trace.t;
	readonly first_test: number;
	readonly first_new_agent: number;
};

const link_of = (reader: reader, { agent, site }: site): number =>
	reader.trace.first_facts[agent_of(reader, agent)] + 1 + 2 * site;

function add_test(reader: reader, test: test): void {
	if (test.kind === "AgentPresent") return;
	const { trace } = reader;
	const link = tested_link(reader, test.site);
	switch (test.kind) {
		case "HasState":
			add_pair(trace, link + 1, test.state + 1);
			return;
		case "SiteFree":
			add_pair(trace, link, free);
			return;
		case "SiteBound":
			add_pair(trace, link, bound);
			return;
		case "BoundToType":
			add_pair(trace, link, Story_trace.kind(trace, test.partner));
			return;
		case "BoundToSite": {
			const partner = tested_link(reader, test.partner);
			add_pair(trace, link, partner);
			add_pair(trace, partner, link);
		}
	}
}

function tested_link(reader: reader, site: site): number {
	const link = link_of(reader, site);
	const { owners, events } = reader.trace;
	reader.tested[owners[link >> 1]] = events.size + 1;
	return link;
}

function add_action(reader: reader, begun: begun, action: action): void {
	const { trace, agents, substitution } = reader;
	switch (action.kind) {
		case "CreateAgent": {
			const { id, type } = action.agent;
			const agent = Story_trace.add_agent(trace, type);
			agents[id] = agent;
			substitution.delete(id);
			add_pair(trace, -1 - agent, present);
			for (const [site, state] of action.sites)
				if (state !== undefined)
					add_pair(trace, trace.first_facts[agent] + 2 + 2 * site, state + 1);
			return;
		}
		case "SetState":
			add_pair(trace, link_of(reader, action.site) + 1, action.state + 1);
			return;
		case "FreeSite":
			change_link(begun, link_of(reader, action.site), free);
			return;
		case "LinkSites":
		case "LinkWithFresh": {
			const site = link_of(reader, action.site);
			const partner = link_of(reader, action.partner);
			change_link(begun, site, partner);
			change_link(begun, partner, site);
			return;
		}
		case "RemoveAgent":
	}
}

function change_link(begun: begun, link: number, value: number): void {
	break_bond(begun, link);
	add_pair(begun.trace, link, value);
}

/** The site at the other end becomes free. What the event has said so far may tell which. */
function break_bond(
	{ trace, first_test, first_new_agent }: begun,
	link: number,
): void {
	const { items, end } = trace.events;
	if (trace.owners[link >> 1] >= first_new_agent) return;
	let at = end - 2;
	while (at >= first_test && items[at] !== link) at -= 2;
	const value = at < first_test ? cut_off : items[at + 1];
	if (value > free) add_pair(trace, value, free);
	else if (value < free) add_pair(trace, link, cut_off);
}

function remove(begun: begun, agent: number): void {
	const { first_facts } = begun.trace;
	const end = first_facts[agent + 1] - 1;
	for (let link = first_facts[agent] + 1; link < end; link += 2)
		break_bond(begun, link);
	add_pair(begun.trace, -1 - agent, absent);
}

/** What one event makes true in several equal ways is observed once. */
function observe(
	reader: reader,
	{ name, tests, info }: Extract<Trace.step, { kind: "Observation" }>,
): void {
	const { trace, observed, observations } = reader;
	const { events } = trace;
	const event = events.size;
	const label = find_label(reader, "Observation", name);
	add_event(reader, label, tests, [], info);
	const facts: string[] = [];
	for (let at = Story_trace.tests(trace, event); at < events.end; at += 2)
		facts.push(`${events.items[at]} ${events.items[at + 1]}`);
	const key = [label, ...facts.sort()].join();
	if (observed.has(key)) IntLists.drop(events);
	else observations.push({ event, info });
	observed.add(key);
}
