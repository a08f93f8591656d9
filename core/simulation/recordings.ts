/** Records how the events of each rule change the activities of all rules. */
import type * as Primitives from "../terms/primitives.ts";
import * as Activities from "./activities.ts";
import * as Fluxmap from "./fluxmap.ts";
import type * as Graph_state from "./graph_state.ts";

export const is_idle = ({ recordings }: Graph_state.t): boolean =>
	recordings.flux_maps.length === 0 && !recordings.with_delta_activities;

/** In place of a rule of the model text. */
export const interventions = 0;

/** Brings the activities up to date, and notes how this rule has changed them. */
export function update(graph: Graph_state.t, rule: number): void {
	const { flux_maps, with_delta_activities } = graph.recordings;
	const activity = Activities.activity(graph);
	const changes: Fluxmap.change[] = [];
	Activities.update_outdated_activities(
		graph,
		(syntactic_rule, before, after) => {
			changes.push({ syntactic_rule, before, after });
		},
	);
	for (const { map } of flux_maps)
		Fluxmap.add_event(map, rule, activity, changes);
	if (with_delta_activities)
		graph.outputs({ kind: "DeltaActivities", changes });
}

export function begin_flux_map(
	graph: Graph_state.t,
	file: string,
	kind: Primitives.din_kind,
): void {
	const { recordings } = graph;
	// Whoever switches it on once more wants the same map.
	if (
		recordings.flux_maps.some(
			(one) => one.file === file && one.map.din_kind === kind,
		)
	)
		return;
	// Changes from before are not part of the map.
	Activities.update_outdated_activities(graph);
	const map = Fluxmap.create_flux(graph.model, graph.counter, kind);
	recordings.flux_maps = [{ file, map }, ...recordings.flux_maps];
}

/** Gives out the map that is being recorded for this file. */
export function end_flux_map(graph: Graph_state.t, file: string): void {
	const { model, counter, recordings } = graph;
	for (const one of recordings.flux_maps)
		if (one.file === file)
			graph.outputs({
				kind: "DIN",
				file,
				flux_map: Fluxmap.until_now(model, counter, one.map),
			});
	recordings.flux_maps = recordings.flux_maps.filter(
		(one) => one.file !== file,
	);
}

export function end(graph: Graph_state.t): void {
	for (const { file } of graph.recordings.flux_maps) {
		graph.outputs({
			kind: "Warning",
			range: undefined,
			message: `The flux map "${file}" was still being recorded when the run ended`,
		});
		end_flux_map(graph, file);
	}
}
