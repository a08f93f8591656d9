/** Graphs as files that other programs draw. */
import type * as Json from "../dataStructures/json.ts";
import * as Pp from "../dataStructures/pp.ts";
import type * as Graph_loggers_sig from "./graph_loggers_sig.ts";

/** The text of a graph in the DOT language. `header` stands before it, as comments. */
export function print_dot(
	{ nodes, edges }: Graph_loggers_sig.graph,
	title: string,
	header: readonly string[],
	sink: Json.sink,
): void {
	for (const line of header) sink(`// ${line}\n`);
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
		value === undefined ? [] : [`${name}=${Pp.dot_text(String(value))}`],
	);
	return given.length === 0 ? "" : ` [${given.join(Pp.comma)}]`;
}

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
