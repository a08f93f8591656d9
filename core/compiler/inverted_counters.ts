/**
 * A chain of units shows that a counter is at least some value, never that it is at
 * most one. Where a model needs that, the counter gets a hidden twin that goes the
 * opposite way: "c is at most 2" is "the twin is at least -2".
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Counters_info from "../site_graphs/counters_info.ts";
import * as Signature from "../site_graphs/signature.ts";
import * as Mistakes from "./mistakes.ts";
import type * as Scope from "./scope.ts";

const opposite = (value: number) => Counters_info.translate("opposite", value);

/** A counter's twin, and what values and changes become there. */
export type twin = {
	readonly site: number;
	readonly value: (value: number) => number;
	readonly delta: (delta: number) => number;
};

export function twin(
	scope: Scope.t,
	agent_type: number,
	site: number,
): twin | undefined {
	const twin_site = Signature.inverted_counter(
		scope.signatures,
		agent_type,
		site,
	);
	if (twin_site === undefined) return undefined;
	const { convert_value, convert_delta } = Counters_info.get_conversion_info(
		Counters_info.get_counter_sig(scope, agent_type, twin_site),
	);
	return {
		site: twin_site,
		value: (value) => Counters_info.translate(convert_value, value),
		delta: (delta) => Counters_info.translate(convert_delta, delta),
	};
}

/** By agent and counter: whether an "at most" test asks for the twin. */
type needed = ReadonlyMap<string, ReadonlyMap<string, boolean>>;

/**
 * The counters that need a twin: those that a model tests for "at most", and those
 * that it increases without knowing their value, which have to stop at their
 * maximum.
 */
export function collect(mixtures: Iterable<Ast.mixture>): needed {
	const needed = new Map<string, Map<string, boolean>>();
	for (const mixture of mixtures)
		for (const agent of mixture.flat()) {
			if (agent.kind === "Absent") continue;
			for (const site of agent.sites) {
				if (site.kind === "Port") continue;
				const { counter_name, counter_test, counter_delta } = site.counter;
				const is_tested = counter_test?.[0].kind === "CLTE";
				const may_pass_maximum =
					counter_delta[0] > 0 && counter_test?.[0].kind !== "CEQ";
				if (!is_tested && !may_pass_maximum) continue;
				const counters = needed.get(agent.name[0]) ?? new Map();
				needed.set(agent.name[0], counters);
				const [name] = counter_name;
				counters.set(name, is_tested || counters.get(name) === true);
			}
		}
	return needed;
}

/** The declared agents with the twins behind their own sites. */
export const declare = (
	mistakes: Mistakes.t,
	agents: readonly Ast.agent_sig[],
	needed: needed,
): readonly Ast.agent_sig[] =>
	agents.map((agent) => {
		const counters =
			agent.kind === "Present" ? needed.get(agent.name[0]) : undefined;
		if (agent.kind === "Absent" || counters === undefined) return agent;
		const with_twins = () => ({
			...agent,
			sites: [...agent.sites, ...twins(agent.sites, counters)],
		});
		return Mistakes.attempt(mistakes, agent, with_twins, agent, agent.name[0]);
	});

const twins = (
	sites: readonly Ast.site<Ast.counter_sig>[],
	counters: ReadonlyMap<string, boolean>,
): readonly Ast.site<Ast.counter_sig>[] =>
	sites.flatMap((site): Ast.site<Ast.counter_sig>[] => {
		if (site.kind === "Port") return [];
		const is_tested = counters.get(site.counter.counter_sig_name[0]);
		const { counter_sig_min, counter_sig_max } = site.counter;
		const is_bounded =
			counter_sig_min?.[0] !== undefined && counter_sig_max?.[0] !== undefined;
		if (is_tested === undefined || (!is_tested && !is_bounded)) return [];
		return [{ kind: "Counter", counter: twin_declaration(site.counter) }];
	});

export function twin_declaration(counter: Ast.counter_sig): Ast.counter_sig {
	const { counter_sig_name, counter_sig_min, counter_sig_max } = counter;
	const [name, range] = counter_sig_name;
	const bounds = Counters_info.translate_bounds("opposite", [
		counter_sig_min,
		counter_sig_max,
	]);
	const [min, max] = bounds.map((bound) => {
		if (bound?.[0] === undefined)
			throw new ExceptionDefn.Malformed_Decl(
				`Counter '${name}' needs a least and a greatest value, since it is tested for being at most some value`,
				range,
			);
		return Loc.copy_annot(bound, opposite(bound[0]));
	});
	return {
		counter_sig_name: [Signature.inverted_counter_name(name), range],
		counter_sig_min: min,
		counter_sig_max: max,
		counter_sig_visible: {
			kind: "From_clte_elimination",
			conversion: {
				from_sig_name: counter_sig_name,
				convert_value: "opposite",
				convert_delta: "opposite",
			},
		},
		counter_sig_default: opposite(counter.counter_sig_default),
	};
}
