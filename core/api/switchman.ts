/**
 * The model files and the simulator of a project behind one connection. A message about the
 * run is an object, all others are lists; each is answered in its own form.
 */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Kfiles from "../grammar/kfiles.ts";
import * as Model_loader from "./model_loader.ts";
import * as Switchman_client from "./switchman_client.ts";
import * as Vezuz_adodezi from "./vezuz_adodezi.ts";
import * as Zovoz_adu from "./zovoz_adu.ts";
import * as Zuravo_dev from "./zuravo_dev.ts";

/** `pause` lets others go first. */
export function on_message(
	pause: () => Promise<void>,
	post: (text: string, beside?: unknown) => void,
): (text: string) => Promise<void> {
	const catalog = Kfiles.create();
	const simulator = Model_loader.with_model(
		() => Kfiles.parse(catalog, pause),
		Vezuz_adodezi.manager(pause),
	);
	const on_file_message = Zuravo_dev.on_message(pause, post, catalog);
	const on_simulator_message = Zovoz_adu.on_message(simulator, post);
	const parse = async (text: string): Promise<void> => {
		const { parse_request, parse_answer } = Switchman_client;
		const request = JsonUtil.read_of_string(text, parse_request);
		const [id, { sharing, overwritten }] = request;
		const answer = await simulator.project_parse(sharing, overwritten);
		post(Json.to_string([id, parse_answer.to_json(answer)]));
	};
	return (text) => {
		if (text.startsWith("{")) return on_simulator_message(text);
		// Whatever is wrong with the request, the other one knows how to say so.
		return /^\[\d+,\["ProjectParse",/.test(text)
			? parse(text).catch(() => on_file_message(text))
			: on_file_message(text);
	};
}
