/** Model files, in either syntax, read as one model. */
import * as Result_util from "../dataStructures/result_util.ts";
import * as Ast from "./ast.ts";
import * as Cst from "./cst.ts";
import * as DuvovParser from "./duvovParser.ts";
import * as Kparser4 from "./kparser4.ts";

/** How the names of model files end. */
export const extension = ".duvov";

export type file = {
	readonly name: string;
	readonly text: string;
	/** What it says. Whoever keeps the file has it read only once. */
	content?: ReturnType<Cst.reader>;
};

type reading = {
	readonly ast: Ast.parsing_compil;
	/** What can't be read, and what may not be meant as it is. */
	readonly messages: readonly Result_util.message[];
};

const reader = (syntax_version: Ast.syntax_version): Cst.reader =>
	syntax_version === "V3" ? DuvovParser.model : Kparser4.model;

/**
 * Puts the statements of a file in front of those that are there: of several files,
 * the last is added first.
 */
export function add(
	ast: Ast.parsing_compil,
	file: file,
	syntax_version: Ast.syntax_version,
): reading & { readonly is_complete: boolean } {
	file.content ??= reader(syntax_version)(file.text, file.name);
	const {
		statements,
		errors,
		warnings = [],
		is_complete = true,
	} = file.content;
	const filenames = [file.name, ...ast.filenames];
	return {
		ast: Cst.append_to_compil({ ...ast, filenames }, statements),
		messages: [
			...warnings.map(
				({ message: text, range }): Result_util.message => ({
					severity: "warning",
					text,
					range,
				}),
			),
			...errors.map(Result_util.message_of_exception),
		],
		is_complete,
	};
}

export const has_errors = (messages: readonly Result_util.message[]): boolean =>
	messages.some(({ severity }) => severity === "error");

/** All files at once, in their order and in the newer syntax. */
export function read(files: readonly file[]): reading {
	let ast = Ast.empty_compil;
	const messages: Result_util.message[][] = [];
	for (const file of files.toReversed()) {
		const added = add(ast, file, "V4");
		ast = added.ast;
		messages.unshift([...added.messages]);
	}
	return { ast, messages: messages.flat() };
}

/** Whether nothing is wrong with the file if it is taken to be in this syntax. */
export function is_in(
	{ name, text }: file,
	syntax_version: Ast.syntax_version,
): boolean {
	const { errors, warnings = [] } = reader(syntax_version)(text, name);
	return errors.length + warnings.length === 0;
}
