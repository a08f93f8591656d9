/** The files that a run leaves behind, from its start to its end. */
import type * as Host from "../dataStructures/host.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Tools from "../dataStructures/tools.ts";
import * as Flux_page from "../drawing/flux_page.ts";
import * as Pp_svg from "../drawing/pp_svg.ts";
import type * as Counter from "../simulation/counter.ts";
import * as Data from "../simulation/data.ts";
import * as Fluxmap from "../simulation/fluxmap.ts";
import type * as Graph_state from "../simulation/graph_state.ts";
import * as Initial_inputs from "../simulation/initial_inputs.ts";
import * as Plot from "../simulation/plot.ts";
import * as User_graph from "../site_graphs/user_graph.ts";
import type * as Configuration from "../terms/configuration.ts";
import type * as Interventions from "../terms/interventions.ts";
import * as Model from "../terms/model.ts";
import * as Trace_file from "../trace/trace_file.ts";
import * as Duvov_files from "./duvov_files.ts";
import * as Model_file from "./model_file.ts";

/** The ending of the file says how the plot is written. */
type plot_settings = {
	readonly file: string;
	/** The observables as the model text has them. */
	readonly legend: readonly string[];
};

type plot =
	/** For its first line; without any, there is no file. */
	| { readonly kind: "Waiting"; readonly settings: plot_settings }
	| {
			readonly kind: "Table";
			readonly is_tsv: boolean;
			readonly channel: Host.channel;
	  }
	| {
			readonly kind: "Picture";
			readonly store: Pp_svg.store;
			readonly channel: Host.channel;
	  };

/** A JSON list that is written item by item. */
type list = { readonly channel: Host.channel; is_empty: boolean };

export type t = {
	readonly files: Duvov_files.t;
	/** Tells this run from all others. */
	readonly uuid: number;
	plot: plot;
	readonly trace: list | undefined;
	readonly activities: list | undefined;
	readonly inputs: Host.channel | undefined;
	/** By name: the files that interventions print to, and those of species. */
	readonly print_desc: Map<string, Host.channel>;
	readonly species_desc: Map<string, Host.channel>;
	/** The names of snapshots and flux maps: each has a file of its own. */
	readonly taken: Set<string>;
};

export type settings = {
	readonly plot: plot_settings;
	readonly trace_file: string | undefined;
	readonly activities_file: string | undefined;
	/** From this file the run can be repeated. */
	readonly inputs_file: string | undefined;
	/** Hidden agents are shown in the names of rules. */
	readonly debug_mode: boolean;
};

// Beginning

export function initialize(
	files: Duvov_files.t,
	settings: settings,
	conf: Configuration.t,
	model: Model.t,
	initial_state: Model.initial_state,
): t {
	const uuid = Random_state.make_self_init();
	const list = (
		file: string | undefined,
		write_head: (channel: Host.channel) => void,
	): list | undefined => {
		if (file === undefined) return undefined;
		const channel = Duvov_files.open_out_file(files, file);
		write_head(channel);
		return { channel: Duvov_files.apart(files, channel), is_empty: true };
	};
	return {
		files,
		uuid,
		plot: { kind: "Waiting", settings: settings.plot },
		trace: list(settings.trace_file, ({ write }) =>
			Trace_file.init_trace_file(model, write, uuid),
		),
		activities: list(settings.activities_file, ({ write }) =>
			write(activities_head(model, settings.debug_mode)),
		),
		inputs:
			settings.inputs_file === undefined
				? undefined
				: open_inputs(
						files,
						settings.inputs_file,
						Initial_inputs.print_initial_inputs(
							model,
							initial_state,
							settings.plot.legend,
							conf,
							uuid,
						),
					),
		print_desc: new Map(),
		species_desc: new Map(),
		taken: new Set(),
	};
}

function open_inputs(
	files: Duvov_files.t,
	name: string,
	beginning: string,
): Host.channel {
	const { model_extension } = Duvov_files;
	const channel = Duvov_files.open_out_fresh(
		files,
		name,
		[],
		"",
		model_extension,
	);
	channel.write(beginning);
	return Duvov_files.apart(files, channel);
}

/** The interventions and the rules of the model text, as the changes number them. */
function activities_head(model: Model.t, debug_mode: boolean): string {
	const names = [Model.interventions_label];
	for (let rule = 1; rule <= model.ast_rules.length; rule++)
		names.push(Model.print_ast_rule(model, rule, debug_mode));
	return `{"rules":${Json.to_string(names)},"changes":[`;
}

// During the run

/** Takes in whatever a run reports. */
export const sink =
	(outputs: t): Data.outputs =>
	(output) => {
		const { host } = outputs.files;
		switch (output.kind) {
			case "Plot":
				plot_line(outputs, output.line);
				return;
			case "TraceSteps":
				if (outputs.trace !== undefined) add(outputs.trace, output.json);
				return;
			case "DeltaActivities":
				if (outputs.activities !== undefined)
					add(
						outputs.activities,
						Json.to_string(
							output.changes.map(({ syntactic_rule, before, after }) => [
								syntactic_rule,
								...[before, after].map((x) => Nbr.codec.to_json(Nbr.F(x))),
							]),
						),
					);
				return;
			case "Print": {
				const line = output.file_line_text + Pp.line_break;
				if (output.file_line_name === undefined) host.print(line);
				else
					get_desc(outputs, output.file_line_name, outputs.print_desc).write(
						line,
					);
				return;
			}
			case "Species": {
				const { file, time, species } = output;
				get_desc(outputs, file, outputs.species_desc).write(
					`${Nbr.short_text(time)}\t${User_graph.print_cc(species)}${Pp.line_break}`,
				);
				return;
			}
			case "Snapshot":
				write_document(
					outputs,
					output.file,
					String(output.snapshot.snapshot_event),
					snapshot_forms,
					output.snapshot,
				);
				return;
			case "DIN":
				write_document(
					outputs,
					output.file || "flux",
					"",
					flux_map_forms,
					output.flux_map,
				);
				return;
			case "Log":
				host.print(output.text + Pp.line_break);
				return;
			case "Warning":
				host.print_error(
					Model_file.print_warning(host, output.range, output.message),
				);
		}
	};

function add(list: list, text: string): void {
	const { write } = list.channel;
	if (!list.is_empty) write(",\n");
	list.is_empty = false;
	write(text);
}

const nowhere: Host.channel = { write: () => {}, close: () => {} };

/** The file with this name, which is opened when it is first needed. */
function get_desc(
	{ files }: t,
	name: string,
	table: Map<string, Host.channel>,
): Host.channel {
	const known = table.get(name);
	if (known !== undefined) return known;
	let channel = nowhere;
	Duvov_files.attempt(files, () => {
		const opened = Duvov_files.open_out_file(files, name);
		channel = Duvov_files.apart(files, opened);
	});
	table.set(name, channel);
	return channel;
}

function plot_line(outputs: t, line: readonly Nbr.t[]): void {
	if (outputs.plot.kind === "Waiting")
		outputs.plot = open_plot(outputs, outputs.plot.settings);
	const { plot } = outputs;
	if (plot.kind === "Picture") Pp_svg.add(plot.store, line);
	else
		plot.channel.write(
			Plot.print_plot_line(line.map(Nbr.to_float), plot.is_tsv) + Pp.line_break,
		);
}

/** A run whose plot can't be written anywhere ends here, before it has begun. */
function open_plot(
	{ files }: t,
	{ file, legend }: plot_settings,
): Exclude<plot, { kind: "Waiting" }> {
	const opened = Duvov_files.open_out_file(files, file);
	const channel = Duvov_files.apart(files, opened);
	if (file.endsWith(".svg")) {
		const columns = [Plot.time_label, ...legend.map(Plot.title)];
		const store = Pp_svg.create(columns);
		return { kind: "Picture", store, channel };
	}
	const is_tsv = file.endsWith(".tsv");
	if (/\.(?!csv$|tsv$)\w+$/.test(file)) {
		const message = `${file} will be a table like a .csv file. For a picture, name it .svg`;
		files.host.print_error(
			Model_file.print_warning(files.host, undefined, message),
		);
	}
	channel.write(Plot.print_plot_legend(legend, is_tsv) + Pp.line_break);
	return { kind: "Table", is_tsv, channel };
}

/** By the ending of the file; the first one is for names without an ending. */
type forms<T> = readonly (readonly [
	extension: string,
	write: (value: T, sink: Json.sink, uuid: number) => void,
])[];

const snapshot_forms: forms<Data.snapshot> = [
	[Duvov_files.model_extension, Data.print_snapshot],
	[".dot", Data.print_dot_snapshot],
	[".json", (value, sink) => JsonUtil.write(value, Data.snapshot_codec, sink)],
];

const flux_map_forms: forms<Fluxmap.t> = [
	[".json", (value, sink) => JsonUtil.write(value, Fluxmap.codec, sink)],
	[".dot", Fluxmap.print_dot_din],
	[".html", Flux_page.print_html_din],
];

/** Several documents with one name get a file each. */
function write_document<T>(
	{ files, taken, uuid }: t,
	name: string,
	facultative: string,
	forms: forms<T>,
	value: T,
): void {
	const [extension, write] =
		forms.find(([extension]) => name.endsWith(extension)) ?? forms[0];
	const free = Tools.find_available_name(
		Duvov_files.with_extension(name, extension),
		(file) => taken.has(file),
		facultative,
		extension,
	);
	taken.add(free);
	Duvov_files.attempt(files, () => {
		const channel = Duvov_files.open_out_fresh(files, free, [], "", extension);
		write(value, channel.write, uuid);
		channel.close();
	});
}

/** Notes what the user has done to the run, so that it happens again when repeated. */
export const input_modifications = (
	{ inputs }: t,
	graph: Graph_state.t,
	modifications: readonly Interventions.modification[],
): void =>
	inputs?.write(Initial_inputs.print_modifications(graph, modifications));

// The end

/** `end_by_user` is the time at which the user has ended the run. */
export function close(
	outputs: t,
	counter: Counter.t,
	end_by_user?: number,
): void {
	const { files, plot, trace, activities, inputs } = outputs;
	if (plot.kind === "Picture")
		Duvov_files.attempt(files, () =>
			Pp_svg.to_file(plot.store, plot.channel.write),
		);
	if (plot.kind !== "Waiting") plot.channel.close();
	trace?.channel.write(Trace_file.end);
	trace?.channel.close();
	activities?.channel.write("]}");
	activities?.channel.close();
	if (end_by_user !== undefined)
		inputs?.write(
			Initial_inputs.note(
				counter,
				end_by_user,
				Marks.effect.stop + Marks.end_of_effect,
			),
		);
	inputs?.close();
	for (const table of [outputs.print_desc, outputs.species_desc])
		for (const channel of table.values()) channel.close();
}
