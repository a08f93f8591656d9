/**
 * Which rules make new instances of rules and variables, which end some, and through
 * which agents. There may be a million influences, so they are kept as plain numbers.
 */
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Handler from "../frontend/handler.ts";
import type * as Quark from "./quark.ts";

/** What a rule does to others. */
export type influences = {
	/** Each once, in order. */
	readonly targets: Int32Array;
	/** Where the pairs of each target begin, and behind the last target the end. */
	readonly first: Int32Array;
	/** Pairs of labels, each as one number. */
	readonly pairs: Int32Array;
};

/** By source. */
export type relation = readonly influences[];

export type t = {
	/** How many agents the largest node has. */
	readonly most_agents: number;
	readonly wakeup: relation;
	readonly inhibition: relation;
};

/**
 * An event touches an agent that somebody asks for. It is there on one side of the event
 * only: on the right one if the event makes a new instance, on the left one if it ends one.
 */
export type influence = {
	readonly side: "left" | "right";
	readonly touched: Quark.touched;
	readonly test: Quark.test;
	/** The site that makes the difference, unless the agent itself appears or vanishes. */
	readonly site: number | undefined;
	/** What that site is before the event. */
	readonly before: range;
};

type range = Pick<Cctolva_sig.state, "from" | "to">;

/** `may_happen` is asked once for all nodes that ask for the same agents. */
export function make(
	quarks: Quark.t,
	may_happen: (influence: influence) => boolean,
): t {
	const { most_agents } = quarks;
	const relation = (side: influence["side"]): relation =>
		quarks.touched.map((touched, source) => {
			/** One number for each, so that many are sorted at once. */
			const found: number[] = [];
			for (const one of touched)
				visit_influences(quarks, side, one, (influence) => {
					if (!may_happen(influence)) return;
					const { group, place } = influence.test;
					for (const { node, places } of group.nodes)
						if (node !== source || places[place] !== one.label)
							found.push(
								node * number_of_pairs(most_agents) +
									pair(most_agents, one.label, places[place]),
							);
				});
			return sorted(found, number_of_pairs(most_agents));
		});
	return {
		most_agents,
		wakeup: relation("right"),
		inhibition: relation("left"),
	};
}

function sorted(found: readonly number[], number_of_pairs: number): influences {
	const targets: number[] = [];
	const first: number[] = [];
	const pairs: number[] = [];
	let last = -1;
	for (const one of Float64Array.from(found).sort()) {
		if (one === last) continue;
		last = one;
		const target = Math.floor(one / number_of_pairs);
		if (target !== targets.at(-1)) {
			targets.push(target);
			first.push(pairs.length);
		}
		pairs.push(one % number_of_pairs);
	}
	first.push(pairs.length);
	return {
		targets: Int32Array.from(targets),
		first: Int32Array.from(first),
		pairs: Int32Array.from(pairs),
	};
}

// Pairs of labels

const number_of_pairs = (most_agents: number): number =>
	2 * most_agents * most_agents;

const pair = (most_agents: number, source: number, target: number): number =>
	(source + most_agents) * most_agents + target;

export const labels = (
	{ most_agents }: t,
	pair: number,
): readonly [source: number, target: number] => [
	Math.floor(pair / most_agents) - most_agents,
	pair % most_agents,
];

// One site at a time

function visit_influences(
	{ handler, of_type, of_site }: Quark.t,
	side: influence["side"],
	touched: Quark.touched,
	visit: (influence: influence) => void,
): void {
	const { type, named, left, right } = touched.agents[touched.place];
	if ((side === "left" ? left : right) === undefined) return;
	if (left === undefined || right === undefined) {
		for (const test of of_type.get(type) ?? [])
			visit({ side, touched, test, site: undefined, before: anything });
		return;
	}
	for (const site of named) {
		const after = right.get(site);
		if (after === undefined || after === left.get(site)) continue;
		const before = left.get(site) ?? {
			from: 0,
			to: Handler.values(handler, site) - 1,
		};
		for (const test of of_site.get(site) ?? []) {
			const asked = test.group.agents[test.place].left?.get(site);
			if (asked === undefined) continue;
			for (const range of values_before(side, before, after, asked))
				visit({ side, touched, test, site, before: range });
		}
	}
}

/**
 * The values of a site from which a change makes it pass a test, or makes it fail. Another
 * partner of the same kind is another one for whoever names the partner.
 */
function values_before(
	side: influence["side"],
	before: range,
	after: Cctolva_sig.state,
	asked: Cctolva_sig.state,
): readonly range[] {
	const passes = asked.from <= after.from && after.from <= asked.to;
	/** The values from which the site gets to one that passes. */
	const leading =
		after.added !== 0
			? { from: asked.from - after.added, to: asked.to - after.added }
			: passes
				? anything
				: nothing;
	const makes = side === "right";
	const possible = meet(before, makes ? leading : asked);
	if (possible.from > possible.to) return none;
	return asked.partner === undefined
		? without(possible, makes ? asked : leading)
		: [possible];
}

const anything: range = { from: -Infinity, to: Infinity };
const nothing: range = { from: Infinity, to: Infinity };
const none: readonly range[] = [];

export const meet = (one: range, other: range): range => ({
	from: Math.max(one.from, other.from),
	to: Math.min(one.to, other.to),
});

/** What is left of a range on both sides of another one. */
function without({ from, to }: range, other: range): readonly range[] {
	const below = from < other.from;
	const above = to > other.to;
	if (!below && !above) return none;
	return [
		...(below ? [{ from, to: Math.min(to, other.from - 1) }] : []),
		...(above ? [{ from: Math.max(from, other.to + 1), to }] : []),
	];
}
