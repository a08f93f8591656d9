/** What it means for the needs of a story that an event is kept, or left out. */
import type * as IntLists from "../dataStructures/intLists.ts";
import * as Blackboard from "./blackboard.ts";
import * as Blackboard_generation from "./blackboard_generation.ts";
import * as Story_trace from "./story_trace.ts";

const { free, cut_off } = Story_trace;
const { nothing } = Blackboard;

/** Facts whose needs can't be met together. */
export type fault = readonly number[];

/**
 * Whether the predicate holds for the fact of a need that the event writes, or may write
 * by cutting a link off.
 */
export function writes_need(
	board: Blackboard.t,
	event: number,
	predicate: (fact: number) => boolean,
): boolean {
	const { needs, table } = board;
	const { events, first_facts } = table.trace;
	const { items } = events;
	const changes = Story_trace.changes(table.trace, event);
	let at = Story_trace.end(table.trace, event) - 2;
	for (; at >= changes; at -= 2) {
		const fact = items[at];
		if (fact < 0) {
			for (let one = first_facts[-1 - fact]; one < first_facts[-fact]; one++)
				if (needs[one] !== nothing && predicate(one)) return true;
		} else if (items[at + 1] === cut_off) {
			if (board.concerned[fact] === 0) continue;
			const may_free = (partner: number): boolean =>
				needs[partner] !== nothing &&
				Blackboard.satisfies(board, free, needs[partner]) &&
				predicate(partner);
			if (Blackboard_generation.some_partner(table, fact, event, may_free))
				return true;
		} else if (needs[fact] !== nothing && predicate(fact)) return true;
	}
	return false;
}

/** No event between that one and this one writes anything that is needed. */
export function latest_writer(board: Blackboard.t, event: number): number {
	const { needs, table, trail } = board;
	const { trace, writers, cuts, creators, partners } = table;
	let latest = -1;
	const look = (lists: IntLists.t, list: number): void => {
		const at = place_of(lists, list, event) - 1;
		if (at >= lists.begins[list]) latest = Math.max(latest, lists.items[at]);
	};
	// Every need has once been put there.
	for (let i = 0; i < trail.length; i += 3) {
		const fact = trail[i];
		if (needs[fact] === nothing) continue;
		look(writers, fact);
		const creator = creators[trace.owners[fact >> 1]];
		if (creator < event) latest = Math.max(latest, creator);
		const end = partners.begins[fact + 1];
		for (let at = partners.begins[fact]; at < end; at += 2)
			look(cuts, partners.items[at]);
	}
	return latest;
}

/** Answers a need that nobody can meet without the event. */
export function leave_out(
	board: Blackboard.t,
	event: number,
): fault | undefined {
	let fault: fault | undefined;
	writes_need(board, event, (fact) => {
		if (board.helpers[fact] < event) return false;
		const helper = find_helper(board, fact, board.needs[fact], event);
		if (helper < 0) fault = [fact];
		else board.helpers[fact] = helper;
		return helper < 0;
	});
	return fault;
}

/** The latest event before this one after which the fact may be as it is needed. */
function find_helper(
	board: Blackboard.t,
	fact: number,
	need: number,
	event: number,
): number {
	const { table, may_be_kept } = board;
	const { trace, writers, cuts, creators } = table;
	const may_be_freed = Blackboard.satisfies(board, free, need);
	const first = writers.begins[fact];
	for (let at = place_of(writers, fact, event) - 1; at >= first; at--) {
		const writer = writers.items[at];
		if (may_be_kept[writer] === 0) continue;
		const value = Blackboard_generation.value_after(trace, writer, fact);
		if (Blackboard.satisfies(board, value, need)) return writer;
		if (!may_be_freed || value <= free) continue;
		let cut = place_of(cuts, value, writer + 1);
		for (; cut < cuts.begins[value + 1] && cuts.items[cut] < event; cut++)
			if (may_be_kept[cuts.items[cut]] === 1) return cuts.items[cut];
	}
	const creator = creators[trace.owners[fact >> 1]];
	const value = Blackboard_generation.value_after(trace, creator, fact);
	return creator < event &&
		may_be_kept[creator] === 1 &&
		Blackboard.satisfies(board, value, need)
		? creator
		: -1;
}

/** Where the events from this one on begin in the list. */
function place_of(
	{ begins, items }: IntLists.t,
	list: number,
	event: number,
): number {
	let low = begins[list];
	let high = begins[list + 1];
	while (low < high) {
		const middle = (low + high) >> 1;
		if (items[middle] < event) low = middle + 1;
		else high = middle;
	}
	return low;
}

/**
 * The needs that the event meets are struck off, and what it tests is needed from now on.
 * Answers the needs after it that don't allow this; none, if nothing can make the event
 * itself possible.
 */
export function keep(
	board: Blackboard.t,
	event: number,
	is_at_fault: (fact: number) => boolean = () => false,
): fault | undefined {
	const { needs, table } = board;
	const { trace } = table;
	const { items } = trace.events;
	const changes = Story_trace.changes(trace, event);
	let fault: fault | undefined;
	const meet = (fact: number): boolean => {
		const value = Blackboard_generation.value_after(trace, event, fact);
		if (value < 0) return false;
		if (Blackboard.satisfies(board, value, needs[fact]))
			Blackboard.overwrite(board, fact, nothing, -1);
		else if (fault === undefined || is_at_fault(fact)) fault = [fact];
		return false;
	};
	writes_need(board, event, meet);
	if (fault !== undefined) return fault;
	/** Asks for more, or for something else, before the event. */
	const ask = (fact: number, need: number): boolean => {
		const helper =
			need === nothing ? -1 : find_helper(board, fact, need, event);
		if (helper < 0) fault = needs[fact] === nothing ? [] : [fact];
		else Blackboard.overwrite(board, fact, need, helper);
		return helper < 0;
	};
	for (let at = changes; at < Story_trace.end(trace, event); at += 2) {
		const link = items[at];
		const cut = (partner: number): boolean =>
			needs[partner] !== nothing &&
			ask(partner, Blackboard.before_cut(board, needs[partner], link));
		if (
			items[at + 1] === cut_off &&
			Blackboard_generation.some_partner(table, link, event, cut)
		)
			return fault;
	}
	for (let at = Story_trace.tests(trace, event); at < changes; at += 2)
		if (ask(items[at], Blackboard.conj(board, needs[items[at]], items[at + 1])))
			return fault;
	return undefined;
}
