/**
 * The model files and the simulator of a project, for whoever has both in one other place.
 * There the model goes from the files to the simulator, and only what it says comes back.
 */
import type * as LDuvov_compiler from "../compiler/lDuvov_compiler.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import * as Pattern from "../site_graphs/pattern.ts";
import * as Api_common from "./api_common.ts";
import * as Api_types_j from "./api_types_j.ts";
import * as Dazuz_urazor from "./dazuz_urazor.ts";
import * as Mailbox from "./mailbox.ts";
import type * as Manager from "./manager.ts";
import * as Zazuru_davevu from "./zazuru_davevu.ts";

export type t = Zazuru_davevu.t &
	Manager.simulator &
	Pick<Manager.t, "project_parse" | "trace_for_stories">;

/** What concerns more than the files or the run alone. */
type request = {
	readonly kind: "ProjectParse";
	readonly sharing: Pattern.sharing_level;
	readonly overwritten: LDuvov_compiler.overwrites;
};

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
	}),
);

export const answer = Result_util.codec(
	Api_types_j.simulation_model_codec,
	Result_util.messages_codec,
);

/** What waits for an answer about the files, and about the run. */
export type mailboxes = {
	readonly files: Zazuru_davevu.mailbox;
	readonly simulator: Dazuz_urazor.mailbox;
};

/** What a run has left comes in files of their own, which `take_file` takes by their names. */
export function client(
	post: (text: string) => void,
	{ files, simulator: mailbox }: mailboxes,
	take_file: (name: string) => Promise<Blob>,
): t {
	const simulator = Dazuz_urazor.client(post, mailbox);
	const taken = async (
		file: Manager.answer<Manager.content>,
	): Manager.answer<readonly [Blob]> =>
		Api_common.on_ok_then(await file, ([name]) =>
			Api_common.attempt(async () => [await take_file(String(name))]),
		);
	return {
		...Zazuru_davevu.client(post, files),
		...simulator,
		project_parse: (sharing, overwritten) => {
			const request = { kind: "ProjectParse", sharing, overwritten } as const;
			return Mailbox.ask(
				files,
				(id) => post(JsonUtil.string_of_write([id, request], message)),
				(received) => JsonUtil.read(received, answer),
			);
		},
		simulation_plot_table: (format) =>
			taken(simulator.simulation_plot_table(format)),
		simulation_file_text: (file) => taken(simulator.simulation_file_text(file)),
		simulation_raw_trace: () => taken(simulator.simulation_raw_trace()),
		simulation_outputs_zip: async () => {
			const name = await simulator.simulation_outputs_zip();
			const content = Result_util.map(name, (name) => [name]);
			const archive = await taken(Promise.resolve(content));
			return Result_util.map(archive, ([blob]) => blob);
		},
		// The story compressor takes the file itself.
		trace_for_stories: async () =>
			Result_util.map(await simulator.simulation_raw_trace(), ([name]) => [
				JSON.stringify(name),
			]),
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
