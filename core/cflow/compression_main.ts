/** A run of the story compressor: what is told about each observation of a trace. */
import type * as Story_json from "../api/story_json.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Exception from "../error_handlers/exception.ts";
import * as Graph_loggers_sig from "../logging/graph_loggers_sig.ts";
import type * as Configuration from "../terms/configuration.ts";
import * as Causal from "./causal.ts";
import type * as Cflow_handler from "./cflow_handler.ts";
import * as Dag from "./dag.ts";
import type * as Duvov_instantiation from "./duvov_instantiation.ts";
import * as Po_cut from "./po_cut.ts";
import * as Story_trace from "./story_trace.ts";
import * as Utilities from "./utilities.ts";
import * as Utilities_expert from "./utilities_expert.ts";

/**
 * The graph of a larger story is sent only to those who ask for it, and so are those of
 * all stories after the first ones: together they would fill the memory of a page.
 */
const largest_sent = 1000;
const most_sent = 200;

/** Least milliseconds between two messages about the progress. */
const progress_period = 100;

const how_to_observe =
	"The trace has no observations, so there is nothing to tell. An intervention in the model makes them: %mod: [E] = 0 do $TRACK A(x[_]) [true];";

/** Sends the stories as they are found, and adds them to the table. */
export async function compress_and_print(
	context: Cflow_handler.context,
	run: Duvov_instantiation.run,
	modes: Configuration.story_compression,
	table: Dag.table,
): Promise<void> {
	const { observations, trace } = run;
	const log = (text: string): void =>
		context.send_message({ kind: "Phase", phase: "inprogress", text });
	if (observations.length === 0) {
		log(how_to_observe);
		return;
	}
	log(
		`${Pp.counted(trace.events.size, "event")}, of which ${Pp.counted(observations.length, "observation")}`,
	);
	const whole = Utilities.of_run(run);
	// Computed once for the whole trace and reused for each causal story: a causal past holds the
	// whole past of its events, so their depths, and with them their shares, are the same there.
	const outlines = Dag.outlines(table, trace, whole.causes);
	const search = { whole, outlines, table, modes };
	// Lets the first report through, whatever the clock says.
	let reported = Number.NEGATIVE_INFINITY;
	const report = (done: number): void => {
		const now = performance.now();
		// The last report is sent even within the period, so that the progress ends at the total.
		// If 5 observations take 30 milliseconds in all, only 0 and 5 are sent.
		if (now - reported < progress_period && done < observations.length) return;
		reported = now;
		context.send_message({
			kind: "Progress",
			progress: { bool: "events", current: done, total: observations.length },
		});
	};
	report(0);
	await Utilities_expert.fold_over_the_causal_past_of_observables(
		context,
		observations,
		(observation, place) => {
			// Errors from here on belong to this observation; without the count, those of earlier
			// ones would be told again under its label.
			const problems = context.errors.list.length;
			try {
				tell(context, search, observation);
			} catch (error) {
				// A failure ends only this observation. Stories of it that were sent before stay
				// sent, and the next observation has its turn.
				Exception.warn(context, `There is no story. ${error}`);
			}
			for (const { message } of context.errors.list.slice(problems)) {
				const { text } = Story_trace.label(trace, observation.event);
				log(
					`${text}, observed at event ${observation.info.story_event}: ${message}`,
				);
			}
			report(place + 1);
		},
	);
}

type search = {
	readonly whole: Utilities.t;
	/** Of the events of the whole trace. */
	readonly outlines: Int32Array;
	readonly table: Dag.table;
	readonly modes: Configuration.story_compression;
};

/** Sends the stories of one observation. */
function tell(
	context: Cflow_handler.context,
	{ whole, outlines, table, modes }: search,
	{ event, info }: Duvov_instantiation.observation,
): void {
	const { causes, run } = whole;
	const send = (story_mode: Story_json.story_mode, story: Dag.candidate) =>
		context.send_message({
			kind: "Story",
			compression: {
				log_info: [info],
				story_mode,
				story: announced(table, story),
			},
		});
	// Here events of the past may be gone, which can shorten the way to those that remain. The
	// shares of the whole trace would then be wrong, so they are computed from this trace alone.
	const part = (trace: Story_trace.t): Dag.candidate => ({
		size: trace.events.size,
		outline: Dag.outline(
			Dag.outlines(table, trace, Causal.relate(trace, false).causes),
		),
		trace: () => trace,
	});

	const past = Po_cut.cut(causes, event);
	const causal = (): Dag.candidate => ({
		size: past.length,
		outline: Dag.outline(past.map((one) => outlines[one])),
		// Runs only when the graph is needed, to send it or to compare it with a story of equal
		// outline and size.
		trace: () => Story_trace.select(run.trace, Po_cut.cut(causes, event)),
	});
	if (modes.none) send("Causal", causal());
	if (!modes.weak && !modes.strong) return;
	// The strong story is made from the weak one, so this is needed for either mode. Where it
	// gives nothing, the causal story is sent in its place.
	const needed = Utilities.weakly_compress(context, whole, past);
	if (modes.weak) send("Weak", needed === undefined ? causal() : part(needed));
	if (modes.strong)
		send(
			"Strong",
			needed === undefined
				? causal()
				: part(Utilities.strongly_compress(needed)),
		);
}

function announced(
	table: Dag.table,
	candidate: Dag.candidate,
): Story_json.story {
	// Has to be read before the story is added. With 7 known stories, a new one gets id 7, while a
	// match has an id from 0 to 6.
	const known = table.stories.length;
	const story = Dag.add_story(table, candidate);
	const { id, size } = story;
	if (id < known) return { kind: "Same_as", id };
	// Ids begin at 0, so story 199 is the last that can bring its graph, and a size of exactly
	// 1000 is still sent.
	const graph =
		size > largest_sent || id >= most_sent
			? Graph_loggers_sig.empty
			: Dag.print(Dag.graph_of_story(story));
	return { kind: "New", id, size, graph };
}
