/**
 * What one application of a rule relies on, does and causes, as small facts about
 * agents and sites. An abstract event speaks of the agents of a rule
 * (`Matching_agent`), a concrete one of agents of the mixture (`Agent`).
 */
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Agent from "./agent.ts";
import * as Matching_agent from "./matching_agent.ts";
import * as Signature from "./signature.ts";

export type site<agent> = { readonly agent: agent; readonly site: number };

/** A site of any agent of this type. */
export type binding_type = { readonly type: number; readonly site: number };

export type test<agent> =
	| { readonly kind: "AgentPresent"; readonly agent: agent }
	| {
			readonly kind: "HasState";
			readonly site: site<agent>;
			readonly state: number;
	  }
	| { readonly kind: "SiteFree"; readonly site: site<agent> }
	| { readonly kind: "SiteBound"; readonly site: site<agent> }
	| {
			readonly kind: "BoundToType";
			readonly site: site<agent>;
			readonly partner: binding_type;
	  }
	| {
			readonly kind: "BoundToSite";
			readonly site: site<agent>;
			readonly partner: site<agent>;
	  };

/** A site of a created agent with its state, if it has one. */
export type created_site = readonly [site: number, state: number | undefined];

export type action<agent> =
	| {
			readonly kind: "CreateAgent";
			readonly agent: agent;
			readonly sites: readonly created_site[];
	  }
	| {
			readonly kind: "SetState";
			readonly site: site<agent>;
			readonly state: number;
	  }
	| {
			readonly kind: "LinkSites";
			readonly site: site<agent>;
			readonly partner: site<agent>;
	  }
	/** The same, where the event creates at least one of the two agents. */
	| {
			readonly kind: "LinkWithFresh";
			readonly site: site<agent>;
			readonly partner: site<agent>;
	  }
	| { readonly kind: "FreeSite"; readonly site: site<agent> }
	| { readonly kind: "RemoveAgent"; readonly agent: agent };

/** What is known of a site's bond. */
export type binding_state<agent> =
	| { readonly kind: "AnyLink" }
	| { readonly kind: "NoLink" }
	| { readonly kind: "SomeLink" }
	| { readonly kind: "LinkOfType"; readonly partner: binding_type }
	| { readonly kind: "LinkToSite"; readonly partner: site<agent> };

/** A site whose bond breaks while the event does not name the partner. */
export type side_effect<agent> = readonly [
	site: site<agent>,
	bond: binding_state<agent>,
];

export type event<agent> = {
	/** One list for each connected component that was matched. */
	readonly tests: readonly (readonly test<agent>[])[];
	readonly actions: readonly action<agent>[];
	readonly side_effects_src: readonly side_effect<agent>[];
	/** The partners of those sites, free from now on. */
	readonly side_effects_dst: readonly site<agent>[];
	readonly connectivity_tests: readonly test<agent>[];
};

// Other agents in the same places. What holds only agents that stay the same is
// returned itself: whole traces are renamed, and most of them does not change.

type agent_map<A, B> = (agent: A) => B;

const is_same = (a: unknown, b: unknown): boolean => a === b;

function subst_map_site<A, B>(f: agent_map<A, B>, site: site<A>): site<B> {
	const agent = f(site.agent);
	return is_same(agent, site.agent)
		? (site as site<unknown> as site<B>)
		: { agent, site: site.site };
}

/** Where tests, actions, binding states and transformations keep their agents. */
type fact<A> = {
	readonly kind?: string;
	readonly agent?: A;
	readonly site?: site<A>;
	readonly partner?: site<A> | binding_type;
};

export function subst_map_fact<A, B>(
	fact: fact<A>,
	f: agent_map<A, B>,
): fact<B> {
	const { agent, site, partner } = fact;
	const same = fact as fact<unknown> as fact<B>;
	if (agent !== undefined) {
		const mapped = f(agent);
		return is_same(mapped, agent) ? same : { ...same, agent: mapped };
	}
	const mapped = site && subst_map_site(f, site);
	if (partner === undefined || !("agent" in partner))
		return is_same(mapped, site) ? same : { ...same, site: mapped };
	const other = subst_map_site(f, partner);
	if (is_same(mapped, site) && is_same(other, partner)) return same;
	return mapped === undefined
		? { ...same, partner: other }
		: { ...same, site: mapped, partner: other };
}

// Tests and actions are made anew for every event of a traced run: one literal for
// each kind is several times faster than a copy of whatever the fact may hold.

export function subst_map_agent_in_test<A, B>(
	test: test<A>,
	f: agent_map<A, B>,
): test<B> {
	const same = test as test<unknown> as test<B>;
	const { kind } = test;
	if (kind === "AgentPresent") {
		const agent = f(test.agent);
		return is_same(agent, test.agent) ? same : { kind, agent };
	}
	const site = subst_map_site(f, test.site);
	const has_moved = !is_same(site, test.site);
	switch (kind) {
		case "HasState":
			return has_moved ? { kind, site, state: test.state } : same;
		case "SiteFree":
		case "SiteBound":
			return has_moved ? { kind, site } : same;
		case "BoundToType":
			return has_moved ? { kind, site, partner: test.partner } : same;
		case "BoundToSite": {
			const partner = subst_map_site(f, test.partner);
			return has_moved || !is_same(partner, test.partner)
				? { kind, site, partner }
				: same;
		}
	}
}

export function subst_map_agent_in_action<A, B>(
	action: action<A>,
	f: agent_map<A, B>,
): action<B> {
	const same = action as action<unknown> as action<B>;
	switch (action.kind) {
		case "CreateAgent": {
			const { kind, sites } = action;
			const agent = f(action.agent);
			return is_same(agent, action.agent) ? same : { kind, agent, sites };
		}
		case "RemoveAgent": {
			const { kind } = action;
			const agent = f(action.agent);
			return is_same(agent, action.agent) ? same : { kind, agent };
		}
		case "SetState": {
			const { kind, state } = action;
			const site = subst_map_site(f, action.site);
			return is_same(site, action.site) ? same : { kind, site, state };
		}
		case "FreeSite": {
			const { kind } = action;
			const site = subst_map_site(f, action.site);
			return is_same(site, action.site) ? same : { kind, site };
		}
		case "LinkSites":
		case "LinkWithFresh": {
			const { kind } = action;
			const site = subst_map_site(f, action.site);
			const partner = subst_map_site(f, action.partner);
			return is_same(site, action.site) && is_same(partner, action.partner)
				? same
				: { kind, site, partner };
		}
	}
}

function subst_map_agent_in_side_effect<A, B>(
	f: agent_map<A, B>,
	side_effect: side_effect<A>,
): side_effect<B> {
	const site = subst_map_site(f, side_effect[0]);
	const bond = subst_map_fact(side_effect[1], f) as binding_state<B>;
	return is_same(site, side_effect[0]) && is_same(bond, side_effect[1])
		? (side_effect as side_effect<unknown> as side_effect<B>)
		: [site, bond];
}

/** Actions may need another function than what is true before them. */
export const subst_map_agent_in_event = <A, B>(
	event: event<A>,
	f: agent_map<A, B>,
	map_action: (action: action<A>) => action<B> = (action) =>
		subst_map_agent_in_action(action, f),
): event<B> => ({
	tests: event.tests.map((tests) =>
		tests.map((test) => subst_map_agent_in_test(test, f)),
	),
	actions: event.actions.map(map_action),
	side_effects_src: event.side_effects_src.map((side_effect) =>
		subst_map_agent_in_side_effect(f, side_effect),
	),
	side_effects_dst: event.side_effects_dst.map((site) =>
		subst_map_site(f, site),
	),
	connectivity_tests: event.connectivity_tests.map((test) =>
		subst_map_agent_in_test(test, f),
	),
});

/** A new number for an agent of the mixture; nothing where it keeps its own. */
export type renumbering = (id: number) => number | undefined;

const subst_map_concrete_agent =
	(renumber: renumbering): agent_map<Agent.t, Agent.t> =>
	(agent) => {
		const id = renumber(agent.id) ?? agent.id;
		return id === agent.id ? agent : { id, type: agent.type };
	};

/**
 * Renumbers an event whose agents are numbered otherwise after it than before: a
 * created agent may have the number of one that is removed.
 */
export function subst_map2_agent_in_concrete_e(
	event: event<Agent.t>,
	before: renumbering,
	after: renumbering,
): event<Agent.t> {
	const was = subst_map_concrete_agent(before);
	const becomes = subst_map_concrete_agent(after);
	return subst_map_agent_in_event(event, was, (action) =>
		subst_map_agent_in_action(
			action,
			action.kind === "RemoveAgent" ? was : becomes,
		),
	);
}

// From a rule to one of its instances

export const concretize_test = (
	test: test<Matching_agent.t>,
	instance: Matching_agent.instance,
): test<Agent.t> =>
	subst_map_agent_in_test(test, (agent) =>
		Matching_agent.concretize(agent, instance),
	);

export const concretize_action = (
	action: action<Matching_agent.t>,
	instance: Matching_agent.instance,
): action<Agent.t> =>
	subst_map_agent_in_action(action, (agent) =>
		Matching_agent.concretize(agent, instance),
	);

/** Nothing if the action speaks of an agent that is not there yet. */
export function try_concretize_action(
	action: action<Matching_agent.t>,
	instance: Matching_agent.instance,
): action<Agent.t> | undefined {
	let is_there = true;
	subst_map_agent_in_action(action, (agent) => {
		if (instance(agent) === undefined) is_there = false;
		return agent;
	});
	return is_there ? concretize_action(action, instance) : undefined;
}

/** Sites are freed before they are bound again, and agents go last. */
const rank: { readonly [kind in action<unknown>["kind"]]: number } = {
	CreateAgent: 0,
	FreeSite: 1,
	SetState: 2,
	LinkSites: 3,
	LinkWithFresh: 4,
	RemoveAgent: 5,
};

const sort_abstract_action_list = <A>(
	actions: readonly action<A>[],
): readonly action<A>[] =>
	actions.toSorted((a, b) => rank[a.kind] - rank[b.kind]);

export function concretize_event(
	event: event<Matching_agent.t>,
	instance: Matching_agent.instance,
): event<Agent.t> {
	const concrete = subst_map_agent_in_event(event, (agent) =>
		Matching_agent.concretize(agent, instance),
	);
	return { ...concrete, actions: sort_abstract_action_list(concrete.actions) };
}

// Text, in the manner of model text: names where the signatures are given

const print_agent = (
	signatures: Signature.s | undefined,
	agent: Agent.t,
	sites: string,
): string =>
	Agent.print(agent, signatures, true) + Marks.within(Marks.sites, sites);

const print_link = (
	signatures: Signature.s | undefined,
	{ agent, site }: site<Agent.t>,
	link: string,
): string =>
	print_agent(
		signatures,
		agent,
		Agent.print_site(agent, signatures, site) +
			Marks.within(Marks.in_link, link),
	);

/** Both ends of one bond. */
const print_bond = (
	signatures: Signature.s | undefined,
	{
		site,
		partner,
	}: { readonly site: site<Agent.t>; readonly partner: site<Agent.t> },
	link: string,
): string =>
	print_link(signatures, site, link) +
	Pp.comma +
	print_link(signatures, partner, link);

/** `y.B`, a site y of some B; with the agent's number if it is known which B. */
const print_partner = (
	signatures: Signature.s | undefined,
	partner: site<Agent.t> | binding_type,
): string => {
	const is_known = "agent" in partner;
	const agent = is_known ? partner.agent : { id: -1, type: partner.type };
	return (
		Agent.print_site(agent, signatures, partner.site) +
		Marks.link.of +
		Agent.print(agent, signatures, is_known)
	);
};

export function print_concrete_test(
	test: test<Agent.t>,
	signatures: Signature.s | undefined,
): string {
	switch (test.kind) {
		case "AgentPresent":
			return print_agent(signatures, test.agent, "");
		case "HasState": {
			const { agent, site } = test.site;
			const state = Agent.print_internal(agent, signatures, site, test.state);
			return print_agent(signatures, agent, state);
		}
		case "SiteFree":
			return print_link(signatures, test.site, Marks.link.free);
		case "SiteBound":
			return print_link(signatures, test.site, Marks.link.some);
		case "BoundToType":
			return print_link(
				signatures,
				test.site,
				print_partner(signatures, test.partner),
			);
		case "BoundToSite":
			return print_bond(signatures, test, "1");
	}
}

export function print_concrete_action(
	action: action<Agent.t>,
	signatures: Signature.s | undefined,
): string {
	switch (action.kind) {
		case "CreateAgent": {
			const { agent, sites } = action;
			const print_site = ([site, state]: created_site) =>
				state === undefined
					? Agent.print_site(agent, signatures, site)
					: Agent.print_internal(agent, signatures, site, state);
			return (
				print_agent(signatures, agent, sites.map(print_site).join(Pp.comma)) +
				Marks.agent.created
			);
		}
		case "SetState": {
			const { agent, site } = action.site;
			const state =
				signatures === undefined
					? action.state
					: Signature.print_internal_state(
							signatures,
							agent.type,
							site,
							action.state,
						);
			return print_agent(
				signatures,
				agent,
				Agent.print_site(agent, signatures, site) +
					Marks.within(Marks.in_state, Marks.becomes + state),
			);
		}
		case "LinkSites":
			return print_bond(
				signatures,
				action,
				`${Marks.link.free}${Marks.becomes}1`,
			);
		case "LinkWithFresh":
			return print_bond(signatures, action, `${Marks.becomes}1`);
		case "FreeSite":
			return print_link(
				signatures,
				action.site,
				Marks.becomes + Marks.link.free,
			);
		case "RemoveAgent":
			return print_agent(signatures, action.agent, "") + Marks.agent.removed;
	}
}

/** What stands between the brackets of the site's bond; nothing for a free site. */
export function print_concrete_binding_state(
	bond: binding_state<Agent.t>,
	signatures: Signature.s | undefined,
): string {
	switch (bond.kind) {
		case "AnyLink":
			return Marks.link.any;
		case "NoLink":
			return "";
		case "SomeLink":
			return Marks.link.some;
		case "LinkOfType":
		case "LinkToSite":
			return print_partner(signatures, bond.partner);
	}
}
