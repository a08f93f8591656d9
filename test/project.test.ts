/** A project as the page uses it: its files, their model, and one run. */
import { existsSync } from "node:fs";
import { strFromU8, unzipSync } from "fflate";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import type * as Api_types_j from "../core/api/api_types_j.ts";
import type * as Manager from "../core/api/manager.ts";
import * as Model_loader from "../core/api/model_loader.ts";
import type * as Story_client from "../core/api/story_client.ts";
import * as Vezuz_adodezi from "../core/api/vezuz_adodezi.ts";
import * as Kfiles from "../core/grammar/kfiles.ts";
import * as Runtime_web_workers from "../gui/state/runtime_web_workers.ts";
import * as Models from "./models.ts";
import { managers, turn } from "./tools_here.ts";

/**
 * Fails the test with the messages if the answer is an error. An answer that goes neither through
 * here nor through `refusal` can be an error without the test noticing.
 */
async function ok<Value>(answer: Manager.answer<Value>): Promise<Value> {
	const result = await answer;
	if (result.kind === "Error") throw new Error(JSON.stringify(result.error));
	return result.value;
}

const text = async (content: Manager.answer<Manager.content>) =>
	new Blob([...(await ok(content))]).text();

/** What a person reads of an error. */
async function refusal(answer: Manager.answer<unknown>): Promise<string> {
	const result = await answer;
	expect(result.kind).toBe("Error");
	return result.kind === "Error"
		? result.error.map(({ text }) => text).join("; ")
		: "";
}

/**
 * With a point for each unit of time and a pause past 10, a run leaves 11 points, for times 0 to
 * 10. The seed is fixed, so that two runs can be compared.
 */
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

describe.each(managers)("a project with its tools %s", (_, create) => {
	let manager: Manager.t;
	beforeEach(() => {
		manager = create();
	});
	afterEach(() => manager.terminate());

	const parse = () => manager.project_parse("Compatible_patterns", []);
	// An undefined given in `changes` replaces the default, too; the repeated run below uses this
	// to leave period and seed to the text of the model.
	const start = (changes: Partial<Api_types_j.simulation_parameter> = {}) =>
		manager.simulation_start({ ...parameter, ...changes });

	/** A run that has just begun. */
	async function run(
		model: string,
		changes?: Partial<Api_types_j.simulation_parameter>,
	): Promise<void> {
		// Tests that call this in a loop delete `model.duvov` after each round and stop a run that
		// is only paused, since a start is refused while there is one.
		await ok(manager.file_create(0, "model.duvov", model));
		await ok(parse());
		await ok(start(changes));
	}

	async function until_it_rests(): Promise<Api_types_j.simulation_info> {
		// The pause between two questions lets tools that work in this thread get on with the run.
		// There is no limit here: a run that never rests ends with the time limit of the test.
		for (;;) {
			const info = await ok(manager.simulation_info());
			if (info.simulation_info_rest !== undefined) return info;
			await turn();
		}
	}
	const rest = async () => (await until_it_rests()).simulation_info_rest;
	const plot = async () =>
		(await ok(manager.simulation_detail_plot(whole_plot))).plot_series;

	test("a model is run, changed while the run rests, and run on", async () => {
		await run(Models.binding);
		const info = await until_it_rests();
		expect(info.simulation_info_progress).toMatchObject({
			simulation_progress_time: 10,
			simulation_progress_time_percentage: 100,
		});
		expect(info.simulation_info_rest).toMatchObject({
			kind: "Paused",
			reason: "The run has reached time 10.",
		});

		// The binding model has 100 A, so with 300 more the printed count is 400; the answer to an
		// intervention is what it prints.
		const effects = '$ADD 300 A(x[.]); $PRINT ("" . |A()|)';
		expect(await ok(manager.simulation_intervention(effects))).toBe("400");
		await ok(manager.simulation_continue("[T] > 20"));
		await rest();
		const lines = await plot();
		expect(lines.map(([time]) => time)).toEqual(
			Array.from({ length: 21 }, (_, time) => time),
		);
		// Bound and free ones add up to all A at any time. The point for time 10 was taken before
		// the intervention and still has 100, and it isn't taken again when the run goes on.
		expect(lines.map(([, bound = 0, free = 0]) => bound + free)).toEqual(
			lines.map((_, time) => (time > 10 ? 400 : 100)),
		);

		await ok(manager.simulation_stop());
		expect(await refusal(manager.simulation_continue("[T] > 30"))).toMatch(
			"You have stopped the run",
		);
		expect(await plot()).toEqual(lines);
	});

	test("pauses and commands in haste don't change what happens", async () => {
		// The reference: one run to 300 without a stop. The one after it has the same seed but is
		// halted between two points of the plot, at 100.5, and then on the way to 200, and must
		// still give the same numbers.
		await run(Models.binding, { simulation_pause_condition: "[T] > 300" });
		await until_it_rests();
		const expected = await plot();
		await ok(manager.simulation_stop());
		await ok(start({ simulation_pause_condition: "[T] > 100.5" }));
		// None of these answers is awaited, so commands arrive while earlier ones may be at work.
		// Each round ends with the condition for 200, which is thus the last word before the wait
		// for a rest.
		for (let i = 0; i < 5; i++) {
			manager.simulation_pause();
			manager.simulation_continue("|B(x[.])| < 50 || [T] > 200");
			manager.simulation_continue("[T] > 200");
			await turn();
		}
		await rest();
		await ok(manager.simulation_continue("[T] > 300"));
		await rest();
		expect(await plot()).toEqual(expected);
		await ok(manager.simulation_delete());
		await ok(start({ simulation_pause_condition: "[T] > 300" }));
		await rest();
		expect(await plot()).toEqual(expected);
	});

	test("all mistakes and warnings of all files are told, and nothing runs", async () => {
		const places = async () => {
			const parsed = await parse();
			const messages =
				parsed.kind === "Error" ? parsed.error : parsed.value.warnings;
			return messages.map(
				({ severity, range }) =>
					`${severity} ${range?.file} ${range?.from.line}`,
			);
		};
		await ok(manager.file_create(0, "a", "%agent: A(x\n%agent: B()\n%var: 3"));
		await ok(manager.file_create(1, "b", "%plot: )"));
		expect(await places()).toEqual(["error a 1", "error a 3", "error b 1"]);
		expect(await refusal(start())).not.toBe("");

		// Now `C` isn't declared, nor is 'x', and 5 is beyond the 3 that the counter allows. The
		// last gives just a warning, which comes after the errors although its line is first in
		// its file.
		await ok(manager.file_update("a", "%agent: A(c{=0/+=3})\n%init: 1 C()"));
		await ok(manager.file_update("b", "%plot: |A(c{=5})|\n%plot: 'x'"));
		const some = await places();
		expect(some).toEqual(["error a 2", "error b 2", "warning b 1"]);

		await ok(manager.file_update("a", "%agent: A(c{=0/+=3})\n%init: 1 A()"));
		await ok(manager.file_update("b", "%plot: |A(c{=5})|"));
		expect(await places()).toEqual(["warning b 1"]);
		await ok(start());
	});

	test("a model proposes what its text says of runs", async () => {
		const cases = [
			['%def: "seed" "7"', { seed: 7, plot_period: undefined }],
			[
				'%def: "limit" "0.5" "time"',
				{ pause_condition: "[T] > 0.5", plot_period: undefined },
			],
			[
				'%def: "limit" "50" "events"\n%def: "plot_period" "2"',
				{ pause_condition: "[E] > 50", plot_period: 2 },
			],
		] as const;
		await ok(manager.file_create(0, "a", ""));
		for (const [text, expected] of cases) {
			await ok(manager.file_update("a", text));
			expect(await ok(parse())).toMatchObject(expected);
		}
		// A limit without a unit is one of time, so this run would end at 1 before it begins at 2.
		const impossible = '%def: "limit" "1"\n%def: "initial_time" "2"';
		await ok(manager.file_update("a", impossible));
		expect(await refusal(parse())).toMatch("time 2 and end at time 1");
	});

	test("a start takes the model that it finds, whatever is written meanwhile", async () => {
		const plotted = (what: string) =>
			`%agent: A()\n%init: 1 A()\n%obs: '${what}' 1`;
		await ok(manager.file_create(0, "a", plotted("first")));
		// The calls are made at once, without waiting, so their order alone decides: the start
		// comes before the second text and must run the first. The second parse is overtaken by
		// the third text, whose stray `+` is a mistake, and both get the answer for that one.
		parse();
		const started = start();
		manager.file_update("a", plotted("second"));
		const second = parse();
		manager.file_update("a", `${plotted("third")} +`);
		const third = parse();
		await ok(started);
		const { plot_legend } = await ok(
			manager.simulation_detail_plot(whole_plot),
		);
		expect(plot_legend).toEqual(["'first'"]);
		// Nobody has a use for the marks of a text that has changed since.
		expect(await refusal(second)).toBe(await refusal(third));
		expect(await refusal(start())).toBe(await refusal(third));
	});

	test("a run tells why it rests, and keeps its results", async () => {
		const cases = [
			// Everything is bound, and nothing can happen.
			["", "|A(x[.])| < 0", "Ended", "No rule can be applied"],
			["", "|A(x[.])| < 5 && [T] > 0", "Paused", "|A(x[.])| < 5"],
			["", "[E] > 2 || [T] > 1000", "Paused", "reached 3 events"],
			["", "[T] > 10000", "Paused", "No rule can be applied"],
			['%mod: alarm 3 do $STOP "end";', "[T] > 10", "Ended", "intervention"],
			["%mod: alarm 3 do $ADD 1/0 A(x[.]);", "[T] > 10", "Failed", "end"],
		] as const;
		// Each event binds two of the 10 free A: 10, 8, 6, 4, so the condition for fewer than 5
		// holds after 3 events. Fewer than 0 can't be, and the run ends once all are bound.
		for (const [line, simulation_pause_condition, kind, reason] of cases) {
			const model = `%agent: A(x)
%init: 10 A(x[.])
%plot: |A(x[.])|
A(x[.]), A(x[.]) -> A(x[1]), A(x[1]) @ 0.1
${line}`;
			await run(model, { simulation_pause_condition });
			const found = await rest();
			expect(found, line).toMatchObject({ kind });
			expect(found?.reason).toMatch(reason);
			expect((await plot())[0]).toEqual([0, 10]);
			// A paused run still holds its place, and a new start is refused until it is stopped.
			// One that has ended or failed makes way by itself, as the next round shows.
			if (kind === "Paused") {
				expect(await refusal(start())).toMatch("a run already");
				await ok(manager.simulation_stop());
			}
			await ok(manager.file_delete("model.duvov"));
		}
	});

	test("a run without agents tells how there would be some", async () => {
		for (const simulation_pause_condition of ["[T] > 10", "|A()| > 1"]) {
			await run("%agent: A()\nA()- @ 1", { simulation_pause_condition });
			expect((await rest())?.reason).toMatch("There are no agents: %init:");
			await manager.simulation_stop();
			await ok(manager.file_delete("model.duvov"));
		}
	});

	test("a run in which nothing can happen goes on after an intervention", async () => {
		await run(
			`%agent: A(x{u p})
%init: 3 A(x{u})
%plot: |A(x{p})|
A(x{u/p}) @ 1`,
			{ simulation_pause_condition: "|A()| > 4 && |A(x{u})| = 0" },
		);
		// All 3 agents are p by now, and the condition wants more than 4, so this run can't go on
		// by itself. The 2 that are added give the rule something to do again and turn the end
		// into a pause.
		expect(await rest()).toMatchObject({ kind: "Ended" });
		const stuck = (await plot()).length;
		await ok(manager.simulation_intervention("$ADD 2 A(x{u})"));
		expect(await rest()).toMatchObject({ kind: "Paused" });
		await ok(manager.simulation_continue("|A(x{u})| = 0"));
		await rest();
		const lines = await plot();
		const times = lines.map(([time = 0]) => time);
		expect(times).toEqual(times.toSorted((a, b) => a - b));
		expect(lines[stuck - 1][1]).toBe(3);
	});

	test("a run ends where the user types that it is to stop", async () => {
		await run(Models.binding);
		await rest();
		await ok(manager.simulation_intervention("$ADD 1 A(x[.]); $STOP"));
		expect(await rest()).toMatchObject({ kind: "Ended" });
		expect(await refusal(manager.simulation_continue("[T] > 20"))).toMatch(
			"have stopped the run",
		);
		await ok(start());
	});

	test("what a run has left can be listed, read and taken along", async () => {
		await run(
			`${Models.interventions}
%mod: alarm 2 do $PRINT ("a" . [E]) > "../out/b.txt"; repeat [true]
%mod: alarm 3 do $DIN "flux" [true];
%mod: alarm 6 do $DIN "flux" [false]; $DIN "flux" [true];
%mod: alarm 7 do $PRINT "for the log";`,
			{ simulation_store_trace: true },
		);
		await rest();
		await ok(manager.simulation_intervention("$ADD 7 A(x{u})"));
		const before = await ok(manager.simulation_info());
		expect(before.simulation_info_output).toMatchObject({
			simulation_output_plot: 11,
			simulation_output_dins: 2,
			simulation_output_file_lines: 1,
			simulation_output_snapshots: 3,
		});
		await ok(manager.simulation_stop());
		const flux_maps = await ok(manager.simulation_catalog_din());
		const flux = async (id: string) =>
			JSON.parse(await ok(manager.simulation_detail_din(id)));
		// The catalog has the latest first. The first map runs from 3 to 6; the second begins at 6
		// and is still open when the run is stopped, as the log tells further down.
		const [second, first] = await Promise.all(flux_maps.map(flux));
		expect([first.din_start, first.din_end, second.din_start]).toEqual([
			3, 6, 6,
		]);
		const snapshots = await ok(manager.simulation_catalog_snapshot());
		const times: number[] = [];
		for (const id of snapshots) {
			const json = await ok(manager.simulation_detail_snapshot(id));
			times.push(JSON.parse(json).snapshot_time);
		}
		expect(times.sort((a, b) => a - b)).toEqual([0, 5, 10]);
		const [file] = await ok(manager.simulation_catalog_file_line());
		expect(await ok(manager.simulation_detail_file_line(file))).toHaveLength(6);
		expect(await ok(manager.simulation_detail_log_message())).toMatch(
			/for the log\n%mod: alarm 10\S* do .*7 A.*\n.*"flux" was still/,
		);
		for (const absent of [
			manager.simulation_detail_din("x"),
			manager.simulation_detail_snapshot("x"),
			manager.simulation_detail_file_line("x"),
		])
			expect(await absent).toMatchObject({
				kind: "Error",
				status: "Not_found",
			});
		const trace = JSON.parse(await text(manager.simulation_raw_trace()));
		expect(trace.trace.length).toBeGreaterThan(100);

		const outputs = new Blob([await ok(manager.simulation_outputs_zip())]);
		const files = unzipSync(new Uint8Array(await outputs.arrayBuffer()));
		// Two maps have one name, so one of them gets `~0`. The file printed to `../out/b.txt` is
		// packed without the leading dots.
		for (const name of [
			"flux.json",
			"flux~0.json",
			"log.txt",
			"out/b.txt",
			"snap.duvov",
			"snap.json",
		])
			expect(files[name]?.length, name).toBeGreaterThan(0);
		const table = await text(manager.simulation_plot_table("csv"));
		expect(strFromU8(files["plot.csv"])).toBe(table);

		// The same run once more
		await ok(
			manager.file_update("model.duvov", strFromU8(files["inputs.duvov"])),
		);
		// The text from the archive carries the seed, the period and all that was done to the run,
		// also the stop. So the run ends before the 99 asked for, with the same table.
		await ok(parse());
		await ok(
			start({
				simulation_plot_period: undefined,
				simulation_pause_condition: "[T] > 99",
				simulation_seed: undefined,
			}),
		);
		expect(await rest()).toMatchObject({ kind: "Ended" });
		expect(await text(manager.simulation_plot_table("csv"))).toBe(table);
	});

	test("a run tells what led to an observation", async () => {
		const model = `%agent: S(x{u p}, y{u p})
			'mark' S(y{u/p}) @ 1
			'turn' S(x{u/p}, y{p}) @ 1
			%init: 1 S()
			%mod: [E] = 0 do $TRACK S(x{p}) [true];`;
		await run(model, { simulation_store_trace: true });
		await until_it_rests();
		// The listener is there before the work is launched, so no state is missed; those told
		// while it still computes are passed over.
		const found = new Promise<Story_client.state>((resolve) => {
			manager.on_stories((state) => {
				if (!state.computing) resolve(state);
			});
		});
		const modes = { causal: true, weak: true, strong: false };
		await ok(manager.config_story_computation(modes));
		const trace = await text(manager.trace_for_stories());
		await ok(manager.raw_launch_story_computation([trace]));
		const { log, stories } = await found;
		const file: unknown = JSON.parse(trace);
		// Some tools answer with the name of a file instead of the trace itself. That file has to
		// vanish after use, perhaps a little later than the stories arrive.
		if (typeof file === "string")
			await expect.poll(() => existsSync(file)).toBe(false);
		expect(log[0]).toBe("1 story from 1 observation");
		expect([...stories.values()]).toMatchObject([{ modes, size: 4 }]);
	});
});

test("one seed gives one run, wherever the tools work", async () => {
	const tables = await Promise.all(
		managers.map(async ([, create]) => {
			const manager = create();
			await ok(manager.file_create(0, "model.duvov", Models.binding));
			manager.project_parse("Compatible_patterns", []);
			await ok(manager.simulation_start(parameter));
			for (;;) {
				const info = await ok(manager.simulation_info());
				if (info.simulation_info_rest !== undefined) break;
				await turn();
			}
			const table = await text(manager.simulation_plot_table("csv"));
			manager.terminate();
			return table;
		}),
	);
	// A header, 11 rows for times 0 to 10 and the empty string after the last line break.
	expect(tables[0].split("\n")).toHaveLength(13);
	expect(new Set(tables).size).toBe(1);
});

test("a run pauses before its plot fills the memory", async () => {
	const manager = Runtime_web_workers.embedded(turn);
	// Each point holds the time and 99 values, 100 numbers. The limit of 20 million is thus
	// reached after about 200,000 points, long before the million that the condition asks for.
	const model = `%agent: A()\n%init: 1 A()\n${"%plot: 1\n".repeat(99)}`;
	await ok(manager.file_create(0, "model.duvov", model));
	manager.project_parse("Compatible_patterns", []);
	await ok(
		manager.simulation_start({
			...parameter,
			simulation_pause_condition: "[T] > 1000000",
		}),
	);
	for (;;) {
		const info = await ok(manager.simulation_info());
		if (info.simulation_info_rest !== undefined) {
			expect(info.simulation_info_rest.reason).toMatch("20 million numbers");
			expect(info.simulation_info_output.simulation_output_plot).toBeLessThan(
				250_000,
			);
			break;
		}
		await turn();
	}
	const refused = manager.simulation_continue("[T] > 1000000");
	expect(await refusal(refused)).toMatch("20 million numbers");
	manager.terminate();
});

test.each([
	["1 million numbers", "%plot: 1\n".repeat(99)],
	["0.1 GB", `%mod: alarm 1 do $PRINT "${"x".repeat(10_000)}"; repeat [true]`],
])(
	"a run pauses before it fills the room that it has: %s",
	async (reason, lines) => {
		const catalog = Kfiles.create();
		// Built from its parts to set lower limits. With 100 numbers a point, 1 million are full
		// after about 10,000 points; a print of 10,000 characters a time unit fills 100,000,000
		// bytes after about 10,000 prints.
		const simulator = Model_loader.with_model(
			() => Kfiles.parse(catalog, turn),
			Vezuz_adodezi.manager(turn, { numbers: 1_000_000, bytes: 100_000_000 }),
		);
		const model = `%agent: A()\n%init: 1 A()\n${lines}`;
		Kfiles.put(catalog, 0, "model.duvov", model);
		simulator.project_parse("Compatible_patterns", []);
		const simulation_pause_condition = "[T] > 1000000";
		await ok(
			simulator.simulation_start({ ...parameter, simulation_pause_condition }),
		);
		await expect
			.poll(async () => {
				const info = await ok(simulator.simulation_info());
				return info.simulation_info_rest?.reason;
			})
			.toMatch(reason);
		expect(
			await refusal(simulator.simulation_continue(simulation_pause_condition)),
		).toMatch(reason);
	},
);
