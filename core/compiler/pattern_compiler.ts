/**
 * From rules and patterns over whole mixtures to rules over connected patterns. A
 * mixture that leaves open which agents are bound gives several of them.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Operator from "../dataStructures/operator.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Renaming from "../dataStructures/renaming.ts";
import type * as Agent from "../site_graphs/agent.ts";
import type * as Contact_map from "../site_graphs/contact_map.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import type * as Matching_agent from "../site_graphs/matching_agent.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Pattern_pre_env from "../site_graphs/pattern_pre_env.ts";
import type * as Raw_mixture from "../site_graphs/raw_mixture.ts";
import * as LDuvov from "../terms/lDuvov.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Rule_printer from "../terms/rule_printer.ts";
import * as Open_bonds from "./open_bonds.ts";
import * as Rule_changes from "./rule_changes.ts";

/** Where patterns are made, and what the model can bind. */
export type context = {
	readonly pre_env: Pattern_pre_env.t;
	readonly contact_map: Contact_map.t;
	/** Is told how each mixture was completed. */
	readonly report?: (text: string) => void;
};

/** What the mixture alone says of an elementary rule. */
type compiled = Pick<
	Primitives.elementary_rule,
	"connected_components" | "removed" | "inserted" | "instantiations"
>;

/**
 * One rule for each way to complete the mixture. `origin` names what depends on
 * the patterns of the n-th one, from 0.
 */
export function connected_components_sum_of_am(
	context: context,
	mixture: LDuvov.rule_mixture,
	created: Raw_mixture.t,
	origin: (n: number) => Operator.rev_dep | undefined,
): readonly compiled[] {
	const { contact_map, pre_env } = context;
	const alternatives = Open_bonds.complete(contact_map, mixture);
	context.report?.(print_alternatives(pre_env, alternatives, created));
	return alternatives.map((completed, n) => {
		const { patterns, agent_at } = connected_components(
			pre_env,
			completed,
			origin(n),
		);
		const reading = { written: mixture, completed, agent_at, created };
		const changes = Rule_changes.transformations(reading);
		return {
			connected_components: patterns,
			...changes,
			instantiations: () => Rule_changes.event(contact_map, reading, changes),
		};
	});
}

/** A combination of patterns, with what it says of the agents that were written. */
type found = {
	readonly patterns: readonly Pattern.id[];
	readonly tests: Instantiation.event<Matching_agent.t>["tests"];
};

export const connected_components_sum_of_pattern = (
	context: context,
	mixture: LDuvov.rule_mixture,
): readonly found[] =>
	connected_components_sum_of_am(context, mixture, [], () => undefined).map(
		({ connected_components, removed, inserted, instantiations }) => {
			Failure.assert(
				removed.length === 0 && inserted.length === 0,
				"a pattern changes nothing",
			);
			return { patterns: connected_components, tests: instantiations().tests };
		},
	);

/**
 * What an expression counts. The number of agents that no bond holds together is the
 * product of their numbers, so an open bond is only completed within its own group.
 */
export function pattern_count(
	context: context,
	mixture: LDuvov.rule_mixture,
	origin?: Operator.rev_dep,
): Primitives.pattern_count {
	const { contact_map, pre_env } = context;
	let combinations: Primitives.pattern_count["combinations"] = [[]];
	for (const group of groups(mixture)) {
		const alternatives = Open_bonds.complete(contact_map, group);
		context.report?.(print_alternatives(pre_env, alternatives, []));
		const counted = alternatives.map(
			(completed) => connected_components(pre_env, completed, origin).patterns,
		);
		combinations = combinations.flatMap((others) =>
			counted.map((patterns) => [...others, ...patterns]),
		);
	}
	return { written: mixture, combinations };
}

/** The agents that hang together by the bonds that were written. */
function groups(mixture: LDuvov.rule_mixture): readonly LDuvov.rule_mixture[] {
	const { first_end, places, partners } = ends_of_bonds(mixture);
	const groups: LDuvov.rule_mixture[] = [];
	const found = new Set<number>();
	for (const start of mixture.keys()) {
		if (found.has(start)) continue;
		const group = new Set([start]);
		// The loop also visits the partners that are added on the way.
		for (const place of group) {
			found.add(place);
			mixture[place].ra_ports.forEach((_, site) => {
				const partner = partners[first_end[place] + site];
				if (partner !== no_partner) group.add(places[partner]);
			});
		}
		groups.push(mixture.filter((_, place) => group.has(place)));
	}
	return groups;
}

function print_alternatives(
	pre_env: Pattern_pre_env.t,
	alternatives: readonly LDuvov.rule_mixture[],
	created: Raw_mixture.t,
): string {
	const vocabulary = { ...pre_env, no_counters: false };
	const texts = alternatives.map((mixture) =>
		Rule_printer.print_rule_mixture(mixture, created, vocabulary, true),
	);
	return [`Readings of the mixture: ${texts.length}`, ...texts].join(
		Pp.line_break,
	);
}

// Patterns

/**
 * The sites of a mixture, numbered one after the other. Rules about long counters have
 * a million bonds, so all of this is plain numbers.
 */
type ends = {
	/** By place of an agent: the number of its first site. */
	readonly first_end: Int32Array;
	/** By site: the place of its agent, and the site at the other end of its bond. */
	readonly places: Int32Array;
	readonly partners: Int32Array;
};

const no_partner = -1;

/**
 * Makes a pattern of each group of agents that hang together. `agent_at` tells where
 * an agent of the mixture has gone.
 */
function connected_components(
	pre_env: Pattern_pre_env.t,
	mixture: LDuvov.rule_mixture,
	origin: Operator.rev_dep | undefined,
): {
	readonly patterns: readonly Pattern.id[];
	readonly agent_at: (place: number) => Rule_changes.matched;
} {
	const { first_end, places: agent_of, partners } = ends_of_bonds(mixture);
	const patterns: Pattern.id[] = [];
	const nodes: Agent.t[] = [];
	/** By place: the number of the node, and the group. */
	const ids = new Int32Array(mixture.length);
	const components = new Int32Array(mixture.length).fill(-1);
	for (const [start, { ra_type }] of mixture.entries()) {
		if (components[start] >= 0) continue;
		const work = Pattern_pre_env.begin_new(pre_env);
		nodes[start] = Pattern_pre_env.new_node(work, ra_type);
		const places = [start];
		// The loop also visits the partners that are added on the way.
		for (const place of places) {
			const node = nodes[place];
			const { ra_ports, ra_ints } = mixture[place];
			ra_ports.forEach(({ link: [link] }, site) => {
				if (link.kind === "FREE") Pattern_pre_env.new_free(work, node, site);
				const end = partners[first_end[place] + site];
				if (end === no_partner) return;
				const other = agent_of[end];
				if (nodes[other] === undefined) {
					const { ra_type } = mixture[other];
					nodes[other] = Pattern_pre_env.new_node(work, ra_type);
					places.push(other);
				}
				const other_site = end - first_end[other];
				Pattern_pre_env.new_link(work, node, site, nodes[other], other_site);
				// A bond is made at its first end.
				partners[end] = no_partner;
			});
			ra_ints.forEach((state, site) => {
				const tested = LDuvov.tested_state(state);
				if (tested !== undefined)
					Pattern_pre_env.new_internal_state(work, node, site, tested);
			});
		}
		const { id, renaming } = Pattern_pre_env.finish_new(work, origin);
		for (const place of places) {
			ids[place] = Renaming.apply(renaming, nodes[place].id);
			components[place] = patterns.length;
		}
		patterns.push(id);
	}
	const agent_at = (place: number): Rule_changes.matched => ({
		kind: "Existing",
		agent: { id: ids[place], type: mixture[place].ra_type },
		component: components[place],
	});
	return { patterns, agent_at };
}

function ends_of_bonds(mixture: LDuvov.rule_mixture): ends {
	const first_end = new Int32Array(mixture.length);
	let sites = 0;
	mixture.forEach(({ ra_ports }, place) => {
		first_end[place] = sites;
		sites += ra_ports.length;
	});
	const places = new Int32Array(sites);
	const partners = new Int32Array(sites).fill(no_partner);
	const refuse = (bond: number, end: number): never => {
		const place = places[end];
		const { link } = mixture[place].ra_ports[end - first_end[place]];
		return Rule_changes.link_occurence_failure(bond, Loc.range_of(link));
	};
	const firsts = new Map<number, number>();
	mixture.forEach(({ ra_ports }, place) => {
		ra_ports.forEach(({ link: [link] }, site) => {
			const end = first_end[place] + site;
			places[end] = place;
			if (link.kind !== "Bond") return;
			const first = firsts.get(link.bond);
			if (first === undefined) firsts.set(link.bond, end);
			else if (partners[first] !== no_partner) refuse(link.bond, first);
			else {
				partners[first] = end;
				partners[end] = first;
			}
		});
	});
	for (const [bond, end] of firsts)
		if (partners[end] === no_partner) refuse(bond, end);
	return { first_end, places, partners };
}
