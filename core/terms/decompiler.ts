/**
 * Compiled patterns, expressions and rules turned back into agents and their sites,
 * so that they can be printed as model text.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import type * as Matching_agent from "../site_graphs/matching_agent.ts";
import * as Pattern from "../site_graphs/pattern.ts";
import * as Pattern_env from "../site_graphs/pattern_env.ts";
import type * as Raw_mixture from "../site_graphs/raw_mixture.ts";
import * as Signature from "../site_graphs/signature.ts";
import * as Alg_expr from "./alg_expr.ts";
import * as LDuvov from "./lDuvov.ts";
import type * as Primitives from "./primitives.ts";

/** The agents of several patterns. Each bond has a number of its own. */
type agents = {
	/** By pattern, then by node. */
	readonly by_node: readonly Map<number, LDuvov.rule_agent>[];
	/**
	 * The first number that no bond has yet. `ltolva_of_elementary_rule` counts on from it for the
	 * bonds that a rule makes.
	 */
	next_bond: number;
};

const port = (link: LDuvov.rule_link): LDuvov.port => ({
	link: Loc.annot_with_dummy(link),
	switching: LDuvov.maintained,
});

/**
 * The counter stands outside the loop over the patterns, so numbers run on from one to the next: a
 * pattern with one bond and a second with two get 1, then 2 and 3, and `next_bond` is 4. Otherwise
 * unrelated bonds would look like one when the patterns are printed side by side.
 */
function agents_of_patterns(patterns: readonly Pattern.cc[]): agents {
	let next_bond = 1;
	const by_node = patterns.map((content) => {
		const agents = new Map<number, LDuvov.rule_agent>();
		// Ascending order fixes the numbering of the bonds and the order in the map, which
		// `mixture_of` keeps.
		for (const node of [...content.nodes.keys()].sort((a, b) => a - b)) {
			const ra_type = Pattern.find_ty(content, node);
			const sites = Pattern.sites_of(content, node);
			// Bound sites begin as ANY, and the loop below writes the bond over that at both ends.
			// A state that the pattern asks for becomes a change to itself: state 2 gives from 2
			// to 2.
			const agent: LDuvov.rule_agent = {
				ra_type,
				ra_erased: false,
				ra_ports: sites.map(({ link }) =>
					port({ kind: link.kind === "Free" ? "FREE" : "ANY" }),
				),
				ra_ints: sites.map(({ state }) =>
					state === undefined
						? { kind: "Any_state" }
						: { kind: "Val_changed", from: state, to: state },
				),
			};
			// Entered before its sites are looked at, so that a bond between two sites of one
			// agent finds its partner.
			agents.set(node, agent);
			sites.forEach(({ link }, site) => {
				if (link.kind !== "Bound") return;
				// The end that comes later makes the bond for both.
				const partner = agents.get(link.node);
				if (partner === undefined) return;
				// Both ends of a bond inside one agent get this far. With sites 0 and 2 bound to
				// each other, site 0 is skipped and site 2 makes the bond, so it gets one number
				// instead of two.
				if (partner === agent && site < link.site) return;
				const bond = next_bond++;
				// Describes the opposite end: this agent's port gets the partner's site and type,
				// and the partner's port gets this agent's.
				const end = (site: number, agent_type: number) =>
					port({ kind: "Bond", bond, annotation: { site, agent_type } });
				agent.ra_ports[site] = end(link.site, partner.ra_type);
				partner.ra_ports[link.site] = end(site, ra_type);
			});
		}
		return agents;
	});
	return { by_node, next_bond };
}

const stored = (
	env: Pattern_env.t,
	patterns: readonly Pattern.id[],
): readonly Pattern.cc[] =>
	patterns.map((pattern) => Pattern_env.get(env, pattern).content);

const mixture_of = ({ by_node }: agents): LDuvov.rule_mixture =>
	by_node.flatMap((agents) => [...agents.values()]);

export const mixture_of_patterns = (
	env: Pattern_env.t,
	patterns: readonly Pattern.id[],
): LDuvov.rule_mixture => mixture_of(agents_of_patterns(stored(env, patterns)));

export const mixture_of_cc = (pattern: Pattern.cc): LDuvov.rule_mixture =>
	mixture_of(agents_of_patterns([pattern]));

/**
 * A count holds its mixture as it was written, so no pattern has to be looked up for it.
 */
const translate = (
	reference: Alg_expr.reference<Primitives.pattern_count, number>,
): LDuvov.alg_expr =>
	reference.kind === "Pattern_count"
		? { kind: "Pattern_count", mix: reference.mix.written }
		: reference;

export const alg_expr = (
	expr: Loc.annoted<Primitives.alg_expr>,
): Loc.annoted<LDuvov.alg_expr> => Alg_expr.map(expr, translate);

export const bool_expr = (
	expr: Loc.annoted<Primitives.bool_expr>,
): Loc.annoted<LDuvov.bool_expr> => Alg_expr.map(expr, translate);

/** The agents that the rule tests, with what it does to them, and those it creates. */
export function ltolva_of_elementary_rule(
	env: Pattern_env.t,
	rule: Primitives.elementary_rule,
): { readonly mixture: LDuvov.rule_mixture; readonly created: Raw_mixture.t } {
	const { signatures } = env;
	// This call makes the arrays anew, so changing them in place below leaves the stored patterns
	// untouched.
	const agents = agents_of_patterns(stored(env, rule.connected_components));
	const created = new Map<number, Raw_mixture.agent>();

	const find = (component: number, node: number): LDuvov.rule_agent => {
		const agent = agents.by_node[component]?.get(node);
		Failure.assert(agent !== undefined, "the rule changes what it matches");
		return agent;
	};
	// Without a bond the site is freed. A created agent stores the bond number itself; a matched
	// one keeps its tested link beside the new switching.
	const change_link = (
		{ agent, site }: Instantiation.site<Matching_agent.t>,
		bond: number | undefined,
	) => {
		if (agent.kind === "Fresh") {
			const { sites } = raw_agent(signatures, created, agent.type, agent.id);
			sites[site] = bond;
			return;
		}
		const { ra_ports } = find(agent.component, agent.agent.id);
		const switching: LDuvov.switching =
			bond === undefined ? { kind: "Freed" } : { kind: "Linked", bond };
		ra_ports[site] = { link: ra_ports[site].link, switching };
	};

	for (const change of rule.inserted)
		switch (change.kind) {
			case "Agent":
				// Entered here even if no other change gives the agent a bond or a state.
				if (change.agent.kind === "Fresh")
					raw_agent(signatures, created, change.agent.type, change.agent.id);
				break;
			case "Freed":
				change_link(change.site, undefined);
				break;
			case "Linked": {
				// One number for both ends, after those of the tested bonds: if the patterns use 1
				// and 2, the first new bond is 3.
				const bond = agents.next_bond++;
				change_link(change.site, bond);
				change_link(change.partner, bond);
				break;
			}
			case "PositiveInternalized": {
				const { agent, site } = change.site;
				const to = change.state;
				if (agent.kind === "Fresh") {
					const { internals } = raw_agent(
						signatures,
						created,
						agent.type,
						agent.id,
					);
					internals[site] = to;
					break;
				}
				const { ra_ints } = find(agent.component, agent.agent.id);
				const from = LDuvov.tested_state(ra_ints[site]);
				ra_ints[site] =
					from === undefined
						? { kind: "Any_changed", to }
						: { kind: "Val_changed", from, to };
			}
		}

	// Comes after the insertions, so that an erased agent ends with all its ports erased, whatever
	// was set on them before. Other removals are passed over, because the patterns already tell
	// what was tested.
	for (const change of rule.removed)
		if (change.kind === "Agent") {
			const { agent } = change;
			Failure.assert(agent.kind === "Existing", "rules remove what they match");
			const { component } = agent;
			const { id } = agent.agent;
			const erased = LDuvov.agent_to_erased(find(component, id), signatures);
			// Erasure gives a new agent, so the map has to be updated. Setting an existing key
			// keeps its place in the order.
			agents.by_node[component].set(id, erased);
		}

	const new_agents = [...created].sort(([a], [b]) => a - b);
	return {
		mixture: mixture_of(agents),
		created: new_agents.map(([, agent]) => agent),
	};
}

/** The created agent with this number; at first all its sites are free. */
function raw_agent(
	signatures: Signature.s,
	created: Map<number, Raw_mixture.agent>,
	type: number,
	id: number,
): Raw_mixture.agent {
	let agent = created.get(id);
	if (agent === undefined) {
		// A function, so that sites and internals get an array each; in a shared one a bond number
		// would show up as a state.
		const none = () =>
			Array<undefined>(Signature.arity(signatures, type)).fill(undefined);
		agent = { type, sites: none(), internals: none() };
		created.set(id, agent);
	}
	return agent;
}

export const rule = (
	env: Pattern_env.t,
	rule: Primitives.elementary_rule,
): LDuvov.rule => ({
	...ltolva_of_elementary_rule(env, rule),
	delta_tokens: rule.delta_tokens.map(([quantity, token]) => [
		alg_expr(quantity),
		token,
	]),
	rate: alg_expr(rule.rate),
	unary_rate: rule.unary_rate && {
		rate: alg_expr(rule.unary_rate.rate),
		max_distance:
			rule.unary_rate.max_distance &&
			alg_expr(Loc.annot_with_dummy(rule.unary_rate.max_distance)),
	},
	edit_style: true,
});
