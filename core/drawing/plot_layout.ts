/**
 * The plot of a run, laid out on a sheet of any size: axes, a curve for each
 * observable, and its name where the curve ends. What can't be named there has its
 * name in rows below, so that each of them always has exactly one.
 */
import * as Plot from "../simulation/plot.ts";
import * as Axis from "./axis.ts";
import * as Label_places from "./label_places.ts";

export const modes = ["line", "marks", "both", "hidden"] as const;

/** How a column of the plot is drawn. */
export type mode = (typeof modes)[number];

/** A column is a place in the lines of the plot: first the time, then the observables. */
export type choices = {
	/** The column that goes across. */
	readonly across: number;
	readonly log_x: boolean;
	readonly log_y: boolean;
	/** The axis goes on to this value, where the run will get. */
	readonly until?: number;
	readonly mode: (column: number) => mode;
};

export type sheet = {
	readonly width: number;
	readonly height: number;
	/** The size of letters, which all distances follow. */
	readonly em: number;
	readonly width_of: (text: string) => number;
};

/** `y` is the line that its letters stand on. */
export type written = {
	readonly x: number;
	readonly y: number;
	readonly text: string;
};

/** What stands for a column. Outlines are as a path has them, empty where there are none. */
export type series = {
	readonly column: number;
	/** By which colours and shapes go: the time comes behind all observables. */
	readonly place: number;
	readonly line: string;
	readonly marks: string;
	readonly name: written;
	/** From the end of the curve to its name, if that does not stand just beside it. */
	readonly leader: string;
};

export type t = {
	/** More than that of the sheet if the names need it. */
	readonly height: number;
	readonly left: number;
	readonly right: number;
	readonly top: number;
	readonly bottom: number;
	readonly x_ticks: readonly written[];
	readonly y_ticks: readonly written[];
	readonly x_title: written;
	readonly series: readonly series[];
};

export const column_names = ({ plot_legend }: Plot.t): readonly string[] => [
	Plot.time_label,
	...plot_legend.map(Plot.title),
];

export function make(plot: Plot.t, choices: choices, sheet: sheet): t {
	const { plot_series: lines, plot_legend } = plot;
	const { across, log_x, log_y, mode, until } = choices;
	const { width, em, width_of } = sheet;
	const widest = (texts: readonly { readonly text: string }[]): number =>
		Math.max(0, ...texts.map(({ text }) => width_of(text)));

	const names = column_names(plot);
	const columns = [...plot_legend.map((_, i) => i + 1), 0]
		.filter((column) => column !== across)
		.map((column) => {
			const text = Label_places.shortened(names[column], width / 4, width_of);
			return { column, text };
		});
	const shown = columns.filter(({ column }) => mode(column) !== "hidden");
	const ends = shown.flatMap(({ column, text }) => {
		const line = lines.findLast(
			(line) =>
				Axis.has_place(line[across], log_x) &&
				Axis.has_place(line[column], log_y),
		);
		return line === undefined
			? []
			: [{ column, text, x: line[across], y: line[column] }];
	});

	// From top to bottom: the curves, their axis, and the names that don't fit beside them.
	const line_height = 1.3 * em;
	const top = em;
	const axis_height = 4 * em;
	const least_height = 12 * em;
	const room = Math.max(sheet.height - top - axis_height, least_height);
	const beside = ends.length * line_height <= room ? ends : [];
	const below = columns.filter(
		({ column }) => !beside.some((end) => end.column === column),
	);
	const rows = Label_places.in_rows(
		below.map(({ text }) => width_of(text)),
		2 * em,
		width - 4 * em,
	);
	const rows_height = line_height * ((rows.at(-1)?.row ?? -1) + 1);
	const height = Math.max(room - rows_height, least_height);
	const bottom = top + height;
	const under_axis = bottom + axis_height;

	const shown_columns = shown.map(({ column }) => column);
	const y_extent = Axis.extent(lines, shown_columns, log_y);
	const y_axis = Axis.make(y_extent, log_y, height / (7 * em));
	const y_of = (value: number | undefined): number =>
		bottom - y_axis.place(value) * height;
	const wanted = beside.map(({ y }) => y_of(y));
	const places = Label_places.apart(wanted, line_height, top, bottom);
	const is_moved = places.map(
		(place, i) => Math.abs(place - wanted[i]) > line_height / 2,
	);

	// From left to right: numbers, curves, and names behind the last of their points.
	const [x_min, x_max] = Axis.extent(lines, [across], log_x);
	const x_end = Math.max(x_max, until ?? x_max);
	const x_axis = Axis.make([x_min, x_end], log_x, width / (8 * em));
	const to_name = (is_moved.includes(true) ? 2 : 0.7) * em;
	const left = 2 * em + widest(y_axis.ticks);
	const length = Math.min(
		width - left - 3 * em,
		(width - left - em - to_name - widest(beside)) / x_axis.place(x_max),
	);
	const x_of = (value: number | undefined): number =>
		left + x_axis.place(value) * length;
	const names_x = x_of(x_max) + to_name;

	const xs = lines.map((line) => x_of(line[across]));
	/** For a text with its middle at this height. */
	const base = (y: number): number => y + 0.35 * em;
	const drawn = (column: number) => {
		const ys = lines.map((line) => y_of(line[column]));
		const place = (column + plot_legend.length) % (plot_legend.length + 1);
		const has = (part: mode): boolean => [part, "both"].includes(mode(column));
		return {
			column,
			place,
			line: has("line") ? line_through(xs, ys) : "",
			marks: has("marks") ? marks_at(xs, ys, place) : "",
		};
	};
	return {
		height: under_axis + rows_height,
		left,
		right: left + length,
		top,
		bottom,
		x_ticks: x_axis.ticks.map(({ place, text }) => ({
			text,
			x: left + place * length,
			y: base(bottom + 1.2 * em),
		})),
		y_ticks: y_axis.ticks.map(({ place, text }) => ({
			text,
			x: left - 0.7 * em,
			y: base(bottom - place * height),
		})),
		x_title: {
			text: names[across],
			x: left + length / 2,
			y: base(bottom + 2.7 * em),
		},
		series: [
			...beside.map(({ column, text, x }, i) => ({
				...drawn(column),
				name: { text, x: names_x, y: base(places[i]) },
				leader:
					is_moved[i] || x !== x_max
						? line_through([x_of(x), names_x - em / 4], [wanted[i], places[i]])
						: "",
			})),
			...below.map(({ column, text }, i) => ({
				...drawn(column),
				name: {
					text,
					x: 2 * em + rows[i].x,
					y: base(under_axis + (rows[i].row + 0.5) * line_height),
				},
				leader: "",
			})),
		],
	};
}

/**
 * Has a gap wherever a point has no place. Each piece has its first point twice, so
 * that a point between two gaps is seen.
 */
function line_through(xs: readonly number[], ys: readonly number[]): string {
	const path: string[] = [];
	let is_gap = true;
	xs.forEach((x, i) => {
		const was_gap = is_gap;
		is_gap = !Number.isFinite(x + ys[i]);
		if (is_gap) return;
		if (was_gap) path.push("M", pixels(x), pixels(ys[i]));
		path.push(pixels(x), pixels(ys[i]));
	});
	return path.join(" ");
}

const pixel_texts = new Map<number, string>();

/** To a tenth. Most of the time for a plot would go into writing the same few thousand numbers. */
function pixels(length: number): string {
	const tenths = Math.round(10 * length);
	let text = pixel_texts.get(tenths);
	if (text === undefined) {
		text = String(tenths / 10);
		pixel_texts.set(tenths, text);
	}
	return text;
}

/** What stands around the place of a point. */
const outlines = [
	"m-3 0a3 3 0 1 0 6 0a3 3 0 1 0-6 0",
	"m-2.6-2.6h5.2v5.2h-5.2z",
	"m0-3.8l3.8 3.8l-3.8 3.8l-3.8-3.8z",
	"m0-3.6l3.6 6.2h-7.2z",
	"m0 3.6l3.6-6.2h-7.2z",
	"m-1.1-3.4h2.2v2.3h2.3v2.2h-2.3v2.3h-2.2v-2.3h-2.3v-2.2h2.3z",
	"m-3.4-1.9l3.4-1.9l3.4 1.9v3.8l-3.4 1.9l-3.4-1.9z",
] as const;

function marks_at(
	xs: readonly number[],
	ys: readonly number[],
	place: number,
): string {
	const outline = outlines[place % outlines.length];
	const path: string[] = [];
	xs.forEach((x, i) => {
		if (Number.isFinite(x + ys[i]))
			path.push("M", pixels(x), pixels(ys[i]), outline);
	});
	return path.join(" ");
}
