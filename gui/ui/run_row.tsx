/** What a person can do with the run of a project, and how far it has come. */
import * as Nbr from "../../core/dataStructures/nbr.ts";
import type * as Project from "../state/project.ts";
import * as State_project from "../state/state_project.ts";
import * as State_simulation from "../state/state_simulation.ts";
import { Icon } from "./icon.tsx";
import { Model_field } from "./model_field.tsx";
import { Progress_bar } from "./progress_bar.tsx";
import * as Quantities from "./quantities.ts";
import { Run_details } from "./run_details.tsx";

type props = { project: Project.t };

/** What a person most likely does next. */
const next = {
	Idle: "Start",
	Starting: "Start",
	Running: "Pause",
	Paused: "Continue",
	Ended: "Start",
	Failed: "Start",
} as const;

export function Run_row({ project }: props) {
	const { state, reason, is_interrupted } = project.run.value;
	const is_under_way = state === "Running" || state === "Paused";
	return (
		<div class="row">
			<Command project={project} name={next[state]} is_primary />
			{is_under_way && <Command project={project} name="Stop" />}
			{state === "Starting" ? (
				<span class="rest late">Starting…</span>
			) : state === "Running" ? (
				<>
					<Time project={project} />
					<Events project={project} />
				</>
			) : (
				<>
					{state === "Paused" ? (
						<Next_pause project={project} />
					) : (
						<Choices project={project} />
					)}
					{state === "Paused" && is_interrupted ? (
						<Time project={project} />
					) : (
						<span class={`rest ${state === "Failed" ? "bad" : ""}`}>
							{reason}
						</span>
					)}
				</>
			)}
			{is_under_way && project.is_run_outdated.value && (
				<span
					class="warning"
					title="This run goes on with the model as it was at its start"
				>
					Model changed
				</span>
			)}
			<Run_details project={project} />
		</div>
	);
}

const commands = {
	Start: ["start", State_simulation.start_simulation],
	Pause: ["pause", State_simulation.pause_simulation],
	Continue: ["start", State_simulation.continue_simulation],
	Stop: ["stop", State_simulation.stop_simulation],
} as const;

function Command({
	project,
	name,
	is_primary = false,
}: props & { name: keyof typeof commands; is_primary?: boolean }) {
	const [shape, give] = commands[name];
	return (
		<button
			type="button"
			class={is_primary ? "primary" : undefined}
			onClick={() => give(project)}
		>
			<Icon shape={shape} />
			{name}
		</button>
	);
}

const Next_pause = ({ project }: props) => (
	<Model_field
		project={project}
		field="pause_condition"
		name="Pause when"
		text={project.next_pause_condition.value}
		proposal={State_simulation.proposed_next_pause_condition(project)}
		change={(text) => State_simulation.set_next_pause_condition(project, text)}
	/>
);

/** How the next run is to go. */
function Choices({ project }: props) {
	const { plot_period, pause_condition, store_trace } =
		project.parameters.value;
	return (
		<>
			<label>
				Plot every
				<input
					class="number"
					inputMode="decimal"
					placeholder={Nbr.short_text(
						State_simulation.proposed_plot_period(project),
					)}
					defaultValue={plot_period && Nbr.short_text(plot_period)}
					onInput={({ currentTarget }) => {
						const period = Number(currentTarget.value);
						const is_period = period > 0 && period < Number.POSITIVE_INFINITY;
						currentTarget.setCustomValidity(
							is_period || currentTarget.value.trim() === ""
								? ""
								: "A number greater than 0",
						);
						State_project.update_parameters(project, {
							plot_period: is_period ? period : undefined,
						});
					}}
				/>
			</label>
			<Model_field
				project={project}
				field="pause_condition"
				name="Pause when"
				text={pause_condition}
				proposal={State_simulation.proposed_pause_condition(project)}
				change={(text) =>
					State_project.update_parameters(project, { pause_condition: text })
				}
			/>
			<label>
				<input
					type="checkbox"
					checked={store_trace}
					onChange={({ currentTarget }) =>
						State_project.update_parameters(project, {
							store_trace: currentTarget.checked,
						})
					}
				/>
				Keep trace
			</label>
		</>
	);
}

function Time({ project }: props) {
	const { info, pause_condition } = project.run.value;
	if (info === undefined) return null;
	const progress = info.simulation_info_progress;
	const { time: limit } = State_simulation.limit(pause_condition);
	return (
		<Progress_bar
			name="Time"
			percentage={progress.simulation_progress_time_percentage}
		>
			<b>time {Quantities.print(progress.simulation_progress_time)}</b>
			{limit !== undefined && <span>of {Quantities.print(limit)}</span>}
		</Progress_bar>
	);
}

function Events({ project }: props) {
	const { info, pause_condition, events_per_second } = project.run.value;
	if (info === undefined) return null;
	const progress = info.simulation_info_progress;
	const { events: limit } = State_simulation.limit(pause_condition);
	return (
		<Progress_bar
			name="Events"
			percentage={progress.simulation_progress_event_percentage}
		>
			<b>{Quantities.print(progress.simulation_progress_event)} events</b>
			{limit !== undefined ? (
				<span>of {Quantities.print(limit)}</span>
			) : (
				events_per_second !== undefined && (
					<span>{Quantities.print_short(events_per_second)} a second</span>
				)
			)}
		</Progress_bar>
	);
}
