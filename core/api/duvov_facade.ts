/**
 * A run behind the page. It goes on in short slices, and whoever asks for something is
 * served between two of them: then the run stands still.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as IntCollection from "../dataStructures/intCollection.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import * as Kparser4 from "../grammar/kparser4.ts";
import * as Activities from "../simulation/activities.ts";
import * as Counter from "../simulation/counter.ts";
import * as Evaluator from "../simulation/evaluator.ts";
import * as Fluxmap from "../simulation/fluxmap.ts";
import type * as Graph_state from "../simulation/graph_state.ts";
import * as Initial_inputs from "../simulation/initial_inputs.ts";
import * as Reports from "../simulation/reports.ts";
import * as Schedule from "../simulation/schedule.ts";
import * as Start from "../simulation/start.ts";
import * as State_interpreter from "../simulation/state_interpreter.ts";
import * as Edges from "../site_graphs/edges.ts";
import type * as Configuration from "../terms/configuration.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Trace_file from "../trace/trace_file.ts";
import type * as Api_types_j from "./api_types_j.ts";
import * as Pause_condition from "./pause_condition.ts";
import type * as Project_model from "./project_model.ts";
import * as Results from "./results.ts";

export type t = {
	readonly model: Project_model.t;
	/** With the seed that it has taken. */
	readonly parameter: Api_types_j.simulation_parameter & {
		readonly simulation_seed: number;
	};
	readonly state: State_interpreter.t;
	readonly results: Results.t;
	/** What the user has done to the run, as model text. */
	readonly modifications: string[];
	pause_condition: Pause_condition.t;
	/** What the limits of the clock don't say of the condition. */
	until: Primitives.bool_expr | undefined;
	/** Nothing while the run goes on. */
	rest: Api_types_j.simulation_rest | undefined;
	/** Whether the user has stopped it. */
	is_stopped: boolean;
	/** How often it has begun to go on: what an earlier time has left behind ends. */
	turn: number;
};

export type pause = () => Promise<void>;

/** So many milliseconds pass before others are served. */
const slice = 10;

/** Makes work in small steps pause no more often than a run does. */
export function at_times(pause: pause): pause {
	let latest = performance.now();
	return async () => {
		if (performance.now() < latest + slice) return;
		await pause();
		latest = performance.now();
	};
}

/** The run at its first instant. `pause` lets others go first while the mixture is filled. */
export async function start(
	model: Project_model.t,
	parameter: Api_types_j.simulation_parameter,
	pause: pause,
	room?: Results.room,
): Promise<t> {
	const { conf, sharing } = model;
	const condition = Pause_condition.read(parameter.simulation_pause_condition);
	const { max_time, max_event } = condition;
	const limit: Configuration.period | undefined =
		max_time !== undefined
			? { kind: "DT", time: max_time }
			: max_event !== undefined
				? { kind: "DE", events: max_event }
				: undefined;
	const counter = Schedule.counter(
		{ plot_period: parameter.simulation_plot_period },
		{ ...conf, limit },
		Schedule.start_time({}, conf),
		model.model.rules.length,
	);
	const seed =
		parameter.simulation_seed ?? conf.seed ?? Random_state.make_self_init();
	const results = Results.create(model.legend, room);
	const state = await Start.build_initial_state(
		model.model,
		model.initial_state,
		{
			counter,
			random_state: Random_state.make(seed),
			outputs: Results.sink(results),
			with_trace: parameter.simulation_store_trace,
			max_null_events: conf.max_null_events,
			report_when_stuck: conf.report_when_stuck,
			sharing,
		},
		pause,
	);
	const run: t = {
		model,
		parameter: { ...parameter, simulation_seed: seed },
		state,
		results,
		modifications: [],
		pause_condition: condition,
		until: undefined,
		rest: paused("The run is about to begin."),
		is_stopped: false,
		turn: 0,
	};
	pause_when(run, condition);
	if (state.end !== undefined) rest_at_end(run);
	return run;
}

function pause_when(run: t, condition: Pause_condition.t): void {
	const { state } = run;
	const { counter } = state.graph;
	const { max_time, max_event, rest } = condition;
	run.until = rest && Evaluator.get_pause_criteria(state, rest);
	run.pause_condition = condition;
	counter.max_time = max_time && Math.max(max_time, counter.time);
	counter.max_event = max_event;
}

// Going on and resting

const paused = (reason: string): Api_types_j.simulation_rest => ({
	kind: "Paused",
	reason,
});

const ended = (reason: string): Api_types_j.simulation_rest => ({
	kind: "Ended",
	reason,
});

const is_running = ({ rest }: t): boolean => rest === undefined;

/** Whether its place is free for another run. */
export const is_over = ({ rest }: t): boolean =>
	rest?.kind === "Ended" || rest?.kind === "Failed";

/** Goes on until something makes the run rest. The first slice is done at once. */
export async function go_on(run: t, pause: pause): Promise<void> {
	const turn = ++run.turn;
	run.rest = undefined;
	run.state.end = undefined;
	while (run.turn === turn && is_running(run)) {
		try {
			do_slice(run);
		} catch (error) {
			fail(run, error);
		}
		await pause();
	}
}

function do_slice(run: t): void {
	const { state, until, pause_condition } = run;
	const outcome = State_interpreter.run_slice(state, slice, until);
	if (outcome === "Reached")
		run.rest = paused(`The condition to pause holds: ${pause_condition.text}`);
	else if (outcome === "Over") rest_at_end(run);
	else {
		const reason = Results.full(run.results);
		if (reason !== undefined) run.rest = paused(reason);
	}
}

/** A limit is only a pause: the user may go on beyond it. */
function rest_at_end(run: t): void {
	const { state } = run;
	const { time, events } = state.graph.counter;
	const { end } = state;
	if (end === "Time_limit" || end === "Event_limit") state.end = undefined;
	switch (end) {
		case "Time_limit": {
			// The event that has been drawn comes later.
			state.is_waiting = true;
			const is_idle = Activities.activity(state.graph) === 0;
			run.rest = paused(
				`The run has reached time ${Nbr.short_text(time, 6)}.${is_idle ? ` ${why_idle(state.graph)}` : ""}`,
			);
			return;
		}
		case "Event_limit":
			run.rest = paused(`The run has reached ${events} events.`);
			return;
		case "Deadlock":
			close(run, ended(why_idle(state.graph)));
			return;
		default:
			close(run, ended("An intervention of the model has stopped the run."));
	}
}

/** Who has forgotten the agents would look for the fault in the rules. */
const why_idle = ({ counter, edges }: Graph_state.t): string =>
	counter.events === 0 &&
	IntCollection.is_empty(Edges.all_agents_where(edges, () => true))
		? "There are no agents: %init: adds them."
		: "No rule can be applied any more.";

/** What the run has recorded up to now is handed out. */
function close(run: t, rest: Api_types_j.simulation_rest): void {
	run.rest = rest;
	State_interpreter.end_of_simulation(run.state);
}

function fail(run: t, error: unknown): void {
	const [{ text, range }] = ExceptionDefn.all_of(error).map(
		Result_util.message_of_exception,
	);
	const rest = {
		kind: "Failed",
		reason: text,
		...(range && { range }),
	} as const;
	try {
		close(run, rest);
	} catch {
		// What was recorded last may be lost with the run.
	}
}

// What the user does to a run

export function rest(run: t): undefined {
	run.rest ??= paused("You have paused the run.");
}

/** Goes on until another condition holds. */
export function resume(
	run: t,
	pause_condition: string,
	pause: pause,
): undefined {
	if (is_running(run)) return;
	const { rest, results } = run;
	if (rest?.kind !== "Paused")
		throw new Failure.Failure(`The run can't go on. ${rest?.reason}`);
	const reason = Results.full(results);
	if (reason !== undefined) throw new Failure.Failure(reason);
	pause_when(run, Pause_condition.read(pause_condition));
	go_on(run, pause);
}

/** Ends the run. Its results stay. */
export function stop(run: t): undefined {
	if (is_over(run)) return;
	run.is_stopped = true;
	close(run, ended("You have stopped the run."));
}

/** Applies effects in model syntax at once. Answers what they have printed. */
export function intervene(run: t, text: string): string {
	const { state, results, modifications } = run;
	if (is_running(run))
		throw new Failure.Failure("Only a run that is paused can be changed");
	if (run.is_stopped || run.rest?.kind === "Failed")
		throw new Failure.Failure("The run is over and can't be changed");
	const effects = Kparser4.standalone_effect_list(text);
	const { graph } = state;
	const { counter } = graph;
	const { max_time } = counter;
	const is_stuck = state.end === "Deadlock";
	// What is done at a limit comes after it.
	if (Counter.time_percentage(counter) === 1) counter.max_time = undefined;
	try {
		const { printed, result } = Results.apart(results, () =>
			Evaluator.do_interactive_directives(state, effects),
		);
		const entry = Initial_inputs.print_modifications(graph, result.effects);
		modifications.push(entry);
		Results.log(results, entry.trimEnd());
		if (result.is_stopped) stop(run);
		else if (is_stuck && Activities.activity(graph) > 0)
			run.rest = paused("The intervention lets the run go on.");
		return printed;
	} catch (error) {
		counter.max_time = max_time;
		throw error;
	}
}

// What it has to tell

export function progress({ state, rest }: t): Api_types_j.simulation_progress {
	const { counter } = state.graph;
	const percentage = (done: number | undefined) =>
		done === undefined ? undefined : Math.trunc(100 * done);
	return {
		simulation_progress_time: Counter.current_time(counter),
		simulation_progress_time_percentage: percentage(
			Counter.time_percentage(counter),
		),
		simulation_progress_event: Counter.current_event(counter),
		simulation_progress_event_percentage: percentage(
			Counter.event_percentage(counter),
		),
		simulation_progress_tracked_events: Counter.tracked_events(counter),
		simulation_progress_is_running: rest === undefined,
	};
}

/**
 * By name, the newest first. Those that are still being recorded are made when they are
 * looked at, as they are then.
 */
export function flux_maps({
	state: { graph },
	results,
}: t): ReadonlyMap<string, () => Fluxmap.t> {
	const recorded = new Map<string, () => Fluxmap.t>();
	for (const { file, map } of graph.recordings.flux_maps.toReversed())
		recorded.set(
			Results.flux_map_name(results, file, new Set(recorded.keys())),
			() => Fluxmap.until_now(graph.model, graph.counter, map),
		);
	const finished = results.flux_maps.map(
		({ name, map }) => [name, () => map] as const,
	);
	return new Map([...finished, ...recorded].reverse());
}

/** The trace as a file holds it, in parts. */
export function raw_trace({ state, results }: t): readonly string[] {
	const parts: string[] = [];
	Reports.output_trace(state.graph);
	Trace_file.init_trace_file(state.graph.model, (text) => parts.push(text));
	results.trace.forEach((steps, i) => {
		if (i > 0) parts.push(",");
		parts.push(steps);
	});
	parts.push(Trace_file.end);
	return parts;
}

/** One model file that gives the same run again, up to where it is now. */
export function inputs({ model, state, parameter, modifications }: t): string {
	const { counter } = state.graph;
	const beginning = Initial_inputs.print_initial_inputs(
		model.model,
		model.initial_state,
		model.legend,
		{
			...model.conf,
			seed: parameter.simulation_seed,
			initial_time: counter.init_time,
			plot_period: counter.plot_period,
			limit: Counter.limit(counter),
			initial_event: counter.init_event || undefined,
		},
		undefined,
	);
	const ends_by_itself =
		state.end !== undefined || Counter.time_percentage(counter) === 1;
	const end = ends_by_itself
		? ""
		: Initial_inputs.note(
				counter,
				State_interpreter.next_moment(state),
				Marks.effect.stop + Marks.end_of_effect,
			);
	return beginning + modifications.join("") + end;
}
