/*
 * Checks the forms in which results leave the simulator: JSON, dot graphs, model text and a web
 * page. The writers hand their text to a sink piece by piece, and `text_of` joins the pieces so
 * that a test can search the whole. Snapshots and flux maps are also read back from their JSON,
 * and names with quotes or tags are used to see that each format keeps them as plain names.
 */
import { expect, test } from "vitest";
import type * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Flux_page from "../core/drawing/flux_page.ts";
import * as Data from "../core/simulation/data.ts";
import * as Fluxmap from "../core/simulation/fluxmap.ts";
import * as Models from "./models.ts";
import { all, run } from "./run.ts";

const text_of = (write: (sink: Json.sink) => void): string => {
	let all = "";
	write((text) => {
		all += text;
	});
	return all;
};

test("a snapshot passes through JSON, and may lack parts there", async () => {
	const text = `${Models.tokens} %mod: [E] = 20 do $SNAPSHOT;`;
	const [{ snapshot }] = all(await run(text), "Snapshot");
	const json = JsonUtil.string_of_write(snapshot, Data.snapshot_codec);
	const read = (text: string) =>
		JsonUtil.read_of_string(text, Data.snapshot_codec);
	expect(read(json)).toEqual(snapshot);
	// A missing event becomes -1 and missing lists become empty, but an object with none of the
	// known names is refused.
	expect(read('{"snapshot_time":2.0}')).toEqual({
		snapshot_event: -1,
		snapshot_time: 2,
		snapshot_agents: [],
		snapshot_tokens: [],
	});
	expect(() => read('{"event":1}')).toThrow("Not a correct snapshot");

	const dot = text_of((sink) => Data.print_dot_snapshot(snapshot, sink, 5));
	expect(dot).toContain('comment="Run 5"');
	// P occurs in two forms, x{u} and x{p}, hence two clusters. The three tokens have a node each.
	expect(dot.match(/^subgraph cluster\d+ {$/gm)).toHaveLength(2);
	expect(dot.match(/^token_\d/gm)).toHaveLength(3);
});

const script = '</script><script>alert("x")</script>';

/**
 * The influences of three rules lie row by row in one array of 3 × 3: index 4 is row 1, column 1
 * (3.7), and index 5 is row 1, column 2 (-0.4). In JSON they become nested rows.
 */
const flux_map: Fluxmap.t = {
	din_kind: "RELATIVE",
	din_start: 0,
	din_end: 12.5,
	din_rules: ["Interventions", 'the "first"', script],
	din_hits: Int32Array.of(0, 2, 3),
	din_fluxs: Float64Array.of(0, 0, 0, 0, 3.7, -0.4, 0, 0, 0),
};

test("a flux map passes through JSON", () => {
	const json = JsonUtil.string_of_write(flux_map, Fluxmap.codec);
	expect(JSON.parse(json).din_fluxs).toEqual([
		[0, 0, 0],
		[0, 3.7, -0.4],
		[0, 0, 0],
	]);
	expect(JsonUtil.read_of_string(json, Fluxmap.codec)).toEqual(flux_map);
});

test("in the graph of a flux map there is an arrow for each influence", () => {
	const arrows = text_of((sink) => Fluxmap.print_dot_din(flux_map, sink))
		.split("\n")
		.filter((line) => line.includes("->"));
	// Influences of zero get no arrow, so 2 of the 9 remain. The weights are whole numbers, 3 for
	// 3.7 and 0 for -0.4, while the labels keep the exact value. A negative influence is red and
	// ends in a bar.
	expect(arrows).toEqual([
		'"the \\"first\\"" -> "the \\"first\\"" [weight=3, label="3.7"];',
		'"the \\"first\\"" -> "</script><script>alert(\\"x\\")</script>" [weight=0, label="-0.4", color="red3", arrowhead="tee"];',
	]);
});

test("no name of a rule runs as a script in the page of a flux map", () => {
	const page = text_of((sink) => Flux_page.print_html_din(flux_map, sink));
	// Exactly the two end tags of the page itself may remain. One more would come from the name of
	// the third rule and would end the script around it early.
	expect(page.match(/<\/script>/g)).toHaveLength(2);
	// `<!--` inside a script changes how a browser looks for the end of that script, so it mustn't
	// appear either.
	expect(page.match(/<script src|<!--/g)).toBeNull();
});

test("a snapshot without tokens says so in every form", () => {
	const empty: Data.snapshot = {
		snapshot_event: 3,
		snapshot_time: 1.5,
		snapshot_agents: [],
		snapshot_tokens: [],
	};
	expect(JsonUtil.string_of_write(empty, Data.snapshot_codec)).toContain(
		'"snapshot_tokens":[]',
	);
	expect(text_of((sink) => Data.print_dot_snapshot(empty, sink))).not.toContain(
		"token",
	);
	// The sum isn't exactly 0.3, and all its digits have to be printed for the same number to be
	// read back.
	const tokens = [["atp", Nbr.F(0.1 + 0.2)]] as const;
	expect(
		text_of((sink) =>
			Data.print_snapshot({ ...empty, snapshot_tokens: tokens }, sink),
		),
	).toContain("%init: 0.30000000000000004 atp\n");
});
