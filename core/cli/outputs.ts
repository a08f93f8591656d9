/** The files that a run leaves behind, from its start to its end. */
import * as Failure from "../dataStructures/failure.ts";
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
import * as Model_text from "../grammar/model_text.ts";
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
import * as Named_files from "./named_files.ts";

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
			readonly file: string;
			readonly is_tsv: boolean;
			readonly channel: Duvov_files.output;
	  }
	| picture;

type picture = {
	readonly kind: "Picture";
	readonly place: string;
	readonly store: Pp_svg.store;
	drawn_at: number;
	is_whole: boolean;
};

/** A JSON list that is written item by item. */
type list = { readonly channel: Host.channel; is_empty: boolean };

/** What the run can be repeated from. */
type inputs = { readonly place: string; text: string };

export type t = {
	readonly files: Duvov_files.t;
	/** Tells this run from all others. */
	readonly uuid: number;
	plot: plot;
	readonly trace: list | undefined;
	readonly activities: list | undefined;
	readonly inputs: inputs | undefined;
	/** By name: the files that interventions print to, and those of species. */
	readonly print_desc: Map<string, Host.channel>;
	readonly species_desc: Map<string, Host.channel>;
	flushed_at: number;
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
				: begin_inputs(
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
		flushed_at: performance.now(),
	};
}

function begin_inputs(
	files: Duvov_files.t,
	name: string,
	text: string,
): inputs {
	const print = (sink: Json.sink): void => sink(text);
	try {
		return {
			text,
			place: Duvov_files.write_out_fresh(
				files,
				name,
				Model_text.extension,
				print,
			),
		};
	} catch (error) {
		if (!(error instanceof Failure.Failure)) throw error;
		throw new Failure.Failure(
			`${error.message}\n"-d DIRECTORY" puts all files elsewhere, and "--no-log" leaves out this one`,
		);
	}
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

const nowhere: Host.channel = {
	write: () => {},
	flush: () => {},
	close: () => {},
};

/** The file with this name, which is opened when it is first needed. */
function get_desc(
	outputs: t,
	name: string,
	table: Map<string, Host.channel>,
): Host.channel {
	const known = table.get(name);
	if (known !== undefined) return known;
	open_plot_first(outputs);
	const { files } = outputs;
	let channel = nowhere;
	Duvov_files.attempt(files, () => {
		Named_files.check_name(files, name);
		const opened = Duvov_files.open_out_fresh(
			files,
			name,
			Tools.extension(name),
		);
		channel = Duvov_files.apart(files, opened);
	});
	table.set(name, channel);
	return channel;
}

function plot_line(outputs: t, line: readonly Nbr.t[]): void {
	const plot = opened_plot(outputs);
	if (plot.kind === "Picture") Pp_svg.add(plot.store, line);
	else
		plot.channel.write(
			Plot.print_plot_line(line.map(Nbr.to_float), plot.is_tsv) + Pp.line_break,
		);
}

/** A run that fails before its first line leaves an older plot as it is. */
function opened_plot(outputs: t): Exclude<plot, { kind: "Waiting" }> {
	if (outputs.plot.kind === "Waiting")
		outputs.plot = open_plot(outputs, outputs.plot.settings);
	return outputs.plot;
}

/** A run whose plot can't be written anywhere ends here, before it has begun. */
function open_plot(
	{ files }: t,
	{ file, legend }: plot_settings,
): Exclude<plot, { kind: "Waiting" }> {
	if (file.endsWith(".svg")) {
		const store = Pp_svg.create([Plot.time_label, ...legend.map(Plot.title)]);
		const drawn_at = performance.now();
		const is_new =
			files.host.kind_of(Duvov_files.path(files, file)) === undefined;
		// An older picture stays until there is more to see in its place.
		const place = is_new
			? Duvov_files.write_out_file(files, file, print_picture(store))
			: Duvov_files.reserve(files, file);
		return { kind: "Picture", place, store, drawn_at, is_whole: true };
	}
	const opened = Duvov_files.open_out_file(files, file);
	const channel = Duvov_files.apart(files, opened);
	const is_tsv = file.endsWith(".tsv");
	if (/\.(?!csv$|tsv$)\w+$/.test(file)) {
		const message = `${file} will be a table like a .csv file. For a picture, name it .svg`;
		files.host.print_error(
			Model_file.print_warning(files.host, undefined, message),
		);
	}
	channel.write(Plot.print_plot_legend(legend, is_tsv) + Pp.line_break);
	return { kind: "Table", file, is_tsv, channel };
}

const print_picture =
	(store: Pp_svg.store) =>
	(sink: Json.sink): void =>
		Pp_svg.to_file(store, sink);

function draw(files: Duvov_files.t, picture: picture): void {
	picture.drawn_at = performance.now();
	Duvov_files.write_again(files, picture.place, print_picture(picture.store));
}

/** Before any other output gets its file: the plot has the first choice of names. */
function open_plot_first(outputs: t): void {
	const { plot } = outputs;
	if (plot.kind === "Waiting" && plot.settings.legend.length > 0)
		opened_plot(outputs);
}

/** By the ending of the file; the first one is for names without an ending. */
type forms<T> = readonly (readonly [
	extension: string,
	write: (value: T, sink: Json.sink, uuid: number) => void,
])[];

const snapshot_forms: forms<Data.snapshot> = [
	[Model_text.extension, Data.print_snapshot],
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
	outputs: t,
	name: string,
	facultative: string,
	forms: forms<T>,
	value: T,
): void {
	const [extension, write] =
		forms.find(([extension]) => name.endsWith(extension)) ?? forms[0];
	open_plot_first(outputs);
	const { files, uuid } = outputs;
	Duvov_files.attempt(files, () => {
		Named_files.check_name(files, name);
		Duvov_files.write_out_fresh(
			files,
			Duvov_files.with_extension(name, extension),
			extension,
			(sink) => write(value, sink, uuid),
			facultative,
		);
	});
}

/** Notes what the user has done to the run, so that it happens again when repeated. */
export const input_modifications = (
	outputs: t,
	graph: Graph_state.t,
	modifications: readonly Interventions.modification[],
): void =>
	add_to_inputs(
		outputs,
		Initial_inputs.print_modifications(graph, modifications),
	);

function add_to_inputs({ files, inputs }: t, text: string): void {
	if (inputs === undefined) return;
	inputs.text += text;
	Duvov_files.attempt(files, () =>
		Duvov_files.write_again(files, inputs.place, (sink) => sink(inputs.text)),
	);
}

const channels = (outputs: t): readonly Host.channel[] => [
	...[outputs.plot, outputs.trace, outputs.activities].flatMap((one) =>
		one !== undefined && "channel" in one ? [one.channel] : [],
	),
	...outputs.print_desc.values(),
	...outputs.species_desc.values(),
];

/** Whatever has been computed until now can be read in the files. */
export function flush(outputs: t): void {
	for (const channel of channels(outputs)) channel.flush();
	outputs.flushed_at = performance.now();
}

/** How many milliseconds may be lost to a machine that fails. */
const patience = { tables: 1000, picture: 60_000 };

/** To be called again and again while the run goes on. */
export function keep(outputs: t): void {
	const { files, plot, flushed_at } = outputs;
	const now = performance.now();
	if (now - flushed_at > patience.tables) flush(outputs);
	if (plot.kind === "Picture" && now - plot.drawn_at > patience.picture)
		try {
			draw(files, plot);
		} catch {
			// What is still wrong at the end is told then.
		}
}

// The end

/** `end_by_user` is the time at which the user has ended the run. */
export function close(
	outputs: t,
	counter: Counter.t,
	end_by_user?: number,
): void {
	const { files, plot, trace, activities, inputs } = outputs;
	// It was there from the beginning on; where it is gone, other files are, too.
	if (inputs !== undefined && files.host.kind_of(inputs.place) === undefined) {
		Duvov_files.attempt(files, () => {
			throw new Failure.Failure(
				`${inputs.place} was lost: somebody has moved or deleted files of this run`,
			);
		});
		add_to_inputs(outputs, "");
	}
	if (plot.kind === "Picture")
		plot.is_whole = Duvov_files.attempt(files, () => draw(files, plot));
	trace?.channel.write(Trace_file.end);
	activities?.channel.write("]}");
	if (end_by_user !== undefined)
		add_to_inputs(
			outputs,
			Initial_inputs.note(
				counter,
				end_by_user,
				Marks.effect.stop + Marks.end_of_effect,
			),
		);
	for (const channel of channels(outputs)) channel.close();
}

/** The file with the whole plot, if there is one. */
export function plot_place({ files, plot }: t): string | undefined {
	if (plot.kind === "Picture") return plot.is_whole ? plot.place : undefined;
	return plot.kind === "Table" && plot.channel.is_whole()
		? Duvov_files.path(files, plot.file)
		: undefined;
}
