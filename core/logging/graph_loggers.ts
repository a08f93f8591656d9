/** Graphs as files that other programs draw. */
import type * as Json from "../dataStructures/json.ts";
import * as List_util from "../dataStructures/list_util.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Pp_html from "../dataStructures/pp_html.ts";
import type * as Graph_loggers_sig from "./graph_loggers_sig.ts";

// DOT

/** Lines in front of a graph that no program reads. */
export const dot_comments = (lines: readonly string[]): string =>
	lines
		.map((line) => `# ${line}`.replace(/\s+/g, " ").trimEnd() + Pp.line_break)
		.join("");

/** The text of a graph in the DOT language. `header` stands before it, as comments. */
export function print_dot(
	{ nodes, edges }: Graph_loggers_sig.graph,
	title: string,
	header: readonly string[],
	sink: Json.sink,
): void {
	sink(dot_comments(header));
	sink(`digraph ${Pp.dot_text(title)} {\n`);
	for (const { id, directives } of nodes)
		sink(`\t${Pp.dot_text(id)}${attributes(node_attributes(directives))};\n`);
	for (const { source, target, directives } of edges) {
		const ends = `${Pp.dot_text(source)} -> ${Pp.dot_text(target)}`;
		sink(`\t${ends}${attributes(edge_attributes(directives))};\n`);
	}
	sink("}\n");
}

type attributes = { readonly [name: string]: string | number | undefined };

function attributes(all: attributes): string {
	const given = Object.entries(all).flatMap(([name, value]) =>
		value === undefined
			? []
			: [`${name}=${Pp.dot_text(without_entities(String(value)))}`],
	);
	return given.length === 0 ? "" : ` [${given.join(Pp.comma)}]`;
}

/** Where a text looks like the name of a character, that character would be shown. */
const without_entities = (text: string): string =>
	text.replace(/&(?=#?\w+;)/g, "&amp;");

/** The colour fills the node, as it does on the page. */
function node_attributes(node: Graph_loggers_sig.directives): attributes {
	const fill = node.fillcolor ?? node.color;
	const is_visible = node.shape !== "invisible";
	return {
		label: node.label,
		shape: is_visible ? node.shape : undefined,
		style: is_visible ? fill && "filled" : "invis",
		fillcolor: fill && dot_color_encoding(fill),
		width: node.width,
		height: node.height,
		tooltip: node.contextual_help,
	};
}

const edge_attributes = (edge: Graph_loggers_sig.directives): attributes => ({
	label: edge.label,
	color: edge.color && dot_color_encoding(edge.color),
	style: edge.linestyle === "plain" ? undefined : edge.linestyle,
	dir: edge.direction === "backward" ? "back" : edge.direction,
	arrowhead: edge.arrowhead && arrow(edge.arrowhead),
	arrowtail: edge.arrowtail && arrow(edge.arrowtail),
	tooltip: edge.contextual_help,
});

const arrow = (end: Graph_loggers_sig.headkind): string =>
	end === "undirected" ? "none" : end;

/** Some programs know no names for the paler ones. */
export const dot_color_encoding = (color: Graph_loggers_sig.color): string =>
	color === "lightskyblue"
		? "#87ceeb"
		: color === "palegreen"
			? "#98fb98"
			: color;

// GEXF

/** What a colour is made of. */
const parts: { readonly [color in Graph_loggers_sig.color]: number } = {
	red: 0xff0000,
	green: 0x008000,
	white: 0xffffff,
	blue: 0x0000ff,
	black: 0x000000,
	lightskyblue: 0x87ceeb,
	palegreen: 0x98fb98,
	brown: 0xa52a2a,
	yellow: 0xffff00,
	grey: 0x808080,
};

function looks(color: Graph_loggers_sig.color | undefined): string {
	if (color === undefined) return "";
	const all = parts[color];
	return `<viz:color r="${all >> 16}" g="${(all >> 8) & 0xff}" b="${all & 0xff}"/>`;
}

/** For programs that explore large graphs. The width of an edge is its weight. */
export function print_gexf(
	{ nodes, edges }: Graph_loggers_sig.graph,
	title: string,
	header: readonly string[],
	sink: Json.sink,
): void {
	const text = (text: string) => `"${Pp_html.escaped(text)}"`;
	// Many programs can't read graphs that have edges of both kinds.
	const is_directed = edges.some(
		({ directives }) => directives.direction !== "none",
	);
	const description = [title, ...header].filter((line) => line !== "");
	sink(`<?xml version="1.0" encoding="UTF-8"?>
<gexf xmlns="http://www.gexf.net/1.2draft" xmlns:viz="http://www.gexf.net/1.2draft/viz" version="1.2">
<meta>
<description>${Pp_html.escaped(description.join(Pp.line_break))}</description>
</meta>
<graph defaultedgetype="${is_directed ? "directed" : "undirected"}">
<nodes>
`);
	for (const { id, directives } of nodes) {
		const { label = id, color, fillcolor = color } = directives;
		sink(
			`<node id=${text(id)} label=${text(label)}>${looks(fillcolor)}</node>\n`,
		);
	}
	sink("</nodes>\n<edges>\n");
	edges.forEach(({ source, target, directives }, i) => {
		const { label, color, width = 1 } = directives;
		const name = label === undefined ? "" : ` label=${text(label)}`;
		sink(
			`<edge id="${i}" source=${text(source)} target=${text(target)} weight="${width}"${name}>${looks(color)}</edge>\n`,
		);
	});
	sink("</edges>\n</graph>\n</gexf>\n");
}

// DIM

const weights: { readonly [color in Graph_loggers_sig.color]: number } = {
	red: -1,
	green: 3,
	white: 1,
	blue: 5,
	black: 1,
	lightskyblue: 11,
	palegreen: 13,
	brown: 7,
	yellow: 19,
	grey: 17,
};

/**
 * A table of what each node does to each other one, in the form in which a run tells how its
 * rules influence each other. Colours are weights: what is red hinders.
 */
export function print_dim(
	{ nodes, edges }: Graph_loggers_sig.graph,
	sink: Json.sink,
): void {
	const by_source = new Map<string, Graph_loggers_sig.edge[]>();
	for (const edge of edges)
		List_util.add_to_group(by_source, edge.source, edge);
	const places = new Map(nodes.map(({ id }, place) => [id, place]));
	const names = nodes.map(({ id, directives }) => directives.label ?? id);
	sink(`{"din_kind":"ABSOLUTE","din_start":0,"din_end":1,
"din_rules":${JSON.stringify(names)},
"din_hits":${JSON.stringify(nodes.map(() => 1))},
"din_fluxs":[`);
	nodes.forEach(({ id }, i) => {
		const row = nodes.map(() => 0);
		for (const { target, directives } of by_source.get(id) ?? []) {
			const place = places.get(target);
			if (place === undefined) continue;
			const { color = "black" } = directives;
			row[place] = (row[place] || 1) * weights[color];
		}
		sink(`${i === 0 ? "" : ","}\n${JSON.stringify(row)}`);
	});
	sink("]}\n");
}
