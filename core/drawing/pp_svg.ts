/**
 * The plot of a run as a picture: a curve for each observable over time. Whoever
 * opens it in a browser can point at the marks and read their values.
 */
import type * as Json from "../dataStructures/json.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp_html from "../dataStructures/pp_html.ts";
import * as Plot from "../simulation/plot.ts";

/** However long a run is, it takes no more room than what can be seen of its plot. */
export type store = {
	/** Names the columns; the first is the time. */
	readonly legend: readonly string[];
	/** By observable, as the legend numbers them. */
	readonly curves: (readonly point[])[];
	/** The points that have come since the curves were thinned out. */
	latest: (readonly Nbr.t[])[];
};

/** A value that is a number. */
type point = { readonly time: Nbr.t; readonly value: Nbr.t };

type format = {
	readonly width: number;
	readonly height: number;
	readonly border: number;
	/** How much larger than that it is shown. */
	readonly zoom: number;
};

/** Told apart by those who see few colours, too. */
const colours = [
	"#7a7a7a",
	"#0072b2",
	"#d55e00",
	"#009e73",
	"#b8529a",
	"#e69f00",
	"#56b4e9",
	"#6b4c9a",
] as const;

/** Outlines around the place of a point. */
const styles = [
	"m-3.6-1.8l3.6-2l3.6 2v3.6l-3.6 2l-3.6-2z",
	"m-3.2 0a3.2 3.2 0 1 0 6.4 0a3.2 3.2 0 1 0-6.4 0z",
	"m-2.8-2.8h5.6v5.6h-5.6z",
	"m0-4l4 4l-4 4l-4-4z",
	"m0-3.8l3.7 6.4h-7.4z",
	"m0 3.8l3.7-6.4h-7.4z",
	"m-1.2-3.6h2.4v2.4h2.4v2.4h-2.4v2.4h-2.4v-2.4h-2.4v-2.4h2.4z",
] as const;

const colour = (series: number): string => colours[series % colours.length];

const marker = (series: number, x: number, y: number): string =>
	`M${pixels(x)} ${pixels(y)}${styles[series % styles.length]}`;

const pixels = (x: number): string => String(Math.round(x * 10) / 10);

// Graduations

type graduation = {
	readonly min: number;
	readonly count: number;
	readonly step: number;
	readonly max: number;
};

/**
 * Cuts an axis of this length into equal steps that are at least `min_length` long.
 * A range without extent becomes one of 1.
 */
export function graduation_step(
	length: number,
	min_length: number,
	vmin: number,
	vmax: number,
): graduation {
	const delta = vmax - vmin;
	const count = Math.ceil(length / min_length);
	const step = (delta === 0 ? 1 : delta) / count;
	const min = step * Math.floor(vmin / step);
	const max = delta === 0 ? min + 1 : step * Math.ceil(vmax / step);
	return { min, count, step, max };
}

/** The same for a range widened to round numbers, so that the steps are round too. */
function round_graduation(
	length: number,
	min_length: number,
	vmin: number,
	end: number,
): graduation {
	const vmax = end === vmin ? vmin + 1 : end;
	const step = Plot.round_length(((vmax - vmin) * min_length) / length);
	const first = Math.floor(vmin / step);
	const last = Math.ceil(vmax / step);
	// Half a step less, so that no rounding can make it one step more.
	const steps = last - first - 0.5;
	return graduation_step(length, length / steps, first * step, last * step);
}

function graduations({ min, count, step }: graduation): readonly number[] {
	const first = Math.round(min / step);
	return Array.from({ length: count + 1 }, (_, i) => (first + i) * step);
}

// Points

export const create = (legend: readonly string[]): store => ({
	legend,
	curves: legend.map(() => []),
	latest: [],
});

/** The time, then the value of each observable. */
export function add(store: store, line: readonly Nbr.t[]): void {
	store.latest.push(line);
	if (store.latest.length === lines_at_once) gather(store);
}

const lines_at_once = 5000;

/** More than a picture has pixels, so that none of it can be missed. */
const columns = 2000;

/** Adds the latest points to the curves. */
function gather(store: store): void {
	const { curves, latest } = store;
	curves.forEach((curve, i) => {
		if (i === 0) return;
		const points = [...curve];
		for (const line of latest)
			if (finite(line[i]) !== undefined)
				points.push({ time: line[0], value: line[i] });
		if (points.length === 0) return;
		const start = time_of(points[0]);
		const width = (time_of(points[points.length - 1]) - start) / columns || 1;
		curves[i] = outline(
			points,
			(point) => (time_of(point) - start) / width,
			value_of,
		);
	});
	store.latest = [];
}

function finite(number: Nbr.t | undefined): number | undefined {
	const value = number && Nbr.to_float(number);
	return Number.isFinite(value) ? value : undefined;
}

const time_of = ({ time }: point): number => finite(time) ?? 0;

const value_of = ({ value }: point): number => Number(value.value);

/**
 * Of points that share a column of the picture, the first, the lowest, the highest
 * and the last look like all of them.
 */
function outline<T>(
	points: readonly T[],
	x_of: (point: T) => number,
	y_of: (point: T) => number,
): readonly T[] {
	const seen: T[] = [];
	for (let from = 0; from < points.length; ) {
		const column = Math.floor(x_of(points[from]));
		let to = from + 1;
		let low = from;
		let high = from;
		for (; to < points.length; to++) {
			if (Math.floor(x_of(points[to])) !== column) break;
			if (y_of(points[to]) < y_of(points[low])) low = to;
			if (y_of(points[to]) > y_of(points[high])) high = to;
		}
		const kept = new Set([from, low, high, to - 1]);
		for (const i of [...kept].sort((a, b) => a - b)) seen.push(points[i]);
		from = to;
	}
	return seen;
}

/** The smallest and the greatest value; 0 is one of them unless it is far away. */
function extent(curves: store["curves"]): readonly [number, number] {
	let min = Number.POSITIVE_INFINITY;
	let max = Number.NEGATIVE_INFINITY;
	for (const point of curves.flat()) {
		min = Math.min(min, value_of(point));
		max = Math.max(max, value_of(point));
	}
	if (min > max) return [0, 1];
	const range = max - min;
	return [
		min > 0 && min <= range ? 0 : min,
		max < 0 && -max <= range ? 0 : max,
	];
}

// The picture

const font_size = 12;

/** About as wide as the text will be. */
const width_of = (text: string): number => 0.58 * font_size * text.length;

/** Names of observables often begin alike and differ in their ends. */
function shortened(name: string, width: number): string {
	const characters = [...name];
	const room = Math.floor(width / width_of("m"));
	return characters.length <= room
		? name
		: [
				...characters.slice(0, Math.ceil(room / 2) - 1),
				"…",
				...characters.slice(-Math.floor(room / 2)),
			].join("");
}

const text = (x: number, y: number, attributes: string, content: string) =>
	`<text x="${pixels(x)}" y="${pixels(y)}" ${attributes}>${Pp_html.escaped(content)}</text>\n`;

const line = (x1: number, y1: number, x2: number, y2: number): string =>
	`M${pixels(x1)} ${pixels(y1)}L${pixels(x2)} ${pixels(y2)}`;

const left = 'text-anchor="end" dy=".35em"';
const below = 'text-anchor="middle" dy=".8em"';

/** Marks that stand closer than this hide the curve: they show when pointed at. */
const marker_distance = 16;

function draw(
	store: store,
	{ width: w, height: h, border, zoom }: format,
	sink: Json.sink,
): void {
	gather(store);
	const { legend, curves } = store;
	const names = legend.map((name) => shortened(name, w / 3));
	const legend_width = Math.max(0, ...names.slice(1).map(width_of));
	const top = border;
	const zero_h = h - border - 2 * font_size - 8;
	const data_h = zero_h - top;
	const vertical = round_graduation(data_h, 40, ...extent(curves));
	const levels = graduations(vertical);
	const level_texts = levels.map((level) => Nbr.short_text(level, 6));
	const zero_w = border + 8 + Math.max(...level_texts.map(width_of));
	const data_w = w - 15 - legend_width - 20 - zero_w;
	const end = Math.max(
		0,
		...curves.flatMap((curve) => curve.slice(-1)).map(time_of),
	);
	const horizontal = round_graduation(data_w, 70, 0, end);
	const times = graduations(horizontal);
	const t_max = horizontal.max;
	const x_of = (time: number): number => zero_w + (time * data_w) / t_max;
	const y_of = (value: number): number =>
		zero_h - ((value - vertical.min) * data_h) / (vertical.max - vertical.min);

	sink(
		`<svg xmlns="http://www.w3.org/2000/svg" width="${w * zoom}" height="${h * zoom}" viewBox="0 0 ${w} ${h}" font-family="sans-serif" font-size="${font_size}">\n`,
	);
	sink("<style>.marks path:hover { opacity: 1 }</style>\n");
	sink(`<rect width="${w}" height="${h}" fill="white"/>\n`);

	const grid = levels.map((v) => line(zero_w, y_of(v), x_of(t_max), y_of(v)));
	sink(`<path stroke="#e6e6e6" d="${grid.join("")}"/>\n`);
	const axes = [
		line(zero_w, zero_h, zero_w, top),
		line(zero_w, zero_h, x_of(t_max), zero_h),
		...levels.map((v) => line(zero_w - 5, y_of(v), zero_w + 5, y_of(v))),
		...times.map((t) => line(x_of(t), zero_h - 5, x_of(t), zero_h + 5)),
	];
	sink(`<path stroke="#555" d="${axes.join("")}"/>\n`);
	sink('<g fill="#333">\n');
	levels.forEach((v, i) => {
		sink(text(zero_w - 8, y_of(v), left, level_texts[i]));
	});
	for (const t of times)
		sink(text(x_of(t), zero_h + 8, below, Nbr.short_text(t, 6)));
	sink(text(zero_w + data_w / 2, h - border - 10, below, legend[0] ?? ""));
	sink("</g>\n");

	for (let i = 1; i < legend.length; i++) {
		const y = 10 + 15 * (i - 1);
		sink(`<g fill="${colour(i)}"><title>${Pp_html.escaped(legend[i])}</title>`);
		sink(`<path d="${marker(i, w - 7, y)}"/>`);
		sink(`${text(w - 15, y, left, names[i])}</g>\n`);
	}

	for (let i = 1; i < legend.length; i++) {
		const x = (point: point): number => x_of(time_of(point));
		const y = (point: point): number => y_of(value_of(point));
		draw_curve(
			sink,
			i,
			legend[i],
			outline(curves[i], x, y).map((point) => ({
				...point,
				x: x(point),
				y: y(point),
			})),
		);
	}
	sink("</svg>");
}

function draw_curve(
	sink: Json.sink,
	series: number,
	name: string,
	places: readonly (point & { readonly x: number; readonly y: number })[],
): void {
	const curve = places.map(({ x, y }) => `${pixels(x)} ${pixels(y)}`);
	sink(`<g id="curve_${series - 1}" class="marks" fill="${colour(series)}">\n`);
	if (curve.length > 1)
		sink(
			`<polyline fill="none" stroke="${colour(series)}" stroke-width="1.5" stroke-linejoin="round" points="${curve.join(" ")}"/>\n`,
		);
	let shown = Number.NEGATIVE_INFINITY;
	for (const { x, y, time, value } of places) {
		const has_room = x - shown >= marker_distance;
		if (has_room) shown = x;
		const title = `${name}\ntime ${Nbr.print(time)}: ${Nbr.print(value)}`;
		sink(
			`<path${has_room ? "" : ' opacity="0"'} d="${marker(series, x, y)}"><title>${Pp_html.escaped(title)}</title></path>\n`,
		);
	}
	sink("</g>\n");
}

const height_of_width = (width: number): number =>
	Math.trunc(width / Math.SQRT2);

export function to_string(store: store, width = 800): string {
	const chunks: string[] = [];
	const height = height_of_width(width);
	draw(store, { width, height, border: 10, zoom: 1 }, (chunk) =>
		chunks.push(chunk),
	);
	return `${chunks.join("")}\n`;
}

/**
 * Writes a document of its own, as high as the legend needs. Its letters are large
 * enough for a slide.
 */
export function to_file(store: store, sink: Json.sink): void {
	const width = 640;
	const height = Math.max(
		height_of_width(width),
		15 * store.legend.length + 10,
	);
	sink('<?xml version="1.0" encoding="utf-8"?>\n');
	draw(store, { width, height, border: 15, zoom: 1.5 }, sink);
	sink("\n");
}
