/*
 * Checks how traces are compressed into stories, first by calling the steps of the compression
 * directly and then through the messages of its interface. Random traces are given both to the
 * real code and to a twin that serves as the reference for pasts, weak stories and replays. The
 * later tests run small models, hand the trace to a `compressor` as text, and read the stories,
 * graphs and phases that it sends back. A compressor keeps its settings between runs, so the tests
 * send `CONFIG` once, before the first `RUN`.
 */
import { expect, test } from "vitest";
import * as Story_json from "../core/api/story_json.ts";
import * as Causal from "../core/cflow/causal.ts";
import * as Cflow_js_interface from "../core/cflow/cflow_js_interface.ts";
import * as Dag from "../core/cflow/dag.ts";
import * as Duvov_instantiation from "../core/cflow/duvov_instantiation.ts";
import * as Po_cut from "../core/cflow/po_cut.ts";
import * as Story_steps from "../core/cflow/story_steps.ts";
import * as Story_trace from "../core/cflow/story_trace.ts";
import * as Utilities from "../core/cflow/utilities.ts";
import * as IntLists from "../core/dataStructures/intLists.ts";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Exception from "../core/error_handlers/exception.ts";
import type * as Graph_loggers_sig from "../core/logging/graph_loggers_sig.ts";
import { random_trace, traced } from "./random_trace.ts";
import * as Twin from "./story_twin.ts";

// Many small traces, compared with all parts of their pasts

const context = {
	...Exception.create(),
	send_message: () => {},
	pause: async () => {},
};

/** The events of a story, as the twin plays them. */
const played = (
	run: Duvov_instantiation.run,
	story: Story_trace.t,
): readonly Twin.event[] =>
	Twin.events_of(
		Array.from({ length: story.events.size }, (_, event) =>
			Story_steps.step(run, story, event),
		),
	);

/** The events in another order that respects what the graph says. */
function shuffled(story: Story_trace.t, seed: number): number[] {
	const { causes, conflicts } = Dag.graph_of_trace(story);
	const state = Random_state.make(seed);
	const left = new Set(Array.from({ length: story.events.size }, (_, i) => i));
	const order: number[] = [];
	while (left.size > 0) {
		// An event is ready when neither a cause nor a conflicting earlier event is still waiting.
		// As long as the graph has no cycle, at least one event is ready in every round. The seed
		// makes the choice repeatable.
		const ready = [...left].filter((event) =>
			[...IntLists.get(causes, event), ...IntLists.get(conflicts, event)].every(
				(earlier) => !left.has(earlier),
			),
		);
		const next = ready[Random_state.int(state, ready.length)];
		left.delete(next);
		order.push(next);
	}
	return order;
}

/**
 * Outlines are made with the same table that the story is then added to, so one table has to serve
 * all candidates that are to be compared.
 */
const candidate = (table: Dag.table, story: Story_trace.t) => ({
	size: story.events.size,
	outline: Dag.outline(Dag.outlines(table, story, Causal.relate(story).causes)),
	trace: () => story,
});

test("no part of a past is a better story, and every story can be replayed", async () => {
	// Counts how often the checks had something to show. Without them the test could pass on
	// traces in which nothing was ever left out.
	const seen = { stories: 0, weak: 0, strong: 0 };
	for (let seed = 0; seed < 400; seed++) {
		// Both describe the same trace: the steps are for the twin, and the parts are the text
		// that the real reader gets.
		const { steps, parts } = await random_trace(seed);
		const run = await Duvov_instantiation.read(
			Json.lexer(parts),
			context.pause,
		);
		const whole = Utilities.of_run(run);
		const events = Twin.events_of(steps);
		const causes = Twin.causes(events);
		for (const { event } of run.observations.slice(0, 5)) {
			const place = `seed ${seed}, event ${event}`;
			const past = Po_cut.cut(whole.causes, event);
			expect([...past], place).toEqual(Twin.past(causes, event));
			// A past of 13 events has 2^13 = 8192 parts, and each further event doubles that.
			// Longer ones are checked as pasts only.
			if (past.length > 13) continue;

			const weak = Utilities.weakly_compress(context, whole, past);
			if (weak === undefined) throw new Error(`no story: ${place}`);
			// Events of a story are numbered anew from 0, so they are led back to their numbers in
			// the whole trace before the twin's answer is compared.
			const origins = Array.from({ length: weak.events.size }, (_, i) =>
				Story_trace.origin(weak, i),
			);
			expect(origins, place).toEqual(Twin.weak(events, [...past]));

			const strong = Utilities.strongly_compress(weak);
			const order = shuffled(strong, seed);
			// The same events in another permitted order: this must replay just as well, and the
			// table must see it as the same story.
			const other = Story_trace.select(strong, order);
			expect(Twin.replays(played(run, strong)), place).toBe(true);
			expect(Twin.replays(played(run, other)), place).toBe(true);
			const table = Dag.init_table(run.trace.labels);
			expect(Dag.add_story(table, candidate(table, strong)).id).toBe(0);
			// The table is new for each observation, so the first story gets 0. The reordered one
			// has to get 0 too, and not a number of its own.
			expect(Dag.add_story(table, candidate(table, other)).id).toBe(0);

			seen.stories++;
			if (weak.events.size < past.length) seen.weak++;
			if (strong.events.size < weak.events.size) seen.strong++;
		}
	}
	expect(seen.weak).toBeGreaterThan(100);
	expect(seen.strong).toBeGreaterThan(10);
});

// What the compressor tells

const all_kinds = { none: true, weak: true, strong: true };

/** A compressor, and everything that it has sent. */
function compressor(pause = async () => {}) {
	const messages: Story_json.message[] = [];
	// Each message is read back through the codec, so a text that does not fit it fails the test
	// at once.
	const tell = Cflow_js_interface.on_message(pause, (text) => {
		messages.push(JsonUtil.read_of_string(text, Story_json.codec));
	});
	return {
		messages,
		ask: (request: string, given: unknown) =>
			tell(JSON.stringify([request, given])),
		// The pieces form one JSON list only when put together: the opening with the request's
		// name, the trace as it was cut, and the closing bracket.
		run: (trace: readonly string[]) => tell(['["RUN", ', ...trace, "]"]),
	};
}

const stories = (messages: readonly Story_json.message[]) =>
	messages.flatMap((message) =>
		message.kind === "Story" ? [message.compression] : [],
	);

/** `S > 2` if the first S is a cause of what happens at time 2; `4 | 2` if 2 has to come first. */
const edges = ({
	nodes,
	edges,
}: Graph_loggers_sig.graph): readonly string[] => {
	const name = (id: string) => {
		const { label = "" } =
			nodes.find((node) => node.id === id)?.directives ?? {};
		// A single digit is read, so a model given to `told` can have at most nine rules before
		// two alarms get the same name.
		return /alarm (\d)/.exec(label)?.[1] ?? label;
	};
	return edges
		.map(({ source, target, directives: { linestyle } }) =>
			[name(source), linestyle === "dotted" ? "|" : ">", name(target)].join(
				" ",
			),
		)
		.sort();
};

/** A run in which these rules are applied, one at each full time, and what is told of it. */
async function told(model: string, rules: readonly string[], seed = 1) {
	// The first rule is applied at time 1, the second at time 2, and so on, so the names in the
	// graphs are places in the list of rules.
	const interventions = rules.map(
		(rule, i) => `%mod: alarm ${i + 1} do $APPLY 1 ${rule};`,
	);
	const text = [model, ...interventions].join("\n");
	const { parts } = await traced(text, { until: 9, seed });
	const { messages, ask, run } = compressor();
	await ask("CONFIG", all_kinds);
	await run(parts);
	return stories(messages);
}

test("what had no part in it is left out, and order without cause is shown", async () => {
	const found = await told(
		`%agent: E(s)
		%agent: S(e, x{u p}, y{u p})
		%init: 1 E()
		%init: 1 S()
		%mod: [E] = 0 do $TRACK S(x{p}, y{p}) [true];`,
		["E(s[./1]), S(e[./1])", "S(x{u}, y{u/p})", "E()-", "S(e[.], x{u/p})"],
	);
	expect(found.map(({ story_mode }) => story_mode)).toEqual([
		"Causal",
		"Weak",
		"Strong",
	]);
	// A story that was met before is sent as a reference, so it shows up as the id of the earlier
	// one.
	const [causal, weak, strong] = found.map(({ story }) =>
		story.kind === "New" ? edges(story.graph) : story.id,
	);
	// Rule 4 needs e to be free, which it is after E has gone at 3, and E was bound at 1. Rule 2
	// tests that x is still u, so it has to come before 4 changes it, though it does not cause it.
	expect(causal).toEqual([
		"1 > 3",
		"2 > S(x{p}, y{p})",
		"3 > 4",
		"4 > S(x{p}, y{p})",
		"4 | 2",
		"E > 1",
		"S > 1",
		"S > 2",
	]);
	// S begins with e free. Binding E and removing it cancel out, so 1 and 3 can go, and 4 then
	// follows from S directly.
	expect(weak).toEqual([
		"2 > S(x{p}, y{p})",
		"4 > S(x{p}, y{p})",
		"4 | 2",
		"S > 2",
		"S > 4",
	]);
	// Nothing more can be left out, so the strong story is the weak one, which had id 1 after the
	// causal one with 0.
	expect(strong).toBe(1);
});

test.each([
	[
		"events that only go together",
		`%agent: A(x{u p}, z{u p})
		%init: 1 A()
		%mod: [E] = 0 do $TRACK A(z{p}) [true];`,
		[
			...["A(x{u/p})", "A(x{p/u})", "A(x{u/p})", "A(x{p/u})", "A(x{u/p})"],
			"A(x{p}, z{u/p})",
		],
		[8, 4, "same"],
	],
	[
		"a helper whose part another one can take, with its partner",
		`%agent: K(h)
		%agent: H(k)
		%agent: S(a{u p}, b{u p})
		%init: 2 K(h[1]), H(k[1])
		%init: 1 S()
		%mod: [E] = 0 do $TRACK S(b{p}) [true];`,
		["K(h[1]), H(k[1]), S(a{u/p})", "K(h[1]), H(k[1]), S(a{p}, b{u/p})"],
		[6, "same", 5],
	],
])("a story leaves out %s", async (_, model, rules, sizes) => {
	// Another seed would have the first helper come again.
	const found = await told(model, rules, 3);
	// In the first model, the start, six rules and the observation make 8. The flips back and
	// forth can go in pairs, which leaves the start, one flip, the change of z and the
	// observation. In the second, two helpers, S, two rules and the observation make 6. The strong
	// story lets one helper do both steps and saves the other's start.
	expect(
		found.map(({ story }) => (story.kind === "New" ? story.size : "same")),
	).toEqual(sizes);
});

const flip = `%agent: A(x{u p})
	'on' A(x{u/p}) @ 1
	'off' A(x{p/u}) @ 1`;

test("a story found many times is one, and all of a large one is sent on request", async () => {
	const { parts } = await traced(
		`${flip} %init: 1 A() %mod: [E] = 1100 do $TRACK A(x{p}) [true];`,
		{ events: 1120 },
	);
	const { messages, ask, run } = compressor();
	await ask("CONFIG", all_kinds);
	await run(parts);
	const found = stories(messages);
	// With a single agent that flips in turn, x is p after each odd event: from 1101 to 1119 that
	// makes ten observations, with three kinds of story each.
	expect(found).toHaveLength(30);
	const weak = found.filter(({ story_mode }) => story_mode === "Weak");
	expect(new Set(weak.map(({ story }) => story.id))).toEqual(new Set([1]));
	const [{ story }] = found;
	// The start, 1101 flips and the observation make 1103 events. For a story of this size the
	// first message has an empty graph, and the full one comes after `GRAPH` with its id.
	expect(story).toMatchObject({ size: 1103, graph: { nodes: [], edges: [] } });
	await ask("GRAPH", story.id);
	const last = messages.at(-1);
	expect(last?.kind === "Graph" && last.graph.nodes).toHaveLength(1103);
});

test("what is seen in two equal ways is one observation", async () => {
	const found = await told(
		`%agent: A(x)
		%init: 2 A()
		%mod: [E] = 0 do $TRACK A(x[1]), A(x[1]) [true];`,
		["A(x[./1]), A(x[./1])"],
	);
	// The two agents can be swapped, so the pattern matches in two ways. One observation gives
	// three stories, and two would give six.
	expect(found).toHaveLength(3);
});

test("every run ends with a word, and a newer one ends the one before", async () => {
	const tracking = "%mod: [E] = 0 do $TRACK A(x{p}) [true];";
	const { parts } = await traced(`${flip} %init: 9 A() ${tracking}`, {
		events: 9,
	});
	const { parts: nothing } = await traced(`${flip} %init: 9 A()`, {
		events: 9,
	});
	const { messages, ask, run } = compressor();
	await ask("CONFIG", all_kinds);
	const log_of = async (...runs: readonly unknown[]) => {
		await Promise.all(runs);
		// Taking the messages out leaves the list empty, so each call sees just what its own runs
		// have caused.
		return messages
			.splice(0)
			.flatMap((message) =>
				message.kind === "Phase" ? [`${message.phase}: ${message.text}`] : [],
			);
	};
	// The text stays well-formed but lacks an event, so the reader has to notice from the content.
	// Below, the cut at the end breaks the JSON itself, and the message tells at which character.
	const without_event = parts.join("").replace(/\[1,0,.*?null\]\],/, "");
	expect((await log_of(run([without_event]))).at(-1)).toMatch(
		/^faillure: The trace is damaged/,
	);
	expect((await log_of(run([parts.join("").slice(0, -9)]))).at(-1)).toMatch(
		/^faillure: .* at character \d+/,
	);
	const both = await log_of(run(parts), run(nothing));
	// Both runs share one compressor. The later one has nothing to track, so its line with 0
	// stories is the only success, and the earlier run reports none.
	expect(both.filter((line) => line.startsWith("success"))).toEqual([
		"success: 0 stories from 0 observations",
	]);
	expect(both.at(-2)).toContain("$TRACK");
	// This one ends while it is read.
	const { parts: long } = await traced(`${flip} %init: 9 A() ${tracking}`, {
		events: 10_001,
	});
	// The opening line comes twice, once for each run. The long run adds nothing after it, and the
	// last two lines belong to the newer one.
	expect(await log_of(run(long), run(nothing))).toEqual([
		both[0],
		both[0],
		...both.slice(-2),
	]);
	expect((await log_of(run(parts))).at(-1)).toMatch(/^success: [1-9]/);
});
