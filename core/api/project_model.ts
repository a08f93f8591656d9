/** The model of a project, from its syntax tree to where runs can start. */
import * as Eval from "../compiler/eval.ts";
import * as Named_model from "../compiler/named_model.ts";
import * as Scope from "../compiler/scope.ts";
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import * as Schedule from "../simulation/schedule.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Configuration from "../terms/configuration.ts";
import type * as Api_types_j from "./api_types_j.ts";

/** No run changes it. */
export type t = Eval.compiled & {
	readonly sharing: Pattern.sharing_level;
	readonly conf: Configuration.t;
	/** The observables as the model text has them. */
	readonly legend: readonly string[];
	readonly description: Api_types_j.simulation_model;
};

/** Compiles the model, or tells all its mistakes and warnings. */
export async function parse(
	{
		pattern_sharing: sharing,
		ast,
		variable_overwritten,
	}: Api_types_j.project_parse,
	pause: () => Promise<void>,
): Promise<Result_util.t<t>> {
	const warnings: Result_util.message[] = [];
	const outputs: Scope.outputs = (output) => {
		if (output.kind === "Warning")
			warnings.push({
				severity: "warning",
				text: output.message,
				...(output.range && { range: output.range }),
			});
	};
	try {
		const named = Named_model.of_ast(
			ast,
			Scope.reported(outputs),
			"V4",
			variable_overwritten,
		);
		await pause();
		const { conf } = Configuration.parse(named.configurations);
		const start_time = Schedule.start_time({}, conf);
		// Refuses a run that would end before it begins.
		Schedule.counter({}, conf, start_time, 0);
		const compiled = await Eval.compile(
			{ outputs, pause, sharing, start_time },
			named,
		);
		return Result_util.ok({
			...compiled,
			sharing,
			conf,
			legend: named.legend,
			description: { warnings, ...proposals(conf) },
		});
	} catch (error) {
		const mistakes = ExceptionDefn.all_of(error);
		return Result_util.error([
			...mistakes.map(Result_util.message_of_exception),
			...warnings,
		]);
	}
}

/** What the model says of its runs, for whoever starts one. */
function proposals(
	conf: Configuration.t,
): Omit<Api_types_j.simulation_model, "warnings"> {
	const { limit, plot_period, seed } = conf;
	return {
		plot_period: plot_period?.kind === "DT" ? plot_period.time : undefined,
		pause_condition:
			limit &&
			(limit.kind === "DT" ? `[T] > ${limit.time}` : `[E] > ${limit.events}`),
		seed,
	};
}
