/** What is told to people who work with files: graphs, and lists of all that is known. */
import * as Public_data from "../../api/public_data.ts";
import type * as Json from "../../dataStructures/json.ts";
import type * as Graph_loggers_sig from "../../logging/graph_loggers_sig.ts";
import * as Ode_fragmentation from "../flow_analysis/ode_fragmentation.ts";
import * as Stochastic_classes from "../flow_analysis/stochastic_classes.ts";
import * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import type * as Handler from "../frontend/handler.ts";
import * as Print_cctolva from "../frontend/print_cctolva.ts";
import * as Print_handler from "../frontend/print_handler.ts";
import * as Site_graphs from "../frontend/site_graphs.ts";
import type * as Influence_map from "../influence_map/influence_map.ts";
import * as Print_quarks from "../influence_map/print_quarks.ts";
import * as Quark from "../influence_map/quark.ts";
import type * as Analyzer from "../reachability_analysis/analyzer.ts";
import * as Local_traces from "./local_traces.ts";

/** Each of a list's lines ends with a line feed. */
export type t = {
	/**
	 * What becomes of the agents of each type, through each group of sites that rules use
	 * together. `warn` gets a sentence for each graph that would be too large to look at.
	 */
	readonly local_traces: (
		settings: Local_traces.settings,
		warn: (sentence: string) => void,
	) => readonly Local_traces.titled_graph[];
	/** The sites of an agent that the rules use together, as texts like `A(x{#}, y[#])`. */
	readonly sites_used_together: () => readonly string[];
	/** The same with the numbers of the analysis. */
	readonly stochastic_flow: (sink: Json.sink) => void;
	/** Which sites have a say in what becomes of which others. */
	readonly ode_flow: () => Graph_loggers_sig.graph;
	/** The names that the analysis has numbered, and what may be bound to what. */
	readonly names: (sink: Json.sink) => void;
	/** The rules, variables and mixtures as the analysis sees them. */
	readonly model: (sink: Json.sink) => void;
	/** What each rule and variable tests, and what rules change. */
	readonly quarks: (sink: Json.sink) => void;
	/** What influences what, and through which agents. */
	readonly influences: (
		accuracy: Public_data.accuracy_level,
		sink: Json.sink,
	) => void;
};

export function make(
	complex: () => Cctolva_sig.complex,
	analysis: () => Analyzer.t,
	influences: (accuracy: Public_data.accuracy_level) => Influence_map.t,
): t {
	return {
		local_traces: (settings, warn) =>
			Local_traces.make(analysis(), settings, warn),
		sites_used_together: () => {
			const { handler } = complex();
			return Stochastic_classes.groups(
				Stochastic_classes.stochastic_classes(complex()),
			).map((sites) => print_sites(handler, sites));
		},
		stochastic_flow: (sink) =>
			Stochastic_classes.print(
				complex().handler,
				Stochastic_classes.stochastic_classes(complex()),
				sink,
			),
		ode_flow: () =>
			flow_graph(complex().handler, Ode_fragmentation.scan_rule_set(complex())),
		names: (sink) => Print_handler.print_handler(complex().handler, sink),
		model: (sink) => Print_cctolva.print_compil(complex(), sink),
		quarks: (sink) =>
			Print_quarks.print_quarks(
				Quark.quarkify(complex(), Quark.may_be_found),
				names(complex()),
				sink,
			),
		influences: (accuracy, sink) =>
			Print_quarks.print_influences(
				influences(accuracy),
				names(complex()),
				sink,
			),
	};
}

/** Of the rules, then of the variables. */
const names = ({
	rules,
	variables,
}: Cctolva_sig.complex): readonly string[] => [
	...rules.map(Cctolva_sig.name_of_rule),
	...variables.map(({ label }) => label),
];

/** Sites of one agent, whatever happens there. */
function print_sites(handler: Handler.t, sites: readonly number[]): string {
	const type = handler.sites[sites[0]].agent_type;
	const agent = Site_graphs.agent(
		handler,
		type,
		sites.map((site) => [site, Site_graphs.anything]),
	);
	return Public_data.print_site_graph([agent]);
}

/** Flow along bonds is dashed. */
function flow_graph(
	handler: Handler.t,
	{ internal, external }: Ode_fragmentation.t,
): Graph_loggers_sig.graph {
	const edges = [
		[internal, {}] as const,
		[external, { linestyle: "dashed" }] as const,
	].flatMap(([flow, directives]) =>
		[...flow].flatMap(([from, all]) =>
			[...all].map((to) => ({ from, to, directives })),
		),
	);
	const id = (site: number) => `site ${site}`;
	const sites = new Set(edges.flatMap(({ from, to }) => [from, to]));
	return {
		nodes: [...sites]
			.sort((a, b) => a - b)
			.map((site) => ({
				id: id(site),
				directives: { label: print_sites(handler, [site]) },
			})),
		edges: edges.map(({ from, to, directives }) => ({
			source: id(from),
			target: id(to),
			directives,
		})),
	};
}
