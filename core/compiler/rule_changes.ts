/**
 * What one application of a rule does to the mixture: as transformations for
 * whoever applies it, and as an event for whoever asks afterwards why it happened
 * and what it made possible.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Contact_map from "../site_graphs/contact_map.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import type * as Matching_agent from "../site_graphs/matching_agent.ts";
import type * as Raw_mixture from "../site_graphs/raw_mixture.ts";
import * as LDuvov from "../terms/lDuvov.ts";
import type * as Transformation from "../terms/transformation.ts";
import * as Open_bonds from "./open_bonds.ts";

/**
 * Narrowed to agents that a pattern finds, as opposed to the "Fresh" ones that `transformations`
 * makes up for created agents. Their `component` is what `tests` groups by.
 */
export type matched = Extract<Matching_agent.t, { readonly kind: "Existing" }>;

/** One way to read a rule. */
type reading = {
	/** What the rule finds, as it stands in the model. */
	readonly written: LDuvov.rule_mixture;
	/**
	 * The same without open bonds: the partners that were not written stand behind
	 * the others.
	 */
	readonly completed: LDuvov.rule_mixture;
	/** The node of the patterns for an agent of the completed mixture. */
	readonly agent_at: (place: number) => matched;
	/**
	 * An agent's index here becomes the `id` of its "Fresh" agent, and `action_of_insertion` looks
	 * it up again by that id, so both need the same array in the same order.
	 */
	readonly created: Raw_mixture.t;
};

type site = Instantiation.site<Matching_agent.t>;
type transformation = Transformation.t<Matching_agent.t>;

/** The bonds of which one end was met, with its place in the text. */
type half_bonds = Map<number, Loc.annoted<site>>;

/** The first end of the bond when the second one is met. */
function first_end(
	halves: half_bonds,
	bond: number,
	end: Loc.annoted<site>,
): site | undefined {
	// A bond met for the first time is stored and gives undefined; the second time its entry is
	// taken out and the stored site returned. Whatever is left in the map after a walk is
	// therefore a bond with one end only. If bond 3 is met at site a and then at site b, the calls
	// give undefined and a.
	const first = halves.get(bond);
	if (first === undefined) halves.set(bond, end);
	else halves.delete(bond);
	return first?.[0];
}

/**
 * Raised for a bond that is still in a map of half bonds when the walk is over; `range` is the
 * place of the one end that was met.
 */
export function link_occurence_failure(bond: number, range: Loc.t): never {
	throw new ExceptionDefn.Internal_Error(
		`Bond ${bond} doesn't have two ends in the compiled rule. Please report this`,
		range,
	);
}

// Transformations

export type transformations = {
	readonly removed: readonly transformation[];
	readonly inserted: readonly transformation[];
};

/** An agent goes after all that its sites show, and comes before it. */
export function transformations({
	completed,
	agent_at,
	created,
}: reading): transformations {
	// The same agent objects serve the "Agent" insertions and all sites of created agents below.
	const new_agents = created.map(
		({ type }, id): Matching_agent.t => ({ kind: "Fresh", type, id }),
	);
	const removed: transformation[] = [];
	// Starting with the new agents puts them ahead of every state and bond that is inserted on
	// them.
	const inserted: transformation[] = new_agents.map((agent) => ({
		kind: "Agent",
		agent,
	}));
	// Bonds found and bonds made are paired in separate maps, because the number in a link and the
	// number in a switching are independent: a broken bond 1 must not be paired with a new bond 1.
	const broken: half_bonds = new Map();
	const made: half_bonds = new Map();

	const define_positive_transformation = (
		end: Loc.annoted<site>,
		switching: LDuvov.switching,
	): void => {
		// A freed site is entered at once, but a bond only when its second end comes by, so that
		// it is inserted once and not twice.
		const [site] = end;
		if (switching.kind === "Freed") inserted.push({ kind: "Freed", site });
		if (switching.kind !== "Linked") return;
		const first = first_end(made, switching.bond, end);
		if (first !== undefined)
			inserted.push({ kind: "Linked", site: first, partner: site });
	};
	const define_full_transformation = (
		end: Loc.annoted<site>,
		link: LDuvov.rule_link,
		switching: LDuvov.switching,
	): void => {
		// A maintained end never gets into `broken`. If only one end of a found bond changes, the
		// bond stays half and the check at the end throws.
		if (switching.kind === "Maintained") return;
		const [site] = end;
		// A named bond is removed once, at its second end. A site that was free loses its "Freed"
		// entry, and for the remaining kinds of link, where no partner is known here,
		// "NegativeWhatEver" stands in.
		if (link.kind === "Bond") {
			const first = first_end(broken, link.bond, end);
			if (first !== undefined)
				removed.push({ kind: "Linked", site: first, partner: site });
		} else if (link.kind === "FREE") removed.push({ kind: "Freed", site });
		else removed.push({ kind: "NegativeWhatEver", site });
		define_positive_transformation(end, switching);
	};

	// Created agents are walked before the found ones while sharing `made`, so in a new bond
	// between a created and a found agent the created one is always the first end.
	created.forEach(({ sites, internals }, id) => {
		sites.forEach((bond, number) => {
			const site = { agent: new_agents[id], site: number };
			const state = internals[number];
			// No state given means that nothing is inserted for it, whereas a site without a bond
			// is entered explicitly as "Freed" just below.
			if (state !== undefined)
				inserted.push({ kind: "PositiveInternalized", site, state });
			// Bonds of created agents come without a place in the text, hence the dummy; a failure
			// reported for such an end has no useful range.
			define_positive_transformation(
				Loc.annot_with_dummy(site),
				bond === undefined ? { kind: "Freed" } : { kind: "Linked", bond },
			);
		});
	});
	completed.forEach(({ ra_ports, ra_ints }, place) => {
		ra_ports.forEach(({ link: [link, range], switching }, number) => {
			const state = ra_ints[number];
			// Nothing is asked of the state and the bond stays: there is nothing to do. With a
			// state to handle, the walk goes on even if the bond is maintained.
			if (state.kind === "Any_state" && switching.kind === "Maintained") return;
			const site = { agent: agent_at(place), site: number };
			// A change from state 0 to 1 removes the old state and then inserts 1; from 1 to 1
			// does neither; a state without `to` is only removed.
			if (state.kind !== "Any_state" && !is_kept(state))
				removed.push({ kind: "NegativeInternalized", site });
			if ("to" in state && !is_kept(state))
				inserted.push({ kind: "PositiveInternalized", site, state: state.to });
			define_full_transformation([site, range], link, switching);
		});
	});
	// A pass of its own, because a bond is removed at its second end, which may belong to a later
	// agent. Erasing agents in the loop above could put an agent's removal before that of its own
	// bond.
	completed.forEach(({ ra_erased }, place) => {
		if (ra_erased) removed.push({ kind: "Agent", agent: agent_at(place) });
	});
	// Both maps must be empty by now. The first leftover throws, broken bonds before made ones.
	for (const [bond, [, range]] of [...broken, ...made])
		link_occurence_failure(bond, range);
	return { removed, inserted };
}

/**
 * A state that is written as changed but ends as it began counts as tested only.
 */
const is_kept = (state: LDuvov.rule_internal): boolean =>
	state.kind === "Val_changed" && state.from === state.to;

// Events

/**
 * The event speaks of what was written: it tests nothing of the other agents, and
 * what happens to them is a side effect.
 */
export function event(
	contact_map: Contact_map.t,
	reading: reading,
	{ removed, inserted }: transformations,
): Instantiation.event<Matching_agent.t> {
	const { written, completed, agent_at, created } = reading;
	// Insertions of kind "Freed" yield no action here, nor do removals other than of agents.
	// "FreeSite" is added in the walk below, and only for sites whose change was written.
	const actions = [
		...inserted.flatMap((one) => action_of_insertion(created, one)),
		...removed.flatMap((one) =>
			one.kind === "Agent"
				? [{ kind: "RemoveAgent", agent: one.agent } as const]
				: [],
		),
	];
	const side_effects_src: Instantiation.side_effect<Matching_agent.t>[] = [];
	const side_effects_dst: site[] = [];
	completed.forEach(({ ra_type, ra_ports }, place) => {
		ra_ports.forEach(({ switching }, number) => {
			if (switching.kind === "Maintained") return;
			const site = { agent: agent_at(place), site: number };
			// Both mixtures share their places, and the partners added by completion lie past the
			// end of `written`, which is why the lookup may give undefined.
			const before = written[place]?.ra_ports[number];
			// The site changes in the completed mixture, but the rule as written doesn't mention
			// it or leaves it alone: it suffers the effect of a change made elsewhere, so it is
			// noted as a destination and gets no action.
			if (before === undefined || before.switching.kind === "Maintained") {
				side_effects_dst.push(site);
				return;
			}
			if (switching.kind === "Freed") actions.push({ kind: "FreeSite", site });
			// Only a bond broken without naming its partner is a source of side effects. Where the
			// contact map knows no port that could be bound here, there is nobody to be affected
			// and nothing is noted.
			const bond = unnamed_partner(before.link[0]);
			if (
				bond !== undefined &&
				Open_bonds.ports_from_contact_map(contact_map, ra_type, number).length >
					0
			)
				side_effects_src.push([site, bond]);
		});
	});
	return {
		tests: tests(reading),
		actions,
		side_effects_src,
		side_effects_dst,
		connectivity_tests: [],
	};
}

function action_of_insertion(
	created: Raw_mixture.t,
	one: transformation,
): readonly Instantiation.action<Matching_agent.t>[] {
	if (one.kind === "Agent" && one.agent.kind === "Fresh") {
		// States are listed for each site, undefined ones included, paired with the site number.
		const { internals } = created[one.agent.id];
		const sites = internals.map((state, site) => [site, state] as const);
		return [{ kind: "CreateAgent", agent: one.agent, sites }];
	}
	if (one.kind === "PositiveInternalized")
		return [{ kind: "SetState", site: one.site, state: one.state }];
	if (one.kind !== "Linked") return [];
	const { site, partner } = one;
	// `LinkWithFresh` takes the created agent as its `partner`, so the ends are swapped when the
	// first is fresh. If both are, the swap does no harm.
	if (site.agent.kind === "Fresh")
		return [{ kind: "LinkWithFresh", site: partner, partner: site }];
	const kind = partner.agent.kind === "Fresh" ? "LinkWithFresh" : "LinkSites";
	return [{ kind, site, partner }];
}

/** What the rule says of a bond that it breaks without naming the other end. */
function unnamed_partner(
	link: LDuvov.rule_link,
): Instantiation.binding_state<Matching_agent.t> | undefined {
	// A free site has no bond to speak of, and a numbered bond has a named partner, so both fall
	// to the default.
	switch (link.kind) {
		case "ANY":
		case "ANY_FREE":
			return { kind: "AnyLink" };
		case "SOME":
			return { kind: "SomeLink" };
		case "Bond_type":
			return {
				kind: "LinkOfType",
				partner: { type: link.agent_type, site: link.site },
			};
		default:
			return undefined;
	}
}

/** By pattern. */
function tests({
	written,
	completed,
	agent_at,
}: reading): Instantiation.test<Matching_agent.t>[][] {
	// The outer index is the component of the agent, so agents of one pattern share a list even if
	// they don't follow each other in the mixture.
	const by_pattern: Instantiation.test<Matching_agent.t>[][] = [];
	const bonds: half_bonds = new Map();
	written.forEach(({ ra_ports, ra_ints }, place) => {
		const agent = agent_at(place);
		by_pattern[agent.component] ??= [];
		const tests = by_pattern[agent.component];
		tests.push({ kind: "AgentPresent", agent });
		ra_ports.forEach(({ link: [link, range] }, number) => {
			const site = { agent, site: number };
			const state = LDuvov.tested_state(ra_ints[number]);
			if (state !== undefined) tests.push({ kind: "HasState", site, state });
			// Whether a site is tested to be free is read from `completed`, not from `written`: a
			// link that was left open gets "SiteFree" in the reading that settles it as free.
			if (link.kind === "SOME") tests.push({ kind: "SiteBound", site });
			else if (link.kind === "Bond_type")
				tests.push({
					kind: "BoundToType",
					site,
					partner: { type: link.agent_type, site: link.site },
				});
			else if (link.kind === "Bond") {
				// One test per bond, entered with its second end and naming both.
				const first = first_end(bonds, link.bond, [site, range]);
				if (first !== undefined)
					tests.push({ kind: "BoundToSite", site: first, partner: site });
			} else if (completed[place].ra_ports[number].link[0].kind === "FREE")
				tests.push({ kind: "SiteFree", site });
		});
	});
	return by_pattern;
}
