/**
 * A compiled model as whoever writes equations about it sees it: species in place of
 * agents, what rules make of them, and one species for all that behave as one.
 */
import type * as Eval from "../../compiler/eval.ts";
import * as Pattern_compiler from "../../compiler/pattern_compiler.ts";
import * as Loc from "../../dataStructures/loc.ts";
import * as NamedDecls from "../../dataStructures/namedDecls.ts";
import * as Renaming from "../../dataStructures/renaming.ts";
import * as Transformations from "../../simulation/transformations.ts";
import * as Edges from "../../site_graphs/edges.ts";
import type * as Matching_agent from "../../site_graphs/matching_agent.ts";
import type * as Pattern from "../../site_graphs/pattern.ts";
import * as Pattern_pre_env from "../../site_graphs/pattern_pre_env.ts";
import * as Decompiler from "../../terms/decompiler.ts";
import * as Model from "../../terms/model.ts";
import * as Pattern_decompiler from "../../terms/pattern_decompiler.ts";
import type * as Primitives from "../../terms/primitives.ts";
import * as Transformation from "../../terms/transformation.ts";
import * as LDuvov_group_action from "./lDuvov_group_action.ts";
import * as Odri_backend from "./odri_backend.ts";
import * as Pattern_group_action from "./pattern_group_action.ts";
import * as Patterns_extra from "./patterns_extra.ts";
import type * as Symmetries_sig from "./symmetries_sig.ts";
import * as Witnesses from "./witnesses.ts";

export type t = {
	readonly model: Model.t;
	readonly initial_state: Model.initial_state;
	readonly rate_convention: Witnesses.rate_convention;
	/** Of sites that nothing tells apart. */
	readonly exchanges: readonly LDuvov_group_action.exchange[];
	/** Has the species that were met so far: equal ones are one value. */
	readonly pre_env: Pattern_pre_env.t;
	/** By member, all classes that were asked for. */
	readonly classes: Map<Pattern.cc, equiv_class>;
};

/** If all agents have their sites exchanged at random, members are met as their weights say. */
type equiv_class = readonly {
	readonly pattern: Pattern.cc;
	readonly weight: number;
}[];

export const get_compil = (
	{ model, initial_state }: Eval.compiled,
	symmetries: readonly Symmetries_sig.site_partition[],
	rate_convention: Witnesses.rate_convention = 0,
): t => ({
	model,
	initial_state,
	rate_convention,
	exchanges: LDuvov_group_action.exchanges(model.domain.signatures, symmetries),
	pre_env: Pattern_pre_env.of_env(model.domain),
	classes: new Map(),
});

// Rates

/** The second one is for agents that hang together already. */
export type mode = "rate" | "unary_rate";

const is_zero = ([expr]: Loc.annoted<Primitives.alg_expr>): boolean =>
	expr.kind === "Const" && Number(expr.value.value) === 0;

export const valid_modes = ({
	rate,
	unary_rate,
}: Primitives.elementary_rule): readonly mode[] => [
	...(is_zero(rate) ? [] : (["rate"] as const)),
	...(unary_rate === undefined || is_zero(unary_rate.rate)
		? []
		: (["unary_rate"] as const)),
];

/** In so many ways, by the setting for rates, the rule is found at one place. */
export function divide_rule_rate_by(
	{ model, rate_convention }: t,
	{ syntactic_rule }: Primitives.elementary_rule,
): bigint {
	const { rule } = Model.get_ast_rule_with_label(model, syntactic_rule);
	return Witnesses.divide_rule_rate_by(
		Patterns_extra.of_rule(model.domain.signatures, Loc.value(rule)),
		rate_convention,
	);
}

// Names

export const string_of_var_id = ({ model }: t, variable: number): string =>
	NamedDecls.elt_name(model.algs, variable);

/** The same for rules that come from one of the model text and have the same rate. */
export function rate_name(
	{ model }: t,
	{ syntactic_rule, unary_rate }: Primitives.elementary_rule,
	mode: mode,
): string {
	const [written] = Model.get_ast_rule_with_label(model, syntactic_rule).rule;
	// Where an open bond holds all agents together, the other rate has become the only one.
	const is_unary =
		mode === "unary_rate" ||
		(written.unary_rate !== undefined && unary_rate === undefined);
	return (
		Odri_backend.print_ast_rule(model, syntactic_rule) +
		(is_unary ? " (within a complex)" : "")
	);
}

export const get_obs_titles = ({ model }: t): readonly string[] =>
	model.observables.map(([expr]) => Odri_backend.alg_expr(model, expr));

export const print_chemical_species = (
	{ model }: t,
	species: Pattern.cc,
): string => Odri_backend.print_cc(model, species);

// Species

export const connected_components_of_mixture = (
	{ model, pre_env }: t,
	edges: Edges.t,
): readonly Pattern.cc[] =>
	Pattern_decompiler.patterns_of_mixture(model.contact_map, pre_env, edges);

/** Also those of which there are no copies at first. */
export const species_of_initial_state = (compil: t): readonly Pattern.cc[] => [
	...new Set(
		compil.initial_state.flatMap(([, rule]) => {
			const edges = Edges.empty(false);
			apply_sigs(compil, rule, () => undefined, edges);
			return connected_components_of_mixture(compil, edges);
		}),
	),
];

/** All that exchanges make of a species or a pattern. */
export function equiv_class_of_pattern(
	{ model, pre_env, exchanges, classes }: t,
	pattern: Pattern.cc,
): equiv_class {
	const known = classes.get(pattern);
	if (known !== undefined) return known;
	const { contact_map, domain } = model;
	const found = Pattern_group_action.equiv_class(
		Patterns_extra.of_mixture(
			domain.signatures,
			Decompiler.mixture_of_cc(pattern),
		),
		exchanges,
	).map(({ agents, weight }) => {
		const [[id]] = Pattern_compiler.pattern_count(
			{ pre_env, contact_map },
			Patterns_extra.to_mixture(domain.signatures, agents),
		).combinations;
		return { pattern: pre_env.patterns[id].content, weight };
	});
	for (const member of found) classes.set(member.pattern, found);
	return found;
}

/** The same one for all species of a class. */
export const get_representative = (
	compil: t,
	species: Pattern.cc,
): Pattern.cc => equiv_class_of_pattern(compil, species)[0].pattern;

// Rules

/** Adds a species to the mixture. Its nodes get their numbers and the answer added up. */
export function add_fully_specified_to_graph(
	{ model }: t,
	edges: Edges.t,
	species: Pattern.cc,
): number {
	const first = edges.next_id;
	for (const one of Transformation.fully_specified_pattern_to_pos(species))
		Transformations.apply_concrete_positive_transf(
			edges,
			model.domain.signatures,
			Transformation.map_agent(one, ({ id, type }) => ({
				id: first + id,
				type,
			})),
		);
	return first;
}

/**
 * A mixture of one species for each pattern of a rule, and where the rule finds its agents
 * there if each pattern lies in its species as the embedding says.
 */
export function disjoint_union_sigs(
	compil: t,
	found: readonly {
		readonly species: Pattern.cc;
		readonly embedding: Renaming.t;
	}[],
): { readonly edges: Edges.t; readonly instance: Matching_agent.instance } {
	const edges = Edges.empty(false);
	const firsts = found.map(({ species }) =>
		add_fully_specified_to_graph(compil, edges, species),
	);
	return {
		edges,
		instance: (agent) =>
			agent.kind === "Existing"
				? firsts[agent.component] +
					Renaming.apply(found[agent.component].embedding, agent.agent.id)
				: undefined,
	};
}

export const apply_sigs = (
	{ model }: t,
	rule: Primitives.elementary_rule,
	instance: Matching_agent.instance,
	edges: Edges.t,
): void =>
	Transformations.apply_rule(edges, model.domain.signatures, rule, instance);
