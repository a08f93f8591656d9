/** What the story compressor tells while it works, message by message. */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Graph_json from "../logging/graph_json.ts";
import type * as Graph_loggers_sig from "../logging/graph_loggers_sig.ts";
import type * as Trace from "../trace/trace.ts";
import * as Trace_file from "../trace/trace_file.ts";

/** A run begins with `start`; `success` or `faillure` ends it. */
export type phase = "start" | "inprogress" | "success" | "faillure";

export type progress_bar = {
	/** What is counted. */
	readonly bool: string;
	readonly current: number;
	/** 0 if nobody knows it yet. */
	readonly total: number;
};

/**
 * `Causal`: everything that led to the observation. `Weak`: what of that was needed.
 * `Strong`: the same where helpers of one kind may stand in for each other.
 */
export type story_mode = "Weak" | "Strong" | "Causal";

/** When something was observed. */
export type info = Trace.simulation_info<undefined>;

export type story =
	| {
			readonly kind: "New";
			readonly id: number;
			/** The number of events. The graph of a large story is sent when somebody asks. */
			readonly size: number;
			readonly graph: Graph_loggers_sig.graph;
	  }
	/** A story of this run that was sent before, perhaps in another mode. */
	| { readonly kind: "Same_as"; readonly id: number };

export type one_compression = {
	readonly log_info: readonly info[];
	readonly story_mode: story_mode;
	readonly story: story;
};

export type message =
	/** The text is a line for the log. */
	| { readonly kind: "Phase"; readonly phase: phase; readonly text: string }
	| { readonly kind: "Progress"; readonly progress: progress_bar }
	| { readonly kind: "Story"; readonly compression: one_compression }
	/** All of a large story, for whoever has asked. */
	| {
			readonly kind: "Graph";
			readonly id: number;
			readonly graph: Graph_loggers_sig.graph;
	  };

// JSON

const invalid_message = "Not a correct story message";

/** An object with this one member. */
const member = <T>(
	name: string,
	value: JsonUtil.codec<T>,
): JsonUtil.codec<T> => ({
	to_json: (inner) => Json.object([[name, value.to_json(inner)]]),
	of_json: (json) => {
		const inner = Json.is_object(json) ? Json.member(json, name) : undefined;
		return inner === undefined
			? Json.refuse(invalid_message, json)
			: value.of_json(inner);
	},
});

const story: JsonUtil.codec<story> = (() => {
	const fresh = member(
		"new",
		JsonUtil.record<Omit<Extract<story, { kind: "New" }>, "kind">>(
			invalid_message,
			{ id: JsonUtil.int, size: JsonUtil.int, graph: Graph_json.codec },
		),
	);
	const known = member("same_as", JsonUtil.int);
	return {
		to_json: (story) =>
			story.kind === "New" ? fresh.to_json(story) : known.to_json(story.id),
		of_json: (json) =>
			Json.is_object(json) && json.names[0] === "same_as"
				? { kind: "Same_as", id: known.of_json(json) }
				: { kind: "New", ...fresh.of_json(json) },
	};
})();

export const codec = JsonUtil.variant<message>(invalid_message, {
	Phase: [
		"PHASE",
		{
			phase: JsonUtil.enumeration<phase>(invalid_message, {
				start: "START",
				inprogress: "INPROGRESS",
				success: "SUCCESS",
				faillure: "FAILURE",
			}),
			text: JsonUtil.string,
		},
	],
	Progress: [
		"PROGRESS",
		{
			progress: member(
				"progress_bar",
				JsonUtil.record<progress_bar>(invalid_message, {
					bool: JsonUtil.string,
					current: JsonUtil.int,
					total: JsonUtil.int,
				}),
			),
		},
	],
	Story: [
		"STORY",
		{
			compression: JsonUtil.record<one_compression>(invalid_message, {
				log_info: JsonUtil.list(
					Trace_file.simulation_info_codec(JsonUtil.unit),
				),
				story_mode: JsonUtil.enumeration<story_mode>(invalid_message, {
					Weak: "WEAK",
					Strong: "STRONG",
					Causal: "CAUSAL",
				}),
				story,
			}),
		},
	],
	Graph: ["GRAPH", { id: JsonUtil.int, graph: Graph_json.codec }],
});
