/** The story compressor as a command: `npm run stories -- trace.json`. */
import type * as Story_json from "../api/story_json.ts";
import * as Command from "../cli/command.ts";
import * as Common_args from "../cli/common_args.ts";
import * as Duvov_files from "../cli/duvov_files.ts";
import type * as Rorid from "../cli/rorid.ts";
import type * as Run from "../cli/run.ts";
import * as Superarg from "../cli/superarg.ts";
import * as Values from "../cli/values.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as Json from "../dataStructures/json.ts";
import * as List_util from "../dataStructures/list_util.ts";
import * as Exception from "../error_handlers/exception.ts";
import type * as Configuration from "../terms/configuration.ts";
import * as Trace_file from "../trace/trace_file.ts";
import * as Compression_main from "./compression_main.ts";
import * as Dag from "./dag.ts";
import * as Duvov_instantiation from "./duvov_instantiation.ts";
import * as Story_printing from "./story_printing.ts";

/**
 * Reads a trace, has its observations compressed into stories and writes these to files, kind by
 * kind. The words of the command line land in one mutable object: the options are tied to it, and
 * act reads it once they are parsed. A run that asks for stories itself comes in through
 * tell_of_run, with the settings of its configuration. Both ways meet in tell, which gathers what
 * compression reports by message and writes files only after compression has ended.
 */
type args = Configuration.story_compression & {
	format: Configuration.story_format;
	/** The first part of the names of all files. */
	file: string;
	directory: string | undefined;
};

const formats = new Map<string, Configuration.story_format>([
	["html", "html"],
	["dot", "dot"],
	["json", "json"],
]);

/**
 * The options hand nothing back: their values go straight into the members of args that they name.
 * It has to be the very object that act reads later, as a copy would leave the defaults in force.
 */
const options = (
	common: Common_args.t,
	args: args,
): readonly Superarg.option[] =>
	Superarg.table(
		[
			Common_args.output,
			[
				"--causal",
				Values.flag(Values.member(args, "none")),
				"Everything that led to an observation",
			],
			[
				"--weak",
				Values.flag(Values.member(args, "weak")),
				"What of that was needed; --no-weak leaves it out",
			],
			[
				"--strong",
				Values.flag(Values.member(args, "strong")),
				"The same if agents of one kind could stand in for each other",
			],
			[
				"-format",
				Values.choice(
					"FORMAT",
					Values.member(args, "format"),
					formats,
					"Unrecognized format (html, dot or json): ",
				),
				"html for a browser, dot or json for other programs (html)",
			],
			[
				"-o",
				Values.text("NAME", Values.member(args, "file")),
				"How the names of the files begin (stories)",
			],
			[
				"-d",
				Values.text("DIRECTORY", Values.member(args, "directory")),
				"Where all files go",
			],
		],
		[Common_args.debug_mode, Common_args.show_backtrace(common)],
	);

/** Does what the words of the command line say. */
export function command(
	host: Run.terminal,
	words: readonly string[],
	kept_by_npm: readonly string[] = [],
): Promise<void> {
	// Made anew for each call, so that no setting passes from one command to the next. Without
	// options, weak and strong stories are written as html and causal ones are left out.
	const args: args = {
		none: false,
		weak: true,
		strong: true,
		format: "html",
		file: "stories",
		directory: undefined,
	};
	return Command.run(
		host,
		{
			title:
				"Tells what led to the observations of a run: npm run stories -- TRACE [OPTION...]",
			example: "npm run stories -- TRACE -format dot",
			options: (_, common) => options(common, args),
			act: async (terminal, traces) => {
				if (traces.length !== 1)
					throw new Failure.Failure(
						"One trace is needed. The simulator writes it with -trace FILE",
					);
				const files = Duvov_files.create(terminal, traces);
				// The names of the files are built from this object, so it must be complete before
				// tell starts to write.
				files.story_file = args.file;
				if (args.directory !== undefined)
					Duvov_files.set_dir(files, args.directory);
				// args has the compression modes among its members and can stand for them as it
				// is.
				await tell(terminal, files, traces[0], args.format, args);
			},
		},
		words,
		kept_by_npm,
	);
}

/** For models that ask for stories themselves. */
export const tell_of_run: Rorid.tell_stories = (
	terminal,
	files,
	trace,
	{ story_compression, story_file, story_format },
) => {
	files.story_file = story_file;
	return tell(terminal, files, trace, story_format, story_compression);
};

async function tell(
	terminal: Run.terminal,
	files: Duvov_files.t,
	trace: string,
	format: Configuration.story_format,
	modes: Configuration.story_compression,
): Promise<void> {
	const { show_progress } = terminal;
	// An exception gets out of reading, compressing or writing from any depth. While stories are
	// searched for, it is caught below and the finds are kept; before and after that, it ends
	// tell.
	const pause = async (): Promise<void> => {
		if (await terminal.pause()) throw new Failure.Exit(130);
	};
	const run = await Duvov_instantiation.read(
		Json.lexer(terminal.read_chunks(trace)),
		(steps) => {
			show_progress?.(() => `${steps} steps of the trace read`);
			return pause();
		},
	).catch((error) => {
		throw Trace_file.explained(trace, error);
	});
	// Compression and the writing of files must share this table: the finds are kept by id only,
	// and the stories are looked up here by that id.
	const table = Dag.init_table(run.trace.labels);
	/** By kind, then by story: when it was observed. */
	const found = {
		Causal: new Map<number, Story_json.info[]>(),
		Weak: new Map<number, Story_json.info[]>(),
		Strong: new Map<number, Story_json.info[]>(),
	};
	const send_message = (message: Story_json.message): void => {
		if (message.kind === "Phase") terminal.print(`${message.text}\n`);
		if (message.kind === "Progress") {
			const { current, total } = message.progress;
			show_progress?.(() => `${current} of ${total} observations`);
		}
		if (message.kind !== "Story") return;
		const { story, story_mode, log_info } = message.compression;
		// If a story is reported again, its observations join those it has. Two reports of weak
		// story 7 with one observation each leave one entry with two infos, and the story is
		// written once.
		for (const info of log_info)
			List_util.add_to_group(found[story_mode], story.id, info);
	};
	// Held back until the files are written and then thrown again, so that the caller still learns
	// of the early end. Any other error leaves at once, and no file is written.
	let end_by_user: Failure.Exit | undefined;
	try {
		await Compression_main.compress_and_print(
			{ ...Exception.create(), send_message, pause },
			run,
			modes,
			table,
		);
	} catch (error) {
		if (!(error instanceof Failure.Exit)) throw error;
		end_by_user = error;
		terminal.print("The search was ended. What was found by then is kept\n");
	}
	// The kinds follow in the order in which found lists them. One without stories is passed over;
	// otherwise it would still get a table with nothing but its heading.
	for (const [story_mode, stories] of Object.entries(found))
		if (stories.size > 0)
			await Story_printing.pretty_print(
				files,
				format,
				run,
				story_mode.toLowerCase(),
				[...stories].map(([id, infos]) => ({
					story: table.stories[id],
					infos,
				})),
				(written) => {
					show_progress?.(
						() => `${written} of ${stories.size} stories written`,
					);
					// Ending here leaves the remaining stories of the kind unwritten, and its
					// table as well, since that comes after the last story.
					return pause();
				},
			);
	if (end_by_user !== undefined) throw end_by_user;
}
