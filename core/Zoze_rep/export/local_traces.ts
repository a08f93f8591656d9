/** What becomes of the agents of a type, as graphs. */
import * as Public_data from "../../api/public_data.ts";
import type * as Graph_loggers_sig from "../../logging/graph_loggers_sig.ts";
import * as Views_bdu from "../abstract_domains/views_bdu.ts";
import * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Site_graphs from "../frontend/site_graphs.ts";
import type * as Analyzer from "../reachability_analysis/analyzer.ts";
import * as Transition_system from "../reachability_analysis/transition_system.ts";

/**
 * Draws how agents move between states, one graph for each group of sites that the transition
 * system delivers. `make` titles each group and passes its system to `graph`, which makes boxes of
 * the states and arrows of the steps, with extra points where agents begin and end. A group
 * without a system yields no graph, only a sentence through `warn`, so the result can be shorter
 * than the list of groups.
 */
export type titled_graph = {
	/** The type and the sites that are looked at, like `A(x{#}, y[#])`. */
	readonly title: string;
	/** The title in characters that every file name may have, without an extension. */
	readonly file_name: string;
	readonly graph: Graph_loggers_sig.graph;
};

export type settings = {
	/** Leaves out sites that a step neither needs nor disturbs, so that far fewer steps remain. */
	readonly use_macrotransitions: boolean;
	/**
	 * If false, arrows carry no label, not even those from the initial mixture.
	 */
	readonly show_rule_names: boolean;
};

export function make(
	analysis: Analyzer.t,
	settings: settings,
	warn: (sentence: string) => void,
): readonly titled_graph[] {
	const { handler } = analysis.complex;
	const advice = settings.use_macrotransitions
		? ""
		: " Macrotransitions need fewer.";
	// `i` counts the groups that are skipped too, so the number in a file name doesn't depend on
	// which other groups were too large.
	return Transition_system.all(analysis, settings.use_macrotransitions).flatMap(
		([group, system], i) => {
			const sites = group.map((site) => [site, Site_graphs.anything] as const);
			// The first site stands for the whole group, which relies on the group having at least
			// one site and all of them belonging to one type.
			const type = handler.sites[group[0]].agent_type;
			const agent = Site_graphs.agent(handler, type, sites);
			const title = Public_data.print_site_graph([agent]);
			if (system === undefined) {
				const most = Transition_system.most_nodes;
				warn(
					`${title} can be in more than ${most} states, too many to draw.${advice}`,
				);
				return [];
			}
			const names = [agent.agent, ...agent.interface.map(({ site }) => site)];
			return [
				{
					title,
					file_name: file_name(names, i),
					graph: graph(analysis, system, settings.show_rule_names),
				},
			];
		},
	);
}

/**
 * The cut comes before the number is added, so the number always survives. Agent A with sites x
 * and y in the third group gives `A_x_y_3`.
 */
const longest_name = 60;

/** The number tells names apart that are long, or differ in capitals only. */
const file_name = (names: readonly string[], number: number): string =>
	`${names.join("_").replace(/\W/g, "_").slice(0, longest_name)}_${number + 1}`;

function graph(
	{ complex, views }: Analyzer.t,
	{ type, nodes, edges, creation, final, subframes }: Transition_system.t,
	show_rule_names: boolean,
): Graph_loggers_sig.graph {
	const { handler, rules } = complex;
	// Only the first row of the set is shown, so a node is expected to stand for a single
	// combination of values.
	const text = (state: number): string => {
		const [row] = Views_bdu.rows(views.sets, state);
		return Public_data.print_site_graph([
			Site_graphs.with_values(handler, type, row),
		]);
	};
	// A cause for which there is no rule at that number is taken as the initial mixture.
	const label = (cause: number): Graph_loggers_sig.directives => {
		if (!show_rule_names) return {};
		const rule = rules[cause];
		return { label: rule ? Cctolva_sig.name_of_rule(rule) : "initial mixture" };
	};
	// The prefixes keep ids apart, since node 5 may need a box, a beginning and an end: `state 5`,
	// `beginning 5` and `end 5`.
	const state = (node: number) => `state ${node}`;
	const beginning = (node: number) => `beginning ${node}`;
	const end = (node: number) => `end ${node}`;
	// Several causes can share a node. Two rules that create state 5 give one point `beginning 5`,
	// because the set drops the repeated id, but still two arrows from it.
	const points = (
		ends: readonly Transition_system.end[],
		id: (node: number) => string,
		directives: Graph_loggers_sig.directives,
	) =>
		[...new Set(ends.map(({ node }) => id(node)))].map((id) => ({
			id,
			directives,
		}));
	// Links from `subframes` have no cause, so they get no label and are dashed to differ from
	// steps.
	return {
		nodes: [
			...points(creation, beginning, {
				label: "beginning",
				color: "palegreen",
			}),
			...points(final, end, { label: "end", color: "grey" }),
			...nodes.map((node) => ({
				id: state(node),
				directives: { label: text(node), shape: "box" } as const,
			})),
		],
		edges: [
			...edges.map(({ from, to, cause }) => ({
				source: state(from),
				target: state(to),
				directives: label(cause),
			})),
			...creation.map(({ node, cause }) => ({
				source: beginning(node),
				target: state(node),
				directives: label(cause),
			})),
			...final.map(({ node, cause }) => ({
				source: state(node),
				target: end(node),
				directives: label(cause),
			})),
			...[...subframes].flatMap(([node, larger]) =>
				larger.map((other) => ({
					source: state(node),
					target: state(other),
					directives: { color: "grey", linestyle: "dashed" } as const,
				})),
			),
		],
	};
}
