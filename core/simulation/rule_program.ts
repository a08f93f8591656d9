/**
 * A rule made ready for a run: where one event of it has to look and what it
 * changes, as plain integers. Agents are named by their place in one list, which
 * holds those of the first pattern, then those of the next ones, then those that
 * the rule creates.
 *
 * An event first looks for the instances that it is about to break, then changes
 * the mixture, then looks for the new instances. So no pattern is ever sought in a
 * mixture that is half changed.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import type * as Agent from "../site_graphs/agent.ts";
import * as Instantiation from "../site_graphs/instantiation.ts";
import * as Matching from "../site_graphs/matching.ts";
import * as Matching_agent from "../site_graphs/matching_agent.ts";
import * as Pattern from "../site_graphs/pattern.ts";
import * as Pattern_env from "../site_graphs/pattern_env.ts";
import * as Questions from "../site_graphs/questions.ts";
import * as Signature from "../site_graphs/signature.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Transformation from "../terms/transformation.ts";
import * as Expr_interpreter from "./expr_interpreter.ts";
import * as Outdated from "./outdated.ts";

export type t = {
	readonly rule: Primitives.elementary_rule;
	readonly patterns: Int32Array;
	/** By pattern, where its agents begin; last, where the created ones do. */
	readonly places: Int32Array;
	/** The number of agents. */
	readonly size: number;
	/** The instances that the event always breaks, and those that it always makes. */
	readonly lost_roots: Int32Array;
	readonly gained_roots: Int32Array;
	/** What is outdated because of them. */
	readonly readers: Outdated.readers;
	/** Where else to look for instances, before the change and after it. */
	readonly lost: Int32Array;
	readonly gained: Int32Array;
	readonly changes: Int32Array;
	/** Its agents have the number of their place. */
	readonly event: Instantiation.event<Agent.t>;
	readonly tokens: readonly {
		readonly token: number;
		readonly quantity: Expr_interpreter.program;
	}[];
};

// Known instances have two numbers each: the pattern, and the agent under its root.

// Where to look: four numbers each

/** program of the domain, agent, its partner or itself */
export const answers = 1;
/** agent, site: whatever its link shows */
export const shows_link = 2;
/** agent, site: whatever state it is in */
export const shows_state = 3;

// What to change: five numbers each

/** agent, type */
export const create_agent = 0;
/** agent, site, agent, site */
export const unlink = 1;
/** agent, site: breaks the bond, if there is one, and leaves the partner free. */
export const cut = 2;
/** agent, site */
export const free = 3;
/** agent, site, agent, site */
export const link = 4;
/** agent, site, state */
export const set_state = 5;
/** agent */
export const remove_agent = 6;

type agent = { readonly place: number; readonly type: number };
type site = Instantiation.site<agent>;

/** What the left side says about a site. */
type known = {
	readonly partner: site | "free" | undefined;
	readonly state: number;
};

export function compile(
	domain: Matching.t,
	rule: Primitives.elementary_rule,
): t {
	const sigs = domain.env.signatures;
	const places = [0];
	for (const pattern of rule.connected_components)
		places.push(places[places.length - 1] + Matching.size(domain, pattern));
	const created = new Map<number, number>();
	for (const one of rule.inserted)
		if (one.kind === "Agent" && one.agent.kind === "Fresh")
			created.set(one.agent.id, places[places.length - 1] + created.size);
	const known = left_side(domain, rule, places);

	const in_place = (agent: Matching_agent.t): agent => {
		const type = Matching_agent.get_type(agent);
		if (agent.kind === "Fresh")
			return { place: created.get(agent.id) ?? -1, type };
		const pattern = rule.connected_components[agent.component];
		const node = Matching.node_place(domain, pattern, agent.agent.id);
		return { place: places[agent.component] + node, type };
	};
	const removed = rule.removed.map((one) =>
		Transformation.map_agent(in_place, one),
	);
	const inserted = rule.inserted.map((one) =>
		Transformation.map_agent(in_place, one),
	);
	const sites_of = (agent: agent): site[] =>
		Array.from({ length: Signature.arity(sigs, agent.type) }, (_, site) => ({
			agent,
			site,
		}));

	// Sites of created agents of which the rule says nothing are free.
	const is_settled = settled_sites(inserted);
	for (const one of [...inserted])
		if (one.kind === "Agent")
			for (const site of sites_of(one.agent))
				if (!is_settled(site)) inserted.push({ kind: "Freed", site });

	const lost = looks(domain);
	for (const one of removed)
		switch (one.kind) {
			case "Agent":
				lost.agent(one.agent);
				for (const site of sites_of(one.agent)) {
					lost.link(site, known(site).partner);
					lost.state(site, known(site).state);
				}
				break;
			case "NegativeInternalized":
				lost.state(one.site, known(one.site).state);
				break;
			case "PositiveInternalized":
				throw new ExceptionDefn.Internal_Error(
					"A new state stands among what a rule takes away",
				);
			default:
				lost.link(one.site, known(one.site).partner);
		}
	const gained = looks(domain);
	for (const one of inserted)
		switch (one.kind) {
			case "Agent":
				gained.agent(one.agent);
				break;
			case "Freed":
				gained.link(one.site, "free");
				break;
			case "Linked":
				gained.link(one.site, one.partner);
				break;
			case "PositiveInternalized":
				gained.state(one.site, one.state);
				break;
			default:
				throw new ExceptionDefn.Internal_Error(
					"Something that a rule takes away stands among what it brings",
				);
		}

	return {
		rule,
		patterns: Int32Array.from(rule.connected_components),
		places: Int32Array.from(places),
		size: places[places.length - 1] + created.size,
		lost_roots: Int32Array.from(lost.roots),
		gained_roots: Int32Array.from(gained.roots),
		readers: Outdated.readers_of_patterns(domain.env, [
			...lost.patterns,
			...gained.patterns,
		]),
		lost: Int32Array.from(lost.code),
		gained: Int32Array.from(gained.code),
		changes: Int32Array.from(
			changes(removed, inserted, places[places.length - 1]),
		),
		event: Instantiation.concretize_event(
			(agent) => in_place(agent).place,
			rule.instantiations,
		),
		tokens: rule.delta_tokens.map(([quantity, token]) => ({
			token,
			quantity: Expr_interpreter.compile(quantity),
		})),
	};
}

function left_side(
	domain: Matching.t,
	rule: Primitives.elementary_rule,
	places: readonly number[],
): (site: site) => known {
	const sites: known[][] = [];
	for (const [component, pattern] of rule.connected_components.entries()) {
		const { content } = Pattern_env.get(domain.env, pattern);
		const place = (node: number): number =>
			places[component] + Matching.node_place(domain, pattern, node);
		for (const [node, of_node] of content.nodes)
			sites[place(node)] = of_node.map(({ link, state }) => {
				if (link.kind !== "Bound")
					return { partner: link.kind === "Free" ? "free" : undefined, state };
				const type = Pattern.find_ty(content, link.node);
				const agent = { place: place(link.node), type };
				return { partner: { agent, site: link.site }, state };
			});
	}
	return ({ agent, site }) =>
		sites[agent.place]?.[site] ?? { partner: undefined, state: -1 };
}

/** Whether one of these transformations leaves the site free or bound. */
function settled_sites(
	inserted: readonly Transformation.t<agent>[],
): (site: site) => boolean {
	const settled = new Set<string>();
	const key = ({ agent, site }: site): string => `${agent.place} ${site}`;
	for (const one of inserted)
		if (one.kind === "Freed") settled.add(key(one.site));
		else if (one.kind === "Linked")
			settled.add(key(one.site)).add(key(one.partner));
	return (site) => settled.has(key(site));
}

/** Each place once, and none of which no pattern says anything. */
function looks(domain: Matching.t) {
	const code: number[] = [];
	const roots: number[] = [];
	const patterns = new Set<Pattern.id>();
	const noted = new Set<string>();
	const is_new = (...numbers: readonly number[]): boolean => {
		const key = numbers.join(" ");
		const found = noted.has(key);
		noted.add(key);
		return !found;
	};
	const look = (what: number, a: number, b: number, c = 0): void => {
		if (is_new(what, a, b, c)) code.push(what, a, b, c);
	};
	const root = (pattern: Pattern.id, { place }: agent): void => {
		patterns.add(pattern);
		if (is_new(pattern, place)) roots.push(pattern, place);
	};
	const ask = (program: number, agent: agent, partner: agent): void => {
		const { reports, rest } = Questions.without_questions(
			domain.programs,
			program,
		);
		for (const [pattern, which] of reports)
			root(pattern, which === 0 ? agent : partner);
		if (rest !== 0) look(answers, rest, agent.place, partner.place);
	};
	return {
		code,
		roots,
		patterns,
		agent: (agent: agent): void => {
			const pattern = domain.single_agents[agent.type];
			if (pattern >= 0) root(pattern, agent);
		},
		link: ({ agent, site }: site, partner: known["partner"]): void => {
			if (partner === undefined) look(shows_link, agent.place, site);
			else if (partner === "free")
				ask(Matching.program_when_free(domain, agent.type, site), agent, agent);
			else if (is_first_end({ agent, site }, partner))
				ask(
					bond_program(domain, { agent, site }, partner),
					agent,
					partner.agent,
				);
			else
				ask(
					bond_program(domain, partner, { agent, site }),
					partner.agent,
					agent,
				);
		},
		state: ({ agent, site }: site, state: number): void => {
			if (state === -1) look(shows_state, agent.place, site);
			else
				ask(
					Matching.program_when_in_state(domain, agent.type, site, state),
					agent,
					agent,
				);
		},
	};
}

const is_first_end = (a: site, b: site): boolean =>
	a.agent.place < b.agent.place ||
	(a.agent.place === b.agent.place && a.site < b.site);

const bond_program = (domain: Matching.t, a: site, b: site): number =>
	Matching.program_when_bound(
		domain,
		a.agent.type,
		a.site,
		b.agent.type,
		b.site,
		a.agent.place === b.agent.place,
	);

function changes(
	removed: readonly Transformation.t<agent>[],
	inserted: readonly Transformation.t<agent>[],
	first_created: number,
): readonly number[] {
	const code: number[] = [];
	const write = (what: number, { place }: agent, a = 0, b = 0, c = 0): void => {
		code.push(what, place, a, b, c);
	};
	for (const one of inserted)
		if (one.kind === "Agent") {
			if (one.agent.place < first_created)
				throw new Failure.Invalid_argument(
					"A rule creates an agent that is there already",
				);
			write(create_agent, one.agent, one.agent.type);
		}

	const is_settled = settled_sites(inserted);
	const goes = ({ agent }: site): boolean =>
		removed.some(
			(other) => other.kind === "Agent" && other.agent.place === agent.place,
		);
	const will_be_known = (site: site): boolean => is_settled(site) || goes(site);
	for (const one of removed)
		if (one.kind === "NegativeWhatEver")
			write(cut, one.site.agent, one.site.site);
		else if (one.kind === "Linked") {
			const { site, partner } = one;
			if (will_be_known(site) && will_be_known(partner))
				write(unlink, site.agent, site.site, partner.agent.place, partner.site);
			else write(cut, site.agent, site.site);
		}

	for (const one of inserted)
		if (one.kind === "Freed") write(free, one.site.agent, one.site.site);
		else if (one.kind === "PositiveInternalized")
			write(set_state, one.site.agent, one.site.site, one.state);
		else if (one.kind === "Linked")
			write(
				link,
				one.site.agent,
				one.site.site,
				one.partner.agent.place,
				one.partner.site,
			);

	// Last, so that no created agent has the number of one that goes.
	for (const one of removed)
		if (one.kind === "Agent") write(remove_agent, one.agent);
	return code;
}

/** The event of the instance whose agents are these. */
export const concrete_event = (
	{ event }: t,
	images: Int32Array,
): Instantiation.event<Agent.t> =>
	Instantiation.subst_map_agent_in_event(
		({ id, type }) => ({ id: images[id], type }),
		event,
	);
