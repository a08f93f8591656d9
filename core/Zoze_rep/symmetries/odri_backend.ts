/**
 * What a compiled model is made of, as model text: for whoever writes equations about it.
 * With `no_counters`, each shows the hidden agents that stand for counters.
 */
import type * as Pattern from "../../site_graphs/pattern.ts";
import * as Decompiler from "../../terms/decompiler.ts";
import * as Model from "../../terms/model.ts";
import * as Rule_printer from "../../terms/rule_printer.ts";

export {
	alg_expr,
	decompiled_rule,
	elementary_rule,
	patterns,
} from "../../terms/dezad_uzizovo.ts";
export { print_ast_rule } from "../../terms/model.ts";

/** A species or a pattern, which need not be one of the model's own. */
export const print_cc = (
	model: Model.t,
	pattern: Pattern.cc,
	no_counters = false,
): string =>
	Rule_printer.print_rule_mixture(
		Decompiler.mixture_of_cc(pattern),
		[],
		Model.names(model, no_counters),
		false,
	);
