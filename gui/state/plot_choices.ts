/** How a person wants to see the plot of a project. It stays while the run goes on. */
import type * as Plot_layout from "../../core/drawing/plot_layout.ts";
import type * as Plot from "../../core/simulation/plot.ts";

/** Observables go by their text, so that a choice outlives changes of the others. */
export type t = {
	/** `undefined`: the time. */
	readonly across: string | undefined;
	readonly log_x: boolean;
	readonly log_y: boolean;
	/** Of those that are not drawn as they are at first. */
	readonly modes: ReadonlyMap<string | undefined, Plot_layout.mode>;
};

export const none: t = {
	across: undefined,
	log_x: false,
	log_y: false,
	modes: new Map(),
};

/** A column is a place in the lines of the plot; the time is the first. */
const text_of = ({ plot_legend }: Plot.t, column: number): string | undefined =>
	plot_legend[column - 1];

/** The column that goes across. */
export const across = ({ across }: t, { plot_legend }: Plot.t): number =>
	across === undefined ? 0 : plot_legend.indexOf(across) + 1;

export const mode = (
	{ modes }: t,
	plot: Plot.t,
	column: number,
): Plot_layout.mode =>
	modes.get(text_of(plot, column)) ?? (column === 0 ? "hidden" : "line");

export const with_mode = (
	choices: t,
	plot: Plot.t,
	column: number,
	mode: Plot_layout.mode,
): t => ({
	...choices,
	modes: new Map(choices.modes).set(text_of(plot, column), mode),
});

/** What went across before is drawn as at first. */
export function with_across(choices: t, plot: Plot.t, column: number): t {
	const modes = new Map(choices.modes);
	modes.delete(choices.across);
	return { ...choices, modes, across: text_of(plot, column) };
}
