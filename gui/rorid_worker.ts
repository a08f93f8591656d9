/** The simulator in a worker of the page. */
import type * as Manager from "../core/api/manager.ts";
import * as Vezuz_adodezi from "../core/api/vezuz_adodezi.ts";
import * as Zovoz_adu from "../core/api/zovoz_adu.ts";
import * as Result_util from "../core/dataStructures/result_util.ts";
import * as Turns from "./turns.ts";

const simulator = Vezuz_adodezi.manager(Turns.between_messages());

/** The page gets a name for it: while a long trace is copied, it would wait for seconds. */
const kept_by_browser = async (
	answer: Manager.answer<Manager.content>,
): Manager.answer<readonly [Blob]> =>
	Result_util.map(await answer, (content) => [new Blob([...content])]);

const on_message = Zovoz_adu.on_message(
	{
		...simulator,
		simulation_plot_table: (format) =>
			kept_by_browser(simulator.simulation_plot_table(format)),
		simulation_file_text: (file) =>
			kept_by_browser(simulator.simulation_file_text(file)),
		simulation_raw_trace: () =>
			kept_by_browser(simulator.simulation_raw_trace()),
		simulation_outputs_zip: async () =>
			Result_util.map(
				await simulator.simulation_outputs_zip(),
				(archive) => new Blob([archive]),
			),
	},
	(...message) => postMessage(message),
);

self.onmessage = ({ data }) => on_message(data);
