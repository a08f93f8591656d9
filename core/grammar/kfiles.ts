/**
 * The model files of a project. Each has a place of its own among them; together
 * they are read as one model, in the order of their places.
 */
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import * as Ast from "./ast.ts";
import * as Ast_print from "./ast_print.ts";
import * as Model_text from "./model_text.ts";

export type catalog_item = { readonly id: string; readonly position: number };

type file = catalog_item & { readonly file: Model_text.file };

export type t = {
	/** By name. No two files have one place. */
	readonly files: Map<string, file>;
	/** The model, as long as no file has changed since it was read. */
	parsed: Ast.parsing_compil | undefined;
	/** Grows with every change. */
	revision: number;
};

/** What was asked for, or why it can't be done. */
export type outcome<Value> = Result_util.outcome<Value, string>;

const done: outcome<undefined> = { kind: "Ok", value: undefined };

const refused = (error: string): outcome<never> => ({ kind: "Error", error });

export const create = (): t => ({
	files: new Map(),
	parsed: undefined,
	revision: 0,
});

function has_changed(catalog: t): void {
	catalog.parsed = undefined;
	catalog.revision++;
}

// Files

const make = (position: number, id: string, text: string): file => ({
	id,
	position,
	file: { name: id, text },
});

/** A file with this name that is there already gets the new place and content. */
export function put(
	catalog: t,
	position: number,
	id: string,
	content: string,
): outcome<undefined> {
	if (position < 0)
		return refused(`No file can have place ${position}: places begin at 0`);
	for (const other of catalog.files.values())
		if (other.position === position)
			return refused(
				`Place ${position} is not available: file "${other.id}" has it`,
			);
	catalog.files.set(id, make(position, id, content));
	has_changed(catalog);
	return done;
}

/** Does something with the file of this name. */
function with_file<Value>(
	{ files }: t,
	id: string,
	use: (file: file) => outcome<Value>,
): outcome<Value> {
	const file = files.get(id);
	return file === undefined
		? refused(`The project has no file "${id}"`)
		: use(file);
}

export const file_move = (
	catalog: t,
	position: number,
	id: string,
): outcome<undefined> =>
	with_file(catalog, id, (file) => {
		catalog.files.delete(id);
		const moved = put(catalog, position, id, file.file.text);
		if (moved.kind === "Error") catalog.files.set(id, file);
		return moved;
	});

export const file_patch = (
	catalog: t,
	id: string,
	content: string,
): outcome<undefined> =>
	with_file(catalog, id, ({ position }) => {
		catalog.files.set(id, make(position, id, content));
		has_changed(catalog);
		return done;
	});

export const file_delete = (catalog: t, id: string): outcome<undefined> =>
	with_file(catalog, id, () => {
		catalog.files.delete(id);
		has_changed(catalog);
		return done;
	});

export const file_get = (
	catalog: t,
	id: string,
): outcome<readonly [content: string, position: number]> =>
	with_file(catalog, id, ({ file, position }) => ({
		kind: "Ok",
		value: [file.text, position],
	}));

/** In the order of their places. */
const in_order = ({ files }: t): readonly file[] =>
	[...files.values()].sort((a, b) => a.position - b.position);

export const catalog = (catalog: t): readonly catalog_item[] =>
	in_order(catalog).map(({ id, position }) => ({ id, position }));

export const catalog_item_codec: JsonUtil.codec<catalog_item> =
	JsonUtil.record<catalog_item>("Incorrect catalog item", {
		id: JsonUtil.string,
		position: JsonUtil.int,
	});

// The whole project

/** Puts one file with this model in the place of all others. */
export function overwrite(
	catalog: t,
	id: string,
	compil: Ast.parsing_compil,
): void {
	const content = Ast_print.print_parsing_compil_duvov(compil);
	catalog.files.clear();
	catalog.files.set(id, make(0, id, content));
	has_changed(catalog);
	catalog.parsed = compil;
}

/**
 * The model that the files add up to, or the errors of all of them. Other work may
 * go first after each file; what it changes is for the next reading, and that reads
 * only the files that have changed.
 */
export async function parse(
	catalog: t,
	pause: () => Promise<void>,
): Promise<Result_util.t<Ast.parsing_compil>> {
	if (catalog.parsed !== undefined) return Result_util.ok(catalog.parsed);
	const { revision } = catalog;
	let ast = Ast.empty_compil;
	const messages: Result_util.message[] = [];
	for (const { file } of in_order(catalog).toReversed())
		try {
			const added = Model_text.add(ast, file, "V4");
			ast = added.ast;
			messages.unshift(...added.messages);
			await pause();
		} catch (error) {
			messages.unshift(Result_util.message_of_exception(error));
		}
	if (Model_text.has_errors(messages)) return Result_util.error(messages);
	if (catalog.revision === revision) catalog.parsed = ast;
	return Result_util.ok(ast);
}

/** The files themselves, if they have no errors. */
export async function readable_files(
	catalog: t,
	pause: () => Promise<void>,
): Promise<Result_util.t<readonly Model_text.file[]>> {
	const files = in_order(catalog).map(({ file }) => file);
	return Result_util.map(await parse(catalog, pause), () => files);
}
