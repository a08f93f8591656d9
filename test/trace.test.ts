/*
 * Runs models with a trace file, reads the file back into steps and compares them with what the
 * run must have done. Damaged and rearranged texts show what the reader puts up with and what it
 * refuses. The last test needs no run: it sends handmade steps through both codecs, using the
 * agents, sites and event that are defined above it.
 */
import { expect, test } from "vitest";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import type * as Agent from "../core/site_graphs/agent.ts";
import type * as Trace from "../core/trace/trace.ts";
import * as Trace_file from "../core/trace/trace_file.ts";
import * as Trace_printer from "../core/trace/trace_printer.ts";
import * as Models from "./models.ts";
import { terminal } from "./terminal.ts";

/** The steps of a trace. */
const steps = (text: string) =>
	Trace_file.fold_trace<Trace.step[]>(
		Json.lexer(text),
		() => [],
		(_, steps, step) => [...steps, step],
	);

/**
 * Gives the text of the trace of a run up to time 20. The exit code is checked first, so a run
 * that failed isn't mistaken for a bad trace.
 */
async function traced(model: string): Promise<string> {
	const { simulate, disk } = terminal({ model });
	expect(await simulate("model -trace t.json -l 20")).toBe(0);
	return disk.get("t.json") ?? "";
}

test("a trace tells everything that happened", async () => {
	// The first intervention only starts the tracking, which shows up as observations. The second
	// deletes one K, and that is the single InterventionEvent expected below.
	const text = await traced(
		`${Models.catalyst} %mod: [E] = 0 do $TRACK S(x{p}) [true]; %mod: |S(x{p})| > 5 do $DEL 1 K();`,
	);
	const [model, all] = steps(text);
	const count = (kind: Trace.step["kind"]) =>
		all.filter((step) => step.kind === kind).length;
	const last = all.findLast((step) => step.kind === "RuleEvent");
	expect(count("InitialState")).toBe(60);
	// The last rule event carries its own number. If a rule event were missing from the file, that
	// number would be ahead of the count.
	expect(count("RuleEvent")).toBe(last?.info.story_event);
	expect(count("InterventionEvent")).toBe(1);
	expect(count("Observation")).toBeGreaterThan(0);

	expect(text).toMatch(/^{"uuid":"\d+","dict":{/);
	// Without its last brace the text is no longer valid JSON, but by then all steps have been
	// read.
	const without_brace = text.slice(0, -1);
	expect(steps(without_brace)[1]).toEqual(all);
	const without_uuid = text.replace(/"uuid":"\d+",/, "");
	expect(steps(without_uuid)[1]).toEqual(all);
	const [uuid] = text.match(/"uuid":"\d+",/) ?? [""];
	// Moves the uuid to the end: the closing brace goes, then come a comma, the entry without its
	// own trailing comma, and a new brace. The reader must not depend on the order of the keys.
	const late = `${without_uuid.slice(0, -1)},${uuid.slice(0, -1)}}`;
	expect(steps(late)[1]).toEqual(all);

	const dock = all.find((step) => step.kind === "RuleEvent");
	if (dock === undefined) throw new Error("no event");
	expect(Trace_printer.print_step(model, dock)).toMatch(
		/^dock {.*} {.*K\(s\[\.\/1\]\).*}$/,
	);
	// Without a model there are no names to look up, so the label has just the number of the rule.
	expect(Trace_printer.print_label_of_step(undefined, dock)).toMatch(
		/elementary_rule_\d/,
	);
});

test.each([
	["A(s{u/p}) @ 5.5 - [E]", "RuleEvent", 6],
	["%init: -1 A()", "InitialState", 9],
] as const)(
	"a run that fails with %s leaves every step up to there",
	async (line, kind, count) => {
		// In the first case the rate is 5.5 - [E]: it is 0.5 after five events and -0.5 after the
		// sixth, so six rule events are written before the run fails. In the second, the nine
		// agents of the line before are already in the file when the count of -1 is met.
		const { simulate, disk } = terminal({
			model: `%agent: A(s{u p}) %init: 9 A()\n${line}`,
		});
		// The run ends with code 3, and still the file has to be readable.
		expect(await simulate("model -trace t.json")).toBe(3);
		const [, all] = steps(disk.get("t.json") ?? "");
		expect(all.filter((step) => step.kind === kind)).toHaveLength(count);
	},
);

test("a trace that is cut off, or none, is refused", async () => {
	const text = await traced(Models.binding);
	// Stands in for the disk: whatever name is asked for, the text comes as one chunk.
	const files = (text: string) => ({ read_chunks: () => [text] });
	const fold = (text: string) => () =>
		Trace_file.fold_trace_file(
			files(text),
			"t.json",
			() => 0,
			() => 0,
		);
	// A hundred characters reach back into the content, unlike the single brace that may be
	// missing.
	const cut = text.slice(0, -100);
	expect(fold(cut)).toThrow(/^The trace t\.json is broken\./);
	expect(fold('{"steps":[]}')).toThrow('"dict" was expected');
	// Puts a step of an unknown kind in front of the real ones.
	expect(fold(text.replace('"trace":[', '"trace":[[9],'))).toThrow(
		"Invalid step",
	);
	// The headers stand before the steps, so they can be read even from the text that was cut off.
	const [uuid, model] = Trace_file.get_headers_from_file(files(cut), "t.json");
	expect(uuid).toBeGreaterThanOrEqual(0);
	expect(model.rules).toHaveLength(2);
});

/**
 * Ids and types differ in both agents, so a codec that exchanged them would be noticed.
 */
const a: Agent.t = { id: 4, type: 0 };
const b: Agent.t = { id: 70, type: 1 };
const site = { agent: a, site: 1 };
const partner = { agent: b, site: 0 };
const sort = { type: 2, site: 3 };

/**
 * Holds six kinds of tests, six of actions and five of links, so one event takes a codec through
 * many branches. The empty list among the tests and the site without a state (undefined) must come
 * back as they are.
 */
const event: Extract<Trace.step, { kind: "RuleEvent" }>["event"] = {
	tests: [
		[
			{ kind: "AgentPresent", agent: a },
			{ kind: "HasState", site, state: 2 },
			{ kind: "SiteFree", site },
		],
		[],
		[
			{ kind: "SiteBound", site },
			{ kind: "BoundToType", site, partner: sort },
			{ kind: "BoundToSite", site, partner },
		],
	],
	actions: [
		{
			kind: "CreateAgent",
			agent: b,
			sites: [
				[0, undefined],
				[1, 2],
			],
		},
		{ kind: "SetState", site, state: 0 },
		{ kind: "LinkSites", site, partner },
		{ kind: "LinkWithFresh", site, partner },
		{ kind: "FreeSite", site },
		{ kind: "RemoveAgent", agent: a },
	],
	side_effects_src: [
		[site, { kind: "AnyLink" }],
		[site, { kind: "NoLink" }],
		[site, { kind: "SomeLink" }],
		[site, { kind: "LinkOfType", partner: sort }],
		[site, { kind: "LinkToSite", partner }],
	],
	side_effects_dst: [site, partner],
	connectivity_tests: [{ kind: "AgentPresent", agent: b }],
};

/**
 * The callers vary only the time, from 0 and 1e-300 up to 4e20, as these have to come back
 * exactly. toEqual treats an undefined property like a missing one, so profiling_info may be left
 * out of the written form.
 */
const info = (story_time: number) => ({
	story_id: 2,
	story_time,
	story_event: 7,
	profiling_info: undefined,
});

const { actions, tests } = event;

test.each<Trace.step>([
	{ kind: "Substitution", id: 1, of: 2 },
	{ kind: "RuleEvent", rule: 3, event, info: info(0) },
	{ kind: "RuleEvent", rule: 3, event, info: info(1e-300) },
	{ kind: "RuleEvent", rule: 3, event, info: info(1234567890123) },
	{ kind: "InterventionEvent", name: '"x"', event, info: info(0.125) },
	{ kind: "InitialState", actions },
	{ kind: "Observation", name: "o", tests, info: info(4e20) },
	{ kind: "Observation", name: "o", tests: [], info: info(5) },
	{ kind: "EmptyStep", text: "" },
])("a step reads back from both its forms: $kind", (step) => {
	const { step_codec, tree_step_codec } = Trace_file;
	// One codec writes text and the other builds a tree of JSON values; each must undo its own
	// work.
	const text = JsonUtil.string_of_write(step, step_codec);
	expect(JsonUtil.read_of_string(text, step_codec)).toEqual(step);
	expect(tree_step_codec.of_json(tree_step_codec.to_json(step))).toEqual(step);
});
