/** The tools of a project without a browser, in each of the ways in which the page has them. */
import * as Vezuz_adodezi from "../core/api/vezuz_adodezi.ts";
import * as Zovoz_adu from "../core/api/zovoz_adu.ts";
import * as Zuravo_dev from "../core/api/zuravo_dev.ts";
import * as Requests from "../core/Zoze_rep/export/requests.ts";
import * as Runtime_web_workers from "../gui/state/runtime_web_workers.ts";

export const turn = () => new Promise<void>((resolve) => setImmediate(resolve));

/** Messages go through copies, as they do between a page and its workers. */
export const connect_here: Runtime_web_workers.connect = (tool, receive) => {
	let is_alive = true;
	const post = (text: string, beside?: unknown): void => {
		const copy = structuredClone(beside);
		setImmediate(() => is_alive && receive(text, copy));
	};
	const analyser = Requests.create();
	const simulator = Vezuz_adodezi.manager(turn);
	const on_message =
		tool === "simulator"
			? Zovoz_adu.on_message(simulator, post)
			: tool === "model handler"
				? Zuravo_dev.on_message(turn, post)
				: (text: string) => {
						const answer = Requests.answer_message(analyser, text);
						if (answer !== undefined) post(answer);
					};
	return {
		post: (text) => setImmediate(() => is_alive && on_message(text)),
		terminate: () => {
			is_alive = false;
			simulator.simulation_delete();
		},
	};
};

export const managers = [
	["in the page", () => Runtime_web_workers.embedded(turn)],
	["over messages", () => Runtime_web_workers.web_workers(connect_here)],
] as const;
