/** The options that all tools share, and the groups in which help shows options. */
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import type * as Superarg from "./superarg.ts";
import * as Values from "./values.ts";
import * as Version from "./version.ts";

export const data_set = { name: "Data set", number: 0 } as const;
export const output = { name: "Output", number: 1 } as const;
export const semantics = { name: "Semantics", number: 2 } as const;
export const integration_settings = {
	name: "Integration settings",
	number: 3,
} as const;
export const model_reduction = { name: "Model reduction", number: 4 } as const;
export const static_analysis = {
	name: "Static analysis",
	number: 5,
	level: "Expert",
} as const;
export const debug_mode = {
	name: "Debug mode",
	number: 6,
	level: "Expert",
} as const;

export type t = {
	/** An unexpected failure shows where in the program it happened. */
	backtrace: boolean;
	/** Rules are shown with the hidden agents that stand for counters. */
	debug_mode: boolean;
};

export const defaults = (): t => ({ backtrace: false, debug_mode: false });

export const options = (
	host: Pick<Host.t, "print">,
	common: t,
	version = Version.version_msg,
): readonly Superarg.option[] => [
	{
		key: "--version",
		kind: {
			kind: "Switch",
			set: () => {
				host.print(`${version}\n`);
				throw new Failure.Exit(0);
			},
		},
		help: "display version number",
		categories: [output],
		level: "Normal",
	},
	{
		key: "--debug",
		kind: Values.flag(Values.member(common, "debug_mode")),
		help: "Enable debug mode",
		categories: [debug_mode],
		level: "Expert",
	},
	{
		key: "--backtrace",
		kind: Values.flag(Values.member(common, "backtrace")),
		help: "Backtracing exceptions",
		categories: [debug_mode],
		level: "Expert",
	},
	{
		// Node.js looks after its memory itself; scripts may still give the option.
		key: "--gluttony",
		kind: { kind: "Listed" },
		help: "Lower gc activity for a faster but memory intensive simulation",
		categories: [debug_mode],
		level: "Expert",
	},
];
