/** What has to be looked at again when something changes that expressions read. */
import * as DepSet from "../dataStructures/depSet.ts";
import * as Failure from "../dataStructures/failure.ts";
import type * as NamedDecls from "../dataStructures/namedDecls.ts";
import type * as Operator from "../dataStructures/operator.ts";
import * as Alg_expr from "./alg_expr.ts";

/**
 * What has to be computed again when something changes: the time, the number of
 * events, a token, a variable. Only what reads it itself is listed, not what
 * reads it through a variable.
 */
export type t = {
	readonly dependencies_in_time: DepSet.t;
	readonly dependencies_in_event: DepSet.t;
	readonly tokens_reverse_dependencies: readonly DepSet.t[];
	readonly algs_reverse_dependencies: readonly DepSet.t[];
};

/** While a model is compiled. */
export type growing = {
	readonly dependencies_in_time: Operator.rev_dep[];
	readonly dependencies_in_event: Operator.rev_dep[];
	readonly tokens_reverse_dependencies: readonly Operator.rev_dep[][];
	readonly algs_reverse_dependencies: readonly Operator.rev_dep[][];
};

/** Notes that `reader` reads what the expression names. */
export function add_dep<mix>(
	dependencies: growing,
	reader: Operator.rev_dep,
	expr: Alg_expr.annoted_either<mix, number>,
): void {
	const add_to = (sets: readonly Operator.rev_dep[][], id: number) =>
		DepSet.insert(Failure.element(sets, id, "add_dep"), reader);
	for (const [node] of Alg_expr.parts(expr))
		if (node.kind === "Alg_var")
			add_to(dependencies.algs_reverse_dependencies, node.id);
		else if (node.kind === "Token_value")
			add_to(dependencies.tokens_reverse_dependencies, node.id);
		else if (node.kind === "State")
			switch (node.op) {
				case "TIME_VAR":
					DepSet.insert(dependencies.dependencies_in_time, reader);
					break;
				case "CPUTIME":
				case "EVENT_VAR":
				case "NULL_EVENT_VAR":
					DepSet.insert(dependencies.dependencies_in_event, reader);
			}
}

/** What the variables read. */
export function setup_alg_vars_rev_dep<mix>(
	tokens: NamedDecls.t<unknown>,
	variables: Alg_expr.variables<mix, number>,
): growing {
	const dependencies: growing = {
		dependencies_in_time: [],
		dependencies_in_event: [],
		tokens_reverse_dependencies: tokens.decls.map(() => []),
		algs_reverse_dependencies: variables.map(() => []),
	};
	variables.forEach(([, definition], id) => {
		add_dep(dependencies, { kind: "ALG", id }, definition);
	});
	return dependencies;
}

/** The variables whose value changes with the time alone. */
function variables_in_time(dependencies: t): ReadonlySet<number> {
	const found = new Set<number>();
	const add = (readers: DepSet.t) => {
		for (const { kind, id } of readers) if (kind === "ALG") found.add(id);
	};
	add(dependencies.dependencies_in_time);
	// The loop also visits what is added on the way.
	for (const id of found) add(dependencies.algs_reverse_dependencies[id]);
	return found;
}

/** The rules and interventions that read the time, themselves or through variables. */
export function readers_in_time(dependencies: t): readonly Operator.rev_dep[] {
	let readers = dependencies.dependencies_in_time;
	for (const id of variables_in_time(dependencies))
		readers = DepSet.union(readers, dependencies.algs_reverse_dependencies[id]);
	return readers.filter(({ kind }) => kind !== "ALG");
}

/**
 * Whether the value changes as the run goes on, whatever happens in the mixture.
 * The number of events counts only without `only_time`, and only where the
 * expression itself reads it.
 */
export function has_progress_dep<mix>(
	dependencies: t,
	only_time: boolean,
	expr: Alg_expr.annoted_either<mix, number>,
): boolean {
	let moving: ReadonlySet<number> | undefined;
	for (const [node] of Alg_expr.parts(expr)) {
		if (node.kind === "State") {
			if (node.op === "TIME_VAR") return true;
			if (node.op === "EVENT_VAR" && !only_time) return true;
		} else if (node.kind === "Alg_var") {
			moving ??= variables_in_time(dependencies);
			if (moving.has(node.id)) return true;
		}
	}
	return false;
}

/**
 * Whether the condition asks for one point in time. The clock jumps from event to
 * event, so without an alarm it would never hold.
 */
export function has_time_equality<mix>(
	dependencies: t,
	condition: Alg_expr.annoted_bool<mix, number>,
): boolean {
	for (const [node] of Alg_expr.parts<mix, number>(condition))
		if (
			node.kind === "Compare" &&
			node.op === "EQUAL" &&
			(has_progress_dep(dependencies, true, node.left) ||
				has_progress_dep(dependencies, true, node.right))
		)
			return true;
	return false;
}
