/**
 * A model whose names have been looked up, with what its text says of runs. It may
 * come from files or from a syntax tree that was sent. `Eval` makes it ready to run.
 */
import type * as Ast from "../grammar/ast.ts";
import * as Ast_print from "../grammar/ast_print.ts";
import * as Configuration from "../terms/configuration.ts";
import * as Model from "../terms/model.ts";
import * as LDuvov_compiler from "./lDuvov_compiler.ts";
import * as Mistakes from "./mistakes.ts";
import type * as Scope from "./scope.ts";

export type t = LDuvov_compiler.compiled & {
	readonly configurations: readonly Configuration.declaration[];
	/** The observables as the model text has them. */
	readonly legend: readonly string[];
};

export function of_ast(
	ast: Ast.parsing_compil,
	warn: Scope.warning,
	syntax_version: Ast.syntax_version = "V4",
	overwrites: LDuvov_compiler.overwrites = [],
): t {
	const compiled = LDuvov_compiler.compil_of_ast(
		ast,
		warn,
		syntax_version,
		overwrites,
	);
	return {
		...compiled,
		configurations: Mistakes.each(
			compiled.mistakes,
			ast.configurations,
			(declaration) => {
				Configuration.parse([declaration]);
				return declaration;
			},
		),
		legend: Model.plotted(ast.observables).map(Ast_print.print_expr),
	};
}
