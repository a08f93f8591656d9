/** What is run, for how long, and where the plot goes. */
import type * as Ast from "../grammar/ast.ts";
import * as Common_args from "./common_args.ts";
import * as Superarg from "./superarg.ts";
import * as Values from "./values.ts";

export type t = {
	/** In the order in which they are read. */
	model_files: readonly string[];
	/** Times, or numbers of events when the run counts in events. */
	initial_value: number | undefined;
	limit: number | undefined;
	plot_period: number | undefined;
	plot_file: string | undefined;
	output_directory: string | undefined;
	/** Nothing is asked: existing files are overwritten. */
	batch: boolean;
	/** The run waits for the user before it begins and when it is interrupted. */
	interactive: boolean;
	syntax_version: Ast.syntax_version;
};

const no_mode = { batch: false, interactive: false };

export const defaults = (): t => ({
	model_files: [],
	initial_value: undefined,
	limit: undefined,
	plot_period: undefined,
	plot_file: undefined,
	output_directory: undefined,
	...no_mode,
	syntax_version: "V4",
});

const modes = new Map([
	["batch", { ...no_mode, batch: true }],
	["interactive", { ...no_mode, interactive: true }],
]);

/** Any text but the names of the older syntax means the newer one. */
const syntax_version_of = (text: string): Ast.syntax_version =>
	["3", "V3", "v3"].includes(text) ? "V3" : "V4";

export const options = (args: t): readonly Superarg.option[] =>
	Superarg.table(
		[
			Common_args.data_set,
			[
				"-syntax",
				Values.value(
					"VERSION",
					Values.member(args, "syntax_version"),
					syntax_version_of,
				),
				"3 for models in the older syntax (4)",
				"Expert",
			],
		],
		[
			Common_args.output,
			[
				"-o",
				Values.text("FILE", Values.member(args, "plot_file")),
				"The plot, as .csv, .tsv or .svg (data.csv)",
			],
			[
				"-d",
				Values.text("DIRECTORY", Values.member(args, "output_directory")),
				"Where all files go",
			],
			[
				"-mode",
				Values.choice(
					"MODE",
					{
						set: (mode) => Object.assign(args, mode),
						unset: () => Object.assign(args, no_mode),
					},
					modes,
					"Unrecognized mode (batch or interactive): ",
				),
				"batch: ask nothing and overwrite files; interactive: wait for commands",
			],
		],
		[
			Common_args.integration_settings,
			[
				"-l",
				Values.float("LIMIT", Values.member(args, "limit")),
				"When the run ends; without it, when nothing can happen any more",
			],
			[
				"-p",
				Values.positive("PERIOD", Values.member(args, "plot_period")),
				"From one point of the plot to the next",
			],
			[
				"-i",
				Values.float("START", Values.member(args, "initial_value")),
				"Where the clock begins",
			],
		],
	);
