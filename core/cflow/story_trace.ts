/**
 * The form in which traces and stories are searched: all that events test and change are
 * facts with small integers. A story is a trace, too, with some of the events.
 *
 * An agent has a block of facts: that it is there, and for each of its sites the link, an
 * odd number, and the state. The value of a fact is an integer:
 * - `absent`, as long as the agent is not there;
 * - `present` for the agent itself;
 * - `free` for the link of a free site, otherwise the link at the other end of the bond;
 * - for a state, its number in the signature plus 1.
 */
import * as IntLists from "../dataStructures/intLists.ts";
import * as List_util from "../dataStructures/list_util.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import * as Signature from "../site_graphs/signature.ts";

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

export const create = (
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

export function add_agent(trace: t, type: number): number {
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

export const kind = (
	{ signatures }: t,
	{ type, site }: Instantiation.binding_type,
): number => bound - 1 - (site * Signature.size(signatures) + type);

// Making traces

/** A test or a change of the event that is written at the moment. */
export function add_pair({ events }: t, fact: number, value: number): void {
	IntLists.push(events, fact);
	IntLists.push(events, value);
}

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
