/** The three kinds of stories, from the trace of a run. */
import * as Exception from "../error_handlers/exception.ts";
import * as Blackboard from "./blackboard.ts";
import * as Blackboard_generation from "./blackboard_generation.ts";
import * as Causal from "./causal.ts";
import type * as Cflow_handler from "./cflow_handler.ts";
import type * as Duvov_instantiation from "./duvov_instantiation.ts";
import * as Generic_branch_and_cut_solver from "./generic_branch_and_cut_solver.ts";
import * as Giving_way from "./giving_way.ts";
import type * as Graph_closure from "./graph_closure.ts";
import * as Story_trace from "./story_trace.ts";

/** The trace of a run with what all its stories share. */
export type t = {
	readonly run: Duvov_instantiation.run;
	readonly causes: Graph_closure.relation;
	/** For the next search; absent before the first one, and after one that has failed. */
	blackboard: Blackboard.t | undefined;
};

export function of_run(run: Duvov_instantiation.run): t {
	const { causes } = Causal.relate(run.trace, false);
	return { run, causes, blackboard: undefined };
}

/** Compared with the length of the past, so many more events may be looked at. */
const patience = 1_000_000;

/** What of the past was needed for the last event; nothing if that is too hard to tell. */
export function weakly_compress(
	context: Cflow_handler.context,
	whole: t,
	past: Int32Array,
): Story_trace.t | undefined {
	const { trace } = whole.run;
	const blackboard =
		whole.blackboard ?? Blackboard.create(Blackboard_generation.init(trace));
	whole.blackboard = undefined;
	const outcome = Generic_branch_and_cut_solver.compress(blackboard, past, {
		left: past.length + patience,
	});
	whole.blackboard = blackboard;
	if (outcome.kind === "Found")
		return Story_trace.select(trace, outcome.events);
	Exception.warn(
		context,
		"It takes too long to find out what was needed. The causal story stands in",
	);
	return undefined;
}

/** So many events may be looked at until the story reached by then has to do. */
const patience_with_stand_ins = 2_000_000;

/** What of a story is needed if agents of one type may stand in for each other. */
export function strongly_compress(weak_story: Story_trace.t): Story_trace.t {
	const budget = { left: patience_with_stand_ins };
	for (let story = weak_story; ; ) {
		const shorter = Giving_way.shorten(story, budget);
		if (shorter === undefined) return story;
		story = shorter;
	}
}
