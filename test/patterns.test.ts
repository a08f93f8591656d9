/*
 * Checks how site graph patterns are stored, compared, printed and walked, with small models
 * written as text. Patterns are made in a pre-environment, which gives each distinct one a single
 * id; finalizing it yields the environment whose dag is indexed by these ids, and which the
 * printer, the codec and the matcher read. The later tests set such an environment beside a
 * mixture of agents, kept in edges, and follow walks or rebuild instances there. A test makes its
 * patterns before it finalizes, since ids and nodes of the made patterns are looked up in the
 * result.
 */
import { expect, test } from "vitest";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Mods from "../core/dataStructures/mods.ts";
import type * as Operator from "../core/dataStructures/operator.ts";
import * as Renaming from "../core/dataStructures/renaming.ts";
import type * as Agent from "../core/site_graphs/agent.ts";
import * as Counters_info from "../core/site_graphs/counters_info.ts";
import * as Edges from "../core/site_graphs/edges.ts";
import * as Matching from "../core/site_graphs/matching.ts";
import * as Navigation from "../core/site_graphs/navigation.ts";
import * as Pattern from "../core/site_graphs/pattern.ts";
import * as Pattern_dag from "../core/site_graphs/pattern_dag.ts";
import * as Pattern_env from "../core/site_graphs/pattern_env.ts";
import * as Pattern_overlap from "../core/site_graphs/pattern_overlap.ts";
import * as Pattern_pre_env from "../core/site_graphs/pattern_pre_env.ts";
import * as Pattern_printer from "../core/site_graphs/pattern_printer.ts";
import * as Signature from "../core/site_graphs/signature.ts";
import { below, signatures } from "./site_graphs.ts";
import {
	type bonds,
	contacts,
	make,
	random_sketch,
	read_sketch,
} from "./sketches.ts";

/** Makes patterns from texts and prints them. */
function patterns_over(...agents: string[]) {
	// One signature and one pre-environment are shared by the functions returned here, so patterns
	// made by the same call can share ids and nodes. Another call starts anew, and ids from the
	// two must not be mixed.
	const sigs = signatures(...agents);
	const counters_info = Counters_info.of_signature(sigs);
	const pre_env = Pattern_pre_env.empty(sigs, counters_info);
	return {
		sigs,
		pre_env,
		make: (text: string, origin?: Operator.rev_dep) =>
			make(pre_env, read_sketch(sigs, text), origin),
		print: (pattern: Pattern.cc) =>
			Pattern_printer.print_cc(pattern, pre_env, false),
		// The contact map is derived from the signature alone, so a test that needs particular
		// contacts calls the finalizer itself.
		finalize: (level: Pattern.sharing_level = "No_sharing") =>
			Pattern_dag.finalize(pre_env, level, contacts(sigs)).env,
	};
}

// Patterns

test.each([
	["A(x[.], y{p})", ["A(x, y{u p})"], 146, 2],
	["A(x[.], y{p})", ["A(x, y{u p})", "B()"], 4206, 2],
	["A(y{q})", ["A(x, y{u p q})"], 233, 1],
	["A(x[1]), B(y[1])", ["A(x)", "B(x, y)"], 5917, 1],
	["A(x[1], y{u}, z[1])", ["A(x, y{u}, z)"], 262, 2],
	["A()", ["A(x)"], 1, 0],
])("%s has its hash and its weight", (text, agents, hash, weight) => {
	const { pattern } = patterns_over(...agents).make(text);
	// The hash depends on the signature as well as on the pattern: the same text gives 146 beside
	// A alone and 4206 once B is declared too. Hashes can therefore be compared only within one
	// signature.
	expect(Pattern.coarse_hash(pattern, agents.length)).toBe(hash);
	// Each state, each free site and each bond weighs one, and a bond counts once although it
	// takes two sites. A(x[1], y{u}, z[1]) thus weighs 2, and a bare agent weighs 0.
	expect(Pattern.weight(pattern)).toBe(weight);
});

test("a pattern is stored once, in whichever order it is written", () => {
	const { make, finalize } = patterns_over("A(x)", "B(a, c)", "C(b{u p})");
	// The numbers beside each text tell where A, B and C stand in it. In the third text A comes
	// last, B first and C second, hence 2, 0, 1.
	const orders = [
		["A(x[1]), B(a[1], c[2]), C(b{p}[2])", [0, 1, 2]],
		["B(a[1], c[2]), A(x[1]), C(b{p}[2])", [1, 0, 2]],
		["B(a[1], c[2]), C(b{p}[2]), A(x[1])", [2, 0, 1]],
		["C(b{p}[2]), B(a[1], c[2]), A(x[1])", [2, 1, 0]],
	] as const;
	const made = orders.map(([text, places], i) => {
		const { id, nodes } = make(text, { kind: "RULE", id: i % 3 });
		// The nodes come back in the order of the text, so they are put into the order A, B, C
		// before the results are compared.
		return { id, nodes: places.map((place) => nodes[place]) };
	});
	for (const other of made) expect(other).toEqual(made[0]);
	const { deps, roots } = finalize().dag[made[0].id];
	// The fourth text repeats the origin RULE 0 of the first, and it is kept once: four makings
	// leave three dependencies.
	expect(deps.map(({ id }) => id)).toEqual([0, 1, 2]);
	expect(roots).toEqual({ nodes: [made[0].nodes[0]], type: 0 });
});

test("the same agent is the root of a pattern, in whichever order it is written", () => {
	const agents = ["A(x[1])", "A(x[1], y[2])", "A(y[2], x{p})"];
	const roots = [
		[0, 1, 2],
		[1, 0, 2],
		[1, 2, 0],
		[2, 1, 0],
	].map((order) => {
		const text = order.map((agent) => agents[agent]).join(", ");
		const { pattern, nodes } = patterns_over("A(x{u p}, y)").make(text);
		// The position of the root in this text is turned back into the number of the agent in the
		// list above. Positions themselves would differ between orders even where the root is the
		// same agent.
		return order[nodes.indexOf(Pattern.find_root(pattern)?.id ?? 0)];
	});
	expect(new Set(roots).size).toBe(1);
});

test("roots are nodes of the stored pattern, however late they are asked for", () => {
	const { sigs, pre_env, make } = patterns_over("A(x, y)");
	const work = Pattern_pre_env.begin_new(pre_env);
	// This builds the chain q1, p1, p2, q2: the inner two are bound by their x, and each outer one
	// by its y to the y of its neighbour. The links name nodes 1 and 2 directly, which relies on a
	// fresh pre-environment numbering the nodes of this type from 1.
	const [p1, p2, q1, q2] = [0, 1, 2, 3].map((i) => {
		const node = Pattern_pre_env.new_node(work, 0);
		if (i === 1) Pattern_pre_env.new_link(work, { id: 1, type: 0 }, 0, node, 0);
		if (i > 1)
			Pattern_pre_env.new_link(work, { id: i - 1, type: 0 }, 1, node, 1);
		return node.id;
	});
	// Finishing may give the nodes other numbers, so the ids noted above are valid only when
	// passed through the returned renaming.
	const inner = Pattern_pre_env.raw_finish_new(work, false);
	// The same chain written as text must be found again under the same id, not stored a second
	// time.
	const { id } = make("A(y[1]), A(x[2], y[1]), A(x[2], y[3]), A(y[3])");
	expect(id).toBe(inner.id);
	const { env } = Pattern_dag.finalize(pre_env, "No_sharing", contacts(sigs));
	const pairs = [
		[p1, p2],
		[q1, q2],
	].map((pair) =>
		pair.map((node) => Renaming.apply(inner.renaming, node)).sort(),
	);
	// The chain is its own mirror image, so p1 can't be told from p2, nor q1 from q2. The roots
	// must be one whole pair; which of the two pairs it is stays open.
	expect(pairs).toContainEqual(env.dag[id].roots?.nodes);
});

test("a refused pattern leaves nothing behind", () => {
	const { sigs, make, finalize } = patterns_over("A(x{u p}, y)", "B(a)");
	make("A(x{p}[1]), B(a[1])");
	const env = finalize();
	// The environment is kept as text from before the refusals, so that a change made in place by
	// the pre-environment built on it would show at the end.
	const text = JsonUtil.string_of_write(env, Pattern_env.codec);
	const pre_env = Pattern_pre_env.of_env(env);
	const {
		begin_new,
		new_node,
		new_free,
		new_link,
		new_internal_state,
		finish_new,
	} = Pattern_pre_env;
	const refusals: [(work: Pattern_pre_env.work) => void, string][] = [
		[
			(work) => {
				const a = new_node(work, 0);
				new_free(work, a, 1);
				// Site y was declared free just before, so binding x to y of the same agent fails
				// at y.
				new_link(work, a, 0, a, 1);
			},
			"Site 'y' of agent A (1) is already specified",
		],
		[
			(work) => {
				const a = new_node(work, 0);
				new_internal_state(work, a, 0, 1);
				new_internal_state(work, a, 0, 1);
			},
			"Site 'x' of agent A (1) is already specified",
		],
		[
			(work) => {
				new_node(work, 0);
				new_node(work, 1);
				// A node has to be linked to the earlier ones before the next is added. The
				// missing link of the first B is therefore noticed only here, when a third node is
				// asked for.
				new_node(work, 1);
			},
			"Agent B (2) is not linked",
		],
		[
			(work) => {
				new_node(work, 1);
				const a = new_node(work, 0);
				new_link(work, a, 0, a, 1);
				// A bond of A with itself doesn't connect it to B. With no further node to come,
				// finishing is what finds this out.
				finish_new(work);
			},
			"Agent A (1) is not linked",
		],
	];
	// Each round begins a new pattern in the same pre-environment, which works only if the refusal
	// before it has given up its unfinished work. Otherwise the message would be the one about
	// another pattern being made.
	for (const [refused, message] of refusals)
		expect(() => refused(begin_new(pre_env))).toThrow(message);
	const work = begin_new(pre_env);
	// The refused second beginning must not disturb the first, which is still finished below.
	expect(() => begin_new(pre_env)).toThrow("Another pattern is being made");
	new_node(work, 1);
	finish_new(work);
	expect(Signature.size(sigs)).toBe(env.id_by_type.length);
	expect(JsonUtil.string_of_write(env, Pattern_env.codec)).toBe(text);
});

test("the contact map tells what a site may show", () => {
	const { pre_env } = patterns_over("A(x, y)");
	const site = (...partners: [number, number][]) => ({
		states: Mods.IntSetMap.Set.empty,
		partners: partners.reduce(
			(set, partner) => Mods.Int2SetMap.Set.add(set, partner),
			Mods.Int2SetMap.Set.empty,
		),
	});
	// The map is written by hand for the single agent type: x may be bound to an x or a y, and y
	// to an x.
	const { env, statistics } = Pattern_dag.finalize(pre_env, "No_sharing", [
		[site([0, 0], [0, 1]), site([0, 0])],
	]);
	// After the empty pattern come five of weight 1: x free, y free, x bound to another x, and x
	// bound to y, either of another agent or of the same one.
	expect(env.dag.map(({ content }) => Pattern.weight(content))).toEqual([
		0, 1, 1, 1, 1, 1,
	]);
	// A free site is listed once and a bond from both its ends. For x that makes 1 for free, 2 for
	// x with x and 1 for each bond with y, so 5; for y it is 1 + 1 + 1.
	expect(env.elementaries[0].map((patterns) => patterns.length)).toEqual([
		5, 3,
	]);
	expect(statistics).toEqual({ sub_observables: 6, navigation_steps: 0 });
});

test.each([
	["A(x[1]), A(x[1])", 2, 1, 1],
	["A(x[1], y[2]), A(x[2], y[3]), A(x[3], y[1])", 3, 2, 3],
	["A(x[1]), A(y[1], x[2]), A(y[2], x{p}, z[.])", 1, 2, 4],
	["A(x[1], y[1], z[.])", 1, 1, 2],
	["A()", 1, 0, 0],
])("%s: symmetries, short walk, full walk", (text, symmetries, short, full) => {
	const { pattern } = patterns_over("A(x{u p}, y, z)").make(text);
	// The identity counts too, so a pattern without symmetry has 1. The ring of three can be
	// turned by none, one or two agents, which makes 3.
	expect(Pattern.automorphisms(pattern)).toHaveLength(symmetries);
	// Two bonds already reach all agents of the ring, so the short walk leaves out the bond that
	// closes it. An agent bound to itself still gets one step, although there is no other agent to
	// reach.
	expect(Pattern.raw_to_navigation(pattern, false)).toHaveLength(short);
	// The full walk tests everything the pattern says: in the chain of three agents two bonds, the
	// state p and the free z make 4 steps.
	expect(Pattern.raw_to_navigation(pattern, true)).toHaveLength(full);
});

test("intersections lie within both patterns, and unions hold both", () => {
	const draw = below(1);
	const sigs = signatures("A(x{u p}, y{u p}, z)", "B(a, b{u p})");
	// Each end is an agent type and a site, by position in the signature: x with y between As, z
	// of A with a of B, and b with b between Bs.
	const bonds: bonds = [
		[
			[0, 0],
			[0, 1],
		],
		[
			[0, 2],
			[1, 0],
		],
		[
			[1, 1],
			[1, 1],
		],
	];
	const pre_env = Pattern_pre_env.empty(sigs, []);
	// All patterns come from one pre-environment, so that equal drawings share an id and their
	// nodes can be compared in the pairs below.
	const patterns = Array.from(
		{ length: 40 },
		() => make(pre_env, random_sketch(draw, sigs, bonds)).pattern,
	);
	let unions = 0;
	for (const a of patterns)
		for (const b of patterns) {
			for (const common of Pattern_overlap.infs(a, b, sigs)) {
				expect(Pattern.embeddings(common, a)).not.toEqual([]);
				expect(Pattern.embeddings(common, b)).not.toEqual([]);
			}
			// Each matching is one way to lay a over b. Gluing them along it must succeed, and
			// both patterns must be found again in the result.
			for (const way of Pattern.matchings(a, b, sigs)) {
				const { union } = Pattern_overlap.merge_on_inf(a, b, way, pre_env);
				if (union === undefined) throw new Error("a matching is no conflict");
				expect(Pattern.embeddings(a, union)).not.toEqual([]);
				expect(Pattern.embeddings(b, union)).not.toEqual([]);
				// Matched nodes are shared and count once: patterns of 3 and 2 agents with one
				// matched pair give a union of 4.
				expect(Pattern.size_of_cc(union)).toBe(
					a.nodes.size + b.nodes.size - Renaming.to_list(way).length,
				);
				unions++;
			}
			// A pattern is its own largest intersection, unless it has weight 0, for which this
			// isn't asked.
			if (a === b && Pattern.weight(a) > 0)
				expect(
					Pattern_overlap.infs(a, a, sigs).some((c) => Pattern.equal(c, a)),
				).toBe(true);
		}
	// The checks above pass trivially where there is no matching, so this makes sure that the
	// drawings gave enough of them.
	expect(unions).toBeGreaterThan(500);
});

test("patterns are printed as model text, counters by their values", () => {
	const { make, finalize } = patterns_over(
		"A(x{u p}, c{2 9}, c opposite{-9 -2}, y)",
		"counter unit(a, b)",
	);
	// The text is left open at the last site: the rows below end it with [.] for a closed chain or
	// with a bare bracket for one that may go on.
	const units = "counter unit(a[1], b[3]), counter unit(a[3], b";
	// The first unit stands for the lower bound, so two units on c, which starts at 2, mean 3. A
	// closed chain is an exact value and an open one a lower limit. On the opposite counter two
	// units mean at least -8, which is printed as c being at most 8. The bond on y is renumbered
	// from 2 to 1, because the bond of the counter isn't printed.
	const printed = [
		["A(x{p}[.], y[1]), A(y[1])", "A(x{p}[.], y[1]), A(y[1])"],
		[`A(x[2], c[1], y[2]), ${units}[.])`, "A(x[1], c{=3}, y[1])"],
		[`A(c[1]), ${units})`, "A(c{>=3})"],
		[`A(c opposite[1]), ${units})`, "A(c{<=8})"],
	];
	const ids = printed.map(([text]) => make(text).id);
	const env = finalize();
	for (const [i, [, expected]] of printed.entries())
		expect(Pattern_printer.print(env, ids[i], false)).toBe(expected);
	expect(Pattern_printer.print(undefined, 7, false)).toBe("7");
	// The last argument asks for the units themselves in place of the value.
	expect(Pattern_printer.print(env, ids[2], true)).toBe(
		"A(c[1]), counter unit(a[1], b[2]), counter unit(a[2])",
	);
	const as_id = (id: number) =>
		Pattern_printer.print_cc_as_id(env.dag[id].content, env);
	expect(as_id(ids[0])).toBe("A(x{p},y[1]),A(y[1])");
	// The compact form has no way to write a chain with an open end, so it throws.
	expect(() => as_id(ids[2])).toThrow("should not be open");
	// From two agents bound by y, giving node 1 the state p and a free x leads to the first
	// pattern made above.
	expect(Pattern_printer.print_env(env)).toContain(
		"/*1*/A(y[1]), /*2*/A(y[1])\n  1 x{p}, 1 x[.] () -> 1\n",
	);
});

// Walks

const existing = Navigation.existing;
const fresh = (id: number, type = 0) => Navigation.fresh({ id, type });
const to_nothing = { kind: "ToNothing" } as const;

test("steps pass through JSON, and others are refused", () => {
	// A step is written as a port and an arrow. An existing source is a bare number and a fresh
	// one a pair of id and type; the arrow is null, the number of a state, or another port.
	const steps: [Navigation.step, string][] = [
		[
			{ port: { source: existing(4), site: 1 }, arrow: to_nothing },
			"[[4,1],null]",
		],
		[
			{
				port: { source: fresh(2, 5), site: 0 },
				arrow: { kind: "ToInternal", state: 3 },
			},
			"[[[2,5],0],3]",
		],
		[
			{
				port: { source: existing(0), site: 1 },
				arrow: { kind: "ToNode", port: { source: existing(0), site: 2 } },
			},
			"[[0,1],[0,2]]",
		],
	];
	for (const [step, text] of steps) {
		expect(JsonUtil.string_of_write(step, Navigation.step_codec)).toBe(text);
		expect(JsonUtil.read_of_string(text, Navigation.step_codec)).toEqual(step);
	}
	// Refused are a third item, a site that is no number, and a node that is no whole number.
	for (const text of ["[[0,1],null,1]", '[[0,"x"],null]', "[[0.5,1],null]"])
		expect(() => JsonUtil.read_of_string(text, Navigation.step_codec)).toThrow(
			Json.Type_error,
		);
});

test("walks get other nodes, and are found within longer ones", () => {
	const renaming = Renaming.identity([0, 5]);
	Renaming.imperative_add(renaming, 1, 2);
	const step = (source: Navigation.source, site: number): Navigation.step => ({
		port: { source, site },
		arrow: to_nothing,
	});
	// Node 2 isn't renamed by the table, yet its number is already taken as the image of 1. The
	// fresh node gets 6, one past the largest number in use, and the later step from the existing
	// node 2 has to follow it there.
	expect(
		Navigation.rename([step(fresh(2), 0), step(existing(2), 1)], renaming),
	).toEqual([step(fresh(6), 0), step(existing(6), 1)]);

	const known = Renaming.identity([0]);
	const [a, b, c] = [0, 1, 2].map((site) => step(existing(0), site));
	// The steps of the shorter walk may come in another order, and what they don't cover is handed
	// back as the rest.
	expect(Navigation.is_subnavigation([a, b, c], known, [b, a])?.rest).toEqual([
		c,
	]);
	expect(Navigation.is_subnavigation([a, b], known, [c])).toBeUndefined();
});

test("a bond is recognised from either end, and a walk followed in the mixture", () => {
	const { sigs, make, finalize } = patterns_over("A(x, y{u p})", "B(a)");
	make("A(x[1], y{p}), B(a[1])");
	const { id, pattern } = make("A(x[1]), B(a[1])");
	const env = finalize();
	const edges = Edges.empty(false);
	// The agents of the mixture get ids of their own, which needn't agree with the node numbers of
	// the patterns.
	const [a, b] = [0, 1].map((type) => ({
		id: Edges.add_agent(edges, undefined, sigs, type),
		type,
	}));
	Edges.add_link(edges, a.id, 0, b.id, 0);
	const towards = (agent: Agent.t) =>
		({
			kind: "ToNode",
			port: { source: Navigation.fresh(agent), site: 0 },
		}) as const;
	const seen = [
		Pattern_env.navigate(env, a, 0, towards(b)),
		Pattern_env.navigate(env, b, 0, towards(a)),
	];
	for (const found of seen) {
		expect(found?.id).toBe(id);
		// Both ways must give the same assignment of nodes to agents, so both are compared with
		// the one rebuilt from a, the agent that holds the root.
		expect(found?.renaming).toEqual(
			Matching.reconstruct_renaming(Matching.compile(env), edges, id, a.id),
		);
	}
	const in_u = { kind: "ToInternal", state: 0 } as const;
	// State u occurs in neither pattern, so there is nothing to navigate to.
	expect(Pattern_env.navigate(env, a, 1, in_u)).toBeUndefined();

	const short = Pattern.raw_to_navigation(pattern, false);
	const walk = Navigation.concretize(short, a, edges);
	expect(walk?.map((step) => Navigation.check_edge(edges, step))).toEqual([
		true,
	]);
	// The walk begins at the A of the pattern, so it can't be followed from b, although b holds
	// the same bond.
	expect(Navigation.concretize(short, b, edges)).toBeUndefined();
	// The walk found above names agents of the mixture, so it can be checked again after a change
	// without being searched anew.
	Edges.remove_link(edges, a.id, 0, b.id, 0);
	expect(walk?.map((step) => Navigation.check_edge(edges, step))).toEqual([
		false,
	]);
});

// The environment

test("only what was written is read as an environment", () => {
	const { make, finalize } = patterns_over("A(x, y{u p})", "B(a)");
	make("A(x[1], y{p}), B(a[1])", { kind: "ALG", id: 3 });
	make("A()", { kind: "RULE", id: 1 });
	const env = finalize("Max_sharing");
	const json = Pattern_env.codec.to_json(env);
	expect(Pattern_env.codec.of_json(json)).toEqual(env);

	if (!Json.is_object(json)) throw new Error("an environment is an object");
	const members = Json.members(json);
	const with_member = (name: string, value: Json.t) =>
		Json.object(members.map((m) => (m[0] === name ? [name, value] : m)));
	// A missing member, an additional one and one of the wrong shape are each refused.
	for (const [wrong, message] of [
		[Json.object(members.slice(1)), "Incorrect update domain"],
		[Json.object([...members, ["a", 1]]), "Incorrect update domain"],
		[with_member("single_agents", ["A", null]), "Incorrect single agent"],
	] as const)
		expect(() => Pattern_env.codec.of_json(wrong)).toThrow(message);
	const [transition] = env.dag.flatMap(({ sons }) => sons);
	const codec = Pattern_env.transition_codec;
	const written = codec.to_json(transition);
	if (!Json.is_object(written)) throw new Error("a transition is an object");
	expect(written.names).toEqual(["dst", "inj", "nav"]);
	const backwards = Json.members(written).toReversed();
	// Members are written in a fixed order but may be read in any other.
	expect(codec.of_json(Json.object(backwards))).toEqual(transition);
	// The reversed members begin with nav and inj, so the slice drops the good dst and only the
	// text "1" in its place is wrong.
	expect(() =>
		codec.of_json(Json.object([["dst", "1"], ...backwards.slice(0, 2)])),
	).toThrow(Json.Type_error);
});

test("instances are rebuilt from their roots", () => {
	const { sigs, make, finalize } = patterns_over("A(x{u p}, y{u p})", "B(a)");
	const both = make("A(x{u}, y{p})");
	const pair = make("A(x[1]), A(y[1])");
	const matcher = Matching.compile(finalize());
	const edges = Edges.empty(false);
	// Each row gives the states of x and y by position, 0 for u and 1 for p. Only the first agent
	// is x{u}, y{p}.
	const states = [
		[0, 1],
		[0, 0],
		[1, 1],
	];
	const agents = states.map((states) => {
		const id = Edges.add_agent(edges, undefined, sigs, 0);
		states.forEach((state, site) => {
			Edges.add_free(edges, id, site);
			Edges.add_internal(edges, id, site, state);
		});
		return id;
	});
	const roots = (pattern: number) =>
		agents.filter((id) =>
			Matching.is_root_of(matcher, edges, { id, type: 0 }, pattern),
		);
	expect(roots(both.id)).toEqual([agents[0]]);

	// This binds x of the third agent to y of the second, which is the bond of the pair pattern.
	Edges.add_link(edges, agents[2], 0, agents[1], 1);
	const [root] = roots(pair.id);
	// The array is shared by several patterns: the first place is already taken by another
	// instance, and the pair is written from offset 1 on.
	const images = new Int32Array([agents[0], -1, -1]);
	const place = (node: number) =>
		1 + Matching.node_place(matcher, pair.id, pair.nodes[node]);
	expect(Matching.reconstruct(matcher, edges, pair.id, root, images, 1)).toBe(
		true,
	);
	expect([images[place(0)], images[place(1)]]).toEqual([agents[2], agents[1]]);
	// Now the agent needed for the pair is already used by the other instance. Two nodes may not
	// stand for one agent, so the same root fails.
	images[0] = agents[1];
	expect(Matching.reconstruct(matcher, edges, pair.id, root, images, 1)).toBe(
		false,
	);
	// The first agent has x and y free, so neither node of the pair fits it, even with no other
	// instance in the way.
	expect(
		Matching.reconstruct(matcher, edges, pair.id, agents[0], images, 0),
	).toBe(false);
});
