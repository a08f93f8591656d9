/** The tools of a project without a browser, in each of the ways in which the page has them. */
import "./shell_here.ts";
import * as Vezuz_adodezi from "../core/api/vezuz_adodezi.ts";
import type * as Zado_dezira from "../core/api/zado_dezira.ts";
import * as Zovoz_adu from "../core/api/zovoz_adu.ts";
import * as Zuravo_dev from "../core/api/zuravo_dev.ts";
import * as Cflow_js_interface from "../core/cflow/cflow_js_interface.ts";
import * as Requests from "../core/Zoze_rep/export/requests.ts";
import * as Local_programs from "../gui/state/local_programs.ts";
import * as Runtime_processes from "../gui/state/runtime_processes.ts";
import * as Runtime_web_workers from "../gui/state/runtime_web_workers.ts";
import type * as Story_tool from "../gui/state/story_tool.ts";

/**
 * setImmediate lets the event loop go round, so messages that are waiting get their turn. A
 * promise that is already resolved would hold them back.
 */
export const turn = () => new Promise<void>((resolve) => setImmediate(resolve));

/** Messages go through copies, as they do between a page and its workers. */
export const connect_here: Runtime_web_workers.connect = (tool, receive) => {
	let is_alive = true;
	const post = (text: string, beside?: unknown): void => {
		// The copy is made at once and not on delivery, so what the sender changes afterwards
		// doesn't reach the receiver.
		const copy = structuredClone(beside);
		// Whether the connection is alive is asked on delivery, which drops messages that were
		// still under way when it was terminated.
		setImmediate(() => is_alive && receive(text, copy));
	};
	// Made for either tool, so that terminate can delete the simulation without asking which tool
	// it serves.
	const simulator = Vezuz_adodezi.manager(turn);
	const on_message =
		tool === "simulator"
			? Zovoz_adu.on_message(simulator, post)
			: Zuravo_dev.on_message(turn, post);
	return {
		post: (text) => setImmediate(() => is_alive && on_message(text)),
		terminate: () => {
			is_alive = false;
			simulator.simulation_delete();
		},
	};
};

const connect_stories: Story_tool.connect = (receive) => {
	// Unlike the other two connections, this one hands messages over directly, without a delay or
	// a copy.
	const on_message = Cflow_js_interface.on_message(turn, receive);
	return { post: on_message, terminate: () => {} };
};

const connect_analyser: Zado_dezira.connect = (receive) => {
	// The state belongs to one connection, so two connections share nothing between their
	// requests.
	const state = Requests.create();
	const post = (text: string) => {
		const answer = Requests.answer_message(state, text);
		// Some messages have no answer, and then nothing is sent back.
		if (answer !== undefined) receive(answer);
	};
	return { post: (text) => setImmediate(post, text), terminate: () => {} };
};

/**
 * The second entry of each pair is a function, so a manager is made only when a test asks for one,
 * and tests needn't share it.
 */
export const managers = [
	["in the page", () => Runtime_web_workers.embedded(turn)],
	[
		"over messages",
		() =>
			Runtime_web_workers.web_workers(
				connect_here,
				connect_stories,
				connect_analyser,
			),
	],
	[
		"in programs",
		() =>
			Runtime_processes.processes(
				Local_programs.start,
				(reason) => {
					// A reason that is reported here becomes an error and can't pass unnoticed.
					throw new Error(reason);
				},
				connect_analyser,
			),
	],
] as const;
