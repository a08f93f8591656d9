/**
 * Counters as the simulator knows them: chains of a hidden agent, the units. A
 * counter at its minimum is one unit long, and one longer for each 1 above it. The
 * first unit hangs at the counted site, each further one at the unit before it, and
 * the last one has a free end. A test for a value is a chain of that length, closed
 * for "equal" and open for "at least"; a change adds or removes units in front.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import type * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Counters_info from "../site_graphs/counters_info.ts";
import type * as Raw_mixture from "../site_graphs/raw_mixture.ts";
import * as Signature from "../site_graphs/signature.ts";
import * as LDuvov from "../terms/lDuvov.ts";
import * as Inverted_counters from "./inverted_counters.ts";
import * as Malformed_rule from "./malformed_rule.ts";
import type * as Scope from "./scope.ts";

/** What the mixture has to show at a counted site, and how the counter changes. */
type chain = {
	readonly site: number;
	readonly units: number;
	readonly is_exact: boolean;
	readonly delta: number;
	readonly range: Loc.t;
};

/** An agent whose counters are not yet among its sites. */
export type counted<agent> = {
	readonly agent: agent;
	readonly counters: readonly chain[];
};

export type agents = {
	readonly mixture: LDuvov.rule_mixture;
	readonly created: Raw_mixture.t;
};

type written = readonly (readonly [site: number, counter: Ast.counter])[];

// From values to lengths

/** Nobody counts as far as this on purpose, and the memory has an end. */
const longest_chain = 1_000_000;

type declaration = {
	readonly title: string;
	readonly min: number;
	readonly max: number;
	readonly default: Loc.annoted<number>;
};

function declaration(
	scope: Scope.t,
	agent_type: number,
	site: number,
): declaration {
	const counter = Counters_info.get_counter_sig(scope, agent_type, site);
	const { counter_sig_visible, counter_sig_min, counter_sig_max } = counter;
	const [name, range] =
		counter_sig_visible.kind === "From_original_ast"
			? counter.counter_sig_name
			: counter_sig_visible.conversion.from_sig_name;
	const title = `counter '${name}' of agent '${Signature.print_agent(scope.signatures, agent_type)}'`;
	const min = counter_sig_min?.[0];
	if (min === undefined)
		throw new ExceptionDefn.Malformed_Decl(
			`The ${title} can't be used without a least value`,
			range,
		);
	return {
		title,
		min,
		max: counter_sig_max?.[0] ?? Number.POSITIVE_INFINITY,
		default: [counter.counter_sig_default, range],
	};
}

function length(
	{ title, min }: declaration,
	value: number,
	range: Loc.t,
): number {
	const units = value - min + 1;
	if (units > longest_chain)
		throw new ExceptionDefn.Malformed_Decl(
			`The ${title} has too many values; one without a greatest value is declared with '${Marks.becomes}${Marks.counter.no_maximum}'`,
			range,
		);
	return units;
}

/**
 * The counters of an agent that is found. An "at most" test looks at the hidden
 * twin of its counter, and every change is one of both. `unchangeable` says where
 * no change is allowed.
 */
export function annotate_counters(
	scope: Scope.t,
	agent_type: number,
	counters: written,
	unchangeable: string | undefined,
): readonly chain[] {
	const chains: chain[] = [];
	for (const [
		site,
		{ counter_name, counter_test, counter_delta },
	] of counters) {
		const [delta, delta_range] = counter_delta;
		if (delta !== 0 && unchangeable !== undefined)
			Malformed_rule.forbid_modification(unchangeable, delta_range, delta);
		const [test, range] = counter_test ?? [undefined, counter_name[1]];
		if (test?.kind === "CVAR")
			throw new ExceptionDefn.Malformed_Decl(
				`The value of counter '${counter_name[0]}' can only be given a name in a rule of the model`,
				range,
			);
		const { title, min, max } = declaration(scope, agent_type, site);
		if (test && (test.kind === "CLTE" ? test.value < min : test.value > max))
			scope.warn(range, `The ${title} only goes from ${min} to ${max}`);
		const add = (site: number, test: test | undefined, delta: number) => {
			if (test !== undefined || delta !== 0)
				chains.push(tested_chain(scope, agent_type, site, test, delta, range));
		};
		const is_at_most = test?.kind === "CLTE";
		const twin = Inverted_counters.twin(scope, agent_type, site);
		if (is_at_most && twin === undefined)
			throw new ExceptionDefn.Malformed_Decl(
				`The running model can't tell whether counter '${counter_name[0]}' is at most ${test.value}: it has no such test itself`,
				range,
			);
		if (
			delta > 0 &&
			test?.kind !== "CEQ" &&
			twin === undefined &&
			max < Infinity
		)
			throw new ExceptionDefn.Malformed_Decl(
				`The running model can't keep counter '${counter_name[0]}' from passing ${max}: say which value is changed, as in ${counter_name[0]}{=${min}/+=${delta}}`,
				delta_range,
			);
		add(site, is_at_most ? undefined : test, delta);
		if (twin !== undefined)
			add(
				twin.site,
				is_at_most
					? { kind: "CGTE", value: twin.value(test.value) }
					: undefined,
				twin.delta(delta),
			);
	}
	return chains;
}

type test = Extract<Ast.counter_test, { readonly value: number }>;

/** A counter that decreases has to be far enough above its minimum. */
function tested_chain(
	scope: Scope.t,
	agent_type: number,
	site: number,
	test: test | undefined,
	delta: number,
	range: Loc.t,
): chain {
	const declared = declaration(scope, agent_type, site);
	const { title, min, max } = declared;
	const least = min + Math.max(0, -delta);
	const is_exact = test?.kind === "CEQ";
	const value = is_exact ? test.value : Math.max(test?.value ?? least, least);
	if (value < min)
		throw new ExceptionDefn.Malformed_Decl(
			`The ${title} is never below ${min}`,
			range,
		);
	if (value < least || (is_exact && delta > 0 && value + delta > max))
		throw new ExceptionDefn.Malformed_Decl(
			`The rule would move the ${title} from ${value} to ${value + delta}, beyond its bounds`,
			range,
		);
	length(declared, min + Math.abs(delta), range);
	const units = length(declared, value, range);
	return { site, units, is_exact, delta, range };
}

/** All counters of an agent that comes into being, at their default if not written. */
export function annotate_created_counters(
	scope: Scope.t,
	agent_type: number,
	counters: written,
): readonly chain[] {
	const values = new Map<number, Loc.annoted<number>>();
	for (const [
		site,
		{ counter_name, counter_test, counter_delta },
	] of counters) {
		const [delta, delta_range] = counter_delta;
		if (delta !== 0)
			Malformed_rule.forbid_modification(
				"in an agent that is created",
				delta_range,
				delta,
			);
		if (counter_test?.[0].kind !== "CEQ")
			Malformed_rule.raise_not_enough_specified(
				"counter",
				"created",
				Signature.print_agent(scope.signatures, agent_type),
				counter_name,
			);
		values.set(site, [counter_test[0].value, counter_test[1]]);
	}
	const chains: chain[] = [];
	const { decls } = Signature.get(scope.signatures, agent_type);
	decls.forEach(([name, { counter_info }], site) => {
		if (counter_info === undefined || Signature.is_inverted_counter(name))
			return;
		const declared = declaration(scope, agent_type, site);
		const [value, range] = values.get(site) ?? declared.default;
		if (value < declared.min || value > declared.max)
			throw new ExceptionDefn.Malformed_Decl(
				`${value} is beyond the bounds of the ${declared.title}`,
				range,
			);
		const add = (site: number, declared: declaration, value: number) =>
			chains.push({
				site,
				units: length(declared, value, range),
				is_exact: true,
				delta: 0,
				range,
			});
		add(site, declared, value);
		const twin = Inverted_counters.twin(scope, agent_type, site);
		if (twin !== undefined)
			add(
				twin.site,
				declaration(scope, agent_type, twin.site),
				twin.value(value),
			);
	});
	return chains;
}

// Chains

/** Hangs the units at the agents' counted sites. They stand behind all agents. */
export function compile_counter_in_rule(
	{ signatures }: Scope.t,
	found: readonly counted<LDuvov.rule_agent>[],
	created: readonly counted<Raw_mixture.agent>[],
): agents {
	const mixture = found.map(({ agent }) => agent);
	const new_agents = created.map(({ agent }) => agent);
	if ([...found, ...created].every(({ counters }) => counters.length === 0))
		return { mixture, created: new_agents };
	let next_bond = LDuvov.max_link_id(mixture) + 1;
	for (const { sites } of new_agents)
		for (const bond of sites)
			if (bond !== undefined) next_bond = Math.max(next_bond, bond + 1);

	const unit = Signature.get_counter_agent_info(signatures);
	for (const { agent, counters } of found)
		for (const chain of counters) {
			const { site, units, delta, range } = chain;
			const added = Math.max(0, delta);
			const first_bond = next_bond + added;
			add_incr(unit, next_bond, added, false, new_agents);
			agent.ra_ports[site] = {
				link: [to_unit(unit, first_bond), range],
				switching: agent.ra_erased
					? erased
					: delta === 0
						? LDuvov.maintained
						: { kind: "Linked", bond: first_bond - delta },
			};
			link_incr(signatures, agent, chain, first_bond, mixture);
			next_bond = first_bond + units;
		}
	for (const { agent, counters } of created)
		for (const { site, units } of counters) {
			agent.sites[site] = next_bond;
			add_incr(unit, next_bond, units, true, new_agents);
			next_bond += units;
		}
	return { mixture, created: new_agents };
}

const erased: LDuvov.switching = { kind: "Erased" };

/** The bond as the site that carries the unit sees it. */
const to_unit = (
	{ id, ports: [before] }: Signature.counter_agent_info,
	bond: number,
): LDuvov.rule_link => ({
	kind: "Bond",
	bond,
	annotation: { site: before, agent_type: id },
});

/** New units. An open chain ends with the bond number that follows its own. */
function add_incr(
	{ id, ports: [before, after] }: Signature.counter_agent_info,
	first_bond: number,
	count: number,
	is_closed: boolean,
	created: Raw_mixture.agent[],
): void {
	for (let k = 0; k < count; k++) {
		const sites: (number | undefined)[] = [];
		sites[before] = first_bond + k;
		sites[after] =
			is_closed && k === count - 1 ? undefined : first_bond + k + 1;
		created.push({ type: id, sites, internals: [undefined, undefined] });
	}
}

/**
 * The units that are tested. Those that the counter loses go with all their bonds,
 * and the first one that stays is bound anew wherever the chain in front changes.
 */
function link_incr(
	signatures: Signature.s,
	{ ra_type, ra_erased }: LDuvov.rule_agent,
	{ site, units, is_exact, delta, range }: chain,
	first_bond: number,
	mixture: LDuvov.rule_agent[],
): void {
	const unit = Signature.get_counter_agent_info(signatures);
	const lost = ra_erased ? units : Math.max(0, -delta);
	const inner_units = inner_units_at(signatures, range);
	for (let k = 0; k < units; k++) {
		const bond = first_bond + k;
		const is_last = k === units - 1;
		if (k > lost && !is_last) {
			inner_units[bond] ??= tested_unit(unit, bond, range);
			mixture.push(inner_units[bond]);
			continue;
		}
		const unchanged = k < lost ? erased : LDuvov.maintained;
		const is_rebound = k === lost && delta !== 0;
		mixture.push(
			tested_unit(unit, bond, range, {
				in_front: k === 0 ? { site, agent_type: ra_type } : undefined,
				behind: is_last ? { kind: is_exact ? "FREE" : "ANY" } : undefined,
				switching: is_rebound ? { kind: "Linked", bond } : unchanged,
				unchanged,
			}),
		);
	}
}

/** One unit among others that stay, unless something else is said. */
function tested_unit(
	unit: Signature.counter_agent_info,
	bond: number,
	range: Loc.t,
	{
		in_front = { site: unit.ports[1], agent_type: unit.id },
		behind = to_unit(unit, bond + 1),
		switching = LDuvov.maintained,
		unchanged = LDuvov.maintained,
	}: {
		readonly in_front?: LDuvov.partner | undefined;
		readonly behind?: LDuvov.rule_link | undefined;
		/** What becomes of the bond in front, and of all else. */
		readonly switching?: LDuvov.switching;
		readonly unchanged?: LDuvov.switching;
	} = {},
): LDuvov.rule_agent {
	const [before, after] = unit.ports;
	const ra_ports: LDuvov.port[] = [];
	ra_ports[before] = {
		link: [{ kind: "Bond", bond, annotation: in_front }, range],
		switching,
	};
	ra_ports[after] = { link: [behind, range], switching: unchanged };
	return {
		ra_type: unit.id,
		ra_erased: unchanged.kind === "Erased",
		ra_ports,
		ra_ints: [{ kind: "Any_state" }, { kind: "Any_state" }],
	};
}

/**
 * A rule that names the value of a counter stands for hundreds whose chains differ in
 * their length only. They share the units in between, which are kept by the place in
 * the text and the number of their bond.
 */
const inner_units = new WeakMap<Signature.s, Map<Loc.t, LDuvov.rule_agent[]>>();

function inner_units_at(
	signatures: Signature.s,
	range: Loc.t,
): LDuvov.rule_agent[] {
	const by_place = inner_units.get(signatures) ?? new Map();
	inner_units.set(signatures, by_place);
	const units = by_place.get(range) ?? [];
	by_place.set(range, units);
	return units;
}
