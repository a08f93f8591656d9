/**
 * The story compressor behind its messages: `["CONFIG",{...}]` says which stories the next
 * run makes, `["RUN", TRACE]` begins one and drops the one before, and `["GRAPH",ID]` asks
 * for all of a large story.
 */
import * as Story_json from "../api/story_json.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Exception from "../error_handlers/exception.ts";
import * as Configuration from "../terms/configuration.ts";
import type * as Cflow_handler from "./cflow_handler.ts";
import * as Compression_main from "./compression_main.ts";
import * as Dag from "./dag.ts";
import * as Duvov_instantiation from "./duvov_instantiation.ts";

const modes_codec = JsonUtil.record<Configuration.story_compression>(
	"Not a choice of stories",
	{ none: JsonUtil.bool, weak: JsonUtil.bool, strong: JsonUtil.bool },
);

/**
 * Makes the handler of the messages. Each is a text, or the parts of one that would be too
 * long. `pause` lets the next ones come first.
 */
export function on_message(
	pause: () => Promise<void>,
	post: (text: string) => void,
): (message: string | Iterable<string>) => Promise<void> | undefined {
	let modes = Configuration.no_stories;
	let latest_run: object | undefined;
	let table: Dag.table | undefined;
	const send_message = (message: Story_json.message): void =>
		post(JsonUtil.string_of_write(message, Story_json.codec));
	const say = (phase: Story_json.phase, text: string): void =>
		send_message({ kind: "Phase", phase, text });

	const make_stories = async (
		context: Cflow_handler.context,
		reading: Promise<Duvov_instantiation.run>,
		is_wanted: () => boolean,
	): Promise<void> => {
		const chosen = modes;
		try {
			const run = await reading;
			const found = Dag.init_table(run.trace.labels);
			table = found;
			await Compression_main.compress_and_print(context, run, chosen, found);
			const stories = Pp.counted(found.stories.length, "story", "stories");
			const observations = Pp.counted(run.observations.length, "observation");
			say("success", `${stories} from ${observations}`);
		} catch (error) {
			if (is_wanted()) say("faillure", Failure.reason(error));
		}
	};

	/** Nothing holds the text of the trace any more once that has been read. */
	const run = (trace: Json.lexer): Promise<void> => {
		const this_run = {};
		latest_run = this_run;
		table = undefined;
		say("start", "The trace is read");
		const is_wanted = (): boolean => latest_run === this_run;
		const context: Cflow_handler.context = {
			...Exception.create(),
			send_message,
			pause: async () => {
				await pause();
				if (!is_wanted()) throw new Failure.Failure("A newer run has begun");
			},
		};
		const reading = Duvov_instantiation.read(trace, (steps) => {
			const progress = { bool: "steps read", current: steps, total: 0 };
			send_message({ kind: "Progress", progress });
			return context.pause();
		});
		return make_stories(context, reading, is_wanted);
	};

	const send_graph = (id: number): void => {
		const story = table?.stories[id];
		if (story === undefined)
			throw new Failure.Not_found(`There is no story ${id}`);
		const graph = Dag.print(Dag.graph_of_story(story));
		send_message({ kind: "Graph", id, graph });
	};

	return (message) => {
		try {
			const lexer = Json.lexer(message);
			Json.expect(lexer, "[");
			const request = Json.read_string(lexer);
			Json.expect(lexer, ",");
			if (request === "RUN") return run(lexer);
			if (request === "CONFIG") modes = JsonUtil.read(lexer, modes_codec);
			else if (request === "GRAPH")
				send_graph(JsonUtil.read(lexer, JsonUtil.int));
			else throw new Failure.Failure(`Nobody can "${request}"`);
		} catch (error) {
			say("inprogress", Failure.reason(error));
		}
		return undefined;
	};
}
