/** How much of the simulator's work became events, and what else is known of a run. */
import * as Counter from "../../core/simulation/counter.ts";
import type * as Project from "../state/project.ts";
import { Popover } from "./popover.tsx";

/**
 * Draws nothing until both the progress and the efficiency counts of a run are there, then a
 * popover whose label tells which share of the draws became events.
 */
export function Run_details({ project }: { project: Project.t }) {
	const { info, efficiency: stat, seed } = project.run.value;
	if (info === undefined || stat === undefined) return null;
	const {
		simulation_progress_event: events,
		simulation_progress_tracked_events: tracked = 0,
	} = info.simulation_info_progress;
	const draws = events + Counter.null_events({ stat }) + stat.time_correction;
	// Rounded down, so a few lost draws already show: 999 events in 1000 draws give 99. Before the
	// first draw it is 100, which also avoids dividing by 0.
	const share = draws === 0 ? 100 : Math.floor((100 * events) / draws);
	return (
		<Popover name="Details of the run" label={`${share} % productive`}>
			{() => (
				<>
					<p class="lines">
						{Counter.print_efficiency({ stat, events }) ||
							"All draws were events"}
					</p>
					{tracked > 0 && <p>{tracked} tracked events</p>}
					{seed !== undefined && <p>Seed {seed}</p>}
				</>
			)}
		</Popover>
	);
}
