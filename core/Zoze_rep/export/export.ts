/** All results about one model. Each is computed when it is first asked for, and kept. */
import type * as Analyser_requests from "../../api/analyser_requests.ts";
import type * as Public_data from "../../api/public_data.ts";
import * as Exception from "../../error_handlers/exception.ts";
import type * as Ast from "../../grammar/ast.ts";
import type * as Graph_loggers_sig from "../../logging/graph_loggers_sig.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Preprocess from "../frontend/preprocess.ts";
import * as Algebraic_construction from "../influence_map/algebraic_construction.ts";
import * as Bidirectional_influence_map from "../influence_map/bidirectional_influence_map.ts";
import * as Quark from "../influence_map/quark.ts";
import * as Agent_trace from "../reachability_analysis/agent_trace.ts";
import * as Analyzer from "../reachability_analysis/analyzer.ts";
import * as Settings from "../reachability_analysis/settings.ts";
import * as Constraints from "./constraints.ts";
import * as Contact_maps from "./contact_maps.ts";
import * as Influence_maps from "./influence_maps.ts";
import * as Nodes from "./nodes.ts";
import * as Polymers from "./polymers.ts";
import * as Reports from "./reports.ts";

/**
 * Links the stages of the analysis, from reading the model to the finished answers, so that a
 * request runs just the stages it depends on. `create` wraps them in `once` and `by_accuracy`, and
 * the answers draw on the same kept values, which callers must therefore not change. Low accuracy
 * gets contact maps and influence maps without the reachability analysis. The higher contact maps
 * and the high influence map need it and start it when they are first asked for.
 */
export type t = {
	/** Problems of the analysis itself: with one of them, no result can be trusted. */
	readonly context: Exception.context;
	readonly results: Analyser_requests.results;
	readonly reports: Reports.t;
	readonly influence_graph: (
		accuracy: Public_data.accuracy_level,
	) => Graph_loggers_sig.graph;
};

export function create(
	read: () => Ast.parsing_compil,
	settings: Settings.t = Settings.whole,
	syntax_version?: Ast.syntax_version,
): t {
	// Preprocessing receives this object but runs only on demand, so before the first result is
	// asked for it says nothing about the model.
	const context = Exception.create();
	const complex = once(() =>
		Preprocess.complex(context, read(), syntax_version),
	);
	const analysis = once(() => Analyzer.analyse(complex(), settings));
	// Low accuracy takes all that is written in the model as possible and so never calls
	// `analysis`.
	const possible = by_accuracy((accuracy) =>
		accuracy === "low"
			? Contact_maps.written
			: Contact_maps.reached(analysis()),
	);
	const contact_map = by_accuracy((accuracy) =>
		Contact_maps.make(complex().handler, possible(accuracy)),
	);
	// The inner function is itself kept by the outer one, so up to four results are held, one for
	// each pairing of low or higher.
	const polymers = by_accuracy((accuracy_cm) =>
		by_accuracy((accuracy_scc) =>
			Polymers.make(
				complex().handler,
				possible(accuracy_cm),
				accuracy_scc === "low" ? undefined : analysis(),
			),
		),
	);
	const nodes = once(() => Nodes.all(complex()));
	const influences = influence_maps(complex, analysis);
	return {
		context,
		reports: Reports.make(
			complex,
			analysis,
			(accuracy) => influences[accuracy]().map,
		),
		influence_graph: (accuracy) =>
			Influence_maps.graph(nodes(), influences[accuracy]().map),
		results: {
			// The answer repeats the accuracy that was asked for, though medium, high and full
			// share one map.
			get_contact_map: (accuracy = "low") => ({
				accuracy,
				map: contact_map(accuracy),
			}),
			get_pos_of_rules_and_vars: once(() => Nodes.positions(nodes())),
			get_dead_rules: once(() =>
				Analyzer.dead_rules(analysis()).map(Nodes.rule),
			),
			get_dead_agents: once(() =>
				Analyzer.dead_agents(analysis()).map((type) =>
					Nodes.agent_kind(complex().handler, type),
				),
			),
			get_non_weakly_reversible_transitions: once(() =>
				Agent_trace.steps_without_return(analysis()).map(([rule, steps]) => [
					Nodes.rule(rule),
					steps,
				]),
			),
			get_constraints_list: once(() => Constraints.list(analysis())),
			// The map is kept but its text is not: each call writes it anew.
			get_influence_map_raw: (accuracy = "low") =>
				Influence_maps.text(accuracy, nodes(), influences[accuracy]().map),
			get_all_nodes_of_influence_map: (accuracy = "low") => ({
				accuracy,
				map: { nodes: nodes() },
			}),
			// Without an origin the first node is taken, and an origin that the model doesn't have
			// throws. In a model without nodes `place` still gives 0 for a missing origin, and
			// `around` then refuses.
			get_local_influence_map: (accuracy = "low", fwd, bwd, total, origin) => ({
				accuracy,
				total,
				fwd,
				bwd,
				...Influence_maps.around(
					nodes(),
					influences[accuracy](),
					Nodes.place(nodes(), origin),
					{ fwd, bwd, total },
				),
			}),
			get_default_node: () => nodes()[0],
			// Steps wrap round at both ends. Among three nodes, (2 + 1) % 3 is 0; backwards, (0 -
			// 1) % 3 is -1, which `at` takes as the last node.
			get_next_node: (node) => Nodes.beside(nodes(), node, 1),
			get_previous_node: (node) => Nodes.beside(nodes(), node, -1),
			get_polymers: (accuracy_cm = "low", accuracy_scc = "low") => ({
				accuracy_cm,
				accuracy_scc,
				map: polymers(accuracy_cm)(accuracy_scc),
			}),
		},
	};
}

function influence_maps(
	complex: () => Cctolva_sig.complex,
	analysis: () => Analyzer.t,
): {
	readonly [accuracy in Public_data.accuracy_level]: () => Bidirectional_influence_map.t;
} {
	// Shared by low and medium, which differ only in the test that a pair has to pass. Neither
	// needs the reachability analysis.
	const quarks = once(() => Quark.quarkify(complex(), Quark.may_be_found));
	const low = once(() =>
		Bidirectional_influence_map.make(quarks(), () => true),
	);
	const medium = once(() =>
		Bidirectional_influence_map.make(quarks(), Algebraic_construction.fits),
	);
	// Has quarks of its own, because changes that the analysis rules out are left out before pairs
	// are formed.
	const high = once(() =>
		Bidirectional_influence_map.make(
			Quark.quarkify(
				complex(),
				(change) => Analyzer.may_occur(analysis(), change) !== undefined,
			),
			Algebraic_construction.occurs(analysis()),
		),
	);
	// Full is the same function as high, so both share one kept map.
	return { low, medium, high, full: high };
}

function once<Value>(compute: () => Value): () => Value {
	let value: { readonly known: Value } | undefined;
	return () => {
		// The wrapper object lets a computed `undefined` count as known, where a bare value would
		// be computed again. If `compute` throws, nothing is kept and the next call tries again.
		value ??= { known: compute() };
		return value.known;
	};
}

/** Whatever is above the low accuracy is the same. */
function by_accuracy<Value>(
	compute: (accuracy: "low" | "medium") => Value,
): (accuracy: Public_data.accuracy_level) => Value {
	const low = once(() => compute("low"));
	const higher = once(() => compute("medium"));
	return (accuracy) => (accuracy === "low" ? low() : higher());
}
