/**
 * Mixtures with numbers in place of names: for each site of each agent, what is
 * tested there and what becomes of it.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Ast from "../grammar/ast.ts";
import type * as Raw_mixture from "../site_graphs/raw_mixture.ts";
import * as Signature from "../site_graphs/signature.ts";
import type * as LDuvov from "../terms/lDuvov.ts";
import * as Bonds from "./bonds.ts";
import * as Counters_compiler from "./counters_compiler.ts";
import * as Malformed_rule from "./malformed_rule.ts";
import type * as Scope from "./scope.ts";

/**
 * Made anew for each mixture and shared by all its agents, so that the two ends of a bond can meet
 * in `left` or `right` though they stand in different agents.
 */
type context = {
	readonly scope: Scope.t;
	/** A pattern changes nothing. */
	readonly is_rule: boolean;
	/** Whether to say where a bond moves from one partner to another. */
	readonly warns_of_swaps: boolean;
	/** The bonds that are tested, and those that are made. */
	readonly left: Bonds.side;
	/**
	 * Takes the ends from modified sites of found agents as well as those of created agents, so a
	 * new bond can join one to the other.
	 */
	readonly right: Bonds.side;
};

// Whole mixtures

/** What a rule in edit notation finds and changes, and what it creates. */
export const annotate_edit_mixture = (
	scope: Scope.t,
	mixture: Ast.mixture,
	warns_of_swaps: boolean,
): Counters_compiler.agents =>
	read_mixture(
		{
			scope,
			is_rule: true,
			warns_of_swaps,
			left: new Map(),
			right: new Map(),
		},
		mixture,
	);

/** What is counted or tracked. It leaves nothing in the contact map. */
export const mixture_of_ast = (
	scope: Scope.t,
	mixture: Ast.mixture,
): LDuvov.rule_mixture =>
	read_mixture(
		{
			scope: { ...scope, contact_map: undefined },
			is_rule: false,
			warns_of_swaps: false,
			left: new Map(),
			right: new Map(),
		},
		mixture,
	).mixture;

/**
 * Sorts the agents into found and created ones in the order of the text, then checks the bonds,
 * and at last has the counters compiled into both lists.
 */
function read_mixture(
	context: context,
	mixture: Ast.mixture,
): Counters_compiler.agents {
	const found: Counters_compiler.counted<LDuvov.rule_agent>[] = [];
	const created: Counters_compiler.counted<Raw_mixture.agent>[] = [];
	for (const agent of mixture.flat()) {
		if (agent.kind === "Absent") continue;
		// In a pattern any mark is refused here, so `created` stays empty and `mixture_of_ast` can
		// do with the `mixture` part of the result.
		if (agent.mod !== "NoMod" && !context.is_rule)
			throw new ExceptionDefn.Malformed_Decl(
				`Agent '${agent.name[0]}' can't be created or removed by a pattern`,
				agent.name[1],
			);
		// The bonds of a created agent are made, not tested, so they count among those on the
		// right.
		if (agent.mod === "Create")
			created.push(annotate_created_agent(context.scope, context.right, agent));
		else found.push(annotate_found_agent(context, agent));
	}
	// Has to wait for the last agent: the second end of a bond may stand in any agent that comes
	// later.
	Bonds.final_rule_sanity(context.left);
	Bonds.final_rule_sanity(context.right);
	return Counters_compiler.compile_counter_in_rule(
		context.scope,
		found,
		created,
	);
}

/** The agents of an initial state, whatever marks they carry. */
export function created_mixture_of_ast(
	scope: Scope.t,
	mixture: Ast.mixture,
): Raw_mixture.t {
	const bonds: Bonds.side = new Map();
	const created = mixture.flat().map((agent) => {
		if (agent.kind === "Absent")
			throw new ExceptionDefn.Malformed_Decl(
				"An initial state has no place for an absent agent",
				agent.range,
			);
		return annotate_created_agent(scope, bonds, agent);
	});
	Bonds.final_rule_sanity(bonds);
	return Counters_compiler.compile_counter_in_rule(scope, [], created).created;
}

// Sites

type numbered = {
	readonly agent_type: number;
	readonly agent_name: string;
	readonly declared: Signature.t;
	/**
	 * In the order of the text. A site number occurs at most once in `ports` and `counters`
	 * together.
	 */
	readonly ports: readonly (readonly [site: number, port: Ast.port])[];
	readonly counters: readonly (readonly [site: number, counter: Ast.counter])[];
};

/** Looks the agent's names up, and refuses what it says twice. */
function number_sites(
	{ signatures }: Scope.t,
	agent: Ast.present_agent,
): numbered {
	const agent_type = Signature.num_of_agent(signatures, agent.name);
	const [agent_name] = agent.name;
	const declared = Signature.get(signatures, agent_type);
	// Shared by ports and counters, because both are numbered among the same declared sites.
	const seen = new Set<number>();
	const find = (name: Loc.annoted<string>, is_counter: boolean): number => {
		const site = Signature.num_of_site(declared, agent_name, name);
		const counter = Signature.site_has_counter(declared, site);
		// Refuses both mismatches: a declared counter written as a port gives true against false,
		// a plain site written as a counter false against true.
		if ((counter !== undefined) !== is_counter)
			Malformed_rule.raise_counter_misused(agent_name, name);
		if (seen.has(site))
			Malformed_rule.raise_several_occurence_of_sit(agent_name, name);
		seen.add(site);
		return site;
	};
	const ports: [number, Ast.port][] = [];
	const counters: [number, Ast.counter][] = [];
	for (const site of agent.sites)
		if (site.kind === "Port")
			ports.push([find(site.port.port_name, false), site.port]);
		else counters.push([find(site.counter.counter_name, true), site.counter]);
	return { agent_type, agent_name, declared, ports, counters };
}

// Agents that a rule finds

const any: LDuvov.rule_link = { kind: "ANY" };

/**
 * Starts with every declared site untouched and overwrites those that are written. With sites a, b
 * and c, `A(b[.])` tests b for being free and leaves a and c at "ANY".
 */
function annotate_found_agent(
	context: context,
	agent: Ast.present_agent,
): Counters_compiler.counted<LDuvov.rule_agent> {
	const numbered = number_sites(context.scope, agent);
	const { agent_type, declared } = numbered;
	const is_erased = agent.mod === "Erase";
	// One object stands at all the sites, so a port must be replaced as a whole. A change within
	// it would show at each site that still holds it.
	const untouched: LDuvov.port = {
		link: Loc.annot_with_dummy(any),
		switching: { kind: is_erased ? "Erased" : "Maintained" },
	};
	const ra_ports = declared.decls.map(() => untouched);
	const ra_ints = declared.decls.map(
		([, { internal_state }]): LDuvov.rule_internal => ({
			kind:
				is_erased && internal_state.decls.length > 0
					? "Any_erased"
					: "Any_state",
		}),
	);
	// Serves as a flag and as the end of the message. It is undefined just for an agent that a
	// rule keeps, the one case where sites may change.
	const unchangeable = is_erased
		? "in an agent that is removed"
		: context.is_rule
			? undefined
			: "in a pattern";
	for (const [site, port] of numbered.ports) {
		// A removed agent may still say that its bond breaks.
		const breaks = is_erased && port.port_link_mod?.kind === "Free";
		// The breaking mark is taken out for this check alone; a change of state in a removed
		// agent is still refused. `scan_link` gets the port as written, but there the erased
		// switching wins over the mark.
		if (unchangeable !== undefined)
			forbid_changes(
				unchangeable,
				breaks ? { ...port, port_link_mod: undefined } : port,
			);
		// The entry so far is passed along because its kind tells whether the agent is erased.
		ra_ints[site] = tested_state(numbered, site, port, ra_ints[site]);
		scan_link(context, numbered, site, port, ra_ports);
	}
	return {
		agent: {
			ra_type: agent_type,
			ra_erased: is_erased,
			ra_ports,
			ra_ints,
		},
		counters: Counters_compiler.annotate_counters(
			context.scope,
			agent_type,
			numbered.counters,
			unchangeable,
		),
	};
}

function forbid_changes(where: string, port: Ast.port): void {
	const [, range] = port.port_name;
	Malformed_rule.forbid_modification(where, range, port.port_link_mod);
	Malformed_rule.forbid_modification(where, range, port.port_int_mod);
}

/**
 * With states numbered a = 0 and b = 1, testing a and setting b gives from 0 to 1, testing b alone
 * gives from 1 to 1, and setting b alone gives "Any_changed" to 1. Testing a in a removed agent
 * gives "Val_erased" from 0.
 */
function tested_state(
	{ declared }: numbered,
	site: number,
	{ port_int, port_int_mod }: Ast.port,
	untouched: LDuvov.rule_internal,
): LDuvov.rule_internal {
	const [tested, surplus] = port_int;
	if (surplus) Malformed_rule.raise_several_internal_states(surplus[1]);
	const number = (name: Loc.annoted<string>) =>
		Signature.num_of_internal_state(declared, site, name);
	// An entry without a name tests nothing, just as if no entry were there.
	const from =
		tested?.[0] === undefined ? undefined : number([tested[0], tested[1]]);
	const to = port_int_mod && number(port_int_mod);
	// Compares with undefined because 0 is the number of a state. No erased agent gets to
	// "Any_changed": `forbid_changes` has refused its modification before.
	if (from === undefined)
		return to === undefined ? untouched : { kind: "Any_changed", to };
	return untouched.kind === "Any_erased"
		? { kind: "Val_erased", from }
		: { kind: "Val_changed", from, to: to ?? from };
}

function scan_link(
	context: context,
	{ agent_type, agent_name }: numbered,
	site: number,
	{ port_name, port_link, port_link_mod }: Ast.port,
	ports: LDuvov.port[],
): void {
	if (port_link.length > 1)
		Malformed_rule.raise_not_enough_specified(
			"linking",
			"left",
			agent_name,
			port_name,
		);
	const { scope, left, warns_of_swaps } = context;
	// Any link that is written, even one that allows everything, keeps this quiet. The warning is
	// for a site that is bound without a word on its present state.
	if (port_link.length === 0 && port_link_mod?.kind === "Bind")
		warn_of_theft(scope, agent_name, port_name);
	// A site without a link is tested for nothing, and messages about it point to its name.
	const [link, range] = port_link[0] ?? [any, port_name[1]];
	// In an erased agent the modification isn't translated at all, so no end is added to `right`.
	const switching =
		ports[site].switching.kind === "Erased"
			? ports[site].switching
			: translate_modification(context, agent_type, site, port_link_mod);
	// The port of a tested bond names its partner, which one end alone doesn't tell. So `ports` is
	// handed over with the end, and nothing is stored here.
	if (link.kind === "Bond") {
		const end = { agent_type, site, range, switching, ports };
		Bonds.build_link(scope, left, link.bond, end, warns_of_swaps);
		return;
	}
	if (link.kind === "FREE" && switching.kind === "Freed")
		throw new ExceptionDefn.Malformed_Decl(
			`Site '${port_name[0]}' of agent '${agent_name}' can't be made free: it is free already`,
			range,
		);
	// Only a bond type holds names that need numbers. The other kinds that get this far pass
	// unchanged.
	const tested: LDuvov.rule_link =
		link.kind === "Bond_type"
			? {
					kind: "Bond_type",
					agent_type: Signature.num_of_agent(scope.signatures, link.agent_type),
					site: Signature.id_of_site(
						scope.signatures,
						link.agent_type,
						link.site,
					),
				}
			: link;
	ports[site] = { link: [tested, range], switching };
}

/** The site may have a partner, which would lose it. */
function warn_of_theft(
	{ warn, syntax_version }: Scope.t,
	agent_name: string,
	[site_name, range]: Loc.annoted<string>,
): void {
	// This `any` is a piece of notation and hides the constant of the same name. In V4 the advice
	// for site x is `x[.]` or `x[#]`.
	const [free, any] = syntax_version === "V3" ? ["", "?"] : ["[.]", "[#]"];
	warn(
		range,
		`The rule binds site '${site_name}' of agent '${agent_name}' even if it is bound, and breaks that bond: write ${site_name}${free} if it has to be free, ${site_name}${any} if this is meant`,
	);
}

/**
 * Does more than translate: a new bond is also entered in `right`. It must run once for a site, or
 * the same end would be entered twice.
 */
function translate_modification(
	{ scope, right }: context,
	agent_type: number,
	site: number,
	mod: Ast.link_mod | undefined,
): LDuvov.switching {
	if (mod === undefined) return { kind: "Maintained" };
	if (mod.kind === "Free") return { kind: "Freed" };
	const [bond, range] = mod.bond;
	Bonds.build_link(scope, right, bond, new_end(agent_type, site, range));
	return { kind: "Linked", bond };
}

/**
 * There is no array of ports to pass along, since a bond that is made isn't tested.
 */
const new_end = (agent_type: number, site: number, range: Loc.t) => ({
	agent_type,
	site,
	range,
	switching: { kind: "Freed" } as const,
	ports: undefined,
});

// Agents that come into being

/** What is not written is free, in the first declared state. */
function annotate_created_agent(
	scope: Scope.t,
	bonds: Bonds.side,
	agent: Ast.present_agent,
): Counters_compiler.counted<Raw_mixture.agent> {
	const numbered = number_sites(scope, agent);
	const { agent_type, agent_name, declared } = numbered;
	// Undefined means free, so sites that aren't written need no further step.
	const sites = declared.decls.map((): number | undefined => undefined);
	const internals = declared.decls.map((_, site) =>
		Signature.default_internal_state(scope.signatures, agent_type, site),
	);
	for (const [site, port] of numbered.ports) {
		const { port_name, port_int, port_link } = port;
		forbid_changes("in an agent that is created", port);
		// Its type `never` allows it behind `??` below, where a state without a name is refused. A
		// found agent may have one, but a new agent needs a definite state.
		const unclear = (status: "internal" | "linking"): never =>
			Malformed_rule.raise_not_enough_specified(
				status,
				"created",
				agent_name,
				port_name,
			);
		const [state, surplus] = port_int;
		if (surplus) Malformed_rule.raise_several_internal_states(surplus[1]);
		if (state)
			internals[site] = Signature.num_of_internal_state(declared, site, [
				state[0] ?? unclear("internal"),
				state[1],
			]);
		if (port_link.length > 1) unclear("linking");
		// Runs at most once after the check above. "FREE" and "ANY_FREE" leave the site undefined,
		// and what is neither these nor a numbered bond is refused as unclear.
		for (const [link, range] of port_link)
			if (link.kind === "Bond") {
				// Keeps the number as it is written; `build_link` gets the same number to pair the
				// two ends.
				sites[site] = link.bond;
				const end = new_end(agent_type, site, range);
				Bonds.build_link(scope, bonds, link.bond, end);
			} else if (link.kind !== "FREE" && link.kind !== "ANY_FREE")
				unclear("linking");
	}
	// The counters travel beside the agent until `compile_counter_in_rule` has the whole mixture.
	return {
		agent: { type: agent_type, sites, internals },
		counters: Counters_compiler.annotate_created_counters(
			scope,
			agent_type,
			numbered.counters,
		),
	};
}
