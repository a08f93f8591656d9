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
	/**
	 * Only for rules with another rate within a complex: the two groups between which
	 * bonds are counted, as places of agents. Partners behind open bonds are in neither.
	 */
	readonly groups: readonly (readonly number[])[];
	/**
	 * All that an event does, as the instructions below with their operands: `begin`
	 * is the place of the first one, `first_change` that of the first one which is not
	 * about drawing an instance.
	 */
	readonly code: Int32Array;
	readonly begin: number;
	readonly first_change: number;
	/** Made for the first trace. Its agents have the number of their place. */
	readonly event: () => Instantiation.event<Agent.t>;
	readonly tokens: readonly {
		readonly token: number;
		readonly quantity: Expr_interpreter.program;
	}[];
};

// Instructions, in the order in which they come

export const done = 0;

/**
 * pattern, place of its first agent, number of agents: draws a root and finds so many
 * agents of the instance, as the rest is not spoken of.
 */
export const draw = 16;
/** place, end: in place of agents that were not looked for. */
export const leave_out = 18;
/** agent, agent: if they hang together, the rule has another rate, and this is no event. */
export const stay_apart = 19;

// Instances that are about to be broken

/** pattern, agent under its root */
export const lose = 1;
/** program of the matcher, agent, its partner or itself */
export const lose_found = 2;
/** agent, site: whatever its link shows */
export const lose_link = 3;
/** agent, site: whatever state it is in */
export const lose_state = 4;

// Changes of the mixture

/** agent, type */
export const create_agent = 5;
/** agent, site, agent, site */
export const unlink = 6;
/** agent, site: breaks the bond, if there is one, and leaves the partner free. */
export const cut = 7;
/** agent, site */
export const free = 8;
/** agent, site, agent, site */
export const link = 9;
/** agent, site, state */
export const set_state = 10;
/** agent */
export const remove_agent = 11;
/** Frees the partners that have been cut off, unless the rule has seen to them. */
const free_partners = 12;

// Instances that have been made

/** pattern, agent under its root */
export const gain = 13;
/** program of the matcher, agent, its partner or itself */
export const gain_found = 14;

/** What is outdated because of the instances that every event breaks or makes. */
export const outdate = 15;
/** pattern: outdates whatever reads it. */
export const outdate_readers = 17;

/** Where thousands of rules read one pattern, not each of them can list all others. */
const longest_list = 32;

type agent = {
	readonly place: number;
	readonly type: number;
	/** Where the left side speaks of it. */
	readonly matched?: Matching_agent.t;
};
type site = Instantiation.site<agent>;

/** What the left side says about a site. */
type known = {
	readonly partner: site | "free" | undefined;
	readonly state: number | undefined;
};

export function compile(
	matcher: Matching.t,
	of_pattern: Outdated.t["of_pattern"],
	rule: Primitives.elementary_rule,
): t {
	const { signatures } = matcher.env;
	const places = [0];
	for (const pattern of rule.connected_components)
		places.push(places[places.length - 1] + Matching.size(matcher, pattern));
	const created = new Map<number, number>();
	for (const one of rule.inserted)
		if (one.kind === "Agent" && one.agent.kind === "Fresh")
			created.set(one.agent.id, places[places.length - 1] + created.size);
	/** By pattern: how many agents it has up to the last one that was asked for. */
	const asked = rule.connected_components.map(() => 1);
	const in_place = (agent: Matching_agent.t): agent => {
		const type = Matching_agent.get_type(agent);
		if (agent.kind === "Fresh")
			return { place: created.get(agent.id) ?? -1, type };
		const { component } = agent;
		const pattern = rule.connected_components[component];
		const node = Matching.node_place(matcher, pattern, agent.agent.id);
		asked[component] = Math.max(asked[component], node + 1);
		return { place: places[component] + node, type, matched: agent };
	};
	const known = left_side(matcher, rule, in_place);
	const removed = rule.removed.map((one) =>
		Transformation.map_agent(one, in_place),
	);
	const inserted = rule.inserted.map((one) =>
		Transformation.map_agent(one, in_place),
	);
	const sites_of = (agent: agent): site[] =>
		Array.from(
			{ length: Signature.arity(signatures, agent.type) },
			(_, site) => ({
				agent,
				site,
			}),
		);

	// Sites of created agents of which the rule says nothing are free.
	const is_settled = settled_sites(inserted);
	for (const one of [...inserted])
		if (one.kind === "Agent")
			for (const site of sites_of(one.agent))
				if (!is_settled(site)) inserted.push({ kind: "Freed", site });

	const lost = lost_instances(matcher, known, sites_of, removed);
	const gained = gained_instances(matcher, inserted);
	const changed = [...new Set([...lost.patterns, ...gained.patterns])];
	const is_listed = (pattern: Pattern.id): boolean =>
		of_pattern[pattern].length <= longest_list;
	const readers = Outdated.readers_of_patterns(
		of_pattern,
		changed.filter(is_listed),
	);
	const draws = rule.connected_components.flatMap((pattern, i) => {
		// Instances of several patterns may have no agent in common.
		const agents =
			places.length === 2
				? asked[i]
				: Math.max(asked[i], Matching.size_without_counts(matcher, pattern));
		const end = places[i] + agents;
		return [
			...[draw, pattern, places[i], agents],
			...(end < places[i + 1] ? [leave_out, end, places[i + 1]] : []),
		];
	});
	if (
		rule.unary_rate !== undefined &&
		rule.unary_rate.max_distance === undefined
	)
		draws.push(stay_apart, places[0], places[1]);
	let event: Instantiation.event<Agent.t> | undefined;
	return {
		rule,
		patterns: Int32Array.from(rule.connected_components),
		places: Int32Array.from(places),
		size: places[places.length - 1] + created.size,
		groups:
			rule.unary_rate === undefined
				? []
				: written_groups(rule, (agent) => in_place(agent).place),
		begin: 0,
		first_change: draws.length,
		// More than a function can take, where counters are long.
		code: Int32Array.from([
			...draws,
			...lost.code,
			...changes(removed, inserted, places[places.length - 1]),
			...gained.code,
			...[...readers].flatMap((reader) => [outdate, reader]),
			...changed
				.filter((pattern) => !is_listed(pattern))
				.flatMap((pattern) => [outdate_readers, pattern]),
			done,
		]),
		event: () => {
			event ??= Instantiation.concretize_event(
				rule.instantiations(),
				(agent) => in_place(agent).place,
			);
			return event;
		},
		tokens: rule.delta_tokens.map(([quantity, token]) => ({
			token,
			quantity: Expr_interpreter.compile(quantity),
		})),
	};
}

/** The agents that hang together by the bonds that were written. */
function written_groups(
	{ instantiations }: Primitives.elementary_rule,
	place: (agent: Matching_agent.t) => number,
): readonly (readonly number[])[] {
	const groups = new Map<number, number[]>();
	const group = (agent: Matching_agent.t): number[] =>
		groups.get(place(agent)) ?? [];
	for (const test of instantiations().tests.flat())
		if (test.kind === "AgentPresent") {
			const agent = place(test.agent);
			groups.set(agent, [agent]);
		} else if (test.kind === "BoundToSite") {
			const joined = group(test.site.agent);
			const other = group(test.partner.agent);
			if (joined === other) continue;
			for (const agent of other) {
				joined.push(agent);
				groups.set(agent, joined);
			}
		}
	return [...new Set(groups.values())].map((group) =>
		group.sort((a, b) => a - b),
	);
}

const left_side =
	(
		{ env }: Matching.t,
		{ connected_components }: Primitives.elementary_rule,
		in_place: (agent: Matching_agent.t) => agent,
	) =>
	({ agent: { matched }, site }: site): known => {
		if (matched?.kind !== "Existing")
			return { partner: undefined, state: undefined };
		const { component, agent } = matched;
		const { content } = Pattern_env.get(env, connected_components[component]);
		const { link, state } = Pattern.sites_of(content, agent.id)[site];
		if (link.kind !== "Bound")
			return { partner: link.kind === "Free" ? "free" : undefined, state };
		const partner = in_place({
			kind: "Existing",
			component,
			agent: { id: link.node, type: Pattern.find_ty(content, link.node) },
		});
		return { partner: { agent: partner, site: link.site }, state };
	};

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

function lost_instances(
	matcher: Matching.t,
	known: (site: site) => known,
	sites_of: (agent: agent) => readonly site[],
	removed: readonly Transformation.t<agent>[],
): looks {
	const looks = look(matcher, lose, lose_found);
	const lose_site = (site: site): void => {
		const { partner } = known(site);
		if (partner === undefined)
			looks.write(lose_link, site.agent.place, site.site);
		else looks.at_link(site, partner);
	};
	const lose_state_of = (site: site): void => {
		const { state } = known(site);
		if (state === undefined)
			looks.write(lose_state, site.agent.place, site.site);
		else looks.at_state(site, state);
	};
	for (const one of removed)
		switch (one.kind) {
			case "Agent":
				looks.at_agent(one.agent);
				for (const site of sites_of(one.agent)) {
					lose_site(site);
					lose_state_of(site);
				}
				break;
			case "NegativeInternalized":
				lose_state_of(one.site);
				break;
			case "PositiveInternalized":
				throw new ExceptionDefn.Internal_Error(
					"A new state stands among what a rule takes away",
				);
			default:
				lose_site(one.site);
		}
	return looks;
}

function gained_instances(
	matcher: Matching.t,
	inserted: readonly Transformation.t<agent>[],
): looks {
	const looks = look(matcher, gain, gain_found);
	for (const one of inserted)
		switch (one.kind) {
			case "Agent":
				looks.at_agent(one.agent);
				break;
			case "Freed":
				looks.at_link(one.site, "free");
				break;
			case "Linked":
				looks.at_link(one.site, one.partner);
				break;
			case "PositiveInternalized":
				looks.at_state(one.site, one.state);
				break;
			default:
				throw new ExceptionDefn.Internal_Error(
					"Something that a rule takes away stands among what it brings",
				);
		}
	return looks;
}

type looks = ReturnType<typeof look>;

/**
 * Looks for instances where something is known to be: at each place once, and not
 * where no pattern says anything. `known` is the instruction for an instance that is
 * always there, `found` for those that have to be asked for.
 */
function look(matcher: Matching.t, known: number, found: number) {
	const code: number[] = [];
	const patterns = new Set<Pattern.id>();
	const written = new Set<string>();
	const write = (...instruction: readonly number[]): void => {
		const key = instruction.join(" ");
		if (!written.has(key)) code.push(...instruction);
		written.add(key);
	};
	const root = (pattern: Pattern.id, { place }: agent): void => {
		patterns.add(pattern);
		write(known, pattern, place);
	};
	const ask = (program: number, agent: agent, partner = agent): void => {
		const { reports, rest } = Questions.without_questions(
			matcher.programs,
			program,
		);
		for (const [pattern, which] of reports)
			root(pattern, which === 0 ? agent : partner);
		if (rest !== 0) write(found, rest, agent.place, partner.place);
	};
	return {
		code,
		/** The patterns of which every event has an instance. */
		patterns,
		write,
		at_agent: (agent: agent): void => {
			const pattern = matcher.single_agents[agent.type];
			if (pattern >= 0) root(pattern, agent);
		},
		at_link: (site: site, partner: site | "free"): void => {
			const { agent } = site;
			if (partner === "free")
				ask(Matching.program_when_free(matcher, agent.type, site.site), agent);
			else {
				const [one, other] = is_first_end(site, partner)
					? [site, partner]
					: [partner, site];
				ask(bond_program(matcher, one, other), one.agent, other.agent);
			}
		},
		at_state: ({ agent, site }: site, state: number): void =>
			ask(
				Matching.program_when_in_state(matcher, agent.type, site, state),
				agent,
			),
	};
}

const is_first_end = (a: site, b: site): boolean =>
	a.agent.place < b.agent.place ||
	(a.agent.place === b.agent.place && a.site < b.site);

const bond_program = (matcher: Matching.t, a: site, b: site): number =>
	Matching.program_when_bound(
		matcher,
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
	for (const one of inserted)
		if (one.kind === "Agent") {
			if (one.agent.place < first_created)
				throw new Failure.Invalid_argument(
					"A rule creates an agent that is there already",
				);
			code.push(create_agent, one.agent.place, one.agent.type);
		}

	const is_settled = settled_sites(inserted);
	const goes = ({ agent }: site): boolean =>
		removed.some(
			(other) => other.kind === "Agent" && other.agent.place === agent.place,
		);
	const will_be_known = (site: site): boolean => is_settled(site) || goes(site);
	const ends = (site: site, partner: site): readonly number[] => [
		site.agent.place,
		site.site,
		partner.agent.place,
		partner.site,
	];
	for (const one of removed)
		if (one.kind === "NegativeWhatEver")
			code.push(cut, one.site.agent.place, one.site.site);
		else if (one.kind === "Linked") {
			const { site, partner } = one;
			if (will_be_known(site) && will_be_known(partner))
				code.push(unlink, ...ends(site, partner));
			else code.push(cut, site.agent.place, site.site);
		}
	const may_cut_off = code.includes(cut);

	for (const one of inserted)
		if (one.kind === "Freed")
			code.push(free, one.site.agent.place, one.site.site);
		else if (one.kind === "PositiveInternalized")
			code.push(set_state, one.site.agent.place, one.site.site, one.state);
		else if (one.kind === "Linked")
			code.push(link, ...ends(one.site, one.partner));

	// Last, so that no created agent has the number of one that goes.
	for (const one of removed)
		if (one.kind === "Agent") code.push(remove_agent, one.agent.place);
	if (may_cut_off) code.push(free_partners);
	return code;
}

/** The event of the instance whose agents are these. */
export function concrete_event(
	{ event }: t,
	images: Int32Array,
): Instantiation.event<Agent.t> {
	const agents: Agent.t[] = [];
	return Instantiation.subst_map_agent_in_event(
		event(),
		({ id: place, type }) => {
			agents[place] ??= { id: images[place], type };
			return agents[place];
		},
	);
}

/** The same with all their code side by side, which is read faster. */
export function in_one_list(programs: readonly t[]): readonly t[] {
	const length = programs.reduce((sum, { code }) => sum + code.length, 0);
	const all = new Int32Array(length);
	let begin = 0;
	return programs.map((program) => {
		all.set(program.code, begin);
		const first_change = begin + program.first_change;
		const moved = { ...program, code: all, begin, first_change };
		begin += program.code.length;
		return moved;
	});
}
