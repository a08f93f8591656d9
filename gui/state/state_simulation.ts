/**
 * The run of a project: what the person does to it, and what it has to tell. The tools
 * are asked right after every command and from time to time while the run goes on, for
 * all that is shown of it at once.
 */
import { batch, effect, untracked } from "@preact/signals";
import * as Api_common from "../../core/api/api_common.ts";
import type * as Api_types_j from "../../core/api/api_types_j.ts";
import type * as Long_plot from "../../core/api/long_plot.ts";
import type * as Manager from "../../core/api/manager.ts";
import * as Pause_condition from "../../core/api/pause_condition.ts";
import type * as Counter from "../../core/simulation/counter.ts";
import * as Schedule from "../../core/simulation/schedule.ts";
import * as Configuration from "../../core/terms/configuration.ts";
import * as Latest from "./latest.ts";
import * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as State_error from "./state_error.ts";
import * as State_project from "./state_project.ts";
import * as State_results from "./state_results.ts";

/** While a run is shown, it is asked anew whenever something else of it is looked at. */
export function init(): void {
	effect(() => {
		const project = State_project.current.value;
		if (project === undefined) return;
		project.tab.value;
		project.plot_limit.value;
		project.chosen_results.value;
		untracked(() => {
			const { info, state } = project.run.value;
			if (info !== undefined && state !== "Starting") follow(project);
		});
	});
	effect(() => {
		const project = State_project.current.value;
		if (project !== undefined) State_results.see(project);
	});
}

// What the fields show in grey: it holds while they are empty

export const proposed_pause_condition = (project: Project.t): string =>
	project.model.value.pause_condition ?? "[T] > 100";

/** What the simulator takes if nobody has said anything. */
export function proposed_plot_period(project: Project.t): number {
	const { time } = limit(pause_condition(project));
	const wishes = { limit: time && Math.max(time, 0) };
	const conf = Configuration.default_configuration;
	const { plot_period } = Schedule.counter(wishes, conf, 0, 0);
	const usual = plot_period.kind === "DT" ? plot_period.time : 1;
	return project.model.value.plot_period ?? usual;
}

const pause_condition = (project: Project.t): string =>
	project.parameters.value.pause_condition.trim() ||
	proposed_pause_condition(project);

/**
 * For Continue: the same condition if the person has paused the run, or else twice what it
 * has reached.
 */
export function proposed_next_pause_condition(project: Project.t): string {
	const { info, is_interrupted, pause_condition } = project.run.value;
	if (info === undefined || is_interrupted) return pause_condition;
	const { simulation_progress_time: time, simulation_progress_event: events } =
		info.simulation_info_progress;
	const { events: last = Number.POSITIVE_INFINITY } = limit(pause_condition);
	const twice = (reading: number) => Number((2 * reading).toPrecision(3));
	return events >= last ? `[E] > ${twice(events)}` : `[T] > ${twice(time)}`;
}

/** The time and the number of events beyond which a run pauses, if it does. */
export function limit(condition: string): {
	readonly time?: number | undefined;
	readonly events?: number | undefined;
} {
	try {
		const { max_time, max_event } = Pause_condition.read(condition);
		return { time: max_time, events: max_event };
	} catch {
		return {};
	}
}

// Commands. One that doesn't apply does nothing, so a second click does no harm

/**
 * Compiles the present text and starts a run of it, which is shown in the plot. If the
 * text has mistakes, the first of them is shown instead, and the last run stays. Who goes
 * on typing meanwhile stays where they are.
 */
export async function start_simulation(project: Project.t): Promise<void> {
	const last = project.run.peek();
	if (is_under_way(last)) return;
	const is_newest = Latest.begin(project.tools.commands);
	change(project, { state: "Starting" });
	const is_compiled = await Project_tools.compile(project);
	if (!is_newest()) return;
	if (!is_compiled) {
		project.run.value = last;
		if (project.is_read.peek()) State_error.go_to_first_mistake(project);
		return;
	}
	const texts = project.read_texts.peek();
	const parameters = project.parameters.peek();
	const condition = pause_condition(project);
	const started = await Project_tools.ask(project, (manager) =>
		manager.simulation_start({
			simulation_plot_period: parameters.plot_period,
			simulation_pause_condition: condition,
			simulation_seed: parameters.seed,
			simulation_store_trace: parameters.store_trace,
		}),
	);
	if (!is_newest()) return;
	if (started.kind === "Error") {
		project.run.value = last;
		State_error.set_errors(project, "run", started.error);
		return;
	}
	batch(() => {
		project.run.value = {
			...Project.no_run,
			state: "Running",
			seed: started.value.simulation_artifact_simulation_seed,
			has_trace: parameters.store_trace,
			pause_condition: condition,
		};
		project.run_texts.value = texts;
		Project.forget_results(project);
		State_error.set_errors(project, "run", []);
		// What was done to the last run is no longer true of this one.
		State_error.set_errors(project, "intervention", []);
		if (!project.is_run_outdated.peek()) project.tab.value = "Plot";
	});
	follow(project);
}

const is_under_way = ({ state }: Project.run): boolean =>
	state === "Starting" || state === "Running" || state === "Paused";

export async function pause_simulation(project: Project.t): Promise<void> {
	if (project.run.peek().state !== "Running") return;
	const changed = { state: "Paused", is_interrupted: true } as const;
	await command(project, changed, (manager) => manager.simulation_pause());
}

/** Goes on until what the person has typed for it holds, or else what is proposed. */
export async function continue_simulation(project: Project.t): Promise<void> {
	if (project.run.peek().state !== "Paused") return;
	const pause_condition =
		project.next_pause_condition.peek().trim() ||
		proposed_next_pause_condition(project);
	const changed = {
		state: "Running",
		is_interrupted: false,
		pause_condition,
	} as const;
	const continued = await command(project, changed, (manager) =>
		manager.simulation_continue(pause_condition),
	);
	if (continued.kind === "Ok") project.next_pause_condition.value = "";
}

/** Ends the run. Its results stay until the next start. */
export async function stop_simulation(project: Project.t): Promise<void> {
	const run = project.run.peek();
	if (!is_under_way(run)) return;
	const changed = { state: "Ended", is_stopped: true } as const;
	if (run.state === "Starting") {
		// It may not have begun, and then the last run stays as it is.
		const is_newest = Latest.begin(project.tools.commands);
		change(project, { state: "Ended" });
		await Project_tools.ask(project, (manager) => manager.simulation_stop());
		if (is_newest()) follow(project);
	} else
		await command(project, changed, (manager) => manager.simulation_stop());
}

/** Something may bring back a run that has ended because nothing could happen any more. */
export const can_be_changed = ({ state, is_stopped }: Project.run): boolean =>
	state === "Paused" || (state === "Ended" && !is_stopped);

/** Does to the run what the person has typed. */
export async function intervene_simulation(project: Project.t): Promise<void> {
	const run = project.run.peek();
	if (!can_be_changed(run) || run.is_being_changed) return;
	const text = project.intervention.peek();
	const done = await command(
		project,
		{ is_being_changed: true },
		(manager) => manager.simulation_intervention(text),
		"intervention",
	);
	change(project, { is_being_changed: false });
	if (done.kind === "Ok")
		State_error.set_errors(project, "intervention", [
			{ severity: "info", text: done.value || `Done: ${text}` },
		]);
}

function change(project: Project.t, changed: Partial<Project.run>): void {
	project.run.value = { ...project.run.peek(), ...changed };
}

/** What the tools refuse is told in the messages. */
const ask = <Value>(
	project: Project.t,
	request: (manager: Manager.t) => Manager.answer<Value>,
	origin: Project.origin = "run",
): Manager.answer<Value> =>
	State_error.wrap(project, origin, Project_tools.ask(project, request));

/** Shows the run as it is about to be. Once there is an answer, the run itself is asked. */
async function command<Value>(
	project: Project.t,
	changed: Partial<Project.run>,
	request: (manager: Manager.t) => Manager.answer<Value>,
	origin?: Project.origin,
): Manager.answer<Value> {
	const is_newest = Latest.begin(project.tools.commands);
	const last = project.run.peek();
	change(project, changed);
	const result = await ask(project, request, origin);
	if (is_newest()) {
		if (result.kind === "Error") project.run.value = last;
		follow(project);
	}
	return result;
}

export function set_next_pause_condition(
	project: Project.t,
	text: string,
): void {
	project.next_pause_condition.value = text;
}

export function set_intervention(project: Project.t, text: string): void {
	project.intervention.value = text;
}

// Following

/** In milliseconds. A run is looked at more often while it is young. */
const shortest_pause = 50;
const longest_pause = 1000;
/** So many times as long as it takes to show a large result, the page is left in peace. */
const rest_after_effort = 4;

/** Shows how the run stands, again and again for as long as it goes on. */
async function follow(project: Project.t): Promise<void> {
	const is_newest = Latest.begin(project.tools.commands);
	const start = performance.now();
	let last: { readonly time: number; readonly events: number } | undefined;
	do {
		const { info, efficiency, show } = await look(project);
		if (!is_newest()) return;
		const now = performance.now();
		const rest = info?.simulation_info_rest;
		const events =
			info?.simulation_info_progress.simulation_progress_event ?? 0;
		const speed = last
			? (1000 * (events - last.events)) / (now - last.time)
			: project.run.peek().events_per_second;
		batch(() => {
			if (info === undefined) project.run.value = Project.no_run;
			else
				change(project, {
					state: rest?.kind ?? "Running",
					reason: rest?.reason,
					info,
					efficiency,
					events_per_second: rest === undefined ? speed : undefined,
				});
			show?.();
			if (rest?.kind === "Failed")
				State_error.set_errors(project, "run", [
					Api_common.error_message(rest.reason, rest),
				]);
		});
		if (info === undefined || rest !== undefined) return;
		last = { time: now, events };
		const age = now - start;
		const usual = Math.max(shortest_pause, Math.min(age, longest_pause));
		// The page has drawn it by then.
		await pause(0);
		const effort = performance.now() - now;
		await pause(Math.max(usual - effort, rest_after_effort * effort));
	} while (is_newest());
}

const pause = (milliseconds: number): Promise<void> =>
	new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Asks for all that is shown of the run. Of a project behind others, that is its state. */
async function look(project: Project.t): Promise<{
	readonly info: Api_types_j.simulation_info | undefined;
	readonly efficiency: Counter.efficiency | undefined;
	/** Brings the current view up to date. */
	readonly show: (() => void) | undefined;
}> {
	const is_shown = State_project.current.peek() === project;
	const tab = project.tab.peek();
	const [info, efficiency, show] = await Promise.all([
		value(project, (manager) => manager.simulation_info()),
		is_shown
			? value(project, (manager) => manager.simulation_efficiency())
			: undefined,
		is_shown && tab === "Plot"
			? look_at_plot(project)
			: is_shown && State_results.is_kind(tab)
				? State_results.look(project, tab)
				: undefined,
	]);
	return { info, efficiency, show };
}

async function look_at_plot(project: Project.t): Promise<() => void> {
	const plot = await value(project, (manager) =>
		manager.simulation_detail_plot(project.plot_limit.peek()),
	);
	return () => {
		if (plot !== undefined) project.plot.value = plot;
	};
}

async function value<Value>(
	project: Project.t,
	request: (manager: Manager.t) => Manager.answer<Value>,
): Promise<Value | undefined> {
	const result = await Project_tools.ask(project, request);
	return result.kind === "Ok" ? result.value : undefined;
}

// Results

/** Chooses the points that are drawn: `Project.whole_run` at first. */
export function set_plot_limit(
	project: Project.t,
	limit: Api_types_j.plot_limit,
): void {
	project.plot_limit.value = limit;
}

/** What the person wants to have as a file. Without an answer, the messages say why. */
async function fetch_result<Value>(
	project: Project.t,
	request: (manager: Manager.t) => Manager.answer<Value>,
): Promise<Value | undefined> {
	project.is_handing_over.value = true;
	const result = await ask(project, request);
	project.is_handing_over.value = false;
	return result.kind === "Ok" ? result.value : undefined;
}

/** Every point of the plot. */
export const plot_table = (
	project: Project.t,
	format: Long_plot.format,
): Promise<Manager.content | undefined> =>
	fetch_result(project, (manager) => manager.simulation_plot_table(format));

export const trace = (
	project: Project.t,
): Promise<Manager.content | undefined> =>
	fetch_result(project, (manager) => manager.simulation_raw_trace());

export const trace_for_stories = (
	project: Project.t,
): Promise<Manager.content | undefined> =>
	fetch_result(project, (manager) => manager.trace_for_stories());

/** All results as a ZIP archive. */
export const outputs = (
	project: Project.t,
): Promise<Manager.content[number] | undefined> =>
	fetch_result(project, (manager) => manager.simulation_outputs_zip());

/** As the run has written it. */
export const snapshot = (
	project: Project.t,
	name: string,
): Promise<string | undefined> =>
	fetch_result(project, (manager) => manager.simulation_detail_snapshot(name));

export const flux_map = (
	project: Project.t,
	name: string,
): Promise<string | undefined> =>
	fetch_result(project, (manager) => manager.simulation_detail_din(name));

/** Every line of a printed file, or of the log. */
export const file_text = (
	project: Project.t,
	file: string | undefined,
): Promise<Manager.content | undefined> =>
	fetch_result(project, (manager) => manager.simulation_file_text(file));
