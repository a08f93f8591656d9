/** Chains of agents that can grow without end, as a person reads them. */
import { expect, test } from "vitest";
import * as Chains from "../core/drawing/chains.ts";
import { analyser } from "./analyser.ts";
import { browser } from "./browser.ts";

// Reading starts at one agent and goes round: in the ring, `l.A – r.C` enters C by r, `l.C – u.B`
// leaves it by l and enters B by u, and `t.B – r.A` comes back to A. The same ring read the other
// way round isn't expected as a second entry.
test.each([
	["none", "A(l[./1]), B(t[./1]) @ 1", []],
	["of one kind", "A(r[./1]), A(l[./1]) @ 1", ["A: l.A – r.A"]],
	[
		"a ring, from bond to bond",
		"A(r[./1]), B(t[./1]) @ 1\nB(u[./1]), C(l[./1]) @ 1\nC(r[./1]), A(l[./1]) @ 1",
		["A, C, B: l.A – r.C, l.C – u.B, t.B – r.A"],
	],
	[
		"two that have no agent in common",
		"A(r[./1]), A(l[./1]) @ 1\nC(r[./1]), C(r[./1]) @ 1\nC(l[./1]), C(l[./1]) @ 1",
		["A: l.A – r.A", "C: l.C – l.C, r.C – r.C"],
	],
])("each chain is told once: %s", (_, rules, expected) => {
	const chains = Chains.make(
		analyser(
			`%agent: A(r, l)\n%agent: B(u, t)\n%agent: C(l, r)\n%init: 1 A(), B(), C()\n${rules}`,
		).get_polymers("medium", "low"),
	);
	expect(
		chains.map(
			({ agents, bonds }) => `${agents.join(", ")}: ${bonds.join(", ")}`,
		),
	).toEqual(expected);
});

const { open } = browser();

test("who chooses an accuracy sees more chains, or that there is none", async () => {
	const page = await open();
	await page
		.getByRole("textbox", { name: "binding.duvov" })
		.fill(
			"%agent: A(l, r)\n%init: 9 A()\nA(l[.], r[./1]), A(l[./1], r[.]) @ 1\n",
		);
	await page.getByRole("tab", { name: "Polymers" }).click();
	await page.getByText("No chain of agents can grow without end").waitFor();
	// Both agents of the rule need their other site free, so no A is ever bound twice and no chain
	// grows. The low accuracy doesn't notice that and still tells one.
	await page.getByRole("combobox", { name: "of chains" }).selectOption("low");
	await page.getByText("l.A – r.A").waitFor();
});
