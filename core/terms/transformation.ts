/** One elementary effect of a rule on the mixture: something goes, or comes. */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";
import type * as Agent from "../site_graphs/agent.ts";
import * as Instantiation from "../site_graphs/instantiation.ts";
import * as Matching_agent from "../site_graphs/matching_agent.ts";
import * as Pattern from "../site_graphs/pattern.ts";
import * as Signature from "../site_graphs/signature.ts";

type site<agent> = Instantiation.site<agent>;

/**
 * The agent is a type parameter, so one shape serves both the agents of a pattern
 * (`Matching_agent.t`) and those of a mixture (`Agent.t`). A site is known only through its agent
 * and its number, so whoever changes the agents must go through both ends of a `Linked`.
 */
export type t<agent> =
	| { readonly kind: "Agent"; readonly agent: agent }
	| { readonly kind: "Freed"; readonly site: site<agent> }
	| {
			readonly kind: "Linked";
			readonly site: site<agent>;
			readonly partner: site<agent>;
	  }
	/** Whatever the site was bound to. */
	| { readonly kind: "NegativeWhatEver"; readonly site: site<agent> }
	| {
			readonly kind: "PositiveInternalized";
			readonly site: site<agent>;
			readonly state: number;
	  }
	/** Whatever state the site was in. */
	| { readonly kind: "NegativeInternalized"; readonly site: site<agent> };

/** The transformation itself if no agent changes. */
export const map_agent = <A, B>(
	transformation: t<A>,
	f: (agent: A) => B,
): t<B> => Instantiation.subst_map_fact(transformation, f) as t<B>;

export const rename = (
	transformation: t<Matching_agent.t>,
	component: number,
	renumber: (node: number) => number,
): t<Matching_agent.t> =>
	map_agent(transformation, (agent) =>
		Matching_agent.rename(agent, component, renumber),
	);

export const concretize = (
	transformation: t<Matching_agent.t>,
	instance: Matching_agent.instance,
): t<Agent.t> =>
	map_agent(transformation, (agent) =>
		Matching_agent.concretize(agent, instance),
	);

/** A bond is the same from either end. */
export function equal<A>(
	a: t<A>,
	b: t<A>,
	equal_agent: (a: A, b: A) => boolean,
): boolean {
	// Agents are compared only through `equal_agent`, so the caller decides what makes two of them
	// the same.
	const equal_site = (x: site<A>, y: site<A>) =>
		x.site === y.site && equal_agent(x.agent, y.agent);
	switch (a.kind) {
		case "Agent":
			return b.kind === a.kind && equal_agent(a.agent, b.agent);
		// Both directions are tried: a bond from site 0 of agent 1 to site 3 of agent 2 equals one
		// written from site 3 of agent 2 to site 0 of agent 1.
		case "Linked":
			return (
				b.kind === a.kind &&
				((equal_site(a.site, b.site) && equal_site(a.partner, b.partner)) ||
					(equal_site(a.site, b.partner) && equal_site(a.partner, b.site)))
			);
		case "PositiveInternalized":
			return (
				b.kind === a.kind && a.state === b.state && equal_site(a.site, b.site)
			);
		// The kinds that carry nothing but a site end here. A new kind with a further field needs
		// its own case, or that field would not be compared.
		default:
			return b.kind === a.kind && equal_site(a.site, b.site);
	}
}

// Text and JSON, for the transformations of rules

/** In the manner of model text: `A(x[.])` */
export function print(
	transformation: t<Matching_agent.t>,
	signatures: Signature.s | undefined,
): string {
	const in_agent = (agent: Matching_agent.t, sites: string) =>
		Matching_agent.print(agent, signatures) + Marks.within(Marks.sites, sites);
	const with_link = ({ agent, site }: site<Matching_agent.t>, link: string) =>
		in_agent(
			agent,
			Matching_agent.print_site(agent, signatures, site) +
				Marks.within(Marks.in_link, link),
		);
	switch (transformation.kind) {
		case "Agent":
			return in_agent(transformation.agent, "");
		case "Freed":
			return with_link(transformation.site, Marks.link.free);
		case "Linked":
			// The same label at both ends shows that they belong together. A fixed 1 is enough,
			// since a transformation holds no more than one bond.
			return (
				with_link(transformation.site, "1") +
				Pp.comma +
				with_link(transformation.partner, "1")
			);
		case "NegativeWhatEver":
			return with_link(transformation.site, Marks.link.any);
		case "PositiveInternalized": {
			const { agent, site } = transformation.site;
			return in_agent(
				agent,
				Matching_agent.print_internal(
					agent,
					signatures,
					site,
					transformation.state,
				),
			);
		}
		case "NegativeInternalized": {
			const { agent, site } = transformation.site;
			return in_agent(
				agent,
				Matching_agent.print_site(agent, signatures, site) +
					Marks.within(Marks.in_state, Marks.any_state),
			);
		}
	}
}

/** How many items stand in the list of each kind. */
const list_length = {
	Freed: 2,
	Linked: 4,
	NegativeWhatEver: 2,
	PositiveInternalized: 3,
	NegativeInternalized: 2,
} as const;

/**
 * Asks for own properties only, because `kind` comes from input: with `in`, an inherited name such
 * as "toString" would count as a kind. "Agent" isn't listed, as its value is no list.
 */
const is_listed = (kind: string): kind is keyof typeof list_length =>
	Object.hasOwn(list_length, kind);

/**
 * An object with one member, whose name is the kind. Its value is the agent itself for `Agent`,
 * and otherwise a flat list: agent, site, agent, site for `Linked`; agent, site, state for
 * `PositiveInternalized`; agent, site for the others. A change of this form has to be made in both
 * directions and in `list_length`.
 */
export const codec: JsonUtil.codec<t<Matching_agent.t>> = {
	to_json: (transformation) => {
		const site_to_json = ({ agent, site }: site<Matching_agent.t>) => [
			Matching_agent.codec.to_json(agent),
			site,
		];
		if (transformation.kind === "Agent")
			return Json.object([
				["Agent", Matching_agent.codec.to_json(transformation.agent)],
			]);
		const items: Json.t[] = site_to_json(transformation.site);
		if (transformation.kind === "Linked")
			items.push(...site_to_json(transformation.partner));
		if (transformation.kind === "PositiveInternalized")
			items.push(transformation.state);
		return Json.object([[transformation.kind, items]]);
	},
	of_json: (json) => {
		const refuse = () => Json.refuse("Incorrect transformation", json);
		if (!Json.is_object(json) || json.names.length !== 1) return refuse();
		const [[kind, value]] = Json.members(json);
		if (kind === "Agent")
			return { kind, agent: Matching_agent.codec.of_json(value) };
		if (!is_listed(kind) || !Json.is_list(value)) return refuse();
		// Checked before any item is read, so that the destructuring, `slice(2)` and `value[2]`
		// below can't run past the end of the list.
		if (value.length !== list_length[kind]) return refuse();
		const site_of_json = ([agent, site]: readonly Json.t[]) => ({
			agent: Matching_agent.codec.of_json(agent),
			site: JsonUtil.int.of_json(site),
		});
		// Takes the first two items and ignores the rest, which is why the whole list can be given
		// here and its tail, for the partner of a bond, below.
		const site = site_of_json(value);
		if (kind === "Linked")
			return { kind, site, partner: site_of_json(value.slice(2)) };
		if (kind === "PositiveInternalized")
			return { kind, site, state: JsonUtil.int.of_json(value[2]) };
		return { kind, site };
	},
};

// What one event does to the mixture

type concrete = t<Agent.t>;
type concrete_site = site<Agent.t>;

/**
 * Compares by identifier, not by object, since the same agent may come from an action, from
 * `sites_of` or from `link_destination`.
 */
const same_site = (a: concrete_site, b: concrete_site): boolean =>
	a.site === b.site && a.agent.id === b.agent.id;

const created_agents = (
	actions: readonly Instantiation.action<Agent.t>[],
): ReadonlySet<number> =>
	new Set(
		actions.flatMap((action) =>
			action.kind === "CreateAgent" ? [action.agent.id] : [],
		),
	);

/**
 * The sites are numbered from 0: an arity of 3 gives sites 0, 1 and 2.
 */
const sites_of = (signatures: Signature.s, agent: Agent.t): concrete_site[] =>
	Array.from(
		{ length: Signature.arity(signatures, agent.type) },
		(_, site) => ({
			agent,
			site,
		}),
	);

/**
 * What the event takes away, asked before it happens. `link_destination` tells
 * what a site is bound to. Each bond is reported once, and nothing of the agents
 * that the event itself creates.
 */
export function negative_transformations_of_ac(
	signatures: Signature.s,
	link_destination: (site: concrete_site) => concrete_site | undefined,
	actions: readonly Instantiation.action<Agent.t>[],
): readonly concrete[] {
	// Collected before the walk, because the walk runs backwards and would meet what is done to a
	// new agent before its creation.
	const created = created_agents(actions);
	// Sites whose link is already reported. Both ends of a bond go in, so that reaching it from
	// the other end adds nothing.
	const done: concrete_site[] = [];
	const removed: concrete[] = [];
	// Say site 0 of agent 1 is bound to site 0 of agent 2, and the event frees the first, then
	// removes agent 2. Walking backwards, the removal comes first: it reports the bond from agent
	// 2 and marks both ends, and freeing site 0 of agent 1 then finds it done.
	const lose_link = (site: concrete_site) => {
		if (created.has(site.agent.id)) return;
		if (done.some((other) => same_site(site, other))) return;
		const partner = link_destination(site);
		done.push(site);
		if (partner === undefined) removed.push({ kind: "Freed", site });
		else {
			done.push(partner);
			removed.push({ kind: "Linked", site, partner });
		}
	};
	// Backwards here and reversed at the end, so the result follows the order of the actions, but
	// a link that several actions touch is reported at the last of them.
	for (const action of actions.toReversed())
		switch (action.kind) {
			case "SetState":
				if (!created.has(action.site.agent.id))
					removed.push({ kind: "NegativeInternalized", site: action.site });
				break;
			case "FreeSite":
				lose_link(action.site);
				break;
			case "LinkSites":
			case "LinkWithFresh":
				// The partner goes first because the list is reversed later; the site then stands
				// before it in the result.
				lose_link(action.partner);
				lose_link(action.site);
				break;
			case "RemoveAgent":
				// Pushed before its links, so that after the reversal they precede it. An agent
				// with two sites gives the link of site 1, that of site 0, then the agent.
				removed.push({ kind: "Agent", agent: action.agent });
				for (const site of sites_of(signatures, action.agent)) lose_link(site);
		}
	return removed.reverse();
}

/**
 * What the event brings. Sites of new agents that it neither binds nor frees are
 * free, and so are the partners that it leaves behind (`side_effects_dst`).
 */
export function positive_transformations_of_ac(
	signatures: Signature.s,
	side_effects_dst: readonly concrete_site[],
	actions: readonly Instantiation.action<Agent.t>[],
): readonly concrete[] {
	// Sites of new agents that no action has bound or freed so far.
	let undecided: concrete_site[] = [];
	const decide = (site: concrete_site) => {
		undecided = undecided.filter((other) => !same_site(site, other));
	};
	const inserted: concrete[] = [];
	// `RemoveAgent` has no case, since it brings nothing.
	for (const action of actions)
		switch (action.kind) {
			case "CreateAgent":
				inserted.push({ kind: "Agent", agent: action.agent });
				// An agent has to be created before an action binds or frees its sites. In the
				// other order `decide` would find nothing to take out, and the site would be
				// reported as free as well.
				undecided.push(...sites_of(signatures, action.agent));
				break;
			case "SetState": {
				const { site, state } = action;
				inserted.push({ kind: "PositiveInternalized", site, state });
				break;
			}
			case "FreeSite":
				inserted.push({ kind: "Freed", site: action.site });
				// Changes nothing for a site of an agent that was there before the event, as such
				// sites never enter `undecided`.
				decide(action.site);
				break;
			case "LinkSites":
			case "LinkWithFresh": {
				const { site, partner } = action;
				inserted.push({ kind: "Linked", site, partner });
				decide(site);
				decide(partner);
			}
		}
	// These come after everything else. A new agent with sites 0, 1 and 2, of which 1 gets bound,
	// gives the agent, the bond, then sites 0 and 2 as free.
	for (const site of [...undecided, ...side_effects_dst])
		inserted.push({ kind: "Freed", site });
	return inserted;
}

/** What makes the pattern out of nothing, agent by agent. */
export function fully_specified_pattern_to_pos(
	pattern: Pattern.cc,
): readonly concrete[] {
	// Sorted by identifier, so that the result doesn't depend on the order in which `types` was
	// filled.
	const agents = [...pattern.types]
		.map(([id, type]) => ({ id, type }))
		.sort((a, b) => a.id - b.id);
	// The agents reached so far, the current one included. If agents 1 and 2 are bound, agent 1
	// doesn't find 2 here and skips the bond; agent 2 finds 1 and makes it.
	const made = new Map<number, Agent.t>();
	const inserted: concrete[] = [];
	for (const agent of agents) {
		made.set(agent.id, agent);
		inserted.push({ kind: "Agent", agent });
		Pattern.sites_of(pattern, agent.id).forEach(({ link, state }, number) => {
			const site = { agent, site: number };
			if (state !== undefined)
				inserted.push({ kind: "PositiveInternalized", site, state });
			if (link.kind === "Free") inserted.push({ kind: "Freed", site });
			// A link that is neither free nor bound adds nothing.
			if (link.kind !== "Bound") return;
			// The end that comes later in the order of the sites makes the bond.
			const partner = made.get(link.node);
			if (partner === undefined) return;
			// For a bond within one agent, where `made` can't tell the ends apart. With sites 0
			// and 2 bound, site 0 leaves it and site 2 makes it.
			if (partner === agent && link.site > number) return;
			inserted.push({
				kind: "Linked",
				site,
				partner: { agent: partner, site: link.site },
			});
		});
	}
	return inserted;
}
