/** How a tool begins: with its options and its model files, or with the help. */
import type * as Host from "../dataStructures/host.ts";
import * as Superarg from "./superarg.ts";

/** Answers the model files among the words, or `files` if there are none. */
export function parse(
	host: Pick<Host.t, "print">,
	title: string,
	options: readonly Superarg.option[],
	files: readonly string[],
	words: readonly string[],
): readonly string[] {
	Superarg.check(options);
	const asks_for_help =
		words.length === 0 ||
		words.includes("--gui") ||
		(words.length === 1 && /^--(no-)?expert$/.test(words[0]));
	const help = words.includes("--expert") ? ["--help", "--expert"] : ["--help"];
	const leftover = Superarg.parse(
		host,
		title,
		options,
		asks_for_help ? help : words,
	);
	return leftover.length === 0 ? files : leftover;
}
