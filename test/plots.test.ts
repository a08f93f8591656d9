/*
 * Checks what becomes of the points of a run outside the live view: tables, JSON, and an SVG
 * picture drawn without a browser. Points are added line by line, time first, to a plot or to the
 * store of a picture, and the text made from it is compared. Values that are no finite number run
 * through most tests, since each format treats them in its own way.
 */
import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Pp_svg from "../core/drawing/pp_svg.ts";
import * as Plot from "../core/simulation/plot.ts";

const three_points = () => {
	const plot_legend = ["|A(x), B(x)|", 'the "free" ones'];
	const plot: Plot.t = { plot_legend, plot_series: [] };
	Plot.add_plot_line(plot, [Nbr.F(0), Nbr.I(40), Nbr.F(1 / 3)]);
	// The sum is 0.30000000000000004: the table shortens it to 0.3, while JSON keeps all its
	// digits.
	Plot.add_plot_line(plot, [Nbr.F(0.1 + 0.2), Nbr.F(Number.NaN), Nbr.I(2)]);
	Plot.add_plot_line(plot, [Nbr.F(1e15), Nbr.F(Infinity), Nbr.I(3)]);
	return plot;
};

test("a plot is a table with one header, the oldest point first", () => {
	// The first name is quoted for its comma, the second for its quotes, which are doubled. A
	// value that is not a number leaves its cell empty, and infinity is written as inf.
	expect(Plot.export_plot(three_points(), false)).toBe(
		`time,"|A(x), B(x)|","the ""free"" ones"
0,40,0.333333333333
0.3,,2
1e+15,inf,3
`,
	);
	// With tabs between the cells a comma needs no quoting, but quotes still do.
	expect(Plot.export_plot(three_points(), true)).toMatch(
		/^time\t\|A\(x\), B\(x\)\|\t"the ""free"" ones"\n0\t40\t/,
	);
	const empty: Plot.t = { plot_legend: ["'n'"], plot_series: [] };
	expect(Plot.export_plot(empty, false)).toBe("time,n\n");
});

test("in JSON the newest point comes first, and what is no number is null", () => {
	const text = JsonUtil.string_of_write(three_points(), Plot.codec);
	expect(JSON.parse(text)).toEqual({
		legend: ["|A(x), B(x)|", 'the "free" ones'],
		series: [
			[1e15, null, 3],
			[0.1 + 0.2, null, 2],
			[0, 40, 1 / 3],
		],
	});
	const read = (text: string) => JsonUtil.read_of_string(text, Plot.codec);
	// Reading turns the series round again, so the oldest point is first in memory, and null comes
	// back as undefined.
	expect(read(text).plot_series[1]).toEqual([0.1 + 0.2, undefined, 2]);
	expect(read('{"series":[[1.0],[0.0]]}')).toEqual({
		plot_legend: [],
		plot_series: [[0], [1]],
	});
	expect(() => read('{"legend":[],"time":1}')).toThrow("Not a correct plot");
});

test.each([
	[5, 5, { min: 5, count: 8, step: 0.125, max: 6 }],
	[3, 10, { min: 2.625, count: 8, step: 0.875, max: 10.5 }],
	[0, 37, { min: 0, count: 8, step: 4.625, max: 37 }],
])("an axis from %d to %d is cut into equal steps", (min, max, graduation) => {
	// 400 / 50 leaves room for 8 steps, so 3 to 10 is cut by 7 / 8 = 0.875. Both ends then move
	// outwards to multiples of it, 3 × 0.875 = 2.625 and 12 × 0.875 = 10.5. Where both ends are
	// equal, the upper one is first raised by 1.
	expect(Pp_svg.graduation_step(400, 50, min, max)).toEqual(graduation);
});

const picture_of = (
	legend: readonly string[],
	lines: readonly (readonly number[])[],
): Pp_svg.store => {
	const store = Pp_svg.create(legend);
	for (const line of lines) Pp_svg.add(store, line.map(Nbr.F));
	return store;
};

test("a picture has a curve for each observable and a mark for each value", () => {
	const store = picture_of(
		["time", "<one>", "two"],
		[
			[0, 0, 8],
			[5, Number.NaN, 8],
			[10, 1e9, Infinity],
		],
	);
	const picture = Pp_svg.to_string(store);
	expect(picture).toMatch(/^<svg [^>]* width="800" height="565" /);
	// The height follows from the width, divided by the root of 2 and cut to a whole number.
	expect(Pp_svg.to_string(store, 1000)).toMatch(/ width="1000" height="707" /);
	const curves = picture.split('<g id="curve_').slice(1);
	// A value that isn't finite gets no mark: the first curve has none at time 5, and the second
	// none at time 10.
	expect(
		curves.map((curve) =>
			[...curve.matchAll(/<title>(.*)\n(.*)<\/title>/g)].map((m) => m.slice(1)),
		),
	).toEqual([
		[
			["&#60;one&#62;", "time 0.: 0."],
			["&#60;one&#62;", "time 10.: 1000000000."],
		],
		[
			["two", "time 0.: 8."],
			["two", "time 5.: 8."],
		],
	]);
	expect(picture).not.toMatch(/NaN|Infinity|undefined/);
});

test.each([
	["without observables", ["time"], [[0]]],
	["without points", ["time", "n"], []],
	["of the start alone", ["time", "n"], [[0, 5]]],
	["of points without end", ["time", "n"], [[0, -Infinity]]],
])("a picture can be drawn of a plot %s", (_, legend, points) => {
	// Each of these leaves an axis without an extent, where a careless division would write NaN
	// into the picture.
	const picture = Pp_svg.to_string(picture_of(legend, points));
	expect(picture).not.toMatch(/NaN|Infinity|undefined/);
	expect(picture.endsWith("</svg>\n")).toBe(true);
});

test("a long run takes no more room than can be seen, and no peak is lost", () => {
	const store = Pp_svg.create(["time", "n"]);
	// All values but one are below 1000, so the single 5000 can't be mistaken for another point.
	for (let i = 0; i < 200_000; i++)
		Pp_svg.add(store, [Nbr.F(i / 7), Nbr.I(i === 123_456 ? 5000 : i % 1000)]);
	// The limit holds for the store while points are added, not just for the picture made from it.
	expect(store.curves[1].length + store.latest.length).toBeLessThan(20_000);
	const picture = Pp_svg.to_string(store);
	expect(picture.length).toBeLessThan(1_000_000);
	// The peak keeps its own time, 123456 / 7, and isn't moved to a neighbouring point.
	expect(picture.includes("time 17636.5714286: 5000</title>")).toBe(true);
});

test("names are told apart in a picture, whatever they hold", () => {
	// The state stands in the middle and near the end, so a name cut in its middle still shows u
	// or p.
	const complex = (state: string) =>
		`|Receptor(ligand[1], tail{${state}}), Ligand(site[1]), Channel(gate{${state}})|`;
	const picture = Pp_svg.to_string(
		picture_of(["time", complex("u"), complex("p"), "a\x01b"], [[0, 1, 2, 3]]),
	);
	// Asking for a last character that is no digit leaves out the numbers at the axis.
	const names = [
		...picture.matchAll(/<text [^>]*end"[^>]*>([^<]*\D)<\/text>/g),
	];
	// XML can't hold the control character, so a replacement sign stands for it.
	expect(names.map(([, name]) => name)).toEqual([
		"|Receptor(ligand[1…, Channel(gate{u})|",
		"|Receptor(ligand[1…, Channel(gate{p})|",
		"a\ufffdb",
	]);
});
