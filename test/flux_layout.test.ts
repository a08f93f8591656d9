/** Where the influences between rules stand on the sheet. */
import { expect, test } from "vitest";
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Flux_layout from "../core/drawing/flux_layout.ts";
import type * as Sheet from "../core/drawing/sheet.ts";

const sheet: Sheet.t = {
	width: 1000,
	height: 500,
	em: 13,
	width_of: (text) => 7 * text.length,
};

/**
 * din_fluxs has a row for each source and a column for each target: bind adds 40 to part, part
 * takes 3 from bind, and bind takes 8 from itself. Row 3 and column 3 hold only zeros, so idle
 * gets no arc.
 */
const map: Flux_layout.map = {
	din_kind: "ABSOLUTE",
	din_start: 2,
	din_end: 12,
	din_rules: ["Interventions", "bind", "part", "idle"],
	din_hits: [0, 4, 2, 0],
	din_fluxs: [
		[0, 0, 0, 0],
		[0, -8, 40, 0],
		[0, -3, 0, 0],
		[0, 0, 0, 0],
	],
};

const all: Flux_layout.choices = {
	correction: "none",
	with_self: false,
	rules: [1, 2, 3],
};

// By event, a flux is divided by how often its source fired, 40 / 4 and -3 / 2; by time, by 12 - 2
// = 10. RELATIVE values are not divided by hits again. Rule 1 alone has only its influence on
// itself, which with_self leaves out.
test.each([
	["in all", {}, "ABSOLUTE", [40, -3]],
	["by event", { correction: "hits" }, "ABSOLUTE", [10, -1.5]],
	["by time", { correction: "time" }, "ABSOLUTE", [4, -0.3]],
	["already by event", { correction: "hits" }, "RELATIVE", [40, -3]],
	["with itself", { with_self: true }, "ABSOLUTE", [40, -8, -3]],
	["of one rule", { rules: [1] }, "ABSOLUTE", []],
] as const)(
	"a ribbon for each influence: %s",
	(_, choices, din_kind, values) => {
		const { ribbons, arcs } = Flux_layout.make(
			{ ...map, din_kind },
			{ ...all, ...choices },
			sheet,
		);
		expect(ribbons.map(({ value }) => value)).toEqual(values);
		// A rule without any influence would only take the place of others.
		expect(arcs.length).toBe(values.length === 0 ? 0 : 2);
	},
);

test("nothing is divided by rules that never fired, nor by no time", () => {
	const early = { ...map, din_end: 2, din_hits: [0, 0, 0, 0] };
	// The fluxes are still there, so a plain division by 0 hits or by 2 - 2 would give infinite
	// values.
	for (const correction of ["hits", "time"] as const)
		expect(
			Flux_layout.make(early, { ...all, correction }, sheet).ribbons,
		).toEqual([]);
});

/** How far a path along the rim goes, from its first two points. */
const arc_length = (path: string): number => {
	// Between the two points, an arc command has five numbers: two radii, a rotation and two
	// flags. The result is the straight distance, which is never more than the way along the rim.
	const [x, y, , , , , , to_x, to_y] = path
		.split(/[MA,]/)
		.filter((part) => part !== "")
		.map(Number.parseFloat);
	return Math.hypot(to_x - x, to_y - y);
};

test.each([5, 50, 126, 300])(
	"%i rules all have an arc, and no text covers another",
	(count) => {
		const random = Random_state.make(count);
		const flux = (): number => Random_state.int(random, 200) - 100;
		const rules = Array.from({ length: count }, (_, i) => i);
		const large: Flux_layout.map = {
			...map,
			din_rules: rules.map((rule) => `phosphorylate ${rule}`),
			din_hits: rules,
			din_fluxs: rules.map(() => rules.map(flux)),
		};
		const { arcs, ribbons, numbers, of_rule } = Flux_layout.make(
			large,
			{ ...all, rules },
			sheet,
		);
		expect(arcs.map(({ rule }) => rule)).toEqual(rules);
		for (const { path } of arcs) expect(arc_length(path)).toBeGreaterThan(2);
		// 300 rules have up to 300 * 299 = 89700 influences on each other, so the ribbons have a
		// limit, while what is told of a single rule still exceeds the number of rules.
		expect(ribbons.length).toBeLessThanOrEqual(1000);
		expect(of_rule(3).length).toBeGreaterThan(count);

		const names = arcs.filter(({ name }) => name.text !== "");
		// An arc may go without a name where there is no room: at 13 a line, a height of 500 has
		// 38 lines on each side.
		expect(names.length).toBeGreaterThanOrEqual(Math.min(count, 50));
		for (const is_left of [false, true]) {
			const side = names.filter((arc) => arc.is_left === is_left);
			const ys = side.map(({ name }) => name.y).sort((a, b) => a - b);
			for (let i = 1; i < ys.length; i++)
				expect(ys[i] - ys[i - 1]).toBeGreaterThanOrEqual(sheet.em);
			for (const { name } of side)
				expect(Math.abs(name.x) + sheet.width_of(name.text)).toBeLessThan(500);
		}
		// Two numbers are apart if they differ by a line in y, or in x by half of both widths
		// together.
		numbers.forEach(({ x, y, text }, i) => {
			for (const other of numbers.slice(0, i))
				expect(
					Math.abs(y - other.y) >= sheet.em ||
						Math.abs(x - other.x) >= sheet.width_of(text + other.text) / 2,
				).toBe(true);
		});
	},
);
