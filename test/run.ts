/** Runs of models written in a test. */

import * as Eval from "../core/compiler/eval.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Counter from "../core/simulation/counter.ts";
import type * as Data from "../core/simulation/data.ts";
import type * as Graph_state from "../core/simulation/graph_state.ts";
import * as Reports from "../core/simulation/reports.ts";
import * as Start from "../core/simulation/start.ts";
import * as State_interpreter from "../core/simulation/state_interpreter.ts";
import type * as Configuration from "../core/terms/configuration.ts";
import type * as Trace from "../core/trace/trace.ts";
import * as Trace_file from "../core/trace/trace_file.ts";
import { compile } from "./compile.ts";

export type run = {
	readonly graph: Graph_state.t;
	readonly state: State_interpreter.t;
	/** Everything that the run has reported so far. */
	readonly reported: Data.t[];
};

export type options = Partial<{
	readonly seed: number;
	readonly until: number;
	readonly events: number;
	readonly start: number;
	readonly period: Configuration.period;
	readonly with_trace: boolean;
	readonly with_delta_activities: boolean;
}>;

export const compiled = (text: string, start_time = 0) =>
	Eval.compile({ start_time }, compile(text));

/** The run at its first instant. */
export async function begin(
	compiled: Eval.compiled,
	{
		seed = 1,
		until: max_time,
		events: max_event,
		start: init_time,
		period: plot_period = { kind: "DT", time: 1 },
		with_trace,
		with_delta_activities,
	}: options = {},
): Promise<run> {
	const counter = Counter.create({
		init_t: init_time,
		max_time,
		max_event,
		plot_period,
		nb_rules: compiled.model.rules.length,
	});
	const reported: Data.t[] = [];
	const state = await Start.build_initial_state(
		compiled.model,
		compiled.initial_state,
		{
			counter,
			random_state: Random_state.make(seed),
			outputs: (output) => reported.push(output),
			with_trace,
			with_delta_activities,
			report_when_stuck: true,
			max_null_events: 10,
			sharing: "Compatible_patterns",
		},
		async () => {},
	);
	return { graph: state.graph, state, reported };
}

/** Goes on until the run ends by itself, at a limit, or when `is_enough` says so. */
export function go_on(
	{ state }: run,
	is_enough: () => boolean = () => false,
): void {
	do {
		if (State_interpreter.one_event(state)) return;
	} while (!is_enough());
}

export async function run(text: string, options: options = {}): Promise<run> {
	const started = await begin(await compiled(text, options.start), options);
	go_on(started);
	return started;
}

/** Everything reported of one kind. */
export const all = <kind extends Data.t["kind"]>(
	{ reported }: run,
	kind: kind,
): Extract<Data.t, { readonly kind: kind }>[] =>
	reported.filter(
		(output): output is Extract<Data.t, { readonly kind: kind }> =>
			output.kind === kind,
	);

/** What interventions have printed. */
export const printed = (run: run): string[] =>
	all(run, "Print").map(({ file_line_text }) => file_line_text);

/** The trace up to now. */
export function steps(run: run): readonly Trace.step[] {
	Reports.output_trace(run.graph);
	return all(run, "TraceSteps").flatMap(({ json }) =>
		JsonUtil.read_of_string(`[${json}]`, JsonUtil.list(Trace_file.step_codec)),
	);
}

/** The plot, line by line: the time, then the observables. */
export const lines = (run: run): number[][] =>
	all(run, "Plot").map(({ line }) =>
		line.map((value) => Nbr.to_float(value) ?? Number.NaN),
	);

/** One column of the plot; 0 is the time. */
export const column = (run: run, place: number): number[] =>
	lines(run).map((line) => line[place]);
