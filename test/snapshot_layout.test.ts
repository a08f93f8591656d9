/** How a snapshot is read for people, and where its species and agents stand on the sheet. */
import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Curve from "../core/drawing/curve.ts";
import type * as Frame from "../core/drawing/frame.ts";
import * as Mixture from "../core/drawing/mixture.ts";
import type * as Sheet from "../core/drawing/sheet.ts";
import * as Snapshot_layout from "../core/drawing/snapshot_layout.ts";
import * as Species_layout from "../core/drawing/species_layout.ts";
import * as Data from "../core/simulation/data.ts";
import * as Models from "./models.ts";
import { all, run } from "./run.ts";

/**
 * Every character is 7 wide, so the layouts do not depend on a font.
 */
const sheet: Sheet.t = {
	width: 1000,
	height: 500,
	em: 13,
	width_of: (text) => 7 * text.length,
};

/** The mixture that the model begins with. */
async function mixture(model: string): Promise<Mixture.t> {
	// The condition holds from the start, so the snapshot is taken before the model's own rules
	// can change the mixture. It then passes through JSON, as a stored one would.
	const text = `${model}\n%mod: [true] do $SNAPSHOT; $STOP;`;
	const [{ snapshot }] = all(await run(text), "Snapshot");
	return Mixture.read(JsonUtil.string_of_write(snapshot, Data.snapshot_codec));
}

/** Species of one agent each, with so many copies. */
const small_ones = (copies: readonly number[]): Mixture.t =>
	Mixture.read(
		JSON.stringify({
			snapshot_event: 7,
			snapshot_time: 2.5,
			snapshot_agents: copies.map((copies, i) => [
				copies,
				[[{ node_type: `Agent ${i}`, node_sites: [] }]],
			]),
			snapshot_tokens: [],
		}),
	);

test("a snapshot keeps all that it says, however it is read", async () => {
	const text = `${Models.tokens} %agent: M(c{=0/+=9}, s{u p}) %init: 3 M(c{=4}) %mod: [E] = 20 do $SNAPSHOT;`;
	const [{ snapshot }] = all(await run(text), "Snapshot");
	const json = JsonUtil.string_of_write(snapshot, Data.snapshot_codec);
	// Both snapshots go through the same printer, so they are compared by all that it writes,
	// including the counter and the states.
	const written = (snapshot: Data.snapshot): string => {
		const lines: string[] = [];
		Data.print_snapshot(snapshot, (line) => lines.push(line));
		return lines.join("");
	};
	expect(written(Mixture.snapshot(Mixture.read(json)))).toBe(written(snapshot));
});

/**
 * Boxes that merely touch count as apart: one from 0 to 10 and one that begins at 10 do not
 * overlap.
 */
const are_apart = (a: Frame.box, b: Frame.box): boolean =>
	a.x + a.width <= b.x ||
	b.x + b.width <= a.x ||
	a.y + a.height <= b.y ||
	b.y + b.height <= a.y;

const expect_apart = (boxes: readonly Frame.box[]): void =>
	boxes.forEach((box, i) => {
		// Comparing with earlier boxes alone takes each pair once and spares a box from meeting
		// itself. A failure lists the boxes that are in the way.
		expect(boxes.slice(0, i).filter((other) => !are_apart(box, other))).toEqual(
			[],
		);
	});

test.each([
	["three", [100, 20, 1]],
	["a few among many", [5000, 300, ...new Array(3000).fill(1)]],
	["20 000 alike", new Array(20_000).fill(2)],
])("%s species: each has a place that can be pointed at", (_, copies) => {
	const sorted = Snapshot_layout.sorted(small_ones(copies), "copies");
	const found: Mixture.species[] = [];
	let skipped = 0;
	// Pages are opened one after another, as a reader would do it. Each must show at least one
	// species in a cell of its own, or `skipped` would stand still. With fewer than 2500 cells a
	// page, 20,000 species take nine pages or more.
	while (skipped < sorted.length) {
		const cells = Snapshot_layout.make(
			sorted,
			{ measure: "copies", skipped },
			sheet,
		);
		expect(cells.length).toBeLessThan(2500);
		// The comparison of all pairs grows with the square of the number of cells, so it is kept
		// to small pages.
		if (cells.length < 100) expect_apart(cells);
		const sides = cells.flatMap(({ width, height }) => [width, height]);
		expect(Math.min(...sides)).toBeGreaterThan(3);
		// The last one stands for all that are too small, and opens them.
		const singles = cells.filter(({ species }) => species.length === 1);
		found.push(...singles.map(({ species }) => species[0]));
		// Species in the shared cell are not counted as skipped, so that the next page begins with
		// them.
		skipped += singles.length;
	}
	// The set compares species by identity, so one shown twice in place of another would leave it
	// too small.
	expect(new Set(found).size).toBe(copies.length);
});

test("the size of a cell goes by copies or by agents", async () => {
	// Eight single agents and two complexes of four: by copies the shares are 8 to 2, by agents 8
	// to 8.
	const polymer = await mixture(
		`%agent: A(x) %agent: B(x, y) %init: 8 A() %init: 2 A(x[1]), B(x[1], y[2]), B(y[2], x[3]), A(x[3])`,
	);
	const names = (measure: Snapshot_layout.measure) => {
		const sorted = Snapshot_layout.sorted(polymer, measure);
		return Snapshot_layout.make(sorted, { measure, skipped: 0 }, sheet).map(
			({ name, title, width, height }) => [
				name,
				title,
				Math.round((100 * width * height) / (sheet.width * sheet.height)),
			],
		);
	};
	expect(names("copies")).toEqual([
		["8 copies of A", "8 × A(x[.])", 80],
		["2 copies of 2 A, 2 B", "2 copies", 20],
	]);
	expect(names("agents").map(([, , share]) => share)).toEqual([50, 50]);
	// Both species contain A, but just one has B as well. The names appear in the order of the
	// set, not sorted.
	const title = Snapshot_layout.title(polymer, 0, new Set(["B", "A"]));
	expect(title).toBe("Time 0: 2 species, 16 agents, 1 species with B and A");
});

test.each([
	[0, 10, 5, "M 0 0 Q 5 5 10 0"],
	[10, 0, 5, "M 10 0 Q 5 -5 0 0"],
	[0, 10, 0, "M 0 0 Q 5 0 10 0"],
	[3, 3, 5, "M 3 0 Q 3 0 3 0"],
])("from %i to %i, a line bends by %i to the right", (from, to, by, path) => {
	// The control point lies beside the middle of the line. As y grows downwards, the right of a
	// line from 0 to 10 is at y = 5, and on the way back at y = -5. Two equal points have no
	// direction, so there the control point has to stay on them instead of becoming NaN.
	expect(Curve.bent({ x: from, y: 0 }, { x: to, y: 0 }, by)).toBe(path);
});

const beads = (count: number, sites: (bead: number) => string): string =>
	Array.from({ length: count }, (_, i) => `Bead(${sites(i)})`).join(", ");

// Neighbours share a bond number. In the chain, bead 0 has `a[.]` because 0 is falsy, and its b
// carries 1, as does the a of bead 1. In the ring, the remainder gives the last bead `b[1]`, which
// leads back to bead 0.
test.each([
	["one agent", 1, "%agent: A(long_name{yes no}, b, c) %init: 1 A()"],
	["without sites", 1, "%agent: Nothing() %init: 1 Nothing()"],
	[
		"a chain",
		40,
		`%agent: Bead(a, b, s{u p}) %init: 1 ${beads(40, (i) => `a[${i || "."}], b[${i === 39 ? "." : i + 1}]`)}`,
	],
	[
		"a ring",
		12,
		`%agent: Bead(a, b) %init: 1 ${beads(12, (i) => `a[${i + 1}], b[${((i + 1) % 12) + 1}]`)}`,
	],
	[
		"a star",
		9,
		`%agent: Hub(${"abcdefgh".split("").join(", ")}) %agent: Bead(a) %init: 1 Hub(${[..."abcdefgh"].map((site, i) => `${site}[${i + 1}]`).join(", ")}), ${beads(8, (i) => `a[${i + 1}]`)}`,
	],
	["bound to itself", 1, "%agent: A(x, y, z) %init: 1 A(x[1], y[1])"],
])("%s: no text covers another one", async (_, size, model) => {
	const [species] = (await mixture(model)).species;
	const { agents, bonds, box, site_height } = Species_layout.make(
		Mixture.complex(species),
		sheet,
	);
	expect(agents.length).toBe(size);
	const sites = agents.flatMap(({ sites }) => sites);
	const bound = Mixture.complex(species)
		.flat()
		.flatMap((agent) => agent?.node_sites ?? [])
		.filter(
			({ site_type }) =>
				site_type.kind === "Port" &&
				site_type.port.port_links.kind === "Links" &&
				site_type.port.port_links.targets.length > 0,
		);
	// Every bond has two ends, even one within a single agent: the chain of 40 beads has 39 bonds
	// and 78 bound sites.
	expect(2 * bonds.length).toBe(bound.length);
	// Positions of texts are their middles, while `are_apart` expects the upper left corner.
	const around = (x: number, y: number, width: number): Frame.box => ({
		x: x - width / 2,
		y: y - site_height / 2,
		width,
		height: site_height,
	});
	const texts = [
		...sites.map(({ x, y, width }) => around(x, y, width)),
		...agents.map(({ x, y, name }) => around(x, y, sheet.width_of(name))),
	];
	expect_apart(texts);
	for (const text of texts) {
		expect(text.x).toBeGreaterThanOrEqual(box.x);
		expect(text.y + text.height).toBeLessThanOrEqual(box.y + box.height);
	}
});
