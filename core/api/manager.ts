/**
 * Everything that the page may ask of the tools of a project. The tools may run in the
 * page, in workers or in programs of their own: the page can't tell.
 */

import type * as LDuvov_compiler from "../compiler/lDuvov_compiler.ts";
import type * as Result_util from "../dataStructures/result_util.ts";
import type * as Kfiles from "../grammar/kfiles.ts";
import type * as Counter from "../simulation/counter.ts";
import type * as Plot from "../simulation/plot.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import type * as Analyser_requests from "./analyser_requests.ts";
import type * as Api_types_j from "./api_types_j.ts";
import type * as Long_plot from "./long_plot.ts";
import type * as Story_client from "./story_client.ts";

/** A tool that is not there answers with an error, too; no promise is ever refused. */
export type answer<Value> = Promise<Result_util.t<Value>>;

/**
 * Of a file, in parts: it may be longer than any one text. The page only hands them over,
 * so it may have got no more than a name for what is kept elsewhere.
 */
export type content = readonly BlobPart[];

/** What is kept elsewhere is read for this. */
export async function texts_of(content: content): Promise<readonly string[]> {
	const texts: string[] = [];
	const reader = new Blob([...content])
		.stream()
		.pipeThrough(new TextDecoderStream())
		.getReader();
	for (;;) {
		const { done, value } = await reader.read();
		if (done) return texts;
		texts.push(value);
	}
}

/** The model files that take part in the model. */
export type files = {
	readonly file_catalog: () => answer<readonly Kfiles.catalog_item[]>;
	readonly file_create: (
		position: number,
		id: string,
		content: string,
	) => answer<undefined>;
	readonly file_get: (
		id: string,
	) => answer<readonly [content: string, position: number]>;
	readonly file_update: (id: string, content: string) => answer<undefined>;
	readonly file_delete: (id: string) => answer<undefined>;
	readonly file_move: (position: number, id: string) => answer<undefined>;
};

/** The run and what it has left. */
export type simulator = {
	/** Replaces a run that is over; one that could go on has to be stopped before. */
	readonly simulation_start: (
		parameter: Api_types_j.simulation_parameter,
	) => answer<Api_types_j.simulation_artifact>;
	/** What the run was started with, and the seed that it has taken. */
	readonly simulation_parameter: () => answer<Api_types_j.simulation_parameter>;
	readonly simulation_info: () => answer<Api_types_j.simulation_info>;
	readonly simulation_pause: () => answer<undefined>;
	readonly simulation_continue: (pause_condition: string) => answer<undefined>;
	/** Ends the run and closes its recordings; its results stay until the next one. */
	readonly simulation_stop: () => answer<undefined>;
	/** Ends the run and forgets it. */
	readonly simulation_delete: () => answer<undefined>;
	/** Only while the run rests. Answers what the effects have printed. */
	readonly simulation_intervention: (effects: string) => answer<string>;

	// What it has left

	/** For drawings: a part of the plot, or all of it with fewer points. */
	readonly simulation_detail_plot: (
		limit: Api_types_j.plot_limit,
	) => answer<Plot.t>;
	/** For files: all points. */
	readonly simulation_plot_table: (format: Long_plot.format) => answer<content>;
	/** For files: every line of a printed file, or of the log. */
	readonly simulation_file_text: (file: string | undefined) => answer<content>;
	readonly simulation_detail_log_message: () => answer<string>;
	/** Snapshots and influence maps come with the newest first. */
	readonly simulation_catalog_snapshot: () => answer<readonly string[]>;
	/** As JSON text: it is large, and read once. */
	readonly simulation_detail_snapshot: (id: string) => answer<string>;
	readonly simulation_catalog_file_line: () => answer<readonly string[]>;
	readonly simulation_detail_file_line: (
		file: string,
	) => answer<readonly string[]>;
	/** With those that are still being recorded. */
	readonly simulation_catalog_din: () => answer<readonly string[]>;
	/** As JSON text. */
	readonly simulation_detail_din: (id: string) => answer<string>;
	readonly simulation_efficiency: () => answer<Counter.efficiency>;
	readonly simulation_raw_trace: () => answer<content>;
	readonly simulation_outputs_zip: () => answer<content[number]>;
};

/** What the static analyser finds out about the latest model without mistakes. */
export type analyser = {
	readonly [method in keyof Analyser_requests.results]: (
		...given: Parameters<Analyser_requests.results[method]>
	) => answer<ReturnType<Analyser_requests.results[method]>>;
};

/** Why something has happened in a run. */
export type stories = Story_client.t & {
	/** The listener hears what is known of the stories, again and again while that changes. */
	readonly on_stories: (listener: (state: Story_client.state) => void) => void;
};

export type t = files &
	simulator &
	stories &
	analyser & {
		/**
		 * Reads and compiles all files, and answers once that is done: all mistakes, or the
		 * model that the next run takes. A newer call makes an older one stop its work; both
		 * then answer what the newer one has found. Only a run that is started meanwhile
		 * takes the model, or gets the mistakes, of the latest call before it.
		 */
		readonly project_parse: (
			sharing: Pattern.sharing_level,
			overwritten: LDuvov_compiler.overwrites,
		) => answer<Api_types_j.simulation_model>;

		/**
		 * The trace of the run as `raw_launch_story_computation` takes it. Where both tools can
		 * reach a file, that is the name of one.
		 */
		readonly trace_for_stories: () => answer<content>;

		readonly is_running: () => boolean;
		/** Whether a request has no answer yet. */
		readonly is_computing: () => boolean;
		readonly terminate: () => void;
		/** Is called once if a tool dies that nobody has ended. */
		readonly on_death: (listener: (reason: string) => void) => void;
	};
