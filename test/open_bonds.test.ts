/*
 * Checks `Open_bonds.complete` by counting. Random mixtures with open bonds are written as text,
 * compiled and completed, and random graphs are drawn to look for them in. `places` counts the
 * matches by brute force, without help from the tested code. The count for the open mixture must
 * equal the sum over its completions: a missing completion would make the sum too small, two that
 * overlap would make it too large.
 */
import { expect, test } from "vitest";
import * as Open_bonds from "../core/compiler/open_bonds.ts";
import type * as LDuvov from "../core/terms/lDuvov.ts";
import { compile } from "./compile.ts";
import { below } from "./site_graphs.ts";

/**
 * The result serves as an index, so it has to be a whole number from 0 up to, but not including,
 * the bound.
 */
type draw = (bound: number) => number;
type end = readonly [agent: number, site: number];
type edges = readonly {
	readonly type: number;
	readonly partners: (end | undefined)[];
}[];

/** Each bond names its ends by agent type and site. */
const bonds: readonly (readonly [end, end])[] = [
	[
		[0, 0],
		[0, 0],
	],
	[
		[0, 0],
		[1, 0],
	],
	[
		[0, 1],
		[1, 1],
	],
	[
		[1, 0],
		[1, 1],
	],
];

/**
 * The initial mixtures show exactly the four kinds of bonds listed in `bonds`, and the contact map
 * is taken from them. The two have to change together: a graph with a bond unknown to the contact
 * map could hold matches that no completion covers.
 */
const declarations = `%agent: A(x, y)
%agent: B(x, y)
%init: 1 A(x[1]), A(x[1])
%init: 1 A(x[1]), B(x[1])
%init: 1 A(y[1]), B(y[1])
%init: 1 B(x[1], y[2]), B(x[2], y[1])
`;

/**
 * Five agents of random types get bonds in 15 tries. A try that doesn't suit the agents drawn is
 * skipped rather than repeated, so some sites stay free.
 */
function random_graph(draw: draw): edges {
	const edges: edges = Array.from({ length: 5 }, () => ({
		type: draw(2),
		partners: [undefined, undefined],
	}));
	for (let tries = 0; tries < 15; tries++) {
		const [[type, site], [other_type, other_site]] = bonds[draw(bonds.length)];
		const one = draw(edges.length);
		const other = draw(edges.length);
		const { partners } = edges[one];
		const others = edges[other].partners;
		if (edges[one].type !== type || edges[other].type !== other_type) continue;
		if (partners[site] || others[other_site]) continue;
		// An agent may bind its own x to its own y, but a site can't be bound to itself, which the
		// bond between two x of A would otherwise allow.
		if (one === other && site === other_site) continue;
		// Both ends are written, since `places` may look at a bond from either side.
		partners[site] = [other, other_site];
		others[other_site] = [one, site];
	}
	return edges;
}

/**
 * One to three agents. A mark listed twice among the links is drawn twice as often.
 */
const random_mixture = (draw: draw, links: readonly string[]): string => {
	const site = (name: string) => name + links[draw(links.length)];
	return Array.from(
		{ length: 1 + draw(3) },
		() => `${"AB"[draw(2)]}(${site("x")}, ${site("y")})`,
	).join(", ");
};

/** In how many ways the agents of the mixture can be found in the graph. */
function places(edges: edges, mixture: LDuvov.rule_mixture): number {
	// `images[i]` is the agent of the graph that stands for agent i of the mixture. `count` fills
	// the list and `fits` reads it once it is complete.
	const images: number[] = [];
	const fits = (): boolean => {
		const ends = new Map<number, end>();
		return mixture.every(({ ra_ports }, i) =>
			ra_ports.every(({ link: [link] }, site) => {
				const partner = edges[images[i]].partners[site];
				if (link.kind === "ANY") return true;
				if (link.kind === "FREE") return partner === undefined;
				// From here on each kind of link needs a partner.
				if (partner === undefined) return false;
				if (link.kind === "Bond_type")
					return (
						edges[partner[0]].type === link.agent_type &&
						partner[1] === link.site
					);
				if (link.kind !== "Bond") return true;
				// The first end of a numbered bond is only noted. When the second comes, its
				// partner must be that very end: with the first at agent 2, site 0, the partner
				// has to be [2, 0].
				const first = ends.get(link.bond);
				ends.set(link.bond, [images[i], site]);
				return (
					first === undefined ||
					(partner[0] === first[0] && partner[1] === first[1])
				);
			}),
		);
	};
	const count = (): number => {
		if (images.length === mixture.length) return fits() ? 1 : 0;
		const { ra_type } = mixture[images.length];
		let found = 0;
		edges.forEach(({ type }, agent) => {
			// Two agents of the mixture never share one agent of the graph. Swapped images count
			// separately, so A(), A() has 2 places among two A.
			if (type !== ra_type || images.includes(agent)) return;
			images.push(agent);
			found += count();
			images.pop();
		});
		return found;
	};
	return count();
}

test.each([
	[
		"pattern",
		["", "", "[.]", "[_]", "[_]", "[x.A]", "[x.B]", "[y.B]"],
		(text: string): LDuvov.rule_mixture => {
			const [[observable]] = compile(`${declarations}%plot: |${text}|`).model
				.observables;
			if (observable.kind !== "Pattern_count") throw new Error(text);
			return observable.mix;
		},
	],
	[
		"rule that breaks bonds",
		["", "[.]", "[#/.]", "[_/.]", "[_/.]", "[x.A/.]", "[x.B/.]", "[y.B/.]"],
		(text: string): LDuvov.rule_mixture =>
			compile(`${declarations}${text} @ 1`).model.rules[0].rule[0].mixture,
	],
])(
	"whatever fits an open %s fits exactly one of those without open bonds",
	(_, links, mixture_of) => {
		const { contact_map } = compile(declarations).scope;
		const draw = below(1);
		let found = 0;
		for (let round = 0; round < 300; round++) {
			const text = random_mixture(draw, links);
			const open = mixture_of(text);
			const closed = Open_bonds.complete(contact_map, open);
			for (let i = 0; i < 5; i++) {
				const edges = random_graph(draw);
				const expected = places(edges, open);
				found += expected;
				// The mixture and the graph go into the message, as random cases can't be told
				// apart otherwise.
				expect(
					closed.reduce((sum, mixture) => sum + places(edges, mixture), 0),
					`${text} in ${JSON.stringify(edges)}`,
				).toBe(expected);
			}
		}
		// Zero equals zero, so without enough matches the comparisons above would prove nothing.
		expect(found).toBeGreaterThan(300);
	},
);
