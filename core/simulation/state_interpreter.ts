/**
 * Runs a simulation event by event. Between two events the clock may stop for alarms, for
 * whatever reads it, and for what the user does to the run.
 */
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Random_groups from "../dataStructures/random_groups.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Alg_dependencies from "../terms/alg_dependencies.ts";
import type * as Configuration from "../terms/configuration.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import type * as Interventions from "../terms/interventions.ts";
import * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Activities from "./activities.ts";
import * as Counter from "./counter.ts";
import * as Due_interventions from "./due_interventions.ts";
import * as Effects from "./effects.ts";
import * as Graph_state from "./graph_state.ts";
import * as Initial_state from "./initial_state.ts";
import * as Outdated from "./outdated.ts";
import * as Plot_line from "./plot_line.ts";
import * as Recordings from "./recordings.ts";
import * as Reports from "./reports.ts";
import * as Rule_interpreter from "./rule_interpreter.ts";

/** Why a run has come to its end. */
export type end =
	| "Time_limit"
	| "Event_limit"
	/** An intervention has stopped it. */
	| "Intervention"
	/** No rule can be applied, and nothing else is going to happen. */
	| "Deadlock";

/** A run: its mixture, and what is to happen to it besides events. */
export type t = {
	readonly graph: Graph_state.t;
	readonly settings: settings;
	readonly due: Due_interventions.t;
	/** Up to this time nothing but events can happen. */
	horizon: number;
	/** Whether the user waits until a condition holds that reads the clock. */
	is_awaited: boolean;
	/** Whether the plot is still on its way to an event that has been drawn. */
	is_waiting: boolean;
	end: end | undefined;
	/** When that was. The plot may have gone on for a little, and the clock with it. */
	end_time: number | undefined;
	/** What the clock showed at the latest look, and how many events there were before. */
	readonly standstill: { time: number; events: number };
};

export type settings = Pick<
	Configuration.t,
	"report_when_stuck" | "max_null_events"
> & {
	/** For patterns that are typed while the run is paused. */
	readonly sharing: Pattern.sharing_level;
};

export function empty(graph: Graph_state.t, settings: settings): t {
	const { counter, model } = graph;
	return {
		graph,
		settings,
		due: Due_interventions.create(model, counter.init_time),
		horizon: counter.init_time,
		is_awaited: false,
		is_waiting: false,
		end: undefined,
		end_time: undefined,
		standstill: { time: counter.time, events: counter.events },
	};
}

const horizon = (run: t): number =>
	Math.min(
		run.graph.counter.max_time ?? Number.POSITIVE_INFINITY,
		Due_interventions.next_alarm(run.due),
		end_of_step(run),
	);

/** So far the clock may go without an event. */
function end_of_step(run: t): number {
	const { counter } = run.graph;
	const step = waits_for_time(run) ? Counter.short_step : Counter.longest_step;
	return counter.time + step(counter);
}

/**
 * Whether something may happen just because time goes by. Where nothing else happens,
 * that is not up to rules without instances.
 */
const waits_for_time = ({ graph, is_awaited, due }: t): boolean =>
	is_awaited ||
	graph.outdated_elements.in_time.some(({ kind, id }) =>
		kind === "RULE"
			? Activities.activity(graph) > 0 || Activities.instances(graph, id) > 0
			: due.perturbations_alive[id],
	);

// Starting

/**
 * Fills the mixture and looks at every intervention once, which may end the run
 * already. `pause` lets other work go first.
 */
export async function initialize(
	run: t,
	initial_state: Model.initial_state,
	pause: () => Promise<void>,
): Promise<void> {
	const { graph } = run;
	await Initial_state.fill(graph, initial_state, pause);
	const is_stopped = Due_interventions.begin(run.due, graph);
	warn_of_endless_rules(graph);
	Plot_line.begin(graph);
	if (is_stopped) ends(run, "Intervention");
}

/** Such a rule would fire for ever at one point in time, so it never does. */
function warn_of_endless_rules(graph: Graph_state.t): void {
	const { model } = graph;
	for (const { connected_components, rate, syntactic_rule } of model.rules)
		if (
			connected_components.length === 0 &&
			!Number.isFinite(
				Number(Graph_state.value_alg(graph, Loc.value(rate)).value),
			)
		)
			graph.outputs({
				kind: "Warning",
				range: Model.get_ast_rule_rate_pos(model, false, syntactic_rule),
				message:
					"This rule needs nothing, and is left out as long as its rate isn't finite",
			});
}

// The next event

/** Does one step of the run. Answers whether the run has come to its end. */
export function one_event(run: t): boolean {
	const { graph } = run;
	const { counter, outdated_elements } = graph;
	Graph_state.check_is_sound(graph);
	if (run.is_waiting) run.is_waiting = false;
	else {
		// After a failure: it is the same again, unless its cause has been removed.
		if (outdated_elements.rules.length + outdated_elements.groups.length > 0)
			Activities.update_outdated_activities(graph);
		if (!Counter.check_events(counter)) return ends(run, "Event_limit");
		Activities.draw_time(graph);
	}
	if (counter.next_time >= run.horizon) {
		const end = reach_horizon(run);
		if (end !== undefined) return end;
	}
	if (counter.next_time >= counter.next_point)
		Plot_line.fill(graph, counter.next_time);
	counter.time = counter.next_time;
	Outdated.progress(outdated_elements, counter.time);
	const slot = Random_groups.random(
		graph.activities.activity_tree,
		graph.random_state,
	);
	const rule = slot >> 1;
	const outcome = Rule_interpreter.apply_instance(graph, slot);
	if (outcome !== "Applied") {
		fail(run, slot, outcome);
		return (
			outdated_elements.interventions.length > 0 && look_between_events(run)
		);
	}
	Counter.one_event(counter, rule);
	Outdated.progress(outdated_elements, counter.time);
	if (counter.plot_period.kind === "DE") Plot_line.fill(graph, counter.time);
	if (Recordings.is_idle(graph)) Activities.update_outdated_activities(graph);
	else Recordings.update(graph, graph.model.rules[rule].syntactic_rule);
	if (Due_interventions.after_event(run.due, graph))
		return ends(run, "Intervention");
	return !Counter.check_events(counter) && ends(run, "Event_limit");
}

/** So many events take place between two looks at the time, which takes longer than one. */
const events_at_once = 100;

/**
 * Runs for so many milliseconds, unless something happens before: the run is over,
 * or the condition holds.
 */
export function run_slice(
	run: t,
	milliseconds: number,
	until?: Primitives.bool_expr,
): "Over" | "Reached" | "Slice" {
	const end = performance.now() + milliseconds;
	run.is_awaited =
		until !== undefined &&
		Alg_dependencies.has_progress_dep(
			run.graph.model,
			true,
			Loc.annot_with_dummy(until),
		);
	run.horizon = horizon(run);
	do {
		for (let i = 0; i < events_at_once; i++) {
			if (one_event(run)) return "Over";
			if (until !== undefined && Graph_state.value_bool(run.graph, until))
				return "Reached";
		}
		warn_of_standstill(run);
	} while (performance.now() < end);
	return "Slice";
}

/** So many events seldom take no time, unless there are more and more of them. */
const endless = 1_000_000;

/** Rules without a finite rate can undo each other for ever, and no limit is reached. */
function warn_of_standstill({ graph, standstill }: t): void {
	const { time, events } = graph.counter;
	if (time !== standstill.time) Object.assign(standstill, { time, events });
	else if (events - standstill.events >= endless) {
		// Once is enough.
		standstill.events = Number.POSITIVE_INFINITY;
		graph.outputs({
			kind: "Warning",
			range: undefined,
			message: `The clock stands still at time ${Nbr.short_text(time)}: the latest ${endless} events have taken no time. Rules with an infinite rate may undo each other for ever`,
		});
	}
}

/**
 * What happens instead of an event that would come after the next alarm or the end
 * of the run, or after a long time. Nothing if the event takes place all the same.
 */
function reach_horizon(run: t): boolean | undefined {
	const { graph } = run;
	const { counter } = graph;
	const { next_time, max_time = Number.POSITIVE_INFINITY } = counter;
	const alarm = Due_interventions.next_alarm(run.due);
	const next = Math.min(next_time, max_time, alarm);
	const time = end_of_step(run);
	if (next > time && (next < Number.POSITIVE_INFINITY || waits_for_time(run)))
		return pass_time(run, time);
	if (next === alarm && alarm < Number.POSITIVE_INFINITY)
		return perturbate_with_backtrack(run, alarm);
	if (next_time <= max_time && next_time < Number.POSITIVE_INFINITY) {
		run.horizon = horizon(run);
		return undefined;
	}
	if (
		run.settings.report_when_stuck &&
		Activities.activity(graph) === 0 &&
		!waits_for_time(run)
	)
		graph.outputs({
			kind: "Log",
			text: `No rule can be applied any more at time ${Nbr.short_text(counter.time)}, after ${Pp.counted(counter.events, "event")}`,
		});
	if (counter.max_time === undefined) {
		if (run.end === "Deadlock") return true;
		ends(run, "Deadlock");
		Plot_line.output_last(graph);
		return true;
	}
	Plot_line.fill(graph, max_time);
	counter.time = max_time;
	return ends(run, "Time_limit");
}

/** The clock goes on to this time, and the plot with it, before the next event. */
function pass_time(run: t, time: number): boolean {
	const { graph } = run;
	const { counter } = graph;
	const before = Activities.activity(graph);
	Plot_line.fill(graph, time);
	counter.time = time;
	Outdated.progress(graph.outdated_elements, time);
	const is_over = look_between_events(run);
	const after = Activities.activity(graph);
	run.is_waiting = before > 0 && after > 0;
	// Waiting has no memory: what is left of it just takes less time, or more.
	if (run.is_waiting && after !== before)
		counter.next_time = time + ((counter.next_time - time) * before) / after;
	run.horizon = horizon(run);
	return is_over;
}

function ends(run: t, end: end): true {
	run.end = end;
	run.end_time = run.graph.counter.time;
	return true;
}

/** Counts a draw that has come to nothing. */
function fail(
	{ graph, settings }: t,
	slot: number,
	outcome: Exclude<Rule_interpreter.apply_outcome, "Applied">,
): void {
	const cause = null_cause(outcome, slot % 2 === 1);
	const failures = Counter.one_null_event(graph.counter, slot >> 1, cause);
	if (failures >= settings.max_null_events)
		Rule_interpreter.list_instances(graph, slot, failures);
	Activities.update_outdated_activities(graph);
}

function null_cause(
	outcome: Exclude<Rule_interpreter.apply_outcome, "Applied">,
	is_unary: boolean,
): Counter.null_cause {
	if (outcome === "Blocked") return "consecutive_blocked";
	if (outcome === "No_instance") return "clashing_instance";
	return is_unary ? "no_more_unary" : "no_more_binary";
}

// Interventions

/** An alarm goes off at this time, with the mixture as the last event has left it. */
function perturbate_with_backtrack(run: t, time: number): boolean {
	const { graph, due } = run;
	Plot_line.fill(graph, time);
	if (!Counter.one_time_correction_event(graph.counter, time))
		return ends(run, "Time_limit");
	Outdated.progress(graph.outdated_elements, time);
	const is_stopped = Due_interventions.go_off(due, graph);
	run.horizon = horizon(run);
	return is_stopped && ends(run, "Intervention");
}

/** Looks at whatever is due because time has gone by. */
const look_between_events = (run: t): boolean =>
	Due_interventions.between_events(run.due, run.graph) &&
	ends(run, "Intervention");

/**
 * A time before anything else happens, at which an alarm finds another run with the
 * same seed just as this one is now.
 */
export function next_moment(run: t): number {
	const { graph } = run;
	const { counter } = graph;
	if (!run.is_waiting) Activities.draw_time(graph);
	run.is_waiting = true;
	return Counter.time_before(
		counter,
		Math.min(counter.next_time, counter.next_point, horizon(run)),
	);
}

/**
 * Applies effects that were typed while the run is paused, just as an alarm would do
 * at the time that the clock shows afterwards. If one of them fails, or anything that
 * follows from them at that moment, the run stays as it was: they are tried on a copy.
 */
export function do_modifications(
	run: t,
	effects: readonly Interventions.modification[],
): boolean {
	const trial = copy(run);
	modify(trial, effects);
	// Whether there can be a next event shows when it is drawn.
	next_moment(trial);
	return modify(run, effects);
}

const copy = (run: t): t => ({
	...run,
	graph: Graph_state.copy(run.graph),
	due: Due_interventions.copy(run.due),
});

function modify(
	run: t,
	effects: readonly Interventions.modification[],
): boolean {
	const { graph } = run;
	Counter.one_time_correction_event(graph.counter, next_moment(run));
	Outdated.progress(graph.outdated_elements, graph.counter.time);
	run.is_waiting = false;
	run.end = undefined;
	run.end_time = undefined;
	const is_stopped = Due_interventions.between_events(run.due, graph, () => {
		Effects.prepare(graph, effects);
		return effects.some((effect) =>
			Effects.do_modification(
				graph,
				effect,
				Dezad_uzizovo.modification(graph.model, effect),
			),
		);
	});
	run.horizon = horizon(run);
	return is_stopped && ends(run, "Intervention");
}

// The end

/** Gives out what is still being recorded. */
export function end_of_simulation({ graph }: t): void {
	Reports.output_trace(graph);
	Plot_line.fill(graph, graph.counter.time);
	Recordings.end(graph);
}
