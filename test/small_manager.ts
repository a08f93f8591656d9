/**
 * Tools that keep and read model files like the real ones, but only play a run. A test
 * says how far the run is, and may hold answers back, refuse them or let the tools die.
 */
import type * as Api_types_j from "../core/api/api_types_j.ts";
import type * as Manager from "../core/api/manager.ts";
import type * as Loc from "../core/dataStructures/loc.ts";
import * as Result_util from "../core/dataStructures/result_util.ts";
import * as Kfiles from "../core/grammar/kfiles.ts";

/**
 * The manager goes to the code under test; the other members let the test watch and steer it.
 */
export type small_manager = {
	readonly manager: Manager.t;
	/** What was asked for, by name, in order. */
	readonly asked: string[];
	/**
	 * Reads the files anew at each call, so it shows them as they are at that moment.
	 */
	readonly files: () => readonly (readonly [name: string, text: string])[];
	readonly die: (reason: string) => void;
	/** The next answer to a request of this name waits until the function that comes back is called. */
	readonly hold: (name: keyof Manager.t) => () => void;
	/**
	 * Lasts until it is called again with false, unlike `hold`, which concerns a single request.
	 */
	readonly refuse: (name: keyof Manager.t, is_refused?: boolean) => void;
	/**
	 * The object that the answers read from, so a test moves the run on by writing to it. While
	 * `rest` is undefined, the run counts as going on.
	 */
	readonly run: {
		time: number;
		events: number;
		rest: Api_types_j.simulation_rest | undefined;
		/** Their names, the newest first. */
		snapshots: readonly string[];
	};
	readonly started: Api_types_j.simulation_parameter[];
};

const refusal = (text: string, range?: Loc.t): Result_util.t<never> =>
	Result_util.error([{ severity: "error", text, ...(range && { range }) }]);

/** A place in what was asked for, and not in a file. */
const typed = { file: "", from: { line: 1, chr: 0 }, to: { line: 1, chr: 1 } };

export function small_manager(): small_manager {
	const files = Kfiles.create();
	const run: small_manager["run"] = {
		time: 0,
		events: 0,
		rest: undefined,
		snapshots: [],
	};
	const started: Api_types_j.simulation_parameter[] = [];
	// One promise for each name: a second hold before the request comes replaces the first.
	const held = new Map<string, Promise<void>>();
	const refused = new Set<string>();
	const asked: string[] = [];
	let tell_death = (_reason: string): void => {};

	const outcome = <Value>(
		result: Kfiles.outcome<Value>,
	): Result_util.t<Value> =>
		result.kind === "Ok" ? Result_util.ok(result.value) : refusal(result.error);
	// Takes a function, so that nothing is computed or changed before the first start. A pause
	// without a run is refused and leaves `rest` as it was.
	const of_run = <Value>(value: () => Value): Result_util.t<Value> =>
		started.length > 0 ? Result_util.ok(value()) : refusal("There is no run");
	// Sets nothing by itself, but returns the step that `of_run` carries out once it knows that
	// there is a run.
	const rest = (rest: Api_types_j.simulation_rest | undefined) => () => {
		run.rest = rest;
	};

	const answers = {
		file_catalog: () => Result_util.ok(Kfiles.catalog(files)),
		file_create: (position: number, id: string, content: string) =>
			outcome(Kfiles.put(files, position, id, content)),
		file_get: (id: string) => outcome(Kfiles.file_get(files, id)),
		file_update: (id: string, content: string) =>
			outcome(Kfiles.file_patch(files, id, content)),
		file_delete: (id: string) => outcome(Kfiles.file_delete(files, id)),
		file_move: (position: number, id: string) =>
			outcome(Kfiles.file_move(files, position, id)),
		// The files are really parsed, but the value is replaced by a summary without warnings or
		// settings.
		project_parse: async () =>
			Result_util.map(await Kfiles.parse(files, async () => {}), () => ({
				warnings: [],
				plot_period: undefined,
				pause_condition: undefined,
				seed: undefined,
			})),
		get_contact_map: () => Result_util.ok({ accuracy: "medium", map: [] }),
		get_dead_rules: () => Result_util.ok([]),
		get_dead_agents: () => Result_util.ok([]),
		// Only `rest` is reset. Time, events and snapshots keep what the test has set, even at a
		// second start.
		simulation_start: (parameter: Api_types_j.simulation_parameter) => {
			started.push(parameter);
			run.rest = undefined;
			return Result_util.ok({ simulation_artifact_simulation_seed: 7 });
		},
		simulation_info: () =>
			of_run(() => ({
				simulation_info_progress: {
					simulation_progress_time: run.time,
					simulation_progress_time_percentage: undefined,
					simulation_progress_event: run.events,
					simulation_progress_event_percentage: undefined,
					simulation_progress_tracked_events: undefined,
					simulation_progress_is_running: run.rest === undefined,
				},
				simulation_info_output: {
					simulation_output_plot: 1,
					simulation_output_dins: 0,
					simulation_output_file_lines: 0,
					simulation_output_snapshots: run.snapshots.length,
					simulation_output_inputs: undefined,
					simulation_output_log_messages: 0,
				},
				simulation_info_rest: run.rest,
			})),
		simulation_pause: () => of_run(rest({ kind: "Paused", reason: "Paused" })),
		simulation_continue: (_pause_condition: string) => of_run(rest(undefined)),
		simulation_stop: () => of_run(rest({ kind: "Ended", reason: "Stopped" })),
		simulation_intervention: (effects: string) => of_run(() => effects),
		simulation_efficiency: () => refusal("Nobody counts"),
		simulation_catalog_snapshot: () => of_run(() => run.snapshots),
		// The name goes into the JSON without quotes, so it has to be a number: "12" gives
		// `"snapshot_event":12`.
		simulation_detail_snapshot: (name: string) =>
			of_run(
				() =>
					`{"snapshot_event":${name},"snapshot_time":1,"snapshot_agents":[],"snapshot_tokens":[]}`,
			),
		simulation_detail_plot: () =>
			of_run(() => ({
				plot_legend: ["x"],
				plot_series: [[run.time, run.events]],
			})),
	};
	const requests = Object.entries(answers).map(([name, answer]) => [
		name,
		async (...given: never[]) => {
			// Noted before anything is awaited, so the request can be seen as soon as it is made,
			// even if it is held or refused.
			asked.push(name);
			const wait = held.get(name);
			// Removed at once, so that the next request of this name passes even while this one
			// still waits.
			held.delete(name);
			// The answer is worked out before the wait, so only its arrival is late. If
			// `simulation_info` is held at time 0 and the test then sets the time to 5, the answer
			// still says 0. A held change of files is likewise made immediately. A refused request
			// never reaches its answer, so it changes nothing.
			const result = refused.has(name)
				? refusal(`${name} is refused`, typed)
				: await (answer as (...given: never[]) => unknown)(...given);
			await wait;
			return result;
		},
	]);
	return {
		manager: {
			...Object.fromEntries(requests),
			// Stands outside the wrapped requests, so it can be neither held nor refused.
			terminate: () => asked.push("terminate"),
			on_stories: () => {},
			// Only the last listener is kept.
			on_death: (listener: typeof tell_death) => {
				tell_death = listener;
			},
		} as Manager.t,
		asked,
		started,
		run,
		files: () =>
			Kfiles.catalog(files).map(({ id }) => [
				id,
				files.files.get(id)?.file.text ?? "",
			]),
		// Looks the listener up when called; passing `tell_death` itself would fix the empty one
		// from the start.
		die: (reason) => tell_death(reason),
		hold: (name) => {
			let release = (): void => {};
			// The promise runs its function at once, so `release` is already the real one when it
			// is returned.
			const released = new Promise<void>((resolve) => {
				release = resolve;
			});
			held.set(name, released);
			return release;
		},
		refuse: (name, is_refused = true) => {
			if (is_refused) refused.add(name);
			else refused.delete(name);
		},
	};
}
