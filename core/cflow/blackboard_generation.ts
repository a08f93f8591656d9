/** Who can give a fact the value that somebody needs. */
import * as IntLists from "../dataStructures/intLists.ts";
import * as Story_trace from "./story_trace.ts";

const { absent, present, free, cut_off, is_link } = Story_trace;

export type t = {
	readonly trace: Story_trace.t;
	/** By agent: the event that creates it. */
	readonly creators: Int32Array;
	/** By fact: the other events that write it, in their order. */
	readonly writers: IntLists.t;
	/** By link: the events that cut it off, in their order. */
	readonly cuts: IntLists.t;
	/**
	 * By link: each other one that it may be bound to, with the first event that binds them,
	 * if one of the two is cut off at some time.
	 */
	readonly partners: IntLists.t;
};

export function init(trace: Story_trace.t): t {
	const { events, agents, first_facts } = trace;
	const { items } = events;
	const facts = first_facts[agents];
	const creators = new Int32Array(agents);
	let has_cuts = false;
	const lists = (of_cuts: boolean): IntLists.t =>
		IntLists.by_key(facts, (add) => {
			for (let event = 0; event < events.size; event++) {
				const end = Story_trace.end(trace, event);
				let at = Story_trace.changes(trace, event);
				for (; at < end; at += 2) {
					const fact = items[at];
					const value = items[at + 1];
					if (fact < 0) {
						if (value === present) creators[-1 - fact] = event;
						continue;
					}
					const is_cut = value === cut_off;
					if (is_cut) has_cuts = true;
					if (is_cut === of_cuts) add(fact, event);
				}
			}
		});
	const writers = lists(false);
	const none = IntLists.by_key(has_cuts ? 0 : facts, () => {});
	const cuts = has_cuts ? lists(true) : none;
	const partners = has_cuts ? partners_of_cut(trace, writers, cuts) : none;
	return { trace, creators, writers, cuts, partners };
}

function partners_of_cut(
	trace: Story_trace.t,
	writers: IntLists.t,
	{ begins, size }: IntLists.t,
): IntLists.t {
	const partners = IntLists.create(size);
	const seen = new Int32Array(size);
	const is_cut = (link: number): boolean => begins[link] < begins[link + 1];
	for (let link = 0; link < size; link++) {
		for (const event of is_link(link) ? IntLists.get(writers, link) : []) {
			const partner = value_after(trace, event, link);
			if (partner <= free || seen[partner] === link) continue;
			seen[partner] = link;
			if (!is_cut(link) && !is_cut(partner)) continue;
			IntLists.push(partners, partner);
			IntLists.push(partners, event);
		}
		IntLists.close(partners);
	}
	return partners;
}

/** What the event makes of the fact; less than 0 if it doesn't see to it. */
export function value_after(
	trace: Story_trace.t,
	event: number,
	fact: number,
): number {
	const { items } = trace.events;
	const agent = trace.owners[fact >> 1];
	const changes = Story_trace.changes(trace, event);
	let at = Story_trace.end(trace, event) - 2;
	for (; at >= changes; at -= 2) {
		const value = items[at + 1];
		if (items[at] === fact && value !== cut_off) return value;
		if (items[at] === -1 - agent)
			return value === absent ? absent : value_at_birth(trace, fact);
	}
	return -1;
}

/** What is not said about a new agent. */
export const value_at_birth = (
	{ first_facts, owners }: Story_trace.t,
	fact: number,
): number =>
	is_link(fact)
		? free
		: fact === first_facts[owners[fact >> 1]]
			? present
			: absent;

/** Whether the predicate holds for a link that this one may be bound to before the event. */
export function some_partner(
	{ partners }: t,
	link: number,
	event: number,
	predicate: (partner: number) => boolean,
): boolean {
	const { begins, items } = partners;
	const end = begins[link + 1];
	for (let at = begins[link]; at < end && items[at + 1] < event; at += 2)
		if (predicate(items[at])) return true;
	return false;
}
