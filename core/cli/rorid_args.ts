/** What only the simulator is told. */
import * as Failure from "../dataStructures/failure.ts";
import type * as Nbr from "../dataStructures/nbr.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Common_args from "./common_args.ts";
import type * as Superarg from "./superarg.ts";
import * as Values from "./values.ts";

export type t = {
	/** New values for variables. */
	readonly variables: (readonly [name: string, value: Nbr.t])[];
	/** A package saved by an earlier run. */
	package_to_load: string | undefined;
	initial_mixture: string | undefined;
	/** Multiplies all initial amounts. */
	rescale: number | undefined;
	trace_file: string | undefined;
	/** The limit and the plot period are numbers of events. */
	counts_events: boolean;
	/** Where the compiled model is saved. */
	package_to_save: string | undefined;
	/** Where the patterns of the model are shown, as they are looked for. */
	domain_file: string | undefined;
	seed: number | undefined;
	/** From this file the same run can be repeated. */
	log_file: string | undefined;
	print_efficiency: boolean;
	sharing: Pattern.sharing_level;
	/** The compiled rules are shown. */
	show_rules: boolean;
	/** Stories are told without the help of the time. */
	time_independent: boolean;
};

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
	time_independent: false,
});

const units = new Map([
	["time", false],
	["event", true],
]);

const sharing_levels = new Map<string, Pattern.sharing_level>([
	["none", "No_sharing"],
	["compatible", "Compatible_patterns"],
	["max", "Max_sharing"],
]);

export const options = (args: t): readonly Superarg.option[] => [
	{
		key: "-var",
		kind: {
			kind: "Values",
			names: ["NAME", "VALUE"],
			set: (name, value) => {
				args.variables.push([name, Values.number_of(value, name)]);
			},
			unset: () => {
				args.variables.length = 0;
			},
		},
		help: "Set a variable to a given value",
		categories: [Common_args.data_set],
		level: "Normal",
	},
	{
		key: "-mixture",
		kind: Values.text("FILE", Values.member(args, "initial_mixture")),
		help: "Take the initial state from this file (ignore %init from other files)",
		categories: [Common_args.data_set],
		level: "Normal",
	},
	{
		key: "-rescale",
		kind: Values.float("FACTOR", Values.member(args, "rescale")),
		help: "Apply rescaling factor to initial condition",
		categories: [Common_args.data_set],
		level: "Normal",
	},
	{
		key: "-load-sim",
		kind: Values.text("FILE", Values.member(args, "package_to_load")),
		help: "load simulation package instead of duvov files",
		categories: [Common_args.data_set],
		level: "Expert",
	},
	{
		key: "-trace",
		kind: Values.text("FILE", Values.member(args, "trace_file")),
		help: "file name for dumping the simulation trace",
		categories: [Common_args.output],
		level: "Normal",
	},
	{
		key: "-log",
		kind: Values.text("FILE", {
			...Values.member(args, "log_file"),
			unset: () => {
				args.log_file = undefined;
			},
		}),
		help: "file name of the file to regenerate the exact same simulation",
		categories: [Common_args.output],
		level: "Expert",
	},
	{
		key: "--no-log",
		kind: {
			kind: "Switch",
			set: (on) => {
				args.log_file = on ? undefined : defaults().log_file;
			},
		},
		help: "Do not generate a file to redo the exact same simulation",
		categories: [Common_args.output],
		level: "Normal",
	},
	{
		key: "-make-sim",
		kind: Values.text("FILE", Values.member(args, "package_to_save")),
		help: "save duvov files as a simulation package",
		categories: [Common_args.output],
		level: "Expert",
	},
	{
		key: "--print-efficiency",
		kind: Values.flag(Values.member(args, "print_efficiency")),
		help: "Rorid tells how fast it runs",
		categories: [Common_args.output],
		level: "Expert",
	},
	{
		key: "-u",
		kind: Values.choice(
			"UNIT",
			Values.member(args, "counts_events"),
			units,
			"Unrecognized unit: ",
		),
		help: "unit (time/event) in which limit and plot period are specified",
		categories: [Common_args.integration_settings],
		level: "Normal",
	},
	{
		key: "-seed",
		kind: Values.int("SEED", Values.member(args, "seed")),
		help: "Seed for the random number generator",
		categories: [Common_args.integration_settings],
		level: "Normal",
	},
	{
		key: "-e",
		kind: {
			kind: "Values",
			names: ["LIMIT"],
			set: (limit) => {
				throw new Failure.Failure(
					`Option '-e' has been replace by '-u event -l ${limit}'`,
				);
			},
		},
		help: "Deprecated option",
		categories: [Common_args.integration_settings],
		level: "Hidden",
	},
	{
		key: "-dump-cc",
		kind: Values.text("FILE", Values.member(args, "domain_file")),
		help: "file name for dumping the domain of observables",
		categories: [Common_args.debug_mode],
		level: "Expert",
	},
	{
		key: "--time-independent",
		kind: Values.flag(Values.member(args, "time_independent")),
		help: "Disable the use of time in story heuristics (for test suite)",
		categories: [Common_args.debug_mode],
		level: "Expert",
	},
	{
		key: "-sharing",
		kind: Values.choice(
			"LEVEL",
			Values.member(args, "sharing"),
			sharing_levels,
			"Unrecognized sharing level: ",
		),
		help: "Level of sharing computed between patterns during initialization (None/Compatible/Max)",
		categories: [Common_args.debug_mode],
		level: "Expert",
	},
	{
		key: "--compile",
		kind: Values.flag(Values.member(args, "show_rules")),
		help: "Display rule compilation as action list",
		categories: [Common_args.debug_mode],
		level: "Expert",
	},
];
