/**
 * The search for the shortest story. It walks back from the observation and leaves an
 * event out if it can do without. Where that fails, it returns to the latest event that
 * could have helped, and keeps it.
 */
import * as List_util from "../dataStructures/list_util.ts";
import * as Blackboard from "./blackboard.ts";
import * as Blackboard_generation from "./blackboard_generation.ts";
import * as Propagation_heuristics from "./propagation_heuristics.ts";

/** What was decided about an event that writes something needed. */
type decision = {
	readonly event: number;
	/** Where it stands among the events that the story may have. */
	readonly place: number;
	/** For an event that is kept: the needs that can't be met without it. */
	reason: fault | undefined;
};

/** Facts whose needs can't be met together. */
type fault = ReadonlySet<number>;

/**
 * By event: needs that neither it nor those before it meet, whatever is kept later. They
 * are facts, each followed by what is asked of it.
 */
type known_faults = Map<number, Int32Array[]>;

/** How many events may still be looked at. */
export type budget = { left: number };

export type outcome =
	| { readonly kind: "Found"; readonly events: readonly number[] }
	| { readonly kind: "Impossible" }
	| { readonly kind: "Given_up" };

/** Most events write nothing that is needed. To see that takes little time. */
const cost_of_passing = 1 / 64;

/**
 * Finds a story among these events, which ends with the last of them. There are many such
 * stories; of two of them it prefers the one that lacks the latest event in which they differ.
 */
export function compress(
	board: Blackboard.t,
	events: Int32Array,
	budget: budget,
): outcome {
	const { may_be_kept } = board;
	for (const event of events) may_be_kept[event] = 1;
	const last = events[events.length - 1];
	const decisions: decision[] = [];
	const known_faults: known_faults = new Map();
	let { left } = budget;
	Blackboard.branch(board);
	let place: number | undefined = events.length - 1;
	/** How many events in a row have written nothing that is needed. */
	let passed = 0;
	if (Propagation_heuristics.keep(board, last) !== undefined) place = undefined;
	while (place !== undefined && board.count > 0 && left > 0) {
		place--;
		const event = events[place];
		left -= cost_of_passing;
		if (!Propagation_heuristics.writes_need(board, event, () => true)) {
			// To find the next one that does takes longer than to pass a few.
			if (++passed <= board.trail.length) continue;
			const next = Propagation_heuristics.latest_writer(board, event);
			while (events[place - 1] > next) place--;
			passed = 0;
			continue;
		}
		passed = 0;
		left--;
		let fault = known_fault(board, known_faults.get(event));
		if (fault === undefined) {
			decisions.push({ event, place, reason: undefined });
			fault = Propagation_heuristics.leave_out(board, event);
		}
		if (fault !== undefined)
			place = backtrack(board, decisions, known_faults, new Set(fault));
	}
	budget.left = left;
	const is_complete = board.count === 0;
	Blackboard.reset_init(board);
	for (const event of events) may_be_kept[event] = 0;
	if (place === undefined) return { kind: "Impossible" };
	if (!is_complete) return { kind: "Given_up" };
	const kept = decisions.filter(({ reason }) => reason !== undefined);
	return {
		kind: "Found",
		events: [...kept.map(({ event }) => event).reverse(), last],
	};
}

/**
 * Returns to the latest event that was left out and writes one of the needs at fault, and
 * keeps it. If that is of no help either, both lots of needs are at fault together.
 * Answers the place of the event that is kept now; nothing if there is none left to try.
 */
function backtrack(
	board: Blackboard.t,
	decisions: decision[],
	known_faults: known_faults,
	first_fault: fault,
): number | undefined {
	let fault = first_fault;
	for (;;) {
		const decision = decisions.at(-1);
		if (decision === undefined) return undefined;
		const { event, place, reason } = decision;
		if (reason !== undefined) {
			const earlier_needs = [...fault].map((fact) => board.needs[fact]);
			Blackboard.reset_last_branching(board);
			const is_concerned = [...fault].some(
				(fact, i) => board.needs[fact] !== earlier_needs[i],
			);
			if (is_concerned) {
				fault = new Set([...reason, ...without_tests(board, event, fault)]);
				remember(board, known_faults, event, fault);
			}
		} else {
			const is_at_fault = (fact: number): boolean => fault.has(fact);
			if (Propagation_heuristics.writes_need(board, event, is_at_fault)) {
				decision.reason = fault;
				Blackboard.branch(board);
				const failure = Propagation_heuristics.keep(board, event, is_at_fault);
				if (failure === undefined) return place;
				Blackboard.reset_last_branching(board);
				fault = new Set([...fault, ...failure]);
				remember(board, known_faults, event, fault);
			}
		}
		decisions.pop();
	}
}

/** The needs that were there before the event was kept: it meets what it writes. */
const without_tests = (
	{ needs, table }: Blackboard.t,
	event: number,
	fault: fault,
): readonly number[] =>
	[...fault].filter(
		(fact) =>
			needs[fact] !== Blackboard.nothing &&
			Blackboard_generation.value_after(table.trace, event, fact) < 0,
	);

function remember(
	{ needs }: Blackboard.t,
	known_faults: known_faults,
	event: number,
	fault: fault,
): void {
	const pairs = [...fault].flatMap((fact) => [fact, needs[fact]]);
	List_util.add_to_group(known_faults, event, Int32Array.from(pairs));
}

function known_fault(
	{ needs }: Blackboard.t,
	faults: readonly Int32Array[] | undefined,
): readonly number[] | undefined {
	const pairs = faults?.find((pairs) => {
		for (let i = 0; i < pairs.length; i += 2)
			if (needs[pairs[i]] !== pairs[i + 1]) return false;
		return true;
	});
	return pairs && [...pairs].filter((_, i) => i % 2 === 0);
}
