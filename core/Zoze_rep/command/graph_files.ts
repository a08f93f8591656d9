/** The graphs that have a file of their own. */
import * as Contact_map_file from "../../drawing/contact_map_file.ts";
import * as Contact_map_layout from "../../drawing/contact_map_layout.ts";
import * as Contact_map_page from "../../drawing/contact_map_page.ts";
import type * as Export from "../export/export.ts";
import type * as Get_option from "./get_option.ts";
import type * as Graph_file from "./graph_file.ts";

/**
 * Pairs each graph with what the user chose for it (wanted or not, directory, file name) and with
 * a `make` that turns a model's results into something to draw. Building the list computes
 * nothing, because the results are asked for inside `make`. The influence map and the flow hand
 * over a graph with a legend. The contact map goes through `contact_map`, which reads a layout
 * once and shares it between the plain graph and its own printers for DOT and HTML.
 */
type t = {
	readonly name: string;
	readonly is_wanted: boolean;
	readonly directory: string;
	readonly file: string;
	readonly make: (model: Export.t) => Graph_file.t;
};

export const all = (args: Get_option.t): readonly t[] => [
	{
		name: "the contact map",
		is_wanted: args.contact_map,
		directory: args.contact_map_directory,
		file: args.contact_map_file,
		make: (model) => contact_map(model, args),
	},
	{
		name: "the influence map",
		is_wanted: args.influence_map,
		directory: args.influence_map_directory,
		file: args.influence_map_file,
		make: ({ influence_graph }) => ({
			graph: influence_graph(args.influence_map_accuracy),
			legend:
				"A green arrow leads to what a rule helps, a red line to what it hinders",
		}),
	},
	{
		name: "the flow of information",
		is_wanted: args.ode_flow,
		directory: "",
		file: args.flow_file,
		make: ({ reports }) => ({
			graph: reports.ode_flow(),
			legend:
				"An arrow leads to a site that another one has a say in, a dashed arrow along a bond",
		}),
	},
];

/** Bonds by which chains can grow without end stand out, if the user wants to know them. */
function contact_map(
	{ results }: Export.t,
	{ contact_map_accuracy: accuracy, potential_cycles }: Get_option.t,
): Graph_file.t {
	const agents = Contact_map_layout.read(results.get_contact_map(accuracy).map);
	const chains = potential_cycles
		? results.get_polymers(accuracy, accuracy).map
		: [];
	// An end is written `site.agent` and the two ends of a link are joined by a comma, so a bond
	// from x of A to y of B is kept as `x.A,y.B`. Without the option the set is empty and no bond
	// stands out.
	const ends = new Set(
		chains
			.flat()
			.map((link) => link.map((end) => key(end.agent, end.site_name)).join()),
	);
	// The layout refers to agents and sites by number, while the chains use names, so ends are put
	// in the same `site.agent` form before they are compared.
	const name = ({ agent, site }: Contact_map_layout.end): string =>
		key(agents[agent].name, agents[agent].sites[site].name);
	return {
		graph: Contact_map_file.graph(agents),
		// A chain may run through a bond against the direction in which the layout holds it, hence
		// the look-up in both orders.
		print_dot: (header, sink) =>
			Contact_map_file.print_dot(
				agents,
				({ from, to }) =>
					ends.has([from, to].map(name).join()) ||
					ends.has([to, from].map(name).join()),
				header,
				sink,
			),
		print_html: (sink) => Contact_map_page.print_html(agents, sink),
	};
}

const key = (agent: string, site: string): string => `${site}.${agent}`;
