/** Model files, read for the commands of a terminal. */
import type * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Model_text from "../grammar/model_text.ts";
import type * as Data from "../simulation/data.ts";

/**
 * Puts the statements of a file in front of those that are there: of several files,
 * the last is read first. Shows every error of the file and ends the program if
 * there is one.
 */
export function compile(
	host: Host.t,
	compil: Ast.parsing_compil,
	name: string,
	syntax_version: Ast.syntax_version,
): Ast.parsing_compil {
	host.print(`Parsing ${name}...\n`);
	const text = host.read_file(name);
	const file = { name, text };
	const { ast, messages, is_complete } = Model_text.add(
		compil,
		file,
		syntax_version,
	);
	if (is_complete) host.print("done\n");
	for (const { severity, text: message, range = Loc.dummy } of messages)
		host.print_error(
			severity === "warning"
				? print_warning(host, range, message)
				: `\n${print_error(text, { message, range })}`,
		);
	if (Model_text.has_errors(messages)) throw new Failure.Exit(3);
	return ast;
}

/** The failure with the line of the text in which it begins. */
const print_error = (
	text: string,
	{ message, range }: Pick<ExceptionDefn.Malformed_Decl, "message" | "range">,
): string => `${Loc.print(range)}\n${excerpt(text, range)}\n${message}\n`;

/**
 * The same where the text isn't at hand. A compiled model may be run when its files
 * are no longer there; then the place is all that can be told.
 */
export function print_error_in_file(
	{ read_file }: Pick<Host.t, "read_file">,
	error: Pick<ExceptionDefn.Malformed_Decl, "message" | "range">,
): string {
	const { message, range } = error;
	let text: string;
	try {
		text = read_file(range.file);
	} catch {
		return `${Loc.print(range)}\n${message}\n`;
	}
	return print_error(text, error);
}

/** For what is no failure, and may have no place. */
export function print_warning(
	host: Pick<Host.t, "read_file">,
	range: Loc.t | undefined,
	message: string,
): string {
	const warning = `Warning: ${message}`;
	return range === undefined || Loc.is_dummy(range)
		? `${warning}\n`
		: `\n${print_error_in_file(host, { message: warning, range })}`;
}

/** The line in which the range begins, with marks under its characters. */
function excerpt(text: string, { from, to }: Loc.t): string {
	const line = text.split(/\r?\n/, from.line).at(from.line - 1) ?? "";
	const end = to.line === from.line ? to.chr : line.length;
	const indentation = line.slice(0, from.chr).replace(/[^\t]/g, " ");
	return `${line}\n${indentation}${"^".repeat(Math.max(end - from.chr, 1))}`;
}

/** Of all that a compiler reports, shows what its user should know. */
export const show_warnings =
	(host: Host.t): Data.outputs =>
	(output) => {
		if (output.kind === "Warning")
			host.print_error(print_warning(host, output.range, output.message));
	};
