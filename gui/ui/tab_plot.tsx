/** What the run has plotted so far, and how the person wants to see it. */
import { useRef } from "preact/hooks";
import type * as Long_plot from "../../core/api/long_plot.ts";
import * as Plot_layout from "../../core/drawing/plot_layout.ts";
import * as Plot from "../../core/simulation/plot.ts";
import * as Project from "../state/project.ts";
import * as State_simulation from "../state/state_simulation.ts";
import * as Downloads from "./downloads.ts";
import { Plot_drawing } from "./plot_drawing.tsx";
import { Switch } from "./switch.tsx";
import { type format, pictures, Widget_export } from "./widget_export.tsx";

/**
 * One shared object stands in for a plot that isn't there yet, so the code below needs no case for
 * it: without names and points, `has_curves` is false.
 */
const no_plot: Plot.t = { plot_legend: [], plot_series: [] };

/**
 * Columns are known here by name and by index. The view keeps names, which outlast a change of the
 * plot's columns, while the drawing and the select work with indices into `names`.
 */
export function Tab_plot({ project }: { project: Project.t }) {
	const panel = useRef<HTMLDivElement>(null);
	const plot = project.plot.value ?? no_plot;
	const view = project.plot_view.value;
	// Merges into the view of this rendering, so changes that belong together must go into one
	// call: a second call would start from the old view and undo the first.
	const change = (changed: Partial<Project.plot_view>): void => {
		project.plot_view.value = { ...view, ...changed };
	};
	const names = Plot_layout.column_names(plot);
	// Without a choice, time goes across. A chosen name that the plot doesn't have gives -1, which
	// is raised to column 0.
	const across = Math.max(0, names.indexOf(view.across ?? Plot.time_label));
	// One column is used up by the axis, so a curve needs at least a second one, and a point to
	// draw.
	const has_curves = names.length > 1 && plot.plot_series.length > 0;
	return (
		<div class="view" ref={panel}>
			{has_curves ? (
				<Plot_drawing
					plot={plot}
					choices={{
						...view,
						across,
						until: across === 0 ? planned_end(project) : undefined,
						// The map holds only the columns that differ from a plain line; a missing
						// entry means "line".
						mode: (column) => view.curves.get(names[column]) ?? "line",
					}}
					set_mode={(column, mode) => {
						// Copied, since the map in the signal must not change under those who have
						// read it.
						const curves = new Map(view.curves);
						if (mode === "line") curves.delete(names[column]);
						else curves.set(names[column], mode);
						change({ curves });
					}}
				/>
			) : (
				<p class="empty">{what_is_missing(project)}</p>
			)}
			<div class="row">
				<label>
					Across
					<select
						value={across}
						onChange={({ currentTarget }) => {
							// The options stand in the order of `names`, so the index of the
							// option is that of the column.
							const chosen = names[currentTarget.selectedIndex];
							const curves = new Map(view.curves);
							// The column that leaves the axis loses its entry and comes back as a
							// line. This must come before time is hidden: if time was the axis,
							// the other order would delete the new entry again.
							curves.delete(names[across]);
							// Beside most observables, the time would only be in the way.
							curves.set(Plot.time_label, "hidden");
							change({ across: chosen, curves });
						}}
					>
						{names.map((name, column) => (
							<option key={column} value={column}>
								{name}
							</option>
						))}
					</select>
				</label>
				<Switch
					is_on={view.is_x_logarithmic}
					set={(is_on) => change({ is_x_logarithmic: is_on })}
				>
					log x
				</Switch>
				<Switch
					is_on={view.is_y_logarithmic}
					set={(is_on) => change({ is_y_logarithmic: is_on })}
				>
					log y
				</Switch>
				<Points project={project} />
				<span class="rest" />
				<Widget_export
					name="plot"
					disabled={!has_curves}
					formats={[
						...pictures(() => panel.current?.querySelector("svg")),
						...tables(project),
					]}
				/>
			</div>
		</div>
	);
}

/** The time that the axis leads to while the whole of a run is shown. */
function planned_end(project: Project.t): number | undefined {
	// Gives no end for a window of points or for a run that is neither running nor paused. The
	// caller also asks only while column 0 is across.
	const { state, pause_condition } = project.run.value;
	const is_whole = project.plot_limit.value.nb_points === undefined;
	return is_whole && (state === "Running" || state === "Paused")
		? State_simulation.limit(pause_condition).time
		: undefined;
}

function what_is_missing(project: Project.t): string {
	const { state } = project.run.value;
	// An empty legend means a plot without observables, whatever the state of the run. While there
	// is no plot, the comparison is with undefined and fails, so the state decides.
	if (project.plot.value?.plot_legend.length === 0)
		return "The model does not say what to plot. A line such as %obs: 'bound' |A(x[_])| adds a curve.";
	return state === "Starting" || state === "Running"
		? "The first points are on their way."
		: "Press Start to run the model. What it observes is drawn here.";
}

/**
 * All points, or a window of so many. Its place is counted in points; at the end it
 * stays with the newest.
 */
function Points({ project }: { project: Project.t }) {
	const { nb_points, offset } = project.plot_limit.value;
	const all =
		project.run.value.info?.simulation_info_output.simulation_output_plot ?? 0;
	// The greatest offset at which the window is still full. With 1000 points and a window of 200
	// it is 800; with 50 points, or without a window, it is 0 and the slider is disabled.
	const last = Math.max(0, all - (nb_points ?? all));
	// Both values are replaced at once, so whatever is left out is cleared: `set()` goes back to
	// the whole run.
	const set = (nb_points?: number, offset?: number): void =>
		State_simulation.set_plot_limit(project, {
			...Project.whole_run,
			nb_points,
			offset,
		});
	return (
		<>
			<label>
				Points
				<input
					class="number"
					inputMode="numeric"
					placeholder="all"
					value={nb_points ?? ""}
					onChange={({ currentTarget }) => {
						const text = currentTarget.value.trim();
						// Accepts whole numbers above zero, also with leading zeros: "007" gives
						// 7. "0", "-5" and "1.5" put the former number back. A new size drops the
						// offset.
						if (/^0*[1-9]\d*$/.test(text)) set(Number(text));
						else if (text === "") set();
						else currentTarget.value = String(nb_points ?? "");
					}}
				/>
			</label>
			<label>
				from
				<input
					type="range"
					disabled={last === 0}
					max={last}
					value={offset ?? last}
					onInput={({ currentTarget }) => {
						const offset = currentTarget.valueAsNumber;
						// The right end is stored as undefined, not as a number. With `last` at
						// 800, 799 stays a fixed place, while 800 lets the window move on as
						// points arrive.
						set(nb_points, offset < last ? offset : undefined);
					}}
				/>
			</label>
		</>
	);
}

/** All points, whatever the drawing shows of them. */
function tables(project: Project.t): readonly format[] {
	const table = (suffix: Long_plot.format, type: string): format => ({
		suffix,
		save: async (file) => {
			// Fetches the table in the wanted format when saving; if none comes, no file is made.
			const text = await State_simulation.plot_table(project, suffix);
			if (text !== undefined) Downloads.save_file(text, type, file);
		},
	});
	return [
		table("json", "application/json"),
		table("csv", "text/csv"),
		table("tsv", "text/tab-separated-values"),
	];
}
