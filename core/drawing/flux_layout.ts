/**
 * How rules influence each other, as a circle: an arc for each rule, and a ribbon from one
 * arc to another for what the events of the one did to the activity of the other.
 */
import * as D3_chord from "d3-chord";
import * as D3_shape from "d3-shape";
import type * as Primitives from "../terms/primitives.ts";
import * as Axis from "./axis.ts";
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

export type influence = {
	readonly from: number;
	readonly to: number;
	readonly value: number;
};

export type ribbon = influence & {
	readonly path: string;
};

export type arc = Ring.name & {
	readonly rule: number;
	readonly path: string;
};

type chord = D3_chord.Chord;

export type t = {
	/** Everything is placed around the middle of the sheet. */
	readonly arcs: readonly arc[];
	/** The greatest ones, and these first. */
	readonly ribbons: readonly ribbon[];
	/** How great the influences are, where that has room. */
	readonly numbers: readonly (influence & Sheet.written)[];
	/** All that a rule does, and that is done to it. */
	readonly of_rule: (rule: number) => readonly ribbon[];
};

/** More ribbons than these can't be told apart, and would make the page slow. */
const most_ribbons = 1000;

export function make(map: map, choices: choices, sheet: Sheet.t): t {
	const { width, height, em } = sheet;
	const values = choices.rules.map((from) =>
		choices.rules.map((to) => value(map, choices, from, to)),
	);
	const has_part = choices.rules.map((_, i) =>
		values.some((row, j) => row[i] !== 0 || values[i][j] !== 0),
	);
	const places = [...choices.rules.keys()].filter((i) => has_part[i]);
	const rule = (place: number): number => choices.rules[places[place]];

	const radius = Math.max(4 * em, Math.min(height / 2 - em, width / 3.2));
	const inner = radius - 0.7 * em;
	const chords =
		places.length === 0
			? Object.assign([], { groups: [] })
			: D3_chord.chordDirected()
					.padAngle(Ring.gap(places.length))
					.sortSubgroups((a, b) => b - a)
					.sortChords((a, b) => b - a)(
					places.map((i) => places.map((j) => Math.abs(values[i][j]))),
				);

	const shape = D3_shape.arc<{ startAngle: number; endAngle: number }>()
		.innerRadius(inner)
		.outerRadius(radius);
	const path = ribbon_path(inner, em);
	const influence = ({ source, target }: chord): influence => ({
		from: rule(source.index),
		to: rule(target.index),
		value: values[places[source.index]][places[target.index]],
	});
	const drawn = (chord: chord): ribbon => {
		const drawn = influence(chord);
		return { ...drawn, path: path(chord, drawn.value) };
	};
	const names = Ring.names(
		chords.groups.map(({ index, startAngle, endAngle }) => ({
			text: map.din_rules[rule(index)],
			angle: (startAngle + endAngle) / 2,
			length: endAngle - startAngle,
		})),
		radius,
		sheet,
	);
	return {
		arcs: chords.groups.map((group, i) => ({
			rule: rule(group.index),
			path: String(shape(group)),
			...names[i],
		})),
		ribbons: chords.slice(0, most_ribbons).map(drawn),
		numbers: numbers(chords, influence, inner, sheet),
		of_rule: (one) =>
			chords
				.filter(
					({ source, target }) =>
						rule(source.index) === one || rule(target.index) === one,
				)
				.map(drawn),
	};
}

/** Those that make more active end as arrows, the others bluntly. */
function ribbon_path(radius: number, em: number) {
	const arrow = D3_chord.ribbonArrow<chord, D3_chord.ChordSubgroup>()
		.sourceRadius(radius)
		.targetRadius(radius - 0.2 * em)
		.headRadius(0.8 * em);
	const blunt = D3_chord.ribbon<chord, D3_chord.ChordSubgroup>()
		.sourceRadius(radius)
		.targetRadius(radius - 0.6 * em);
	return (chord: chord, value: number): string =>
		String(value > 0 ? arrow(chord) : blunt(chord));
}

/** The greatest first, where no other one stands. */
function numbers(
	chords: readonly chord[],
	influence: (chord: chord) => influence,
	radius: number,
	{ em, width_of }: Sheet.t,
): t["numbers"] {
	const placed: (t["numbers"][number] & { readonly width: number })[] = [];
	for (const chord of chords) {
		const { startAngle, endAngle } = chord.source;
		if ((endAngle - startAngle) * radius < em) break;
		const { from, to, value } = influence(chord);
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
