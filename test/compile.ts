import * as LDuvov_compiler from "../core/compiler/lDuvov_compiler.ts";
import * as Mistakes from "../core/compiler/mistakes.ts";
import * as NamedDecls from "../core/dataStructures/namedDecls.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Cst from "../core/grammar/cst.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";
import type * as LDuvov from "../core/terms/lDuvov.ts";
import * as Rule_printer from "../core/terms/rule_printer.ts";

export type compiled = LDuvov_compiler.compiled & {
	/** What the compiler warned of. */
	readonly warnings: readonly string[];
};

/** A model with its names looked up; its mistakes are thrown. */
export function compile(
	text: string,
	{
		syntax_version = "V4" as Ast.syntax_version,
		overwrites = [] as LDuvov_compiler.overwrites,
	} = {},
): compiled {
	const { statements, errors } = Kparser4.model(text, "model");
	if (errors.length > 0) throw errors[0];
	const warnings: string[] = [];
	const compiled = LDuvov_compiler.compil_of_ast(
		Cst.append_to_compil(Ast.empty_compil, statements),
		(_, message) => warnings.push(message),
		syntax_version,
		overwrites,
	);
	Mistakes.refuse(compiled.mistakes);
	return { ...compiled, warnings };
}

/** How the rules of a model are printed. */
export const names = (
	{ scope, tokens, model }: compiled,
	no_counters = false,
): Rule_printer.names => ({
	...scope,
	no_counters,
	token: (token) => NamedDecls.elt_name(tokens, token),
	variable: (variable) => `'${model.variables[variable][0][0]}'`,
});

export const rules = ({ model }: compiled): readonly LDuvov.rule[] =>
	model.rules.map(({ rule: [rule] }) => rule);

/** The rules of a model in edit notation, without their labels. */
export const print_rules = (compiled: compiled): readonly string[] =>
	rules(compiled).map((rule) =>
		Rule_printer.print_rule(names(compiled), true, rule),
	);
