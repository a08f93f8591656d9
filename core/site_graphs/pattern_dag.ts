/**
 * Puts the patterns of a model into the graph in which a run finds them. A change
 * of the mixture shows one thing, and with it a pattern that says just that; from
 * there every larger pattern that says it too can be reached. On the way stand the
 * patterns that lie between, so that what many patterns ask is asked once.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as List_util from "../dataStructures/list_util.ts";
import * as Mods from "../dataStructures/mods.ts";
import * as Renaming from "../dataStructures/renaming.ts";
import type * as Agent from "./agent.ts";
import type * as Contact_map from "./contact_map.ts";
import * as Navigation from "./navigation.ts";
import * as Pattern from "./pattern.ts";
import type * as Pattern_env from "./pattern_env.ts";
import * as Pattern_overlap from "./pattern_overlap.ts";
import * as Pattern_pre_env from "./pattern_pre_env.ts";
import * as Signature from "./signature.ts";

type entry = Pattern_pre_env.entry;

type end = {
	readonly node: number;
	readonly type: number;
	readonly site: number;
};

/** One thing that a pattern says: a site is free, has a state or a partner. */
type fact = { readonly end: end; readonly shows: "nothing" | number | end };

/** All that a pattern says, and the patterns that say one of these things each. */
type said = {
	/**
	 * Those that may lead to the pattern. The chains behind counters have none: they
	 * change only together with the bond that holds them.
	 */
	readonly facts: readonly fact[];
	/** By fact. */
	readonly elementaries: readonly Pattern.id[];
	/**
	 * For everything that is said, in the chains as well. A chain that has an end adds its
	 * length, below 0: none lies within a longer one.
	 */
	readonly distinct: ReadonlySet<number>;
};

type building = {
	readonly pre_env: Pattern_pre_env.t;
	/** By what it says: the pattern that says only this. */
	readonly elementaries: Map<string, Pattern.id>;
	/** By pattern, as far as it was asked. */
	readonly said: said[];
	/** The patterns that others can be reached through, each under one thing that it says. */
	readonly filed: Map<number, { count: number; readonly by_weight: entry[][] }>;
	/** By node: the latest step that led to it. Most walks get there alike. */
	readonly leads: Navigation.step[];
};

type statistics = {
	/** Patterns that are there only to find others. */
	readonly sub_observables: number;
	readonly navigation_steps: number;
};

/**
 * Ends the making of patterns. Those that came from an environment keep their
 * places, so that adding a few patterns to many is quick.
 */
export function finalize(
	pre_env: Pattern_pre_env.t,
	sharing: Pattern.sharing_level,
	contact_map: Contact_map.t,
): { readonly env: Pattern_env.t; readonly statistics: statistics } {
	const building: building = {
		pre_env,
		elementaries: new Map(),
		said: [],
		filed: new Map(),
		leads: [],
	};
	for (const fact of possible_facts(contact_map)) elementary(building, fact);
	for (const pattern of pre_env.patterns)
		if (pattern.sons === undefined) said_by(building, pattern);
	if (sharing !== "No_sharing")
		add_intersections(building, sharing === "Compatible_patterns");
	const by_weight = pre_env.patterns.toSorted((a, b) => a.weight - b.weight);
	for (const pattern of by_weight) {
		if (pattern.sons === undefined) {
			pattern.sons = [];
			if (pattern.weight > 1) place(building, pattern);
		}
		if (pattern.weight > 1 && sharing !== "No_sharing") file(building, pattern);
	}
	return environment(pre_env);
}

// What patterns say

function* possible_facts(contact_map: Contact_map.t): Generator<fact> {
	for (const [type, sites] of contact_map.entries())
		for (const [site, { states, partners }] of sites.entries()) {
			const end = { node: 0, type, site };
			yield { end, shows: "nothing" };
			for (const state of Mods.IntSetMap.Set.elements(states))
				yield { end, shows: state };
			for (const [other, other_site] of Mods.Int2SetMap.Set.elements(
				partners,
			)) {
				const partner = { node: 1, type: other, site: other_site };
				yield { end, shows: partner };
				if (other === type && site < other_site)
					yield { end, shows: { ...partner, node: 0 } };
			}
		}
}

function said_by(building: building, { id, content }: entry): said {
	const known = building.said[id];
	if (known !== undefined) return known;
	const { signatures } = building.pre_env;
	const is_unit = (type: number) =>
		Signature.is_counter_agent(signatures, type);
	const is_only_chain = [...content.nodes_by_type.keys()].every(is_unit);
	const facts: fact[] = [];
	const elementaries: Pattern.id[] = [];
	const distinct = new Set<number>();
	const add = (fact: fact, is_in_chain = false): void => {
		const id = elementary(building, fact);
		distinct.add(id);
		if (is_in_chain) return;
		facts.push(fact);
		elementaries.push(id);
	};
	/** Units say what others in their chain do: by site, free ones apart from bound ones. */
	const free_units = new Set<number>();
	const bound_units = new Set<number>();
	const collect = (
		node: number,
		type: number,
		sites: readonly Pattern.site[],
	) => {
		const may_be_in_chain = !is_only_chain && is_unit(type);
		// There may be a million sites: what says nothing new costs no object.
		const end = (site: number): end => ({ node, type, site });
		sites.forEach(({ link, state }, site) => {
			if (state !== undefined) add({ end: end(site), shows: state });
			if (link.kind === "Free") {
				if (!may_be_in_chain || !free_units.has(site))
					add({ end: end(site), shows: "nothing" }, may_be_in_chain);
				if (may_be_in_chain) {
					free_units.add(site);
					distinct.add(-units_up_to(signatures, content, node));
				}
			}
			if (link.kind !== "Bound" || !Pattern.is_first_end(node, site, link))
				return;
			const partner = Pattern.find_ty(content, link.node);
			const is_in_chain = may_be_in_chain && is_unit(partner);
			if (!is_in_chain || !bound_units.has(site))
				add({ end: end(site), shows: { ...link, type: partner } }, is_in_chain);
			if (is_in_chain) bound_units.add(site);
		});
	};
	Pattern.fold_by_type(content, undefined, collect);
	building.said[id] = { facts, elementaries, distinct };
	return building.said[id];
}

/** How many units of a counter there are, up to this one. */
function units_up_to(
	signatures: Signature.s,
	content: Pattern.cc,
	last: number,
): number {
	const [before] = Signature.get_counter_agent_info(signatures).ports;
	const is_unit = (node: number): boolean =>
		Signature.is_counter_agent(signatures, Pattern.find_ty(content, node));
	let units = 0;
	let node = last;
	while (is_unit(node)) {
		units++;
		const { link } = Pattern.sites_of(content, node)[before];
		if (link.kind !== "Bound") break;
		node = link.node;
	}
	return units;
}

/** The pattern that says only this. */
function elementary(building: building, fact: fact): Pattern.id {
	const key = text_of(fact);
	const known = building.elementaries.get(key);
	if (known !== undefined) return known;
	const { end, shows } = fact;
	const work = Pattern_pre_env.begin_new(building.pre_env);
	const node = Pattern_pre_env.new_node(work, end.type);
	if (shows === "nothing") Pattern_pre_env.new_free(work, node, end.site);
	else if (typeof shows === "number")
		Pattern_pre_env.new_internal_state(work, node, end.site, shows);
	else {
		const partner =
			shows.node === end.node
				? node
				: Pattern_pre_env.new_node(work, shows.type);
		Pattern_pre_env.new_link(work, node, end.site, partner, shows.site);
	}
	const { id } = Pattern_pre_env.raw_finish_new(work, false);
	building.elementaries.set(key, id);
	return id;
}

/** The same text from both ends of a bond. */
function text_of({ end, shows }: fact): string {
	const place = ({ type, site }: end): string => `${type}.${site}`;
	if (typeof shows !== "object") return `${place(end)} ${shows}`;
	const [first, second] = [place(end), place(shows)].sort();
	return `${first} ${shows.node === end.node ? "own" : "other"} ${second}`;
}

// Patterns between patterns

/**
 * How many nodes are looked at to find what patterns have in common. It is enough
 * for thousands of small patterns; beyond that, sharing would cost more than it
 * saves.
 */
const effort = 30_000;

/** So many units for each agent are not gone through more often than they have to be. */
const long_chain = 16;

/**
 * Adds the intersections of patterns in use that say at least two of the same
 * things; on request only of patterns that do not contradict each other.
 */
function add_intersections(building: building, only_compatible: boolean): void {
	const { pre_env } = building;
	const saying = new Map<Pattern.id, entry[]>();
	const in_use = pre_env.patterns.filter(
		({ roots, weight }) => roots !== undefined && weight > 2,
	);
	const add = (part: Pattern.cc): void => {
		if (Pattern.weight(part) > 1) Pattern_pre_env.add_cc(pre_env, part, false);
	};
	// Each value of a counter contradicts all others, but beside that they ask the same.
	const unit = pre_env.signatures.counter_agent_info?.id ?? -1;
	for (const { content } of in_use) {
		const units = content.nodes_by_type.get(unit)?.length ?? 0;
		if (units >= long_chain * (content.nodes.size - units))
			add(Pattern_overlap.without_counts(content, pre_env.signatures));
	}
	let looked_at = 0;
	for (const pattern of in_use) {
		const in_common = new Map<entry, number>();
		for (const id of said_by(building, pattern).distinct) {
			for (const other of saying.get(id) ?? [])
				in_common.set(other, (in_common.get(other) ?? 0) + 1);
			List_util.add_to_group(saying, id, pattern);
		}
		for (const [other, count] of in_common) {
			if (count < 2 || (pattern.sons && other.sons)) continue;
			looked_at += pattern.content.nodes.size;
			if (looked_at > effort) return;
			for (const common of Pattern_overlap.infs(
				pattern.content,
				other.content,
				pre_env.signatures,
				only_compatible,
			))
				add(common);
		}
	}
}

/** So that a larger pattern finds it among few others. */
function file(building: building, pattern: entry): void {
	const { filed } = building;
	let rarest = { count: Number.POSITIVE_INFINITY, by_weight: [] as entry[][] };
	for (const id of said_by(building, pattern).distinct) {
		const others = filed.get(id) ?? { count: 0, by_weight: [] };
		filed.set(id, others);
		if (others.count < rarest.count) rarest = others;
	}
	rarest.count++;
	rarest.by_weight[pattern.weight] ??= [];
	rarest.by_weight[pattern.weight].push(pattern);
}

/** Trying parts of a pattern ends after about this many nodes. */
const nodes_tried = 400;

/** The largest of the filed patterns that may lie within this one. */
function smaller(building: building, pattern: entry): readonly entry[] {
	const { distinct } = said_by(building, pattern);
	const most = Math.ceil(nodes_tried / pattern.content.nodes.size);
	const lists = [...distinct].map((id) => building.filed.get(id)?.by_weight);
	const found: entry[] = [];
	for (let weight = pattern.weight - 1; weight > 1; weight--)
		for (const by_weight of lists)
			for (const other of by_weight?.[weight] ?? []) {
				const said = [...said_by(building, other).distinct];
				if (said.every((id) => distinct.has(id))) found.push(other);
				if (found.length === most) return found;
			}
	return found;
}

// The graph

/**
 * Makes a pattern reachable from each thing that it says: through the largest
 * patterns within it, and directly where there are none.
 */
function place(building: building, pattern: entry): void {
	const { patterns } = building.pre_env;
	const { facts, elementaries } = said_by(building, pattern);
	const open = new Set(facts);
	for (const part of smaller(building, pattern)) {
		if (open.size === 0) return;
		reach(building, part, pattern, open);
	}
	facts.forEach((fact, i) => {
		if (open.has(fact))
			reach(building, patterns[elementaries[i]], pattern, open);
	});
}

/** Leads from a part to the pattern, wherever this helps with what is still open. */
function reach(
	building: building,
	part: entry,
	pattern: entry,
	open: Set<fact>,
): void {
	const { facts } = said_by(building, pattern);
	const root = Pattern.find_root(part.content)?.id ?? 0;
	const ways = Pattern.embeddings(part.content, pattern.content).map(
		(embedding) => ({
			embedding,
			root: Renaming.apply(embedding, root),
			covered: covered(part.content, embedding, facts),
		}),
	);
	const useful = ways.filter((way) => way.covered.some((f) => open.has(f)));
	if (useful.length === 0) return;
	type way = (typeof ways)[number];
	// A symmetry of the pattern turns the one way into the other.
	const symmetries = Pattern.automorphisms(pattern.content);
	const alike = (a: way, b: way): boolean =>
		symmetries.some((symmetry) => Renaming.apply(symmetry, a.root) === b.root);
	for (const way of useful) {
		if (!way.covered.some((fact) => open.has(fact))) continue;
		// The part lies there once for each of its own symmetries.
		const turned = ways.filter((other) =>
			other.covered.every((fact, i) => fact === way.covered[i]),
		);
		turned.forEach((one, i) => {
			if (!turned.slice(0, i).some((other) => alike(other, one)))
				connect(building, part, pattern, one.embedding);
		});
		for (const other of ways)
			if (alike(way, other))
				for (const fact of other.covered) open.delete(fact);
	}
}

/** What a part says of the whole. */
function covered(
	part: Pattern.cc,
	embedding: Renaming.t,
	facts: readonly fact[],
): readonly fact[] {
	const sites = new Map<number, readonly Pattern.site[]>();
	for (const [node, image] of Renaming.to_list(embedding))
		sites.set(image, Pattern.sites_of(part, node));
	return facts.filter(({ end, shows }) => {
		const { link, state } = sites.get(end.node)?.[end.site] ?? Pattern.any_site;
		return typeof shows === "number"
			? state !== undefined
			: link.kind !== "Unspecified";
	});
}

/**
 * Adds the transition from a part to the whole: first what more is said about the
 * nodes of the part, then bond by bond each new node and what is said about it.
 */
function connect(
	{ pre_env: { id_by_type }, leads }: building,
	part: entry,
	whole: entry,
	embedding: Renaming.t,
): void {
	const nav: Navigation.step[] = [];
	const inj = Renaming.empty();
	const used = new Map<number, number>();
	for (const [type, nodes] of part.content.nodes_by_type)
		used.set(type, nodes.length);
	const met: number[] = [];

	const step = (node: number, site: number, arrow: Navigation.arrow): void => {
		const source = Navigation.existing(Renaming.apply(inj, node));
		nav.push({ port: { source, site }, arrow });
	};
	const sites_of = (node: number) => Pattern.sites_of(whole.content, node);

	/** `known`: what the part says about the node. `by`: the site of the bond that led to it. */
	const meet = (
		node: number,
		id: number,
		known: readonly Pattern.site[],
		by?: number,
	) => {
		Renaming.unsafe_imperative_add(inj, node, id);
		met.push(node);
		sites_of(node).forEach(({ link, state }, site) => {
			const before = known[site] ?? Pattern.any_site;
			if (state !== undefined && before.state === undefined)
				step(node, site, { kind: "ToInternal", state });
			if (before.link.kind !== "Unspecified" || site === by) return;
			if (link.kind === "Free") step(node, site, { kind: "ToNothing" });
			if (link.kind !== "Bound" || !Renaming.mem(inj, link.node)) return;
			if (link.node === node && link.site < site) return;
			const source = Navigation.existing(Renaming.apply(inj, link.node));
			const port = { source, site: link.site };
			step(node, site, { kind: "ToNode", port });
		});
	};

	for (const [node, image] of Renaming.to_list(embedding))
		meet(image, node, Pattern.sites_of(part.content, node));
	for (const node of met)
		sites_of(node).forEach(({ link }, site) => {
			if (link.kind !== "Bound" || Renaming.mem(inj, link.node)) return;
			const type = Pattern.find_ty(whole.content, link.node);
			const place = used.get(type) ?? 0;
			const id = id_by_type[type][place];
			used.set(type, place + 1);
			const from = Renaming.apply(inj, node);
			nav.push(step_to_new(leads, from, site, { id, type }, link.site));
			meet(link.node, id, [], link.site);
		});
	Failure.assert(
		met.length === whole.content.nodes.size,
		"A pattern does not hang together",
	);
	part.sons?.push({ nav, dst: whole.id, inj });
}

function step_to_new(
	leads: Navigation.step[],
	node: number,
	site: number,
	agent: Agent.t,
	by: number,
): Navigation.step {
	const known = leads[agent.id];
	if (
		known !== undefined &&
		Navigation.id_of(known.port.source) === node &&
		known.port.site === site &&
		known.arrow.kind === "ToNode" &&
		known.arrow.port.site === by
	)
		return known;
	leads[agent.id] = {
		port: { source: Navigation.existing(node), site },
		arrow: {
			kind: "ToNode",
			port: { source: Navigation.fresh(agent), site: by },
		},
	};
	return leads[agent.id];
}

// The environment

function environment(pre_env: Pattern_pre_env.t): {
	readonly env: Pattern_env.t;
	readonly statistics: statistics;
} {
	const { signatures, patterns } = pre_env;
	const elementaries: Pattern_env.elementary[][][] =
		signatures.agents.decls.map(([, sites]) => sites.decls.map(() => []));
	const single_agents = signatures.agents.decls.map(
		(): Pattern_env.t["single_agents"][number] => undefined,
	);
	let sub_observables = 0;
	let navigation_steps = 0;
	for (const { id, content, weight, roots, deps, sons } of patterns) {
		if (roots === undefined) sub_observables++;
		for (const { nav } of sons ?? []) navigation_steps += nav.length;
		const root = Pattern.find_root(content);
		if (weight === 0 && root !== undefined)
			single_agents[root.type] = [id, deps];
		if (weight !== 1) continue;
		const [step] = Pattern.raw_to_navigation(content, false);
		const { port, arrow } = step;
		Failure.assert(
			port.source.kind === "Fresh",
			"A walk begins with a new node",
		);
		const { type } = port.source.agent;
		elementaries[type][port.site].push([step, id]);
		if (arrow.kind !== "ToNode") continue;
		const { source, site } = arrow.port;
		const partner = source.kind === "Fresh" ? source.agent.type : type;
		elementaries[partner][site].push([step, id]);
	}
	const env: Pattern_env.t = {
		signatures,
		counters_info: pre_env.counters_info,
		id_by_type: pre_env.id_by_type.map((ids) => [...ids]),
		dag: patterns.map(({ content, roots, deps, sons = [] }) => ({
			content,
			roots,
			deps,
			sons: [...sons],
		})),
		elementaries,
		single_agents,
	};
	return { env, statistics: { sub_observables, navigation_steps } };
}
