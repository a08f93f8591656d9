/**
 * Places for the boxes of a graph, in layers: each edge leads downwards, and few cross. This
 * takes a second for 300 boxes, so the page has it done elsewhere.
 */
import { graphlib, layout } from "@dagrejs/dagre";
import type * as Curve from "./curve.ts";

type size = { readonly width: number; readonly height: number };

export type graph = {
	readonly boxes: readonly size[];
	/** From one box to another, by their places in the list. */
	readonly edges: readonly (readonly [from: number, to: number])[];
	/** The room that each edge needs for its text. */
	readonly texts: readonly size[];
	/** Between neighbours. */
	readonly distance: number;
};

export type t = {
	readonly width: number;
	readonly height: number;
	/** The middle of each box. */
	readonly boxes: readonly Curve.point[];
	/** For each edge, what it has to pass between its two boxes. */
	readonly edges: readonly (readonly Curve.point[])[];
	/** The middle of the text of each edge. */
	readonly texts: readonly Curve.point[];
};

export function make({ boxes, edges, texts, distance }: graph): t {
	const graph = new graphlib.Graph({ multigraph: true });
	graph.setGraph({
		nodesep: distance,
		edgesep: distance / 2,
		ranksep: 2 * distance,
	});
	boxes.forEach(({ width, height }, i) => {
		graph.setNode(String(i), { width, height });
	});
	edges.forEach(([from, to], i) => {
		const { width, height } = texts[i];
		const text = { width, height, labelpos: "c" };
		graph.setEdge(String(from), String(to), text, String(i));
	});
	layout(graph);
	const { width = 0, height = 0 } = graph.graph();
	const laid_out = edges.map(([from, to], i) =>
		graph.edge(String(from), String(to), String(i)),
	);
	return {
		width,
		height,
		boxes: boxes.map((_, i) => {
			const { x, y } = graph.node(String(i));
			return { x, y };
		}),
		edges: laid_out.map(({ x, points }, i) => {
			const [from, to] = edges[i];
			if (from !== to) return points.slice(1, -1);
			// One that comes back to its box goes round the place of its text.
			const { y, height } = graph.node(String(from));
			return [
				{ x, y: y - height / 2 },
				{ x, y: y + height / 2 },
			];
		}),
		texts: laid_out.map(({ x, y }) => ({ x, y })),
	};
}
