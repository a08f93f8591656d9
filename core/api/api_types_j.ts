/**
 * The values that the page and the simulator exchange, with their JSON forms. What has a
 * form of its own elsewhere, like a plot or a snapshot, is not repeated here.
 */

import type * as LDuvov_compiler from "../compiler/lDuvov_compiler.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import type * as Ast from "../grammar/ast.ts";
import type * as Data from "../simulation/data.ts";
import * as Pattern from "../site_graphs/pattern.ts";

const { bool, enumeration, float, int, list, open_record, option, string } =
	JsonUtil;

// Models

/** A model for the simulator. Whoever only passes it on has it as JSON text. */
export type project_parse<ast = Ast.parsing_compil> = {
	readonly pattern_sharing: Pattern.sharing_level;
	readonly ast: ast;
	readonly variable_overwritten: LDuvov_compiler.overwrites;
};

export const project_parse_codec = <ast>(
	ast: JsonUtil.codec<ast>,
): JsonUtil.codec<project_parse<ast>> =>
	open_record<project_parse<ast>>({
		pattern_sharing: Pattern.sharing_level_codec,
		ast,
		variable_overwritten: list(
			JsonUtil.open_tuple<LDuvov_compiler.overwrites[number]>(
				string,
				Nbr.codec,
			),
		),
	});

/** What a model that has been compiled says to the person who wrote it. */
export type simulation_model = {
	readonly warnings: readonly Result_util.message[];
	/** What its text says of runs, as fields of `simulation_parameter` take it. */
	readonly plot_period: number | undefined;
	readonly pause_condition: string | undefined;
	readonly seed: number | undefined;
};

export const simulation_model_codec = open_record<simulation_model>({
	warnings: Result_util.messages_codec,
	plot_period: option(float),
	pause_condition: option(string),
	seed: option(int),
});

// Runs

/** How a run is to go. */
export type simulation_parameter = {
	/** `undefined`: the model says it, or else the length of the run. */
	readonly simulation_plot_period: number | undefined;
	/** In model syntax: the run pauses once it holds. */
	readonly simulation_pause_condition: string;
	/** `undefined`: that of the model, or else a new one. */
	readonly simulation_seed: number | undefined;
	readonly simulation_store_trace: boolean;
};

export const simulation_parameter_codec = open_record<simulation_parameter>(
	{
		simulation_plot_period: option(float),
		simulation_pause_condition: string,
		simulation_seed: option(int),
		simulation_store_trace: bool,
	},
	{
		simulation_plot_period: "plot_period",
		simulation_pause_condition: "pause_condition",
		simulation_seed: "seed",
		simulation_store_trace: "store_trace",
	},
);

/** What the start of a run answers. */
export type simulation_artifact = {
	readonly simulation_artifact_simulation_seed: number;
};

export const simulation_artifact_codec = open_record<simulation_artifact>({
	simulation_artifact_simulation_seed: int,
});

export type simulation_progress = {
	readonly simulation_progress_time: number;
	/** Whole percents of the limit, if there is one. */
	readonly simulation_progress_time_percentage: number | undefined;
	readonly simulation_progress_event: number;
	readonly simulation_progress_event_percentage: number | undefined;
	readonly simulation_progress_tracked_events: number | undefined;
	readonly simulation_progress_is_running: boolean;
};

export const simulation_progress_codec = open_record<simulation_progress>({
	simulation_progress_time: float,
	simulation_progress_time_percentage: option(int),
	simulation_progress_event: int,
	simulation_progress_event_percentage: option(int),
	simulation_progress_tracked_events: option(int),
	simulation_progress_is_running: bool,
});

/** One member for each kind of output: its content, or how much of it there is. */
export type simulation_output<
	plot,
	dins,
	file_lines,
	snapshots,
	inputs,
	log_messages,
> = {
	readonly simulation_output_plot: plot;
	readonly simulation_output_dins: dins;
	readonly simulation_output_file_lines: file_lines;
	readonly simulation_output_snapshots: snapshots;
	readonly simulation_output_inputs: inputs;
	readonly simulation_output_log_messages: log_messages;
};

export type simulation_info_output = simulation_output<
	number,
	number,
	number,
	number,
	undefined,
	number
>;

export const simulation_info_output_codec = open_record<simulation_info_output>(
	{
		simulation_output_plot: int,
		simulation_output_dins: int,
		simulation_output_file_lines: int,
		simulation_output_snapshots: int,
		simulation_output_inputs: JsonUtil.unit,
		simulation_output_log_messages: int,
	},
);

/** Why a run doesn't go on. */
export type simulation_rest = {
	/**
	 * A run that has ended can't go on by itself, but an intervention may bring it back,
	 * unless the user has stopped it. One that has failed is lost; its results stay.
	 */
	readonly kind: "Paused" | "Ended" | "Failed";
	/** A sentence for the person at the page. */
	readonly reason: string;
	/** Where in the model the reason lies. */
	readonly range?: Loc.t | undefined;
};

export const simulation_rest_codec = open_record<simulation_rest>({
	kind: enumeration("Not a way to rest", {
		Paused: "Paused",
		Ended: "Ended",
		Failed: "Failed",
	}),
	reason: string,
	range: option(Loc.codec),
});

export type simulation_info = {
	readonly simulation_info_progress: simulation_progress;
	readonly simulation_info_output: simulation_info_output;
	/** `undefined` while it runs. */
	readonly simulation_info_rest: simulation_rest | undefined;
};

export const simulation_info_codec = open_record<simulation_info>({
	simulation_info_progress: simulation_progress_codec,
	simulation_info_output: simulation_info_output_codec,
	simulation_info_rest: option(simulation_rest_codec),
});

// Results

/** Which points of the plot are asked for, by their place in time. */
export type plot_limit = {
	readonly offset: number | undefined;
	readonly nb_points: number | undefined;
	/** About so many points, spread over all that are asked for. */
	readonly thinned_to: number | undefined;
};

export const plot_limit_codec = open_record<plot_limit>({
	offset: option(int),
	nb_points: option(int),
	thinned_to: option(int),
});

export const file_line_codec = open_record<Data.file_line>(
	{ file_line_name: option(string), file_line_text: string },
	{ file_line_name: "name", file_line_text: "text" },
);

// Places that serve several projects

export type project_parameter = { readonly project_id: string };

export const project_parameter_codec = open_record<project_parameter>({
	project_id: string,
});

export type environment_info = {
	/** How many there are. */
	readonly projects: number;
	/** Which version of the program serves them. */
	readonly build: string;
};

export const environment_info_codec = open_record<environment_info>({
	projects: int,
	build: string,
});
