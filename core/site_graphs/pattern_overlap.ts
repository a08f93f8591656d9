/** What two patterns have in common, and the pattern that says what both say. */
import * as Failure from "../dataStructures/failure.ts";
import * as Renaming from "../dataStructures/renaming.ts";
import * as Pattern from "./pattern.ts";
import * as Signature from "./signature.ts";

type sites = readonly Pattern.site[];

// Intersections

/**
 * The intersections of two patterns, one for each way to lay them over each other
 * along their common bonds; on request, only where they do not contradict each
 * other.
 */
export function infs(
	a: Pattern.cc,
	b: Pattern.cc,
	signatures: Signature.s,
	only_compatible = false,
): readonly Pattern.cc[] {
	const found: Pattern.cc[] = [];
	const candidates = Pattern.potential_pairing(
		signatures,
		a.nodes_by_type,
		b.nodes_by_type,
	);
	for (;;) {
		const start = Pattern.choose(candidates);
		if (start === undefined) return found;
		const { common, contradiction } = common_part(start, a, b, candidates);
		if (common.size > 0 && !(only_compatible && contradiction))
			found.push(renumber(a, common));
	}
}

/** By node of `a`, without the nodes of which nothing is left. */
function common_part(
	start: readonly [number, number],
	a: Pattern.cc,
	b: Pattern.cc,
	candidates: Pattern.candidates,
): { readonly common: ReadonlyMap<number, sites>; contradiction: boolean } {
	const common = new Map<number, sites>();
	let contradiction = false;
	const pairs = [start];
	const partner = new Map([start]);
	const taken = new Set([start[1]]);
	const join = (x: number, y: number): boolean => {
		if (partner.has(x) || taken.has(y)) return partner.get(x) === y;
		if (Pattern.find_ty(a, x) !== Pattern.find_ty(b, y)) return false;
		pairs.push([x, y]);
		partner.set(x, y);
		taken.add(y);
		return true;
	};
	const common_link = (first: Pattern.link, second: Pattern.link) => {
		if (first.kind === "Unspecified" || second.kind === "Unspecified")
			return Pattern.unspecified;
		const agree =
			first.kind === "Bound" && second.kind === "Bound"
				? first.site === second.site && join(first.node, second.node)
				: first.kind === second.kind;
		if (agree) return first;
		contradiction = true;
		return Pattern.unspecified;
	};
	for (const [x, y] of pairs) {
		Pattern.visit(candidates, x, y);
		const of_y = Pattern.sites_of(b, y);
		const sites = Pattern.sites_of(a, x).map(({ link, state }, site) => {
			const other = of_y[site];
			const agree = state === other.state;
			if (!agree && state !== undefined && other.state !== undefined)
				contradiction = true;
			return {
				link: common_link(link, other.link),
				state: agree ? state : undefined,
			};
		});
		if (
			sites.some(
				({ link, state }) => state !== undefined || link.kind !== "Unspecified",
			)
		)
			common.set(x, sites);
	}
	return { common, contradiction };
}

/** What a pattern says of its agents, but not how far their counters are. */
export function without_counts(
	pattern: Pattern.cc,
	signatures: Signature.s,
): Pattern.cc {
	const is_unit = (type: number): boolean =>
		Signature.is_counter_agent(signatures, type);
	const left = new Map<number, sites>();
	for (const [type, nodes] of pattern.nodes_by_type)
		if (!is_unit(type))
			for (const node of nodes) {
				const sites = Pattern.sites_of(pattern, node);
				left.set(node, sites);
				for (const { link } of sites)
					if (
						link.kind === "Bound" &&
						is_unit(Pattern.find_ty(pattern, link.node))
					)
						left.set(
							link.node,
							Pattern.sites_of(pattern, link.node).map((said, site) =>
								site === link.site ? said : Pattern.any_site,
							),
						);
			}
	return renumber(pattern, left);
}

/** Moves what is left of a pattern to the first nodes of each type. */
function renumber(
	{ nodes_by_type }: Pattern.cc,
	left: ReadonlyMap<number, sites>,
): Pattern.cc {
	const moved = new Map<number, number>();
	const kept = [...nodes_by_type].map(([type, nodes]) => {
		const of_type = nodes.filter((node) => left.has(node));
		of_type.forEach((node, i) => {
			moved.set(node, nodes[i]);
		});
		return [type, nodes.slice(0, of_type.length)] as const;
	});
	const to = (node: number): number => moved.get(node) ?? node;
	const nodes = new Map<number, sites>();
	for (const [node, sites] of left)
		nodes.set(
			to(node),
			sites.map((site) => Pattern.move(site, to)),
		);
	return Pattern.create(kept, nodes);
}

// Unions

/** Where the nodes of new patterns take their numbers from. */
type node_ids = {
	readonly id_by_type: readonly (readonly number[])[];
	readonly next_node_id: number;
};

/**
 * The pattern that says what `a` says and what `b` says, where the renaming tells
 * which nodes of `b` lie under nodes of `a`. The nodes of `a` keep their numbers.
 */
function merge_compatible(
	{ id_by_type, next_node_id }: node_ids,
	renaming: Renaming.t,
	a: Pattern.cc,
	b: Pattern.cc,
): Pattern.cc {
	const place = new Map(Renaming.to_list(renaming).map(([x, y]) => [y, x]));
	let next = next_node_id;
	const nodes_by_type = new Map(a.nodes_by_type);
	for (const [type, of_b] of b.nodes_by_type) {
		const all = [...(a.nodes_by_type.get(type) ?? [])];
		for (const node of of_b) {
			if (place.has(node)) continue;
			const id = id_by_type[type][all.length] ?? next++;
			place.set(node, id);
			all.push(id);
		}
		nodes_by_type.set(type, all);
	}
	const to = (node: number): number => {
		const id = place.get(node);
		Failure.assert(id !== undefined, `Node ${node} has no place in the union`);
		return id;
	};
	const nodes = new Map(a.nodes);
	for (const [node, sites] of b.nodes) {
		const of_a = a.nodes.get(to(node));
		nodes.set(
			to(node),
			sites.map((site, i) => {
				const second = Pattern.move(site, to);
				const first = of_a?.[i] ?? second;
				return {
					link: first.link.kind === "Unspecified" ? second.link : first.link,
					state: first.state ?? second.state,
				};
			}),
		);
	}
	return Pattern.create(nodes_by_type, nodes);
}

/**
 * The union of two patterns that have in common what `common` pairs, or where they
 * contradict each other.
 */
export function merge_on_inf(
	a: Pattern.cc,
	b: Pattern.cc,
	common: Renaming.t,
	ids: node_ids,
): { readonly union?: Pattern.cc; readonly conflict?: Pattern.conflict } {
	const [start] = Renaming.to_list(common);
	Failure.assert(start !== undefined, "The patterns have no node in common");
	const { renaming, conflict } = Pattern.are_compatible(
		"compatible",
		start[0],
		a,
		start[1],
		b,
	);
	return renaming === undefined
		? { conflict }
		: { union: merge_compatible(ids, renaming, a, b) };
}
