/**
 * Where the patterns of a model are made, node by node. Whichever way a pattern is
 * written, it is stored once: finishing it answers the one that was there before.
 */
import * as DepSet from "../dataStructures/depSet.ts";
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as List_util from "../dataStructures/list_util.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Operator from "../dataStructures/operator.ts";
import * as Renaming from "../dataStructures/renaming.ts";
import type * as Agent from "./agent.ts";
import type * as Counters_info from "./counters_info.ts";
import * as Pattern from "./pattern.ts";
import type * as Pattern_env from "./pattern_env.ts";
import * as Pattern_root from "./pattern_root.ts";
import * as Signature from "./signature.ts";

export type entry = {
	readonly id: Pattern.id;
	readonly content: Pattern.cc;
	readonly weight: number;
	roots: Pattern_env.roots | undefined;
	readonly deps: Operator.rev_dep[];
	/** What leads on from here, once the pattern has its place in the graph. */
	sons: Pattern_env.transition[] | undefined;
};

export type t = {
	readonly signatures: Signature.s;
	readonly counters_info: Counters_info.t;
	/**
	 * The numbers of all nodes ever made of each agent type. The nodes of a pattern
	 * are always the first ones of their lists.
	 */
	readonly id_by_type: number[][];
	next_node_id: number;
	/** By identifier; the first is the empty pattern. */
	readonly patterns: entry[];
	/** By weight and hash. */
	readonly alike: Map<number, entry[]>;
	/** By node and site: what was said last. Patterns that say the same share it. */
	readonly latest: Pattern.site[][];
	/** The same for all sites of a node. */
	readonly latest_nodes: Pattern.site[][];
	in_use: boolean;
};

/** A pattern that is being made. */
export type work = {
	readonly pre_env: t;
	/** By agent type: how many nodes it has. */
	readonly used: Map<number, number>;
	readonly nodes: Map<number, Pattern.site[]>;
	/** The latest node, until it is bound to another: so all nodes hang together. */
	pending: Agent.t | undefined;
};

const without_patterns = (
	{ signatures, counters_info }: Counters_info.vocabulary,
	id_by_type: number[][],
): t => ({
	signatures,
	counters_info,
	id_by_type,
	next_node_id: 1 + id_by_type.flat().reduce((a, b) => Math.max(a, b), 0),
	patterns: [],
	alike: new Map(),
	latest: [],
	latest_nodes: [],
	in_use: false,
});

export function empty(
	signatures: Signature.s,
	counters_info: Counters_info.t,
): t {
	const pre_env = without_patterns(
		{ signatures, counters_info },
		signatures.agents.decls.map(() => []),
	);
	add_cc(pre_env, Pattern.create([], new Map()), false);
	return pre_env;
}

/** To add patterns to an environment, which itself stays as it is. */
export function of_env(env: Pattern_env.t): t {
	const pre_env = without_patterns(
		env,
		env.id_by_type.map((ids) => [...ids]),
	);
	for (const { content, roots, deps, sons } of env.dag)
		store(
			pre_env,
			content,
			marks_of(pre_env, content),
			roots,
			[...deps],
			[...sons],
		);
	return pre_env;
}

// Making a pattern

export function begin_new(pre_env: t): work {
	Failure.assert(!pre_env.in_use, "Another pattern is being made");
	pre_env.in_use = true;
	return {
		pre_env,
		used: new Map(),
		nodes: new Map(),
		pending: undefined,
	};
}

/** A refused pattern is given up, and others can be made. */
function refuse({ pre_env }: work, error: ExceptionDefn.Malformed_Decl): never {
	pre_env.in_use = false;
	throw error;
}

function check_dangling(work: work): void {
	if (work.pending !== undefined) not_linked(work, work.pending);
}

const not_linked = (work: work, { id, type }: Agent.t): never =>
	refuse(
		work,
		new ExceptionDefn.Malformed_Decl(
			`Agent ${Signature.print_agent(work.pre_env.signatures, type)} (${id}) is not ` +
				"linked to its connected component",
			Loc.dummy,
		),
	);

/** Every node but the first has to be bound before the next one is made. */
export function new_node(work: work, type: number): Agent.t {
	check_dangling(work);
	const { pre_env, used, nodes } = work;
	const ids = Failure.element(pre_env.id_by_type, type, "new_node");
	const place = used.get(type) ?? 0;
	if (place === ids.length) ids.push(pre_env.next_node_id++);
	used.set(type, place + 1);
	const node = { id: ids[place], type };
	if (nodes.size > 0) work.pending = node;
	const arity = Signature.arity(pre_env.signatures, type);
	nodes.set(node.id, new Array(arity).fill(Pattern.any_site));
	return node;
}

const sites_of = ({ nodes }: work, { id }: Agent.t): Pattern.site[] => {
	const sites = nodes.get(id);
	Failure.assert(sites !== undefined, `The pattern has no node ${id}`);
	return sites;
};

function set_link(
	work: work,
	agent: Agent.t,
	site: number,
	link: Pattern.link,
): void {
	const sites = sites_of(work, agent);
	const known = Failure.element(sites, site, "Pattern_pre_env");
	if (known.link.kind !== "Unspecified")
		refuse(
			work,
			Pattern.already_specified(work.pre_env.signatures, agent, site),
		);
	sites[site] = shared(work.pre_env, agent, site, { link, state: known.state });
}

function shared(
	{ latest }: t,
	{ id }: Agent.t,
	site: number,
	said: Pattern.site,
): Pattern.site {
	latest[id] ??= [];
	const before = latest[id][site];
	if (before !== undefined && Pattern.equal_sites(before, said)) return before;
	latest[id][site] = said;
	return said;
}

export function new_link(
	work: work,
	x: Agent.t,
	i: number,
	y: Agent.t,
	j: number,
): void {
	set_link(work, x, i, { kind: "Bound", node: y.id, site: j });
	set_link(work, y, j, { kind: "Bound", node: x.id, site: i });
	if (x.id !== y.id && (work.pending?.id === x.id || work.pending?.id === y.id))
		work.pending = undefined;
}

export const new_free = (work: work, agent: Agent.t, site: number): void =>
	set_link(work, agent, site, Pattern.free);

export function new_internal_state(
	work: work,
	agent: Agent.t,
	site: number,
	state: number,
): void {
	const sites = sites_of(work, agent);
	const known = Failure.element(sites, site, "Pattern_pre_env");
	if (known.state !== undefined)
		refuse(
			work,
			Pattern.already_specified(work.pre_env.signatures, agent, site),
		);
	sites[site] = { link: known.link, state };
}

/** What has become of a new pattern. */
type finished = {
	/** From the nodes as they were made to those of the stored pattern. */
	readonly renaming: Renaming.t;
	readonly pattern: Pattern.cc;
	readonly id: Pattern.id;
};

/** `origin` is what has to be looked at again when the instances change. */
export const finish_new = (work: work, origin?: Operator.rev_dep): finished =>
	raw_finish_new(work, true, origin);

/** A pattern that is not `toplevel` only helps to find others. */
export function raw_finish_new(
	work: work,
	toplevel: boolean,
	origin?: Operator.rev_dep,
): finished {
	check_dangling(work);
	const { pre_env, used, nodes } = work;
	for (const [id, sites] of nodes) {
		const before = pre_env.latest_nodes[id];
		if (before !== undefined && sites.every((site, i) => site === before[i]))
			nodes.set(id, before);
		else pre_env.latest_nodes[id] = sites;
	}
	const candidate = Pattern.create(
		[...used].map(([type, count]) => [
			type,
			pre_env.id_by_type[type].slice(0, count),
		]),
		nodes,
	);
	pre_env.in_use = false;
	return add_cc(pre_env, candidate, toplevel, origin);
}

// The stored patterns

export function add_cc(
	pre_env: t,
	candidate: Pattern.cc,
	toplevel: boolean,
	origin?: Operator.rev_dep,
): finished {
	const marks = marks_of(pre_env, candidate);
	for (const entry of pre_env.alike.get(marks.key) ?? []) {
		const renaming = Pattern.equal(candidate, entry.content);
		if (renaming === undefined) continue;
		if (origin !== undefined) DepSet.insert(entry.deps, origin);
		if (toplevel) entry.roots ??= roots_of(entry.content);
		return { renaming, pattern: entry.content, id: entry.id };
	}
	const { settled: pattern, renaming } = Pattern_root.settle(candidate);
	const roots = toplevel ? roots_of(pattern) : undefined;
	const { id } = store(pre_env, pattern, marks, roots, origin ? [origin] : []);
	return { renaming, pattern, id };
}

function store(
	pre_env: t,
	content: Pattern.cc,
	{ weight, key }: marks,
	roots: Pattern_env.roots | undefined,
	deps: Operator.rev_dep[],
	sons?: Pattern_env.transition[],
): entry {
	const { patterns, alike } = pre_env;
	const id = patterns.length;
	const entry = { id, content, weight, roots, deps, sons };
	patterns.push(entry);
	List_util.add_to_group(alike, key, entry);
	return entry;
}

/** What equal patterns have in common. */
type marks = { readonly weight: number; readonly key: number };

function marks_of({ id_by_type }: t, pattern: Pattern.cc): marks {
	const weight = Pattern.weight(pattern);
	const hash = Pattern.coarse_hash(pattern, id_by_type.length);
	return { weight, key: weight * 2 ** 32 + (hash >>> 0) };
}

function roots_of(pattern: Pattern.cc): Pattern_env.roots | undefined {
	const root = Pattern.find_root(pattern);
	if (root === undefined) return undefined;
	const nodes = Pattern.automorphisms(pattern).map((symmetry) =>
		Renaming.apply(symmetry, root.id),
	);
	return { nodes: nodes.sort((a, b) => a - b), type: root.type };
}
