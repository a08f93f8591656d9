/**
 * Declarations for models that leave some out. What a model creates, changes or
 * starts with declares itself. What it only counts or watches does not, so that a
 * name misspelt there is still found.
 */
import * as Loc from "../dataStructures/loc.ts";
import type * as Ast from "./ast.ts";

/** Agents and tokens known so far; the finders say where a name stands first. */
type declarations = {
	readonly agents: Ast.agent_sig[];
	readonly tokens: Loc.annoted<string>[];
	readonly agent_places: Map<string, number>;
	readonly token_names: Set<string>;
};

export function infer_agent_signatures(
	model: Ast.parsing_compil,
): Ast.parsing_compil {
	const known = declarations(model.signatures, model.tokens);
	for (const { content } of model.init)
		if (content.kind === "INIT_MIX")
			add_mixture(known, Loc.value(content.mixture));
		else for (const token of content.tokens) add_token(known, token);
	for (const { rule } of model.rules) sig_from_rule(known, Loc.value(rule));
	for (const [{ effect }] of model.perturbations)
		for (const one of effect)
			if (one.kind === "APPLY") sig_from_rule(known, Loc.value(one.rule));
	return { ...model, signatures: known.agents, tokens: known.tokens };
}

function declarations(
	signatures: readonly Ast.agent_sig[],
	tokens: readonly Loc.annoted<string>[],
): declarations {
	const agent_places = new Map<string, number>();
	signatures.forEach((agent, place) => {
		if (agent.kind === "Absent") return;
		const name = Loc.value(agent.name);
		if (!agent_places.has(name)) agent_places.set(name, place);
	});
	return {
		agents: [...signatures],
		tokens: [...tokens],
		agent_places,
		token_names: new Set(tokens.map(Loc.value)),
	};
}

/** Adds what the rule uses; of a one-way rule, what its left side uses. */
function sig_from_rule(
	known: declarations,
	{ rewrite, bidirectional }: Ast.rule,
): void {
	if (rewrite.kind === "Edit") {
		add_mixture(known, rewrite.mix);
		add_token_changes(known, rewrite.delta_token);
		return;
	}
	if (bidirectional) {
		add_mixture(known, rewrite.rhs);
		add_token_changes(known, rewrite.add_token);
	}
	add_mixture(known, rewrite.lhs);
	add_token_changes(known, rewrite.rm_token);
}

const add_token_changes = (
	known: declarations,
	changes: readonly Ast.token_change[],
): void => {
	for (const [, token] of changes) add_token(known, token);
};

function add_token(known: declarations, token: Loc.annoted<string>): void {
	if (known.token_names.has(Loc.value(token))) return;
	known.token_names.add(Loc.value(token));
	known.tokens.push(token);
}

function add_mixture(known: declarations, mixture: Ast.mixture): void {
	for (const group of mixture)
		for (const agent of group) {
			if (agent.kind === "Absent") continue;
			const name = Loc.value(agent.name);
			const place = known.agent_places.get(name) ?? known.agents.length;
			const declared = known.agents[place];
			known.agent_places.set(name, place);
			known.agents[place] = {
				kind: "Present",
				name: agent.name,
				sites: agent.sites.reduce(
					merge_site,
					declared?.kind === "Present" ? declared.sites : [],
				),
				mod: "NoMod",
			};
		}
}

type sites = readonly Ast.site<Ast.counter_sig>[];

const merge_site = (sites: sites, site: Ast.site<Ast.counter>): sites =>
	site.kind === "Port"
		? merge_sites_port(site.port, sites)
		: merge_sites_counter(site.counter, sites);

/**
 * The states that the port has or takes are added in front of the known ones, the
 * last of them first. Without declared partners it may be bound to anything.
 */
function merge_sites_port(port: Ast.port, sites: sites): sites {
	const name = Loc.value(port.port_name);
	const place = sites.findIndex(
		(site) => site.kind === "Port" && Loc.value(site.port.port_name) === name,
	);
	const site = sites[place];
	const known: Ast.port =
		site?.kind === "Port"
			? site.port
			: {
					port_name: port.port_name,
					port_int: [],
					port_int_mod: undefined,
					port_link: [],
					port_link_mod: undefined,
				};
	const states = [...known.port_int];
	for (const state of [...port.port_int, port.port_int_mod])
		if (
			state !== undefined &&
			Loc.value(state) !== undefined &&
			!states.some(([known_state]) => known_state === Loc.value(state))
		)
			states.unshift(state);
	const merged = {
		kind: "Port",
		port: { ...known, port_int: states },
	} as const;
	return place === -1 ? [...sites, merged] : sites.with(place, merged);
}

/** A counter that is known keeps its bounds. */
function merge_sites_counter(counter: Ast.counter, sites: sites): sites {
	const name = Loc.value(counter.counter_name);
	const is_known = sites.some(
		(site) =>
			name ===
			Loc.value(
				site.kind === "Port"
					? site.port.port_name
					: site.counter.counter_sig_name,
			),
	);
	return is_known
		? sites
		: [...sites, { kind: "Counter", counter: counter_sig_of_counter(counter) }];
}

function counter_sig_of_counter({
	counter_name,
	counter_test,
	counter_delta,
}: Ast.counter): Ast.counter_sig {
	const test = counter_test?.[0];
	const start = test?.kind === "CEQ" ? test.value : undefined;
	return {
		counter_sig_name: counter_name,
		counter_sig_min:
			counter_test && start !== undefined
				? Loc.copy_annot(counter_test, start)
				: undefined,
		counter_sig_max: counter_delta,
		counter_sig_visible: { kind: "From_original_ast" },
		counter_sig_default: start ?? 0,
	};
}
