/*
 * Checks how a growing plot is stored, cut, thinned and written as text. The plots here have a
 * line for each whole time from 0, so the time of a line is also its index, and a list of times
 * tells which lines were chosen. Thinning has to keep extremes of all curves and may choose
 * differently only near the end when the plot grows.
 */
import { expect, test } from "vitest";
import type * as Api_types_j from "../core/api/api_types_j.ts";
import * as Long_plot from "../core/api/long_plot.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";

/** A plot whose lines come at the times 0, 1, 2 and so on. */
function plot(
	length: number,
	...curves: readonly ((time: number) => number)[]
): Long_plot.t {
	const plot = Long_plot.create(curves.map((_, i) => `${i}`));
	for (let time = 0; time < length; time++)
		Long_plot.add(plot, [time, ...curves.map((f) => f(time))].map(Nbr.F));
	return plot;
}

function lines(
	plot: Long_plot.t,
	{ offset, nb_points, thinned_to }: Partial<Api_types_j.plot_limit> = {},
): readonly (readonly (number | undefined)[])[] {
	const limit = { offset, nb_points, thinned_to };
	return Long_plot.part(plot, limit).plot_series;
}

const times = (
	...[of, limit]: Parameters<typeof lines>
): readonly (number | undefined)[] => lines(of, limit).map(([time]) => time);

test("a part of the plot is found by its place and length", () => {
	const ten = plot(10, (time) => time);
	// An offset alone reaches to the end, and a number alone takes that many lines from the end.
	// An offset past the end gives nothing.
	for (const [offset, nb_points, expected] of [
		[3, 4, [3, 4, 5, 6]],
		[8, 4, [8, 9]],
		[8, undefined, [8, 9]],
		[undefined, 4, [6, 7, 8, 9]],
		[undefined, 20, [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]],
		[0, 0, []],
		[12, 3, []],
	] as const)
		expect(times(ten, { offset, nb_points })).toEqual(expected);
});

test("numbers that can't be drawn leave a gap", () => {
	const values = [1, Number.NaN, Number.POSITIVE_INFINITY];
	const three = plot(3, (time) => values[time]);
	expect(lines(three)).toEqual([
		[0, 1],
		[1, undefined],
		[2, undefined],
	]);
	// Text tells more than the drawn lines: CSV and TSV leave NaN empty but write infinity as inf.
	// JSON has null for both, and puts the latest line first.
	const text = (format: Long_plot.format) =>
		[...Long_plot.text(three, format)].join("");
	expect(text("csv")).toBe("time,0\n0,1\n1,\n2,inf\n");
	expect(text("tsv")).toBe("time\t0\n0\t1\n1\t\n2\tinf\n");
	expect(text("json")).toBe(
		'{"legend":["0"],"series":[[2,null],[1,null],[0,1]]}',
	);
});

test("a thinned plot keeps the peaks of every curve, and the present", () => {
	const thinned_to = 400;
	for (const length of [600, 5_000, 70_001]) {
		const distance = Math.floor(length / 30);
		const wave = (time: number) => Math.sin(time / 7);
		// Peaks of the three curves fall at different times. With 600 lines the distance is 20,
		// and they come at 5, 10 and 15, then again every 20.
		const has_peak = (time: number, curve: number) =>
			time % distance === (curve * distance) >> 2;
		// Apart from the peaks no curve has the absolute value 9: the wave stays within 1, the
		// second curve starts at 100 and the third is 0. NaN values test that a gap hides no peak
		// beside it.
		const all = plot(
			length,
			(time) => (has_peak(time, 1) ? 9 : wave(time)),
			(time) => (has_peak(time, 2) ? -9 : 100 + time),
			(time) => (time % 10 === 0 ? Number.NaN : has_peak(time, 3) ? 9 : 0),
		);
		const thinned = lines(all, { thinned_to });
		expect(thinned.length).toBeLessThan(1.5 * thinned_to);
		expect(thinned.length).toBeGreaterThan(thinned_to / 2);
		const whole = lines(all);
		// Thinning picks lines and must not alter or average them, so each must equal the line at
		// its time.
		expect(thinned).toEqual(thinned.map(([time = -1]) => whole[time]));
		// The first column is the time, which is 9 once by itself and must not count as a peak.
		const peaks = (lines: readonly (readonly (number | undefined)[])[]) =>
			lines.filter((line) =>
				line.some((value, column) => column > 0 && Math.abs(value ?? 0) === 9),
			);
		expect(peaks(thinned)).toEqual(peaks(whole));
		expect(thinned.at(-1)).toEqual(whole.at(-1));
	}
});

test("what has been drawn of a plot stays as it is while the plot grows", () => {
	const noise = (time: number) => Math.sin(time * time);
	const before = times(plot(9_000, noise), { thinned_to: 200 });
	const after = times(plot(9_500, noise), { thinned_to: 200 });
	// With 500 more lines the choice made before must hold, except for its last four lines, which
	// may still change.
	expect(after.slice(0, before.length - 4)).toEqual(before.slice(0, -4));
});
