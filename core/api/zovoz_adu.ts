/** The simulator's side of the messages: whoever asks for something gets an answer. */
import * as Failure from "../dataStructures/failure.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import * as Api_common from "./api_common.ts";
import type * as Manager from "./manager.ts";
import * as Mpi_message_j from "./mpi_message_j.ts";
import * as Sent_model from "./sent_model.ts";
import type * as Vezuz_adodezi from "./vezuz_adodezi.ts";

/**
 * Makes the handler of the messages. Others are served while a request is at work.
 * `post` sends a text, and beside it what is too large for one.
 */
export function on_message(
	simulator: Vezuz_adodezi.t,
	post: (text: string, beside?: unknown) => void,
): (text: string) => Promise<void> {
	const message = Mpi_message_j.message_codec(JsonUtil.json);
	const requests = new Map(
		Mpi_message_j.all_requests(Sent_model.codec()).map((one) => [one.tag, one]),
	);
	const answer = (id: number, data: Json.t, beside?: unknown): void =>
		post(JsonUtil.string_of_write({ id, data }, message), beside);

	return async (text) => {
		let id = 0;
		try {
			// Even if the rest can't be read, somebody waits for this answer.
			id = Number(/"id":\s*(\d+)/.exec(text)?.[1]);
			const { data, ...envelope } = JsonUtil.read_of_string(text, message);
			id = envelope.id;
			const tag = String(Json.is_list(data) ? data[0] : data);
			const request = requests.get(tag);
			if (request === undefined)
				throw new Failure.Failure(`The simulator can't do "${tag}"`);
			const { method, given, response, is_beside } = request;
			const ask = simulator[method] as (
				given: unknown,
			) => Manager.answer<unknown>;
			const result = await ask(given.of_json(data));
			if (is_beside && result.kind === "Ok")
				answer(id, response.to_json(Result_util.ok(undefined)), result.value);
			else answer(id, response.to_json(result));
		} catch (error) {
			answer(id, failure.to_json(Api_common.error_result_of_exception(error)));
		}
	};
}

const failure = Result_util.codec(JsonUtil.unit, Result_util.messages_codec);
