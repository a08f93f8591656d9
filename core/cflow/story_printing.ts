/** Stories as files, for people who look at them with other programs. */

import type * as Story_json from "../api/story_json.ts";
import * as Duvov_files from "../cli/duvov_files.ts";
import * as IntLists from "../dataStructures/intLists.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Graph_page from "../drawing/graph_page.ts";
import * as Story_layout from "../drawing/story_layout.ts";
import * as Graph_loggers from "../logging/graph_loggers.ts";
import type * as Configuration from "../terms/configuration.ts";
import * as Model from "../terms/model.ts";
import * as Trace_file from "../trace/trace_file.ts";
import * as Dag from "./dag.ts";
import type * as Duvov_instantiation from "./duvov_instantiation.ts";
import type * as Graph_closure from "./graph_closure.ts";
import * as Story_steps from "./story_steps.ts";

/** A story with the observations that it tells of. */
export type told = {
	readonly story: Dag.known_story;
	readonly infos: readonly Story_json.info[];
};

/** Writes a file for each story of a kind, and a table of when they came about. */
export function pretty_print(
	files: Duvov_files.t,
	format: Configuration.story_format,
	run: Duvov_instantiation.run,
	kind: string,
	stories: readonly told[],
): void {
	print_stat(files, kind, stories);
	const write = (
		part: string,
		extension: string,
		print: (sink: Json.sink) => void,
	): void =>
		Duvov_files.write_story_file(files, [kind, part], extension, print);
	const table = ["story,event,time,depth,size"];
	stories.forEach(({ story, infos }, i) => {
		const graph = Dag.graph_of_story(story);
		const depth = depths(graph.causes).at(-1);
		for (const { story_event, story_time } of infos)
			table.push([i, story_event, story_time, depth, story.size].join());
		const number = String(i);
		const title = `${kind} story ${number}`;
		const seen = observed(infos);
		if (format === "json")
			write(number, ".json", (sink) =>
				Json.write(story_to_json(run, story, graph), sink),
			);
		if (format === "html" && story.size <= Story_layout.most_events)
			write(number, ".html", (sink) =>
				Graph_page.print_html(Dag.print(graph), title, seen, sink),
			);
		else
			write(number, ".dot", (sink) =>
				Graph_loggers.print_dot(Dag.print(graph), title, [seen], sink),
			);
	});
	if (format === "json")
		write("model", ".json", (sink) =>
			JsonUtil.write(run.model, Model.codec, sink),
		);
	write("data", ".csv", (sink) => sink(`${table.join("\n")}\n`));
}

function observed(infos: readonly Story_json.info[]): string {
	const sum = infos.reduce((sum, { story_time }) => sum + story_time, 0);
	const mean = Nbr.short_text(sum / infos.length, 4);
	return infos.length === 1
		? `Observed at time ${mean}`
		: `Observed ${infos.length} times, at time ${mean} on average`;
}

/**
 * The events, the latest and deepest first, each as its number and its step; then from
 * which of them edges lead to their causes, and to what they would have prevented.
 */
function story_to_json(
	run: Duvov_instantiation.run,
	{ trace }: Dag.known_story,
	{ causes, conflicts }: Dag.graph,
): Json.t {
	const story = trace();
	const depth = depths(causes);
	const events = Array.from(depth.keys()).reverse();
	const edges = (relation: Graph_closure.relation): Json.t =>
		events.flatMap((event) =>
			[...IntLists.get(relation, event)]
				.sort((a, b) => b - a)
				.map((earlier) =>
					Json.object([
						["from", event + 1],
						["to", earlier + 1],
					]),
				),
		);
	return Json.object([
		[
			"events",
			events
				.toSorted((a, b) => depth[b] - depth[a])
				.map((event) => [
					event + 1,
					Trace_file.tree_step_codec.to_json(
						Story_steps.step(run, story, event),
					),
				]),
		],
		["causes", edges(causes)],
		["conflicts", edges(conflicts)],
	]);
}

/** `3 weak stories, of 4 to 12 events` */
function print_stat(
	{ host }: Duvov_files.t,
	kind: string,
	stories: readonly told[],
): void {
	const sizes = stories.map(({ story }) => story.size);
	const least = Math.min(...sizes);
	const most = Math.max(...sizes);
	const count = Pp.counted(sizes.length, `${kind} story`, `${kind} stories`);
	const range = least < most ? `${least} to ` : "";
	host.print(`${count}, of ${range}${Pp.counted(most, "event")}\n`);
}

/** By event: how many causes the longest way to it has. */
function depths({ begins, items, size }: Graph_closure.relation): Int32Array {
	const depths = new Int32Array(size);
	for (let event = 0; event < size; event++)
		for (let at = begins[event]; at < begins[event + 1]; at++)
			depths[event] = Math.max(depths[event], depths[items[at]] + 1);
	return depths;
}
