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

/** With more edges, dot needs minutes and more to put the nodes in layers. */
const most_in_layers = 1000;

/** `what` is in the DOT language. */
export const head_in_dot = (what: string, edges: number): readonly string[] => [
	`This file contains the description of ${what} in dot.`,
	`Graphviz (${edges > most_in_layers ? "sfdp" : "dot"} -Tpdf FILE -o FILE.pdf) or OmniGraffle can export it to a PDF.`,
	"",
];
