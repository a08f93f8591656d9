/** Where kinds of agents, their sites and their bonds stand on the sheet. */
import { expect, test } from "vitest";
import * as Contact_map_layout from "../core/drawing/contact_map_layout.ts";
import type * as Sheet from "../core/drawing/sheet.ts";
import { analyser } from "./analyser.ts";

const sheet: Sheet.t = {
	width: 512,
	height: 540,
	em: 13,
	width_of: (text) => 7 * text.length,
};

const declared =
	"%agent: A(x, y)\n%agent: B(x, y)\n%agent: C(x, y, z)\n%agent: D(x)\n";

const agents = (rules: string) =>
	Contact_map_layout.read(
		analyser(declared + rules).get_contact_map("low").map,
	);

const names = (
	agents: readonly Contact_map_layout.agent[],
	bonds: readonly Contact_map_layout.bond[],
) =>
	bonds
		.map(({ from, to }) =>
			[from, to]
				.map(
					({ agent, site }) =>
						agents[agent].name + agents[agent].sites[site].name,
				)
				.join("-"),
		)
		.join(" ");

test.each([
	["a bond and a free site", "A(x[./1], y), B(y[./1])", "Ax-By", ""],
	["a site that binds its like", "A(x[./1]), A(x[./1])", "Ax-Ax", ""],
	["a chain of one kind", "A(x[./1]), A(y[./1])", "Ax-Ay", "Ax-Ay"],
	[
		"a ring of three, and what hangs on it",
		"A(x[./1], y[./2]), B(x[./1], y[./3]), C(x[./2], y[./3], z[./4]), D(x[./4])",
		"Ax-Bx Ay-Cx By-Cy Cz-Dx",
		"Ax-Bx Ay-Cx By-Cy",
	],
	[
		"one site for two partners",
		"A(x[./1]), B(x[./1], y[./2]), A(x[./2])",
		"Ax-Bx Ax-By",
		"",
	],
])(
	"each bond is drawn once, and known to close chains: %s",
	(_, rule, all, cycles) => {
		const read = agents(`${rule} @ 1`);
		const { bonds } = Contact_map_layout.make(read, sheet);
		expect(names(read, bonds)).toBe(all);
		expect(names(read, Contact_map_layout.in_cycles(bonds))).toBe(cycles);
	},
);

test("a chain leaves an agent by another site than it came by", () => {
	const read = agents(
		"A(x[./1]), B(x[./1], y[./2]), C(x[./2]) @ 1\nA(x[./1]), D(x[./1]) @ 1",
	);
	const bonds = Contact_map_layout.bonds(read);
	const next = bonds.filter((bond) =>
		Contact_map_layout.goes_on(bonds[0], bond),
	);
	expect(names(read, bonds)).toBe("Ax-Bx Ax-Dx By-Cx");
	expect(names(read, next)).toBe("By-Cx");
});

/** All numbers of a path or a place are on the sheet. */
const is_inside = (drawn: string): boolean =>
	(drawn.match(/-?[\d.]+(e-\d+)?/g) ?? []).every(
		(length) => Math.abs(Number(length)) <= 270,
	);

const ring = (count: number, sites: number): Contact_map_layout.agent[] =>
	Array.from({ length: count }, (_, agent) => ({
		name: `Agent${agent}`,
		sites: Array.from({ length: sites }, (_, site) => ({
			name: `site${site}`,
			states: [],
			partners: [{ agent: (agent + site) % count, site }],
		})),
	}));

test.each([
	["no agent", 0, 0],
	["one agent without sites", 1, 0],
	["three agents", 3, 3],
	["60 agents with 600 sites", 60, 10],
])("everything has its place: %s", (_, count, sites) => {
	const many = ring(count, sites);
	const layout = Contact_map_layout.make(many, sheet);
	expect(layout.arcs.map(({ text }) => text.text)).toEqual(
		many.map(({ name }) => name),
	);
	expect(layout.sites.length).toBe(count * sites);
	for (const { path } of [...layout.arcs, ...layout.bonds])
		expect(path).not.toContain("NaN");
	for (const { path } of layout.bonds) expect(is_inside(path)).toBe(true);
});

test("beside a ring of many, a name of 14 letters is written whole", () => {
	const [first, ...others] = ring(8, 3);
	const name = "Phosphatase-2A";
	const { arcs } = Contact_map_layout.make(
		[{ ...first, name }, ...others],
		sheet,
	);
	expect(arcs[0].text.text).toBe(name);
});

test("the states of neighbouring sites can all be read", () => {
	const many = ring(60, 4).map(({ name, sites }) => ({
		name,
		sites: sites.map((site) => ({ ...site, states: ["u", "p"] })),
	}));
	const { sites } = Contact_map_layout.make(many, sheet);
	const labels = Contact_map_layout.written_states(
		many,
		sites.slice(0, 8),
		sheet,
	);
	expect(labels.map(({ text }) => text)).toContain("site2{u p}");
	const rows = labels.map(({ y }) => y).sort((a, b) => a - b);
	for (const [i, { height }] of labels.slice(1).entries())
		expect(rows[i + 1] - rows[i]).toBeGreaterThanOrEqual(height - 1e-6);
});

test("of thousands of sites nobody could read the names", () => {
	const { arcs, sites, bonds } = Contact_map_layout.make(ring(2000, 5), sheet);
	expect([arcs.length, sites.length]).toEqual([2000, 0]);
	expect(bonds.filter(({ path }) => !is_inside(path))).toEqual([]);
});
