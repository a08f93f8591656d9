/*
 * Checks the drawing of a story by its coordinates alone. Each test goes the same way: boxes are
 * measured from the graph and the sheet, layers are made from the boxes, and all of these go into
 * the layout. Events and edges are expected in the order of the graph's nodes and edges, since the
 * tests pick them by position. A smaller y is higher up.
 */
import { expect, test } from "vitest";
import * as Layers from "../core/drawing/layers.ts";
import * as Story_layout from "../core/drawing/story_layout.ts";
import type * as Graph_loggers_sig from "../core/logging/graph_loggers_sig.ts";

/**
 * Each character is half an em wide here, so widths can be worked out by hand: "S" takes 5.
 */
const sheet = { em: 10, width_of: (text: string) => 5 * text.length };

/**
 * The dotted edge runs from d to b, yet b is expected above d: with a tee, the target is what had
 * to come first.
 */
const graph: Graph_loggers_sig.graph = {
	nodes: [
		{ id: "a", directives: { label: "S", shape: "house", color: "palegreen" } },
		{ id: "b", directives: { label: "mark", shape: "invhouse" } },
		{ id: "c", directives: { label: "seen", shape: "ellipse", color: "red" } },
		{ id: "d", directives: { label: "turn", shape: "invhouse" } },
	],
	edges: [
		{ source: "b", target: "c", directives: {} },
		{ source: "a", target: "b", directives: {} },
		{
			source: "d",
			target: "b",
			directives: { linestyle: "dotted", arrowhead: "tee" },
		},
	],
};

/**
 * Gives the figures of a path in their order, without its letters, or an empty list if it has
 * none.
 */
const numbers = (path: string): readonly number[] =>
	path.match(/-?[\d.]+/g)?.map(Number) ?? [];

test("each event stands below those that had to come before it, and edges lead from rim to rim", () => {
	const boxes = Story_layout.boxes(graph, sheet);
	const layout = Story_layout.make(graph, boxes, Layers.make(boxes), sheet);
	const [start, mark, seen, turn] = layout.events;
	expect(start.y).toBeLessThan(mark.y);
	expect(mark.y).toBeLessThan(seen.y);
	expect(mark.y).toBeLessThan(turn.y);
	// Causes are told by label, not by node id.
	expect(seen.causes).toEqual(["mark"]);
	// A flat base, walls up to four fifths, and the point of the roof in the middle.
	expect(numbers(start.outline)).toEqual([
		-10, 11, 10, 11, 10, -6.6, 0, -11, -10, -6.6,
	]);
	const [x, y] = numbers(layout.edges[0].ends);
	// Divided by the half axes, the offset of a point on the rim of an ellipse has length 1. A
	// point inside would give less, and the match allows a difference of 0.05.
	const [across, down] = [x - seen.x, y - seen.y];
	expect(
		Math.hypot(across / (seen.width / 2), down / (seen.height / 2)),
	).toBeCloseTo(1, 1);
	expect(down).toBeLessThan(0);
	expect(layout.edges[2].linestyle).toBe("dotted");
});

test("a story that is too wide to be seen begins where an event stands above all others", () => {
	const ids = ["first", "second", "last", "left", "right", "further"];
	const edges = ["first second", "second last", "left last", "right last"].map(
		(edge) => {
			const [source, target] = edge.split(" ");
			return { source, target, directives: {} };
		},
	);
	const nodes = ids.map((id) => ({ id, directives: {} }));
	const boxes = Story_layout.boxes({ nodes, edges }, sheet);
	const layers = Layers.make(boxes);
	const layout = Story_layout.make({ nodes, edges }, boxes, layers, sheet);
	const top = Math.min(...layout.events.map(({ y }) => y));
	const above = layout.events.filter(({ y }) => y === top);
	// If all six events stood in one row, the next check would accept the x of any event.
	expect(above.length).toBeLessThan(ids.length);
	expect(above.map(({ x }) => x)).toContain(Story_layout.beginning(layout));
});

test("a long text is there whole, in lines inside of its box", () => {
	const states = ["calm", "tense"].map(
		(form) =>
			`Messenger(dock[tail.Receptor], form{${form}}, ${"x".repeat(50)})`,
	);
	const graph: Graph_loggers_sig.graph = {
		nodes: states.map((id) => ({ id, directives: {} })),
		edges: [],
	};
	const boxes = Story_layout.boxes(graph, sheet);
	const layout = Story_layout.make(graph, boxes, Layers.make(boxes), sheet);
	layout.events.forEach(({ lines, width, height }, i) => {
		expect(lines.map(({ text }) => text).join(" ")).toBe(states[i]);
		// The text has just two spaces, so three lines mean a break at both. The longest piece, 50
		// times x and a bracket, is 51 * 5 = 255 wide, and its box has to be wider.
		expect(lines.length).toBe(3);
		for (const { y, text } of lines) {
			expect(sheet.width_of(text)).toBeLessThan(width);
			// A line's y is its middle, measured from the centre of the box, so half an em is
			// added to reach its edge.
			expect(Math.abs(y) + sheet.em / 2).toBeLessThan(height / 2);
		}
	});
});

test("an edge that comes back to its node goes round beside it, and has its text there", () => {
	const graph: Graph_loggers_sig.graph = {
		nodes: [
			{ id: "a", directives: {} },
			{ id: "b", directives: {} },
		],
		edges: [
			{ source: "a", target: "a", directives: { label: "again" } },
			{ source: "a", target: "b", directives: { label: "on" } },
		],
	};
	const boxes = Story_layout.boxes(graph, sheet);
	const layout = Story_layout.make(graph, boxes, Layers.make(boxes), sheet);
	const [a, b] = layout.events;
	const [again, on] = layout.edges;
	const right = a.x + a.width / 2;
	// Figures at even places are taken as x, which holds only while the path is made of whole
	// pairs of coordinates.
	const across = numbers(again.path).filter((_, i) => i % 2 === 0);
	expect(Math.min(...across)).toBeGreaterThanOrEqual(right - 0.1);
	expect(again.lines).toMatchObject([{ text: "again" }]);
	expect(again.lines[0].x).toBeGreaterThan(right);
	expect(on.lines[0].y).toBeGreaterThan(a.y);
	expect(on.lines[0].y).toBeLessThan(b.y);
});
