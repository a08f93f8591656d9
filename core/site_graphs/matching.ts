/**
 * Finds the patterns of a model in a changing mixture. For a run, the graph of the
 * patterns is made ready once: by what a site shows, the questions that lead to
 * every pattern in which the site has a part.
 */
import * as Failure from "../dataStructures/failure.ts";
import type * as IntCollection from "../dataStructures/intCollection.ts";
import * as List_util from "../dataStructures/list_util.ts";
import * as Renaming from "../dataStructures/renaming.ts";
import type * as Agent from "./agent.ts";
import * as Edges from "./edges.ts";
import * as Navigation from "./navigation.ts";
import * as Pattern from "./pattern.ts";
import * as Pattern_env from "./pattern_env.ts";
import * as Question_programs from "./question_programs.ts";
import * as Questions from "./questions.ts";
import * as Signature from "./signature.ts";

export type t = {
	readonly env: Pattern_env.t;
	readonly programs: Questions.programs;
	/** By agent type: the place of its first site in the tables below. */
	readonly first_site: Int32Array;
	/** By site: the program to run when it is free. */
	readonly when_free: Int32Array;
	/** By site, then by state. */
	readonly when_in_state: readonly Int32Array[];
	/** By site: each partner, as `partner_key` has it, and behind it the program. */
	readonly when_bound: readonly Int32Array[];
	/** By agent type: the pattern of one such agent with nothing said, or -1. */
	readonly single_agents: Int32Array;
	/**
	 * By pattern, as far as it was asked: the place of each node, in the order in which
	 * the root leads to them.
	 */
	readonly places: (ReadonlyMap<number, number> | undefined)[];
	/** By pattern: where its part of `bonds` begins and ends; -1 as long as nobody asks. */
	readonly first_bond: Int32Array;
	readonly last_bond: Int32Array;
	/** For each node but the root: the place of a node before it, and the site there. */
	bonds: Int32Array;
	bond_count: number;
	/** By pattern, as far as it was asked: the walk that checks all of it. */
	readonly full_walks: (Navigation.t | undefined)[];
};

export type found = Questions.found;
export { nothing_found } from "./questions.ts";

// Making ready

export function compile(env: Pattern_env.t): t {
	return {
		...compile_questions(env),
		env,
		single_agents: Int32Array.from(
			env.single_agents,
			(pattern) => pattern?.[0] ?? -1,
		),
		places: [],
		first_bond: new Int32Array(env.dag.length).fill(-1),
		last_bond: new Int32Array(env.dag.length),
		bonds: new Int32Array(64),
		bond_count: 0,
		full_walks: [],
	};
}

type tables = Pick<
	t,
	"programs" | "first_site" | "when_free" | "when_in_state" | "when_bound"
>;

function compile_questions(env: Pattern_env.t): tables {
	const first_site = new Int32Array(env.elementaries.length);
	let sites = 0;
	env.elementaries.forEach((of_type, type) => {
		first_site[type] = sites;
		sites += of_type.length;
	});
	const code = [0];
	let most_agents = 2;
	const write = (pattern: Pattern.id, agents: readonly met[]): number => {
		const asked = Questions.nothing_asked(agents.length);
		const goals = goals_from(env, pattern, agents, asked);
		most_agents = Math.max(most_agents, asked.agents.length);
		return Question_programs.write_program(code, goals, asked);
	};
	const when_free = new Int32Array(sites);
	const when_in_state: number[][] = Array.from(when_free, () => []);
	const when_bound = Array.from(when_free, () => new Map<number, number>());
	for (const [type, of_type] of env.elementaries.entries())
		for (const [site, patterns] of of_type.entries()) {
			const place = first_site[type] + site;
			for (const [{ port, arrow }, id] of patterns) {
				const node = Navigation.id_of(port.source);
				if (arrow.kind === "ToNothing")
					when_free[place] = write(id, [{ node, type }]);
				else if (arrow.kind === "ToInternal")
					when_in_state[place][arrow.state] = write(id, [{ node, type }]);
				else {
					const { content } = Pattern_env.get(env, id);
					const ends = [port, arrow.port].map(({ source, site }) => {
						const node = Navigation.id_of(source);
						return { node, type: Pattern.find_ty(content, node), site };
					});
					if (ends[0].type !== type || ends[0].site !== site) ends.reverse();
					const own = ends[0].node === ends[1].node;
					const partner = first_site[ends[1].type] + ends[1].site;
					const key = partner_key(partner, own);
					// A bond between equal sites stands there once for each end.
					if (!when_bound[place].has(key))
						when_bound[place].set(key, write(id, own ? [ends[0]] : ends));
				}
			}
		}
	return {
		programs: {
			code: Int32Array.from(code),
			met: new Int32Array(most_agents),
		},
		first_site,
		when_free,
		when_in_state: when_in_state.map((programs) =>
			Int32Array.from(programs, (program) => program ?? 0),
		),
		when_bound: when_bound.map((programs) =>
			Int32Array.from([...programs].flat()),
		),
	};
}

/** An agent that the questions meet, and its site on the bond that leads there. */
type met = {
	readonly node: number;
	readonly type: number;
	readonly site?: number;
};

/** An agent with its number among all that the questions of a program may meet. */
type numbered = met & {
	readonly agent: number;
	/**
	 * For the last known unit of a counter: how many there are from the one on that the
	 * number means.
	 */
	readonly units?: number;
};

/** All patterns in use that a small pattern leads to. */
function goals_from(
	env: Pattern_env.t,
	first: Pattern.id,
	first_agents: readonly met[],
	asked: Questions.asked,
): readonly Question_programs.goal[] {
	const goals: Question_programs.goal[] = [];
	const pending = [
		{
			pattern: first,
			questions: [] as readonly Questions.question[],
			agents: first_agents.map((met, agent): numbered => ({ ...met, agent })),
			/** The nodes of the pattern by those that the agents are known under. */
			nodes: undefined as readonly number[] | undefined,
		},
	];
	const seen = new Set<string>();
	for (const { pattern, questions, agents: found, nodes } of pending) {
		const { roots, sons } = Pattern_env.get(env, pattern);
		const node_of = ({ node }: numbered): number => nodes?.[node] ?? node;
		if (roots !== undefined) {
			const places = found.filter((met) => roots.nodes.includes(node_of(met)));
			goals.push({
				questions,
				roots: places.map(({ agent }) => [pattern, agent] as const),
			});
		}
		if (sons.length === 0) continue;
		const agents = found.map((met) => ({ ...met, node: node_of(met) }));
		for (const { nav, dst, inj } of sons) {
			const nodes: number[] = [];
			for (let at = 0; at < inj.pairs.length; at += 2)
				nodes[inj.pairs[at + 1]] = inj.pairs[at];
			// Where one agent lies settles where all others do.
			const way = `${dst} ${nodes[agents[0].node]}`;
			if (seen.has(way)) continue;
			seen.add(way);
			const { content } = Pattern_env.get(env, dst);
			const more = ask(env, asked, nav, agents, (known) =>
				Pattern.sites_of(content, nodes[known]),
			);
			pending.push({
				pattern: dst,
				// The units of a counter are asked for again where more of them are needed.
				questions: [...new Set([...questions, ...more.questions])],
				agents: more.agents,
				nodes,
			});
		}
	}
	return goals;
}

/** Agents of one type that were reached by the same site and have the same bonds. */
type group = {
	readonly type: number;
	readonly site: number | undefined;
	/** Those of one of them. */
	readonly sites: readonly Pattern.site[];
	readonly agents: number[];
};

/** The units of a counter, which are counted and not met one by one. */
type chain = {
	readonly first: numbered;
	/** The node of the last one, and how many there are. */
	last: number;
	units: number;
	/** More of them may follow, and no question tells their number yet. */
	is_open: boolean;
};

/** The questions that a walk asks, and the agents that are known after it. */
function ask(
	env: Pattern_env.t,
	asked: Questions.asked,
	walk: Navigation.t,
	known: readonly numbered[],
	sites_of: (node: number) => readonly Pattern.site[],
): {
	readonly questions: readonly Questions.question[];
	readonly agents: numbered[];
} {
	const questions: Questions.question[] = [];
	const agents = new Map<number, numbered>();
	const groups: group[] = [];
	const chains: chain[] = [];
	const add = (met: numbered, sites: readonly Pattern.site[]): void => {
		agents.set(met.node, met);
		const { type, site, agent } = met;
		const group = groups.find(
			(group) =>
				group.type === type &&
				group.site === site &&
				group.sites.every(({ link }, i) => link.kind === sites[i].link.kind),
		);
		if (group === undefined)
			groups.push({ type, site, sites, agents: [agent] });
		else group.agents.push(agent);
	};
	for (const met of known) {
		const { node, units } = met;
		if (units === undefined) add(met, sites_of(node));
		else chains.push({ first: met, last: node, units, is_open: false });
	}
	const known_at = ({ source }: Navigation.port): numbered =>
		agents.get(Navigation.id_of(source)) ?? known[0];
	const [, next_unit = -1] = env.signatures.counter_agent_info?.ports ?? [];
	const chain_at = ({ source, site }: Navigation.port): chain | undefined => {
		if (site !== next_unit) return undefined;
		const last = Navigation.id_of(source);
		const known = chains.find((chain) => chain.last === last);
		if (known !== undefined) return known;
		const first = agents.get(last);
		if (!first || !Signature.is_counter_agent(env.signatures, first.type))
			return undefined;
		const chain = { first, last, units: 1, is_open: true };
		chains.push(chain);
		return chain;
	};
	const ask_length = (
		{ first: { agent }, units }: chain,
		is_exact: boolean,
	): void => {
		questions.push(
			...Questions.whether_long(asked, agent, next_unit, units, is_exact),
		);
	};
	for (const { port, arrow } of walk) {
		const { site } = port;
		const chain = chain_at(port);
		if (chain !== undefined) {
			chain.is_open = arrow.kind === "ToNode";
			if (arrow.kind === "ToNode") {
				chain.last = Navigation.id_of(arrow.port.source);
				chain.units++;
			} else ask_length(chain, true);
			continue;
		}
		const { agent, type: own_type } = known_at(port);
		if (arrow.kind === "ToNothing")
			questions.push(Questions.whether_free(asked, agent, site));
		else if (arrow.kind === "ToInternal")
			questions.push(
				Questions.whether_in_state(
					asked,
					agent,
					site,
					arrow.state,
					Signature.internal_states_number(env.signatures, own_type, site),
				),
			);
		else if (arrow.port.source.kind === "Existing")
			questions.push(
				Questions.whether_bound_to(
					asked,
					agent,
					site,
					known_at(arrow.port).agent,
					arrow.port.site,
				),
			);
		else {
			const { id: node, type } = arrow.port.source.agent;
			const by = arrow.port.site;
			const who = has_one_partner(env, own_type, site)
				? Questions.whoever_is_bound(asked, agent, site)
				: Questions.who_is_bound(asked, agent, site, by, type);
			questions.push(who);
			// One that was reached by the same site, or is free there, shows something
			// else at this site, and the questions for that tell the two apart.
			const sites = sites_of(node);
			for (const others of groups) {
				if (others.type !== type || others.site === by) continue;
				if (others.sites[by].link.kind === "Free") continue;
				const is_enough_at_first = !may_part(others.sites, sites);
				for (const other of others.agents)
					if (other < first_agents || !is_enough_at_first)
						questions.push(Questions.whether_another(asked, other, who.meets));
			}
			add({ node, type, site: by, agent: who.meets }, sites);
		}
	}
	for (const chain of chains) {
		const { first, last: node, units, is_open } = chain;
		if (is_open) ask_length(chain, false);
		if (units > 1) agents.set(node, { ...first, node, units });
	}
	return { questions, agents: [...agents.values()] };
}

/**
 * Whether a site only ever binds one site of one type. Each bond that there can be has
 * a pattern that says just this.
 */
function has_one_partner(
	{ elementaries }: Pattern_env.t,
	type: number,
	site: number,
): boolean {
	const patterns = elementaries[type][site];
	const is_bond = ([{ arrow }]: Pattern_env.elementary) =>
		arrow.kind === "ToNode";
	return patterns.findIndex(is_bond) === patterns.findLastIndex(is_bond);
}

/** No program begins with more. */
const first_agents = 2;

/**
 * Whether a bond leads on from one of two agents, and nothing is said there of the
 * other. Would one agent stand for both, their partners would be the same as well, and
 * so on until one of them is where the program began, or nothing is said of it. So it
 * is enough to ask there, which is far less in long chains.
 */
const may_part = (
	one: readonly Pattern.site[],
	other: readonly Pattern.site[],
): boolean =>
	one.some(({ link: { kind } }, site) => {
		const other_kind = other[site].link.kind;
		return (
			(kind === "Bound" && other_kind === "Unspecified") ||
			(kind === "Unspecified" && other_kind === "Bound")
		);
	});

// What a site shows

/** Bonds between two sites of one agent are told apart from all others. */
const partner_key = (partner: number, own: boolean): number =>
	own ? -1 - partner : partner;

export const program_when_free = (
	{ first_site, when_free }: t,
	type: number,
	site: number,
): number => when_free[first_site[type] + site];

export const program_when_in_state = (
	{ first_site, when_in_state }: t,
	type: number,
	site: number,
	state: number,
): number => when_in_state[first_site[type] + site][state] ?? 0;

/** `own`: both sites are of one agent. */
export function program_when_bound(
	{ first_site, when_bound }: t,
	type: number,
	site: number,
	partner_type: number,
	partner_site: number,
	own: boolean,
): number {
	const partners = when_bound[first_site[type] + site];
	const key = partner_key(first_site[partner_type] + partner_site, own);
	for (let i = 0; i < partners.length; i += 2)
		if (partners[i] === key) return partners[i + 1];
	return 0;
}

/** For an agent that has just been made, or is about to go. */
export function observables_from_agent(
	{ single_agents }: t,
	edges: Edges.t,
	agent: number,
	found: found,
): void {
	const type = Edges.sort(edges, agent);
	if (type >= 0 && single_agents[type] >= 0)
		Questions.report(found, single_agents[type], agent);
}

/** Whatever the link of the site shows now: free, or bound. */
export function observables_from_link(
	matcher: t,
	edges: Edges.t,
	agent: number,
	site: number,
	found: found,
): void {
	const type = Edges.sort(edges, agent);
	const partner = Edges.partner(edges, agent, site);
	if (partner === Edges.missing) return;
	const program =
		partner === Edges.free
			? program_when_free(matcher, type, site)
			: program_when_bound(
					matcher,
					type,
					site,
					Edges.sort(edges, partner),
					Edges.partner_site(edges, agent, site),
					partner === agent,
				);
	Questions.answer(matcher.programs, edges, program, agent, partner, found);
}

export function observables_from_internal(
	matcher: t,
	edges: Edges.t,
	agent: number,
	site: number,
	found: found,
): void {
	const state = Edges.state(edges, agent, site);
	if (state === Edges.no_state) return;
	const type = Edges.sort(edges, agent);
	const program = program_when_in_state(matcher, type, site, state);
	Questions.answer(matcher.programs, edges, program, agent, agent, found);
}

// From a root to all agents of an instance

export const size = ({ env }: t, pattern: Pattern.id): number =>
	Pattern.size_of_cc(Pattern_env.get(env, pattern).content);

/** How many agents there are up to the last one that is no mere unit of a counter. */
export function size_without_counts(matcher: t, pattern: Pattern.id): number {
	const { signatures } = matcher.env;
	const { nodes_by_type } = Pattern_env.get(matcher.env, pattern).content;
	let size = 1;
	for (const [type, nodes] of nodes_by_type)
		if (!Signature.is_counter_agent(signatures, type))
			for (const node of nodes)
				size = Math.max(size, node_place(matcher, pattern, node) + 1);
	return size;
}

function places_of(
	{ env, places }: t,
	pattern: Pattern.id,
): ReadonlyMap<number, number> {
	const known = places[pattern];
	if (known !== undefined) return known;
	const { content } = Pattern_env.get(env, pattern);
	const of_pattern = new Map<number, number>();
	const root = Pattern.find_root(content);
	if (root !== undefined) of_pattern.set(root.id, 0);
	Pattern.span(content, (_node, _site, partner) => {
		of_pattern.set(partner, of_pattern.size);
	});
	places[pattern] = of_pattern;
	return of_pattern;
}

/** Where the agent under a node stands among the images of its pattern. */
export function node_place(
	matcher: t,
	pattern: Pattern.id,
	node: number,
): number {
	const { content } = Pattern_env.get(matcher.env, pattern);
	if (Pattern.find_root(content)?.id === node) return 0;
	const place = places_of(matcher, pattern).get(node);
	Failure.assert(place !== undefined, `The pattern has no node ${node}`);
	return place;
}

/**
 * Writes the agents of the instance that has this root into `images`, from the
 * offset on: all, or only the first so many. False if one of them stands before the
 * offset already, as no two components of a rule share an agent.
 */
export function reconstruct(
	matcher: t,
	edges: Edges.t,
	pattern: Pattern.id,
	root: number,
	images: Int32Array,
	offset: number,
	agents?: number,
): boolean {
	if (matcher.first_bond[pattern] < 0) write_bonds(matcher, pattern);
	const { first_bond, last_bond, bonds } = matcher;
	const end =
		agents === undefined
			? last_bond[pattern]
			: first_bond[pattern] + 2 * (agents - 1);
	let agent = root;
	let next = offset;
	for (let bond = first_bond[pattern]; ; bond += 2) {
		if (agent < 0) return false;
		for (let i = 0; i < offset; i++) if (images[i] === agent) return false;
		images[next++] = agent;
		if (bond === end) return true;
		agent = Edges.partner(edges, images[offset + bonds[bond]], bonds[bond + 1]);
	}
}

function write_bonds(matcher: t, pattern: Pattern.id): void {
	const { content } = Pattern_env.get(matcher.env, pattern);
	const end = matcher.bond_count + 2 * Pattern.size_of_cc(content);
	matcher.bonds = List_util.with_room(matcher.bonds, end);
	matcher.first_bond[pattern] = matcher.bond_count;
	const places = places_of(matcher, pattern);
	Pattern.span(content, (node, site) => {
		matcher.bonds[matcher.bond_count++] = places.get(node) ?? 0;
		matcher.bonds[matcher.bond_count++] = site;
	});
	matcher.last_bond[pattern] = matcher.bond_count;
}

/** The agents of the mixture under the nodes of the pattern. */
export function reconstruct_renaming(
	matcher: t,
	edges: Edges.t,
	pattern: Pattern.id,
	root: number,
): Renaming.t | undefined {
	const images = new Int32Array(size(matcher, pattern));
	if (!reconstruct(matcher, edges, pattern, root, images, 0)) return undefined;
	const renaming = Renaming.empty();
	for (const [node, place] of places_of(matcher, pattern))
		Renaming.unsafe_imperative_add(renaming, node, images[place]);
	return renaming;
}

/** Whether all that the pattern says is there around this agent. */
export function is_root_of(
	{ env, full_walks }: t,
	edges: Edges.t,
	agent: Agent.t,
	pattern: Pattern.id,
): boolean {
	const { content, roots } = Pattern_env.get(env, pattern);
	if (roots?.type !== agent.type) return false;
	full_walks[pattern] ??= Pattern.raw_to_navigation(content, true);
	return Navigation.follow(full_walks[pattern], agent, edges) !== undefined;
}

/** Every agent of the mixture that is the root of an instance. */
export const roots_of_pattern = (
	matcher: t,
	edges: Edges.t,
	pattern: Pattern.id,
): IntCollection.t =>
	Edges.all_agents_where(edges, (id, type) =>
		is_root_of(matcher, edges, { id, type }, pattern),
	);
