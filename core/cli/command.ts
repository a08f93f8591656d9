/** What commands of a terminal have in common: how they are called, and how they fail. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as Host from "../dataStructures/host.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Common_args from "./common_args.ts";
import * as Model_file from "./model_file.ts";
import type * as Run from "./run.ts";
import * as Superarg from "./superarg.ts";

export type t = {
	/** The first line of the help. */
	readonly title: string;
	/** How an option is given behind the "--" that keeps npm from taking it. */
	readonly example: string;
	readonly options: (
		terminal: Run.terminal,
		common: Common_args.t,
	) => readonly Superarg.option[];
	/** Does it with the words that are no options, which name files. */
	readonly act: (
		terminal: Run.terminal,
		files: readonly string[],
	) => Promise<void>;
};

/**
 * Does what the words of the command line say. Whoever wants a file on the standard
 * output gets nothing else there. `kept_by_npm` has the names of options that didn't get
 * through.
 */
export async function run(
	host: Run.terminal,
	{ title, example, options, act }: t,
	words: readonly string[],
	kept_by_npm: readonly string[],
): Promise<void> {
	const terminal = words.includes(Host.standard_output)
		? { ...host, print: host.print_error }
		: host;
	const common = Common_args.defaults();
	const declared = options(terminal, common);
	try {
		// It forgets which letters were capitals.
		const lost = declared.filter(({ key }) =>
			kept_by_npm.includes(key.replace(/^-+/, "").toLowerCase()),
		);
		if (lost.length > 0)
			throw new Failure.Failure(
				`npm has kept ${lost.map(({ key }) => key).join(" and ")} for itself. It hands on what stands behind "--": ${example}`,
			);
		const files = Superarg.parse(terminal, title, declared, words);
		const unknown = files.find((word) => word.startsWith("-"));
		if (unknown !== undefined)
			throw new Failure.Failure(
				`There is no option ${unknown}. --help shows those that there are`,
			);
		await act(terminal, files);
	} catch (error) {
		if (error instanceof Failure.Exit) throw error;
		const mistakes = ExceptionDefn.all_of(error);
		for (const one of mistakes)
			terminal.print_error(explanation(terminal, one));
		if (common.backtrace && error instanceof Error)
			terminal.print_error(`${error.stack}\n`);
		throw new Failure.Exit(ExceptionDefn.is_in_text(mistakes[0]) ? 3 : 2);
	}
}

/** What went wrong, at its place in the model if it has one. */
function explanation(host: Host.t, error: unknown): string {
	if (ExceptionDefn.is_in_text(error) && !Loc.is_dummy(error.range))
		return `\n${Model_file.print_error_in_file(host, error)}`;
	const message = Failure.reason(error);
	return ExceptionDefn.is_in_text(error) || error instanceof Failure.Failure
		? `${message}\n`
		: `The program itself is at fault: ${message}\n--backtrace shows where.\n`;
}
