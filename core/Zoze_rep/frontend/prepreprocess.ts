/** The rules of a syntax tree, one for each direction, all in edit notation. */

import * as Arrow_notation from "../../compiler/arrow_notation.ts";
import * as Rule_compiler from "../../compiler/rule_compiler.ts";
import type * as Scope from "../../compiler/scope.ts";
import * as Loc from "../../dataStructures/loc.ts";
import type * as Ast from "../../grammar/ast.ts";
import * as Ast_mixture from "../../grammar/ast_mixture.ts";
import * as Ast_print from "../../grammar/ast_print.ts";
import type * as Cctolva_sig from "./cctolva_sig.ts";

export type rule = Pick<
	Cctolva_sig.rule,
	"label" | "text" | "position" | "direction"
> & { readonly mixture: Ast.mixture };

/** Those of the text, then those of its interventions. */
export function rules(
	compil: Ast.parsing_compil,
	syntax_version: Ast.syntax_version,
): readonly rule[] {
	// Whoever compiled the model has told its warnings.
	const reading = { warn: () => {}, syntax_version };
	// Without a label, such a rule gets an empty one below, and Cctolva_sig.name_of_rule then
	// falls back on its text.
	const applied = compil.perturbations.flatMap(([{ effect }]) =>
		effect.flatMap((effect): Ast.labelled_rule[] =>
			effect.kind === "APPLY" ? [{ label: undefined, rule: effect.rule }] : [],
		),
	);
	// flatMap keeps the order and puts the reverse of a rule right after its forward direction.
	return [...compil.rules, ...applied].flatMap((rule) =>
		one_way_rules(reading, rule),
	);
}

function one_way_rules(
	reading: Scope.reading,
	{
		label: [label, label_range] = Loc.annot_with_dummy(""),
		rule: [{ rewrite, bidirectional }, range],
	}: Ast.labelled_rule,
): readonly rule[] {
	const { mixture } = Rule_compiler.change_of_rewrite(reading, rewrite);
	// Both directions share this range, which takes in the label and the rule.
	const position = Loc.merge(label_range, range);
	const forward: rule = {
		label,
		text: Ast_print.print_rule_content(false, rewrite),
		position,
		direction: "direct",
		mixture,
	};
	// The reverse text needs two sides to swap, and an Edit rewrite has none, so it yields the
	// forward rule alone.
	if (!bidirectional || rewrite.kind === "Edit") return [forward];
	const { lhs, rm_token, rhs, add_token } = rewrite;
	// The tokens change places along with the sides: what the forward rule adds, the reverse
	// removes. The reverse mixture is derived from the one compiled above, not from the swapped
	// sides. An empty label stays empty, so that the reverse is named by its own text too.
	return [
		forward,
		{
			label: label === "" ? "" : Ast_mixture.reverse_label(label),
			text: Ast_print.print_rule_content(false, {
				kind: "Arrow",
				lhs: rhs,
				rm_token: add_token,
				rhs: lhs,
				add_token: rm_token,
			}),
			position,
			direction: "reverse",
			mixture: Arrow_notation.backwards(mixture),
		},
	];
}

/** The mixtures that a run begins with, as rules would create them. */
export const initial_mixtures = ({
	init,
}: Ast.parsing_compil): readonly Ast.mixture[] =>
	init.flatMap(({ content }) =>
		content.kind === "INIT_MIX"
			? [Ast_mixture.marked("Create", Loc.value(content.mixture))]
			: [],
	);
