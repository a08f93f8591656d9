/** What only the simulator is told. */
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import type * as Nbr from "../dataStructures/nbr.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Common_args from "./common_args.ts";
import * as Superarg from "./superarg.ts";
import * as Values from "./values.ts";
import * as Version from "./version.ts";

/**
 * The fields can be written because the options fill them in one after another. Undefined means
 * that the command line said nothing; for the seed and the trace, the model's own setting then
 * counts.
 */
export type t = {
	/** New values for variables. */
	readonly variables: (readonly [name: string, value: Nbr.t])[];
	/** A package saved by an earlier run. */
	package_to_load: string | undefined;
	/**
	 * Given with "-mixture"; its file is also listed among those that the run reads.
	 */
	initial_mixture: string | undefined;
	/** Multiplies all initial amounts. */
	rescale: number | undefined;
	/**
	 * Needed if the model asks for stories and doesn't name a trace itself.
	 */
	trace_file: string | undefined;
	/** The limit and the plot period are numbers of events. */
	counts_events: boolean;
	/** Where the compiled model is saved. */
	package_to_save: string | undefined;
	/** Where the patterns of the model are shown, as they are looked for. */
	domain_file: string | undefined;
	/**
	 * Without a seed here or in the model, a new one is drawn for the run.
	 */
	seed: number | undefined;
	/** From this file the same run can be repeated. */
	log_file: string | undefined;
	/**
	 * Even when this is set, nothing is printed if there are no figures to tell.
	 */
	print_efficiency: boolean;
	sharing: Pattern.sharing_level;
	/** The compiled rules are shown. */
	show_rules: boolean;
	/** Rules are shown with the hidden agents that stand for counters. */
	debug_mode: boolean;
};

/**
 * A function and not a constant, because "-var" adds to the list in place: a shared record would
 * carry the variables of one command into the next. It also serves to look up the default name of
 * the log.
 */
export const defaults = (): t => ({
	variables: [],
	package_to_load: undefined,
	initial_mixture: undefined,
	rescale: undefined,
	trace_file: undefined,
	counts_events: false,
	package_to_save: undefined,
	domain_file: undefined,
	seed: undefined,
	log_file: "inputs",
	print_efficiency: false,
	sharing: "Compatible_patterns",
	show_rules: false,
	debug_mode: false,
});

/**
 * The words for "-u" with the value that each gives to `counts_events`.
 */
const units = new Map([
	["time", false],
	["event", true],
]);

/**
 * The words for "-sharing". Without the option, the level is the one that "compatible" stands for.
 */
const sharing_levels = new Map<string, Pattern.sharing_level>([
	["none", "No_sharing"],
	["compatible", "Compatible_patterns"],
	["max", "Max_sharing"],
]);

/**
 * Builds the table only; `args` changes later, when an option is met and its `set` or `unset` is
 * called. So `args` must be the very record that the command reads afterwards. Each inner list is
 * one group, which begins with options from the common ones.
 */
export const options = (
	terminal: Pick<Host.t, "print">,
	common: Common_args.t,
	args: t,
): readonly Superarg.option[] =>
	Superarg.table(
		[
			Common_args.data_set,
			[
				"-var",
				{
					kind: "Values",
					names: ["NAME", "VALUE"],
					// The value becomes a number at once, so `-var k 3` adds the pair of "k" and
					// 3. A name that is given twice is in the list twice, in the order of the
					// words.
					set: (name, value) => {
						args.variables.push([name, Values.number_of(value, name)]);
					},
					// Empties the list itself, since the field is readonly and can't be given a
					// new one.
					unset: () => {
						args.variables.length = 0;
					},
				},
				"Set a variable to a given value",
			],
			[
				"-mixture",
				Values.text("FILE", Values.member(args, "initial_mixture")),
				"Take the initial state from this file (ignore %init from other files)",
			],
			[
				"-rescale",
				Values.float("FACTOR", Values.member(args, "rescale")),
				"Apply rescaling factor to initial condition",
			],
			[
				"-load-sim",
				Values.text("FILE", Values.member(args, "package_to_load")),
				"load simulation package instead of duvov files",
				"Expert",
			],
		],
		[
			Common_args.output,
			[
				"-trace",
				Values.text("FILE", Values.member(args, "trace_file")),
				"file name for dumping the simulation trace",
			],
			[
				"-log",
				Values.text("FILE", {
					...Values.member(args, "log_file"),
					// Stands after the spread so that it replaces the `unset` from there.
					// Undefined means that no log is written, the same as with "--no-log".
					unset: () => {
						args.log_file = undefined;
					},
				}),
				"file name of the file to regenerate the exact same simulation",
				"Expert",
			],
			[
				"--no-log",
				{
					kind: "Switch",
					// The switch is the reverse of the field: on takes the name away, and off
					// brings back "inputs", not a name that "-log" gave before. As both options
					// write to one field, the last call decides.
					set: (on) => {
						args.log_file = on ? undefined : defaults().log_file;
					},
				},
				"Do not generate a file to redo the exact same simulation",
			],
			[
				"-make-sim",
				Values.text("FILE", Values.member(args, "package_to_save")),
				"save duvov files as a simulation package",
				"Expert",
			],
			[
				"--print-efficiency",
				Values.flag(Values.member(args, "print_efficiency")),
				"Rorid tells how fast it runs",
				"Expert",
			],
			Common_args.show_version(terminal, Version.version_msg),
		],
		[
			Common_args.integration_settings,
			[
				"-u",
				Values.choice(
					"UNIT",
					Values.member(args, "counts_events"),
					units,
					"Unrecognized unit: ",
				),
				"unit (time/event) in which limit and plot period are specified",
			],
			[
				"-seed",
				Values.int("SEED", Values.member(args, "seed")),
				"Seed for the random number generator",
			],
			[
				"-e",
				{
					kind: "Values",
					names: ["LIMIT"],
					// Never sets anything: for `-e 500` the command fails and names `-u event -l
					// 500` instead, so that an old script doesn't run on without its limit.
					set: (limit) => {
						throw new Failure.Failure(
							`Option '-e' has been replace by '-u event -l ${limit}'`,
						);
					},
				},
				"Deprecated option",
				"Hidden",
			],
		],
		[
			Common_args.debug_mode,
			[
				"-dump-cc",
				Values.text("FILE", Values.member(args, "domain_file")),
				"file name for dumping the domain of observables",
				"Expert",
			],
			[
				// The search for stories never looks at the clock; scripts may still give the option.
				"--time-independent",
				{ kind: "Listed" },
				"Disable the use of time in story heuristics (for test suite)",
				"Expert",
			],
			[
				"-sharing",
				Values.choice(
					"LEVEL",
					Values.member(args, "sharing"),
					sharing_levels,
					"Unrecognized sharing level: ",
				),
				"Level of sharing computed between patterns during initialization (None/Compatible/Max)",
				"Expert",
			],
			[
				"--compile",
				Values.flag(Values.member(args, "show_rules")),
				"Display rule compilation as action list",
				"Expert",
			],
			[
				"--debug",
				Values.flag(Values.member(args, "debug_mode")),
				"Enable debug mode",
				"Expert",
			],
			Common_args.show_backtrace(common),
			[
				// Node.js looks after its memory itself; scripts may still give the option.
				"--gluttony",
				{ kind: "Listed" },
				"Lower gc activity for a faster but memory intensive simulation",
				"Expert",
			],
		],
	);
