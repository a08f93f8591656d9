/*
 * Checks the page's side of the exchange with the compressor, with no compressor present. `page`
 * gives the client functions that record what it sends, and feeds written messages to `receive`;
 * both act on one shared state. The tests follow that state through launches, failures and
 * repeated stories, and then print a graph as DOT text.
 */
import { expect, test } from "vitest";
import * as Story_client from "../core/api/story_client.ts";
import * as Story_json from "../core/api/story_json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Graph_loggers from "../core/logging/graph_loggers.ts";
import type * as Graph_loggers_sig from "../core/logging/graph_loggers_sig.ts";

/**
 * The label has quotes and a backslash to try the escaping, and the second node has no directives
 * at all.
 */
const graph: Graph_loggers_sig.graph = {
	nodes: [
		{
			id: "1",
			directives: { label: 'A "b" \\', shape: "house", color: "palegreen" },
		},
		{ id: "2", directives: {} },
	],
	edges: [
		{ source: "1", target: "2", directives: {} },
		{
			source: "2",
			target: "1",
			directives: { linestyle: "dotted", arrowhead: "tee" },
		},
	],
};

const info = (story_event: number): Story_json.info => ({
	story_id: 0,
	story_time: 5,
	story_event,
	profiling_info: undefined,
});

const phase = (
	phase: Story_json.phase,
	text: string = phase,
): Story_json.message => ({ kind: "Phase", phase, text });

const story = (
	story_mode: Story_json.story_mode,
	event: number,
	story: Story_json.story,
): Story_json.message => ({
	kind: "Story",
	compression: { log_info: [info(event)], story_mode, story },
});

const found = (id: number): Story_json.story => ({
	kind: "New",
	id,
	size: 2,
	graph,
});

/** A page that has a compressor somewhere. */
function page() {
	let state = Story_client.initial_state();
	const sent: string[] = [];
	let is_running = true;
	const client = Story_client.client(
		() => is_running,
		(message) => sent.push(message.join("")),
		(next) => {
			state = next(state);
		},
	);
	return {
		client,
		sent,
		hear: (...messages: readonly Story_json.message[]) => {
			// Messages are written by the codec first, so `receive` gets text, as it would from a
			// running compressor.
			for (const message of messages)
				state = Story_client.receive(
					state,
					JsonUtil.string_of_write(message, Story_json.codec),
				);
			return state;
		},
		die: () => {
			is_running = false;
		},
	};
}

test("the page knows a story once, with all kinds that it was found as", () => {
	const { hear } = page();
	// The strong story arrives as a reference to 1. It adds a mode and a second entry of infos to
	// that story, and no third story appears.
	const { stories, log, computing, progress } = hear(
		phase("start"),
		story("Causal", 3, found(0)),
		{ kind: "Progress", progress: { bool: "events", current: 1, total: 2 } },
		story("Weak", 3, found(1)),
		story("Strong", 3, { kind: "Same_as", id: 1 }),
		phase("success"),
	);
	expect(progress?.current).toBe(1);
	// The newest line of the log comes first, and success ends the computing. The progress,
	// however, stays as it last was.
	expect([computing, log]).toEqual([false, ["success", "start"]]);
	expect([...stories.keys()]).toEqual([0, 1]);
	const both = stories.get(1);
	expect(both).toEqual({
		modes: { causal: false, weak: true, strong: true },
		infos: [[info(3)], [info(3)]],
		size: 2,
		graph,
	});
	expect(both && Story_client.print_compression_modes(both.modes)).toBe(
		"WEAK, STRONG",
	);
});

test("a run can be launched at any time, and after a failure", async () => {
	const { client, hear, sent, die } = page();
	await client.config_story_computation({
		causal: true,
		weak: false,
		strong: true,
	});
	await client.raw_launch_story_computation(['{"uuid"', ":1}"]);
	// The setting `causal` travels under the name `none`.
	expect(sent).toEqual([
		'["CONFIG",{"none":true,"weak":false,"strong":true}]',
		'["RUN", {"uuid":1}]',
	]);
	expect(hear(phase("start"), phase("faillure")).computing).toBe(false);
	await client.raw_launch_story_computation(["{}"]);
	// What an older run still had to say is of no interest.
	const late = hear(story("Weak", 1, { kind: "Same_as", id: 7 }));
	// A launch empties the stories at once, but they are taken in again only after the next
	// `start`. Until then a reference to an unknown story, such as 7, changes nothing.
	expect([late.computing, late.stories.size]).toEqual([true, 0]);
	expect(hear(phase("start"), story("Weak", 1, found(0))).stories.size).toBe(1);
	die();
	// A dead compressor gives an error as the result; the promise is not rejected.
	expect(await client.raw_launch_story_computation([])).toMatchObject({
		kind: "Error",
		error: [{ text: "Vezova agent is dead" }],
	});
});

test("a graph can be drawn by other programs", () => {
	let text = "";
	Graph_loggers.print_dot(graph, "story", ["seen once"], (more) => {
		text += more;
	});
	// Quotes and backslashes are escaped, and the colour name becomes its hex value. A node
	// without directives gets no brackets.
	expect(text).toBe(`# seen once
digraph "story" {
	"1" [label="A \\"b\\" \\\\", shape="house", style="filled", fillcolor="#98fb98"];
	"2";
	"1" -> "2";
	"2" -> "1" [style="dotted", arrowhead="tee"];
}
`);
});
