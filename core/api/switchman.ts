/**
 * The model files and the simulator of a project behind one connection. A message about the
 * run is an object, all others are lists; each is answered in its own form.
 */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import * as Kfiles from "../grammar/kfiles.ts";
import * as Api_common from "./api_common.ts";
import type * as Manager from "./manager.ts";
import * as Model_loader from "./model_loader.ts";
import type * as Results from "./results.ts";
import * as Switchman_client from "./switchman_client.ts";
import * as Vezuz_adodezi from "./vezuz_adodezi.ts";
import * as Zovoz_adu from "./zovoz_adu.ts";
import * as Zuravo_dev from "./zuravo_dev.ts";

/**
 * `pause` lets others go first. `write_file` leaves a file for others, and answers its name:
 * they would take minutes to hear all that a long trace says. `room` is that of a run.
 */
export function on_message(
	pause: () => Promise<void>,
	write_file: (content: Manager.content) => Promise<string>,
	post: (text: string, beside?: unknown) => void,
	room?: Results.room,
): (text: string) => Promise<void> {
	const catalog = Kfiles.create();
	const simulator = Model_loader.with_model(
		() => Kfiles.parse(catalog, pause),
		Vezuz_adodezi.manager(pause, room),
	);
	const in_file = async (
		content: Manager.answer<Manager.content>,
	): Manager.answer<readonly [string]> =>
		Api_common.on_ok_then(await content, (content) =>
			Api_common.attempt(async () => [await write_file(content)]),
		);
	const on_file_message = Zuravo_dev.on_message(pause, post, catalog);
	const on_simulator_message = Zovoz_adu.on_message(
		{
			...simulator,
			simulation_plot_table: (format) =>
				in_file(simulator.simulation_plot_table(format)),
			simulation_file_text: (file) =>
				in_file(simulator.simulation_file_text(file)),
			simulation_raw_trace: () => in_file(simulator.simulation_raw_trace()),
			simulation_outputs_zip: async () => {
				const archive = await simulator.simulation_outputs_zip();
				const content = Result_util.map(archive, (archive) => [archive]);
				const file = await in_file(Promise.resolve(content));
				return Result_util.map(file, ([name]) => name);
			},
		},
		post,
	);

	const on_project_message = async (text: string): Promise<void> => {
		const { answer, message } = Switchman_client;
		const [id, request] = JsonUtil.read_of_string(text, message);
		const model = await simulator.project_parse(
			request.sharing,
			request.overwritten,
		);
		post(Json.to_string([id, answer.to_json(model)]));
	};

	return (text) => {
		if (text.startsWith("{")) return on_simulator_message(text);
		// Whatever is wrong with the request, the other one knows how to say so.
		return /^\[\d+,\["ProjectParse",/.test(text)
			? on_project_message(text).catch(() => on_file_message(text))
			: on_file_message(text);
	};
}
