/**
 * What a story that is sought backwards still needs: facts that its events read, until
 * earlier ones are found that write them.
 */
import type * as Blackboard_generation from "./blackboard_generation.ts";
import * as Story_trace from "./story_trace.ts";

const { free, bound } = Story_trace;

export type t = {
	readonly table: Blackboard_generation.t;
	/** By event: 1 if the story that is sought may have it. */
	readonly may_be_kept: Uint8Array;
	/** By fact: what is asked of it, or `nothing`. */
	readonly needs: Int32Array;
	/** By fact: the latest event found that would do, if it came just before those kept. */
	readonly helpers: Int32Array;
	/** The number of needs. */
	count: number;
	/** By link that is cut off at some time: how many needs that may concern. */
	readonly concerned: Int32Array;
	/** Each change of a need: the fact, what was asked before, and who would have done. */
	readonly trail: number[];
	/** How long the trail was at each open decision. */
	readonly branches: number[];
	/** What is asked in several steps. */
	readonly chains: chain[];
	/** By what comes behind the first step, then by that step: the place of the chain. */
	readonly places: Map<number, Map<number, number>>;
};

export const nothing = 0;

/**
 * A link of which more is asked than one number can say: first `step`, then the rest. A
 * step below 0 asks something of the link as it is; one above 0 is a link that is cut off
 * then, which frees this one if they are bound to each other.
 */
type chain = { readonly step: number; readonly then: number };

/** Such a need is this number less the place of its chain. */
const first_chain = -(2 ** 30);

export const create = (table: Blackboard_generation.t): t => {
	const { first_facts, agents, events } = table.trace;
	return {
		table,
		may_be_kept: new Uint8Array(events.size),
		needs: new Int32Array(first_facts[agents]),
		helpers: new Int32Array(first_facts[agents]),
		count: 0,
		concerned: new Int32Array(first_facts[agents]),
		trail: [],
		branches: [],
		chains: [],
		places: new Map(),
	};
};

// Needs

/** Whether a fact with this value will do. */
export function satisfies(
	{ chains, table }: t,
	value: number,
	need: number,
): boolean {
	let now = value;
	let asked = need;
	while (asked <= first_chain) {
		const { step, then } = chains[first_chain - asked];
		if (step > 0) {
			if (now === step) now = free;
		} else if (!Story_trace.holds(table.trace, now, step)) return false;
		asked = then;
	}
	return Story_trace.holds(table.trace, now, asked);
}

/** What has to hold so that both do, or nothing if they can't. */
export function conj(board: t, need: number, asked: number): number {
	if (need === nothing || need === asked) return asked;
	if (asked > 0) return satisfies(board, asked, need) ? asked : nothing;
	if (need > 0) return satisfies(board, need, asked) ? need : nothing;
	if (need <= first_chain) return chained(board, asked, need);
	if (asked === bound) return need;
	return need === bound ? asked : nothing;
}

/** What has to hold before a link is cut off, so that the need holds after it. */
export function before_cut(board: t, need: number, link: number): number {
	if (need > free) return need === link ? nothing : need;
	// Links that are cut off one after the other stand in their order, each of them once.
	const greater: number[] = [];
	let then = need;
	while (then <= first_chain) {
		const chain = board.chains[first_chain - then];
		if (chain.step === link) return need;
		if (chain.step < link) break;
		greater.push(chain.step);
		then = chain.then;
	}
	then = chained(board, link, then);
	while (greater.length > 0) then = chained(board, greater.pop() ?? 0, then);
	return then;
}

/** Equal chains have the same number, so that equal needs can be recognised. */
function chained({ chains, places }: t, step: number, then: number): number {
	const by_step = places.get(then) ?? new Map<number, number>();
	const place = by_step.get(step) ?? chains.length;
	if (place === chains.length) {
		chains.push({ step, then });
		by_step.set(step, place);
		places.set(then, by_step);
	}
	return first_chain - place;
}

// Changes that can be taken back

export function overwrite(
	board: t,
	fact: number,
	need: number,
	helper: number,
): void {
	const { needs, helpers, trail } = board;
	trail.push(fact, needs[fact], helpers[fact]);
	put(board, fact, need, helper);
}

function put(board: t, fact: number, need: number, helper: number): void {
	const { needs, helpers, concerned, table } = board;
	const more = Number(need !== nothing) - Number(needs[fact] !== nothing);
	needs[fact] = need;
	helpers[fact] = helper;
	if (more === 0) return;
	board.count += more;
	const { begins, items } = table.partners;
	for (let at = begins[fact]; at < begins[fact + 1]; at += 2)
		concerned[items[at]] += more;
}

export const branch = ({ branches, trail }: t): void => {
	branches.push(trail.length);
};

/** Takes back what has changed since the last branch. */
export function reset_last_branching(board: t): void {
	const { branches, trail } = board;
	const length = branches.pop() ?? 0;
	while (trail.length > length) {
		const [fact, need, helper] = trail.splice(-3);
		put(board, fact, need, helper);
	}
}

/** Takes back everything, so that another search can begin. */
export function reset_init(board: t): void {
	while (board.branches.length > 0) reset_last_branching(board);
	board.chains.length = 0;
	board.places.clear();
}
