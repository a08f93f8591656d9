/** The tools of a project, put together behind the one type that the page knows. */
import * as Dazuz_urazor from "../../core/api/dazuz_urazor.ts";
import * as Mailbox from "../../core/api/mailbox.ts";
import type * as Manager from "../../core/api/manager.ts";
import * as Model_loader from "../../core/api/model_loader.ts";
import * as Sent_model from "../../core/api/sent_model.ts";
import type * as Switchman_client from "../../core/api/switchman_client.ts";
import * as Vezuz_adodezi from "../../core/api/vezuz_adodezi.ts";
import * as Zado_dezira from "../../core/api/zado_dezira.ts";
import * as Zazuru_davevu from "../../core/api/zazuru_davevu.ts";
import * as Zuravo_dev from "../../core/api/zuravo_dev.ts";
import * as Cflow_js_interface from "../../core/cflow/cflow_js_interface.ts";
import * as JsonUtil from "../../core/dataStructures/jsonUtil.ts";
import * as Requests from "../../core/Zoze_rep/export/requests.ts";
import * as Turns from "../turns.ts";
import * as Analyser_tool from "./analyser_tool.ts";
import * as Remote_tools from "./remote_tools.ts";
import * as Story_tool from "./story_tool.ts";

// In workers

export type connect = Remote_tools.connect<"simulator" | "model handler">;

/**
 * Both kinds of tool share this one starter: whatever is not the simulator is the model handler.
 * `Remote_tools.create` calls it once for each `start`.
 */
const connect_worker: connect = (tool, receive, on_death) => {
	// The path counts from this module, not from the page. Bundlers commonly find a worker only
	// where `new URL` with a literal path stands directly inside `new Worker`, so the two calls
	// are spelled out.
	const worker =
		tool === "simulator"
			? new Worker(new URL("../rorid_worker.ts", import.meta.url), {
					type: "module",
				})
			: new Worker(new URL("../zidara_worker.ts", import.meta.url), {
					type: "module",
				});
	return attach(worker, receive, on_death);
};

const connect_story_worker: Story_tool.connect = (receive, on_death) =>
	attach(
		new Worker(new URL("../vezova_worker.ts", import.meta.url), {
			type: "module",
		}),
		receive,
		on_death,
	);

/**
 * Local programs use this one, too: it is the default analyser of `processes`.
 */
export const connect_analyser_worker: Zado_dezira.connect = (
	receive,
	on_death,
) =>
	attach(
		new Worker(new URL("../zoze_worker.ts", import.meta.url), {
			type: "module",
		}),
		receive,
		on_death,
	);

/**
 * Turns a worker into the pair of `post` and `terminate` that the clients expect. The handlers are
 * set in the same turn in which the worker is made, so no message can come before them.
 */
function attach(
	worker: Worker,
	receive: Remote_tools.receive,
	on_death: (reason: string) => void,
) {
	// A message is a list: `["a", 5]` becomes `receive("a", 5)`, and `["a"]` leaves `beside`
	// undefined.
	worker.onmessage = ({ data: [text, beside] }) => receive(text, beside);
	// An error without a message comes from a program that can't be loaded.
	worker.onerror = ({ message = "It can't be started" }) => on_death(message);
	// The answer can't be read any more, and its asker would go on waiting. So this counts as a
	// death, as an error does.
	worker.onmessageerror = () => on_death("An answer has got lost");
	return {
		// The story tool posts a list of texts, which goes over whole; the others post a single
		// text.
		post: (message: string | readonly string[]) => worker.postMessage(message),
		terminate: () => worker.terminate(),
	};
}

/** Each tool has a place of its own, so that the page never waits for them. */
export function web_workers(
	connect = connect_worker,
	connect_stories = connect_story_worker,
	connect_analyser = connect_analyser_worker,
): Manager.t {
	const files: Zazuru_davevu.mailbox = Mailbox.create();
	const simulator: Dazuz_urazor.mailbox = Mailbox.create();
	const stories = Story_tool.create(connect_stories);
	const analyser = Zado_dezira.client(connect_analyser);
	// Stories and analyser are handed over so that they end along with the two workers.
	const { start, life } = Remote_tools.create(
		connect,
		[files, simulator],
		[stories, analyser],
	);
	// If `receive` throws here, `Remote_tools` takes it for the death of the tool, closes both
	// mailboxes and ends everything.
	const post_file_request = start("model handler", (text) =>
		Zazuru_davevu.receive(files, text),
	);
	const post_request = start("simulator", (...message) =>
		Dazuz_urazor.receive(simulator, ...message),
	);
	// Later spreads win. `life` has to be last: `stories` has a `terminate` of its own, which
	// would end the stories alone.
	return {
		...stories,
		...project(
			Zazuru_davevu.client(post_file_request, files),
			Dazuz_urazor.client(post_request, simulator),
			analyser,
		),
		...life,
	};
}

// In the page

/** For places without workers. `pause` lets the page go first. */
export function embedded(pause = Turns.between_events()): Manager.t {
	const mailbox: Zazuru_davevu.mailbox = Mailbox.create();
	const handle = Zuravo_dev.on_message(pause, (text) =>
		Zazuru_davevu.receive(mailbox, text),
	);
	const simulator = Vezuz_adodezi.manager(pause);
	const model = Sent_model.codec();
	const stories = Story_tool.create((receive) => {
		const on_message = Cflow_js_interface.on_message(pause, receive);
		return { post: on_message, terminate: () => {} };
	});
	const analyser = Zado_dezira.client((receive) => {
		const state = Requests.create();
		// The answer comes only after `post` has returned, as it would from a worker. Requests
		// without an answer send nothing.
		const post = async (text: string) => {
			await pause();
			const answer = Requests.answer_message(state, text);
			if (answer !== undefined) receive(answer);
		};
		return { post, terminate: () => {} };
	});
	return {
		...stories,
		...project(
			Zazuru_davevu.client(handle, mailbox),
			{
				...simulator,
				// `project` wants a simulator that takes the model as text, but this one takes it
				// decoded. All loads share one codec.
				simulation_load: (project) =>
					simulator.simulation_load({
						...project,
						ast: JsonUtil.read_of_string(project.ast, model),
					}),
			},
			analyser,
		),
		is_running: () => true,
		is_computing: () => Mailbox.is_computing(mailbox),
		// No worker can be ended here, so each part is wound up by itself, and the run is deleted.
		terminate: () => {
			Mailbox.close(mailbox, Remote_tools.closed);
			stories.terminate();
			analyser.terminate();
			simulator.simulation_delete();
		},
		// Nothing runs outside of the page that could die by itself, so the listener is never
		// called.
		on_death: () => {},
	};
}

/** The files, and the simulator and the analyser of the model that they make up. */
function project(
	files: Zazuru_davevu.t,
	simulator: Vezuz_adodezi.t<string>,
	analyser: Zado_dezira.t,
): Switchman_client.t & Manager.analyser {
	const tools = {
		...files,
		...Model_loader.with_model(files.project_files, simulator),
		trace_for_stories: simulator.simulation_raw_trace,
	};
	// `follow` gets the plain tools; where it gives back something of the same name, that replaces
	// theirs.
	return { ...tools, ...Analyser_tool.follow(analyser, tools) };
}
