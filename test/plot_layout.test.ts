/** Where the parts of a plot stand on the sheet. */
import { describe, expect, test } from "vitest";
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Axis from "../core/drawing/axis.ts";
import * as Label_places from "../core/drawing/label_places.ts";
import * as Plot_layout from "../core/drawing/plot_layout.ts";
import type * as Sheet from "../core/drawing/sheet.ts";
import type * as Plot from "../core/simulation/plot.ts";

/**
 * Widths are counted at 6 for each character, so the results depend on no font and can be worked
 * out by hand.
 */
const sheet: Sheet.t = {
	width: 1000,
	height: 500,
	em: 10,
	width_of: (text) => 6 * text.length,
};

/**
 * Time is column 0: it goes across, and is hidden as a curve.
 */
const as_at_first: Plot_layout.choices = {
	across: 0,
	is_x_logarithmic: false,
	is_y_logarithmic: false,
	mode: (column) => (column === 0 ? "hidden" : "line"),
};

/**
 * The default legend names the columns after time, in quotes that the layout takes off again. It
 * has letters for six of them only, so a test with more columns must pass its own names. The first
 * line has to exist, since the columns are counted in it.
 */
const layout = (
	plot_series: Plot.line[],
	choices: Partial<Plot_layout.choices> = {},
	plot_legend = plot_series[0].slice(1).map((_, i) => `'${"abcdef"[i]}'`),
): Plot_layout.t =>
	Plot_layout.make(
		{ plot_legend, plot_series },
		{ ...as_at_first, ...choices },
		sheet,
	);

/** How many points each piece of a curve has. */
const pieces = (line: string): readonly number[] =>
	line
		.split("M ")
		.slice(1)
		.map((piece) => piece.trim().split(" ").length / 2 - 1);

describe("the numbers at an axis", () => {
	test.each([
		["0 to a hundred", [0, 100], false, "0 20 40 60 80 100"],
		[
			"far from 0",
			[99_990, 100_010],
			false,
			"99 990 99 995 100 000 100 005 100 010",
		],
		["one value", [5, 5], false, "0 2 4 6 8 10"],
		["nothing but 0", [0, 0], false, "0 0.2 0.4 0.6 0.8 1"],
		["below 0", [-4e9, -1], false, "−4×10⁹ −3×10⁹ −2×10⁹ −10⁹ 0"],
		["tiny", [0, 1e-7], false, "0 2×10⁻⁸ 4×10⁻⁸ 6×10⁻⁸ 8×10⁻⁸ 10⁻⁷"],
		["one power of ten", [20, 90], true, "20 40 60 80"],
		["less than that", [13, 44], true, "20 30 40"],
		["much less", [13, 17], true, "14 16"],
		["some powers of ten", [1, 300], true, "1 10 100"],
		["many", [1e-9, 1e12], true, "10⁻⁵ 1 10⁵ 10¹⁰"],
	] as const)("%s", (_, extent, is_logarithmic, texts) => {
		// Five is about how many numbers are wanted, and the step adapts to it. From 1e-9 to 1e12
		// there are 21 powers of ten, so only every fifth is written, while 13 to 44 holds no
		// power at all and gets 20, 30 and 40.
		const { ticks } = Axis.make(extent, is_logarithmic, 5);
		// Groups of digits are parted by a narrow space that can't be told from a plain one in the
		// table above, so it is replaced first.
		expect(
			ticks
				.map(({ text }) => text)
				.join(" ")
				.replaceAll("\u202f", " "),
		).toBe(texts);
	});
});

describe("a curve", () => {
	const [left_out, one] = [undefined, 1];
	test.each([
		["without gaps", [one, one, one], false, [3]],
		[
			"with a point between two gaps",
			[one, left_out, one, left_out],
			false,
			[1, 1],
		],
		[
			"on a logarithmic axis, which has no place for 0",
			[0, one, -1, one, 3],
			true,
			[1, 2],
		],
		["that has no value", [left_out, Number.NaN, Infinity], false, []],
	])("%s", (_, values, is_y_logarithmic, expected) => {
		// The index serves as time. On the logarithmic axis 0 and -1 have no place and act as
		// gaps, so five values leave one point and then two.
		const lines = values.map((value, time) => [time, value]);
		const { series } = layout(lines, {
			is_y_logarithmic,
		});
		expect(pieces(series[0].line)).toEqual(expected);
		expect(series[0].name.text).toBe("a");
	});

	test.each([1, 300])(
		"with more points than can be seen keeps its peaks and gaps, beside %d others",
		(others) => {
			// The high peak comes before the low one, the gap lies between them, and the last
			// point is a quarter of the way down from 100 to -100.
			const peaks = new Map<number, number | undefined>([
				[3333, 100],
				[5000, undefined],
				[7777, -100],
				[9999, 50],
			]);
			// Asking whether the time is in the map matters: a fallback for undefined would put an
			// ordinary value into the gap at 5000.
			const lines = Array.from({ length: 10_000 }, (_, time) => [
				time,
				peaks.has(time) ? peaks.get(time) : time % 3,
				...Array.from({ length: others }, () => 0),
			]);
			const { line } = layout(lines, {}, lines[0].slice(1).map(String))
				.series[0];
			// Numbers alternate between x and y, so those at odd places are the heights.
			const heights = line
				.replaceAll("M ", "")
				.split(" ")
				.map(Number)
				.filter((_, i) => i % 2 === 1);
			expect(pieces(line)).toHaveLength(2);
			expect(heights.length).toBeLessThan(3000);
			const [top, bottom] = [Math.min(...heights), Math.max(...heights)];
			// Heights grow downwards, so the peak of 100 is the smallest number, and it must still
			// come first.
			expect(heights.indexOf(top)).toBeLessThan(heights.indexOf(bottom));
			// The last value, 50, lies (100 - 50) / 200 = 1/4 of the way from the top to the
			// bottom.
			expect(heights.at(-1)).toBeCloseTo(top + (bottom - top) / 4, 0);
		},
	);

	test("is read against the numbers at the axes", () => {
		const { series, x_ticks, grid } = layout([
			[0, 0],
			[10, 100],
		]);
		const [left, right] = [x_ticks[0].x, x_ticks.at(-1)?.x];
		const heights = grid.split("M").map((line) => line.trim().split(" ")[1]);
		// The text before the first M is empty and has no height, so the lowest grid line is at
		// index 1.
		const [bottom, top] = [heights[1], heights.at(-1)];
		// The first point is written twice, so that a lone point still makes a line. This is why a
		// piece has one point less than it has pairs of numbers.
		expect(series[0].line).toBe(
			`M ${left} ${bottom} ${left} ${bottom} ${right} ${top}`,
		);
	});

	test("has marks, a line, both or neither", () => {
		const drawn = Plot_layout.modes.map((mode) => {
			const [{ line, marks }] = layout(
				[
					[0, 1, 2],
					[1, 1, 2],
				],
				{ mode: () => mode },
			).series;
			return [line !== "", marks !== ""];
		});
		expect(drawn).toEqual([
			[true, false],
			[false, true],
			[true, true],
			[false, false],
		]);
	});
});

test("any column goes across, and the others are drawn against it", () => {
	const lines = [
		[0, 5, 1],
		[1, 3, 2],
		[2, 4, 3],
	];
	// Time gives up its place across and joins the curves, after the others.
	const { x_title, x_ticks, series } = layout(lines, { across: 1 });
	expect(x_title.text).toBe("a");
	expect(x_ticks.map(({ text }) => text)).toContain("5");
	expect(series.map(({ name }) => name.text)).toEqual(["b", "time"]);
});

test("there is an axis though no point has a place on it yet", () => {
	const { x_ticks, x_title } = layout([[0, 5]], { is_x_logarithmic: true });
	// A coordinate that is not a number would fail this comparison too.
	for (const { x } of [...x_ticks, x_title]) expect(x).toBeGreaterThan(0);
	expect(x_ticks).not.toEqual([]);
});

test("the axis leads to where the run will get", () => {
	const { x_ticks } = layout(
		[
			[0, 1],
			[3, 2],
		],
		{ until: 100 },
	);
	// The points end at 3, but the axis already reaches the expected end.
	expect(x_ticks.at(-1)?.text).toBe("100");
});

describe("names", () => {
	const plot = (count: number, value: (i: number) => number): Plot.line[] => {
		const values = Array.from({ length: count }, (_, i) => value(i));
		return [
			[0, ...values],
			[1, ...values],
		];
	};
	const legend = (count: number): string[] =>
		Array.from({ length: count }, (_, i) => `'curve ${i}'`);

	test("stand beside the ends of their curves and within the sheet", () => {
		const { series, x_ticks } = layout(plot(3, (i) => 10 * i));
		for (const { name, line } of series) {
			// Time is hidden and has no line, hence no end to stand beside.
			if (line === "") continue;
			// The text stands on its baseline, 3.5 below the end of the curve, which puts its
			// middle about level with it.
			expect(Number(line.split(" ").at(-1))).toBeCloseTo(name.y - 3.5, 0);
			expect(name.x).toBeGreaterThan(x_ticks.at(-1)?.x ?? 0);
			expect(name.x + sheet.width_of(name.text)).toBeLessThan(sheet.width);
		}
	});

	test.each([20, 200])(
		"of %d curves with one end don't cover each other",
		(count) => {
			// 200 names at a height of 10 would fill 2000, more than the sheet of 500 has. Names
			// may therefore also stand side by side, and the height to stay within is the one the
			// layout gives back.
			const { series, height } = layout(
				plot(count, () => 7),
				{},
				legend(count),
			);
			const boxes = series.map(({ name: { x, y, text } }) => [
				x,
				y,
				x + sheet.width_of(text),
			]);
			for (const [i, [x, y, end]] of boxes.entries()) {
				expect(y).toBeLessThan(height);
				for (const [other_x, other_y, other_end] of boxes.slice(i + 1))
					expect(
						Math.abs(y - other_y) >= sheet.em || end < other_x || other_end < x,
					).toBe(true);
			}
		},
	);

	test("are shortened if they are long", () => {
		const name = "|A(x[1]), B(x[1])| + ".repeat(20);
		const [
			{
				name: { text },
			},
		] = layout(
			plot(1, () => 1),
			{},
			[name],
		).series;
		// Of 420 characters the first and the last 20 remain, with one sign for what is left out.
		expect(text).toBe(`${name.slice(0, 20)}…${name.slice(-20)}`);
	});
});

test("places are moved apart as little as possible", () => {
	expect(Label_places.apart([50, 50], 10, 0, 100)).toEqual([45, 55]);
	// 98 and 99 need a distance of 10 below the limit of 100, so they go to 90 and 100. The place
	// at 10 is in nobody's way and stays, and the results keep the order of the wishes.
	expect(Label_places.apart([98, 10, 99], 10, 0, 100)).toEqual([90, 10, 100]);
	const state = Random_state.make(1);
	for (let round = 0; round < 200; round++) {
		// There are one to nine places in a round. Nine need only 8 × 10 = 80 of the 100, so there
		// is a solution each time.
		const wanted = Array.from({ length: 1 + (round % 9) }, () =>
			Random_state.float(state, 100),
		);
		const places = Label_places.apart(wanted, 10, 0, 100);
		const sorted = [...places].sort((a, b) => a - b);
		sorted.forEach((place, i) => {
			expect(place).toBeGreaterThanOrEqual(
				i === 0 ? 0 : sorted[i - 1] + 10 - 1e-9,
			);
		});
		expect(sorted.at(-1)).toBeLessThanOrEqual(100);
		// Moving any one of them alone can't bring it nearer.
		places.forEach((place, i) => {
			// A place that already is where it was wanted has sign 0 and isn't moved.
			const nearer = place + Math.sign(wanted[i] - place) * 0.001;
			const has_room = places.every(
				(other, j) => j === i || Math.abs(other - nearer) >= 10,
			);
			// Distances up to 0.01 from the wish are let pass, which leaves room for rounding.
			expect(has_room && Math.abs(wanted[i] - place) > 0.01).toBe(false);
		});
	}
});

test("long names that differ only in the middle begin where they differ", () => {
	const names = ["ErbB1", "ErbB2"].flatMap((name) => [
		`receptor ${name} phosphorylated at the membrane`,
		`free ${name}`,
	]);
	const width_of = (text: string) => text.length;
	// Cutting out the middle would make the two receptor names equal, so their beginning goes
	// instead. The short names fit into 24 and stay whole.
	expect(Label_places.told_apart(names, 24, width_of)).toEqual([
		"…ErbB1 phosphorylated a…",
		"free ErbB1",
		"…ErbB2 phosphorylated a…",
		"free ErbB2",
	]);
	// Without the second receptor there is nothing to confuse it with, so the usual cut in the
	// middle is enough: 12 characters, the sign and 11 more.
	expect(Label_places.told_apart(names.slice(0, 2), 24, width_of)[0]).toBe(
		"receptor Erb…he membrane",
	);
});
