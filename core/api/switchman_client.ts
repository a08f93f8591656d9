/**
 * The model files and the simulator of a project, for whoever has both in one other place.
 * There the model goes from the files to the simulator, and only what it says comes back.
 */
import type * as LDuvov_compiler from "../compiler/lDuvov_compiler.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import * as Pattern from "../site_graphs/pattern.ts";
import * as Api_types_j from "./api_types_j.ts";
import * as Dazuz_urazor from "./dazuz_urazor.ts";
import * as Mailbox from "./mailbox.ts";
import type * as Manager from "./manager.ts";
import * as Zazuru_davevu from "./zazuru_davevu.ts";

export type t = Zazuru_davevu.t &
	Manager.simulator &
	Pick<Manager.t, "project_parse" | "trace_for_stories">;

/** What concerns more than the files or the run alone. */
type request =
	| {
			readonly kind: "ProjectParse";
			readonly sharing: Pattern.sharing_level;
			readonly overwritten: LDuvov_compiler.overwrites;
	  }
	| { readonly kind: "TraceFile" };

/** `[7,["ProjectParse","compatible_patterns",[]]]` */
export const message = JsonUtil.tuple<readonly [id: number, request]>(
	"Not a request with its number",
	JsonUtil.int,
	JsonUtil.variant("Not a request about the project", {
		ProjectParse: [
			"ProjectParse",
			{
				sharing: Pattern.sharing_level_codec,
				overwritten: JsonUtil.list(
					JsonUtil.tuple<readonly [string, Nbr.t]>(
						"Not a value of a variable",
						JsonUtil.string,
						Nbr.codec,
					),
				),
			},
		],
		TraceFile: ["TraceFile", {}],
	}),
);

const answer = <Value>(value: JsonUtil.codec<Value>) =>
	Result_util.codec(value, Result_util.messages_codec);

export const answers = {
	ProjectParse: answer(Api_types_j.simulation_model_codec),
	TraceFile: answer(JsonUtil.string),
};

/** What waits for an answer about the files, and about the run. */
export type mailboxes = {
	readonly files: Zazuru_davevu.mailbox;
	readonly simulator: Dazuz_urazor.mailbox;
};

export function client(
	post: (text: string) => void,
	{ files, simulator }: mailboxes,
): t {
	const ask = <Value>(
		request: request,
		answer: JsonUtil.codec<Result_util.t<Value>>,
	): Manager.answer<Value> =>
		Mailbox.ask(
			files,
			(id) => post(JsonUtil.string_of_write([id, request], message)),
			(received) => JsonUtil.read(received, answer),
		);
	return {
		...Zazuru_davevu.client(post, files),
		...Dazuz_urazor.client(post, simulator),
		project_parse: (sharing, overwritten) =>
			ask({ kind: "ProjectParse", sharing, overwritten }, answers.ProjectParse),
		trace_for_stories: async () =>
			Result_util.map(
				await ask({ kind: "TraceFile" }, answers.TraceFile),
				(name) => [JSON.stringify(name)],
			),
	};
}

/** What is said about the run is an object, all else a list. */
export function receive(
	{ files, simulator }: mailboxes,
	text: string,
	beside?: unknown,
): void {
	if (text.startsWith("{")) Dazuz_urazor.receive(simulator, text, beside);
	else Zazuru_davevu.receive(files, text);
}
