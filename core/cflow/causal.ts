/** Which events made others possible, and which only had to come before them. */
import * as Failure from "../dataStructures/failure.ts";
import * as IntLists from "../dataStructures/intLists.ts";
import type * as Graph_closure from "./graph_closure.ts";
import * as Story_trace from "./story_trace.ts";

const { absent, present, free, cut_off, is_link } = Story_trace;

export type t = {
	/** By event: for each fact that it reads, the last event that wrote it before. */
	readonly causes: Graph_closure.relation;
	/**
	 * By event: others that read or wrote what it changes, and are no causes. Those that
	 * come before one of them anyway may be missing.
	 */
	readonly conflicts: Graph_closure.relation;
};

/**
 * Plays the events one after the other. Whole traces are too large for the conflicts, and
 * nobody asks for them there.
 */
export function relate(trace: Story_trace.t, with_conflicts = true): t {
	const { events, first_facts, agents } = trace;
	const { items } = events;
	const facts = first_facts[agents];
	const values = new Int32Array(facts);
	/** By fact: the last event that wrote it, plus 1. */
	const writers = new Int32Array(facts);
	/** By fact: where those who have read it since then begin in `reads`. */
	const last_reads = new Int32Array(with_conflicts ? facts : 0);
	/** Each one is an event, with the place of the next one. */
	const reads = [0, 0];
	/** By event: the latest one, plus 1, that has it as a cause. */
	const effects = new Int32Array(events.size);
	const causes = IntLists.create();
	const conflicts = IntLists.create();
	const before = new Set<number>();
	let event = 0;

	const read = (fact: number): void => {
		const cause = writers[fact] - 1;
		if (cause >= 0 && cause !== event && effects[cause] !== event + 1) {
			effects[cause] = event + 1;
			IntLists.push(causes, cause);
		}
		if (!with_conflicts) return;
		reads.push(event, last_reads[fact]);
		last_reads[fact] = reads.length - 2;
	};
	const write = (fact: number, value: number): void => {
		if (with_conflicts) {
			if (writers[fact] > 0) before.add(writers[fact] - 1);
			for (let at = last_reads[fact]; at > 0; at = reads[at + 1])
				before.add(reads[at]);
			last_reads[fact] = 0;
		}
		writers[fact] = event + 1;
		values[fact] = value;
	};
	const cut = (link: number): void => {
		const partner = values[link];
		if (partner <= free) return;
		read(link);
		read(partner);
		write(partner, free);
		write(link, free);
	};
	const create = (agent: number): void => {
		const first = first_facts[agent];
		write(first, present);
		for (let fact = first + 1; fact < first_facts[agent + 1]; fact++)
			write(fact, is_link(fact) ? free : absent);
	};
	const remove = (agent: number): void => {
		for (let fact = first_facts[agent]; fact < first_facts[agent + 1]; fact++)
			write(fact, absent);
	};

	for (; event < events.size; event++) {
		let at = Story_trace.tests(trace, event);
		const changes = Story_trace.changes(trace, event);
		const end = Story_trace.end(trace, event);
		for (; at < changes; at += 2) {
			if (!Story_trace.holds(trace, values[items[at]], items[at + 1]))
				throw new Failure.Failure(
					`The trace is damaged: nothing has made this possible: ${Story_trace.label(trace, event).text}`,
				);
			read(items[at]);
		}
		for (; at < end; at += 2) {
			const fact = items[at];
			const value = items[at + 1];
			if (fact < 0) (value === present ? create : remove)(-1 - fact);
			else if (value === cut_off) cut(fact);
			else write(fact, value);
		}
		for (const earlier of before)
			if (earlier !== event && effects[earlier] !== event + 1)
				IntLists.push(conflicts, earlier);
		if (before.size > 0) before.clear();
		IntLists.close(causes);
		IntLists.close(conflicts);
	}
	return { causes, conflicts };
}
