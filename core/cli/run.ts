/** A run in a terminal: from the initial state to the last file and the summary. */
import type * as Host from "../dataStructures/host.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import type * as Configuration from "../simulation/configuration.ts";
import * as Counter from "../simulation/counter.ts";
import * as Rule_interpreter from "../simulation/rule_interpreter.ts";
import * as State_interpreter from "../simulation/state_interpreter.ts";
import type * as Cli_init from "./cli_init.ts";
import type * as Duvov_files from "./duvov_files.ts";
import * as Outputs from "./outputs.ts";

/** Where somebody types the command. */
export type terminal = Host.with_files & {
	/** Lets the terminal do its own work. Answers whether the user wants an end. */
	readonly pause: () => Promise<boolean>;
	/** Shows a line until other text comes; absent if nobody is watching. */
	readonly show_progress: ((line: string) => void) | undefined;
};

/** So many milliseconds pass between two looks at the terminal. */
const slice = 50;

export async function run(
	terminal: terminal,
	files: Duvov_files.t,
	{ env, conf, counter, init_l, sim_package }: Cli_init.compilation_result,
	settings: Omit<Outputs.settings, "plot"> & {
		readonly seed: number;
		readonly plot_file: string;
	},
): Promise<void> {
	const { seed, plot_file, trace_file, activities_file } = settings;
	const graph = Rule_interpreter.empty(
		trace_file !== undefined,
		Random_state.make(seed),
		env,
		counter,
	);
	const state = State_interpreter.empty(
		activities_file !== undefined,
		counter,
		env,
	);
	const outputs = Outputs.initialize(
		files,
		{ ...settings, plot: { file: plot_file, legend: sim_package.legend } },
		{
			...conf,
			seed,
			initial_time: counter.init_time,
			plot_period: counter.plot_period,
		},
		env,
		init_l,
	);
	const sink = Outputs.sink(outputs);
	const engine_settings = {
		max_null_events: conf.max_null_events,
		// The summary tells it where the run ends with it.
		report_when_stuck: conf.report_when_stuck && counter.max_time !== undefined,
	};

	let is_interrupted = false;
	let is_over = false;
	let start = performance.now();
	try {
		is_over = await State_interpreter.initialize(
			async () => {
				is_interrupted ||= await terminal.pause();
			},
			sink,
			graph,
			state,
			init_l,
		);
		start = performance.now();
		while (!is_over && !is_interrupted) {
			const end = performance.now() + slice;
			do {
				for (let i = 0; i < 100 && !is_over; i++)
					is_over = State_interpreter.one_event(
						sink,
						engine_settings,
						graph,
						state,
					);
			} while (!is_over && performance.now() < end);
			terminal.show_progress?.(progress(conf, counter));
			is_interrupted = await terminal.pause();
		}
		State_interpreter.end_of_simulation(sink, graph, state);
	} finally {
		Outputs.close(outputs, is_over ? undefined : counter.events);
	}
	const seconds = (performance.now() - start) / 1000;
	terminal.print(
		[
			reason(counter, is_over ? state.end : undefined),
			events(counter, seconds),
			`The seed was ${seed}.`,
			outputs.plot.kind === "Waiting" ? "" : `The plot is in ${plot_file}.`,
		]
			.filter((sentence) => sentence !== "")
			.join(" ") + Pp.line_break,
	);
}

function progress(conf: Configuration.t, counter: Counter.t): string {
	const events = Pp.counted(counter.events, "event");
	const done =
		Counter.time_percentage(counter) ?? Counter.event_percentage(counter);
	if (done === undefined)
		return `time ${Nbr.short_text(counter.time, 6)}, ${events}; Ctrl-C ends the run`;
	const bar = conf.progress_mark.repeat(Math.round(done * conf.progress_size));
	return `[${bar.padEnd(conf.progress_size)}] ${Math.floor(100 * done)}%, ${events}`;
}

function reason(
	counter: Counter.t,
	end: State_interpreter.end | undefined,
): string {
	const time = Nbr.short_text(counter.time, 6);
	switch (end) {
		case "Time_limit":
			return `The run reached its limit, time ${time}.`;
		case "Event_limit":
			return `The run reached its limit of ${Pp.counted(counter.events, "event")} at time ${time}.`;
		case "Intervention":
			return `An intervention stopped the run at time ${time}.`;
		case "Deadlock":
			return `The run ended at time ${time}: no rule can be applied any more.`;
		case undefined:
			return `The run was interrupted at time ${time}.`;
	}
}

function events(counter: Counter.t, seconds: number): string {
	const { stat, events, init_event } = counter;
	const productive = events - init_event;
	const speed = Math.round(productive / Math.max(seconds, 1e-3));
	const text = `It had ${Pp.counted(productive, "event")}, ${speed} a second`;
	const nulls = Counter.null_events(counter);
	if (nulls === 0) return `${text}.`;
	const causes = [
		[stat.clashing_instance, "one agent was drawn twice"],
		[stat.no_more_binary, "the agents hung together already"],
		[stat.no_more_unary, "the agents did not hang together"],
		[stat.consecutive_blocked, "the event was blocked"],
	] as const;
	const parts = causes.flatMap(([count, cause]) =>
		count > 0 ? [`${count} times ${cause}`] : [],
	);
	return `${text}, and ${Pp.counted(nulls, "null event")}: ${parts.join(Pp.comma)}.`;
}
