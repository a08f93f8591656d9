/**
 * How rules influence each other, as a circle: an arc for each rule, and a ribbon from one
 * arc to another for what the events of the one did to the activity of the other.
 */
import * as D3_chord from "d3-chord";
import * as D3_shape from "d3-shape";
import type * as Primitives from "../terms/primitives.ts";
import * as Axis from "./axis.ts";
import * as Chords from "./chords.ts";
import * as Ring from "./ring.ts";
import type * as Sheet from "./sheet.ts";

/** As a run writes it, see `Fluxmap.codec`. */
export type map = {
	readonly din_kind: Primitives.din_kind;
	readonly din_start: number;
	readonly din_end: number;
	readonly din_rules: readonly string[];
	readonly din_hits: readonly number[];
	/** By the rule that fired, then by the rule that it changed. */
	readonly din_fluxs: readonly (readonly number[])[];
};

/** What the influences of an absolute map are divided by. */
export const corrections = ["none", "hits", "time"] as const;
export type correction = (typeof corrections)[number];

/** How a person wants to see a map. */
export type view = {
	readonly is_table: boolean;
	readonly correction: correction;
	readonly with_self: boolean;
	/** The names of the rules that are left out. */
	readonly hidden: ReadonlySet<string>;
};

export const first_view: view = {
	is_table: false,
	correction: "none",
	with_self: false,
	// These are no rule of the model.
	hidden: new Set(["Interventions"]),
};

export type choices = {
	readonly correction: correction;
	/** Whether it counts what a rule does to itself. */
	readonly with_self: boolean;
	/** The rules that take part, by their place in the map. */
	readonly rules: readonly number[];
};

/** What one event, unit of time or the whole stretch changed, as it was chosen. */
export function value(
	{ din_kind, din_start, din_end, din_hits, din_fluxs }: map,
	{ correction, with_self }: Omit<choices, "rules">,
	from: number,
	to: number,
): number {
	if (from === to && !with_self) return 0;
	const flux = din_fluxs[from][to];
	if (din_kind !== "ABSOLUTE" || correction === "none") return flux;
	const whole = correction === "hits" ? din_hits[from] : din_end - din_start;
	return whole === 0 ? 0 : flux / whole;
}

/** What the numbers stand for, and over which events. */
export function title(
	{ din_kind, din_start, din_end, din_hits }: map,
	correction: correction,
): string {
	const events = din_hits.reduce((sum, hits) => sum + hits, 0);
	const meaning =
		din_kind === "PROBABILITY"
			? "Share of all activity that one event adds to a rule"
			: din_kind === "RELATIVE" || correction === "hits"
				? "Activity that one event adds to a rule"
				: correction === "time"
					? "Activity that events add to a rule in a unit of time"
					: "Activity that events have added to a rule";
	const [from, to] = [din_start, din_end].map((time) =>
		Axis.number_text(time, 4),
	);
	return `${meaning}, time ${from} to ${to}, ${Axis.number_text(events)} events`;
}

/** For people: no more digits than they can take in. */
export const value_text = (value: number): string => {
	const text = Axis.number_text(value, 3);
	return value > 0 ? `+${text}` : text;
};

export type ribbon = Chords.influence & {
	readonly path: string;
};

export type arc = Ring.name & {
	readonly rule: number;
	readonly path: string;
};

export type t = {
	/** Everything is placed around the middle of the sheet. */
	readonly arcs: readonly arc[];
	/** The greatest ones, and these first. */
	readonly ribbons: readonly ribbon[];
	/** How great the influences are, where that has room. */
	readonly numbers: readonly (Chords.influence & Sheet.written)[];
	/** All that a rule does, and that is done to it. */
	readonly of_rule: (rule: number) => readonly ribbon[];
};

/** More ribbons than these can't be told apart, and would make the page slow. */
const most_ribbons = 1000;

export function make(map: map, choices: choices, sheet: Sheet.t): t {
	const { width, height, em } = sheet;
	const influences: Chords.influence[] = [];
	for (const from of choices.rules)
		for (const to of choices.rules) {
			// Hardly any of some million are there.
			if (map.din_fluxs[from][to] === 0) continue;
			const one = value(map, choices, from, to);
			if (one !== 0) influences.push({ from, to, value: one });
		}

	const radius = Math.max(4 * em, Math.min(height / 2 - em, width / 3.2));
	const inner = radius - 0.7 * em;
	const { arcs, chords } = Chords.make(influences, Ring.gap);
	const shape = D3_shape.arc<{ startAngle: number; endAngle: number }>()
		.innerRadius(inner)
		.outerRadius(radius);
	const path = ribbon_path(inner, em);
	const drawn = (chord: Chords.chord): ribbon => ({
		...chord.influence,
		path: path(chord),
	});
	const rules = [...arcs];
	const names = Ring.names(
		rules.map(([rule, { startAngle, endAngle }]) => ({
			text: map.din_rules[rule],
			angle: (startAngle + endAngle) / 2,
			length: endAngle - startAngle,
		})),
		radius,
		sheet,
	);
	return {
		arcs: rules.map(([rule, arc], i) => ({
			rule,
			path: String(shape(arc)),
			...names[i],
		})),
		ribbons: chords.slice(0, most_ribbons).map(drawn),
		numbers: numbers(chords, inner, sheet),
		of_rule: (one) =>
			chords
				.filter(({ influence: { from, to } }) => from === one || to === one)
				.map(drawn),
	};
}

/** Those that make more active end as arrows, the others bluntly. */
function ribbon_path(radius: number, em: number) {
	const arrow = D3_chord.ribbonArrow<Chords.chord, Chords.arc>()
		.sourceRadius(radius)
		.targetRadius(radius - 0.2 * em)
		.headRadius(0.8 * em);
	const blunt = D3_chord.ribbon<Chords.chord, Chords.arc>()
		.sourceRadius(radius)
		.targetRadius(radius - 0.6 * em);
	return (chord: Chords.chord): string =>
		String(chord.influence.value > 0 ? arrow(chord) : blunt(chord));
}

/** The greatest first, where no other one stands. */
function numbers(
	chords: readonly Chords.chord[],
	radius: number,
	{ em, width_of }: Sheet.t,
): t["numbers"] {
	const placed: (t["numbers"][number] & { readonly width: number })[] = [];
	for (const { influence, source } of chords) {
		const { startAngle, endAngle } = source;
		if ((endAngle - startAngle) * radius < em) break;
		const { from, to, value } = influence;
		const text = value_text(value);
		const width = width_of(text);
		const middle = (startAngle + endAngle) / 2;
		const away = radius - em - Ring.depth(middle, width, em) / 2;
		const { x, y } = Ring.point(middle, away);
		const is_free = placed.every(
			(other) =>
				Math.abs(other.x - x) > (other.width + width) / 2 + em / 2 ||
				Math.abs(other.y - y - 0.35 * em) > 1.2 * em,
		);
		if (is_free)
			placed.push({ from, to, value, x, y: y + 0.35 * em, text, width });
	}
	return placed;
}
