/**
 * Rules that give the value of a counter a name for their rates. Such a rule stands
 * for one rule for each value that the counter may have.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import type * as Scope from "./scope.ts";

/** The values of the named counters in one of the rules. */
type bindings = ReadonlyMap<string, number>;

type alternative = {
	readonly mixture: Ast.mixture;
	/** The rate with the values in place of the names. */
	readonly update_rate: (rate: Ast.rate) => Ast.rate;
};

/** A counter whose value has a name, and the values that it may have. */
type variable = {
	readonly test: Loc.annoted<Ast.counter_test>;
	readonly name: string;
	readonly values: readonly number[];
	readonly min: number;
};

/** Beyond this many units in all its chains a rule is taken for a slip of the pen. */
const most_units = 1_000_000;

/**
 * The rules that a rule in edit notation stands for: none, with a warning, where
 * some counter has no value that the rule could change.
 */
export function split_for_each_counter_var_val(
	warn: Scope.warning,
	agents: readonly Ast.agent_sig[],
	mixture: Ast.mixture,
): readonly alternative[] {
	const variables = counter_variables(agents, mixture);
	if (variables.length === 0) return [{ mixture, update_rate: (rate) => rate }];
	let count = 1;
	let units = 0;
	for (const { values, min, test } of variables) {
		if (values.length === 0)
			warn(
				test[1],
				"The rule is left out: it would move the counter beyond its bounds from every value",
			);
		const length = values.reduce((sum, value) => sum + value - min + 1, 0);
		units = units * values.length + length * count;
		count *= values.length;
		if (units > most_units)
			throw new ExceptionDefn.Malformed_Decl(
				"The counter has too many values for a rule that names them",
				test[1],
			);
	}
	const names = variables.map(({ name }) => name);
	const ambiguous = new Set(
		names.filter((name, i) => names.indexOf(name) !== i),
	);
	const alternatives: alternative[] = [];
	for (let number = 0; number < count; number++) {
		const bindings = new Map<string, number>();
		const tests = new Map<Ast.counter["counter_test"], number>();
		let rest = number;
		for (const { name, test, values } of variables.toReversed()) {
			const value = values[rest % values.length];
			rest = Math.floor(rest / values.length);
			bindings.set(name, value);
			tests.set(test, value);
		}
		alternatives.push({
			mixture: with_values(tests, mixture),
			update_rate: (rate) => update_rate(bindings, ambiguous, rate),
		});
	}
	return alternatives;
}

function counter_variables(
	agents: readonly Ast.agent_sig[],
	mixture: Ast.mixture,
): readonly variable[] {
	const variables: variable[] = [];
	for (const agent of mixture.flat()) {
		if (agent.kind === "Absent") continue;
		for (const site of agent.sites) {
			if (site.kind === "Port" || !site.counter.counter_test) continue;
			const { counter_name, counter_test: test, counter_delta } = site.counter;
			if (test[0].kind !== "CVAR") continue;
			const declared = declaration(agents, agent.name[0], counter_name[0]);
			// What is not declared is refused where names are looked up.
			if (declared === undefined) continue;
			const min = declared.counter_sig_min?.[0];
			const max = declared.counter_sig_max?.[0];
			if (min === undefined || max === undefined)
				throw new ExceptionDefn.Malformed_Decl(
					`Counter '${counter_name[0]}' needs a least and a greatest value for its value to be named`,
					test[1],
				);
			const values: number[] = [];
			const [delta] = counter_delta;
			const last = Math.min(max, max - delta, min + most_units);
			for (let value = Math.max(min, min - delta); value <= last; value++)
				values.push(value);
			variables.push({ test, name: test[0].name, values, min });
		}
	}
	return variables;
}

function declaration(
	agents: readonly Ast.agent_sig[],
	agent_name: string,
	counter_name: string,
): Ast.counter_sig | undefined {
	for (const agent of agents)
		if (agent.kind === "Present" && agent.name[0] === agent_name)
			for (const site of agent.sites)
				if (
					site.kind === "Counter" &&
					site.counter.counter_sig_name[0] === counter_name
				)
					return site.counter;
	return undefined;
}

const with_values = (
	values: ReadonlyMap<Ast.counter["counter_test"], number>,
	mixture: Ast.mixture,
): Ast.mixture =>
	mixture.map((group) =>
		group.map((agent) =>
			agent.kind === "Absent"
				? agent
				: {
						...agent,
						sites: agent.sites.map((site): Ast.site<Ast.counter> => {
							if (site.kind === "Port") return site;
							const { counter_test } = site.counter;
							const value = values.get(counter_test);
							if (counter_test === undefined || value === undefined)
								return site;
							const test = { kind: "CEQ", value } as const;
							return {
								kind: "Counter",
								counter: {
									...site.counter,
									counter_test: Loc.copy_annot(counter_test, test),
								},
							};
						}),
					},
		),
	);

const update_rate = (
	bindings: bindings,
	ambiguous: ReadonlySet<string>,
	rate: Ast.rate,
): Ast.rate =>
	Alg_expr.map<Ast.mixture, string, Ast.mixture, string>(
		rate,
		(reference, range) => {
			if (reference.kind === "Pattern_count") return reference;
			const value = bindings.get(reference.id);
			if (value === undefined) return reference;
			if (ambiguous.has(reference.id))
				throw new ExceptionDefn.Malformed_Decl(
					`'${reference.id}' is the value of more than one counter`,
					range,
				);
			return { kind: "Const", value: Nbr.I(value) };
		},
	);
