/**
 * A trace made fit for stories: each agent has a number of its own, in the order of
 * creation, and what events test and change are facts with small integers. A story is
 * such a trace, too, with some of the events.
 *
 * An agent has a block of facts: that it is there, and for each of its sites the link, an
 * odd number, and the state. The value of a fact is an integer:
 * - `absent`, as long as the agent is not there;
 * - `present` for the agent itself;
 * - `free` for the link of a free site, otherwise the link at the other end of the bond;
 * - for a state, its number in the signature plus 1.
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

export const absent = 0;
export const present = 1;
export const free = 1;
/** Asked of a link: any bond will do. Lower numbers ask for a site of one kind. */
export const bound = -1;
/** As a change of a link: whatever it is bound to becomes free, which may be nothing. */
export const cut_off = -1;

export type label = {
	readonly kind: "Rule" | "Init" | "Intervention" | "Observation";
	readonly text: string;
	/** The elementary rule, where it is one. */
	readonly rule?: number;
};

export type t = {
	readonly signatures: Signature.s;
	readonly labels: readonly label[];
	agents: number;
	/** By agent. */
	types: Int32Array;
	/** By agent: its first fact, which is that it is there; last, the number of all facts. */
	first_facts: Int32Array;
	/** By half the number of a fact: the agent that it is about. */
	owners: Int32Array;
	/**
	 * By event: its label, its number in the whole trace, the number of its tests, then the
	 * tests and the changes, one after the other. A test is a fact with what is asked of it,
	 * a change a fact with its new value. For whoever creates or removes agent a, the fact is
	 * -1 - a. The tests tell which bonds break; only where they don't, a link is cut off.
	 */
	readonly events: IntLists.t;
};

/** What stands before the tests of an event. */
const header = 3;

const first_fact = 2;

const create = (
	signatures: Signature.s,
	labels: readonly label[],
	events = IntLists.create(),
): t => ({
	signatures,
	labels,
	agents: 0,
	types: new Int32Array(16),
	first_facts: new Int32Array(16).fill(first_fact, 0, 1),
	owners: new Int32Array(16),
	events,
});

function add_agent(trace: t, type: number): number {
	const agent = trace.agents++;
	const first = trace.first_facts[agent];
	const end = first + 2 + 2 * Signature.arity(trace.signatures, type);
	trace.types = List_util.with_room(trace.types, agent + 1);
	trace.first_facts = List_util.with_room(trace.first_facts, agent + 2);
	trace.owners = List_util.with_room(trace.owners, end >> 1);
	trace.types[agent] = type;
	trace.first_facts[agent + 1] = end;
	trace.owners.fill(agent, first >> 1, end >> 1);
	return agent;
}

// Looking at events

export const size = ({ events }: t): number => events.size;

export const place_of_label = ({ events }: t, event: number): number =>
	events.items[events.begins[event]];

export const label = (trace: t, event: number): label =>
	trace.labels[place_of_label(trace, event)];

export const origin = ({ events }: t, event: number): number =>
	events.items[events.begins[event] + 1];

/** Where the tests of the event begin. */
export const tests = ({ events }: t, event: number): number =>
	events.begins[event] + header;

/** Where its tests end and its changes begin. */
export const changes = ({ events }: t, event: number): number =>
	events.begins[event] +
	header +
	2 * events.items[events.begins[event] + header - 1];

export const end = ({ events }: t, event: number): number =>
	events.begins[event + 1];

export const is_link = (fact: number): boolean => (fact & 1) === 1;

/** Whether a fact with this value has what is asked of it. */
export const holds = (trace: t, value: number, asked: number): boolean =>
	asked > 0
		? value === asked
		: value > free && (asked === bound || kind_of_link(trace, value) === asked);

/** What to ask for if a bond to any site like this one will do. */
export function kind_of_link(trace: t, link: number): number {
	const agent = trace.owners[link >> 1];
	const site = (link - trace.first_facts[agent]) >> 1;
	return kind(trace, { type: trace.types[agent], site });
}

const kind = (
	{ signatures }: t,
	{ type, site }: Instantiation.binding_type,
): number => bound - 1 - (site * Signature.size(signatures) + type);

// Reading

/** The trace of a run, with what else is known of its events. */
export type run = {
	readonly trace: t;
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
	readonly labels: label[];
	readonly observations: observation[];
	/** The place of a label, by its kind and text, or by the rule that it stands for. */
	readonly label_places: Map<string | number, number>;
	/** By the number that the simulator gives to agents: the latest one that has it. */
	readonly agents: number[];
	/** Numbers that stand for another agent in the next step. */
	readonly substitution: Map<number, number>;
	/** What has been observed since the last event. */
	readonly observed: Set<string>;
};

/** Reads a trace that begins with the next character. */
export function read(lexer: Json.lexer): run {
	const [, run] = Trace_file.fold_trace(lexer, begin, (_, reader, step) => {
		add_step(reader, step);
		return reader;
	});
	IntLists.trim(run.trace.events);
	return run;
}

function begin(model: Model.t): reader {
	const labels: label[] = [];
	return {
		trace: create(model.domain.signatures, labels),
		model,
		times: [],
		event_numbers: [],
		observations: [],
		labels,
		label_places: new Map(),
		agents: [],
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
					: label_place(reader, "Intervention", step.name);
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
		let last = id;
		for (let next = id; next !== undefined; ) {
			last = next;
			next = leaders.get(last) as number;
		}
		if (last !== id) leaders.set(id, last);
		return last;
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

function label_place(
	{ labels, label_places }: reader,
	kind: label["kind"],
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
	return label_place(reader, "Init", text);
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
				if (!is_about(trace, first_test, agent))
					add_pair(trace, trace.first_facts[agent], present);
			}
	events.items[first_test - 1] = (events.end - first_test) / 2;

	// A created agent may have the number of one that is removed.
	const removed = actions.flatMap((action) =>
		action.kind === "RemoveAgent" ? [agent_of(reader, action.agent)] : [],
	);
	for (const action of actions) add_action(reader, first_test, action);
	for (const agent of removed) remove(trace, first_test, agent);
	IntLists.close(events);
}

function add_pair({ events }: t, fact: number, value: number): void {
	IntLists.push(events, fact);
	IntLists.push(events, value);
}

/** Whether one of the facts from there on is about the agent. */
function is_about(
	{ events, owners }: t,
	first_test: number,
	agent: number,
): boolean {
	for (let at = first_test; at < events.end; at += 2)
		if (owners[events.items[at] >> 1] === agent) return true;
	return false;
}

const link_of = (reader: reader, { agent, site }: site): number =>
	reader.trace.first_facts[agent_of(reader, agent)] + 1 + 2 * site;

function add_test(reader: reader, test: test): void {
	const { trace } = reader;
	switch (test.kind) {
		case "AgentPresent":
			return;
		case "HasState":
			add_pair(trace, link_of(reader, test.site) + 1, test.state + 1);
			return;
		case "SiteFree":
			add_pair(trace, link_of(reader, test.site), free);
			return;
		case "SiteBound":
			add_pair(trace, link_of(reader, test.site), bound);
			return;
		case "BoundToType":
			add_pair(trace, link_of(reader, test.site), kind(trace, test.partner));
			return;
		case "BoundToSite": {
			const site = link_of(reader, test.site);
			const partner = link_of(reader, test.partner);
			add_pair(trace, site, partner);
			add_pair(trace, partner, site);
		}
	}
}

function add_action(reader: reader, first_test: number, action: action): void {
	const { trace, agents, substitution } = reader;
	switch (action.kind) {
		case "CreateAgent": {
			const { id, type } = action.agent;
			const agent = add_agent(trace, type);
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
			change_link(trace, first_test, link_of(reader, action.site), free);
			return;
		case "LinkSites":
		case "LinkWithFresh": {
			const site = link_of(reader, action.site);
			const partner = link_of(reader, action.partner);
			change_link(trace, first_test, site, partner);
			change_link(trace, first_test, partner, site);
			return;
		}
		case "RemoveAgent":
	}
}

function change_link(
	trace: t,
	first_test: number,
	link: number,
	value: number,
): void {
	break_bond(trace, first_test, link);
	add_pair(trace, link, value);
}

/** The site at the other end becomes free, if the event doesn't see to it anyway. */
function break_bond(trace: t, first_test: number, link: number): void {
	const { events, owners } = trace;
	const birth = -1 - owners[link >> 1];
	for (let at = events.end - 2; at >= first_test; at -= 2) {
		const fact = events.items[at];
		if (fact === birth) return;
		if (fact !== link) continue;
		const value = events.items[at + 1];
		if (value > free) add_pair(trace, value, free);
		if (value >= free) return;
		break;
	}
	add_pair(trace, link, cut_off);
}

function remove(trace: t, first_test: number, agent: number): void {
	const { first_facts } = trace;
	const end = first_facts[agent + 1] - 1;
	for (let link = first_facts[agent] + 1; link < end; link += 2)
		break_bond(trace, first_test, link);
	add_pair(trace, -1 - agent, absent);
}

/** What one event makes true in several equal ways is observed once. */
function observe(
	reader: reader,
	{ name, tests, info }: Extract<Trace.step, { kind: "Observation" }>,
): void {
	const { trace, observed, observations } = reader;
	const { events } = trace;
	const event = events.size;
	const label = label_place(reader, "Observation", name);
	add_event(reader, label, tests, [], info);
	const facts: string[] = [];
	for (let at = events.begins[event] + header; at < events.end; at += 2)
		facts.push(`${events.items[at]} ${events.items[at + 1]}`);
	const key = [label, ...facts.sort()].join();
	if (observed.has(key)) IntLists.drop(events);
	else observations.push({ event, info });
	observed.add(key);
}

// Parts of a trace

/** Most events have up to so many numbers. */
const usual_length = 16;

/**
 * The trace of some of the events. For each agent there may be a stand-in, of the same
 * type, which does all that the agent did.
 */
export function select(
	trace: t,
	chosen: ArrayLike<number>,
	stand_ins?: Int32Array,
): t {
	const { events, first_facts, owners, types } = trace;
	const { items } = events;
	const part = create(
		trace.signatures,
		trace.labels,
		IntLists.create(chosen.length, chosen.length * usual_length),
	);
	/** By agent: its number in the part, plus 1. */
	const numbers = new Int32Array(trace.agents);
	const agent_of = (old: number): number => {
		const agent = stand_ins === undefined ? old : stand_ins[old];
		if (numbers[agent] === 0)
			numbers[agent] = add_agent(part, types[agent]) + 1;
		return numbers[agent] - 1;
	};
	const fact_of = (old: number): number => {
		const owner = owners[old >> 1];
		const agent = agent_of(owner);
		return part.first_facts[agent] + old - first_facts[owner];
	};
	for (let i = 0; i < chosen.length; i++) {
		const event = chosen[i];
		const first_test = tests(trace, event);
		for (let at = events.begins[event]; at < first_test; at++)
			IntLists.push(part.events, items[at]);
		for (let at = first_test; at < end(trace, event); at += 2) {
			const fact = items[at];
			const value = items[at + 1];
			if (fact < 0) add_pair(part, -1 - agent_of(-1 - fact), value);
			else
				add_pair(
					part,
					fact_of(fact),
					is_link(fact) && value > free ? fact_of(value) : value,
				);
		}
		IntLists.close(part.events);
	}
	return part;
}

// Back to steps

/** The agents have the numbers that they have in this part of the run. */
export function step(
	{ times, event_numbers }: run,
	part: t,
	event: number,
): Trace.step {
	const { kind, text, rule } = label(part, event);
	const actions = actions_of_event(part, event);
	if (kind === "Init") return { kind: "InitialState", actions };
	const tests = [tests_of_event(part, event)];
	const info = {
		story_id: 0,
		story_time: times[origin(part, event)],
		story_event: event_numbers[origin(part, event)],
		profiling_info: undefined,
	};
	if (kind === "Observation")
		return { kind: "Observation", name: text, tests, info };
	const what_happens = {
		tests,
		actions,
		side_effects_src: [],
		side_effects_dst: [],
		connectivity_tests: [],
	};
	return rule === undefined
		? { kind: "InterventionEvent", name: text, event: what_happens, info }
		: { kind: "RuleEvent", rule, event: what_happens, info };
}

/** The pairs of numbers up to the end. */
function* pairs({ events }: t, begin: number, end: number) {
	for (let at = begin; at < end; at += 2)
		yield [events.items[at], events.items[at + 1]] as const;
}

function agent(trace: t, id: number): Agent.t {
	return { id, type: trace.types[id] };
}

function site_of(trace: t, fact: number): site {
	const id = trace.owners[fact >> 1];
	const site = (fact - trace.first_facts[id] - 1) >> 1;
	return { agent: agent(trace, id), site };
}

const tests_of_event = (trace: t, event: number): readonly test[] =>
	[...pairs(trace, tests(trace, event), changes(trace, event))].flatMap(
		([fact, asked]): readonly test[] => {
			const site = site_of(trace, fact);
			if (!is_link(fact))
				return fact === trace.first_facts[site.agent.id]
					? [{ kind: "AgentPresent", agent: site.agent }]
					: [{ kind: "HasState", site, state: asked - 1 }];
			if (asked === free) return [{ kind: "SiteFree", site }];
			if (asked === bound) return [{ kind: "SiteBound", site }];
			if (asked < bound) {
				const number = bound - 1 - asked;
				const types = Signature.size(trace.signatures);
				const partner = {
					type: number % types,
					site: Math.floor(number / types),
				};
				return [{ kind: "BoundToType", site, partner }];
			}
			// The other end says the same.
			return fact < asked
				? [{ kind: "BoundToSite", site, partner: site_of(trace, asked) }]
				: [];
		},
	);

function actions_of_event(trace: t, event: number): readonly action[] {
	const created = new Set<number>();
	const changed = pairs(trace, changes(trace, event), end(trace, event));
	return [...changed].flatMap(([fact, value]): readonly action[] => {
		if (fact < 0) {
			const one = agent(trace, -1 - fact);
			if (value === absent) return [{ kind: "RemoveAgent", agent: one }];
			created.add(one.id);
			return [{ kind: "CreateAgent", agent: one, sites: [] }];
		}
		const site = site_of(trace, fact);
		if (!is_link(fact)) return [{ kind: "SetState", site, state: value - 1 }];
		if (value === free) return [{ kind: "FreeSite", site }];
		if (value === cut_off || fact > value) return [];
		const partner = site_of(trace, value);
		const is_fresh =
			created.has(site.agent.id) || created.has(partner.agent.id);
		return [{ kind: is_fresh ? "LinkWithFresh" : "LinkSites", site, partner }];
	});
}
