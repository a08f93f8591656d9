import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Mods from "../core/dataStructures/mods.ts";
import * as Renaming from "../core/dataStructures/renaming.ts";
import type * as Agent from "../core/site_graphs/agent.ts";
import type * as Contact_map from "../core/site_graphs/contact_map.ts";
import * as Edges from "../core/site_graphs/edges.ts";
import * as Matching from "../core/site_graphs/matching.ts";
import * as Pattern_dag from "../core/site_graphs/pattern_dag.ts";
import * as Pattern_env from "../core/site_graphs/pattern_env.ts";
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

/** No bond and no state is known to be possible beside those of the patterns. */
const no_contacts = (sigs: Signature.s): Contact_map.t =>
	sigs.agents.decls.map(([, sites]) =>
		sites.decls.map(() => ({
			states: Mods.IntSetMap.Set.empty,
			partners: Mods.Int2SetMap.Set.empty,
		})),
	);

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

/** What the sites of an agent show, or that it is there at all. */
type shown = { states?: number[]; links?: number[]; agent?: boolean };

/** The roots of all patterns, kept up by what comes and goes. */
function watch(domain: Matching.t) {
	const roots = domain.env.dag.map(() => new Set<number>());
	const found = Matching.nothing_found();
	const update = (
		graph: Edges.t,
		comes: boolean,
		agent: number,
		shown: shown,
	): void => {
		found.length = 0;
		for (const site of shown.states ?? [])
			Matching.observables_from_internal(domain, graph, agent, site, found);
		for (const site of shown.links ?? [])
			Matching.observables_from_link(domain, graph, agent, site, found);
		if (shown.agent)
			Matching.observables_from_agent(domain, graph, agent, found);
		for (let i = 0; i < found.length; i += 2) {
			const [pattern, root] = found.items.subarray(i, i + 2);
			if (comes) roots[pattern].add(root);
			else roots[pattern].delete(root);
		}
	};
	return { domain, roots, update };
}

type watch = ReturnType<typeof watch>;

/** Changes a small mixture at random and tells what comes and goes. */
function random_changes(
	draw: draw,
	sigs: Signature.s,
	bonds: bonds,
	watches: readonly watch[],
) {
	const graph = Edges.empty(false);
	const agents: number[] = [];
	const show = (comes: boolean, agent: number, shown: shown): void => {
		for (const { update } of watches) update(graph, comes, agent, shown);
	};
	const sites_of = (agent: number): number[] => [
		...Signature.get(sigs, Edges.sort(graph, agent)).decls.keys(),
	];
	const all_of = (agent: number): shown => {
		const sites = sites_of(agent);
		return { states: sites, links: sites, agent: true };
	};
	const states_of = (agent: number, site: number): number =>
		Signature.internal_states_number(Edges.sort(graph, agent), site, sigs);

	const add = (): void => {
		const type = draw(Signature.size(sigs));
		const agent = Edges.add_agent(undefined, sigs, type, graph);
		for (const site of sites_of(agent)) {
			Edges.add_free(agent, site, graph);
			if (states_of(agent, site) > 0) Edges.add_internal(agent, site, 0, graph);
		}
		agents.push(agent);
		show(true, agent, all_of(agent));
	};
	const unbind = (agent: number, site: number): void => {
		const partner = Edges.partner(graph, agent, site);
		const partner_site = Edges.partner_site(graph, agent, site);
		show(false, agent, { links: [site] });
		Edges.remove_link(agent, site, partner, partner_site, graph);
		Edges.add_free(agent, site, graph);
		Edges.add_free(partner, partner_site, graph);
		show(true, agent, { links: [site] });
		show(true, partner, { links: [partner_site] });
	};
	const remove = (agent: number): void => {
		for (const site of sites_of(agent))
			if (Edges.partner(graph, agent, site) >= 0) unbind(agent, site);
		show(false, agent, all_of(agent));
		Edges.remove_agent(agent, graph);
		agents.splice(agents.indexOf(agent), 1);
	};
	const set_state = (agent: number, site: number): void => {
		show(false, agent, { states: [site] });
		Edges.add_internal(agent, site, draw(states_of(agent, site)), graph);
		show(true, agent, { states: [site] });
	};
	const bind = ([type, site]: end, [partner_type, partner_site]: end): void => {
		const free = (type: number, site: number): number[] =>
			agents.filter(
				(id) =>
					Edges.sort(graph, id) === type &&
					Edges.partner(graph, id, site) === Edges.free,
			);
		const agent = free(type, site)[draw(4)];
		const partner = free(partner_type, partner_site)[draw(4)];
		if (agent === undefined || partner === undefined) return;
		if (agent === partner && site === partner_site) return;
		show(false, agent, { links: [site] });
		show(false, partner, { links: [partner_site] });
		Edges.add_link(agent, site, partner, partner_site, graph);
		show(true, agent, { links: [site] });
	};

	const change = (): void => {
		const kind = draw(20);
		const agent = agents[draw(agents.length)];
		if (agents.length < 4 || (kind === 0 && agents.length < 12)) add();
		else if (kind < 10) bind(...bonds[draw(bonds.length)]);
		else if (kind === 10) remove(agent);
		else
			for (const site of sites_of(agent).slice(draw(3)).slice(0, 1))
				if (kind < 15 && Edges.partner(graph, agent, site) >= 0)
					unbind(agent, site);
				else if (states_of(agent, site) > 0) set_state(agent, site);
	};
	return { graph, change };
}

const levels = ["No_sharing", "Compatible_patterns", "Max_sharing"] as const;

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
		const ends = sigs.agents.decls.flatMap(([, sites], type) =>
			sites.decls.map((_, site): end => [type, site]),
		);
		const end = (): end => ends[draw(ends.length)];
		const bonds: bonds = Array.from({ length: 4 }, () => [end(), end()]);
		const sketches = Array.from({ length: 20 + draw(31) }, () =>
			random_sketch(draw, sigs, bonds),
		);

		const made = levels.map((level) => {
			const pre_env = Pattern_pre_env.empty(sigs, []);
			const patterns = sketches.map((sketch) => make(pre_env, sketch));
			const { env } = Pattern_dag.finalize(pre_env, level, no_contacts(sigs));
			return { env, patterns };
		});
		const text = JsonUtil.string_of_write(Pattern_env.codec, made[2].env);
		const read = JsonUtil.read_of_string(Pattern_env.codec, text);
		const watches = [...made.map(({ env }) => env), read].map((env) =>
			watch(Matching.compile(env)),
		);
		// A pattern is looked for as it was drawn last, whichever way it is stored.
		const [{ env, patterns }] = made;
		const watched = new Map(
			patterns.map(({ id, nodes }, i) => [id, { sketch: sketches[i], nodes }]),
		);

		const { graph, change } = random_changes(draw, sigs, bonds, watches);
		for (let step = 0; step < 500; step++) {
			change();
			for (const [id, { sketch, nodes }] of watched) {
				const root = env.dag[id].roots?.nodes[0] ?? 0;
				const expected = brute_force(graph, sketch, nodes.indexOf(root));
				for (const [kind, { roots }] of watches.entries())
					if (
						roots[id].size !== expected.length ||
						!expected.every((agent) => roots[id].has(agent))
					)
						expect(
							[...roots[id]],
							`${levels[kind] ?? "read from JSON"}, ${JSON.stringify(sketch)}`,
						).toEqual(expected);
			}
		}
	}
});
