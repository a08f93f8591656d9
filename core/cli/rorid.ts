/** The simulator as a command: `npm run simulate -- examples/binding.duvov -l 100`. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Counter from "../simulation/counter.ts";
import type * as Data from "../simulation/data.ts";
import * as Pattern_env from "../site_graphs/pattern_env.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import * as Cli_init from "./cli_init.ts";
import * as Common_args from "./common_args.ts";
import * as Duvov_files from "./duvov_files.ts";
import * as Model_file from "./model_file.ts";
import * as Rorid_args from "./rorid_args.ts";
import * as Run from "./run.ts";
import * as Run_cli_args from "./run_cli_args.ts";
import * as Sim_package from "./sim_package.ts";
import * as Superarg from "./superarg.ts";

const title = "Simulates models: npm run simulate -- MODEL... [OPTION...]";

/** Does what the words of the command line say. */
export async function command(
	terminal: Run.terminal,
	words: readonly string[],
): Promise<void> {
	const common = Common_args.defaults();
	const run = Run_cli_args.defaults();
	const args = Rorid_args.defaults();
	const options = [
		...Run_cli_args.options(run),
		...Rorid_args.options(args),
		...Common_args.options(terminal, common),
	];
	try {
		run.model_files = Superarg.parse(terminal, title, options, words);
		const unknown = run.model_files.find((word) => word.startsWith("-"));
		if (unknown !== undefined)
			throw new Failure.Failure(
				`There is no option ${unknown}. --help shows those that there are`,
			);
		if (run.model_files.length === 0 && !args.package_to_load)
			throw new Failure.Failure(
				"There is no model to run. --help shows how to name one",
			);
		await simulate(terminal, run, args, common);
	} catch (error) {
		if (error instanceof Failure.Exit) throw error;
		const mistakes = ExceptionDefn.all_of(error);
		for (const one of mistakes)
			terminal.print_error(explanation(terminal, one));
		if (common.backtrace && error instanceof Error)
			terminal.print_error(`${error.stack}\n`);
		throw new Failure.Exit(ExceptionDefn.is_in_text(mistakes[0]) ? 3 : 2);
	}
}

/** What went wrong, at its place in the model if it has one. */
function explanation(host: Host.t, error: unknown): string {
	if (ExceptionDefn.is_in_text(error) && !Loc.is_dummy(error.range))
		return `\n${Model_file.print_error_in_file(host, error)}`;
	const message = error instanceof Error ? error.message : String(error);
	return ExceptionDefn.is_in_text(error) || error instanceof Failure.Failure
		? `${message}\n`
		: `The simulator itself is at fault: ${message}\n--backtrace shows where.\n`;
}

async function simulate(
	terminal: Run.terminal,
	run: Run_cli_args.t,
	args: Rorid_args.t,
	{ debug_mode }: Common_args.t,
): Promise<void> {
	const compilation = await Cli_init.get_compilation(
		{ host: terminal, outputs: compiler_outputs(terminal, args) },
		run,
		args,
		args.show_rules,
	);
	const { conf, env, counter, sim_package } = compilation;
	if (args.show_rules)
		for (const rule of env.rules) {
			const text = Dezad_uzizovo.elementary_rule(env, rule, debug_mode);
			terminal.print(`${text}\n`);
		}

	const files = Duvov_files.create(terminal);
	if (run.output_directory !== undefined)
		Duvov_files.set_dir(files, run.output_directory);
	const plot_file = run.plot_file ?? conf.plot_file ?? "data.csv";
	const package_file = args.package_to_save ?? "";
	await Duvov_files.check_files_exist(files, run.batch, [
		package_file,
		plot_file,
	]);
	const save = <T>(name: string, codec: JsonUtil.codec<T>, value: T): void => {
		const channel = Duvov_files.open_out_file(files, name);
		JsonUtil.write(value, codec, channel.write);
		channel.close();
	};
	if (package_file !== "") save(package_file, Sim_package.codec, sim_package);
	if (args.domain_file !== undefined)
		save(args.domain_file, Pattern_env.codec, env.domain);

	await Run.run(terminal, files, compilation, {
		seed: args.seed ?? conf.seed ?? Random_state.make_self_init(),
		plot: { file: plot_file, legend: sim_package.legend },
		trace_file: args.trace_file ?? conf.trace_file,
		activities_file: conf.activities_file,
		inputs_file: args.log_file,
		interactive: run.interactive,
		sharing: args.sharing,
		debug_mode,
	});
	const efficiency = Counter.print_efficiency(counter);
	if (args.print_efficiency && efficiency !== "")
		terminal.print(`${efficiency}\n`);
}

/** What the compiler does is of interest only while it lasts, unless it was asked for. */
const compiler_outputs =
	(terminal: Run.terminal, { show_rules }: Rorid_args.t): Data.outputs =>
	(output) => {
		if (output.kind === "Warning")
			terminal.print_error(
				Model_file.print_warning(terminal, output.range, output.message),
			);
		if (output.kind !== "Log") return;
		if (show_rules) terminal.print(`${output.text}\n`);
		else terminal.show_progress?.(() => output.text);
	};
