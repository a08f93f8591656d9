/**
 * From model files and arguments to a model that is ready to run. All tools take
 * this road.
 */
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Ast from "../grammar/ast.ts";
import * as Ast_print from "../grammar/ast_print.ts";
import * as Eval from "../grammar/eval.ts";
import * as LDuvov_compiler from "../grammar/lDuvov_compiler.ts";
import * as Model_file from "../grammar/model_file.ts";
import * as Parser3 from "../grammar/parser3.ts";
import * as Parser4 from "../grammar/parser4.ts";
import type * as Scope from "../grammar/scope.ts";
import * as Configuration from "../simulation/configuration.ts";
import * as Counter from "../simulation/counter.ts";
import type * as Data from "../simulation/data.ts";
import * as Plot from "../simulation/plot.ts";
import type * as Contact_map from "../site_graphs/contact_map.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Rorid_args from "./rorid_args.ts";
import type * as Run_cli_args from "./run_cli_args.ts";
import * as Sim_package from "./sim_package.ts";

/** Where files are read, and who is told how the compilation goes. */
export type context = {
	readonly host: Host.t;
	readonly outputs: Data.outputs;
};

const warning =
	({ outputs }: context): Scope.warning =>
	(range, message) =>
		outputs({ kind: "Warning", range, message });

// Model files

/**
 * The statements of all files, those of the first one first. What can't be read in
 * any of them is shown before the program ends.
 */
export function get_ast_from_list_of_files(
	{ host }: context,
	syntax_version: Ast.syntax_version,
	files: readonly string[],
): Ast.parsing_compil {
	const [syntax, other] =
		syntax_version === "V3" ? [Parser3, Parser4] : [Parser4, Parser3];
	let failure: Failure.Exit | undefined;
	let compil = Ast.empty_compil;
	for (const file of files.toReversed())
		try {
			compil = Model_file.compile(host, syntax.model, compil, file);
		} catch (error) {
			if (!(error instanceof Failure.Exit)) throw error;
			failure = error;
			if (other.model(host.read_file(file), file).errors.length === 0)
				host.print_error(
					syntax_version === "V3"
						? `\n${file} is in the newer syntax, which needs no "-syntax"\n`
						: `\n${file} is in the older syntax, which needs "-syntax 3"\n`,
				);
		}
	if (failure !== undefined) throw failure;
	return compil;
}

/** A model whose names are looked up, with what replaces its initial state. */
export type preprocessed_ast = {
	readonly configurations: readonly Configuration.declaration[];
	readonly ast_compiled_data: LDuvov_compiler.compiled;
	readonly legend: readonly string[];
	readonly overwrite_init:
		| readonly LDuvov_compiler.init_statement[]
		| undefined;
	readonly overwrite_t0: number | undefined;
};

export function preprocess_ast(
	context: context,
	args: Rorid_args.t,
	{ syntax_version }: Run_cli_args.t,
	ast: Ast.parsing_compil,
): preprocessed_ast {
	const ast_compiled_data = LDuvov_compiler.compil_of_ast(
		warning(context),
		syntax_version,
		args.variables,
		ast,
	);
	return {
		configurations: ast.configurations,
		ast_compiled_data,
		legend: legend(ast),
		...initial_mixture(context, args, ast_compiled_data.scope),
	};
}

/**
 * Of the file that gives the initial state, only that and its time are used. A model
 * that is compiled already has no other bonds than those `known`.
 */
function initial_mixture(
	context: context,
	{ initial_mixture }: Rorid_args.t,
	scope: Scope.t,
	known?: Contact_map.t,
): Pick<preprocessed_ast, "overwrite_init" | "overwrite_t0"> {
	if (initial_mixture === undefined)
		return { overwrite_init: undefined, overwrite_t0: undefined };
	// Snapshots are in the newer syntax, whatever the model is in.
	const text = context.host.read_file(initial_mixture);
	const is_newer = Parser4.model(text, initial_mixture).errors.length === 0;
	const { init, configurations } = get_ast_from_list_of_files(
		context,
		is_newer ? "V4" : scope.syntax_version,
		[initial_mixture],
	);
	return {
		overwrite_init: LDuvov_compiler.init_of_ast(scope, init, known),
		overwrite_t0: Configuration.parse(configurations).conf.initial_time,
	};
}

export const get_preprocessed_ast_from_cli_args = (
	context: context,
	run: Run_cli_args.t,
	args: Rorid_args.t = Rorid_args.defaults(),
): preprocessed_ast =>
	preprocess_ast(
		context,
		args,
		run,
		get_ast_from_list_of_files(context, run.syntax_version, run.model_files),
	);

// Compiled models

/** A compiled model with what this run changes in it. */
export type pack = {
	readonly sim_package: Sim_package.t;
	readonly alg_overwrite: Model.overrides;
	readonly overwrite_t0: number | undefined;
};

/** The observables as the model text has them; the time has its own column. */
const legend = ({ observables }: Ast.parsing_compil): readonly string[] =>
	observables
		.filter(
			([expr], i) => i > 0 || expr.kind !== "State" || expr.op !== "TIME_VAR",
		)
		.map(Ast_print.print_expr);

export async function get_pack_from_preprocessed_ast(
	{ outputs }: context,
	run: Run_cli_args.t,
	args: Rorid_args.t,
	compile_mode_on: boolean,
	ast: preprocessed_ast,
): Promise<pack> {
	const { configurations, ast_compiled_data, overwrite_t0 } = ast;
	const { conf } = Configuration.parse(configurations);
	const { model, has_tracking, initial_state } = await Eval.compile(
		{
			outputs,
			sharing: args.sharing,
			compile_mode_on,
			start_time: start_time(run, args, conf, overwrite_t0),
			overwrite_init: ast.overwrite_init,
			rescale_init: args.rescale,
		},
		ast_compiled_data,
	);
	const { updated_variables } = ast_compiled_data;
	return {
		sim_package: {
			configurations,
			model,
			updated_variables,
			has_tracking,
			initial_state,
			legend: ast.legend,
		},
		alg_overwrite: [],
		overwrite_t0,
	};
}

const start_time = (
	{ initial_value }: Run_cli_args.t,
	{ counts_events }: Rorid_args.t,
	{ initial_time }: Configuration.t,
	overwrite_t0: number | undefined,
): number =>
	(counts_events ? undefined : initial_value) ??
	overwrite_t0 ??
	initial_time ??
	0;

/** Everything that a run needs. */
export type compilation_result = Configuration.parsed & {
	readonly env: Model.t;
	/** The same model as it reads best, before constants were put in place. */
	readonly written: Model.t;
	readonly init_l: Eval.initial_state;
	readonly counter: Counter.t;
	/** The model before anything was computed for this run. */
	readonly sim_package: Sim_package.t;
};

export function get_compilation_from_pack(
	context: context,
	args: Rorid_args.t,
	run: Run_cli_args.t,
	{ sim_package, alg_overwrite, overwrite_t0 }: pack,
): compilation_result {
	const { configurations, has_tracking, initial_state } = sim_package;
	const parsed = Configuration.parse(configurations);
	const start = start_time(run, args, parsed.conf, overwrite_t0);
	const model = starting_at(start, sim_package.model);
	const first_event = Math.trunc(
		(args.counts_events ? run.initial_value : undefined) ??
			parsed.conf.initial_event ??
			0,
	);
	const end = limit(run, args, parsed.conf, start, first_event);
	const counter = Counter.create({
		init_t: start,
		init_e: first_event,
		max_time: end?.kind === "DT" ? end.time : undefined,
		max_event: end?.kind === "DE" ? end.events : undefined,
		plot_period: plot_period(run, args, parsed.conf, start, end),
		nb_rules: model.rules.length,
	});
	const folds_constants = run.batch && args.package_to_save === undefined;
	const written = Model.overwrite_vars(alg_overwrite, model);
	return {
		...parsed,
		story_compression: has_tracking
			? parsed.story_compression
			: Configuration.no_stories,
		env: folds_constants
			? Model.propagate_constant(
					{
						warn: warning(context),
						max_time: counter.max_time,
						max_events: counter.max_event,
						updated_vars: sim_package.updated_variables,
					},
					[],
					written,
				)
			: written,
		written,
		init_l: initial_state,
		counter,
		sim_package,
	};
}

/**
 * A single alarm waits until the run has begun. A package may be run from another
 * time on than it was compiled for.
 */
const starting_at = (start: number, model: Model.t): Model.t => ({
	...model,
	interventions: model.interventions.map((one) => {
		const [condition] = one.condition;
		if (
			one.alarm === undefined ||
			condition.kind !== "Compare" ||
			!Loc.is_annoted_with_dummy(one.condition)
		)
			return one;
		const has_begun: Primitives.bool_expr = {
			...condition,
			right: Alg_expr.float(start),
		};
		return { ...one, condition: Loc.annot_with_dummy(has_begun) };
	}),
});

function limit(
	{ limit }: Run_cli_args.t,
	{ counts_events }: Rorid_args.t,
	conf: Configuration.t,
	start: number,
	first_event: number,
): Counter.period | undefined {
	if (limit === Number.POSITIVE_INFINITY) return undefined;
	const end: Counter.period | undefined =
		limit === undefined
			? conf.limit
			: counts_events
				? { kind: "DE", events: Math.trunc(limit) }
				: { kind: "DT", time: limit };
	const refuse = (unit: string, first: number, last: number): never => {
		throw new Failure.Failure(
			`The run can't begin at ${unit} ${first} and end at ${unit} ${last}`,
		);
	};
	if (end?.kind === "DT" && end.time < start) refuse("time", start, end.time);
	if (end?.kind === "DE" && end.events < first_event)
		refuse("event", first_event, end.events);
	return end;
}

/** Without a word about it, a run has a point in every unit of time; a short one has more. */
function plot_period(
	{ plot_period }: Run_cli_args.t,
	{ counts_events }: Rorid_args.t,
	conf: Configuration.t,
	start: number,
	end: Counter.period | undefined,
): Counter.period {
	if (plot_period !== undefined)
		return counts_events
			? { kind: "DE", events: Math.ceil(plot_period) }
			: { kind: "DT", time: plot_period };
	if (conf.plot_period !== undefined) return conf.plot_period;
	if (counts_events || end?.kind === "DE") return { kind: "DE", events: 1 };
	const length = end?.kind === "DT" ? end.time - start : 0;
	const time = length > 0 ? Math.min(1, Plot.round_length(length / 100)) : 1;
	return { kind: "DT", time };
}

export const get_compilation_from_preprocessed_ast = async (
	context: context,
	run: Run_cli_args.t,
	ast: preprocessed_ast,
	args: Rorid_args.t = Rorid_args.defaults(),
	compile_mode_on = false,
): Promise<compilation_result> =>
	get_compilation_from_pack(
		context,
		args,
		run,
		await get_pack_from_preprocessed_ast(
			context,
			run,
			args,
			compile_mode_on,
			ast,
		),
	);

/** Compiles the model files, or loads a package in their place. */
export async function get_compilation(
	context: context,
	run: Run_cli_args.t,
	args: Rorid_args.t = Rorid_args.defaults(),
	compile_mode_on = false,
): Promise<compilation_result> {
	if (args.package_to_load !== "")
		return get_compilation_from_pack(
			context,
			args,
			run,
			load_package(context, run, args),
		);
	return get_compilation_from_preprocessed_ast(
		context,
		run,
		get_preprocessed_ast_from_cli_args(context, run, args),
		args,
		compile_mode_on,
	);
}

function load_package(
	context: context,
	run: Run_cli_args.t,
	args: Rorid_args.t,
): pack {
	const file = args.package_to_load;
	if (run.model_files.length > 0)
		warning(context)(
			Loc.dummy,
			`The simulation package ${file} was loaded; the model files are ignored`,
		);
	const sim_package = read_package(context, file);
	const { model } = sim_package;
	const warn = warning(context);
	const scope: Scope.t = {
		warn,
		syntax_version: run.syntax_version,
		signatures: model.domain.signatures,
		counters_info: model.domain.counters_info,
		contact_map: model.contact_map.map((sites) => [...sites]),
		tokens: model.tokens.finder,
		variables: model.algs.finder,
	};
	const { overwrite_init, overwrite_t0 } = initial_mixture(
		context,
		args,
		scope,
		model.contact_map,
	);
	const initial_state =
		overwrite_init === undefined
			? sim_package.initial_state
			: Eval.compile_inits(warn, model, overwrite_init);
	return {
		sim_package: {
			...sim_package,
			initial_state:
				args.rescale === undefined
					? initial_state
					: Eval.rescaled(args.rescale, initial_state),
		},
		alg_overwrite: args.variables.map(([name, value]) => [
			Model.num_of_alg(Loc.annot_with_dummy(name), model),
			Loc.value(Alg_expr.const(value)),
		]),
		overwrite_t0,
	};
}

function read_package({ host }: context, file: string): Sim_package.t {
	try {
		return JsonUtil.read_of_string(Sim_package.codec, host.read_file(file));
	} catch (error) {
		if (error instanceof Failure.Failure)
			host.print_error(`${error.message}\n`);
		else if (
			error instanceof Json.Syntax_error ||
			error instanceof Json.Type_error
		)
			host.print_error(
				`${file} is no simulation package of this program. ${error.message}\n`,
			);
		else throw error;
		throw new Failure.Exit(1);
	}
}
