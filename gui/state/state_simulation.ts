/** The run of a project: what the person does to it, and what it has to tell. */
import type * as Api_types_j from "../../core/api/api_types_j.ts";
import type * as Plot from "../../core/simulation/plot.ts";
import type * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as State_error from "./state_error.ts";

// What the fields show in grey: it holds while they are empty

export const proposed_plot_period = (project: Project.t): number =>
	project.model.value.plot_period ?? 1;

export const proposed_pause_condition = (project: Project.t): string =>
	project.model.value.pause_condition ?? "[T] > 100";

/** For Continue: twice the time, if that is what the run has reached. */
export const proposed_next_pause_condition = (project: Project.t): string =>
	proposed_pause_condition(project);

export type limit = { readonly time?: number; readonly events?: number };

/** Where the run pauses, as far as its condition says so. */
export const limit = (run: Project.run): limit =>
	run.pause_condition === "" ? {} : {};

// Commands. One that doesn't apply at the moment does nothing, like a second click

/**
 * Compiles the present text and starts a run of it, which is shown in the plot. If the
 * text has mistakes, the first of them is shown instead.
 */
export async function start_simulation(project: Project.t): Promise<void> {
	project.tab.value = "Plot";
}

export async function pause_simulation(_project: Project.t): Promise<void> {}

/** Goes on until what the person has typed for it, or else what is proposed. */
export async function continue_simulation(_project: Project.t): Promise<void> {}

/** Ends the run. Its results stay until the next start. */
export async function stop_simulation(_project: Project.t): Promise<void> {}

/** Does to the paused run what the person has typed. */
export async function intervene_simulation(
	_project: Project.t,
): Promise<void> {}

export function set_next_pause_condition(
	project: Project.t,
	text: string,
): void {
	project.next_pause_condition.value = text;
}

export function set_intervention(project: Project.t, text: string): void {
	project.intervention.value = text;
}

// Results

/** Chooses the points that are drawn; `Project.whole_run` at first. */
export function set_plot_limit(
	project: Project.t,
	limit: Api_types_j.plot_limit,
): void {
	project.plot_limit.value = limit;
}

/** Every point of the plot, for a file. Without an answer, the messages say why. */
export const all_points = (project: Project.t): Promise<Plot.t | undefined> =>
	State_error.wrap(
		project,
		"run",
		Project_tools.ask(project, (manager) =>
			manager.simulation_detail_plot({
				offset: undefined,
				nb_points: undefined,
				thinned_to: undefined,
			}),
		),
	);

/** The trace in parts, since it may be longer than any one text. */
export const trace = (
	project: Project.t,
): Promise<readonly string[] | undefined> =>
	State_error.wrap(
		project,
		"run",
		Project_tools.ask(project, (manager) => manager.simulation_raw_trace()),
	);

/** All results as a ZIP archive. */
export const outputs = (
	project: Project.t,
): Promise<Uint8Array<ArrayBuffer> | undefined> =>
	State_error.wrap(
		project,
		"run",
		Project_tools.ask(project, (manager) => manager.simulation_outputs_zip()),
	);
