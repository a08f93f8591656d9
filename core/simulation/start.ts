/** How a run comes to its first instant. */
import type * as Random_state from "../dataStructures/random_state.ts";
import type * as Model from "../terms/model.ts";
import type * as Counter from "./counter.ts";
import * as Graph_state from "./graph_state.ts";
import * as State_interpreter from "./state_interpreter.ts";

export type conditions = State_interpreter.settings &
	Graph_state.observer & {
		readonly counter: Counter.t;
		readonly random_state: Random_state.t;
	};

/** An intervention may have ended the run already. `pause` lets other work go first. */
export async function build_initial_state(
	model: Model.t,
	initial_state: Model.initial_state,
	conditions: conditions,
	pause: () => Promise<void>,
): Promise<State_interpreter.t> {
	const { counter, random_state } = conditions;
	const graph = Graph_state.empty(model, counter, random_state, conditions);
	const run = State_interpreter.empty(graph, conditions);
	try {
		await State_interpreter.initialize(run, initial_state, pause);
		return run;
	} catch (error) {
		// Nobody else could give out what has been recorded.
		State_interpreter.end_of_simulation(run);
		throw error;
	}
}
