/**
 * The plot of a run, laid out on a sheet of any size: axes, a curve for each
 * observable, and its name where the curve ends. What can't be named there has its
 * name in rows below, so that each of them always has exactly one.
 */
import * as Plot from "../simulation/plot.ts";
import * as Axis from "./axis.ts";
import * as Curve from "./curve.ts";
import * as Label_places from "./label_places.ts";
import type * as Sheet from "./sheet.ts";

export const modes = ["line", "marks", "both", "hidden"] as const;

/** How a column of the plot is drawn. */
export type mode = (typeof modes)[number];

/** A column is a place in the lines of the plot: first the time, then the observables. */
export type choices = {
	/** The column that goes across. */
	readonly across: number;
	/** Where it will get to, if that is known: the axis leads there. */
	readonly until?: number;
	readonly is_x_logarithmic: boolean;
	readonly is_y_logarithmic: boolean;
	readonly mode: (column: number) => mode;
};

/** What stands for a column. Line, marks and leader are paths, empty where there is none. */
export type series = {
	readonly column: number;
	/** By which colours and shapes go: the time comes behind all observables. */
	readonly place: number;
	readonly line: string;
	readonly marks: string;
	readonly name: Sheet.written;
	/** From the end of the curve to its name, if that does not stand just beside it. */
	readonly leader: string;
};

export type t = {
	/** More than that of the sheet if the names need it. */
	readonly height: number;
	/** A line across for each number on the left. */
	readonly grid: string;
	readonly x_ticks: readonly Sheet.written[];
	readonly y_ticks: readonly Sheet.written[];
	readonly x_title: Sheet.written;
	readonly series: readonly series[];
};

export const column_names = ({ plot_legend }: Plot.t): readonly string[] => [
	Plot.time_label,
	...plot_legend.map(Plot.title),
];

export function make(plot: Plot.t, choices: choices, sheet: Sheet.t): t {
	const { plot_series: lines, plot_legend } = plot;
	const { em } = sheet;
	const y = from_top_to_bottom(plot, choices, sheet);
	const x = from_left_to_right(plot, choices, sheet, y);
	const written = (text: string, x: number, middle: number): Sheet.written => ({
		text,
		x: to_tenth(x),
		y: to_tenth(middle + 0.35 * em),
	});

	const xs = lines.map((line) => x.of(line[choices.across]));
	const strip = Math.max(1, y.curves / fine_curves);
	const strips = xs.map((x) => Math.floor(x / strip));
	const curve = (column: number) => {
		const mode = choices.mode(column);
		const points =
			mode === "hidden"
				? []
				: Curve.peaks(strips, (point) => {
						const value = lines[point][column];
						return Axis.has_place(value, choices.is_y_logarithmic)
							? value
							: Number.NaN;
					});
		const place = (column + plot_legend.length) % (plot_legend.length + 1);
		const across = points.map((point) => xs[point]);
		const down = points.map((point) => y.of(lines[point][column]));
		return {
			column,
			place,
			line: mode === "marks" ? "" : Curve.line(across, down),
			marks: mode === "line" ? "" : Curve.marks(across, down, place),
		};
	};
	const y_places = y.axis.ticks.map(
		({ place }) => y.bottom - place * (y.bottom - y.top),
	);
	return {
		height: y.height,
		grid: y_places
			.map((y) => Curve.line([x.left, x.left + x.length], [y, y]))
			.join(" "),
		x_ticks: x.axis.ticks.map(({ place, text }) =>
			written(text, x.left + place * x.length, y.bottom + 1.2 * em),
		),
		y_ticks: y.axis.ticks.map(({ text }, i) =>
			written(text, x.left - 0.7 * em, y_places[i]),
		),
		x_title: written(
			column_names(plot)[choices.across],
			x.left + x.length / 2,
			y.bottom + 2.7 * em,
		),
		series: [
			...y.beside.map(({ column, text, point, middle, end_y, is_moved }) => {
				const end_x = x.of(point[choices.across]);
				return {
					...curve(column),
					name: written(text, x.names, middle),
					leader:
						is_moved || end_x < x.end
							? Curve.line([end_x, x.names - em / 4], [end_y, middle])
							: "",
				};
			}),
			...y.below.map(({ column, text, x, middle }) => ({
				...curve(column),
				name: written(text, x, middle),
				leader: "",
			})),
		],
	};
}

/**
 * So many curves are drawn as finely as the eye can see. Of more, which cover each other,
 * all together get as many points as these would have.
 */
const fine_curves = 40;

const to_tenth = (length: number): number => Math.round(10 * length) / 10;

/** The curves, their axis, and below it the names that don't fit beside the curves. */
function from_top_to_bottom(
	plot: Plot.t,
	{ across, is_x_logarithmic, is_y_logarithmic, mode }: choices,
	{ width, height, em, width_of }: Sheet.t,
) {
	const { plot_series: lines } = plot;
	const names = column_names(plot);
	const columns = [...names.keys()].filter((column) => column !== across);
	const shown = columns.filter((column) => mode(column) !== "hidden");
	const texts = Label_places.told_apart(names, width / 4, width_of);
	const labelled = (column: number) => ({ column, text: texts[column] });
	const ends = shown.flatMap((column) => {
		const point = lines.findLast(
			(line) =>
				Axis.has_place(line[across], is_x_logarithmic) &&
				Axis.has_place(line[column], is_y_logarithmic),
		);
		return point === undefined ? [] : [{ ...labelled(column), point }];
	});

	const line_height = 1.3 * em;
	const top = em;
	const axis_height = 4 * em;
	const least_room = 12 * em;
	const room = Math.max(height - top - axis_height, least_room);
	const beside = ends.length * line_height <= room ? ends : [];
	const named = new Set(beside.map(({ column }) => column));
	const below = columns.filter((column) => !named.has(column)).map(labelled);
	const rows = Label_places.in_rows(
		below.map(({ text }) => width_of(text)),
		2 * em,
		width - 4 * em,
	);
	const rows_height = line_height * ((rows.at(-1)?.row ?? -1) + 1);
	const bottom = top + Math.max(room - rows_height, least_room);
	const under_axis = bottom + axis_height;

	const axis = Axis.make(
		Axis.extent(lines, shown, is_y_logarithmic),
		is_y_logarithmic,
		(bottom - top) / (7 * em),
	);
	const of = (value: number | undefined): number =>
		bottom - axis.place(value) * (bottom - top);
	const ends_y = beside.map(({ column, point }) => of(point[column]));
	const middles = Label_places.apart(ends_y, line_height, top, bottom);
	return {
		top,
		bottom,
		height: under_axis + rows_height,
		curves: shown.length,
		axis,
		of,
		beside: beside.map((label, i) => ({
			...label,
			middle: middles[i],
			end_y: ends_y[i],
			is_moved: Math.abs(middles[i] - ends_y[i]) > em / 2,
		})),
		below: below.map((label, i) => ({
			...label,
			x: 2 * em + rows[i].x,
			middle: under_axis + (rows[i].row + 0.5) * line_height,
		})),
	};
}

/** Numbers, curves, and names behind the last of all points. */
function from_left_to_right(
	{ plot_series: lines }: Plot.t,
	{ across, until, is_x_logarithmic }: choices,
	{ width, em, width_of }: Sheet.t,
	y: ReturnType<typeof from_top_to_bottom>,
) {
	const widest = (texts: readonly { readonly text: string }[]): number =>
		Math.max(0, ...texts.map(({ text }) => width_of(text)));
	const [first, last] = Axis.extent(lines, [across], is_x_logarithmic);
	const axis = Axis.make(
		[first, Math.max(last, until ?? last)],
		is_x_logarithmic,
		width / (8 * em),
	);
	const left = 2 * em + widest(y.axis.ticks);
	const to_names = (y.beside.some(({ is_moved }) => is_moved) ? 2 : 0.7) * em;
	const for_names = to_names + widest(y.beside) + em;
	// Maybe no point has a place.
	const reach = first <= last ? axis.place(last) : 1;
	const length = Math.min(
		width - left - 3 * em,
		(width - left - for_names) / reach,
	);
	const of = (value: number | undefined): number =>
		left + axis.place(value) * length;
	const end = left + reach * length;
	return { left, length, axis, of, end, names: end + to_names };
}
