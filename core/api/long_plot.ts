/**
 * The plot of a run that may go on for hours. Its lines stand in pages of plain numbers.
 * Stretches of lines, and longer ones made of two, are marked with the lines in which each
 * column is lowest and highest: so the peaks among millions of lines are found at once.
 */
import type * as Nbr from "../dataStructures/nbr.ts";
import * as Plot from "../simulation/plot.ts";
import type * as Api_types_j from "./api_types_j.ts";

export type t = {
	readonly legend: readonly string[];
	readonly columns: number;
	/** Line by line: the time, then each observable; NaN where there is no value. */
	readonly pages: Float64Array[];
	/** How many lines there are. */
	length: number;
	/** By level: the marks of its stretches, two for each column. */
	readonly marks: number[][];
};

const lines_of_page = 1024;

/** Each level has stretches twice as long as the one before. */
const lines_of_stretch = (level: number): number => 64 << level;

export const create = (legend: readonly string[]): t => ({
	legend,
	columns: 1 + legend.length,
	pages: [],
	length: 0,
	marks: [],
});

export const numbers = ({ length, columns }: t): number => length * columns;

export function add(plot: t, line: readonly Nbr.t[]): void {
	const { columns, pages, marks } = plot;
	const place = plot.length % lines_of_page;
	if (place === 0) pages.push(new Float64Array(columns * lines_of_page));
	const page = pages[pages.length - 1];
	for (let column = 0; column < columns; column++)
		page[place * columns + column] = Number(line[column].value);
	plot.length++;
	for (let level = 0; plot.length % lines_of_stretch(level) === 0; level++) {
		if (level === marks.length) marks.push([]);
		const start = plot.length - lines_of_stretch(level);
		for (let column = 0; column < columns; column++)
			for (const sign of [-1, 1] as const)
				marks[level].push(peak(plot, column, start, plot.length, sign));
	}
}

const value = ({ pages, columns }: t, line: number, column: number): number =>
	pages[(line / lines_of_page) | 0][(line % lines_of_page) * columns + column];

// For drawings

/** The lines that are asked for, or about so many of them that every peak is still there. */
export function part(
	plot: t,
	{ offset, nb_points, thinned_to }: Api_types_j.plot_limit,
): Plot.t {
	const all = plot.length;
	const from = Math.max(0, offset ?? all - (nb_points ?? all));
	const to = Math.min(all, from + (nb_points ?? all));
	const lines =
		thinned_to === undefined || to - from <= at_most(thinned_to)
			? Array.from({ length: to - from }, (_, i) => from + i)
			: thinned(plot, from, to, at_most(thinned_to));
	return {
		plot_legend: plot.legend,
		plot_series: lines.map((line) =>
			Array.from({ length: plot.columns }, (_, column) => {
				const number = value(plot, line, column);
				return Number.isFinite(number) ? number : undefined;
			}),
		),
	};
}

/** Thinning halves the number of lines; this brings it as near as that can. */
const at_most = (about: number): number => Math.max(2, about * Math.SQRT2);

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
		const level = longest_marked(plot, line, to);
		const candidate =
			level < 0 ? line : marked(plot, level, line, column, sign);
		const height = sign * value(plot, candidate, column);
		if (height > best || Number.isNaN(best)) {
			best = height;
			found = candidate;
		}
		line += level < 0 ? 1 : lines_of_stretch(level);
	}
	return found;
}

/** The level of the longest stretch from this line that is marked; -1 without any. */
function longest_marked(
	{ marks, columns }: t,
	line: number,
	to: number,
): number {
	let level = -1;
	for (;;) {
		const lines = lines_of_stretch(level + 1);
		const is_marked =
			line % lines === 0 &&
			line + lines <= to &&
			(line / lines + 1) * 2 * columns <= (marks[level + 1]?.length ?? 0);
		if (!is_marked) return level;
		level++;
	}
}

const marked = (
	{ marks, columns }: t,
	level: number,
	line: number,
	column: number,
	sign: 1 | -1,
): number =>
	marks[level][
		2 * ((line / lines_of_stretch(level)) * columns + column) +
			Number(sign === 1)
	];

// For files

export type format = "csv" | "tsv" | "json";

/** All lines as text, piece by piece. What is added meanwhile may be left out. */
export function* text(
	plot: t,
	format: format,
	length = plot.length,
): Generator<string> {
	const is_json = format === "json";
	const is_tsv = format === "tsv";
	const columns = Array.from({ length: plot.columns }, (_, column) => column);
	const numbers = (line: number): readonly number[] =>
		columns.map((column) => value(plot, line, column));
	yield is_json
		? `{"legend":${JSON.stringify(plot.legend)},"series":[`
		: `${Plot.print_plot_legend(plot.legend, is_tsv)}\n`;
	for (let done = 0; done < length; done += lines_of_page) {
		let piece = "";
		for (let i = done; i < Math.min(length, done + lines_of_page); i++)
			// In JSON, the newest line comes first, and a number that it can't hold is null.
			piece += is_json
				? (i === 0 ? "" : ",") + JSON.stringify(numbers(length - 1 - i))
				: `${Plot.print_plot_line(numbers(i).map(or_nothing), is_tsv)}\n`;
		yield piece;
	}
	if (is_json) yield "]}";
}

const or_nothing = (number: number): number | undefined =>
	Number.isNaN(number) ? undefined : number;
