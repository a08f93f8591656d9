/** What a person reads beside the editor about the model that they write. */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { browser } from "./browser.ts";

/**
 * Called at the top level because it registers hooks: the page opened below needs the browser and
 * the address that they set up.
 */
const { open } = browser();

const declared = `%agent: Receptor(l, r, y{u p})
%agent: Ligand(r)
%agent: Kinase(s)
%init: 100 Receptor()
%init: 300 Ligand()
`;
/**
 * Kinase has no initial agents and no rule makes any, so 'never' can't apply. Tests below tell the
 * accuracies apart by it.
 */
const model = `${declared}'bind' Ligand(r[./1]), Receptor(l[./1]) @ 0.01
'pair' Receptor(r[./1]), Receptor(r[./1]) @ 0.01
'never' Kinase(s[./1]), Receptor(y[./1]) @ 1
`;

/**
 * All tests work on this one page, and each begins with the text and the settings that the one
 * before has left.
 */
let page: Page;

beforeAll(async () => {
	page = await open();
	// write is defined further down, which is fine as this callback runs only after the module has
	// been read.
	await write(model);
	await agent("Receptor").waitFor();
});

const write = (text: string) =>
	page.getByRole("textbox", { name: "binding.duvov" }).fill(text);
const map = () => page.getByRole("figure", { name: "What can bind to what" });
/**
 * Without exact, "Receptor" would also match the buttons of its sites, such as "y.Receptor".
 */
const agent = (name: string) =>
	map().getByRole("button", { name, exact: true });
const tip = () => page.locator("figure").getByRole("status");

test("pointing at a kind of agent tells what its sites can bind to", async () => {
	expect(await agent("Kinase").count()).toBe(0);
	await agent("Receptor").getByText("Receptor").hover();
	// The tip needs some time to follow the pointer. Receptors start with y in u and no possible
	// rule changes it, so p is not listed.
	await expect
		.poll(() => tip().innerText())
		.toMatch(/^Receptor\s+l\[r\.Ligand\]\s+r\[r\.Receptor\]\s+y\{u\}$/);
	// Right and left again lead back to Ligand, whose only partner is l of Receptor.
	await agent("Ligand").focus();
	await page.keyboard.press("ArrowRight");
	await page.keyboard.press("ArrowLeft");
	await tip().getByText("r[l.Receptor]").waitFor();
});

test("a click on a site writes its states beside it, until the next click", async () => {
	const site = agent("y.Receptor");
	// The tip can contain y{u} as well, so only text elements of the drawing count.
	const states = map().getByText("y{u}").and(page.locator("text"));
	await site.getByText("y").click();
	await states.waitFor();
	expect(await site.getAttribute("aria-pressed")).toBe("true");
	await site.press("Enter");
	await states.waitFor({ state: "detached" });
});

// The accuracy is set back to medium at the end, as the tests that follow expect.
test("a low accuracy shows what the rules name, whether it can happen or not", async () => {
	const accuracy = page.getByRole("combobox", { name: "Accuracy" });
	await accuracy.selectOption("low");
	await agent("Kinase").waitFor();
	await accuracy.selectOption("medium");
	await agent("Kinase").waitFor({ state: "detached" });
});

test("chains are followed from bond to bond", async () => {
	await page.getByLabel("Find cycles").check();
	// A ligand has the single site r, so the longest chain is Ligand, Receptor, Receptor, Ligand,
	// and it ends on both sides.
	await page.getByText("No chain of bonds can close").waitFor();
	await agent("r.Ligand – l.Receptor").press("Enter");
	await page.keyboard.press("ArrowRight");
	await tip().getByText("r.Receptor – r.Receptor").waitFor();
	// The arrow key moves the focus and the tip to the next bond, while the chosen one stays
	// pressed.
	expect(
		await agent("r.Ligand – l.Receptor").getAttribute("aria-pressed"),
	).toBe("true");
	await page.getByLabel("Find cycles").uncheck();
});

test("while the text has mistakes, the last map stays and says so", async () => {
	const title = page.getByText("From the last model without mistakes");
	// The quote is never closed, so this text has no model and the map of the previous one is
	// kept.
	await write(`${model}'half`);
	await title.waitFor();
	await agent("Receptor").waitFor();
	await write(`${declared}%init: 1 Kinase()`);
	await agent("Kinase").waitFor();
	// count doesn't wait, so it is asked only after Kinase has appeared and the new map is certain
	// to be there.
	expect(await title.count()).toBe(0);
});

test("the map is saved as it looks", async () => {
	await page.getByRole("button", { name: "Export…" }).click();
	// Waiting begins before the click, or a quick download could be missed.
	const saving = page.waitForEvent("download");
	await page.getByRole("button", { name: "Export", exact: true }).click();
	const text = await readFile(await (await saving).path(), "utf8");
	expect(text).toMatch(/>Ligand<\/text>/);
	await page.keyboard.press("Escape");
});

test("the editor takes the full width, and gives it back", async () => {
	const wide = page.getByRole("button", { name: "Full width" });
	await wide.click();
	expect(await map().count()).toBe(0);
	await page.getByRole("tab", { name: "Plot" }).click();
	await page.getByRole("tab", { name: "Editor" }).click();
	// Going to another tab and back must not end the full width.
	expect(await map().count()).toBe(0);
	await wide.click();
	// Kinase is in the map because of the text written two tests earlier.
	await agent("Kinase").waitFor();
});
