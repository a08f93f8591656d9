/** Which bonds there have been, and whether they joined two agents or two sites of one. */
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import type * as Communication from "./communication.ts";
import * as Composite_domain from "./composite_domain.ts";

/**
 * Both flags begin false and only ever turn true. They share one fact, so when either turns true,
 * steps that asked for the other wait again too.
 */
type joined = { readonly fact: number; one: boolean; two: boolean };

export type t = {
	readonly queue: Composite_domain.t;
	/** By both sites, in either order. */
	readonly bonds: Map<string, joined>;
};

export const create = (queue: Composite_domain.t): t => ({
	queue,
	bonds: new Map(),
});

function joined({ queue, bonds }: t, site: number, other: number): joined {
	// The smaller site comes first, so a bond of sites 7 and 3 has the key "3 7" from whichever
	// end it is named.
	const key = site < other ? `${site} ${other}` : `${other} ${site}`;
	let joined = bonds.get(key);
	if (joined === undefined) {
		const fact = Composite_domain.new_fact(queue);
		joined = { fact, one: false, two: false };
		bonds.set(key, joined);
	}
	return joined;
}

const agents = ([{ agent }, other]: Cctolva_sig.bond): "one" | "two" =>
	agent === other.agent ? "one" : "two";

export const may_apply = (t: t, { change }: Communication.t): boolean =>
	[...change.kept, ...change.broken].every((bond) => {
		const known = joined(t, bond[0].site, bond[1].site);
		// Read before the answer, even for a bond that nobody has made yet: a step refused here
		// waits again once `apply` grows the fact.
		Composite_domain.read(t.queue, known.fact);
		return known[agents(bond)];
	});

export function apply(t: t, { change }: Communication.t): void {
	for (const bond of change.made) {
		const known = joined(t, bond[0].site, bond[1].site);
		const number = agents(bond);
		// Growing only when a flag changes lets the queue run empty.
		if (known[number]) continue;
		known[number] = true;
		Composite_domain.grow(t.queue, known.fact);
	}
}

/** Whether an agent has been its own partner there. */
export const may_join_itself = (t: t, site: number, other: number): boolean =>
	joined(t, site, other).one;
