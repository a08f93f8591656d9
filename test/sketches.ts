/** Patterns as plain lists of agents, read from text or drawn at random. */

import * as Mods from "../core/dataStructures/mods.ts";
import type * as Operator from "../core/dataStructures/operator.ts";
import * as Renaming from "../core/dataStructures/renaming.ts";
import type * as Agent from "../core/site_graphs/agent.ts";
import type * as Contact_map from "../core/site_graphs/contact_map.ts";
import * as Pattern_pre_env from "../core/site_graphs/pattern_pre_env.ts";
import * as Signature from "../core/site_graphs/signature.ts";

/**
 * In a sketch the first number is the agent's place in the list; in `bonds` it is an agent type
 * instead.
 */
export type end = readonly [agent: number, site: number];

/** By agent, then by site: what a pattern says, if anything. */
export type sketch = {
	readonly type: number;
	readonly states: (number | undefined)[];
	/**
	 * A bond is entered at both of its ends, each naming the other. Undefined says nothing about
	 * the site, while "free" says that it is unbound.
	 */
	readonly links: (end | "free" | undefined)[];
}[];

/** Sites that can be bound to each other, as pairs of agent type and site. */
export type bonds = readonly (readonly [end, end])[];

export type draw = (bound: number) => number;

/**
 * Makes new arrays on each call, as the callers fill them in place.
 */
const nothing_said = (sigs: Signature.s, type: number): sketch[number] => ({
	type,
	states: new Array(Signature.arity(sigs, type)).fill(undefined),
	links: new Array(Signature.arity(sigs, type)).fill(undefined),
});

/** Reads a pattern like `A(x{u}[1], y[.]), B(a[1])`. */
export function read_sketch(sigs: Signature.s, text: string): sketch {
	const agents = [...text.matchAll(/(\w[\w ]*)\((.*?)\)/g)];
	// Holds the first end met of each bond label. A label has to stand at exactly two sites: the
	// first is only remembered, and the second writes both ends. In `A(x[1]), B(a[1])`, x is
	// stored as agent 0, then a gets that end and agent 0 gets a's.
	const open = new Map<string, end>();
	const sketch: sketch = [];
	for (const [agent, [, name, sites]] of agents.entries()) {
		const type = sigs.agents.finder.get(name) ?? -1;
		const { decls, finder } = Signature.get(sigs, type);
		sketch.push(nothing_said(sigs, type));
		for (const [, site_name, state, link] of sites.matchAll(
			/(\w[\w ]*)(?:\{(\w+)\})?(?:\[(.+?)\])?/g,
		)) {
			const site = finder.get(site_name) ?? -1;
			const { states, links } = sketch[agent];
			if (state) states[site] = decls[site][1].internal_state.finder.get(state);
			if (link === undefined) continue;
			const partner = open.get(link);
			if (link === ".") links[site] = "free";
			else if (partner === undefined) open.set(link, [agent, site]);
			else {
				links[site] = partner;
				sketch[partner[0]].links[partner[1]] = [agent, site];
			}
		}
	}
	return sketch;
}

/** A connected pattern; some bonds close a ring, and some lead back to their agent. */
export function random_sketch(
	draw: draw,
	sigs: Signature.s,
	bonds: bonds,
): sketch {
	const sketch = [nothing_said(sigs, draw(Signature.size(sigs)))];
	// Gives 0, 3, 6, 9 or 12 tries. A try that fits nowhere is dropped, so there may be fewer
	// bonds than tries.
	for (let tries = 3 * draw(5); tries > 0; tries--) {
		const agent = draw(sketch.length);
		const { type, links } = sketch[agent];
		const [from, to] = bonds[draw(bonds.length)];
		const [here, there] = draw(2) === 0 ? [from, to] : [to, from];
		if (here[0] !== type || links[here[1]]) continue;
		// Two numbers beyond the list stand for a new agent: with two agents, 0 and 1 choose one
		// of them, 2 and 3 add a third. Four agents are the limit.
		let other = draw(sketch.length + 2);
		if (other >= sketch.length) {
			if (sketch.length === 4) continue;
			other = sketch.push(nothing_said(sigs, there[0])) - 1;
		}
		const partner = sketch[other];
		// A new agent passes this check and the next, having the right type and no links yet. So
		// it is bound at once, which keeps the pattern connected.
		if (partner.type !== there[0] || partner.links[there[1]]) continue;
		if (other === agent && here[1] === there[1]) continue;
		links[here[1]] = [other, there[1]];
		partner.links[there[1]] = [agent, here[1]];
	}
	// Free sites come after the bonds, because the loop above takes a site with any link, even
	// "free", as occupied.
	for (const { type, states, links } of sketch)
		for (let site = 0; site < links.length; site++) {
			const count = Signature.internal_states_number(sigs, type, site);
			if (count > 0 && draw(3) === 0) states[site] = draw(count);
			if (!links[site] && draw(4) === 0) links[site] = "free";
		}
	return sketch;
}

/** What can be bound. No state is known to be possible beside those of the patterns. */
export const contacts = (sigs: Signature.s, bonds: bonds = []): Contact_map.t =>
	sigs.agents.decls.map(([, sites], type) =>
		sites.decls.map((_, site) => ({
			states: Mods.IntSetMap.Set.empty,
			partners: bonds
				.flatMap(([a, b]) => [
					[a, b],
					[b, a],
				])
				.filter(([[of_type, of_site]]) => of_type === type && of_site === site)
				.reduce(
					(partners, [, partner]) => Mods.Int2SetMap.Set.add(partners, partner),
					Mods.Int2SetMap.Set.empty,
				),
		})),
	);

/** The nodes that stand for the agents of the sketch, in the stored pattern. */
export function make(
	pre_env: Pattern_pre_env.t,
	sketch: sketch,
	origin?: Operator.rev_dep,
) {
	const work = Pattern_pre_env.begin_new(pre_env);
	const nodes: Agent.t[] = [];
	for (const { type, states, links } of sketch) {
		const node = Pattern_pre_env.new_node(work, type);
		nodes.push(node);
		links.forEach((link, site) => {
			if (link === "free") Pattern_pre_env.new_free(work, node, site);
			else if (link !== undefined) {
				// A bond is listed at both ends but made once, from the later one, when both nodes
				// exist. Between agents 0 and 1 it is made at agent 1; within one agent, between
				// sites 0 and 2, at site 2.
				const [other, other_site] = link;
				if (
					other < nodes.length - 1 ||
					(nodes[other] === node && other_site < site)
				)
					Pattern_pre_env.new_link(work, node, site, nodes[other], other_site);
			}
		});
		states.forEach((state, site) => {
			if (state !== undefined)
				Pattern_pre_env.new_internal_state(work, node, site, state);
		});
	}
	// Finishing may number the nodes anew, so their ids are passed through the renaming before
	// they are returned in the order of the sketch.
	const { renaming, id, pattern } = Pattern_pre_env.finish_new(work, origin);
	return {
		id,
		pattern,
		nodes: nodes.map((node) => Renaming.apply(renaming, node.id)),
	};
}
