/** A run in a terminal: from the initial state to the last file and the summary. */
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Counter from "../simulation/counter.ts";
import * as Start from "../simulation/start.ts";
import * as State_interpreter from "../simulation/state_interpreter.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import type * as Configuration from "../terms/configuration.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Cli_init from "./cli_init.ts";
import * as Dialogue from "./dialogue.ts";
import type * as Duvov_files from "./duvov_files.ts";
import * as Outputs from "./outputs.ts";
import * as Progress from "./progress.ts";

/** Where somebody types the command. */
export type terminal = Host.with_files & {
	/**
	 * Lets the terminal do its own work. Answers whether the user wants an end. Before the
	 * first call nothing has to be brought in order: then such a wish ends the program at
	 * once, whatever it is busy with.
	 */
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
	let interruptions = 0;
	const pause = async (): Promise<void> => {
		Outputs.keep(outputs);
		if ((await terminal.pause()) && ++interruptions === 2)
			throw new Failure.Exit(130);
	};
	let run: State_interpreter.t | undefined;
	let seconds = 0;
	let end_by_user: number | undefined;
	try {
		run = await Start.build_initial_state(
			env,
			init_l,
			{
				counter,
				random_state: Random_state.make(seed),
				outputs: Outputs.sink(outputs),
				with_trace: trace_file !== undefined,
				with_delta_activities: activities_file !== undefined,
				max_null_events: conf.max_null_events,
				// The summary tells it where the run ends with it.
				report_when_stuck:
					conf.report_when_stuck && counter.max_time !== undefined,
				sharing: settings.sharing,
			},
			pause,
		);
		await pause();
		if (run.end === undefined)
			seconds = await go_on(terminal, outputs, conf, run, {
				is_interactive: settings.interactive,
				is_paused: settings.interactive || interruptions > 0,
			});
		if (run.end === undefined) end_by_user = State_interpreter.next_moment(run);
	} finally {
		try {
			// After a failure, too: it doesn't take away what was recorded before.
			if (run !== undefined) State_interpreter.end_of_simulation(run);
		} finally {
			Outputs.close(outputs, counter, end_by_user);
		}
	}
	const plot = Outputs.plot_place(outputs);
	for (const line of [
		Progress.reason(counter, run),
		Progress.events(counter, seconds),
		Pp.words(
			`The seed was ${seed}.`,
			Pp.option(plot, (place) => `The plot is in ${place}.`),
		),
	])
		terminal.print(line + Pp.line_break);
	if (files.failures.length > 0) throw files.failures[0];
}

/** Runs until an end comes or the user makes one. Answers how many seconds that took. */
async function go_on(
	terminal: terminal,
	outputs: Outputs.t,
	conf: Configuration.t,
	run: State_interpreter.t,
	{
		is_interactive,
		is_paused,
	}: { is_interactive: boolean; is_paused: boolean },
): Promise<number> {
	let until: Primitives.bool_expr | undefined;
	let seconds = 0;
	for (let pauses = is_paused; ; ) {
		if (pauses) {
			if (!is_interactive) return seconds;
			const answer = await Dialogue.ask(terminal, outputs, run);
			if (answer.kind === "End") return seconds;
			until = answer.until;
		}
		const start = performance.now();
		const outcome = State_interpreter.run_slice(run, slice, until);
		seconds += (performance.now() - start) / 1000;
		if (outcome === "Over") return seconds;
		Outputs.keep(outputs);
		terminal.show_progress?.((columns) =>
			Progress.line(columns, conf, run.graph.counter, seconds, is_interactive),
		);
		pauses = (await terminal.pause()) || outcome === "Reached";
	}
}
