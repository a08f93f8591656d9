/*
 * Exercises the graph of agents and bonds that is changed in place: how agents are numbered, what
 * state a site is in, which agents hang together and how far apart they are. Connected components
 * are kept only by graphs made with Edges.empty(true). For them, a long random run compares the
 * names that the graph keeps up to date with those of an independent walk over the bonds.
 */
import { expect, test } from "vitest";
import * as IntCollection from "../core/dataStructures/intCollection.ts";
import * as Edges from "../core/site_graphs/edges.ts";
import * as Paths from "../core/site_graphs/paths.ts";
import * as Signature from "../core/site_graphs/signature.ts";
import { add, below, signatures } from "./site_graphs.ts";

/**
 * Types and sites are used by their place in this list: A is type 0 with sites x, y, z as 0, 1, 2,
 * and B is type 1 with the single site 0.
 */
const sigs = signatures("A(x{u p}, y, z)", "B(a)", "N()");

test("numbers of agents are given out again", () => {
	const edges = Edges.empty(false);
	const add = (id?: number) => Edges.add_agent(edges, id, sigs, 0);
	for (let id = 0; id < 7; id++) expect(add()).toBe(id);
	expect(add(10)).toBe(10);
	// With 0 to 6 and 10 taken, asking for 8 gets 8; then the least free numbers follow, 7 and 9,
	// and 11 because 10 is taken.
	expect([add(8), add(), add(), add()]).toEqual([8, 7, 9, 11]);
	expect(() => add(3)).toThrow("not to be had: 3");
	Edges.remove_agent(edges, 3);
	Edges.remove_agent(edges, 5);
	// After 3 is asked for by number, 5 is the only gap left and goes out before 12.
	expect([add(3), add()]).toEqual([3, 5]);
});

test("a site is missing, free or bound", () => {
	const edges = Edges.empty(false);
	const a = Edges.add_agent(edges, undefined, sigs, 0);
	const b = Edges.add_agent(edges, undefined, sigs, 1);
	const shown = () => [
		Edges.is_free(edges, a, 1),
		Edges.partner(edges, a, 1),
		Edges.link_destination(edges, a, 1),
	];
	// The sites of a new agent are neither free nor bound: they stay missing until add_free or
	// add_link says otherwise.
	expect(shown()).toEqual([false, Edges.missing, undefined]);
	Edges.add_free(edges, a, 1);
	expect(shown()).toEqual([true, Edges.free, undefined]);
	// Linking a site that was free ends its being free, which is why remove_free fails below.
	Edges.add_link(edges, a, 1, b, 0);
	expect(shown()).toEqual([false, b, { agent: { id: b, type: 1 }, site: 0 }]);
	expect(Edges.link_exists(edges, b, 0, a, 1)).toBe(true);
	expect(Edges.exists_fresh(edges, a, 1, 1, 0)).toBe(b);
	expect(Edges.exists_fresh(edges, a, 1, 0, 0)).toBeUndefined();
	expect(() => Edges.remove_free(edges, a, 1)).toThrow("the site is not free");

	// The copy has to keep the bond that is removed from the original right after.
	const before = Edges.copy(edges);
	Edges.remove_link(edges, a, 1, b, 0);
	// Cutting a bond leaves the site missing, not free; whoever wants it free has to call
	// add_free.
	expect(shown()).toEqual([false, Edges.missing, undefined]);
	expect(Edges.link_exists(before, a, 1, b, 0)).toBe(true);

	Edges.add_internal(edges, a, 0, 1);
	expect(Edges.is_internal(edges, a, 0, 1)).toBe(true);
	expect(Edges.remove_internal(edges, a, 0)).toBe(1);
	expect(() => Edges.get_internal(edges, a, 0)).toThrow(
		`Site 0 of agent ${a} has no state`,
	);
	expect(() => Edges.is_free(edges, b, 1)).toThrow("no site 1");
	expect(shown()).toEqual([false, Edges.missing, undefined]);
	expect(() => Edges.get_sort(edges, 7)).toThrow("Agent 7 has no type");

	Edges.remove_agent(edges, b);
	// Asking for 9 leaves gaps in the numbers, which looking for agents of a type has to skip, as
	// it has to skip the removed b.
	const c = Edges.add_agent(edges, 9, sigs, 1);
	const others = Edges.all_agents_where(edges, (_, type) => type === 1);
	expect(
		IntCollection.fold(others, [] as number[], (ids, id) => [...ids, id]),
	).toEqual([c]);
	expect(Edges.debug_print(edges)).toBe(
		"0: type 0 (0[?] 1[?] 2[?])\n9: type 1 (0[?])",
	);
});

/** Components as a walk from every agent finds them, each named by its least agent. */
function partition(edges: Edges.t, agents: Iterable<number>) {
	const names = new Map<number, number>();
	for (const start of agents) {
		// An agent that has a name already belongs to an earlier walk, so nothing is left to do
		// for it.
		const reached = names.has(start) ? [] : [start];
		// The array grows while it is walked: for...of also visits what is pushed on the way,
		// which makes this a breadth-first search without a queue.
		for (const id of reached) {
			names.set(id, start);
			for (let site = 0; site < Edges.arity(edges, id); site++) {
				const partner = Edges.partner(edges, id, site);
				const back = Edges.partner_site(edges, id, site);
				// Negative partners stand for free and missing sites. A bond has to be recorded at
				// both of its ends.
				if (partner >= 0 && !Edges.link_exists(edges, partner, back, id, site))
					throw new Error(`The bond at site ${site} of ${id} has one end only`);
				if (partner >= 0 && !names.has(partner) && !reached.includes(partner))
					reached.push(partner);
			}
		}
	}
	return names;
}

test.each([
	["small", sigs],
	["large", signatures("A(x, y, z)", "B(a)", "C(a, b, c, d, e, f, g)", "N()")],
])(
	"bonds and components of %s agents stay right through random changes",
	(_, sigs) => {
		const draw = below(7);
		const edges = Edges.empty(true);
		const present = new Set<number>();
		const add = () => {
			// Leaves out the last type, N, which has no sites, so there would be none to draw from
			// below.
			const type = draw(Signature.size(sigs) - 1);
			const id = Edges.add_agent(edges, undefined, sigs, type);
			present.add(id);
			expect(Edges.get_connected_component(edges, id)).toBe(id);
		};
		const unlink = (id: number, site: number) => {
			const to = Edges.link_destination(edges, id, site);
			if (to === undefined) return;
			const old = Edges.get_connected_component(edges, id);
			// The result is the name of the component split off, or no_component if the ends still
			// hang together another way, as in a ring. Between them, the ends must bear the old
			// name and, after a split, the new one.
			const made = Edges.remove_link(edges, id, site, to.agent.id, to.site);
			const ends = [id, to.agent.id].map((end) =>
				Edges.get_connected_component(edges, end),
			);
			expect(new Set(ends)).toEqual(
				new Set(made === Edges.no_component ? [old] : [old, made]),
			);
		};
		for (let i = 0; i < 40; i++) add();
		for (let step = 0; step < 4000; step++) {
			const agents = [...present];
			const id = agents[draw(agents.length)];
			const other = agents[draw(agents.length)];
			const site = draw(Edges.arity(edges, id));
			const other_site = draw(Edges.arity(edges, other));
			if (draw(40) === 0) {
				// Cutting the bonds one by one checks the names after each cut. An agent is added
				// in place of the removed one, so there are always 40.
				for (let s = 0; s < Edges.arity(edges, id); s++) unlink(id, s);
				Edges.remove_agent(edges, id);
				present.delete(id);
				add();
			} else if (Edges.partner(edges, id, site) >= 0) {
				if (draw(2) === 0) unlink(id, site);
			} else if (Edges.partner(edges, other, other_site) < 0) {
				const names = [id, other].map((end) =>
					Edges.get_connected_component(edges, end),
				);
				// Joining two components drops one of their names and gives it back; a bond within
				// one component drops none. The names from before must be the one kept and the one
				// dropped.
				const gone = Edges.add_link(edges, id, site, other, other_site);
				const kept = Edges.get_connected_component(edges, id);
				expect(new Set(names)).toEqual(
					new Set(gone === Edges.no_component ? [kept] : [kept, gone]),
				);
			}
			const found = partition(edges, present);
			const least_of = new Map<number, number>();
			// The names needn't be those of the walk, but each has to be an agent of the very
			// component it names. Two components under one name show up here too.
			const wrong = [...found].filter(([agent, least]) => {
				const name = Edges.get_connected_component(edges, agent);
				if (!least_of.has(name)) least_of.set(name, least);
				return found.get(name) !== least || least_of.get(name) !== least;
			});
			expect(wrong).toEqual([]);
		}
	},
);

test("paths are the shortest, within the distance that is allowed", () => {
	const edges = Edges.empty(true);
	// a-b-c-d, closed to a ring by a-d through e, and f apart
	const chain = "A(y[1], z[5]), A(x[1], y[2]), A(x[2], y[3]), A(x[3], z[4])";
	const [a, b, c, d, e, f] = add(edges, sigs, `${chain}, A(x[4], z[5]), A()`);
	// Gives each step as the agent left and the agent reached, with the last step first.
	const reached = (distance: number | undefined, x: number[], y: number[]) =>
		Paths.are_connected(edges, x, y, distance)?.map(({ reached, left }) => [
			left.agent.id,
			reached.agent.id,
		]);
	// Through b it takes two bonds, through e and d three.
	expect(reached(undefined, [a], [c])).toEqual([
		[b, c],
		[a, b],
	]);
	expect(reached(1, [a], [c])).toBeUndefined();
	// A direct bond is found even at distance 0, whereas the two bonds from a to c fail at 1 and
	// pass at 2.
	expect(reached(0, [a], [b])).toEqual([[a, b]]);
	expect(reached(undefined, [a], [f])).toBeUndefined();
	expect(reached(undefined, [a], [a])).toBeUndefined();
	// An agent in both groups doesn't count as reached, so b is out, and d is two bonds away from
	// a as well as from b.
	expect(reached(1, [a, b], [b, d])).toBeUndefined();
	expect(reached(1, [d, e], [a, d])).toEqual([[e, a]]);

	const path = Paths.are_connected(edges, [a], [c], 2) ?? [];
	expect(Paths.print_path(path, sigs)).toBe(
		`/*${c}*/A.x-y /*${b}*/A.x-/*${a}*/A.y`,
	);
	expect(Paths.is_valid_path(path, edges)).toBe(true);
	Edges.remove_link(edges, a, 1, b, 0);
	// A path is a record of the bonds as they were, so it has to be checked again once the graph
	// has changed.
	expect(Paths.is_valid_path(path, edges)).toBe(false);
	// With a-b cut, the way round remains: a, e, d, c.
	expect(reached(undefined, [a], [c])).toHaveLength(3);
	expect(() => Edges.get_connected_component(Edges.empty(false), 0)).toThrow(
		"keeps no connected components",
	);
});
