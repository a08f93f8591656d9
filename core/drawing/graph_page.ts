/** A story, or another graph, as a page that shows it. */
import type * as Json from "../dataStructures/json.ts";
import * as List_util from "../dataStructures/list_util.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Pp_html from "../dataStructures/pp_html.ts";
import type * as Graph_loggers_sig from "../logging/graph_loggers_sig.ts";
import * as Layers from "./layers.ts";
import type * as Sheet from "./sheet.ts";
import * as Story_layout from "./story_layout.ts";

/** Letters are measured by whoever shows them; these are wide enough for most. */
const measure = { em: 13, width_of: (text: string) => 7.5 * text.length };

/**
 * Edges and outlines take their colour from currentColor, so a color set on a link's group or on
 * an outline's path is enough to tint them. Texts of links keep their own grey, with a white rim
 * painted beneath the letters.
 */
const style = `<style>
body { font: ${measure.em}px system-ui, sans-serif }
small { display: block; font-size: ${measure.em}px; font-weight: normal }
text { text-anchor: middle }
.outline { fill: color-mix(in srgb, currentColor 45%, white); stroke: #5c6775 }
.link { color: #5c6775 }
.edge { fill: none; stroke: currentColor }
.dotted { stroke-dasharray: 2 3 }
.dashed { stroke-dasharray: 5 5 }
.ends { fill: currentColor; stroke: currentColor }
.link text { fill: #5c6775; stroke: white; stroke-width: 3px; paint-order: stroke }
</style>`;

/** Is shown to whoever points there. */
const titled = (text: string): string =>
	text && `<title>${Pp_html.escaped(text)}</title>`;

/**
 * Each x is the middle of its line, since the style anchors texts there.
 */
const print_lines = (lines: readonly Sheet.written[]): string =>
	lines
		.map(
			({ x, y, text }) =>
				`<text x="${x}" y="${y}">${Pp_html.escaped(text)}</text>`,
		)
		.join("");

/** One edge, with all their texts, for those that lead the same way and look alike. */
export function with_joined_edges(
	graph: Graph_loggers_sig.graph,
): Graph_loggers_sig.graph {
	const alike = new Map<string, Graph_loggers_sig.edge[]>();
	for (const edge of graph.edges) {
		// The label is kept out of the key, or edges that differ only in their text would stay
		// apart.
		const { label, ...looks } = edge.directives;
		// Directives are compared as JSON text, so the same ones in another order count as
		// different looks.
		const key = JSON.stringify([edge.source, edge.target, looks]);
		List_util.add_to_group(alike, key, edge);
	}
	return {
		...graph,
		edges: [...alike.values()].map((edges) => {
			const labels = edges.flatMap(({ directives }) => directives.label ?? []);
			// Without any label it stays undefined, not an empty text. Edges labelled "a" and "b"
			// become one edge with both, in the order of the graph.
			const label = labels.length > 0 ? labels.join(Pp.comma) : undefined;
			return { ...edges[0], directives: { ...edges[0].directives, label } };
		}),
	};
}

/** Needs nothing but a browser. */
export const print_html = (
	graph: Graph_loggers_sig.graph,
	title: string,
	subtitle: string,
	sink: Json.sink,
): void =>
	Pp_html.graph_page(
		{
			title: Pp_html.escaped(title),
			subtitle: Pp_html.escaped(subtitle),
			header: style,
			core: (sink) => {
				if (graph.nodes.length === 0) {
					sink("<p>There is nothing to show.</p>");
					return;
				}
				// The order matters: boxes are sized from their texts, then get their places, and
				// only then can edges be drawn between them. Both layout steps need the same
				// measure, or texts would not fit their boxes.
				const boxes = Story_layout.boxes(graph, measure);
				const places = Layers.make(boxes);
				const { box, edges, events } = Story_layout.make(
					graph,
					boxes,
					places,
					measure,
				);
				// The view is as large as the width and height of the drawing, so one unit is one
				// CSS pixel, as the font size in the style expects.
				const view = `${box.x} ${box.y} ${box.width} ${box.height}`;
				sink(
					`<svg xmlns="http://www.w3.org/2000/svg" viewBox="${view}" width="${box.width}" height="${box.height}">\n`,
				);
				for (const { path, ends, linestyle, colour, ...edge } of edges)
					sink(
						`<g class="link"${colour ? ` style="color: ${colour}"` : ""}>${titled(edge.full_text)}` +
							`<path class="edge ${linestyle}" d="${path}"/><path class="ends" d="${ends}"/>` +
							`${print_lines(edge.lines)}</g>\n`,
					);
				// Written after the edges, so that events cover them where they meet. Outline and
				// lines are relative to the event's place, which the group's transform adds.
				for (const event of events)
					sink(
						`<g transform="translate(${event.x} ${event.y})">${titled(event.full_text)}` +
							`<path class="outline" style="color: ${event.colour}" d="${event.outline}"/>` +
							`${print_lines(event.lines)}</g>\n`,
					);
				sink("</svg>");
			},
		},
		sink,
	);
