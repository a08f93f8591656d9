/** All results about one model. Each is computed when it is first asked for, and kept. */
import type * as Public_data from "../../api/public_data.ts";
import * as Exception from "../../error_handlers/exception.ts";
import type * as Ast from "../../grammar/ast.ts";
import * as Preprocess from "../frontend/preprocess.ts";
import * as Agent_trace from "../reachability_analysis/agent_trace.ts";
import * as Analyzer from "../reachability_analysis/analyzer.ts";
import * as Constraints from "./constraints.ts";
import * as Contact_maps from "./contact_maps.ts";
import * as Nodes from "./nodes.ts";

export type t = {
	/** Problems of the analysis itself: with one of them, no result can be trusted. */
	readonly context: Exception.context;
	readonly results: Public_data.results;
};

export function create(read: () => Ast.parsing_compil): t {
	const context = Exception.create();
	const complex = once(() => Preprocess.complex(context, read()));
	const low_contact_map = once(() =>
		Contact_maps.make(complex().handler, Contact_maps.written),
	);
	const analysis = once(() => Analyzer.analyse(complex()));
	const contact_map = once(() =>
		Contact_maps.make(complex().handler, Contact_maps.reached(analysis())),
	);
	return {
		context,
		results: {
			get_contact_map: (accuracy = "low") => ({
				accuracy,
				map: accuracy === "low" ? low_contact_map() : contact_map(),
			}),
			get_pos_of_rules_and_vars: once(() => Nodes.positions(complex())),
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
		},
	};
}

function once<Value>(compute: () => Value): () => Value {
	let value: { readonly known: Value } | undefined;
	return () => {
		value ??= { known: compute() };
		return value.known;
	};
}
