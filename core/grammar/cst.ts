/** The statements of a model text, and the model that they add up to. */
import type * as Ast from "./ast.ts";

type lists = Omit<Ast.parsing_compil, "filenames">;

/** What a statement adds, and to which list of the model. */
export type statement = {
	[list in keyof lists]: {
		readonly list: list;
		readonly value: lists[list][number];
	};
}[keyof lists];

/**
 * Puts the statements of a file in front of those that are there, in the order of
 * the text: of several files, the last is added first.
 */
export function append_to_compil(
	statements: readonly statement[],
	compil: Ast.parsing_compil,
): Ast.parsing_compil {
	const result: { [list in keyof lists]: lists[list][number][] } = {
		variables: [],
		signatures: [],
		rules: [],
		observables: [],
		init: [],
		perturbations: [],
		configurations: [],
		tokens: [],
	};
	for (const { list, value } of statements)
		(result[list] as (typeof value)[]).push(value);
	for (const list in result) {
		const name = list as keyof lists;
		for (const value of compil[name])
			(result[name] as (typeof value)[]).push(value);
	}
	return { filenames: compil.filenames, ...result };
}
