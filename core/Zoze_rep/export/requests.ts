/** Answers whoever asks about a model, from a worker or another program. */
import * as Analyser_requests from "../../api/analyser_requests.ts";
import * as Sent_model from "../../api/sent_model.ts";
import * as Failure from "../../dataStructures/failure.ts";
import * as Json from "../../dataStructures/json.ts";
import * as JsonUtil from "../../dataStructures/jsonUtil.ts";
import * as Result_util from "../../dataStructures/result_util.ts";
import * as Ast from "../../grammar/ast.ts";
import * as Export from "./export.ts";

/** The one model that requests are about, with what is known of it so far. */
export type state = {
	model: Export.t;
	/** Keeps the files of the model, to read only those that change. */
	readonly form: JsonUtil.codec<Ast.parsing_compil>;
};

export const create = (): state => ({
	model: Export.create(() => Ast.empty_compil),
	form: Sent_model.codec(),
});

export type answer =
	| { readonly code: "SUCCESS"; readonly data: Json.t }
	/** The data is a list of messages. */
	| { readonly code: "ERROR"; readonly data: Json.t };

/** Takes a list of the request's tag and its arguments. */
export function answer(state: state, request: Json.t): answer {
	try {
		const data = result(state, request);
		const problems = state.model.context.errors.list;
		return problems.length === 0
			? { code: "SUCCESS", data }
			: error(
					problems.map(({ message, range }) => ({
						severity: "error",
						text: message,
						...(range && { range }),
					})),
				);
	} catch (failure) {
		return error([Result_util.message_of_exception(failure)]);
	}
}

const error = (messages: readonly Result_util.message[]): answer => ({
	code: "ERROR",
	data: Result_util.messages_codec.to_json(messages),
});

function result(state: state, request: Json.t): Json.t {
	const [tag, ...arguments_] = Json.is_list(request) ? request : [request];
	if (tag === Analyser_requests.initialise) {
		const [model = null] = arguments_;
		state.model = Export.create(() => state.form.of_json(model));
		return null;
	}
	const asked = Analyser_requests.requests.find((one) => one.tag === tag);
	if (asked === undefined)
		throw new Failure.Failure(`The analyser can't do ${Json.to_string(tag)}`);
	const { given, may_lack_first } = asked;
	if (may_lack_first && arguments_.length === given.length - 1)
		arguments_.unshift(null);
	const values = given.map((form, i) => form.of_json(arguments_[i] ?? null));
	const compute = state.model.results[asked.method] as (
		...given: unknown[]
	) => unknown;
	return asked.answer.to_json(compute(...values));
}

// Messages

type message = { readonly id: number; readonly data: Json.t };

const message = JsonUtil.record<message>("This is no request", {
	id: JsonUtil.int,
	data: JsonUtil.json,
});

/**
 * The text that answers `{"id":3,"data":["contact map","medium"]}`. To what is no
 * request there is none.
 */
export function answer_message(state: state, text: string): string | undefined {
	let request: message;
	try {
		request = JsonUtil.read_of_string(text, message);
	} catch {
		return undefined;
	}
	const { code, data } = answer(state, request.data);
	return Json.to_string(
		Json.object([
			["id", request.id],
			["code", code],
			["data", data],
		]),
	);
}
