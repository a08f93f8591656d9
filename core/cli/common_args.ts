/** The options that all tools share, and the groups in which help shows options. */
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import type * as Superarg from "./superarg.ts";
import * as Values from "./values.ts";

export const data_set = { name: "Data set", number: 0 } as const;
export const output = { name: "Output", number: 1 } as const;
export const integration_settings = {
	name: "Integration settings",
	number: 2,
} as const;
export const debug_mode = {
	name: "Debug mode",
	number: 3,
	level: "Expert",
} as const;

export type t = {
	/** An unexpected failure shows where in the program it happened. */
	backtrace: boolean;
};

export const defaults = (): t => ({ backtrace: false });

export const show_version = (
	host: Pick<Host.t, "print">,
	version: string,
): Superarg.row => [
	"--version",
	{
		kind: "Switch",
		set: () => {
			host.print(`${version}\n`);
			throw new Failure.Exit(0);
		},
	},
	"display version number",
];

export const show_backtrace = (common: t): Superarg.row => [
	"--backtrace",
	Values.flag(Values.member(common, "backtrace")),
	"Backtracing exceptions",
	"Expert",
];
