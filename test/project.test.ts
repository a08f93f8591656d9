/** A project as the page uses it: its files, their model, and one run. */
import { expect, test } from "vitest";
import type * as Api_types_j from "../core/api/api_types_j.ts";
import type * as Manager from "../core/api/manager.ts";
import * as Runtime_web_workers from "../gui/state/runtime_web_workers.ts";
import * as Models from "./models.ts";

const turn = () => new Promise<void>((resolve) => setImmediate(resolve));

async function ok<Value>(answer: Manager.answer<Value>): Promise<Value> {
	const result = await answer;
	if (result.kind === "Error") throw new Error(JSON.stringify(result.error));
	return result.value;
}

const parameter: Api_types_j.simulation_parameter = {
	simulation_plot_period: 1,
	simulation_pause_condition: "[T] > 10",
	simulation_seed: 1,
	simulation_store_trace: false,
};

const whole_plot: Api_types_j.plot_limit = {
	offset: undefined,
	nb_points: undefined,
	thinned_to: undefined,
};

const read = (manager: Manager.t) =>
	manager.project_parse("Compatible_patterns", []);

async function until_it_rests(
	manager: Manager.t,
): Promise<Api_types_j.simulation_info> {
	for (;;) {
		const info = await ok(manager.simulation_info());
		if (info.simulation_info_rest !== undefined) return info;
		await turn();
	}
}

test("a model is written, run, changed while it rests, and run on", async () => {
	const manager = Runtime_web_workers.embedded(turn);
	await ok(manager.file_create(0, "model.duvov", Models.binding));
	await ok(read(manager));
	await ok(manager.simulation_start(parameter));
	const { simulation_info_progress, simulation_info_rest } =
		await until_it_rests(manager);
	expect(simulation_info_progress).toMatchObject({
		simulation_progress_time: 10,
		simulation_progress_time_percentage: 100,
	});
	expect(simulation_info_rest).toEqual({
		kind: "Paused",
		reason: "The run has reached time 10.",
	});

	const printed = await ok(
		manager.simulation_intervention(`$ADD 300 A(x[.]); $PRINT ("" . |A()|)`),
	);
	expect(printed).toBe("400");
	await ok(manager.simulation_continue("[T] > 20"));
	await until_it_rests(manager);
	const { plot_series } = await ok(manager.simulation_detail_plot(whole_plot));
	expect(plot_series.map(([time]) => time)).toEqual(
		Array.from({ length: 21 }, (_, time) => time),
	);
	const all_A = plot_series.map(([, bound = 0, free = 0]) => bound + free);
	expect(all_A).toEqual(plot_series.map((_, time) => (time > 10 ? 400 : 100)));

	await ok(manager.simulation_stop());
	expect((await manager.simulation_continue("[T] > 30")).kind).toBe("Error");
	expect(await ok(manager.simulation_detail_plot(whole_plot))).toMatchObject({
		plot_series,
	});
	manager.terminate();
});
