/** The observables of a run over time, as a page draws them and as tables. */
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import * as Model from "../terms/model.ts";

/** The time, then the value of each observable. */
export type line = readonly (number | undefined)[];

export type t = {
	/** Names the observables. */
	readonly plot_legend: readonly string[];
	/** The oldest first; in JSON, the newest. */
	readonly plot_series: line[];
};

/** `legend` has the observables as the model text has them, if it is at hand. */
export const init_plot = (
	model: Model.t,
	legend: readonly string[] = Model.plotted(model.observables).map(([expr]) =>
		Dezad_uzizovo.alg_expr(model, expr),
	),
): t => ({ plot_legend: legend, plot_series: [] });

export const add_plot_line = (plot: t, line: readonly Nbr.t[]): void => {
	plot.plot_series.push(line.map(Nbr.to_float));
};

/** The least of 1, 2, 5, 10, 20 and so on, also of 0.1 or 0.2, that is as long as this. */
export function round_length(least: number): number {
	const power = 10 ** Math.floor(Math.log10(least));
	const digit = [1, 2, 5].find((digit) => digit * power >= least) ?? 10;
	// 2 * 0.1 is exact, 2 * 10 ** -1 need not be.
	return Number((digit * power).toPrecision(1));
}

// JSON

type document = {
	readonly legend: readonly string[];
	readonly series: readonly line[];
};

const finite: JsonUtil.codec<number | undefined> = JsonUtil.map(
	JsonUtil.option(JsonUtil.float),
	(value) => (Number.isFinite(value) ? value : undefined),
	(value) => value,
);

export const codec: JsonUtil.codec<t> = JsonUtil.map(
	JsonUtil.record_with_defaults<document>(
		"Not a correct plot",
		{ legend: [], series: [] },
		{
			legend: JsonUtil.list(JsonUtil.string),
			series: JsonUtil.list(JsonUtil.list(finite)),
		},
	),
	({ plot_legend, plot_series }) => ({
		legend: plot_legend,
		series: plot_series.toReversed(),
	}),
	({ legend, series }) => ({
		plot_legend: legend,
		plot_series: series.toReversed(),
	}),
);

// Tables

/** The name of the first column. */
export const time_label = "time";

/** The text of an observable; a variable goes by its name alone. */
export const title = (observable: string): string =>
	/^'([^']*)'$/.exec(observable)?.[1] ?? observable;

/** Between tabs, or else between commas. */
const separator = (is_tsv: boolean): string => (is_tsv ? "\t" : ",");

export function print_plot_legend(
	legend: readonly string[],
	is_tsv: boolean,
): string {
	const between = separator(is_tsv);
	const quoted = (name: string): string =>
		name.includes(between) || /["\n\r]/.test(name)
			? `"${name.replaceAll('"', '""')}"`
			: name;
	return [time_label, ...legend.map(title)].map(quoted).join(between);
}

export const print_plot_line = (line: line, is_tsv: boolean): string =>
	line.map((value) => Pp.option(value, Nbr.short_text)).join(separator(is_tsv));

export const export_plot = (
	{ plot_legend, plot_series }: t,
	is_tsv: boolean,
): string =>
	[
		print_plot_legend(plot_legend, is_tsv),
		...plot_series.map((line) => print_plot_line(line, is_tsv)),
		"",
	].join(Pp.line_break);
