/**
 * The static analyser, for whoever has it work in another place. It computes without a
 * break: one that is still at work when the model changes is ended, and another one starts.
 */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import * as Analyser_requests from "./analyser_requests.ts";
import * as Mailbox from "./mailbox.ts";
import type * as Manager from "./manager.ts";

/** Starts an analyser somewhere. */
export type connect = (
	receive: (text: string) => void,
	on_death: (reason: string) => void,
) => {
	readonly post: (text: string) => void;
	readonly terminate: () => void;
};

export type t = Manager.analyser & {
	/**
	 * Whatever is asked from now on is about this model. It is the JSON text of the syntax
	 * tree or of the files, as `Sent_model` reads them.
	 */
	readonly initialise: (model: string) => void;
	readonly terminate: () => void;
};

/** `data` is JSON text that nobody has looked into: a whole influence map stays as it is. */
type answer = { readonly is_success: boolean; readonly data: string };

const frame = /^\{"id":(\d+),"code":"(SUCCESS|ERROR)","data":/;

const read = <Value>(data: string, form: JsonUtil.codec<Value>): Value =>
	form.of_json(
		Object.is(form, JsonUtil.text)
			? { kind: "written", text: data }
			: Json.of_string(data),
	);

const overtaken = "The model has changed before the analyser could answer";
const ended = "The tools of the project have ended";

/**
 * Nobody has to be told of an answer like this: a newer one is about to come, from new tools
 * if the old ones have ended.
 */
export const is_overtaken = (result: Result_util.t<unknown>): boolean =>
	result.kind === "Error" &&
	[overtaken, ended].includes(result.error[0]?.text ?? "");

export function client(connect: connect): t {
	type mailbox = Mailbox.t<answer>;
	let mailbox: mailbox = Mailbox.create();
	let connection: ReturnType<connect> | undefined;
	Mailbox.close(mailbox, "There is no model to analyse yet");

	const end = (reason: string): void => {
		connection?.terminate();
		connection = undefined;
		Mailbox.close(mailbox, reason);
	};
	const start = (): void => {
		const own: mailbox = Mailbox.create();
		mailbox = own;
		const die = (problem: string): void => {
			if (own === mailbox && own.end === undefined)
				end(`The analyser has died. ${problem}`);
		};
		const receive = (text: string): void => {
			const [beginning, id, code] = frame.exec(text) ?? [];
			if (beginning === undefined) {
				die(`Nobody understands what it says: ${text.slice(0, 100)}`);
				return;
			}
			Mailbox.receive(own, Number(id), {
				is_success: code === "SUCCESS",
				data: text.slice(beginning.length, -1),
			});
		};
		try {
			connection = connect(receive, die);
		} catch (error) {
			die(`It can't be started: ${error}`);
		}
	};
	const ask = <Value>(
		request: readonly Json.t[],
		form: JsonUtil.codec<Value>,
	): Manager.answer<Value> =>
		Mailbox.ask(
			mailbox,
			(id) =>
				connection?.post(
					Json.to_string(
						Json.object([
							["id", id],
							["data", request],
						]),
					),
				),
			({ is_success, data }) =>
				is_success
					? Result_util.ok(read(data, form))
					: Result_util.error(read(data, Result_util.messages_codec)),
		);

	const methods = Analyser_requests.requests.map(
		({ method, tag, given, answer }) => {
			const call = (...values: unknown[]) =>
				ask([tag, ...given.map((form, i) => form.to_json(values[i]))], answer);
			return [method, call] as const;
		},
	);
	return {
		...(Object.fromEntries(methods) as unknown as Manager.analyser),
		initialise: (model) => {
			if (Mailbox.is_computing(mailbox)) end(overtaken);
			if (mailbox.end !== undefined) start();
			ask(
				[Analyser_requests.initialise, { kind: "written", text: model }],
				JsonUtil.unit,
			);
		},
		terminate: () => end(ended),
	};
}
