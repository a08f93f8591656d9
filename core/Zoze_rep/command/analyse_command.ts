/** The static analyser as a command: `npm run analyse -- examples/binding.duvov`. */
import * as Cli_init from "../../cli/cli_init.ts";
import * as Command from "../../cli/command.ts";
import * as Duvov_files from "../../cli/duvov_files.ts";
import * as Model_file from "../../cli/model_file.ts";
import type * as Run from "../../cli/run.ts";
import * as Eval from "../../compiler/eval.ts";
import * as Named_model from "../../compiler/named_model.ts";
import * as Scope from "../../compiler/scope.ts";
import * as ExceptionDefn from "../../dataStructures/exceptionDefn.ts";
import * as Failure from "../../dataStructures/failure.ts";
import type * as Json from "../../dataStructures/json.ts";
import type * as Ast from "../../grammar/ast.ts";
import * as Export from "../export/export.ts";
import * as Symmetric_sites from "../export/symmetric_sites.ts";
import * as Get_option from "./get_option.ts";
import * as Graph_file from "./graph_file.ts";
import * as Graph_files from "./graph_files.ts";
import * as Headers from "./headers.ts";
import * as Report from "./report.ts";

/** Does what the words of the command line say. */
export function command(
	host: Run.terminal,
	words: readonly string[],
	kept_by_npm: readonly string[] = [],
): Promise<void> {
	// The options are built around this record and `act` hands the same one to `analyse`, so what
	// the words set is seen there. It is made anew for each call, so that nothing stays from an
	// earlier command.
	const args = Get_option.defaults();
	return Command.run(
		host,
		{
			title:
				"Tells what can and can't happen in a model: npm run analyse -- MODEL... [OPTION...]",
			example: "npm run analyse -- MODEL -format dot",
			options: (terminal, common) => Get_option.options(terminal, common, args),
			act: (terminal, names) => {
				if (names.length === 0)
					throw new Failure.Failure(
						"There is no model to analyse. --help shows how to name one",
					);
				// Made once, so that all files that begin with these lines tell the same moment
				// and the same words.
				const head = Headers.head(new Date(), words);
				return analyse(terminal, names, args, head);
			},
		},
		words,
		kept_by_npm,
	);
}

/** A model without mistakes, as it is written and with its names looked up. */
async function read(
	terminal: Run.terminal,
	names: readonly string[],
	syntax_version: Ast.syntax_version,
) {
	const outputs = Model_file.show_warnings(terminal);
	// The copy of the terminal prints nothing, so what reading would say doesn't get between the
	// lines of the report; warnings still go through `outputs`.
	const ast = Cli_init.get_ast_from_list_of_files(
		{ host: { ...terminal, print: () => {} }, outputs },
		syntax_version,
		names,
	);
	const named = Named_model.of_ast(
		ast,
		Scope.reported(outputs),
		syntax_version,
	);
	// The result is dropped. It is awaited so that a model that fails to compile ends the command
	// before the analysis begins.
	await Eval.compile({ outputs }, named);
	return { ast, named };
}

/**
 * First the model is read, then the names of files are settled and asked about, and only then does
 * the long work begin: dump, report, graphs and local traces, in this order.
 */
async function analyse(
	terminal: Run.terminal,
	names: readonly string[],
	args: Get_option.t,
	head: readonly string[],
): Promise<void> {
	const { ast, named } = await read(terminal, names, args.syntax_version);
	const files = Duvov_files.create(terminal, names);
	if (args.directory !== undefined) Duvov_files.set_dir(files, args.directory);
	// Unwanted graphs go first, so that nobody is asked about files that won't be written.
	const graphs = Graph_files.all(args)
		.filter(({ is_wanted }) => is_wanted)
		.map(({ directory, file, ...graph }) => ({
			...graph,
			place: Graph_file.place(files, args.format, directory, file),
		}));
	const { report_file, log_directory } = args;
	// Without a directory this stays `undefined`, and an empty one stays empty; both send the log
	// to the screen. "logs" gives "logs/log.txt".
	const log_file = log_directory && `${log_directory}/log.txt`;
	await Duvov_files.check_files_exist(files, args.batch, [
		report_file ?? "",
		...graphs.map(({ place }) => place.file),
		log_file ?? "",
	]);
	// On the screen there is nothing to close, but `close` must exist, as the end of the work
	// calls it in both cases.
	const log = log_file
		? Duvov_files.apart(files, Duvov_files.open_out_file(files, log_file))
		: { write: terminal.print, close: () => {} };
	const settings = Get_option.settings(args, log.write);
	const model = Export.create(() => ast, settings, args.syntax_version);
	const work: work = {
		files,
		args,
		head,
		model,
		// All computing passes through here, so that progress, time and errors are treated alike.
		// If `compute` throws, no time is written.
		find: (name, compute) => {
			terminal.show_progress?.(() => `Looking for ${name}`);
			const begin = performance.now();
			const found = compute();
			const seconds = (performance.now() - begin) / 1000;
			if (args.print_efficiency)
				log.write(`It took ${seconds.toFixed(3)} s to find ${name}.\n`);
			// Errors may be listed without being thrown, so a result counts only if the list is
			// empty. Only the first is told. Nothing here empties the list, so a later call would
			// throw it again.
			const [problem] = model.context.errors.list;
			if (problem !== undefined)
				throw new ExceptionDefn.Internal_Error(problem.message, problem.range);
			return found;
		},
	};
	try {
		dump(work, settings.log !== undefined, log.write);
		report(work, named);
		for (const { name, place, make } of graphs)
			Duvov_files.attempt(files, () => {
				const graph = work.find(name, () => make(model));
				Graph_file.write(files, name, graph, place, head);
			});
		if (args.local_traces) write_traces(work);
	} finally {
		log.close();
	}
	// Failures that were put aside count only now, when the other files have had their turn and
	// the log is closed.
	if (files.failures.length > 0) throw new Failure.Exit(2);
}

type work = {
	readonly files: Duvov_files.t;
	readonly args: Get_option.t;
	/** Of each file. */
	readonly head: readonly string[];
	readonly model: Export.t;
	/** Computes something, and tells meanwhile what it is. */
	readonly find: <Value>(name: string, compute: () => Value) => Value;
};

/** What the analyser knows itself. */
function dump(
	{ args, model: { reports }, find }: work,
	with_steps: boolean,
	write: Json.sink,
): void {
	if (args.names) find("names", () => reports.names(write));
	if (args.model) find("rules", () => reports.model(write));
	if (args.quarks) find("tests and changes", () => reports.quarks(write));
	// With the level "low" there is no log of steps, so this is left out even if it was asked for.
	if (args.stochastic_flow && with_steps)
		find("the flow of information", () => reports.stochastic_flow(write));
	if (args.influences)
		find("influences", () =>
			reports.influences(args.influence_map_accuracy, write),
		);
}

/** All that is no graph. */
function report(
	{ files, args, head, model, find }: work,
	named: Named_model.t,
): void {
	const parts = Report.parts(model, args, () =>
		Symmetric_sites.get_symmetric_sites(
			model.results,
			named,
			args.contact_map_accuracy,
			args.rate_convention,
		),
	).filter(({ is_wanted }) => is_wanted);
	const in_words = (): string =>
		Report.print(
			parts.flatMap(({ name, sections }) =>
				sections ? find(name, sections) : [],
			),
		);
	const in_json = (): string =>
		Report.print_json(
			parts.flatMap(({ name, objects }) => find(name, objects)),
		);
	const { report_file, level } = args;
	if (report_file !== undefined)
		Duvov_files.attempt(files, () => {
			// Only the exact ending counts: "a.json" gets objects and no head, "a.JSON" gets words
			// below the head.
			const text = report_file.endsWith(".json")
				? in_json()
				: [...head, in_words()].join("\n");
			// The text is complete before the file is written, so a part that fails leaves no half
			// of a report.
			Duvov_files.write_out_file(files, report_file, (sink) => sink(text));
		});
	else if (level !== "mute") {
		// "mute" silences only the screen; a report file is written at any level.
		const text = in_words();
		if (text !== "") files.host.print(`${text}\n`);
	}
}

function write_traces({ files, args, head, model, find }: work): void {
	const { host } = files;
	// All traces are found at once and outside of any attempt, so an error here ends the command.
	const traces = find("local traces", () =>
		model.reports.local_traces(args, (sentence) =>
			host.print_error(Model_file.print_warning(host, undefined, sentence)),
		),
	);
	const legend = args.use_macrotransitions
		? "A dashed arrow leads to the same agents, seen through fewer of their sites"
		: "An arrow leads to what a rule makes of an agent";
	for (const { title, file_name, graph } of traces)
		Duvov_files.attempt(files, () => {
			const directory = args.local_traces_directory;
			const place = Graph_file.place(files, args.format, directory, file_name);
			// Nobody was asked about it: its name depends on the model.
			const name = `what becomes of ${title}`;
			// The last argument allows another name, so that an existing file isn't lost without a
			// question.
			Graph_file.write(files, name, { graph, legend }, place, head, true);
		});
}
