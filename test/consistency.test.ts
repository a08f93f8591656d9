import { expect, test } from "vitest";
import * as Loc from "../core/dataStructures/loc.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Random_groups from "../core/dataStructures/random_groups.ts";
import * as Graph_state from "../core/simulation/graph_state.ts";
import * as Instances from "../core/simulation/instances.ts";
import * as Roots from "../core/simulation/roots.ts";
import * as Rule_program from "../core/simulation/rule_program.ts";
import * as Transformations from "../core/simulation/transformations.ts";
import * as Edges from "../core/site_graphs/edges.ts";
import * as Matching from "../core/site_graphs/matching.ts";
import type * as Pattern from "../core/site_graphs/pattern.ts";
import * as Pattern_pre_env from "../core/site_graphs/pattern_pre_env.ts";
import type * as Signature from "../core/site_graphs/signature.ts";
import * as Species from "../core/site_graphs/species.ts";
import * as User_graph from "../core/site_graphs/user_graph.ts";
import * as Pattern_decompiler from "../core/terms/pattern_decompiler.ts";
import { begin, compiled, go_on, run, steps } from "./run.ts";

const substrates = Array.from({ length: 20 }, (_, i) => `S${i}`);

const contexts = ["[.]", "[_]"].flatMap((x) =>
	["[.]", "[_]"].flatMap((y) =>
		["u", "p", "q"].map((state) => `x${x}, y${y}, s{${state}}`),
	),
);

const marks = Array.from({ length: 3 }, (_, i) => `m${i}`);

/** Models that change their mixture in every way there is. */
const models = {
	"agents come and go, and leave their partners free": `
		%agent: A(x, y, s{u p q})
		%agent: B(x, y)
		%init: 20 A()
		%init: 20 B()
		A(x[.]), B(x[.]) -> A(x[1]), B(x[1]) @ 0.5
		A(y[.]), B(y[.]) -> A(y[1]), B(y[1]) @ 0.5
		A(s{u/p}, x[_]) @ 1
		A(s{p/u}) @ 1
		A(s{p/q}) @ 0.3
		A(s{q/u}) @ 1
		A(x[_/.]) @ 0.3
		A(s{p}, y[#/.]) @ 0.3
		B()- @ 0.1
		A(s{p})- @ 0.2
		A(x[1/.]), B(x[1])- @ 0.1
		A()+ @ 3
		A(x[1])+, B(x[1])+ @ 2
		A(s{u}), B(x[.])+ @ 0.1
		%plot: |A(x[_], s{p})|`,
	"chains grow, close and break": `
		%agent: M(a, b, s{u p})
		%init: 40 M()
		M(a[.]), M(b[.]) -> M(a[1]), M(b[1]) @ 0.2 {5}
		M(a[1]), M(b[1]) -> M(a[.]), M(b[.]) @ 1
		M(s{u/p}), M(s{u}) @ 0.01 {1 : 2}
		M(s{p}, a[.]), M(s{u}) -> M(s{u}, a[.]), M(s{u}) @ 0.01 {1 : 1}
		M(s{p})- @ 0.05
		M()+ @ 1`,
	"networks with many rates within complexes grow and fall apart": `
		%agent: M(a, b, c, ${marks.map((mark) => `${mark}{u p}`).join(", ")})
		%init: 10 M()
		M(a[.]), M(b[.]) -> M(a[1]), M(b[1]) @ 0.1
		M(b[.]), M(c[.]) -> M(b[1]), M(c[1]) @ 0.1
		M(a[1/.]), M(b[1/.]) @ 1
		M(b[1/.]), M(c[1/.]) @ 1
		${marks
			.map((mark, i) => {
				const next = marks[(i + 1) % marks.length];
				return `M(${mark}{u/p}), M(${next}{u}) @ 0 {0.1}
		M(${mark}{p/u}), M(${next}{u}, a[.]) @ 0 {0.1 : 2}`;
			})
			.join("\n")}
		%mod: [E] [mod] 10 = 0 do $DEL 2 M(m1{p}); $ADD 2 M(); repeat [true]`,
	"rules ask for the values of counters": `
		%agent: A(c{=0/+=9}, d{=2/+=5}, e{=0/+=5}, s{u p}, x)
		%init: 20 A()
		%plot: |A(c{=2}, s{p})|
		%plot: |A(c{>=2})|
		%plot: |A(c{>=3}, d{=3}), A(c{=1})|
		A(c{=v/+=1}, s{p}) @ 5 - 'v'
		A(c{>=2/+=-2}) @ 1
		A(c{=v}, d{>=3}, s{#/p}) @ 'v'
		A(d{<=4/+=1}, s{p/u}) @ 1
		A(d{=5/+=-3}, c{>=1}) @ 1
		A(e{=0/+=1}) @ 1
		A(e{=1/+=3}) @ 1
		A(e{>=2/+=-2}) @ 1
		A(x[.]), A(x[.], c{=3}) -> A(x[1]), A(x[1]) @ 0.1
		A(x[1/.]), A(x[1/.], c{<=2}) @ 1
		A(c{=4})- @ 0.1
		A(c{=2})+ @ 1`,
	"distances follow variables, tokens and the clock": `
		%agent: M(a, b, s{u p})
		%token: t
		%var: 'far' 1 + |M(s{p})| / 10
		%init: 40 M()
		M(a[.]), M(b[.]) -> M(a[1]), M(b[1]) @ 0.2
		M(a[1/.]), M(b[1/.]) @ 1
		M(s{u/p}), M(s{u}) @ 0.01 {1 : 'far'}
		M(s{p/u}), M(s{p}) | 0.1 t @ 0.01 {1 : 1 + |t|}
		| 0.2 t @ 2
		M(s{u/p}), M(s{p}) @ 0.01 {1 : 1 + [int] [T] [mod] 4}`,
	"an enzyme comes and goes, and all its substrates follow": `
		%agent: E(x)
		%init: 2 E()
		E()- @ 5
		E()+ @ 5
		%var: 'each' 1 / |E(x[.])|
		${substrates
			.map(
				(name, i) => `
		%agent: ${name}(y, s{u p})
		%init: 3 ${name}()
		E(x[.]), ${name}(y[.]) -> E(x[1]), ${name}(y[1]) @ ${["0.1", "'each'", "0.2 {3}"][i % 3]}
		E(x[1/.]), ${name}(y[1/.], s{#/p}) @ 1
		E(x[.]), ${name}(s{p/u}) @ 0.1 {${i}}`,
			)
			.join("")}`,
	"each rule names all that an agent shows, while its partners come and go": `
		%agent: A(x, y, s{u p q}, t{u p})
		%agent: B(x, y)
		%init: 20 A(), B()
		A(x[.]), B(x[.]) -> A(x[1]), B(x[1]) @ 0.5
		A(y[.]), B(y[.]) -> A(y[1]), B(y[1]) @ 0.5
		A(s{u/p}) @ 1
		A(s{#/q}) @ 0.5
		A(s{q/u}, x[#/.]) @ 0.5
		B()- @ 0.3
		B()+ @ 5
		${contexts.map((shown, i) => `A(t{u/p}, ${shown}) @ ${i + 1}\nA(t{p/u}, ${shown}) @ 1`).join("\n")}`,
	"rates follow variables and tokens": `
		%agent: A(x{u p})
		%token: t
		%var: 'p' |A(x{p})|
		%var: 'half' 'p' / 2
		%var: 'late' 'half' > 5 ? |t| : 1
		%init: 30 A()
		%init: 5 t
		A(x{u/p}) @ 1 + 'half'
		A(x{p/u}) | 1 t @ 'late'
		| -1 t @ |t|
		%mod: [E] [mod] 10 = 3 do $UPDATE 'half' 'half' + 1; $ADD 1 A(); repeat [true]`,
};

/** Compares everything that is kept up event by event with what can be seen anew. */
function check({ graph }: run): void {
	const { edges, matcher, roots, model, activities } = graph;
	matcher.env.dag.forEach((point, pattern) => {
		if (point.roots === undefined) return;
		const { type } = point.roots;
		const seen: number[] = [];
		for (let id = 0; id < edges.next_id; id++)
			if (
				Edges.sort(edges, id) === type &&
				Matching.is_root_of(matcher, edges, { id, type }, pattern)
			)
				seen.push(id);
		const kept = [...Roots.list(roots, pattern)];
		expect(kept.sort((a, b) => a - b)).toEqual(seen);
	});
	model.rules.forEach(({ rate: [rate], unary_rate }, rule) => {
		const { patterns, places } = graph.rules[rule];
		const value = (expr: typeof rate): number =>
			Nbr.to_float(Graph_state.value_alg(graph, expr)) ?? Number.NaN;
		const instances = patterns.reduce(
			(product, pattern) => product * Roots.number(roots, pattern),
			1,
		);
		expect(Random_groups.find(activities.activity_tree, 2 * rule)).toBeCloseTo(
			instances === 0 ? 0 : instances * value(rate),
		);
		if (unary_rate === undefined) return;
		let within = 0;
		const images = new Int32Array(places[2]);
		const far = unary_rate.max_distance && value(unary_rate.max_distance);
		Instances.for_each(graph, graph.rules[rule], images, () => {
			const [one, other] = [images[0], images[places[1]]];
			if (
				Edges.in_same_connected_component(edges, one, other) &&
				(far === undefined || distance(edges, images, places) <= far)
			)
				within++;
		});
		const activity = Random_groups.find(activities.activity_tree, 2 * rule + 1);
		const expected = within * value(Loc.value(unary_rate.rate));
		if (far !== undefined) {
			expect(activity).toBeCloseTo(expected);
			return;
		}
		// Pairs that share an agent may be counted where there is no greatest distance.
		const [roots_of_first, roots_of_second] = [...patterns].map((pattern) =>
			Roots.list(roots, pattern),
		);
		const most = roots_of_first.flatMap((one) =>
			roots_of_second.filter((other) =>
				Edges.in_same_connected_component(edges, one, other),
			),
		).length;
		expect(activity).toBeGreaterThanOrEqual(expected * 0.999);
		expect(activity).toBeLessThanOrEqual(
			most * value(Loc.value(unary_rate.rate)) * 1.001,
		);
	});
}

/** The number of bonds between the agents of the two patterns. */
function distance(
	edges: Edges.t,
	images: Int32Array,
	[first, second, end]: Int32Array,
): number {
	const reached = new Map<number, number>();
	for (const id of images.subarray(first, second)) reached.set(id, 0);
	for (const [id, bonds] of reached) {
		if (images.subarray(second, end).includes(id)) return bonds;
		for (let site = 0; site < Edges.arity(edges, id); site++) {
			const partner = Edges.partner(edges, id, site);
			if (partner >= 0 && !reached.has(partner))
				reached.set(partner, bonds + 1);
		}
	}
	return Number.POSITIVE_INFINITY;
}

test.each(Object.entries(models))("%s", async (_, text) => {
	const model = await compiled(text);
	for (const seed of [1, 2, 3]) {
		const run = await begin(model, { seed, events: 400 });
		check(run);
		go_on(run, () => {
			check(run);
			return false;
		});
		expect(run.graph.counter.events).toBe(400);
	}
});

test.each([1, 2, 3])(
	"at most %i bonds lie between agents that a rule names, not between their partners",
	async (far) => {
		const model = await compiled(`%agent: M(a, b, s{u p})
		%init: 40 M()
		M(a[_], s{u}), M(b[a.M]) @ 0 {1 : ${far}}
		M(a[.]), M(b[.]) -> M(a[1]), M(b[1]) @ 0.2 {5}
		M(a[1/.]), M(b[1/.]) @ 1
		M(s{u/p}) @ 1
		M(s{p/u}) @ 1`);
		const run = await begin(model, { events: 400 });
		const { edges, activities, model: rules } = run.graph;
		let seen = 0;
		go_on(run, () => {
			let near = 0;
			for (let one = 0; one < edges.next_id; one++)
				for (let other = 0; other < edges.next_id; other++)
					if (
						one !== other &&
						Edges.partner(edges, one, 0) >= 0 &&
						Edges.state(edges, one, 2) === 0 &&
						Edges.partner(edges, other, 1) >= 0 &&
						distance(
							edges,
							Int32Array.of(one, other),
							Int32Array.of(0, 1, 2),
						) <= far
					)
						near++;
			let activity = 0;
			rules.rules.forEach(({ syntactic_rule }, rule) => {
				if (syntactic_rule === 1)
					activity += Random_groups.find(
						activities.activity_tree,
						2 * rule + 1,
					);
			});
			expect(activity).toBeCloseTo(near);
			seen += near;
			return false;
		});
		expect(seen).toBeGreaterThan(400);
	},
);

/** The mixture as text: equal for mixtures that only number their agents otherwise. */
const shown = (sigs: Signature.s, edges: Edges.t): readonly string[] =>
	Species.build_user_snapshot(edges, sigs, false)
		.map(([copies, species]) => `${copies} ${User_graph.print_cc(species)}`)
		.sort();

test("an event does to the mixture what its rule says, one thing after the other", async () => {
	const model = await compiled(
		models["agents come and go, and leave their partners free"],
	);
	const run = await begin(model, { seed: 4, with_trace: true });
	const { graph, reported } = run;
	const { signatures } = graph.model.domain;
	let before = Edges.copy(graph.edges);
	const rules = new Set<number>();
	go_on(run, () => {
		const last = steps(run).at(-1);
		if (last?.kind === "RuleEvent") {
			const { rule, event } = last;
			const { tests, actions } = Rule_program.concrete_event(
				graph.rules[rule],
				graph.images,
			);
			expect(event).toMatchObject({ tests, actions });
			const { places, patterns } = graph.rules[rule];
			Transformations.apply_rule(
				before,
				signatures,
				graph.model.rules[rule],
				(agent) =>
					agent.kind === "Existing"
						? graph.images[
								places[agent.component] +
									Matching.node_place(
										graph.matcher,
										patterns[agent.component],
										agent.agent.id,
									)
							]
						: undefined,
			);
			expect(shown(signatures, before)).toEqual(shown(signatures, graph.edges));
			rules.add(rule);
			reported.length = 0;
		}
		before = Edges.copy(graph.edges);
		return graph.counter.events === 400;
	});
	expect(rules.size).toBe(graph.model.rules.length);
});

test("equal complexes of a mixture are one pattern", async () => {
	const text = `%agent: M(a, b, c{=0/+=2}, idle)
		%init: 60 M()
		M(a[.]), M(b[.]) -> M(a[1]), M(b[1]) @ 0.2 {5}
		M(a[1]), M(b[1]) -> M(a[.]), M(b[.]) @ 1
		M(c{+=1}, a[_]) @ 0.01`;
	const { graph } = await run(text, { events: 500 });
	const { model, edges } = graph;
	const counts = new Map<Pattern.cc, number>();
	for (const pattern of Pattern_decompiler.patterns_of_mixture(
		model.contact_map,
		Pattern_pre_env.of_env(model.domain),
		edges,
	))
		counts.set(pattern, (counts.get(pattern) ?? 0) + 1);
	const { signatures } = model.domain;
	const species = Species.build_user_snapshot(edges, signatures, false);
	const sorted = (numbers: Iterable<number>) =>
		[...numbers].sort((a, b) => a - b);
	expect(species.length).toBeGreaterThan(5);
	expect(sorted(counts.values())).toEqual(
		sorted(species.map(([count]) => count)),
	);
});
