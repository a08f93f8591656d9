/** Compiled models for tests, without compiled rules; patterns leave no bond open. */
import * as Loc from "../core/dataStructures/loc.ts";
import * as NamedDecls from "../core/dataStructures/namedDecls.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Cst from "../core/grammar/cst.ts";
import * as LDuvov_compiler from "../core/grammar/lDuvov_compiler.ts";
import * as Parser4 from "../core/grammar/parser4.ts";
import type * as Agent from "../core/site_graphs/agent.ts";
import type * as Pattern from "../core/site_graphs/pattern.ts";
import * as Pattern_dag from "../core/site_graphs/pattern_dag.ts";
import * as Pattern_pre_env from "../core/site_graphs/pattern_pre_env.ts";
import * as Alg_dependencies from "../core/terms/alg_dependencies.ts";
import * as Alg_expr from "../core/terms/alg_expr.ts";
import type * as Interventions from "../core/terms/interventions.ts";
import * as LDuvov from "../core/terms/lDuvov.ts";
import type * as Model from "../core/terms/model.ts";
import type * as Primitives from "../core/terms/primitives.ts";

/**
 * The text is parsed and its names are looked up first; after that, expressions and interventions
 * are translated while their patterns gather in one shared pre_env, which is finalized at the end.
 * Only the first parse error is thrown, before any lookup.
 */
export function compiled(text: string): Model.t {
	const { statements, errors } = Parser4.model(text, "model");
	if (errors.length > 0) throw errors[0];
	const { scope, tokens, model } = LDuvov_compiler.compil_of_ast(
		() => {},
		"V4",
		[],
		Cst.append_to_compil(statements, Ast.empty_compil),
	);
	const pre_env = Pattern_pre_env.empty(scope.signatures, scope.counters_info);

	// A count refers to a mixture, which becomes pattern ids here; other references, such as
	// variable numbers, pass through as they are. The ids sit in an outer array of one element, so
	// a mixture of two unconnected agents gives one inner list with two ids.
	const translate = (
		reference: Alg_expr.reference<LDuvov.rule_mixture, number>,
	): Primitives.alg_expr =>
		reference.kind === "Pattern_count"
			? { kind: "Pattern_count", mix: [patterns(pre_env, reference.mix)] }
			: reference;
	const alg = (expr: Loc.annoted<LDuvov.alg_expr>) =>
		Alg_expr.map(translate, expr);
	// An expression left out counts as False, so an intervention written without a repeat gets a
	// constant False one.
	const bool = (expr: Loc.annoted<LDuvov.bool_expr> | undefined) =>
		Alg_expr.map(translate, expr ?? Loc.annot_with_dummy({ kind: "False" }));

	// Variables are referred to by number, and translate leaves those numbers alone, so the
	// declarations must keep the order of model.variables.
	const algs = NamedDecls.create(
		model.variables.map(([name, definition]) => [name, alg(definition)]),
	);
	const observables = model.observables.map(alg);
	const interventions = model.perturbations.map(
		([{ alarm, condition, effect, repeat }]): Interventions.perturbation => ({
			alarm,
			condition: bool(condition),
			effect: effect.map((one) => modification(pre_env, alg, one)),
			repeat: bool(repeat),
			needs_backtrack: false,
		}),
	);
	// This has to follow the three translations above: each of them adds its patterns to pre_env
	// as it runs, and env is built from what has been added.
	const { env } = Pattern_dag.finalize(
		pre_env,
		"No_sharing",
		scope.contact_map,
	);
	return {
		filenames: ["model"],
		domain: env,
		tokens,
		algs,
		observables,
		ast_rules: model.rules,
		rules: [],
		interventions,
		...Alg_dependencies.setup_alg_vars_rev_dep(tokens, algs.decls),
		contact_map: scope.contact_map,
		counters_info: scope.counters_info,
	};
}

/**
 * Turns one looked-up effect into its run-time form. The alg passed in closes over the same
 * pre_env, so patterns counted inside a value or a file name land in the same place as those
 * tracked directly.
 */
function modification(
	pre_env: Pattern_pre_env.t,
	alg: (expr: Loc.annoted<LDuvov.alg_expr>) => Loc.annoted<Primitives.alg_expr>,
	effect: LDuvov_compiler.effect,
): Interventions.modification {
	// Literal pieces are kept and only expressions are translated, so a name made of text, an
	// expression and text stays three pieces in the same order.
	const text = (
		pieces: readonly Primitives.print_piece<LDuvov.rule_mixture, number>[],
	): Primitives.print_expr =>
		pieces.map((piece) =>
			piece.kind === "Text_piece"
				? piece
				: { kind: "Expr_piece", expr: alg(piece.expr) },
		);
	switch (effect.kind) {
		case "PLOTENTRY":
			return { kind: "Plot_entry" };
		case "UPDATE": {
			const [variable] = effect.variable;
			return { kind: "Update", variable, value: alg(effect.value) };
		}
		case "STOP":
			return { kind: "Stop", file: text(effect.file) };
		case "SNAPSHOT":
			return { kind: "Snapshot", raw: effect.raw, file: text(effect.file) };
		case "PRINT": {
			const file = text(effect.file);
			return { kind: "Print", file, text: text(effect.text) };
		}
		case "CFLOW": {
			// Both the on and the off form carry the pattern ids, so these are found before the
			// branch.
			const found = patterns(pre_env, effect.mixture[0]);
			const tracked = { name: undefined, patterns: found };
			return effect.on
				? { kind: "Cflow_on", ...tracked, tests: [] }
				: { kind: "Cflow_off", ...tracked };
		}
		case "DIN":
			return {
				kind: "Flux_on",
				din_kind: effect.din_kind,
				file: text(effect.file),
			};
		case "DINOFF":
			return { kind: "Flux_off", file: text(effect.file) };
		case "SPECIES_OF": {
			const file = text(effect.file);
			const found = patterns(pre_env, effect.mixture[0]);
			return effect.on
				? { kind: "Species_on", file, patterns: found, tests: [] }
				: { kind: "Species_off", file };
		}
		default:
			// Because rules stays empty in these models, an effect of a kind not handled above
			// stops the test instead of being dropped.
			throw new Error(`${effect.kind} needs a compiled rule`);
	}
}

/** One pattern for each group of agents that hang together. */
export function patterns(
	pre_env: Pattern_pre_env.t,
	mixture: LDuvov.rule_mixture,
): Pattern.id[] {
	// The two ends of a bond carry the same number, which is how agents are matched below; a link
	// of another kind gives undefined.
	const bond_at = (agent: LDuvov.rule_agent, site: number) => {
		const [link] = agent.ra_ports[site].link;
		return link.kind === "Bond" ? link.bond : undefined;
	};
	// Holds the agents that are in no group yet. Membership goes by object identity, so two agents
	// written alike remain two entries. An empty mixture skips the loop and gives an empty list.
	const left = new Set(mixture);
	const found: Pattern.id[] = [];
	while (left.size > 0) {
		const work = Pattern_pre_env.begin_new(pre_env);
		// Keeps the node and site where a bond was first met, until its other end turns up.
		const ends = new Map<number, readonly [Agent.t, number]>();
		const [first] = left;
		const group = [first];
		left.delete(first);
		// The group grows while it is walked: agents pushed below are visited by this same loop,
		// so it ends once no bond leads to a further agent.
		for (const agent of group) {
			const node = Pattern_pre_env.new_node(work, agent.ra_type);
			const bonds = new Set<number>();
			agent.ra_ports.forEach(({ link: [link] }, site) => {
				if (link.kind === "SOME" || link.kind === "Bond_type")
					throw new Error("The pattern leaves a bond open");
				if (link.kind === "FREE") Pattern_pre_env.new_free(work, node, site);
				const state = LDuvov.tested_state(agent.ra_ints[site]);
				if (state !== undefined)
					Pattern_pre_env.new_internal_state(work, node, site, state);
				const bond = bond_at(agent, site);
				if (bond === undefined) return;
				bonds.add(bond);
				const end = ends.get(bond);
				// For two agents joined by bond 1, the first visit stores its node and site under
				// 1, and the second finds them and makes the link. Linking on the second visit
				// means both nodes exist by then and the link is made once.
				if (end === undefined) ends.set(bond, [node, site]);
				else Pattern_pre_env.new_link(work, ...end, node, site);
			});
			for (const other of left)
				if (
					other.ra_ports.some((_, site) => bonds.has(bond_at(other, site) ?? 0))
				) {
					// Removing the agent as it joins keeps it from entering the group twice, for
					// example when two bonds lead to it. A Set allows deletion while it is being
					// iterated.
					left.delete(other);
					group.push(other);
				}
		}
		// Each group adds its id even if an equal one is already there, so the list is as long as
		// the number of groups.
		found.push(Pattern_pre_env.finish_new(work).id);
	}
	return found;
}
