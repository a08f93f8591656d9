/**
 * What a compiled model is made of, as model text: for whoever writes equations about it.
 * With `no_counters`, each shows the hidden agents that stand for counters.
 */
export { print_cc } from "../../site_graphs/pattern_printer.ts";
export {
	alg_expr,
	decompiled_rule,
	elementary_rule,
	patterns,
} from "../../terms/dezad_uzizovo.ts";
export { print_ast_rule } from "../../terms/model.ts";
