/** A run in a terminal: from the initial state to the last file and the summary. */
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Counter from "../simulation/counter.ts";
import type * as Data from "../simulation/data.ts";
import * as Graph_state from "../simulation/graph_state.ts";
import * as Start from "../simulation/start.ts";
import * as State_interpreter from "../simulation/state_interpreter.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import type * as Configuration from "../terms/configuration.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Cli_init from "./cli_init.ts";
import * as Dialogue from "./dialogue.ts";
import * as Duvov_files from "./duvov_files.ts";
import * as Outputs from "./outputs.ts";
import * as Progress from "./progress.ts";

/** Where somebody types the command. */
export type terminal = Host.with_files & {
	/** Lets the terminal do its own work. Answers whether the user wants an end. */
	readonly pause: () => Promise<boolean>;
	/**
	 * Shows a line, made for so many columns, until other text comes; absent if nobody
	 * is watching.
	 */
	readonly show_progress:
		| ((line: (columns: number) => string) => void)
		| undefined;
};

/** So many milliseconds pass between two looks at the terminal. */
const slice = 50;

type settings = Outputs.settings & {
	readonly seed: number;
	/** Whether the user is asked what to do, at the start and at every Ctrl-C. */
	readonly interactive: boolean;
	readonly sharing: Pattern.sharing_level;
};

export async function run(
	terminal: terminal,
	files: Duvov_files.t,
	compilation: Cli_init.compilation_result,
	settings: settings,
): Promise<void> {
	const { env, written, conf, counter, init_l } = compilation;
	const { seed, trace_file, activities_file } = settings;
	const outputs = Outputs.initialize(
		files,
		settings,
		{
			...conf,
			seed,
			initial_time: counter.init_time,
			plot_period: counter.plot_period,
			limit: Counter.limit(counter),
			initial_event: counter.init_event || undefined,
		},
		written,
		init_l,
	);
	const sink = Outputs.sink(outputs);
	let interruptions = 0;
	let started: Start.t | undefined;
	let seconds = 0;
	let end_by_user: number | undefined;
	try {
		started = await Start.build_initial_state(
			async () => {
				if ((await terminal.pause()) && ++interruptions === 2)
					throw new Failure.Exit(130);
			},
			sink,
			env,
			init_l,
			counter,
			Random_state.make(seed),
			{
				with_trace: trace_file !== undefined,
				with_delta_activities: activities_file !== undefined,
			},
		);
		const is_paused = settings.interactive || interruptions > 0;
		if (!started.is_stopped)
			seconds = await go_on(
				terminal,
				outputs,
				conf,
				settings,
				started,
				is_paused,
			);
		const { graph, state } = started;
		if (state.end === undefined)
			end_by_user = State_interpreter.next_moment(graph, state);
	} finally {
		try {
			// After a failure, too: it doesn't take away what was recorded before.
			if (started !== undefined)
				State_interpreter.end_of_simulation(sink, started.graph, started.state);
		} finally {
			Outputs.close(outputs, counter, end_by_user);
		}
	}
	const plot =
		outputs.plot.kind === "Waiting"
			? ""
			: `The plot is in ${Duvov_files.path(files, settings.plot.file)}.`;
	for (const line of [
		Progress.reason(counter, started.state.end),
		Progress.events(counter, seconds),
		Pp.words(`The seed was ${seed}.`, plot),
	])
		terminal.print(line + Pp.line_break);
	if (files.failures.length > 0) throw files.failures[0];
}

/** Runs until an end comes or the user makes one. Answers how many seconds that took. */
async function go_on(
	terminal: terminal,
	outputs: Outputs.t,
	conf: Configuration.t,
	{ interactive, sharing }: settings,
	{ graph, state }: Start.t,
	is_paused: boolean,
): Promise<number> {
	const { counter } = graph;
	const sink = Outputs.sink(outputs);
	const engine_settings = {
		max_null_events: conf.max_null_events,
		// The summary tells it where the run ends with it.
		report_when_stuck: conf.report_when_stuck && counter.max_time !== undefined,
	};
	let until: Primitives.bool_expr | undefined;
	let seconds = 0;
	for (;;) {
		if (is_paused) {
			if (!interactive) return seconds;
			const answer = await Dialogue.ask(
				terminal,
				outputs,
				{ outputs: sink, sharing, syntax_version: "V4" },
				graph,
				state,
			);
			if (answer.kind === "End") return seconds;
			until = answer.until;
		}
		const start = performance.now();
		const outcome = run_slice(sink, engine_settings, graph, state, until);
		seconds += (performance.now() - start) / 1000;
		if (outcome === "Over") return seconds;
		terminal.show_progress?.((columns) =>
			Progress.line(columns, conf, counter, seconds, interactive),
		);
		is_paused = (await terminal.pause()) || outcome === "Reached";
	}
}

/** Runs until the terminal wants to be looked at again, or something has happened. */
function run_slice(
	outputs: Data.outputs,
	settings: State_interpreter.settings,
	graph: Graph_state.t,
	state: State_interpreter.t,
	until: Primitives.bool_expr | undefined,
): "Over" | "Reached" | "Slice" {
	const end = performance.now() + slice;
	do {
		// Looking at the clock takes longer than an event.
		for (let i = 0; i < 100; i++) {
			if (State_interpreter.one_event(outputs, settings, graph, state))
				return "Over";
			if (until !== undefined && Graph_state.value_bool(graph, until))
				return "Reached";
		}
	} while (performance.now() < end);
	return "Slice";
}
