/**
 * One connected site graph with partial information: a few agents, and for each
 * of their sites what is known about it. Every pattern of a model is stored once,
 * whichever way it was written.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Renaming from "../dataStructures/renaming.ts";
import * as Tools from "../dataStructures/tools.ts";
import type * as Agent from "./agent.ts";
import * as Navigation from "./navigation.ts";
import * as Signature from "./signature.ts";

/** The place of a pattern in its environment. Equal patterns have one place. */
export type id = number;

export type link =
	| { readonly kind: "Unspecified" }
	| { readonly kind: "Free" }
	| { readonly kind: "Bound"; readonly node: number; readonly site: number };

/** `state` is undefined where nothing is said. */
export type site = {
	readonly link: link;
	readonly state: number | undefined;
};

export type cc = {
	/** Only the agent types that occur, in their order; nodes in that of their making. */
	readonly nodes_by_type: by_type;
	/** By node, then by site. */
	readonly nodes: ReadonlyMap<number, readonly site[]>;
	/** The agent type of every node. */
	readonly types: ReadonlyMap<number, number>;
};

type by_type = ReadonlyMap<number, readonly number[]>;

/** How much patterns that have something in common are shared. */
export type sharing_level =
	"No_sharing" | "Compatible_patterns" | "Max_sharing";

export const sharing_level_codec: JsonUtil.codec<sharing_level> =
	JsonUtil.enumeration("Incorrect sharing level", {
		No_sharing: "no_sharing",
		Compatible_patterns: "compatible_patterns",
		Max_sharing: "max_sharing",
	});

export const unspecified: link = { kind: "Unspecified" };
export const free: link = { kind: "Free" };

/** A site of which nothing is said. */
export const any_site: site = { link: unspecified, state: undefined };

export const equal_sites = (a: site, b: site): boolean =>
	a.state === b.state &&
	(a.link.kind === "Bound" && b.link.kind === "Bound"
		? a.link.node === b.link.node && a.link.site === b.link.site
		: a.link.kind === b.link.kind);

/** The same site, its bond leading to where `f` has moved the node. */
export const move = (
	{ link, state }: site,
	f: (node: number) => number,
): site => ({
	link: link.kind === "Bound" ? { ...link, node: f(link.node) } : link,
	state,
});

export function create(
	nodes_by_type: Iterable<readonly [type: number, nodes: readonly number[]]>,
	nodes: cc["nodes"],
): cc {
	const in_order = [...nodes_by_type]
		.filter(([, of_type]) => of_type.length > 0)
		.sort(([a], [b]) => a - b);
	const types = new Map<number, number>();
	for (const [type, of_type] of in_order)
		for (const node of of_type) types.set(node, type);
	return { nodes_by_type: new Map(in_order), nodes, types };
}

export const already_specified = (
	signatures: Signature.s,
	{ id, type }: Agent.t,
	site: number,
): ExceptionDefn.Malformed_Decl =>
	new ExceptionDefn.Malformed_Decl(
		`Site '${Signature.print_site(signatures, type, site)}' of agent ` +
			`${Signature.print_agent(signatures, type)} (${id}) is already specified`,
		Loc.dummy,
	);

// Nodes

export const size_of_cc = (cc: cc): number => cc.nodes.size;

export const find_ty = ({ types }: Pick<cc, "types">, node: number): number =>
	of_node(types, node);

export const sites_of = (
	{ nodes }: Pick<cc, "nodes">,
	node: number,
): readonly site[] => of_node(nodes, node);

function of_node<T>(table: ReadonlyMap<number, T>, node: number): T {
	const entry = table.get(node);
	if (entry === undefined)
		throw new Failure.Assertion_failure(`The pattern has no node ${node}`);
	return entry;
}

/** Where every walk over the pattern begins; nothing for the empty pattern. */
export function find_root({ nodes_by_type }: cc): Agent.t | undefined {
	for (const [type, [id]] of nodes_by_type) return { id, type };
	return undefined;
}

/** Each bond that leads to a further node, depth first from the root. */
export function span(
	cc: cc,
	reach: (node: number, site: number, partner: number) => void,
): void {
	const stack = [find_root(cc)?.id];
	const met = new Set(stack);
	for (;;) {
		const node = stack.pop();
		if (node === undefined) return;
		(cc.nodes.get(node) ?? []).forEach(({ link }, site) => {
			if (link.kind !== "Bound" || met.has(link.node)) return;
			met.add(link.node);
			stack.push(link.node);
			reach(node, site, link.node);
		});
	}
}

export function fold_by_type<Acc>(
	cc: cc,
	start: Acc,
	f: (node: number, type: number, sites: readonly site[], acc: Acc) => Acc,
): Acc {
	let acc = start;
	for (const [type, of_type] of cc.nodes_by_type)
		for (const node of of_type) acc = f(node, type, sites_of(cc, node), acc);
	return acc;
}

// What tells patterns apart quickly

/** Each bond is seen from both of its ends; this is the one that counts. */
export const is_first_end = (
	node: number,
	site: number,
	link: { readonly node: number; readonly site: number },
): boolean => node < link.node || (node === link.node && site < link.site);

function for_each_site(
	nodes: cc["nodes"],
	visit: (said: site, node: number, site: number) => void,
): void {
	nodes.forEach((sites, node) => {
		for (let site = 0; site < sites.length; site++)
			visit(sites[site], node, site);
	});
}

/** Equal for equal patterns, and rarely for others. */
export function coarse_hash(
	{ nodes_by_type, nodes }: cc,
	agent_types: number,
): number {
	let facts = 0;
	for_each_site(nodes, ({ link, state }, node, site) => {
		if (state !== undefined) facts += Tools.pow(site + 1, state + 1);
		if (link.kind === "Free") facts += 3 + 3 * site;
		else if (link.kind === "Bound" && is_first_end(node, site, link))
			facts += Math.imul(
				7,
				Tools.pow(1 + Math.min(site, link.site), 1 + Math.max(site, link.site)),
			);
		facts |= 0;
	});
	let hash = facts;
	let type = agent_types;
	for (const [next, { length }] of [...nodes_by_type].reverse()) {
		for (; type > next; type--) hash = Math.imul(29, hash);
		hash = (hash + length) | 0;
	}
	for (; type > 0; type--) hash = Math.imul(29, hash);
	return hash;
}

/** How many things the pattern says: states, free sites and bonds. */
export function weight({ nodes }: cc): number {
	let facts = 0;
	for_each_site(nodes, ({ link, state }, node, site) => {
		if (state !== undefined) facts++;
		if (
			link.kind === "Free" ||
			(link.kind === "Bound" && is_first_end(node, site, link))
		)
			facts++;
	});
	return facts;
}

// One pattern laid over another

/**
 * What is asked of two nodes that lie on each other. `equal`: they say the same;
 * `within`: the second says all that the first says; `compatible`: they do not
 * contradict each other.
 */
type agreement = "equal" | "within" | "compatible";

/** Where two patterns contradict each other. */
export type conflict = {
	readonly nodes: readonly [number, number];
	readonly site: number;
};

/** Pairs of nodes that are still to be tried, in increasing order. */
export type candidates = Set<number>;

const pair_key = (x: number, y: number): number => x * 0x4000000 + y;

/** Every node of the one pattern with every node of its type of the other. */
export function potential_pairing(
	signatures: Signature.s,
	a: by_type,
	b: by_type,
): candidates {
	const keys: number[] = [];
	for (const [type, nodes] of a) {
		if (Signature.is_counter_agent(signatures, type)) continue;
		for (const x of nodes)
			for (const y of b.get(type) ?? []) keys.push(pair_key(x, y));
	}
	return new Set(keys.sort((first, second) => first - second));
}

/** The next pair to begin with; whoever visits a pair removes it. */
export function choose(
	candidates: candidates,
): readonly [number, number] | undefined {
	for (const key of candidates) {
		const y = key % 0x4000000;
		return [(key - y) / 0x4000000, y];
	}
	return undefined;
}

export const visit = (candidates: candidates, x: number, y: number): boolean =>
	candidates.delete(pair_key(x, y));

/**
 * Lays pattern `a` over pattern `b` from one pair of nodes on, along the bonds
 * that both have. Gives the nodes of `b` under those of `a`, or what was in the
 * way.
 */
export function are_compatible(
	agreement: agreement,
	x: number,
	a: cc,
	y: number,
	b: cc,
	candidates?: candidates,
): { readonly renaming?: Renaming.t; readonly conflict?: conflict } {
	const renaming = Renaming.empty();
	const pairs: [number, number][] = [];
	const taken = new Set<number>();
	const join = (x: number, y: number): boolean => {
		const known = Renaming.find(renaming, x);
		if (known !== -1 || taken.has(y)) return known === y;
		if (candidates !== undefined) visit(candidates, x, y);
		pairs.push([x, y]);
		taken.add(y);
		Renaming.unsafe_imperative_add(renaming, x, y);
		return true;
	};
	join(x, y);
	for (let next = 0; next < pairs.length; next++) {
		const [x, y] = pairs[next];
		const of_a = sites_of(a, x);
		const of_b = sites_of(b, y);
		for (let site = 0; site < of_a.length; site++) {
			const first = of_a[site];
			const second = of_b[site];
			const links =
				first.link.kind === "Bound" && second.link.kind === "Bound"
					? first.link.site === second.link.site &&
						find_ty(a, first.link.node) === find_ty(b, second.link.node) &&
						join(first.link.node, second.link.node)
					: first.link.kind === second.link.kind ||
						(agreement !== "equal" && first.link.kind === "Unspecified") ||
						(agreement === "compatible" && second.link.kind === "Unspecified");
			const states =
				first.state === second.state ||
				(agreement !== "equal" && first.state === undefined) ||
				(agreement === "compatible" && second.state === undefined);
			if (!links || !states) return { conflict: { nodes: [x, y], site } };
		}
	}
	return { renaming };
}

/** The nodes of `b` under those of the same pattern `a`. */
export function equal(a: cc, b: cc): Renaming.t | undefined {
	for (const type of a.nodes_by_type.keys())
		if (!b.nodes_by_type.has(type)) return undefined;
	const rarest = Tools.array_min_equal_not_null(
		[...a.nodes_by_type.values()],
		[...b.nodes_by_type.values()],
	);
	if (rarest === undefined) return undefined;
	const [[x], partners] = rarest;
	if (x === undefined) return Renaming.empty();
	for (const y of partners) {
		const { renaming } = are_compatible("equal", x, a, y, b);
		if (renaming !== undefined) return renaming;
	}
	return undefined;
}

/** All the ways to lay the pattern over itself. */
export function automorphisms(a: cc): readonly Renaming.t[] {
	const [, rarest] = [...a.nodes_by_type.values()]
		.map((nodes) => [nodes.length, nodes] as const)
		.reduce(Tools.min_pos_int_not_zero, [0, []]);
	if (rarest.length < 2) return [Renaming.identity([...a.nodes.keys()])];
	return rarest.flatMap(
		(y) => are_compatible("equal", rarest[0], a, y, a).renaming ?? [],
	);
}

/** The ways to lay `a` over `b` without a contradiction. */
export function matchings(
	a: cc,
	b: cc,
	signatures: Signature.s,
): readonly Renaming.t[] {
	const found: Renaming.t[] = [];
	const candidates = potential_pairing(
		signatures,
		a.nodes_by_type,
		b.nodes_by_type,
	);
	for (;;) {
		const pair = choose(candidates);
		if (pair === undefined) return found;
		const [x, y] = pair;
		const { renaming } = are_compatible("compatible", x, a, y, b, candidates);
		if (renaming !== undefined) found.push(renaming);
	}
}

/** The places where `b` says all that `a` says. */
export function embeddings(a: cc, b: cc): readonly Renaming.t[] {
	const root = find_root(a);
	if (root === undefined) return [Renaming.empty()];
	return (b.nodes_by_type.get(root.type) ?? []).flatMap(
		(y) => are_compatible("within", root.id, a, y, b).renaming ?? [],
	);
}

// Walks

/**
 * A walk over the pattern, depth first from its root. The short one has the first
 * thing said about the root and then only the bonds that lead to new nodes; the
 * full one checks everything once.
 */
export function raw_to_navigation(cc: cc, full: boolean): Navigation.t {
	const steps: Navigation.step[] = [];
	const root = find_root(cc);
	if (root === undefined) return steps;
	const stack = [root.id];
	const met = new Set(stack);
	const finished = new Set<number>();
	for (;;) {
		const node = stack.pop();
		if (node === undefined) return steps;
		sites_of(cc, node).forEach(({ link, state }, site) => {
			const step = (arrow: Navigation.arrow): void => {
				const source =
					steps.length === 0
						? Navigation.fresh(root)
						: Navigation.existing(node);
				steps.push({ port: { source, site }, arrow });
			};
			const wanted = (): boolean => full || steps.length === 0;
			if (state !== undefined && wanted()) step({ kind: "ToInternal", state });
			if (link.kind === "Free" && wanted()) step({ kind: "ToNothing" });
			if (link.kind !== "Bound" || finished.has(link.node)) return;
			const { node: id, site: partner_site } = link;
			if (!met.has(id)) {
				met.add(id);
				stack.push(id);
				const source = Navigation.fresh({ id, type: find_ty(cc, id) });
				step({ kind: "ToNode", port: { source, site: partner_site } });
			} else if (wanted() && (id !== node || site < partner_site)) {
				const source = Navigation.existing(id);
				step({ kind: "ToNode", port: { source, site: partner_site } });
			}
		});
		finished.add(node);
	}
}
