/** The values that the page and the simulator exchange. */

import type * as LDuvov_compiler from "../compiler/lDuvov_compiler.ts";
import type * as Loc from "../dataStructures/loc.ts";
import type * as Result_util from "../dataStructures/result_util.ts";
import type * as Ast from "../grammar/ast.ts";
import type * as Pattern from "../site_graphs/pattern.ts";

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

/** What the start of a run answers. */
export type simulation_artifact = {
	readonly simulation_artifact_simulation_seed: number;
};

export type simulation_progress = {
	readonly simulation_progress_time: number;
	/** Whole percents of the limit, if there is one. */
	readonly simulation_progress_time_percentage: number | undefined;
	readonly simulation_progress_event: number;
	readonly simulation_progress_event_percentage: number | undefined;
	readonly simulation_progress_tracked_events: number | undefined;
	readonly simulation_progress_is_running: boolean;
};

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
	readonly range?: Loc.t;
};

export type simulation_info = {
	readonly simulation_info_progress: simulation_progress;
	readonly simulation_info_output: simulation_info_output;
	/** `undefined` while it runs. */
	readonly simulation_info_rest: simulation_rest | undefined;
};

/** Which points of the plot are asked for, by their place in time. */
export type plot_limit = {
	readonly offset: number | undefined;
	readonly nb_points: number | undefined;
	/** About so many points, spread over all that are asked for. */
	readonly thinned_to: number | undefined;
};

/** A model for the simulator. Whoever only passes it on has it as JSON text. */
export type project_parse<ast = Ast.parsing_compil> = {
	readonly pattern_sharing: Pattern.sharing_level;
	readonly ast: ast;
	readonly variable_overwritten: LDuvov_compiler.overwrites;
};

/** What a model that has been compiled says to the person who wrote it. */
export type simulation_model = {
	readonly warnings: readonly Result_util.message[];
	/** What its text says of runs, as fields of `simulation_parameter` take it. */
	readonly plot_period: number | undefined;
	readonly pause_condition: string | undefined;
	readonly seed: number | undefined;
};
