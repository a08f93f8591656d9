/** How a person has stories found, looks at them and saves them. */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import * as Story_json from "../core/api/story_json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import type * as Graph_loggers_sig from "../core/logging/graph_loggers_sig.ts";
import { browser } from "./browser.ts";

const { open } = browser();

/**
 * A turn needs y{p}, so it always follows a mark of the same S. Nothing is ever undone: five S
 * allow five marks and five turns, and then no rule applies. No $TRACK is given, which the first
 * test relies on.
 */
const model = `%agent: S(x{u p}, y{u p})
'mark' S(y{u/p}) @ 1
'turn' S(x{u/p}, y{p}) @ 1
%init: 5 S()
%obs: 'turned' |S(x{p})|
`;

/** A story of initial events, one rule after the other, and what was observed. */
function chain(rules: readonly string[]): Graph_loggers_sig.graph {
	const styles = {
		start: { shape: "house", color: "palegreen" },
		rule: { shape: "invhouse", color: "lightskyblue" },
		seen: { shape: "ellipse", color: "red" },
	} as const;
	const labels = ["S", ...rules, "turned"];
	const nodes = labels.map((label, i) => {
		// With the rules mark and turn, node 0 is the start, 1 and 2 are rules and 3 is what was
		// seen. The edges are then 0 to 1, 1 to 2 and 2 to 3, and a dotted one from 0 to 3.
		const kind = i === 0 ? "start" : i <= rules.length ? "rule" : "seen";
		return { id: String(i), directives: { label, ...styles[kind] } };
	});
	return {
		nodes,
		edges: [
			...nodes.slice(1).map(({ id }, i) => ({
				source: String(i),
				target: id,
				directives: {},
			})),
			{
				source: "0",
				target: String(rules.length + 1),
				directives: { linestyle: "dotted", arrowhead: "tee" },
			},
		],
	};
}

/**
 * The size is passed apart from the graph, so a story can claim 4000 events while its graph is
 * empty.
 */
const found = (
	story_mode: Story_json.story_mode,
	id: number,
	size: number,
	graph: Graph_loggers_sig.graph,
): Story_json.message => ({
	kind: "Story",
	compression: {
		log_info: [
			{
				story_id: 0,
				story_time: 2.5,
				story_event: 7,
				profiling_info: undefined,
			},
		],
		story_mode,
		story: { kind: "New", id, size, graph },
	},
});

/**
 * The tests share this page and the list of requests, and each goes on where the one before has
 * stopped, so they can't be reordered or run alone.
 */
let page: Page;
const requests: string[] = [];

/**
 * Messages are encoded here and dispatched in the page as text, in the order given, so the page
 * has to decode them as it would those of a real worker.
 */
const say = (...messages: readonly Story_json.message[]): Promise<void> =>
	page.evaluate(
		(texts) => {
			for (const data of texts)
				dispatchEvent(new CustomEvent("story", { detail: [data] }));
		},
		messages.map((message) =>
			JsonUtil.string_of_write(message, Story_json.codec),
		),
	);

const phase = (phase: Story_json.phase, text: string): Story_json.message => ({
	kind: "Phase",
	phase,
	text,
});

const button = (name: string) =>
	page.getByRole("button", { name, exact: true });

const choose = (label: string, option: string) =>
	page.getByRole("combobox", { name: label }).selectOption(option);

const drawing = () => page.getByRole("figure", { name: "Story" });

beforeAll(async () => {
	page = await open();
	// The test itself plays the story compressor.
	await page.exposeFunction("hear", (text: string) => requests.push(text));
	// This runs inside the page, where nothing from the test's scope is visible. It has to come
	// before the page creates its compressor, because a worker that already exists isn't replaced.
	await page.evaluate(() => {
		const { hear } = globalThis as never as { hear: (_: string) => void };
		globalThis.Worker = new Proxy(Worker, {
			construct: (Real, [url, options]) => {
				// Other workers, such as the one that may run the simulation, stay real.
				if (!String(url).includes("vezova")) return new Real(url, options);
				const worker = {
					postMessage: (parts: readonly string[]) => hear(parts.join("")),
					terminate: () => {},
					onmessage: (_: unknown) => {},
				};
				// The handler is looked up at each event, so one that the page assigns after the
				// construction is the one that gets called.
				addEventListener("story", (event) =>
					worker.onmessage({ data: (event as CustomEvent).detail }),
				);
				return worker;
			},
		});
	});
	await page.getByRole("textbox", { name: "binding.duvov" }).fill(model);
	await page.getByRole("tab", { name: "Stories" }).click();
});

test("it says what is missing before there can be stories", async () => {
	expect(await button("Find stories").isDisabled()).toBe(true);
	await page.getByLabel("Keep the trace of the next run").check();
	await button("Start").click();
	await page.getByText(/^The run has reached/).waitFor();
	await page.getByRole("tab", { name: "Stories" }).click();
	// This is a hint and no barrier: the next test starts a search on this very run.
	await page.getByText(/^Nothing has been tracked .*\$TRACK/).waitFor();
});

test("a search is followed, and what was shortened most is drawn", async () => {
	await page.getByLabel("strongly compressed").uncheck();
	await button("Find stories").click();
	// A search posts two messages, the settings first and then the trace.
	await expect.poll(() => requests.length).toBe(2);
	expect(requests[0]).toBe(
		'["CONFIG",{"none":true,"weak":true,"strong":false}]',
	);
	// The rules can account for ten steps at most, so the trace must hold the initial state as
	// well.
	expect(JSON.parse(requests[1])[1].trace.length).toBeGreaterThan(10);
	await say(phase("start", "The trace has 12 events"));
	await page.getByRole("log").getByText("The trace has 12 events").waitFor();
	const progress = { bool: "observations", current: 3, total: 50 };
	await say(
		{ kind: "Progress", progress },
		found("Causal", 0, 4000, { nodes: [], edges: [] }),
		found("Weak", 1, 4, chain(["mark", "turn"])),
		found("Weak", 2, 3, chain(["turn"])),
	);
	await page.getByText("3 of 50 observations").waitFor();
	// Story 1 is drawn although story 2 is smaller: the stronger compression decides between the
	// modes, and among the weak stories the first one stays.
	await drawing().getByText("4 events. Observed at time 2.5").waitFor();
	await drawing().getByRole("button", { name: "turn", exact: true }).hover();
	await page.getByRole("status").getByText("follows from mark").waitFor();
	await say(phase("success", "All stories have been found"));
	await page.getByText("All stories have been found").waitFor();
	await choose("Story", "2: 3 events, weak");
	await drawing().getByText("3 events. Observed").waitFor();
});

test("a large story is drawn only if somebody asks, but can be saved", async () => {
	await choose("Story", "0: 4000 events, causal");
	await page.getByText("This story has 4000 events").waitFor();
	await choose("Format", "DOT");
	// The wait is set up before the click, so the download can't be missed. It is awaited only
	// further down, because the file can't be written until the graph has been asked for and sent.
	const saving = page.waitForEvent("download");
	await button("Export").click();
	await expect.poll(() => requests.at(-1)).toBe('["GRAPH",0]');
	await say({ kind: "Graph", id: 0, graph: chain(["mark"]) });
	const text = await readFile(await (await saving).path());
	expect(text.toString()).toMatch(/^# 4000 events.*"mark".*"1" -> "2"/s);
	// No second graph is sent here, so the one that came for the export has to serve the drawing
	// too.
	await button("Draw it anyway").click();
	await drawing().getByRole("button", { name: "mark" }).waitFor();
});

test("a failed search can be followed by another", async () => {
	await button("Find stories").click();
	await expect.poll(() => requests.at(-1)).toMatch(/^\["RUN"/);
	await say(phase("start", "Once more"), phase("faillure", "It is damaged"));
	await page.getByRole("log").getByText("It is damaged").waitFor();
	await button("Find stories").click();
	// Two messages came from the first search, one from the export and two from each of the later
	// searches: 2 + 1 + 2 + 2 = 7.
	await expect.poll(() => requests.length).toBe(7);
	await say(phase("start", "Again"), found("Causal", 0, 3, chain(["turn"])));
	await drawing().getByText("3 events. Observed").waitFor();
});
