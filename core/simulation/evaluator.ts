/**
 * Effects and conditions that are typed while a run is paused. They are compiled
 * against the running model; what can't be is refused before anything has changed.
 */

import * as Bonds from "../compiler/bonds.ts";
import * as Compiled_interventions from "../compiler/compiled_interventions.ts";
import * as Compiled_rules from "../compiler/compiled_rules.ts";
import * as Expression_compiler from "../compiler/expression_compiler.ts";
import * as LDuvov_compiler from "../compiler/lDuvov_compiler.ts";
import * as Mistakes from "../compiler/mistakes.ts";
import * as Scope from "../compiler/scope.ts";
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Renaming from "../dataStructures/renaming.ts";
import type * as Ast from "../grammar/ast.ts";
import type * as Agent from "../site_graphs/agent.ts";
import * as Edges from "../site_graphs/edges.ts";
import * as Matching from "../site_graphs/matching.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Pattern_dag from "../site_graphs/pattern_dag.ts";
import * as Pattern_pre_env from "../site_graphs/pattern_pre_env.ts";
import * as Alg_dependencies from "../terms/alg_dependencies.ts";
import * as Interventions from "../terms/interventions.ts";
import type * as Model from "../terms/model.ts";
import * as Primitives from "../terms/primitives.ts";
import type * as Transformation from "../terms/transformation.ts";
import * as Graph_state from "./graph_state.ts";
import * as State_interpreter from "./state_interpreter.ts";
import * as Transformations from "./transformations.ts";

/**
 * Performs the effects at once, all or none. Answers those that have taken place, as
 * compiled, and whether they end the run.
 */
export function do_interactive_directives(
	run: State_interpreter.t,
	effects: readonly Ast.modif_expr[],
): {
	readonly effects: readonly Interventions.modification[];
	readonly is_stopped: boolean;
} {
	const { model } = run.graph;
	const context = typing(run);
	const scope = scope_of(context, model);
	const mistakes = Mistakes.none();
	const translated = Mistakes.each(mistakes, effects, (effect) =>
		LDuvov_compiler.modif_expr_of_ast(scope, effect),
	);
	Bonds.refuse_new_links(model.contact_map, scope.contact_map);
	const labelled = Compiled_interventions.find_labelled(
		model.ast_rules,
		(label) => counted_by(model, label),
	);
	const all = Mistakes.each(mistakes, translated, (effect) =>
		Compiled_interventions.effects_of_modifs(context, labelled, [effect]),
	).flat();
	Mistakes.refuse(mistakes);
	// What comes after the end of the run never takes place.
	const end = all.findIndex(({ kind }) => kind === "Stop");
	const compiled = end === -1 ? all : all.slice(0, end + 1);
	if (compiled.length === 0) return { effects: compiled, is_stopped: false };
	keep_instances(
		run,
		context.pre_env,
		compiled.flatMap(Interventions.extract_connected_components_m),
	);
	const is_stopped = State_interpreter.do_modifications(run, compiled);
	return { effects: compiled, is_stopped };
}

/** The condition, ready to be looked at after every event. */
export function get_pause_criteria(
	run: State_interpreter.t,
	condition: Loc.annoted<Ast.bool_expr>,
): Primitives.bool_expr {
	const { model } = run.graph;
	const context = typing(run);
	const compiled = Compiled_rules.compile_bool(
		context,
		Expression_compiler.bool_expr_of_ast(scope_of(context, model), condition),
	);
	if (Alg_dependencies.has_time_equality(model, compiled))
		throw new ExceptionDefn.Malformed_Decl(
			"[T] can only be used in inequalities",
			Loc.range_of(condition),
		);
	keep_instances(
		run,
		context.pre_env,
		Primitives.extract_connected_components(compiled),
	);
	return Loc.value(compiled);
}

// Against the running model

const typing = ({
	graph: { model, outputs },
}: State_interpreter.t): Compiled_rules.context => ({
	pre_env: Pattern_pre_env.of_env(model.domain),
	contact_map: model.contact_map,
	warn: Scope.reported(outputs),
});

/** Whatever the model is written in, the user types the newer syntax. */
const scope_of = ({ warn }: Compiled_rules.context, model: Model.t) =>
	Scope.of_model(warn, "V4", model);

function counted_by(
	{ algs }: Model.t,
	label: string,
): ReturnType<Compiled_interventions.labelled> {
	const id = algs.finder.get(label);
	const definition = id === undefined ? id : algs.decls[id][1][0];
	return definition?.kind === "Pattern_count" ? [definition.mix.written] : [];
}

/** From now on the run keeps the instances of these patterns. */
function keep_instances(
	{ graph, settings: { sharing } }: State_interpreter.t,
	pre_env: Pattern_pre_env.t,
	patterns: readonly Pattern.id[],
): void {
	const { domain, contact_map } = graph.model;
	const is_kept = (id: Pattern.id) => domain.dag[id]?.roots !== undefined;
	if (patterns.every(is_kept)) return;
	const { env } = Pattern_dag.finalize(pre_env, sharing, contact_map);
	for (const pattern of patterns)
		Graph_state.incorporate_extra_pattern(graph, env, pattern);
}

// Patterns within patterns

/** An instance of a pattern of the model. */
type embedding = {
	readonly pattern: Pattern.id;
	/** The agent under each node. */
	readonly agents: Renaming.t | undefined;
};

/** Every instance in a mixture that is made by these changes alone. */
export function find_all_embeddings(
	{ domain: env }: Model.t,
	transformations: readonly Transformation.t<Agent.t>[],
): readonly embedding[] {
	const edges = Edges.empty(false);
	const made: Agent.t[] = [];
	for (const one of transformations) {
		if (one.kind === "Agent") made.push(one.agent);
		Transformations.apply_concrete_positive_transf(edges, env.signatures, one);
	}
	const matcher = Matching.compile(env);
	return env.dag.flatMap((_, pattern) =>
		made
			.filter((agent) => Matching.is_root_of(matcher, edges, agent, pattern))
			.map(({ id }) => ({
				pattern,
				agents: Matching.reconstruct_renaming(matcher, edges, pattern, id),
			})),
	);
}
