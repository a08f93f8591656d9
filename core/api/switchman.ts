/**
 * The model files and the simulator of a project behind one connection. A message about the
 * run is an object, all others are lists; each is answered in its own form.
 */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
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
 * `pause` lets others go first. `write_file` leaves a file for other programs, and answers
 * its name.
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
	const on_file_message = Zuravo_dev.on_message(pause, post, catalog);
	const on_simulator_message = Zovoz_adu.on_message(simulator, post);

	const on_project_message = async (text: string): Promise<void> => {
		const { answers, message } = Switchman_client;
		const [id, request] = JsonUtil.read_of_string(text, message);
		const answer =
			request.kind === "ProjectParse"
				? answers.ProjectParse.to_json(
						await simulator.project_parse(request.sharing, request.overwritten),
					)
				: answers.TraceFile.to_json(
						await Api_common.on_ok_then(
							await simulator.simulation_raw_trace(),
							(trace) => Api_common.attempt(() => write_file(trace)),
						),
					);
		post(Json.to_string([id, answer]));
	};

	return (text) => {
		if (text.startsWith("{")) return on_simulator_message(text);
		// Whatever is wrong with the request, the other one knows how to say so.
		return /^\[\d+,\["(ProjectParse",|TraceFile")/.test(text)
			? on_project_message(text).catch(() => on_file_message(text))
			: on_file_message(text);
	};
}
