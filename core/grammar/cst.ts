/** The statements of a model text, and the model that they add up to. */
import type * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as List_util from "../dataStructures/list_util.ts";
import type * as Ast from "./ast.ts";

type lists = Omit<Ast.parsing_compil, "filenames">;

/** What a statement adds, and to which list of the model. */
export type statement = {
	[list in keyof lists]: {
		readonly list: list;
		readonly value: lists[list][number];
	};
}[keyof lists];

/** How a text in one of the syntaxes is read. */
export type reader = (
	text: string,
	file: string,
) => {
	readonly statements: readonly statement[];
	readonly errors: readonly ExceptionDefn.Syntax_Error[];
	/** What can be read, but may not be what was meant. */
	readonly warnings?: readonly ExceptionDefn.Syntax_Error[];
	/** Whether the text was read to its end; so it was if nothing is said. */
	readonly is_complete?: boolean;
};

/**
 * Puts the statements of a file in front of those that are there, in the order of
 * the text: of several files, the last is added first.
 */
export function append_to_compil(
	compil: Ast.parsing_compil,
	statements: readonly statement[],
): Ast.parsing_compil {
	const added = new Map<keyof lists, statement["value"][]>();
	for (const { list, value } of statements)
		List_util.add_to_group(added, list, value);
	const changed = [...added].map(([list, values]) => [
		list,
		[...values, ...compil[list]],
	]);
	return { ...compil, ...Object.fromEntries(changed) };
}
