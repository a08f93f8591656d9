/** The simulator, for whoever has it run in another place. */
import type * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import * as Mailbox from "./mailbox.ts";
import * as Mpi_message_j from "./mpi_message_j.ts";
import type * as Vezuz_adodezi from "./vezuz_adodezi.ts";

/**
 * Carries calls of the simulator across a boundary that takes only text, with room for one more
 * value beside an answer. A call on the client posts its data under an id from the mailbox;
 * `receive` takes the text that comes back and hands it to the call waiting under that id. So both
 * need the same mailbox.
 */
export type mailbox = Mailbox.t<{
	readonly data: Json.t;
	readonly beside: unknown;
}>;

/** It has the methods of the simulator. Each posts a request and waits for the answer. */
export function client(
	post: (text: string) => void,
	mailbox: mailbox,
): Vezuz_adodezi.t<string> {
	const methods = Mpi_message_j.all_requests(JsonUtil.text).map(
		({ method, given, response, is_beside }) => {
			const message = Mpi_message_j.message_codec(given);
			// Even where the value beside is the answer, the JSON is decoded first, so that an
			// error in it reaches the caller.
			const ask = (data: unknown) =>
				Mailbox.ask(
					mailbox,
					(id) => post(JsonUtil.string_of_write({ id, data }, message)),
					({ data, beside }) =>
						Result_util.map(response.of_json(data), (value) =>
							is_beside ? beside : value,
						),
				);
			return [method, ask] as const;
		},
	);
	return Object.fromEntries(methods) as unknown as Vezuz_adodezi.t<string>;
}

export function receive(
	mailbox: mailbox,
	text: string,
	beside?: unknown,
): void {
	// The data stays undecoded here, because only the call that waits knows which codec fits its
	// response.
	const message = Mpi_message_j.message_codec(JsonUtil.json);
	const { id, data } = JsonUtil.read_of_string(text, message);
	Mailbox.receive(mailbox, id, { data, beside });
}
