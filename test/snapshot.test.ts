/*
 * Checks that equal complexes are recognised, counted, printed and stored alike, whatever the
 * order in which their agents were made. The tests fill an `Edges` graph, from text through `add`
 * or link by link, and `Species` turns it into components with their numbers of copies. The
 * results are compared with printed text, with the slow search in `canonical`, or with the known
 * shape of complexes of 30,000 agents. The last test passes components through the JSON codec and
 * both printers.
 */
import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Edges from "../core/site_graphs/edges.ts";
import * as Signature from "../core/site_graphs/signature.ts";
import * as Species from "../core/site_graphs/species.ts";
import * as User_graph from "../core/site_graphs/user_graph.ts";
import { add, below, signatures } from "./site_graphs.ts";

const sigs = signatures("A(x, y, z{u p})", "B(a, b)");

/** Copies and text of every species. */
const species = (edges: Edges.t, signatures = sigs) =>
	Species.build_user_snapshot(edges, signatures, false)
		.map(([copies, cc]) => `${copies} ${User_graph.print_cc(cc)}`)
		.sort();

test("equal complexes are counted together, however they were built", () => {
	const edges = Edges.empty(false);
	// Ten texts, some of which differ just in how they are written: the first two are one species,
	// and so are the sixth and the seventh, whose bond numbers are swapped. The third differs from
	// the first in the state of z and the fourth in the bound site, so they stay apart.
	for (const text of [
		"A(x[1]), B(a[1])",
		"B(a[1]), A(x[1])",
		"A(x[1] z{1}), B(a[1])",
		"A(y[1]), B(a[1])",
		"A(x[1]), A(x[1])",
		"A(x[1] y[2]), A(x[2] y[1])",
		"A(x[2] y[1]), A(x[1] y[2])",
		"A(x[1] y[1])",
		"B()",
		"B()",
	])
		add(edges, sigs, text);
	// The copies in the seven rows add up to the ten texts. Rows are sorted as text, beginning
	// with the number of copies.
	expect(species(edges)).toMatchInlineSnapshot(`
		[
		  "1 A(x[1], y[.], z{p}[.]), B(a[1], b[.])",
		  "1 A(x[1], y[.], z{u}[.]), A(x[1], y[.], z{u}[.])",
		  "1 A(x[1], y[1], z{u}[.])",
		  "1 B(a[1], b[.]), A(x[.], y[1], z{u}[.])",
		  "2 A(x[1], y[2], z{u}[.]), A(x[2], y[1], z{u}[.])",
		  "2 B(a[.], b[.])",
		  "2 B(a[1], b[.]), A(x[1], y[.], z{u}[.])",
		]
	`);
});

/** The least description from any of the agents: slow, and right. */
function canonical(edges: Edges.t, agents: readonly number[]): string {
	// Agents are named by their place in the walk and not by their id, so two components of the
	// same shape give the same set of descriptions.
	const descriptions = agents.map((start) => {
		const order = [start];
		const text: (string | number)[] = [];
		// The list grows while the loop runs over it: partners pushed below are visited later by
		// this same loop, which makes it a breadth-first walk.
		for (const id of order) {
			text.push(";", Edges.sort(edges, id));
			for (let site = 0; site < Edges.arity(edges, id); site++) {
				const partner = Edges.partner(edges, id, site);
				if (partner >= 0 && !order.includes(partner)) order.push(partner);
				// A free site has a negative partner, which is not in `order`, so it adds -1 and
				// an empty text. For a bound site the partner's site is needed too, or a bond to x
				// would look like one to y.
				text.push(
					Edges.state(edges, id, site),
					order.indexOf(partner),
					partner < 0 ? "" : Edges.partner_site(edges, id, site),
				);
			}
		}
		return text.join(" ");
	});
	// The least description no longer depends on the agent at which the walk began, so it can
	// serve as a key for the shape.
	return descriptions.sort()[0];
}

test("random complexes are grouped as a search through all orders groups them", () => {
	const draw = below(3);
	const cubic = signatures("A(x, y, z{u p})");
	for (let round = 0; round < 60; round++) {
		const edges = Edges.empty(true);
		const size = 2 + draw(7);
		const copies = new Map<string, number>();
		for (let complex = 0; complex < 40; complex++) {
			const agents: number[] = [];
			for (let i = 0; i < size; i++) agents.push(...add(edges, cubic, "A()"));
			// Mostly bound on all sites, so that all agents look alike.
			for (let site = 0; site < 3; site++)
				for (const id of agents) {
					const other = agents[draw(size)];
					// One time in eight the other site is drawn freely, which mixes bonds such as
					// x to y into complexes that otherwise bind like to like.
					const other_site = draw(8) === 0 ? draw(3) : site;
					if (
						Edges.partner(edges, id, site) < 0 &&
						Edges.partner(edges, other, other_site) < 0 &&
						!(id === other && site === other_site)
					)
						Edges.add_link(edges, id, site, other, other_site);
				}
			// A component goes by the id of one of its agents, so trying every agent as the name
			// finds each component once; the other agents give an empty list.
			for (const name of agents) {
				const component = agents.filter(
					(id) => Edges.get_connected_component(edges, id) === name,
				);
				if (component.length === 0) continue;
				const text = canonical(edges, component);
				copies.set(text, (copies.get(text) ?? 0) + 1);
			}
		}
		const counted = Species.build_user_snapshot(edges, cubic, false);
		// Both sides are sorted by the default order, which compares numbers as text. That does no
		// harm, since it orders equal collections equally.
		expect(counted.map(([n]) => n).sort()).toEqual([...copies.values()].sort());
	}
});

const size = 30_000;

/** A long complex; `step` decides in which order its agents are made. */
function add_large(
	edges: Edges.t,
	step: number,
	{ is_closed = true, has_rungs = false, is_marked = (_: number) => false },
): void {
	const ids: number[] = [];
	for (let i = 0; i < size; i++)
		ids.push(Edges.add_agent(edges, undefined, sigs, 0));
	// Step and size must have no common divisor, or some agents would be placed twice and others
	// not at all. 12,347 shares none with 30,000. The remainder also makes `place(size)` the first
	// agent again, which closes the ring.
	const place = (i: number) => ids[(i * step) % size];
	for (let i = 0; i < size; i++) {
		Edges.add_internal(edges, place(i), 2, is_marked(i) ? 1 : 0);
		// Without the link at 0, the chain runs from place 1 up to the last place and from there
		// to place 0.
		if (is_closed || i > 0) Edges.add_link(edges, place(i), 0, place(i + 1), 1);
		// Half of the places are enough, as each rung binds two agents: place 0 to 15,000, place 1
		// to 15,001. Going further would bind the same sites again.
		if (has_rungs && i < size / 2)
			Edges.add_link(edges, place(i), 2, place(i + size / 2), 2);
	}
}

test.each([
	["ring", {}],
	["chain", { is_closed: false }],
	["ladder closed to a ring", { has_rungs: true }],
	["ring with a mark", { is_marked: (i: number) => i === 7 }],
	[
		"ring of blocks with a longer one",
		{ is_marked: (i: number) => i % 100 === 0 && i !== 700 },
	],
])("a %s of 30,000 agents is known again", (_, shape) => {
	const edges = Edges.empty(false);
	add_large(edges, 1, shape);
	add_large(edges, 12_347, shape);
	const snapshot = Species.build_user_snapshot(edges, sigs, false);
	expect(snapshot.map(([copies, [agents]]) => [copies, agents.length])).toEqual(
		[[2, size]],
	);
});

test("chains of counter agents are shown as values, and twins not at all", () => {
	const twin = Signature.inverted_counter_name("c");
	const counted = signatures(
		`M(${twin}{-5 -1}, x, c{1 5})`,
		`${Signature.counter_agent_name}(a, b)`,
	);
	const edges = Edges.empty(false);
	const bind_chain = (id: number, site: number, length: number) => {
		// `end` is the site where the next unit is bound. It moves to site 1 of each new unit, and
		// the last one is left free.
		let end: [number, number] = [id, site];
		for (let i = 0; i < length; i++) {
			const unit = Edges.add_agent(edges, undefined, counted, 1);
			Edges.add_link(edges, ...end, unit, 0);
			end = [unit, 1];
		}
		Edges.add_free(edges, ...end);
	};
	// The second M is taken to have the next id, so both must be made before any unit is added.
	const [m] = add(edges, counted, "M(x[1]), M(x[1])");
	// Both chains have three units, but the text shows just the one on c, as a value; the one on
	// the twin site leaves no trace in it.
	for (const id of [m, m + 1]) {
		bind_chain(id, 2, 3);
		bind_chain(id, 0, 3);
	}
	expect(species(edges, counted)).toEqual(["1 M(x[1], c{=3}), M(x[1], c{=3})"]);
	expect(User_graph.print_cc(Species.species(edges, m + 1, counted))).toBe(
		`/*${m + 1}*/M(x[1], c{=3}), /*${m}*/M(x[1], c{=3})`,
	);
	bind_chain(add(edges, counted, "M()")[0], 2, size);
	expect(species(edges, counted)).toContain(`1 M(x[.], c{=${size}})`);
});

test("components pass through JSON and are drawn", () => {
	const edges = Edges.empty(false);
	const [a] = add(edges, sigs, "A(x[1] y[2] z{1}), B(b[1]), B(a[2])");
	const read = Species.species(edges, a, sigs);
	const [[first, ...others]] = read;
	const port = (port_links: User_graph.port_links) => ({
		site_name: "s",
		site_type: {
			kind: "Port" as const,
			port: { port_links, port_states: undefined },
		},
	});
	// The slice keeps the first agent and a gap after it. The second row has one port for each
	// kind of link written here, and a counter.
	const pattern: User_graph.connected_component = [
		[first, undefined, ...others].slice(0, 2),
		[
			{
				node_type: "C",
				node_id: undefined,
				node_sites: [
					port({ kind: "Unspecified" }),
					port({ kind: "Bound_somewhere" }),
					port({ kind: "Bound_to_type", site_name: "x", agent_type: "A" }),
					port({ kind: "Links", targets: [[[1, 0], 3]] }),
					{ site_name: "c", site_type: { kind: "Counter", value: 2 } },
				],
			},
		],
	];
	for (const component of [read, pattern]) {
		const text = JsonUtil.string_of_write(component, User_graph.codec);
		expect(JsonUtil.read_of_string(text, User_graph.codec)).toEqual(component);
	}
	// The row with a gap keeps C in row 1, which is where its own link `[1, 0]` points.
	expect(User_graph.print_cc([pattern[1]].toSpliced(0, 0, [undefined]))).toBe(
		".,\nC(s{#}[#], s{#}[_], s{#}[x.A], s{#}[-1], c{=2})",
	);
	expect(User_graph.print_dot_cc(read, 4)).toMatchInlineSnapshot(`
		""4.0.0" [label="A(x, y, z{p})", style=filled, fillcolor="#95bdda"];
		"4.0.0" [group="4"];
		"4.0.1" [label="B(a, b)", style=filled, fillcolor="#cccbb8"];
		"4.0.1" [group="4"];
		"4.0.2" [label="B(a, b)", style=filled, fillcolor="#cccbb8"];
		"4.0.2" [group="4"];
		"4.0.0" -- "4.0.1" [taillabel="x", headlabel="b"];
		"4.0.0" -- "4.0.2" [taillabel="y", headlabel="a"];"
	`);
	// These are all well-formed JSON, so it is the codec that has to refuse them.
	for (const wrong of ["false", "[[1,2]]", '{"site_name":"x"}'])
		expect(() =>
			JsonUtil.read_of_string(wrong, User_graph.port_links_codec),
		).toThrow(/^Not a correct/);
});
