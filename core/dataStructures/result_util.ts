/**
 * The answers of the tools. An answer is a value or what went wrong, with a
 * status; a message that knows its range is shown at its place in the model.
 */
import * as ExceptionDefn from "./exceptionDefn.ts";
import * as Failure from "./failure.ts";
import * as Json from "./json.ts";
import * as JsonUtil from "./jsonUtil.ts";
import * as Loc from "./loc.ts";

const codes = {
	OK: 200,
	Created: 201,
	Accepted: 202,
	Bad_request: 400,
	Not_found: 404,
	Request_timeout: 408,
	Conflict: 409,
} as const;

export type status = keyof typeof codes;

const severities = ["app", "error", "warning", "info", "debug"] as const;

export type severity = (typeof severities)[number];

export type message = {
	readonly severity: severity;
	readonly text: string;
	readonly range?: Loc.t;
};

/** What a step of the work gives. */
export type outcome<Value, Error> =
	| { readonly kind: "Ok"; readonly value: Value }
	| { readonly kind: "Error"; readonly error: Error };

export type t<Value, Error = readonly message[]> = outcome<Value, Error> & {
	readonly status: status;
};

export const ok = <Value>(
	value: Value,
	status: status = "OK",
): t<Value, never> => ({ kind: "Ok", value, status });

export const error = <Error>(
	error: Error,
	status: status = "Bad_request",
): t<never, Error> => ({ kind: "Error", error, status });

export const map = <A, B, Error>(
	result: t<A, Error>,
	f: (value: A) => B,
): t<B, Error> =>
	result.kind === "Ok" ? ok(f(result.value), result.status) : result;

export const fold = <Value, Error, A>(
	result: t<Value, Error>,
	on_value: (value: Value) => A,
	on_error: (error: Error) => A,
): A =>
	result.kind === "Ok" ? on_value(result.value) : on_error(result.error);

/** Goes on with the value. A success keeps its status unless another is given. */
export function bind<A, B, Error>(
	result: t<A, Error>,
	f: (value: A) => outcome<B, Error>,
	{
		status,
		error_status = "Bad_request",
	}: { readonly status?: status; readonly error_status?: status } = {},
): t<B, Error> {
	if (result.kind === "Error") return result;
	const next = f(result.value);
	return next.kind === "Error"
		? error(next.error, error_status)
		: ok(next.value, status ?? result.status);
}

export const print_message = ({ text, range }: message): string =>
	range === undefined || Loc.is_dummy(range)
		? text
		: Loc.print_annoted([text, range], (text) => text);

/** What the user is told of a failure, at its place in the model if it has one. */
export function message_of_exception(error: unknown): message {
	const severity = "error";
	if (ExceptionDefn.is_located(error))
		return Loc.is_dummy(error.range)
			? { severity, text: error.message }
			: { severity, text: error.message, range: error.range };
	if (error instanceof Failure.Invalid_argument)
		return { severity, text: `Runtime error: ${error.message}` };
	const is_plain =
		error instanceof Failure.Failure || error instanceof Failure.Not_found;
	return { severity, text: is_plain ? error.message : String(error) };
}

// JSON

const is_severity = (word: string): word is severity =>
	(severities as readonly string[]).includes(word);

function severity_of_json(json: Json.t): severity {
	const word = JsonUtil.string.of_json(json);
	if (is_severity(word)) return word;
	return Json.refuse(
		word === "quiet"
			? "The message has no severity"
			: `The severity can't be read: "${word}" is no level`,
		json,
	);
}

export const message_codec = JsonUtil.record_with_defaults<message>(
	"Not a correct message",
	{ severity: "error", text: "" },
	{
		severity: { to_json: (severity) => severity, of_json: severity_of_json },
		text: JsonUtil.string,
		range: { ...JsonUtil.option(Loc.codec), of_json: Loc.codec.of_json },
	},
);

export const messages_codec = JsonUtil.list(message_codec);

function status_of_json(json: Json.t): status {
	for (const status in codes)
		if (codes[status as status] === json) return status as status;
	return Json.refuse(
		`Status ${Json.to_string(json)} is out of the scope of Duvov`,
		json,
	);
}

/** The tag, the value or the error, and the code of the status. */
export function codec<Value, Error>(
	value: JsonUtil.codec<Value>,
	error: JsonUtil.codec<Error>,
): JsonUtil.codec<t<Value, Error>> {
	return {
		to_json: (result) => [
			result.kind,
			result.kind === "Ok"
				? value.to_json(result.value)
				: error.to_json(result.error),
			codes[result.status],
		],
		of_json: (json) => {
			if (!Json.is_list(json) || json.length !== 3)
				return Json.refuse("Not a correct result", json);
			const [tag, inner, code] = json;
			if (tag === "Ok")
				return {
					kind: tag,
					value: value.of_json(inner),
					status: status_of_json(code),
				};
			if (tag === "Error")
				return {
					kind: tag,
					error: error.of_json(inner),
					status: status_of_json(code),
				};
			return Json.refuse(`${Json.to_string(tag)} is no kind of result`, json);
		},
	};
}

/** Reads the next result of a text, which may stand between angle brackets too. */
export function read<Value, Error>(
	lexer: Json.lexer,
	codec: JsonUtil.codec<t<Value, Error>>,
): t<Value, Error> {
	if (!Json.accept(lexer, "<")) return JsonUtil.read(lexer, codec);
	const items: Json.t[] = [];
	do items.push(Json.read(lexer));
	while (Json.accept(lexer, ","));
	Json.expect(lexer, ">");
	return codec.of_json(items);
}
