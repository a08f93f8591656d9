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
import * as Causal from "./causal.ts";
import * as Dag from "./dag.ts";
import type * as Duvov_instantiation from "./duvov_instantiation.ts";
import type * as Graph_closure from "./graph_closure.ts";
import * as Story_steps from "./story_steps.ts";

/** A story with the observations that it tells of. */
type told = {
	readonly story: Dag.known_story;
	readonly infos: readonly Story_json.info[];
};

/** Who asks for no other format wants to look at stories. A disk is soon full of larger ones. */
const most_to_look_at = 10_000;

/**
 * Writes a file for each story of a kind, and a table of when they came about. `pause` is
 * told before each story how many are written.
 */
export async function pretty_print(
	files: Duvov_files.t,
	format: Configuration.story_format,
	run: Duvov_instantiation.run,
	kind: string,
	stories: readonly told[],
	pause: (written: number) => Promise<void>,
): Promise<void> {
	const { host } = files;
	const write = (
		part: string,
		extension: string,
		print: (sink: Json.sink) => void,
	): string =>
		Duvov_files.write_story_file(files, [kind, part], extension, print);
	const table = ["story,event,time,depth,size"];
	const names: string[] = [];
	for (const [i, { story, infos }] of stories.entries()) {
		await pause(i);
		const { causes } = Causal.relate(story.trace(), false);
		const depth = depths(causes).at(-1);
		for (const { story_event, story_time } of infos)
			table.push([i, story_event, story_time, depth, story.size].join());
		if (format === "html" && story.size > most_to_look_at) continue;
		const graph = Dag.graph_of_story(story);
		const number = String(i);
		const title = `${kind} story ${number}`;
		const seen = observed(infos);
		if (format === "json")
			write(number, ".json", (sink) =>
				Json.write(story_to_json(run, story, graph), sink),
			);
		const is_page = format === "html" && story.size <= Story_layout.most_events;
		names.push(
			write(number, is_page ? ".html" : ".dot", (sink) => {
				const printed = Dag.print(graph);
				if (is_page) Graph_page.print_html(printed, title, seen, sink);
				else Graph_loggers.print_dot(printed, title, [seen], sink);
			}),
		);
		// All graphs of a long run together have no room in memory.
		story.graph = undefined;
	}
	if (format === "json")
		write("model", ".json", (sink) =>
			JsonUtil.write(run.model, Model.codec, sink),
		);
	const data = write("data", ".csv", (sink) => {
		for (const row of table) sink(`${row}\n`);
	});
	host.print(`${stat(kind, stories)}: ${range(names) ?? data}\n`);
	const left_out = stories.length - names.length;
	if (left_out > 0)
		host.print(
			`Only ${data} tells of ${Pp.counted(left_out, "story", "stories")} with more than ${most_to_look_at} events; the format dot has all of them\n`,
		);
}

const range = (names: readonly string[]): string | undefined =>
	names.length > 1 ? `${names[0]} to ${names.at(-1)}` : names[0];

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
function stat(kind: string, stories: readonly told[]): string {
	const sizes = stories.map(({ story }) => story.size).sort((a, b) => a - b);
	const least = sizes[0];
	const most = sizes[sizes.length - 1];
	const count = Pp.counted(sizes.length, `${kind} story`, `${kind} stories`);
	const range = least < most ? `${least} to ` : "";
	return `${count}, of ${range}${Pp.counted(most, "event")}`;
}

/** By event: how many causes the longest way to it has. */
function depths({ begins, items, size }: Graph_closure.relation): Int32Array {
	const depths = new Int32Array(size);
	for (let event = 0; event < size; event++)
		for (let at = begins[event]; at < begins[event + 1]; at++)
			depths[event] = Math.max(depths[event], depths[items[at]] + 1);
	return depths;
}
