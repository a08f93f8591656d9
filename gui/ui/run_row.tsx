/** What a person can do with the run of a project, and how far it has come. */
import { useRef } from "preact/hooks";
import * as Nbr from "../../core/dataStructures/nbr.ts";
import type * as Parameters from "../state/parameters.ts";
import type * as Project from "../state/project.ts";
import * as State_project from "../state/state_project.ts";
import * as State_simulation from "../state/state_simulation.ts";
import { Icon } from "./icon.tsx";
import { Model_field } from "./model_field.tsx";
import { Progress_bar } from "./progress_bar.tsx";
import * as Quantities from "./quantities.ts";
import { Run_details } from "./run_details.tsx";
import { Switch } from "./switch.tsx";

/**
 * Draws the row of a run: the buttons that its state allows, then what fits the state, then the
 * details. The state picks names from `commands`, each name picks an icon and a function from
 * `actions`, and a click calls that function with the project. Before a run, the fields change the
 * parameters of the project; in a paused run, the field goes through `set_next_pause_condition`
 * instead. Progress is drawn from the information on the run, and left out as long as there is
 * none.
 */
type props = { project: Project.t };

/** What can be done in each state; what a person most likely does next stands first. */
const commands = {
	Idle: ["Start"],
	Starting: ["Start", "Stop"],
	Running: ["Pause", "Stop"],
	Paused: ["Continue", "Stop"],
	Ended: ["Start"],
	Failed: ["Start"],
} as const;

/**
 * Each name in `commands` has to be a key here. The pair holds the shape of the icon and the
 * function to call; Start and Continue look the same but call different ones.
 */
const actions = {
	Start: ["start", State_simulation.start_simulation],
	Pause: ["pause", State_simulation.pause_simulation],
	Continue: ["start", State_simulation.continue_simulation],
	Stop: ["stop", State_simulation.stop_simulation],
} as const;

export function Run_row({ project }: props) {
	const { state } = project.run.value;
	// Points to the button at place 0, which every state has, so that there is always one to take
	// the focus over from Stop.
	const first = useRef<HTMLButtonElement>(null);
	return (
		<div class="row">
			{commands[state].map((name, place) => {
				const [shape, give] = actions[name];
				return (
					<button
						// The first one keeps the focus when its command changes.
						key={place}
						ref={place === 0 ? first : undefined}
						type="button"
						class={place === 0 ? "primary" : undefined}
						onClick={() => {
							// Stop goes with the run, and would take the focus with it.
							if (name === "Stop") first.current?.focus();
							give(project);
						}}
					>
						<Icon shape={shape} />
						{name}
					</button>
				);
			})}
			<Situation project={project} />
			<Run_details project={project} />
		</div>
	);
}

function Situation({ project }: props) {
	const { state, reason, is_interrupted } = project.run.value;
	switch (state) {
		case "Starting":
			return <span class="rest late">Starting…</span>;
		case "Running":
			return (
				<>
					<Time project={project} />
					<Events project={project} />
					<Difference project={project} />
				</>
			);
		// A paused run can still get another condition to pause at. Beside that field stands the
		// progress in time if the run was interrupted, otherwise the reason for the pause.
		case "Paused":
			return (
				<>
					<Next_pause project={project} />
					{is_interrupted ? (
						<Time project={project} />
					) : (
						<span class="rest">{reason}</span>
					)}
					<Difference project={project} />
				</>
			);
		// Idle, Ended and Failed come here: in each of them the next run can be set up. Only
		// Failed marks its reason as bad.
		default:
			return (
				<>
					<Choices project={project} />
					<span class={`rest ${state === "Failed" ? "bad" : ""}`}>
						{reason}
					</span>
				</>
			);
	}
}

const Difference = ({ project }: props) =>
	project.is_run_outdated.value && (
		<span
			class="warning"
			title="You have changed the model since this run began. To run it as it is now, press Stop, then Start."
		>
			Still the old model
		</span>
	);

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
	const set = (changed: Partial<Parameters.t>): void =>
		State_project.update_parameters(project, changed);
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
					value={plot_period ?? ""}
					onInput={({ currentTarget }) => currentTarget.setCustomValidity("")}
					onChange={({ currentTarget }) => {
						// Number("") is 0, so an empty field has to be told apart before the range
						// is checked. It unsets the period, and the placeholder with the proposed
						// one appears again. "1.5" is stored as 1.5, while "0", "-2", "abc" (NaN
						// fails both comparisons) and "1e999" (Infinity) are refused.
						const text = currentTarget.value.trim();
						const period = Number(text);
						if (text === "") set({ plot_period: undefined });
						else if (period > 0 && period < Number.POSITIVE_INFINITY)
							set({ plot_period: period });
						else {
							// The stored period has not changed, so no new drawing would correct
							// the field; the old text is put back by hand. The message has to be
							// set before it is reported, and stays until the next input clears it.
							currentTarget.value = String(plot_period ?? "");
							currentTarget.setCustomValidity(
								`"${text}" is no number above 0, like 1.5`,
							);
							currentTarget.reportValidity();
						}
					}}
				/>
			</label>
			<Model_field
				project={project}
				field="pause_condition"
				name="Pause when"
				text={pause_condition}
				proposal={State_simulation.proposed_pause_condition(project)}
				change={(text) => set({ pause_condition: text })}
			/>
			<Switch is_on={store_trace} set={(is_on) => set({ store_trace: is_on })}>
				Keep trace
			</Switch>
		</>
	);
}

function Time({ project }: props) {
	const { info, pause_condition } = project.run.value;
	if (info === undefined) return null;
	const progress = info.simulation_info_progress;
	// Without a limit on time in the pause condition, only the time reached is shown.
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
	// The speed takes the place of the limit if the pause condition has none for events, and is
	// left out as long as it is unknown.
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
