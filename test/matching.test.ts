/*
 * Checks that pattern matches kept up to date through small changes are those that a full search
 * finds. Sketches of patterns are compiled at several levels of sharing, and one watcher for each
 * compiled form holds the roots of its patterns. Before a part of the mixture changes, the
 * watchers are told that it goes, and afterwards that the new part comes; this order is what the
 * whole test rests on. A slow search that shares no code with the matcher then gives the expected
 * roots. A second test does the same for counters, which are chains of agents.
 */
import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Edges from "../core/site_graphs/edges.ts";
import * as Matching from "../core/site_graphs/matching.ts";
import * as Pattern_dag from "../core/site_graphs/pattern_dag.ts";
import * as Pattern_env from "../core/site_graphs/pattern_env.ts";
import * as Pattern_pre_env from "../core/site_graphs/pattern_pre_env.ts";
import * as Signature from "../core/site_graphs/signature.ts";
import { below, signatures } from "./site_graphs.ts";
import {
	type bonds,
	contacts,
	type draw,
	type end,
	make,
	random_sketch,
	read_sketch,
	type sketch,
} from "./sketches.ts";

/** Every agent on which some placement of the whole sketch puts this node. */
function brute_force(edges: Edges.t, sketch: sketch, node: number): number[] {
	// The agent on which each node of the sketch is placed, or -1 while it has none.
	const images: number[] = new Array(sketch.length).fill(-1);
	// Tells whether one placed node agrees with the mixture. An undefined state or link asks for
	// nothing.
	const holds = (at: number): boolean =>
		sketch[at].states.every(
			(state, site) =>
				state === undefined || Edges.state(edges, images[at], site) === state,
		) &&
		sketch[at].links.every((link, site) => {
			if (link === undefined) return true;
			const partner = Edges.partner(edges, images[at], site);
			if (link === "free") return partner === Edges.free;
			const [other, other_site] = link;
			// While the other node has no place, any bond will do. When it gets one, the same bond
			// is checked from its end, so a sketch must give its links at both ends.
			if (images[other] === -1) return partner >= 0;
			return (
				partner === images[other] &&
				Edges.partner_site(edges, images[at], site) === other_site
			);
		});
	// Places the remaining nodes in order by trial and return, and skips the one that was fixed
	// beforehand.
	const place = (next: number): boolean => {
		if (next === sketch.length) return true;
		if (images[next] !== -1) return place(next + 1);
		for (let id = 0; id < edges.next_id; id++) {
			// Two nodes may not share an agent, so one that is already an image is passed over.
			if (Edges.sort(edges, id) !== sketch[next].type || images.includes(id))
				continue;
			// The image is set before the check, because `holds` looks it up.
			images[next] = id;
			if (holds(next) && place(next + 1)) return true;
		}
		// Taken back so that an earlier node can try its next agent with this one open again.
		images[next] = -1;
		return false;
	};
	const roots: number[] = [];
	for (let id = 0; id < edges.next_id; id++) {
		if (Edges.sort(edges, id) !== sketch[node].type) continue;
		// A search that succeeds leaves its images behind, so they are cleared for each candidate.
		images.fill(-1);
		images[node] = id;
		if (holds(node) && place(0)) roots.push(id);
	}
	return roots;
}

/** What the sites of an agent show, or that it is there at all. */
type shown = { states?: number[]; links?: number[]; agent?: boolean };

/** The roots of all patterns, kept up by what comes and goes. */
function watch(matcher: Matching.t) {
	// One set for each pattern in the dag, found by the number of the pattern.
	const roots = matcher.env.dag.map(() => new Set<number>());
	const found = Matching.nothing_found();
	const update = (
		edges: Edges.t,
		comes: boolean,
		agent: number,
		shown: shown,
	): void => {
		// The same buffer serves all updates and only its length is reset.
		found.length = 0;
		for (const site of shown.states ?? [])
			Matching.observables_from_internal(matcher, edges, agent, site, found);
		for (const site of shown.links ?? [])
			Matching.observables_from_link(matcher, edges, agent, site, found);
		if (shown.agent)
			Matching.observables_from_agent(matcher, edges, agent, found);
		// The buffer holds pairs, a pattern and then its root, so `length` counts two for each
		// match.
		for (let i = 0; i < found.length; i += 2) {
			const [pattern, root] = found.items.subarray(i, i + 2);
			// A pattern can be found from several sites of one update; in a set the repetitions do
			// no harm.
			if (comes) roots[pattern].add(root);
			else roots[pattern].delete(root);
		}
	};
	return { matcher, roots, update };
}

type watch = ReturnType<typeof watch>;

/** Changes a small mixture at random and tells what comes and goes. */
function random_changes(
	draw: draw,
	sigs: Signature.s,
	bonds: bonds,
	watches: readonly watch[],
) {
	const edges = Edges.empty(false);
	const agents: number[] = [];
	// What goes must be shown while the mixture still has it, because the watchers look through
	// the edges to find the roots that are lost. What comes is shown once the edges are in place.
	const show = (comes: boolean, agent: number, shown: shown): void => {
		for (const { update } of watches) update(edges, comes, agent, shown);
	};
	const sites_of = (agent: number): number[] => [
		...Signature.get(sigs, Edges.sort(edges, agent)).decls.keys(),
	];
	const all_of = (agent: number): shown => {
		const sites = sites_of(agent);
		return { states: sites, links: sites, agent: true };
	};
	const states_of = (agent: number, site: number): number =>
		Signature.internal_states_number(sigs, Edges.sort(edges, agent), site);

	// A new agent has all sites free and, where a site has states, the first of them. It is shown
	// only when complete.
	const add = (): void => {
		const type = draw(Signature.size(sigs));
		const agent = Edges.add_agent(edges, undefined, sigs, type);
		for (const site of sites_of(agent)) {
			Edges.add_free(edges, agent, site);
			if (states_of(agent, site) > 0) Edges.add_internal(edges, agent, site, 0);
		}
		agents.push(agent);
		show(true, agent, all_of(agent));
	};
	// The bond is shown from one end as it goes, which is enough for patterns that contain it.
	// Afterwards there are two free sites, and each is shown.
	const unbind = (agent: number, site: number): void => {
		// Both are read before the link is removed, since they can't be found from the edges
		// afterwards.
		const partner = Edges.partner(edges, agent, site);
		const partner_site = Edges.partner_site(edges, agent, site);
		show(false, agent, { links: [site] });
		Edges.remove_link(edges, agent, site, partner, partner_site);
		Edges.add_free(edges, agent, site);
		Edges.add_free(edges, partner, partner_site);
		show(true, agent, { links: [site] });
		show(true, partner, { links: [partner_site] });
	};
	const remove = (agent: number): void => {
		// Bonds are broken first, so that partners are shown with their free sites. The partner is
		// read anew for each site, because breaking a bond within the agent frees two of them.
		for (const site of sites_of(agent))
			if (Edges.partner(edges, agent, site) >= 0) unbind(agent, site);
		show(false, agent, all_of(agent));
		Edges.remove_agent(edges, agent);
		agents.splice(agents.indexOf(agent), 1);
	};
	// The same state may be drawn again; its patterns then go and come back.
	const set_state = (agent: number, site: number): void => {
		show(false, agent, { states: [site] });
		Edges.add_internal(edges, agent, site, draw(states_of(agent, site)));
		show(true, agent, { states: [site] });
	};
	const bind = ([type, site]: end, [partner_type, partner_site]: end): void => {
		const free = (type: number, site: number): number[] =>
			agents.filter(
				(id) =>
					Edges.sort(edges, id) === type &&
					Edges.partner(edges, id, site) === Edges.free,
			);
		// The draw goes from 0 to 3 whatever the number of free agents. With two of them, the
		// places 2 and 3 give undefined and nothing is bound.
		const agent = free(type, site)[draw(4)];
		const partner = free(partner_type, partner_site)[draw(4)];
		if (agent === undefined || partner === undefined) return;
		// A site can't be bound to itself, though two sites of one agent can be bound to each
		// other.
		if (agent === partner && site === partner_site) return;
		// The reverse of unbinding: two free sites go, one after the other, and a single bond
		// comes.
		show(false, agent, { links: [site] });
		show(false, partner, { links: [partner_site] });
		Edges.add_link(edges, agent, site, partner, partner_site);
		show(true, agent, { links: [site] });
	};

	const change = (): void => {
		// Below four agents the mixture only grows, which also gives the draw below something to
		// choose from.
		if (agents.length < 4) {
			add();
			return;
		}
		// Of 20 kinds, 0 adds an agent if there are fewer than 12 and otherwise binds, as 1 to 9
		// do. 10 removes one. From 11 to 14 a bound site is unbound, and in the remaining cases a
		// state is set, if the site has any. An agent with fewer sites than the draw is left as it
		// is.
		const kind = draw(20);
		const agent = agents[draw(agents.length)];
		if (kind === 0 && agents.length < 12) add();
		else if (kind < 10) bind(...bonds[draw(bonds.length)]);
		else if (kind === 10) remove(agent);
		else
			for (const site of sites_of(agent).slice(draw(3)).slice(0, 1))
				if (kind < 15 && Edges.partner(edges, agent, site) >= 0)
					unbind(agent, site);
				else if (states_of(agent, site) > 0) set_state(agent, site);
	};
	return { edges, change };
}

/**
 * The order matters below, where index 2 is taken as the level with the most sharing.
 */
const levels = ["No_sharing", "Compatible_patterns", "Max_sharing"] as const;
type level = (typeof levels)[number];

const models = [
	["A(x, y)"],
	["A(x{u p}, y{u p}, z)", "B(a, b{u p})"],
	["A(x, y, z{u p})", "B(a, b)", "C(a{u p q})"],
	["A(a, b)", "B(a{u p}, b, c)", "C()"],
];

/** Would one agent do for two of a chain, it could go round a shorter ring. */
const chain = (sigs: Signature.s, [end, next]: bonds[number], length: number) =>
	Array.from({ length }, (_, i): sketch[number] => {
		// Both ends of the bond must lie on this type. For length 3 the first node links to the
		// second, the second to both neighbours and the third back to the second; the outer sites
		// ask for nothing.
		const sites = Signature.get(sigs, end[0]).decls;
		return {
			type: end[0],
			states: sites.map(() => undefined),
			links: sites.map((_, site) => {
				if (site === end[1] && i + 1 < length) return [i + 1, next[1]];
				return site === next[1] && i > 0 ? [i - 1, end[1]] : undefined;
			}),
		};
	});

/** One for all that the sites of an agent can show together. */
function contexts(sigs: Signature.s, bonds: bonds, type: number): sketch[] {
	const { decls } = sigs.agents;
	// Starts with one empty context, which each site multiplies by its states and by free or
	// bound. For `A(x{u p}, y{u p}, z)` without bonds that makes 4, and with a bond from x it
	// makes 8.
	let contexts = [{ sites: "", partners: "" }];
	for (const [i, [site, { internal_state }]] of decls[
		type
	][1].decls.entries()) {
		const states = internal_state.decls.map(([state]) => `{${state}}`);
		// Only bonds whose first end is this site are considered, and the first of them is used.
		const bond = bonds.find(([end]) => end[0] === type && end[1] === i);
		contexts = contexts.flatMap(({ sites, partners }) =>
			(states.length === 0 ? [""] : states).flatMap((state) => {
				const free = { sites: `${sites} ${site}${state}[.]`, partners };
				if (bond === undefined) return [free];
				const [partner, { decls: sites_of_partner }] = decls[bond[1][0]];
				const [by] = sites_of_partner[bond[1][1]];
				// The number of the site names the bond, so no two bonds of the agent get the same
				// name. The partner shows nothing but the site it is bound by.
				const bound = {
					sites: `${sites} ${site}${state}[${i}]`,
					partners: `${partners} ${partner}(${by}[${i}])`,
				};
				return [free, bound];
			}),
		);
	}
	return contexts.map(({ sites, partners }) =>
		read_sketch(sigs, `${decls[type][0]}(${sites})${partners}`),
	);
}

test("roots kept up change by change are those of a search through the mixture", () => {
	for (let run = 0; run < 20; run++) {
		// Each run has a seed of its own made from its number, so a run that fails can be
		// repeated.
		const draw = below(Math.imul(run + 1, 0x9e3779b1));
		const sigs = signatures(...models[run % models.length]);
		const ends = sigs.agents.decls.flatMap(([, sites], type) =>
			sites.decls.map((_, site): end => [type, site]),
		);
		const end = (): end => ends[draw(ends.length)];
		// Ends are drawn freely: a bond may come twice, or join a site to the same site of another
		// agent of its type.
		const bonds: bonds = Array.from({ length: 4 }, () => [end(), end()]);
		const sketches = Array.from({ length: 20 + draw(31) }, () =>
			random_sketch(draw, sigs, bonds),
		);
		for (const bond of bonds) {
			const [[type, site], [other_type, other_site]] = bond;
			// A chain needs two different sites of one type, one towards each neighbour. Lengths
			// from 3 to 5 can be laid around shorter rings in the mixture, where an agent must not
			// be used twice.
			if (type === other_type && site !== other_site)
				sketches.push(...[3, 4, 5].map((length) => chain(sigs, bond, length)));
		}

		sketches.push(...contexts(sigs, bonds, draw(Signature.size(sigs))));

		const finish = (pre_env: Pattern_pre_env.t, level: level): Pattern_env.t =>
			Pattern_dag.finalize(pre_env, level, contacts(sigs, bonds)).env;
		const make_all = (pre_env: Pattern_pre_env.t, some = sketches) =>
			some.map((sketch) => make(pre_env, sketch));
		// The same sketches are made at each level, since sharing may change how patterns are
		// stored but not where they match.
		const made = levels.map((level) => {
			const pre_env = Pattern_pre_env.empty(sigs, []);
			const patterns = make_all(pre_env);
			return { way: level as string, patterns, env: finish(pre_env, level) };
		});
		const text = JsonUtil.string_of_write(made[2].env, Pattern_env.codec);
		const read = JsonUtil.read_of_string(text, Pattern_env.codec);
		// The patterns are those of the level just written, because numbers and nodes must survive
		// the trip through JSON.
		made.push({ ...made[2], way: "read from JSON", env: read });
		// A few patterns first, the others when the mixture is already there.
		const few = Pattern_pre_env.empty(sigs, []);
		make_all(few, sketches.slice(0, 10));
		const more = Pattern_pre_env.of_env(finish(few, "Max_sharing"));
		// The first ten sketches are made again along with the others, so every sketch has a
		// pattern numbered in the new environment.
		const patterns = make_all(more);
		const env = finish(more, "Compatible_patterns");
		made.push({ way: "in two steps", patterns, env });

		const watches = made.map(({ env }) => watch(Matching.compile(env)));
		// Of equal sketches the last one is looked for, whichever way it was stored.
		const distinct = [
			...new Map(made[0].patterns.map(({ id }, i) => [id, i])).values(),
		];
		// All watchers follow one mixture, so each change is seen by every way of storing.
		const { edges, change } = random_changes(draw, sigs, bonds, watches);
		for (let step = 0; step < 500; step++) {
			change();
			for (const i of distinct) {
				// Ways may choose different nodes of a sketch as the root, and a search is needed
				// only once for each choice.
				const searched = new Map<number, number[]>();
				for (const [kind, { way, env, patterns }] of made.entries()) {
					const { id, nodes } = patterns[i];
					// The environment says which of its nodes is the root; its position in `nodes`
					// is the number of the node in the sketch, which the search needs.
					const root = nodes.indexOf(env.dag[id].roots?.nodes[0] ?? 0);
					const expected =
						searched.get(root) ?? brute_force(edges, sketches[i], root);
					searched.set(root, expected);
					const found = watches[kind].roots[id];
					// Sets are compared by size and members. The costly `expect` is reached only
					// when they differ, to give a message with the way and the sketch.
					if (
						found.size !== expected.length ||
						!expected.every((agent) => found.has(agent))
					)
						expect(
							[...found],
							`${way}, ${JSON.stringify(sketches[i])}`,
						).toEqual(expected);
				}
			}
		}
	}
});

// A counter with value n is a chain of n + 1 units. The counted agent is bound to the first by its
// site a, and each unit is bound by b to the a of the next. Changes happen next to the counted
// agent, and only its own bond is shown to the matcher.
test("counters are followed by the bond that holds their chain", () => {
	const sigs = signatures("A(c{0 9})", "counter unit(a, b)");
	const pre_env = Pattern_pre_env.empty(sigs, []);
	/** The chain of a counter at this value, or of one that is at least there. */
	const sketch_of = (value: number, exact: boolean): sketch => [
		{ type: 0, states: [undefined], links: [[1, 0]] },
		...Array.from({ length: value + 1 }, (_, unit): sketch[number] => ({
			type: 1,
			states: [undefined, undefined],
			links: [
				[unit, unit === 0 ? 0 : 1],
				unit < value ? [unit + 2, 0] : exact ? "free" : undefined,
			],
		})),
	];
	// For value 2 the sketch has the agent and three units. The last unit has a free b if the
	// value is exact, and says nothing of b if the value may be higher.
	const values = [0, 1, 2, 3, 4];
	const patterns = [true, false].flatMap((exact) =>
		values.map((value) => ({
			value,
			exact,
			id: make(pre_env, sketch_of(value, exact)).id,
		})),
	);
	const { env } = Pattern_dag.finalize(
		pre_env,
		"Compatible_patterns",
		contacts(sigs),
	);
	const { roots, update } = watch(Matching.compile(env));

	const edges = Edges.empty(false);
	const add = (type: number) => Edges.add_agent(edges, undefined, sigs, type);
	// One unit with a free end is the value 0.
	const [counted, first] = [add(0), add(1)];
	Edges.add_free(edges, first, 1);
	Edges.add_link(edges, counted, 0, first, 0);
	update(edges, true, counted, { links: [0] });
	let value = 0;
	// Once it is further than any pattern says.
	const ups = [true, true, false, true, true, true, true, false, false];
	// The values after each step are 1, 2, 1, 2, 3, 4, 5, 4 and 3. At 5 no exact pattern holds,
	// but all five open ones do.
	for (const up of ups) {
		const top = Edges.partner(edges, counted, 0);
		// The bond to the old chain goes before anything is cut, while the chain can still be
		// followed to its end.
		update(edges, false, counted, { links: [0] });
		Edges.remove_link(edges, counted, 0, top, 0);
		if (up) {
			// The new unit is put between the agent and the old chain, which stays as it is.
			const unit = add(1);
			Edges.add_link(edges, unit, 1, top, 0);
			Edges.add_link(edges, counted, 0, unit, 0);
			value++;
		} else {
			// The next unit is read before the first is cut off. There must be one, so the steps
			// never go below 0.
			const next = Edges.partner(edges, top, 1);
			Edges.remove_link(edges, top, 1, next, 0);
			Edges.remove_agent(edges, top);
			Edges.add_link(edges, counted, 0, next, 0);
			value--;
		}
		// Shown only when the chain is whole again, because patterns are followed from this bond
		// along all of its units.
		update(edges, true, counted, { links: [0] });
		const holds = patterns.filter(({ id }) => roots[id].has(counted));
		// At value 2 these are the exact pattern for 2 and the open ones for 0, 1 and 2. Both
		// lists keep the order of `patterns`, so they can be compared directly.
		expect(holds).toEqual(
			patterns.filter((one) =>
				one.exact ? value === one.value : value >= one.value,
			),
		);
	}
});
