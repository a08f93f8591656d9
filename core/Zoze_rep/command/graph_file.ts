/** Graphs as files, each in the format that the user or the ending of its name asks for. */
import * as Duvov_files from "../../cli/duvov_files.ts";
import * as Model_file from "../../cli/model_file.ts";
import type * as Json from "../../dataStructures/json.ts";
import * as Pp from "../../dataStructures/pp.ts";
import * as Graph_page from "../../drawing/graph_page.ts";
import * as Story_layout from "../../drawing/story_layout.ts";
import * as Graph_loggers from "../../logging/graph_loggers.ts";
import type * as Graph_loggers_sig from "../../logging/graph_loggers_sig.ts";
import type * as Get_option from "./get_option.ts";
import * as Headers from "./headers.ts";

/** Most look as any graph does, others have their own ways to be shown. */
export type t = {
	readonly graph: Graph_loggers_sig.graph;
	/** What its lines mean, for people who see it on a page. */
	readonly legend?: string;
	readonly print_dot?: (header: readonly string[], sink: Json.sink) => void;
	readonly print_html?: (sink: Json.sink) => void;
};

const extensions: { readonly [format in Get_option.format]: string } = {
	html: ".html",
	dot: ".dot",
	gephi: ".gexf",
	dim: ".dim",
};

type place = { readonly file: string; readonly format: Get_option.format };

/** A file gets its ending; a stream has the name that the system gives it. */
export function place(
	files: Duvov_files.t,
	asked: Get_option.format | undefined,
	directory: string,
	name: string,
): place {
	const file = directory === "" ? name : `${directory}/${name}`;
	const formats = Object.keys(extensions) as Get_option.format[];
	const format =
		asked ??
		formats.find((format) => name.endsWith(extensions[format])) ??
		"html";
	const is_stream =
		files.host.kind_of(Duvov_files.path(files, file)) === "stream";
	return {
		format,
		file: is_stream
			? file
			: Duvov_files.with_extension(file, extensions[format]),
	};
}

/** It takes seconds to find places for so many lines, and nobody can follow them. */
const most_edges = 300;

/** The page that shows the graph, unless it would be too large. */
function page_of(
	{ graph, legend = "", print_html }: t,
	name: string,
): ((sink: Json.sink) => void) | undefined {
	if (print_html) return print_html;
	if (graph.nodes.length > Story_layout.most_events) return undefined;
	const drawn = Graph_page.with_joined_edges(graph);
	if (drawn.edges.length > most_edges) return undefined;
	return (sink) => Graph_page.print_html(drawn, sentence(name), legend, sink);
}

/**
 * Tells where it is then. What nobody could read on a page is left to other programs. A file
 * that may have another name takes the place of no older one.
 */
export function write(
	files: Duvov_files.t,
	name: string,
	graph: t,
	{ file, format }: place,
	head: readonly string[],
	may_have_other_name = false,
): void {
	const { host } = files;
	const page = format === "html" ? page_of(graph, name) : undefined;
	const is_too_large = format === "html" && page === undefined;
	if (is_too_large) {
		const { nodes, edges } = graph.graph;
		const size = `${Pp.counted(nodes.length, "node")} and ${Pp.counted(edges.length, "edge")}`;
		const warning = `A page can't show ${size}: ${name} is written for Graphviz`;
		host.print_error(Model_file.print_warning(host, undefined, warning));
	}
	const written = format === "html" ? "dot" : format;
	const print_to =
		page ?? ((sink: Json.sink) => print(graph, name, written, head, sink));
	if (host.kind_of(Duvov_files.path(files, file)) === "stream") {
		Duvov_files.write_out_file(files, file, print_to);
		return;
	}
	const place =
		is_too_large || may_have_other_name
			? Duvov_files.write_out_fresh(
					files,
					file,
					extensions[page ? "html" : written],
					print_to,
				)
			: Duvov_files.write_out_file(files, file, print_to);
	host.print(`${place} has ${name}.\n`);
}

const sentence = (text: string): string =>
	text.charAt(0).toUpperCase() + text.slice(1);

function print(
	{ graph, print_dot }: t,
	name: string,
	format: Exclude<Get_option.format, "html">,
	head: readonly string[],
	sink: Json.sink,
): void {
	switch (format) {
		case "dot": {
			const header = [
				...head,
				...Headers.head_in_dot(name, graph.edges.length),
			];
			if (print_dot) print_dot(header, sink);
			else Graph_loggers.print_dot(graph, name, header, sink);
			return;
		}
		case "gephi":
			Graph_loggers.print_gexf(graph, name, head, sink);
			return;
		case "dim":
			Graph_loggers.print_dim(graph, sink);
	}
}
