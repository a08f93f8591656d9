/** All results about one model. Each is computed when it is first asked for, and kept. */
import type * as Public_data from "../../api/public_data.ts";
import * as LDuvov_compiler from "../../compiler/lDuvov_compiler.ts";
import * as Mistakes from "../../compiler/mistakes.ts";
import * as Exception from "../../error_handlers/exception.ts";
import type * as Ast from "../../grammar/ast.ts";
import * as Preprocess from "../frontend/preprocess.ts";
import * as Agent_trace from "../reachability_analysis/agent_trace.ts";
import * as Analyzer from "../reachability_analysis/analyzer.ts";
import * as Symmetries from "../symmetries/symmetries.ts";
import type * as Symmetries_sig from "../symmetries/symmetries_sig.ts";
import type * as Symmetry_interface from "../symmetries/symmetry_interface.ts";
import * as Constraints from "./constraints.ts";
import * as Contact_maps from "./contact_maps.ts";
import * as Nodes from "./nodes.ts";

export type t = {
	/** Problems of the analysis itself: with one of them, no result can be trusted. */
	readonly context: Exception.context;
	readonly results: Public_data.results;
	/** The sites that nothing tells apart; `Symmetries_sig.print` writes them. */
	readonly get_symmetric_sites: (
		accuracy?: Public_data.accuracy_level,
		rate_convention?: Symmetry_interface.rate_convention,
	) => readonly Symmetries_sig.site_partition[];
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
	const get_contact_map = (accuracy: Public_data.accuracy_level = "low") => ({
		accuracy,
		map: accuracy === "low" ? low_contact_map() : contact_map(),
	});
	return {
		context,
		get_symmetric_sites: (accuracy, rate_convention) =>
			Symmetries.detect_symmetries(
				compiled(read()),
				get_contact_map(accuracy).map,
				rate_convention,
			),
		results: {
			get_contact_map,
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

/** With numbers in place of names. */
function compiled(compil: Ast.parsing_compil): LDuvov_compiler.compiled {
	const compiled = LDuvov_compiler.compil_of_ast(() => {}, "V4", [], compil);
	Mistakes.refuse(compiled.mistakes, compil.filenames);
	return compiled;
}

function once<Value>(compute: () => Value): () => Value {
	let value: { readonly known: Value } | undefined;
	return () => {
		value ??= { known: compute() };
		return value.known;
	};
}
