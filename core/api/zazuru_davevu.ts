/** The model files of a project, for whoever has them kept in another place. */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import type * as Ast from "../grammar/ast.ts";
import * as File_requests from "./file_requests.ts";
import * as Mailbox from "./mailbox.ts";
import type * as Manager from "./manager.ts";

export type t = Manager.files & {
	/** The whole model as JSON text: it is large, and only other tools look into it. */
	readonly secret_project_parse: () => Manager.answer<string>;
	/** The same as its files, as `Sent_model` reads them. */
	readonly project_files: () => Manager.answer<string>;
	/** Puts one file with this model in the place of all others. */
	readonly project_overwrite: (
		id: string,
		compil: Ast.parsing_compil,
	) => Manager.answer<undefined>;
};

/** A lexer that has read the number of an answer. */
export type mailbox = Mailbox.t<Json.lexer>;

export function client(post: (text: string) => void, mailbox: mailbox): t {
	const ask = <Value>(
		request: File_requests.t,
		value: JsonUtil.codec<Value>,
		read = (answer: Json.lexer) => read_result(answer, value),
	): Manager.answer<Value> =>
		Mailbox.ask(
			mailbox,
			(id) => {
				const command = File_requests.codec.to_json(request);
				post(Json.to_string([id, command]));
			},
			read,
		);
	const { answers } = File_requests;
	return {
		file_catalog: () => ask({ kind: "FileCatalog" }, answers.FileCatalog),
		file_create: (position, id, content) =>
			ask({ kind: "FileCreate", position, id, content }, answers.FileCreate),
		file_get: (id) => ask({ kind: "FileGet", id }, answers.FileGet),
		file_update: (id, content) =>
			ask({ kind: "FileUpdate", id, content }, answers.FileUpdate),
		file_delete: (id) => ask({ kind: "FileDelete", id }, answers.FileDelete),
		file_move: (position, id) =>
			ask({ kind: "FileMove", position, id }, answers.FileMove),
		secret_project_parse: () =>
			ask({ kind: "ProjectParse" }, JsonUtil.text, read_model),
		project_files: () =>
			ask({ kind: "ProjectFiles" }, JsonUtil.text, read_model),
		project_overwrite: (id, compil) =>
			ask({ kind: "ProjectOverwrite", id, compil }, answers.ProjectOverwrite),
	};
}

const read_result = <Value>(
	answer: Json.lexer,
	value: JsonUtil.codec<Value>,
): Result_util.t<Value> =>
	JsonUtil.read(answer, Result_util.codec(value, Result_util.messages_codec));

/** Cuts the model out of `["Ok",MODEL,200]]`: reading it would make the page wait. */
function read_model(answer: Json.lexer): Result_util.t<string> {
	const beginning = '["Ok",';
	const { text, position } = answer;
	return text.startsWith(beginning, position)
		? Result_util.ok(
				text.slice(position + beginning.length, text.lastIndexOf(",")),
			)
		: read_result(answer, JsonUtil.text);
}

export function receive(mailbox: mailbox, text: string): void {
	const answer = Json.lexer(text);
	Json.expect(answer, "[");
	const id = JsonUtil.read(answer, JsonUtil.int);
	Json.expect(answer, ",");
	Mailbox.receive(mailbox, id, answer);
}
