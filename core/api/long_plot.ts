/**
 * The plot of a run that may go on for hours. Its lines stand in pages of plain
 * numbers. In every stretch of lines, each column is marked with its lowest and its
 * highest value, so that the peaks among millions of lines are found at once.
 */
import type * as Nbr from "../dataStructures/nbr.ts";
import * as Plot from "../simulation/plot.ts";
import type * as Api_types_j from "./api_types_j.ts";

type page = {
	/** Line by line: the time, then each observable; NaN where there is no value. */
	readonly values: Float64Array;
	/** By stretch, then by column: which line of the stretch has this value. */
	readonly lowest: Uint8Array;
	readonly highest: Uint8Array;
};

const lines_of_page = 1024;
const lines_of_stretch = 64;

export type t = {
	readonly legend: readonly string[];
	readonly columns: number;
	readonly pages: page[];
	/** How many lines there are. */
	length: number;
};

export const create = (legend: readonly string[]): t => ({
	legend,
	columns: 1 + legend.length,
	pages: [],
	length: 0,
});

export const numbers = ({ length, columns }: t): number => length * columns;

export function add(plot: t, line: readonly Nbr.t[]): void {
	const { columns, pages } = plot;
	const place = plot.length % lines_of_page;
	if (place === 0) {
		const marks = (columns * lines_of_page) / lines_of_stretch;
		pages.push({
			values: new Float64Array(columns * lines_of_page),
			lowest: new Uint8Array(marks),
			highest: new Uint8Array(marks),
		});
	}
	const { values, lowest, highest } = pages[pages.length - 1];
	const in_stretch = place % lines_of_stretch;
	const stretch = (place - in_stretch) / lines_of_stretch;
	for (let column = 0; column < columns; column++) {
		const value = Number(line[column].value);
		values[place * columns + column] = value;
		const mark = stretch * columns + column;
		const marked = (marks: Uint8Array): number =>
			values[(stretch * lines_of_stretch + marks[mark]) * columns + column];
		if (is_more(-value, -marked(lowest))) lowest[mark] = in_stretch;
		if (is_more(value, marked(highest))) highest[mark] = in_stretch;
	}
	plot.length++;
}

const is_more = (value: number, than: number): boolean =>
	value > than || Number.isNaN(than);

const value = ({ pages, columns }: t, line: number, column: number): number =>
	pages[Math.floor(line / lines_of_page)].values[
		(line % lines_of_page) * columns + column
	];

/** Nothing before the first line. */
export const last_time = (plot: t): number | undefined =>
	plot.length === 0 ? undefined : value(plot, plot.length - 1, 0);

// For drawings

/** The lines that are asked for, or so many of them that every peak is still there. */
export function part(
	plot: t,
	{ offset, nb_points, thinned_to }: Api_types_j.plot_limit,
): Plot.t {
	const all = plot.length;
	const from = Math.max(0, offset ?? all - (nb_points ?? all));
	const to = Math.min(all, from + (nb_points ?? all));
	return {
		plot_legend: plot.legend,
		plot_series: thinned(plot, from, to, Math.max(2, thinned_to ?? all)).map(
			(line) =>
				Array.from({ length: plot.columns }, (_, column) => {
					const number = value(plot, line, column);
					return Number.isFinite(number) ? number : undefined;
				}),
		),
	};
}

/**
 * Each span of lines keeps those in which a curve is at its lowest or highest. Spans
 * begin at the same lines while the plot grows, or the drawing would flicker.
 */
function thinned(
	plot: t,
	from: number,
	to: number,
	most: number,
): readonly number[] {
	if (to - from <= most)
		return Array.from({ length: to - from }, (_, i) => from + i);
	let span = 2;
	while ((2 * (to - from)) / span > most) span *= 2;
	for (; ; span *= 2) {
		const chosen = new Set([to - 1]);
		for (let start = from; start < to && chosen.size <= most; ) {
			const end = Math.min(to, (Math.floor(start / span) + 1) * span);
			for (let column = 1; column < plot.columns; column++) {
				chosen.add(peak(plot, column, start, end, -1));
				chosen.add(peak(plot, column, start, end, 1));
			}
			start = end;
		}
		if (chosen.size <= most || span > to)
			return [...chosen].sort((a, b) => a - b);
	}
}

/** The line in which the column is highest, or with -1 for the sign, lowest. */
function peak(
	plot: t,
	column: number,
	from: number,
	to: number,
	sign: 1 | -1,
): number {
	let found = from;
	let best = Number.NaN;
	for (let line = from; line < to; ) {
		const is_whole =
			line % lines_of_stretch === 0 && line + lines_of_stretch <= to;
		const candidate = is_whole ? marked(plot, column, line, sign) : line;
		const height = sign * value(plot, candidate, column);
		if (is_more(height, best)) {
			best = height;
			found = candidate;
		}
		line += is_whole ? lines_of_stretch : 1;
	}
	return found;
}

/** The same for the stretch that begins there. */
function marked(
	{ pages, columns }: t,
	column: number,
	line: number,
	sign: 1 | -1,
): number {
	const { lowest, highest } = pages[Math.floor(line / lines_of_page)];
	const stretch = (line % lines_of_page) / lines_of_stretch;
	return line + (sign === 1 ? highest : lowest)[stretch * columns + column];
}

// For files

/** The first so many lines as text, piece by piece. */
export function* table(
	plot: t,
	is_tsv: boolean,
	length = plot.length,
): Generator<string> {
	yield `${Plot.print_plot_legend(plot.legend, is_tsv)}\n`;
	for (let start = 0; start < length; start += lines_of_page) {
		let text = "";
		for (
			let line = start;
			line < Math.min(length, start + lines_of_page);
			line++
		) {
			const numbers = Array.from({ length: plot.columns }, (_, column) => {
				const number = value(plot, line, column);
				return Number.isNaN(number) ? undefined : number;
			});
			text += `${Plot.print_plot_line(numbers, is_tsv)}\n`;
		}
		yield text;
	}
}
