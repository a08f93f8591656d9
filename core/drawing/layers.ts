/**
 * Places for the boxes of a graph, in layers: each edge leads downwards, and few cross. This
 * takes a second for 300 boxes, so the page has it done elsewhere.
 */
import { graphlib, layout } from "@dagrejs/dagre";
import type * as Curve from "./curve.ts";

export type graph = {
	readonly boxes: readonly {
		readonly width: number;
		readonly height: number;
	}[];
	/** From one box to another, by their places in the list. */
	readonly edges: readonly (readonly [from: number, to: number])[];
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
};

export function make({ boxes, edges, distance }: graph): t {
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
		graph.setEdge(String(from), String(to), {}, String(i));
	});
	layout(graph);
	const { width = 0, height = 0 } = graph.graph();
	return {
		width,
		height,
		boxes: boxes.map((_, i) => {
			const { x, y } = graph.node(String(i));
			return { x, y };
		}),
		edges: edges.map(([from, to], i) =>
			graph.edge(String(from), String(to), String(i)).points.slice(1, -1),
		),
	};
}
