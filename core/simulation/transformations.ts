/**
 * Changes a mixture that belongs to no run, one transformation after the other: to
 * see what a rule makes of some agents, or where a complex holds which patterns.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import type * as Agent from "../site_graphs/agent.ts";
import * as Edges from "../site_graphs/edges.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import type * as Matching_agent from "../site_graphs/matching_agent.ts";
import type * as Signature from "../site_graphs/signature.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Transformation from "../terms/transformation.ts";

/**
 * Rewrites a mixture in place by taking away what a rule removes and then bringing what it
 * inserts, each named through an instance that maps pattern agents to mixture agents. Both halves
 * of a rule share one list of sites whose bond was broken from the far end. Later steps strike out
 * the sites they deal with, and whatever is left at the end becomes free. The removals have to
 * come first, as insertions may reuse the same sites. Single positive transformations can also be
 * applied alone, without that list.
 */
type concrete = Transformation.t<Agent.t>;

/** Sites that have lost their partner, until the event says what becomes of them. */
type side_effects = Instantiation.site<Agent.t>[];

/** Takes away what the transformation names. */
function apply_negative_transformation(
	edges: Edges.t,
	side_effects: side_effects,
	transformation: concrete,
): void {
	switch (transformation.kind) {
		case "Agent":
			Edges.remove_agent(edges, transformation.agent.id);
			break;
		case "Freed": {
			const { agent, site } = transformation.site;
			Edges.remove_free(edges, agent.id, site);
			break;
		}
		case "Linked": {
			const { site, partner } = transformation;
			Edges.remove_link(
				edges,
				site.agent.id,
				site.site,
				partner.agent.id,
				partner.site,
			);
			break;
		}
		// The site may be bound, free or already stripped, so its condition is looked up. If a
		// rule names both ends of one bond this way, the first end breaks it and lists the second;
		// the second is then neither bound nor free and only leaves the list.
		case "NegativeWhatEver": {
			const { agent, site } = transformation.site;
			const partner = Edges.link_destination(edges, agent.id, site);
			if (partner !== undefined) {
				Edges.remove_link(
					edges,
					agent.id,
					site,
					partner.agent.id,
					partner.site,
				);
				side_effects.push(partner);
			} else if (Edges.is_free(edges, agent.id, site))
				Edges.remove_free(edges, agent.id, site);
			// The bond has been broken from its other end.
			else settle(side_effects, transformation.site);
			break;
		}
		case "NegativeInternalized": {
			const { agent, site } = transformation.site;
			Edges.remove_internal(edges, agent.id, site);
			break;
		}
		case "PositiveInternalized":
			throw new ExceptionDefn.Internal_Error(
				"A new state stands among what an event takes away",
			);
	}
}

function settle(
	side_effects: side_effects,
	{ agent, site }: Instantiation.site<Agent.t>,
): void {
	// Agent and site numbers are compared because the listed object and the one sought may be
	// distinct objects for the same site.
	const place = side_effects.findIndex(
		(other) => other.site === site && other.agent.id === agent.id,
	);
	// Finding nothing is normal here, but splicing at -1 would drop the last entry.
	if (place !== -1) side_effects.splice(place, 1);
}

/** Brings what the transformation names; an agent gets the number that it has there. */
export function apply_concrete_positive_transf(
	edges: Edges.t,
	signatures: Signature.s,
	transformation: concrete,
): void {
	switch (transformation.kind) {
		case "Agent": {
			const { id, type } = transformation.agent;
			Edges.add_agent(edges, id, signatures, type);
			break;
		}
		case "Freed": {
			const { agent, site } = transformation.site;
			Edges.add_free(edges, agent.id, site);
			break;
		}
		case "Linked": {
			const { site, partner } = transformation;
			Edges.add_link(
				edges,
				site.agent.id,
				site.site,
				partner.agent.id,
				partner.site,
			);
			break;
		}
		case "PositiveInternalized": {
			const { agent, site } = transformation.site;
			Edges.add_internal(edges, agent.id, site, transformation.state);
			break;
		}
		// Agent, Freed and Linked serve both directions, so only the two purely negative kinds end
		// up here.
		default:
			throw new ExceptionDefn.Internal_Error(
				"Something that an event takes away stands among what it brings",
			);
	}
}

/** Applies a rule to the agents that `instance` puts under its left side. */
export function apply_rule(
	edges: Edges.t,
	signatures: Signature.s,
	rule: Primitives.elementary_rule,
	instance: Matching_agent.instance,
): void {
	const side_effects: side_effects = [];
	for (const transformation of rule.removed)
		apply_negative_transformation(
			edges,
			side_effects,
			Transformation.concretize(transformation, instance),
		);
	// Maps the number of a fresh agent within the rule to its number in the mixture. An agent must
	// therefore be inserted before any transformation that names it.
	const created = new Map<number, number>();
	const in_mixture: Matching_agent.instance = (agent) =>
		agent.kind === "Fresh" ? created.get(agent.id) : instance(agent);
	for (const transformation of rule.inserted) {
		if (transformation.kind === "Agent") {
			const { agent } = transformation;
			Failure.assert(agent.kind === "Fresh", "A rule creates a new agent");
			created.set(
				agent.id,
				Edges.add_agent(edges, undefined, signatures, agent.type),
			);
			continue;
		}
		const concrete = Transformation.concretize(transformation, in_mixture);
		// Without this, the last loop would also mark as free a site that is bound just below.
		if ("site" in concrete) settle(side_effects, concrete.site);
		if ("partner" in concrete) settle(side_effects, concrete.partner);
		apply_concrete_positive_transf(edges, signatures, concrete);
	}
	// This waits for all insertions, since any of them may still claim a listed site. A listed
	// partner may itself have been removed by the rule, hence the test.
	for (const { agent, site } of side_effects)
		if (Edges.is_agent(edges, agent)) Edges.add_free(edges, agent.id, site);
}
