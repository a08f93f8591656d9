/** What stands at the beginning of files: who made them, when, and what they hold. */
import * as Version from "../../cli/version.ts";

export const head = (
	date: Date,
	words: readonly string[],
): readonly string[] => [
	`This file has been computed by Zoze: a Static Analyzer for Duvov (${Version.version_string})`,
	"",
	date.toISOString(),
	["Command line is: Zoze", ...words].join(" "),
	"",
];

/** `what` is in the DOT language. */
export const head_in_dot = (what: string): readonly string[] => [
	`This file contains the description of ${what} in dot.`,
	"Graphviz (dot -Tpdf FILE -o FILE.pdf) or OmniGraffle can export it to a PDF.",
	"",
];
