/**
 * How much the events of each rule changed the activity of every other rule over a
 * stretch of a run: recorded event by event, and then written as JSON, as a graph or
 * as a page that draws it. Index 0 stands for the interventions, the others for the
 * rules of the model text.
 */
import type * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Interventions from "../terms/interventions.ts";
import * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Counter from "./counter.ts";

/** A map while it is being recorded. */
export type recording = {
	readonly din_kind: Primitives.din_kind;
	readonly din_start: number;
	readonly din_hits: Int32Array;
	/** Row by row: what the events of rule i did to rule j stands at i * n + j. */
	readonly din_fluxs: Float64Array;
};

export type recordings = {
	flux_maps: readonly { readonly file: string; readonly map: recording }[];
	/** Whether the changes of every event are reported as well. */
	readonly with_delta_activities: boolean;
};

export type t = recording & {
	readonly din_rules: readonly string[];
	readonly din_end: number;
};

// Recording

/** How one event changed the activity of one rule of the model text. */
export type change = {
	readonly syntactic_rule: number;
	readonly before: number;
	readonly after: number;
};

export function create_flux(
	model: Model.t,
	counter: Counter.t,
	din_kind: Primitives.din_kind,
): recording {
	const rules = model.ast_rules.length + 1;
	return {
		din_kind,
		din_start: counter.time,
		din_hits: new Int32Array(rules),
		din_fluxs: new Float64Array(rules * rules),
	};
}

/** The rule has fired once more; `activity` is that of all rules before. */
export function add_event(
	{ din_kind, din_hits, din_fluxs }: recording,
	rule: number,
	activity: number,
	changes: readonly change[],
): void {
	din_hits[rule]++;
	const whole = din_kind === "PROBABILITY" ? activity : 1;
	for (const { syntactic_rule, before, after } of changes) {
		const change = (after - before) / whole;
		if (Number.isFinite(change))
			din_fluxs[rule * din_hits.length + syntactic_rule] += change;
	}
}

/** What has been recorded so far. All but absolute maps tell what one event does. */
export function until_now(
	model: Model.t,
	counter: Counter.t,
	{ din_kind, din_start, ...recorded }: recording,
): t {
	const din_hits = recorded.din_hits.slice();
	const din_fluxs = recorded.din_fluxs.slice();
	if (din_kind !== "ABSOLUTE")
		din_hits.forEach((hits, rule) => {
			if (hits === 0) return;
			const first = rule * din_hits.length;
			for (let i = first; i < first + din_hits.length; i++)
				din_fluxs[i] /= hits;
		});
	return {
		din_kind,
		din_start,
		din_end: counter.time,
		din_rules: Array.from(din_hits, (_, rule) =>
			Model.print_ast_rule(model, rule),
		),
		din_hits,
		din_fluxs,
	};
}

// JSON

type document = {
	readonly din_kind: Primitives.din_kind;
	readonly din_start: number;
	readonly din_end: number;
	readonly din_rules: readonly string[];
	readonly din_hits: readonly number[];
	/** By the rule that fired, then by the rule that it changed. */
	readonly din_fluxs: readonly Float64Array[];
};

const row = ({ din_hits, din_fluxs }: t, rule: number): Float64Array =>
	din_fluxs.subarray(rule * din_hits.length, (rule + 1) * din_hits.length);

/** With thousands of rules a map has more cells than there is memory for as JSON. */
const row_codec: JsonUtil.codec<Float64Array> = JsonUtil.delayed(
	JsonUtil.map(
		JsonUtil.list(JsonUtil.float),
		(row) => Array.from(row),
		(row) => Float64Array.from(row),
	),
);

export const codec: JsonUtil.codec<t> = JsonUtil.map(
	JsonUtil.record_with_defaults<document>(
		"Not a correct flux map",
		{
			din_kind: "ABSOLUTE",
			din_start: Number.NaN,
			din_end: Number.NaN,
			din_rules: [],
			din_hits: [],
			din_fluxs: [],
		},
		{
			din_kind: Interventions.din_kind_codec,
			din_start: JsonUtil.float,
			din_end: JsonUtil.float,
			din_rules: JsonUtil.list(JsonUtil.string),
			din_hits: JsonUtil.list(JsonUtil.int),
			din_fluxs: JsonUtil.list(row_codec),
		},
	),
	(map) => ({
		...map,
		din_hits: [...map.din_hits],
		din_fluxs: Array.from(map.din_hits, (_, rule) => row(map, rule)),
	}),
	(map) => ({
		...map,
		din_hits: Int32Array.from(map.din_hits),
		din_fluxs: joined(map.din_fluxs),
	}),
);

function joined(rows: readonly Float64Array[]): Float64Array {
	const all = new Float64Array(rows.reduce((sum, row) => sum + row.length, 0));
	let end = 0;
	for (const row of rows) {
		all.set(row, end);
		end += row.length;
	}
	return all;
}

// Graph

/** An arrow from each rule to those that it makes more active; a red bar to the others. */
export function print_dot_din(map: t, sink: Json.sink, uuid?: number): void {
	const line = (text: string): void => sink(text + Pp.line_break);
	if (uuid !== undefined) line(`// Run ${uuid}`);
	line("digraph flux_map {");
	line('edge [color="green3", arrowhead="normal"];');
	const names = map.din_rules.map(Pp.dot_text);
	names.forEach((name, rule) => {
		row(map, rule).forEach((flux, other) => {
			if (flux === 0) return;
			const looks = flux < 0 ? ', color="red3", arrowhead="tee"' : "";
			line(
				`${name} -> ${names[other]} [weight=${Math.trunc(Math.abs(flux))}, label="${Nbr.short_text(flux, 4)}"${looks}];`,
			);
		});
	});
	line("}");
}
