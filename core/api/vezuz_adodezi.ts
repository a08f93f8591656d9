/** The simulator of a project: the model that its runs take, and one run. */
import * as Failure from "../dataStructures/failure.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Fluxmap from "../simulation/fluxmap.ts";
import * as Api_common from "./api_common.ts";
import type * as Api_types_j from "./api_types_j.ts";
import * as Archive from "./archive.ts";
import * as Duvov_facade from "./duvov_facade.ts";
import * as Long_plot from "./long_plot.ts";
import type * as Manager from "./manager.ts";
import * as Project_model from "./project_model.ts";
import * as Results from "./results.ts";

/**
 * Holds at most one model and one run, and serves the requests of the simulator from them. A load
 * puts the promise of its model in place at once, so a start that comes right after waits for that
 * model. A start turns the model into a run, which then goes on in the background while other
 * calls read its results or steer it. Loads and starts mark themselves with a fresh object; work
 * whose mark has been replaced or cleared fails at its next pause.
 */
export type t<ast = Ast.parsing_compil> = Manager.simulator & {
	/** Compiles the model that the next run takes. A newer call makes this one give up. */
	readonly simulation_load: (
		project: Api_types_j.project_parse<ast>,
	) => Manager.answer<Api_types_j.simulation_model>;
};

/** `pause` lets others go first. Without `room`, the run keeps what a page can hold. */
export function manager(pause: Duvov_facade.pause, room?: Results.room): t {
	let model: Manager.answer<Project_model.t> | undefined;
	let run: Duvov_facade.t | undefined;
	/** The load and the start that are at work. One that finds another there gives up. */
	let load: object | undefined;
	let start: object | undefined;

	// The check comes after the pause, for only then can another call have changed the mark. When
	// a second load begins, the first one's mark no longer matches and its next pause throws.
	const pause_while = (is_wanted: () => boolean) => async (): Promise<void> => {
		await pause();
		if (!is_wanted()) throw new Failure.Failure("This was given up");
	};

	/** Does something with the run, if there is one. */
	const with_run = <Value>(
		use: (run: Duvov_facade.t) => Value | Promise<Value>,
	): Manager.answer<Value> =>
		Api_common.attempt(() => {
			if (run === undefined) throw new Failure.Not_found("There is no run");
			return use(run);
		});

	/** The same where a run that is only about to begin is given up. */
	const end_run = (
		use: (run: Duvov_facade.t) => undefined,
	): Manager.answer<undefined> => {
		// Read before the mark is cleared: during a start, clearing it is all that is done, and
		// `use` isn't called.
		const is_starting = start !== undefined;
		start = undefined;
		return is_starting
			? Promise.resolve(Result_util.ok(undefined))
			: with_run(use);
	};

	return {
		simulation_load: async (project) => {
			const this_load = {};
			load = this_load;
			model = Project_model.parse(
				project,
				pause_while(() => load === this_load),
			);
			return Result_util.map(await model, ({ description }) => description);
		},

		simulation_start: async (parameter) => {
			// Nothing is awaited between this check and setting the mark, so two starts can't both
			// pass, even while the model is still being compiled.
			if (start !== undefined || (run && !Duvov_facade.is_over(run)))
				return Api_common.error_result(
					"There is a run already. It has to be stopped before the next one",
					{ status: "Conflict" },
				);
			if (model === undefined)
				return Api_common.error_result("There is no model to run yet");
			const this_start = {};
			start = this_start;
			const pause_start = pause_while(() => start === this_start);
			const answer = await Api_common.on_ok_then(await model, (model) =>
				Api_common.attempt(async () => {
					// The wait for the model may have been long; a stop during it is noticed here,
					// before any work on the run.
					await pause_start();
					const begun = await Duvov_facade.start(
						model,
						parameter,
						pause_start,
						room,
					);
					// Set only once the start has succeeded, so an earlier run that is over can be
					// read until then.
					run = begun;
					// Not awaited, so the answer comes while the run works. It gets the plain
					// `pause`, as `pause_start` would throw once the mark is cleared below.
					if (!Duvov_facade.is_over(begun)) Duvov_facade.go_on(begun, pause);
					return {
						simulation_artifact_simulation_seed:
							begun.parameter.simulation_seed,
					};
				}),
			);
			// After a stop, a newer start may have left its own mark here; clearing that would
			// make the newer one give up.
			if (start === this_start) start = undefined;
			return answer;
		},

		simulation_parameter: () => with_run(({ parameter }) => parameter),
		simulation_info: () =>
			with_run((run) => ({
				simulation_info_progress: Duvov_facade.progress(run),
				simulation_info_output: {
					...Results.count(run.results),
					simulation_output_dins: Duvov_facade.flux_maps(run).size,
				},
				simulation_info_rest: run.rest,
			})),
		simulation_pause: () => with_run(Duvov_facade.rest),
		simulation_continue: (pause_condition) =>
			with_run((run) => Duvov_facade.resume(run, pause_condition, pause)),
		simulation_stop: () => end_run(Duvov_facade.stop),
		simulation_delete: () =>
			end_run((old) => {
				// Forgetting the run wouldn't halt the work that goes on in the background.
				Duvov_facade.rest(old);
				run = undefined;
			}),
		simulation_intervention: (effects) =>
			with_run((run) => Duvov_facade.intervene(run, effects)),

		simulation_detail_plot: (limit) =>
			with_run(({ results }) => Long_plot.part(results.plot, limit)),
		simulation_plot_table: (format) =>
			with_run(async ({ results }) => {
				// `results` is held from here on, so the table can be finished even if the run is
				// deleted during a pause.
				const pause_table = Duvov_facade.at_times(pause);
				const parts: string[] = [];
				for (const part of Long_plot.text(results.plot, format)) {
					parts.push(part);
					await pause_table();
				}
				return parts;
			}),
		simulation_file_text: (file) =>
			with_run(({ results: { file_lines, log } }) => {
				const lines = file === undefined ? log : file_lines.get(file);
				return [...Results.text(found(lines, `file "${file}"`))];
			}),
		simulation_detail_log_message: () =>
			with_run(({ results }) => Results.latest(results.log).join("\n")),
		// A map keeps the order of insertion, so the newest snapshot comes first.
		simulation_catalog_snapshot: () =>
			with_run(({ results }) => [...results.snapshots.keys()].reverse()),
		simulation_detail_snapshot: (id) =>
			with_run(({ results }) =>
				found(results.snapshots.get(id), `snapshot "${id}"`),
			),
		simulation_catalog_file_line: () =>
			with_run(({ results }) => [...results.file_lines.keys()].sort()),
		simulation_detail_file_line: (file) =>
			with_run(({ results }) =>
				Results.latest(found(results.file_lines.get(file), `file "${file}"`)),
			),
		simulation_catalog_din: () =>
			with_run((run) => [...Duvov_facade.flux_maps(run).keys()]),
		simulation_detail_din: (id) =>
			with_run((run) => {
				// Each entry is a function, and only that of the map asked for is called.
				const map = Duvov_facade.flux_maps(run).get(id);
				return JsonUtil.string_of_write(
					found(map, `influence map "${id}"`)(),
					Fluxmap.codec,
				);
			}),
		// A copy, so that what the caller holds doesn't change as the run goes on.
		simulation_efficiency: () =>
			with_run(({ state }) => structuredClone(state.graph.counter.stat)),
		simulation_raw_trace: () => with_run(Duvov_facade.raw_trace),
		simulation_outputs_zip: () => with_run((run) => Archive.of_run(run, pause)),
	};
}

function found<T>(result: T | undefined, what: string): T {
	// Only `undefined` counts as missing; an empty text or list is passed on.
	if (result === undefined)
		throw new Failure.Not_found(`The run has no ${what}`);
	return result;
}
