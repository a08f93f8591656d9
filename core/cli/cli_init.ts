/**
 * From model files and arguments to a model that is ready to run. All tools take
 * this road.
 */

import * as Compiled_interventions from "../compiler/compiled_interventions.ts";
import * as Eval from "../compiler/eval.ts";
import * as LDuvov_compiler from "../compiler/lDuvov_compiler.ts";
import * as Mistakes from "../compiler/mistakes.ts";
import * as Named_model from "../compiler/named_model.ts";
import * as Scope from "../compiler/scope.ts";
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Ast from "../grammar/ast.ts";
import * as Model_text from "../grammar/model_text.ts";
import type * as Counter from "../simulation/counter.ts";
import type * as Data from "../simulation/data.ts";
import * as Schedule from "../simulation/schedule.ts";
import type * as Contact_map from "../site_graphs/contact_map.ts";
import * as Pattern_pre_env from "../site_graphs/pattern_pre_env.ts";
import * as Configuration from "../terms/configuration.ts";
import * as Model from "../terms/model.ts";
import * as Model_file from "./model_file.ts";
import type * as Rorid_args from "./rorid_args.ts";
import type * as Run_cli_args from "./run_cli_args.ts";
import * as Sim_package from "./sim_package.ts";

/** Where files are read, and who is told how the compilation goes. */
type context = {
	readonly host: Host.t;
	readonly outputs: Data.outputs;
};

/** Everything that a run needs. */
export type compilation_result = Configuration.parsed & {
	readonly env: Model.t;
	/** The same model as it reads best, before constants were put in place. */
	readonly written: Model.t;
	readonly init_l: Model.initial_state;
	readonly counter: Counter.t;
	/** The model before anything was computed for this run. */
	readonly sim_package: Sim_package.t;
};

/** Compiles the model files, or loads a package in their place. */
export const get_compilation = async (
	context: context,
	run: Run_cli_args.t,
	args: Rorid_args.t,
): Promise<compilation_result> =>
	args.package_to_load
		? get_compilation_from_package(context, run, args, args.package_to_load)
		: get_compilation_from_preprocessed_ast(
				context,
				run,
				get_preprocessed_ast_from_cli_args(context, run, args),
				args,
			);

// Model files

/** What a file says that gives the initial state in the place of the model. */
type initial_mixture = {
	readonly overwrite_init: readonly LDuvov_compiler.init_statement[];
	readonly overwrite_t0: number | undefined;
};

/** A model whose names are looked up, and the file with its initial state. */
type preprocessed_ast = {
	readonly named: Named_model.t;
	readonly initial_mixture: initial_mixture | undefined;
};

function get_preprocessed_ast_from_cli_args(
	context: context,
	{ syntax_version, model_files }: Run_cli_args.t,
	args: Rorid_args.t,
): preprocessed_ast {
	const named = Named_model.of_ast(
		get_ast_from_list_of_files(context, syntax_version, model_files),
		Scope.reported(context.outputs),
		syntax_version,
		args.variables,
	);
	return {
		named,
		initial_mixture: read_initial_mixture(
			context,
			args,
			named.scope,
			named.mistakes,
		),
	};
}

/**
 * The statements of all files, those of the first one first. What can't be read in
 * any of them is shown before the program ends.
 */
export function get_ast_from_list_of_files(
	{ host }: context,
	syntax_version: Ast.syntax_version,
	files: readonly string[],
): Ast.parsing_compil {
	const twice = files.find((name, i) => files.indexOf(name) !== i);
	if (twice !== undefined)
		throw new Failure.Failure(
			`${twice} is named twice, and has to be read once`,
		);
	let failure: Failure.Exit | undefined;
	let compil = Ast.empty_compil;
	for (const name of files.toReversed())
		try {
			compil = Model_file.compile(host, compil, name, syntax_version);
		} catch (error) {
			if (!(error instanceof Failure.Exit)) throw error;
			failure = error;
			const file = { name, text: host.read_file(name) };
			if (Model_text.is_in(file, syntax_version === "V3" ? "V4" : "V3"))
				host.print_error(
					syntax_version === "V3"
						? `\n${name} is in the newer syntax, which needs no "-syntax"\n`
						: `\n${name} is in the older syntax, which needs "-syntax 3"\n`,
				);
		}
	if (failure !== undefined) throw failure;
	return compil;
}

/** A model that is compiled already has no other bonds than those `known`. */
function read_initial_mixture(
	context: context,
	{ initial_mixture: name }: Rorid_args.t,
	scope: Scope.t,
	mistakes: Mistakes.t,
	known?: Contact_map.t,
): initial_mixture | undefined {
	if (name === undefined) return undefined;
	// Snapshots are in the newer syntax, whatever the model is in.
	const is_older =
		scope.syntax_version === "V3" &&
		!Model_text.is_in({ name, text: context.host.read_file(name) }, "V4");
	const { init, configurations } = get_ast_from_list_of_files(
		context,
		is_older ? "V3" : "V4",
		[name],
	);
	return {
		overwrite_init: Mistakes.each(mistakes, init, (statement) =>
			LDuvov_compiler.init_of_ast(scope, statement, known),
		),
		overwrite_t0: Configuration.parse(configurations).conf.initial_time,
	};
}

async function get_compilation_from_preprocessed_ast(
	context: context,
	run: Run_cli_args.t,
	{ named, initial_mixture }: preprocessed_ast,
	args: Rorid_args.t,
): Promise<compilation_result> {
	const { configurations, updated_variables, legend } = named;
	const { conf } = Configuration.parse(configurations);
	const start = Schedule.start_time(
		{ ...run, ...args },
		conf,
		initial_mixture?.overwrite_t0,
	);
	const { model, has_tracking, initial_state } = await Eval.compile(
		{
			outputs: context.outputs,
			sharing: args.sharing,
			compile_mode_on: args.show_rules,
			start_time: start,
			overwrite_init: initial_mixture?.overwrite_init,
			rescale_init: args.rescale,
		},
		named,
	);
	return ready_to_run(context, run, args, start, model, {
		configurations,
		model,
		updated_variables,
		has_tracking,
		initial_state,
		legend,
	});
}

// Packages

function get_compilation_from_package(
	context: context,
	run: Run_cli_args.t,
	args: Rorid_args.t,
	file: string,
): compilation_result {
	const warn = Scope.reported(context.outputs);
	if (run.model_files.length > 0)
		warn(
			Loc.dummy,
			`The simulation package ${file} was loaded; the model files are ignored`,
		);
	const saved = Sim_package.read(context.host, file);
	const { model } = saved;
	const mistakes = Mistakes.none();
	const initial_mixture = read_initial_mixture(
		context,
		args,
		Scope.of_model(warn, run.syntax_version, model),
		mistakes,
		model.contact_map,
	);
	const initial_state =
		initial_mixture === undefined
			? saved.initial_state
			: Eval.replaced(
					saved.initial_state,
					Eval.compile_inits(
						{
							mistakes,
							warn,
							pre_env: Pattern_pre_env.of_env(model.domain),
							contact_map: model.contact_map,
						},
						model.algs,
						initial_mixture.overwrite_init,
					),
				);
	Mistakes.refuse(mistakes);
	const alg_overwrite: Model.overrides = args.variables.map(([name, value]) => [
		Model.num_of_alg(model, Loc.annot_with_dummy(name)),
		{ kind: "Const", value },
	]);
	const { conf } = Configuration.parse(saved.configurations);
	const start = Schedule.start_time(
		{ ...run, ...args },
		conf,
		initial_mixture?.overwrite_t0,
	);
	return ready_to_run(
		context,
		run,
		args,
		start,
		Model.overwrite_vars(
			Compiled_interventions.starting_at(model, start),
			alg_overwrite,
		),
		{ ...saved, initial_state: Eval.rescaled(initial_state, args.rescale) },
	);
}

// Ready to run

/** `written` is the model of the package as this run begins with it. */
function ready_to_run(
	{ outputs }: context,
	run: Run_cli_args.t,
	args: Rorid_args.t,
	start: number,
	written: Model.t,
	sim_package: Sim_package.t,
): compilation_result {
	const parsed = Configuration.parse(sim_package.configurations);
	const { conf, story_compression } = parsed;
	const rules = written.rules.length;
	const counter = Schedule.counter({ ...run, ...args }, conf, start, rules);
	const folds_constants = run.batch && args.package_to_save === undefined;
	return {
		...parsed,
		story_compression: sim_package.has_tracking
			? story_compression
			: Configuration.no_stories,
		env: folds_constants
			? Model.propagate_constant(
					written,
					{
						warn: Scope.reported(outputs),
						max_time: counter.max_time,
						max_events: counter.max_event,
						updated_vars: sim_package.updated_variables,
					},
					[],
				)
			: written,
		written,
		init_l: sim_package.initial_state,
		counter,
		sim_package,
	};
}
