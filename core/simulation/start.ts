/** How a run comes to its first instant. */
import type * as Random_state from "../dataStructures/random_state.ts";
import type * as Model from "../terms/model.ts";
import type * as Counter from "./counter.ts";
import type * as Data from "./data.ts";
import * as Graph_state from "./graph_state.ts";
import * as State_interpreter from "./state_interpreter.ts";

export type t = {
	readonly graph: Graph_state.t;
	readonly state: State_interpreter.t;
	/** Whether an intervention has ended the run before it began. */
	readonly is_stopped: boolean;
};

/** `pause` lets other work go first. */
export async function build_initial_state(
	pause: () => Promise<void>,
	outputs: Data.outputs,
	model: Model.t,
	initial_state: Model.initial_state,
	counter: Counter.t,
	random_state: Random_state.t,
	{ with_trace = false, with_delta_activities = false } = {},
): Promise<t> {
	const graph = Graph_state.empty(with_trace, random_state, model, counter);
	const state = State_interpreter.empty(with_delta_activities, counter, model);
	try {
		const is_stopped = await State_interpreter.initialize(
			pause,
			outputs,
			graph,
			state,
			initial_state,
		);
		return { graph, state, is_stopped };
	} catch (error) {
		// Nobody else could give out what has been recorded.
		State_interpreter.end_of_simulation(outputs, graph, state);
		throw error;
	}
}
