import { expect, test } from "vitest";
import * as Mods from "../core/dataStructures/mods.ts";
import * as Renaming from "../core/dataStructures/renaming.ts";
import type * as Agent from "../core/site_graphs/agent.ts";
import type * as Contact_map from "../core/site_graphs/contact_map.ts";
import * as Edges from "../core/site_graphs/edges.ts";
import * as Matching from "../core/site_graphs/matching.ts";
import * as Pattern_dag from "../core/site_graphs/pattern_dag.ts";
import * as Pattern_pre_env from "../core/site_graphs/pattern_pre_env.ts";
import * as Signature from "../core/site_graphs/signature.ts";
import { below, signatures } from "./site_graphs.ts";

type end = readonly [agent: number, site: number];

/** By agent, then by site: what a pattern says, if anything. */
type sketch = {
	readonly type: number;
	readonly states: (number | undefined)[];
	readonly links: (end | "free" | undefined)[];
}[];

/** Sites that can be bound to each other, as pairs of agent type and site. */
type bonds = readonly (readonly [end, end])[];

type draw = (bound: number) => number;

const nothing_said = (sigs: Signature.s, type: number): sketch[number] => ({
	type,
	states: new Array(Signature.arity(sigs, type)).fill(undefined),
	links: new Array(Signature.arity(sigs, type)).fill(undefined),
});

/** A connected pattern; some bonds close a ring, and some lead back to their agent. */
function random_sketch(draw: draw, sigs: Signature.s, bonds: bonds): sketch {
	const sketch = [nothing_said(sigs, draw(Signature.size(sigs)))];
	for (let tries = 3 * draw(5); tries > 0; tries--) {
		const agent = draw(sketch.length);
		const { type, links } = sketch[agent];
		const [from, to] = bonds[draw(bonds.length)];
		const [here, there] = draw(2) === 0 ? [from, to] : [to, from];
		if (here[0] !== type || links[here[1]]) continue;
		let other = draw(sketch.length + 2);
		if (other >= sketch.length) {
			if (sketch.length === 4) continue;
			other = sketch.push(nothing_said(sigs, there[0])) - 1;
		}
		const partner = sketch[other];
		if (partner.type !== there[0] || partner.links[there[1]]) continue;
		if (other === agent && here[1] === there[1]) continue;
		links[here[1]] = [other, there[1]];
		partner.links[there[1]] = [agent, here[1]];
	}
	for (const { type, states, links } of sketch)
		for (let site = 0; site < links.length; site++) {
			const count = Signature.internal_states_number(type, site, sigs);
			if (count > 0 && draw(3) === 0) states[site] = draw(count);
			if (!links[site] && draw(4) === 0) links[site] = "free";
		}
	return sketch;
}

function make(pre_env: Pattern_pre_env.t, sketch: sketch) {
	const work = Pattern_pre_env.begin_new(pre_env);
	const nodes: Agent.t[] = [];
	for (const { type, states, links } of sketch) {
		const node = Pattern_pre_env.new_node(work, type);
		nodes.push(node);
		links.forEach((link, site) => {
			if (link === "free") Pattern_pre_env.new_free(work, node, site);
			else if (link !== undefined) {
				const [other, other_site] = link;
				if (other < nodes.length - 1 || (nodes[other] === node && other_site < site))
					Pattern_pre_env.new_link(work, node, site, nodes[other], other_site);
			}
		});
		states.forEach((state, site) => {
			if (state !== undefined)
				Pattern_pre_env.new_internal_state(work, node, site, state);
		});
	}
	const { renaming, id } = Pattern_pre_env.finish_new(work);
	return { id, nodes: nodes.map((node) => Renaming.apply(renaming, node.id)) };
}

/** Every agent on which some placement of the whole sketch puts this node. */
function brute_force(graph: Edges.t, sketch: sketch, node: number): number[] {
	const images: number[] = new Array(sketch.length).fill(-1);
	const holds = (at: number): boolean =>
		sketch[at].states.every(
			(state, site) =>
				state === undefined || Edges.state(graph, images[at], site) === state,
		) &&
		sketch[at].links.every((link, site) => {
			if (link === undefined) return true;
			const partner = Edges.partner(graph, images[at], site);
			if (link === "free") return partner === Edges.free;
			const [other, other_site] = link;
			if (images[other] === -1) return partner >= 0;
			return (
				partner === images[other] &&
				Edges.partner_site(graph, images[at], site) === other_site
			);
		});
	const place = (next: number): boolean => {
		if (next === sketch.length) return true;
		if (images[next] !== -1) return place(next + 1);
		for (let id = 0; id < graph.next_id; id++) {
			if (Edges.sort(graph, id) !== sketch[next].type || images.includes(id))
				continue;
			images[next] = id;
			if (holds(next) && place(next + 1)) return true;
		}
		images[next] = -1;
		return false;
	};
	const roots: number[] = [];
	for (let id = 0; id < graph.next_id; id++) {
		if (Edges.sort(graph, id) !== sketch[node].type) continue;
		images.fill(-1);
		images[node] = id;
		if (holds(node) && place(0)) roots.push(id);
	}
	return roots;
}

/** The roots of all patterns, kept up through what each change shows. */
function watch(domain: Matching.t) {
	const roots = domain.env.dag.map(() => new Set<number>());
	const found = Matching.nothing_found();
	return {
		domain,
		roots,
		/** What the given sites, or the whole agent, show comes or goes. */
		update(graph: Edges.t, comes: boolean, agent: number, what: what): void {
			found.length = 0;
			for (const site of what.states ?? [])
				Matching.observables_from_internal(domain, graph, agent, site, found);
			for (const site of what.links ?? [])
				Matching.observables_from_link(domain, graph, agent, site, found);
			if (what.agent)
				Matching.observables_from_agent(domain, graph, agent, found);
			for (let i = 0; i < found.length; i += 2) {
				const [pattern, root] = found.items.subarray(i, i + 2);
				if (comes) roots[pattern].add(root);
				else roots[pattern].delete(root);
			}
		},
	};
}

type what = { states?: number[]; links?: number[]; agent?: boolean };

const models = [
	["A(x, y)"],
	["A(x{u p}, y{u p}, z)", "B(a, b{u p})"],
	["A(x, y, z{u p})", "B(a, b)", "C(a{u p q})"],
	["A(a, b)", "B(a{u p}, b, c)", "C()"],
];

test("roots kept up change by change are those of a search through the mixture", () => {
	for (let run = 0; run < 20; run++) {
		const draw = below(Math.imul(run + 1, 0x9e3779b1));
		const sigs = signatures(...models[run % models.length]);
		const ends = sigs.agents.decls.flatMap(([, { decls }], type) =>
			decls.map((_, site): end => [type, site]),
		);
		const end = (): end => ends[draw(ends.length)];
		const bonds: bonds = Array.from({ length: 4 }, () => [end(), end()]);
		const sketches = Array.from({ length: 20 + draw(31) }, () =>
			random_sketch(draw, sigs, bonds),
		);
		const contact_map: Contact_map.t = sigs.agents.decls.map(([, { decls }]) =>
			decls.map(() => ({
				states: Mods.IntSetMap.Set.empty,
				partners: Mods.Int2SetMap.Set.empty,
			})),
		);
		const levels = [
			"No_sharing",
			"Compatible_patterns",
			"Max_sharing",
		] as const;
		const made = levels.map((level) => {
			const pre_env = Pattern_pre_env.empty(sigs, []);
			const patterns = sketches.map((sketch) => make(pre_env, sketch));
			const { env } = Pattern_dag.finalize(pre_env, level, contact_map);
			return { env, patterns };
		});
		const watches = made.map(({ env }) => watch(Matching.compile(env)));
		const watched = sketches.map((sketch, i) => {
			const { id, nodes } = made[0].patterns[i];
			const roots = made[0].env.dag[id].roots?.nodes ?? [];
			return { sketch, id, node: nodes.findIndex((n) => roots.includes(n)) };
		});

		const graph = Edges.empty(false);
		const agents: number[] = [];
		const update = (comes: boolean, agent: number, what: what): void => {
			for (const watch of watches) watch.update(graph, comes, agent, what);
		};
		const sites_of = (agent: number) => [
			...sigs.agents.decls[Edges.sort(graph, agent)][1].decls.keys(),
		];
		const whole = (agent: number) => ({
			states: sites_of(agent),
			links: sites_of(agent),
			agent: true,
		});
		const unbind = (agent: number, site: number): void => {
			const partner = Edges.partner(graph, agent, site);
			const partner_site = Edges.partner_site(graph, agent, site);
			update(false, agent, { links: [site] });
			Edges.remove_link(agent, site, partner, partner_site, graph);
			Edges.add_free(agent, site, graph);
			Edges.add_free(partner, partner_site, graph);
			update(true, agent, { links: [site] });
			update(true, partner, { links: [partner_site] });
		};
		const change = (): void => {
			const kind = draw(20);
			if (agents.length < 4 || (kind === 0 && agents.length < 12)) {
				const type = draw(Signature.size(sigs));
				const agent = Edges.add_agent(undefined, sigs, type, graph);
				for (const site of sites_of(agent)) {
					Edges.add_free(agent, site, graph);
					if (Signature.internal_states_number(type, site, sigs) > 0)
						Edges.add_internal(agent, site, 0, graph);
				}
				agents.push(agent);
				update(true, agent, whole(agent));
				return;
			}
			const agent = agents[draw(agents.length)];
			const type = Edges.sort(graph, agent);
			if (kind === 1) {
				for (const site of sites_of(agent))
					if (Edges.partner(graph, agent, site) >= 0) unbind(agent, site);
				update(false, agent, whole(agent));
				Edges.remove_agent(agent, graph);
				agents.splice(agents.indexOf(agent), 1);
				return;
			}
			const sites = sites_of(agent);
			if (sites.length === 0) return;
			const site = draw(sites.length);
			const states = Signature.internal_states_number(type, site, sigs);
			if (kind < 8 && states > 0) {
				update(false, agent, { states: [site] });
				Edges.add_internal(agent, site, draw(states), graph);
				update(true, agent, { states: [site] });
			} else if (Edges.partner(graph, agent, site) >= 0) {
				if (kind < 12) unbind(agent, site);
			} else {
				const partner = agents[draw(agents.length)];
				const partners = sites_of(partner).filter(
					(other) =>
						Edges.partner(graph, partner, other) === Edges.free &&
						(partner !== agent || other !== site) &&
						bonds.some(([a, b]) =>
							[
								[a, b],
								[b, a],
							].some(
								([a, b]) =>
									a[0] === type &&
									a[1] === site &&
									b[0] === Edges.sort(graph, partner) &&
									b[1] === other,
							),
						),
				);
				if (partners.length === 0) return;
				const other = partners[draw(partners.length)];
				update(false, agent, { links: [site] });
				update(false, partner, { links: [other] });
				Edges.add_link(agent, site, partner, other, graph);
				update(true, agent, { links: [site] });
			}
		};
		for (let step = 0; step < 500; step++) {
			change();
			for (const { sketch, id, node } of watched) {
				const expected = brute_force(graph, sketch, node);
				for (const [i, { roots }] of watches.entries())
					expect(
						[...roots[id]].sort((a, b) => a - b),
						`run ${run}, step ${step}, ${levels[i]}, ${JSON.stringify(sketch)}`,
					).toEqual(expected);
			}
		}
	}
});
