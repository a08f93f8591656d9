/*
 * Follows a run from its start until it rests, and what clicks, edits and refusals do to it
 * meanwhile. The tests act on two sides: they call the page's functions, and they change the `run`
 * object or the behaviour of the tools. The page learns of a change to `run` when it next asks,
 * which is what becomes waits for. The log `asked` holds the requests by name, and emptying it
 * starts a new count.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { open_page } from "./page_state.ts";

/** A page with a run that goes on, and what its person does to it. */
async function running() {
	const page = await open_page();
	const { project, tools, State_simulation } = page;
	await State_simulation.start_simulation(project);
	// `run` is fetched after the start has finished, and writing to it changes what the tools
	// answer next. The functions of State_simulation are spread into the result so that tests can
	// call them directly.
	return { ...page, run: tools[0].run, ...State_simulation };
}

/** Waits until the page has noticed. */
const becomes = (
	project: Awaited<ReturnType<typeof running>>["project"],
	expected: object,
) => vi.waitFor(() => expect(project.run.value).toMatchObject(expected));

const count = (asked: readonly string[], name: string) =>
	asked.filter((request) => request === name).length;

test("a start compiles what has just been typed, and two clicks start one run", async () => {
	const { project, tools, State_file, State_simulation } = await open_page();
	const [file] = project.files.value;
	State_file.set_content(project, file, "%token: typed");
	const clicks = [1, 2].map(() => State_simulation.start_simulation(project));
	expect(project.run.value.state).toBe("Starting");
	await Promise.all(clicks);
	expect(tools[0].started).toHaveLength(1);
	expect(tools[0].files()).toEqual([["binding.duvov", "%token: typed"]]);
	expect(project.tab.value).toBe("Plot");
	expect(project.run.value).toMatchObject({ state: "Running", seed: 7 });
	// Changes of the text don't touch the run.
	State_file.set_content(project, file, "%token: later");
	expect(project.is_run_outdated.value).toBe(true);
	// Going back to the started text clears the mark again: it depends on what the text is, not on
	// whether it was touched.
	State_file.set_content(project, file, "%token: typed");
	expect(project.is_run_outdated.value).toBe(false);
});

test("a model with mistakes isn't started: the first mistake is shown", async () => {
	const page = await running();
	const { project, tools, State_error, State_file } = page;
	const [file] = project.files.value;
	await page.stop_simulation(project);
	await becomes(project, { state: "Ended", reason: "Stopped" });
	State_file.set_content(project, file, "%token: t\n%init: 1 A(");
	State_file.create_file(project, "second", "%wrong");
	await page.start_simulation(project);
	expect(tools[0].started).toHaveLength(1);
	expect(project.run.value).toMatchObject({
		state: "Ended",
		reason: "Stopped",
	});
	expect(State_error.errors(project).map(({ range }) => range?.file)).toEqual([
		"binding.duvov",
		"second",
	]);
	expect(project.tab.value).toBe("Editor");
	expect(project.current_file.value).toBe(file);
	expect(project.to_select.value).toMatchObject({
		field: "editor",
		range: { from: { line: 2 } },
	});
});

test("a run pauses, goes on for twice the time, and ends", async () => {
	const { project, run, tools, ...page } = await running();
	const conditions: string[] = [];
	// The original is taken out before it is overwritten, so that the replacement can note the
	// condition and still pass the call on.
	const { simulation_continue } = tools[0].manager;
	Object.assign(tools[0].manager, {
		simulation_continue: (condition: string) => {
			conditions.push(condition);
			return simulation_continue(condition);
		},
	});
	run.time = 40;
	await page.pause_simulation(project);
	await becomes(project, { state: "Paused", reason: "Paused" });
	await page.continue_simulation(project);
	await becomes(project, { state: "Running" });
	Object.assign(run, {
		time: 100.2,
		rest: { kind: "Paused", reason: "[T] > 100" },
	});
	await becomes(project, { state: "Paused", reason: "[T] > 100" });
	await page.continue_simulation(project);
	run.time = 150;
	await page.pause_simulation(project);
	page.set_next_pause_condition(project, "[E] > 9");
	await page.continue_simulation(project);
	// At time 40 the limit of 100 isn't reached and stays. At 100.2 it is passed, so the next
	// limit is twice 100, not twice 100.2. At 150 the condition typed by the person goes before a
	// computed one, and its field is emptied once it is used.
	expect(conditions).toEqual(["[T] > 100", "[T] > 200", "[E] > 9"]);
	expect(project.next_pause_condition.value).toBe("");
	Object.assign(run, { rest: { kind: "Ended", reason: "Nothing can happen" } });
	await becomes(project, { state: "Ended", reason: "Nothing can happen" });
	// Something may happen again once the run is changed.
	expect(page.can_be_changed(project.run.value)).toBe(true);
});

test("a run is looked at once a second, whatever has been clicked, until it rests", async () => {
	const { project, run, tools, State_project, State_ui, ...page } =
		await running();
	const looks = async (milliseconds: number, happens = () => {}) => {
		// The log is emptied before the click, so that requests made by the click itself count
		// too. With 0 milliseconds, what is counted comes from the click and not from the next
		// second's look.
		tools[0].asked.length = 0;
		happens();
		await vi.advanceTimersByTimeAsync(milliseconds);
		const { asked } = tools[0];
		return [
			count(asked, "simulation_info"),
			count(asked, "simulation_detail_plot"),
		];
	};
	vi.useFakeTimers();
	onTestFinished(() => void vi.useRealTimers());
	// Pause and continue aren't awaited, so the clicks overlap, and each might start a series of
	// looks of its own. Three looks in three seconds show that a single series is left.
	for (let click = 0; click < 3; click++) {
		page.pause_simulation(project);
		page.continue_simulation(project);
		await page.start_simulation(project);
	}
	run.events = 1000;
	await vi.advanceTimersByTimeAsync(5000);
	expect(await looks(3000)).toEqual([3, 3]);
	run.events = 3000;
	await looks(1000);
	// From 1000 to 3000 events between two looks a second apart makes 2000 per second.
	expect(project.run.value.events_per_second).toBeCloseTo(2000);
	// What isn't shown isn't asked for, and is fetched as soon as it is shown.
	State_ui.show_tab(project, "Editor");
	await looks(5000);
	expect(await looks(3000)).toEqual([3, 0]);
	const show = () => State_ui.show_tab(project, "Plot");
	expect(await looks(0, show)).toEqual([1, 1]);
	State_project.add_project("other");
	await looks(5000);
	expect(await looks(3000)).toEqual([3, 0]);
	// One more look finds that the run rests, and then the looks stop. Coming back to the project
	// gives a single look even in five seconds.
	run.rest = { kind: "Ended", reason: "" };
	await looks(1000);
	expect(await looks(5000)).toEqual([0, 0]);
	const select = () => State_project.select_project(project);
	expect(await looks(5000, select)).toEqual([1, 1]);
	expect(project.plot.value?.plot_series).toEqual([[0, 3000]]);
});

test("the newest snapshot is shown unless another is chosen, and each is read once", async () => {
	const { project, run, tools, State_ui, ...page } = await running();
	const State_results = await import("../gui/state/state_results.ts");
	const unseen = () => State_results.counts(project, "Snapshots").unseen;
	const shows = (event: number) =>
		vi.waitFor(() =>
			expect(project.results.value.Snapshots.current?.content.event).toBe(
				event,
			),
		);
	run.snapshots = ["1"];
	await vi.waitFor(() => expect(unseen()).toBe(1));
	expect(count(tools[0].asked, "simulation_catalog_snapshot")).toBe(0);
	State_ui.show_tab(project, "Snapshots");
	await shows(1);
	expect(unseen()).toBe(0);
	run.snapshots = ["2", "1"];
	await shows(2);
	State_results.choose(project, "Snapshots", "1");
	await shows(1);
	run.snapshots = ["3", "2", "1"];
	// Snapshot 1 is shown already, so shows(1) would pass at once. Waiting for the third name
	// makes sure that the page knows of the newer one and still keeps the choice.
	await vi.waitFor(() =>
		expect(project.results.value.Snapshots.names.length).toBe(3),
	);
	await shows(1);
	expect(count(tools[0].asked, "simulation_detail_snapshot")).toBe(3);

	run.rest = { kind: "Ended", reason: "" };
	await becomes(project, { state: "Ended" });
	await page.start_simulation(project);
	expect(project.results.value.Snapshots.current).toBeUndefined();
	expect(unseen()).toBe(0);
});

test("what is refused changes nothing, and its mistake is in the field", async () => {
	const { project, tools, State_error, ...page } = await running();
	const [{ refuse }] = tools;
	const field = () => {
		const messages = State_error.errors(project);
		State_error.go_to(project, messages[State_error.current_index(project)]);
		return project.to_select.value?.field;
	};
	await page.pause_simulation(project);
	page.set_intervention(project, "$ADD");
	page.set_next_pause_condition(project, "[T] >");
	refuse("simulation_continue");
	await page.continue_simulation(project);
	// The old condition still holds for the run, while the refused text stays in its field to be
	// mended.
	await becomes(project, { state: "Paused", pause_condition: "[T] > 100" });
	expect(project.next_pause_condition.value).toBe("[T] >");
	expect(field()).toBe("pause_condition");
	refuse("simulation_intervention");
	await page.intervene_simulation(project);
	expect(field()).toBe("intervention");
	expect(project.intervention.value).toBe("$ADD");
	refuse("simulation_intervention", false);
	// A second click doesn't do it twice.
	const clicks = [1, 2].map(() => page.intervene_simulation(project));
	await Promise.all(clicks);
	// One request was refused and one went through; the second click added none.
	expect(count(tools[0].asked, "simulation_intervention")).toBe(2);
	expect(State_error.errors(project)[0]).toEqual({
		severity: "info",
		text: "$ADD",
	});
	await page.stop_simulation(project);
	await becomes(project, { state: "Ended", reason: "Stopped" });
	// Unlike a run that ended because nothing could happen, a stopped one can't be changed any
	// more.
	expect(page.can_be_changed(project.run.value)).toBe(false);
	refuse("simulation_start");
	await page.start_simulation(project);
	expect(project.run.value).toMatchObject({
		state: "Ended",
		reason: "Stopped",
	});
	// What was done to one run is not told of the next one.
	refuse("simulation_start", false);
	await page.start_simulation(project);
	expect(State_error.errors(project)).toEqual([]);
});

test("a run can be stopped before it has begun", async () => {
	const { project, tools, State_simulation } = await open_page();
	const release = tools[0].hold("simulation_start");
	const started = State_simulation.start_simulation(project);
	await vi.waitFor(() => expect(tools[0].started).toHaveLength(1));
	await State_simulation.stop_simulation(project);
	await becomes(project, { state: "Ended", reason: "Stopped" });
	// The next one doesn't wait for it.
	await State_simulation.start_simulation(project);
	// The answer to the first start comes when the second run is already going, and must neither
	// replace nor stop it.
	release();
	await started;
	await becomes(project, { state: "Running" });
	expect(tools[0].run.rest).toBe(undefined);
});

test.each(["%token: t", "%token: t\n%init: 1 A("])(
	"who goes on typing while %j is started stays there",
	async (text) => {
		const { project, tools, State_file, State_simulation } = await open_page();
		const [file] = project.files.value;
		State_file.set_content(project, file, text);
		const release = tools[0].hold("project_parse");
		const started = State_simulation.start_simulation(project);
		// This is typed between the start and its answer. Without it the good text would lead to
		// the Plot tab, and the faulty one to a selection of its mistake.
		State_file.set_content(project, file, `${text} // typed since`);
		release();
		await started;
		expect(project.tab.value).toBe("Editor");
		expect(project.to_select.value).toBe(undefined);
		// Only the good text gets a run, and that run is of the older text, so it is outdated; the
		// faulty text has no run that could be.
		expect(project.is_run_outdated.value).toBe(tools[0].started.length > 0);
	},
);

test("dead tools lose the run, and new ones have the model", async () => {
	const { project, tools, State_error, ...page } = await running();
	const others = page.State_project.add_project("other");
	await page.start_simulation(others);
	// tools[0] belong to the first project and tools[1] to the other, so the replacement for the
	// dead ones is tools[2].
	tools[0].die("out of memory");
	// What was drawn of it stays, and nobody asks the new tools for it.
	await vi.waitFor(() => expect(tools[2].files()).toEqual(tools[0].files()));
	page.State_ui.show_tab(project, "Editor");
	page.State_project.select_project(project);
	// Showing a tab or selecting a project can make the page look at a run at once; this one is
	// lost, so nothing may be asked.
	expect(tools[2].asked).not.toContain("simulation_info");
	expect(project.run.value).toMatchObject({ state: "Failed" });
	expect(State_error.errors(project)).toEqual([
		{ severity: "error", text: expect.stringMatching("out of memory") },
	]);
	expect(others.run.value).toMatchObject({ state: "Running" });
	await page.start_simulation(project);
	expect(project.run.value).toMatchObject({ state: "Running" });
	// Tools that die of the text get no second chance until it changes.
	const [file] = project.files.value;
	// With the hold in place, tools[2] die before they can answer for the new text. No fourth set
	// of tools is started for it.
	const release = tools[2].hold("project_parse");
	page.State_file.set_content(project, file, "%token: t");
	page.State_file.select_file(project, file);
	tools[2].die("too much recursion");
	release();
	expect(tools).toHaveLength(3);
});

// A time limit is divided into 100 steps: 100 gives 1, and 2 gives 0.02. A negative time, a limit
// on events or an incomplete condition falls back to 1. "[E] > 2e6" is first true at 2,000,001
// events, hence that limit.
test.each([
	["[T] > 100", { time: 100 }, 1],
	["[T] > 2 || |A()| > 3", { time: 2 }, 0.02],
	["[T] > -1", { time: -1 }, 1],
	["[E] > 2e6", { events: 2_000_001 }, 1],
	["[T] >", {}, 1],
])(
	"%s has the limit %j, with a point every %s",
	async (pause_condition, limit, period) => {
		const { project, State_project, State_simulation } = await open_page();
		expect(State_simulation.limit(pause_condition)).toEqual(limit);
		State_project.update_parameters(project, { pause_condition });
		expect(State_simulation.proposed_plot_period(project)).toBe(period);
	},
);

test("of many projects, the last ones and those with a run keep their tools", async () => {
	const { project, tools, State_project, ...page } = await running();
	for (const id of ["a", "b", "c", "d", "e"]) State_project.add_project(id);
	const has_tools = () =>
		State_project.catalog.value.map(({ tools }) => tools.manager !== undefined);
	// The newest comes first: e, d, c and b are the last four, a has lost its tools, and the
	// oldest project keeps them because of its run.
	expect(has_tools()).toEqual([true, true, true, true, false, true]);
	// Who comes back finds everything as it was.
	const first = State_project.add_project("a");
	expect(first.is_compiling.value).toBe(true);
	await page.start_simulation(first);
	expect(first.run.value.state).toBe("Running");
	expect(project.run.value.state).toBe("Running");
	expect(count(tools[0].asked, "terminate")).toBe(0);
});
