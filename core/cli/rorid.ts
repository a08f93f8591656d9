/** The simulator as a command: `npm run simulate -- examples/binding.duvov -l 100`. */
import * as Failure from "../dataStructures/failure.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Counter from "../simulation/counter.ts";
import type * as Data from "../simulation/data.ts";
import * as Pattern_env from "../site_graphs/pattern_env.ts";
import type * as Configuration from "../terms/configuration.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import * as Cli_init from "./cli_init.ts";
import * as Command from "./command.ts";
import * as Duvov_files from "./duvov_files.ts";
import * as Model_file from "./model_file.ts";
import * as Named_files from "./named_files.ts";
import * as Rorid_args from "./rorid_args.ts";
import * as Run from "./run.ts";
import * as Run_cli_args from "./run_cli_args.ts";
import * as Sim_package from "./sim_package.ts";

/** Tells the stories that a model asks for, from the trace of its run. */
export type tell_stories = (
	terminal: Run.terminal,
	files: Duvov_files.t,
	trace: string,
	asked: Configuration.parsed,
) => Promise<void>;

/** Does what the words of the command line say. */
export function command(
	host: Run.terminal,
	words: readonly string[],
	kept_by_npm: readonly string[] = [],
	tell_stories: tell_stories = async () => {},
): Promise<void> {
	// The options write into these two records while the words are read, and `act` finds the
	// values there afterwards. They are made anew for each call, so one command leaves nothing to
	// the next.
	const run = Run_cli_args.defaults();
	const args = Rorid_args.defaults();
	return Command.run(
		host,
		{
			title: "Simulates models: npm run simulate -- MODEL... [OPTION...]",
			example: "npm run simulate -- MODEL -l 100",
			options: (terminal, common) => [
				...Run_cli_args.options(run),
				...Rorid_args.options(terminal, common, args),
			],
			act: async (terminal, model_files) => {
				run.model_files = model_files;
				// A saved package stands in for the model files, so either of them is enough.
				if (model_files.length === 0 && !args.package_to_load)
					throw new Failure.Failure(
						"There is no model to run. --help shows how to name one",
					);
				await simulate(terminal, run, args, tell_stories);
			},
		},
		words,
		kept_by_npm,
	);
}

/**
 * The order matters: names are settled and checked first, then the package and the domain are
 * saved, then the model runs, and only then are stories told from its trace.
 */
async function simulate(
	terminal: Run.terminal,
	run: Run_cli_args.t,
	args: Rorid_args.t,
	tell_stories: tell_stories,
): Promise<void> {
	const compilation = await Cli_init.get_compilation(
		{ host: terminal, outputs: compiler_outputs(terminal, args) },
		run,
		args,
	);
	const { conf, env, counter, sim_package } = compilation;
	// Shown before the checks of file names, so the rules can be read even if one of these fails.
	if (args.show_rules)
		for (const rule of env.rules) {
			const text = Dezad_uzizovo.elementary_rule(env, rule, args.debug_mode);
			terminal.print(`${text}\n`);
		}

	// These are the files that are read, not written. A loaded package takes the place of the
	// model files in this list.
	const files = Duvov_files.create(terminal, [
		...(args.package_to_load ? [args.package_to_load] : run.model_files),
		...(args.initial_mixture === undefined ? [] : [args.initial_mixture]),
	]);
	// Must come before the next check, which judges the names of the model by the output
	// directory.
	if (run.output_directory !== undefined)
		Duvov_files.set_dir(files, run.output_directory);
	Named_files.check_model(files, sim_package);
	// Only a plot that the command line asks for is refused. Where the name comes from the model
	// or is the default, a model without observables runs all the same.
	if (run.plot_file !== undefined && sim_package.legend.length === 0)
		throw new Failure.Failure(
			`There is nothing to plot in ${run.plot_file}: the model has neither %plot: nor %obs:`,
		);
	// The command line goes before the model, and the model before the default.
	const plot_file = run.plot_file ?? conf.plot_file ?? "data.csv";
	const trace_file = args.trace_file ?? conf.trace_file;
	const { activities_file } = conf;
	const { story_compression } = compilation;
	// One kind of compression that is switched on is enough to ask for stories.
	const has_stories = Object.values(story_compression).includes(true);
	// Refused now and not after the run, when the time for it would already be spent.
	if (has_stories && trace_file === undefined)
		throw new Failure.Failure(
			"The model asks for stories. They need a trace: -trace FILE keeps one",
		);
	// An empty name means that the file isn't wanted; `save` passes over it.
	const { package_to_save = "", domain_file = "" } = args;
	// All these names are looked at before the first of them is written, so a refusal here comes
	// before any change to them.
	await Duvov_files.check_files_exist(files, run.batch, [
		package_to_save,
		plot_file,
		trace_file ?? "",
		activities_file ?? "",
		domain_file,
	]);
	// The type parameter ties the codec to the value, so that a package can't be written with the
	// codec of a domain.
	const save = <T>(name: string, codec: JsonUtil.codec<T>, value: T): void => {
		if (name !== "")
			Duvov_files.write_out_file(files, name, (sink) =>
				JsonUtil.write(value, codec, sink),
			);
	};
	save(package_to_save, Sim_package.codec, sim_package);
	save(domain_file, Pattern_env.codec, env.domain);

	await Run.run(terminal, files, compilation, {
		seed: args.seed ?? conf.seed ?? Random_state.make_self_init(),
		plot: { file: plot_file, legend: sim_package.legend },
		trace_file,
		activities_file,
		inputs_file: inputs_file(files, args, plot_file),
		interactive: run.interactive,
		sharing: args.sharing,
		debug_mode: args.debug_mode,
	});
	// The refusal above has already ruled out stories without a trace; the second condition tells
	// the type checker so.
	if (has_stories && trace_file !== undefined) {
		const trace = Duvov_files.path(files, trace_file);
		await tell_stories(terminal, files, trace, compilation);
	}
	const efficiency = Counter.print_efficiency(counter);
	if (args.print_efficiency && efficiency !== "")
		terminal.print(`${efficiency}\n`);
}

/** Beside the plot, unless it has a name of its own. */
function inputs_file(
	files: Duvov_files.t,
	{ log_file }: Rorid_args.t,
	plot_file: string,
): string | undefined {
	// With "--no-log" the name is undefined, which differs from the default too, and it is handed
	// back as it is. Giving the default name outright counts as giving none.
	const is_named = log_file !== Rorid_args.defaults().log_file;
	// A plot that goes to a stream has no directory in which another file could lie beside it, so
	// the log keeps its plain name.
	const plot = files.host.kind_of(Duvov_files.path(files, plot_file));
	return log_file === undefined || is_named || plot === "stream"
		? log_file
		: Duvov_files.beside(plot_file, log_file);
}

/** What the compiler does is of interest only while it lasts, unless it was asked for. */
const compiler_outputs =
	(terminal: Run.terminal, { show_rules }: Rorid_args.t): Data.outputs =>
	(output) => {
		// Warnings are shown in either case; of the rest, only the log lines are of use here.
		Model_file.show_warnings(terminal)(output);
		if (output.kind !== "Log") return;
		// Asked for, the lines stay on the terminal. Otherwise they are handed over as progress,
		// and a terminal that shows none drops them.
		if (show_rules) terminal.print(`${output.text}\n`);
		else terminal.show_progress?.(() => output.text);
	};
