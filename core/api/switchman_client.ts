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

/** `[7,["ProjectParse","compatible_patterns",[]]]` */
export const parse_request = JsonUtil.tuple<
	readonly [
		id: number,
		{
			readonly kind: "ProjectParse";
			readonly sharing: Pattern.sharing_level;
			readonly overwritten: LDuvov_compiler.overwrites;
		},
	]
>(
	"Not a request to read the model",
	JsonUtil.int,
	JsonUtil.variant("Not a way to read the model", {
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

export const parse_answer = Result_util.codec(
	Api_types_j.simulation_model_codec,
	Result_util.messages_codec,
);

/** What waits for an answer about the files, and about the run. */
export type mailboxes = {
	readonly files: Zazuru_davevu.mailbox;
	readonly simulator: Dazuz_urazor.mailbox;
};

export const client = (
	post: (text: string) => void,
	{ files, simulator }: mailboxes,
): Zazuru_davevu.t & Manager.simulator & Pick<Manager.t, "project_parse"> => ({
	...Zazuru_davevu.client(post, files),
	...Dazuz_urazor.client(post, simulator),
	project_parse: (sharing, overwritten) =>
		Mailbox.ask(
			files,
			(id) => {
				const command = { kind: "ProjectParse", sharing, overwritten } as const;
				post(JsonUtil.string_of_write([id, command], parse_request));
			},
			(answer) => JsonUtil.read(answer, parse_answer),
		),
});

/** What is said about the run is an object, all else a list. */
export function receive(
	{ files, simulator }: mailboxes,
	text: string,
	beside?: unknown,
): void {
	if (text.startsWith("{")) Dazuz_urazor.receive(simulator, text, beside);
	else Zazuru_davevu.receive(files, text);
}
