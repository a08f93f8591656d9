/**
 * The worker that keeps the model files of a project. Each message asks for one
 * thing; its answer carries the number that the message came with.
 */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import * as Kfiles from "../grammar/kfiles.ts";
import * as File_requests from "./file_requests.ts";

/**
 * Makes the handler of the messages. Only reading the project lets others go first;
 * everything else is answered at once.
 */
export function on_message(
	pause: () => Promise<void>,
	post: (text: string) => void,
	catalog = Kfiles.create(),
): (text: string) => Promise<void> {
	return async (text) => {
		// Stays undefined until the number has been read, which decides in the catch whether a
		// failure can be sent back under that number.
		let id: number | undefined;
		let answer: Json.t;
		try {
			const lexer = Json.lexer(text);
			Json.expect(lexer, "[");
			id = JsonUtil.read(lexer, JsonUtil.int);
			Json.expect(lexer, ",");
			const command = Json.read(lexer);
			Json.expect(lexer, "]");
			const result = perform(catalog, pause, command);
			// Only the two project readings give a promise. Awaiting a plain result as well would
			// let other work in between a change and its answer.
			answer = [id, result instanceof Promise ? await result : result];
		} catch (error) {
			answer =
				id === undefined
					? unreadable(error)
					: [id, failure(`Exception raised: ${error}`)];
		}
		// This stands outside the try, so an error thrown here rejects the handler's promise
		// instead of becoming an answer.
		post(Json.to_string(answer));
	};
}

/**
 * Without a number there is no pair to send: the answer is a bare JSON string that belongs to no
 * request.
 */
function unreadable(error: unknown): string {
	const reason =
		error instanceof Json.Syntax_error || error instanceof Json.Type_error
			? error.message
			: `unexpected exception: ${error}`;
	return `${reason}\nMessage format must be [ id, ["Request", ... ] ]`;
}

/** The result as JSON. */
function perform(
	catalog: Kfiles.t,
	pause: () => Promise<void>,
	command: Json.t,
): Json.t | Promise<Json.t> {
	const name = Json.is_list(command) ? command[0] : undefined;
	// Asks for own keys, so that an inherited name such as "toString" is refused here too. A
	// command without a name in front goes on to the codec.
	if (typeof name === "string" && !Object.hasOwn(File_requests.answers, name))
		return failure(`Invalid directive: ${name}`);
	const request = File_requests.codec.of_json(command);
	const { answers } = File_requests;
	switch (request.kind) {
		case "FileCatalog":
			return reply(
				answers.FileCatalog,
				Result_util.ok(Kfiles.catalog(catalog)),
			);
		case "FileCreate": {
			const { position, id, content } = request;
			return lift_answer(
				answers.FileCreate,
				Kfiles.put(catalog, position, id, content),
			);
		}
		case "FileDelete":
			return lift_answer(
				answers.FileDelete,
				Kfiles.file_delete(catalog, request.id),
			);
		case "FileGet":
			return lift_answer(answers.FileGet, Kfiles.file_get(catalog, request.id));
		case "FileMove":
			return lift_answer(
				answers.FileMove,
				Kfiles.file_move(catalog, request.position, request.id),
			);
		case "FileUpdate":
			return lift_answer(
				answers.FileUpdate,
				Kfiles.file_patch(catalog, request.id, request.content),
			);
		case "ProjectOverwrite":
			Kfiles.overwrite(catalog, request.id, request.compil);
			return reply(answers.ProjectOverwrite, Result_util.ok(undefined));
		// The catalog may change during the pauses, as other messages are served then. The client
		// cuts the model out of the text between `["Ok",` and the last comma, so the shape of this
		// answer has to stay.
		case "ProjectParse":
			return Kfiles.parse(catalog, pause).then((result) =>
				reply(answers.ProjectParse, result),
			);
		case "ProjectFiles":
			return Kfiles.readable_files(catalog, pause).then((result) =>
				reply(answers.ProjectFiles, result),
			);
	}
}

const reply = <Value>(
	value: JsonUtil.codec<Value>,
	result: Result_util.t<Value>,
): Json.t =>
	Result_util.codec(value, Result_util.messages_codec).to_json(result);

/**
 * An outcome carries its error as plain text, which becomes a list with one message.
 */
const lift_answer = <Value>(
	value: JsonUtil.codec<Value>,
	outcome: Kfiles.outcome<Value>,
): Json.t =>
	outcome.kind === "Ok"
		? reply(value, Result_util.ok(outcome.value))
		: failure(outcome.error);

/**
 * The unit codec only matters for a success, so this one form of failure fits whatever value the
 * request would have given.
 */
const failure = (text: string): Json.t =>
	reply(
		JsonUtil.unit,
		Result_util.error([{ severity: "error" as const, text }]),
	);
