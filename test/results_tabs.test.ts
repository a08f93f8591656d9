/** How a person looks at what a run leaves besides its plot, and saves it. */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import * as Flux_page from "../core/drawing/flux_page.ts";
import * as Package from "../package.json";
import { browser } from "./browser.ts";

const { open } = browser();

/**
 * The tests below count on these numbers. The repeated alarm acts at times 0 to 10, which makes 11
 * snapshots and 11 printed lines, while "half way" is printed once, at time 5. The rules build on
 * each other: `bind` makes what `pair` needs, and `pair` makes what `mark` needs.
 */
const model = `%def: "seed" "3"
%agent: Receptor(l, r, y{u p})
%agent: Ligand(r)
'bind' Ligand(r[.]), Receptor(l[.]) -> Ligand(r[1]), Receptor(l[1]) @ 0.01
'pair' Receptor(l[_], r[.]), Receptor(l[_], r[.]) -> Receptor(l[_], r[1]), Receptor(l[_], r[1]) @ 0.01
'mark' Receptor(r[_], y{u/p}) @ 1
%init: 100 Receptor()
%init: 300 Ligand()
%plot: |Ligand()|
%mod: [true] do $DIN "influences" "absolute" [true];
%mod: alarm 1 do $SNAPSHOT "mixture"; $PRINT ("at " . [T]) > "notes/times.txt"; repeat [true]
%mod: alarm 5 do $PRINT "half way";
`;

/**
 * One page with one finished run serves most tests, and they must run in the order written: each
 * finds the tabs, choices and "new" marks as the one before left them.
 */
let page: Page;

const tab = (name: string) => page.getByRole("tab", { name, exact: true });
/**
 * With a regular expression, Playwright ignores `exact`, so patterns need their own ^ and $ where
 * the whole name counts.
 */
const button = (name: string | RegExp) =>
	page.getByRole("button", { name, exact: true });
const choose = (label: string, option: string) =>
	page.getByRole("combobox", { name: label }).selectOption(option);

// The Snapshots tab is visited before there is a run, to see its empty state, and set back to
// copies for the later tests. The run then goes on with the Editor in front, so that its snapshots
// and outputs still count as new.
beforeAll(async () => {
	page = await open();
	await tab("Snapshots").click();
	await choose("Show", "model text");
	await page.getByText("There is no snapshot yet.").waitFor();
	await choose("Show", "copies");
	await tab("Editor").click();
	await page.getByRole("textbox", { name: "binding.duvov" }).fill(model);
	// The comparison is strict, so what is due at time 10 is still done before the pause.
	await page.getByLabel("Pause when").fill("[T] > 10");
	await button("Start").click();
	await page.getByText("The run has reached time 10").waitFor();
});

/**
 * Saves from whichever tab is open and gives the content of the file as text.
 */
async function saved(format: string): Promise<string> {
	await page.getByRole("combobox", { name: "Format" }).selectOption(format);
	// Waiting starts before the click and is awaited after it. A download that began before
	// anybody listened would be missed.
	const saving = page.waitForEvent("download");
	await button("Export").click();
	return (await readFile(await (await saving).path())).toString();
}

test("tabs tell what is new until somebody looks", async () => {
	const texts = () => page.getByRole("tablist", { name: "Views" }).innerText();
	expect(await texts()).toMatch(/Snapshots\s*11 new.*Outputs\s*2 new/s);
	await tab("Outputs").click();
	// Looking at Outputs removes its "new" but leaves the number. Snapshots keeps its mark, since
	// that tab was not opened.
	expect(await texts()).toMatch(/Snapshots\s*11 new.*Outputs\s*2\s/s);
});

test("a species is found by its agents, looked at, and left again", async () => {
	await tab("Snapshots").click();
	const species = page.getByRole("figure", { name: "Species" });
	await species.getByText(/^Time 10: /).waitFor();
	await button("Receptor").click();
	await species.getByText(/species with Receptor$/).waitFor();

	// The pattern takes both "1 copy" and "5 copies", as the number depends on the run.
	const pair = button(/^\d+ cop(y|ies) of 2 Ligand, 2 Receptor$/).first();
	await pair.hover();
	await page.getByRole("status").getByText("Receptor(l[1], r[2]").waitFor();
	// The key is pressed instead of a click, so the list has to work from the keyboard too.
	await pair.press("Enter");
	const agents = page.getByRole("figure", { name: "Agents of a species" });
	await expect.poll(() => agents.getByRole("button").count()).toBe(4 + 2);
	await agents
		.getByRole("button", { name: /^Ligand\(r\[l\.Receptor\]\)$/ })
		.first()
		.hover();
	// The text may begin with either agent, so the pattern leaves the order open.
	expect(await page.getByLabel("Species as model text").inputValue()).toMatch(
		/^(Receptor|Ligand)\(.*r\[\d\]/,
	);
	expect(await saved("SVG")).toContain(">Ligand</text>");
	// Escape leads back to the list, where the same button must appear again. The next test starts
	// from there.
	await page.keyboard.press("Escape");
	await pair.waitFor();
	await button("Receptor").click();
});

test("a snapshot is read as a model, and saved", async () => {
	await choose("Show", "model text");
	const text = page.getByRole("textbox", { name: "Snapshot as model text" });
	await text.getByText('"initial_time" "10"').waitFor();
	expect(await saved("DUVOV")).toContain('%def: "initial_time" "10"\n%init: ');
	expect(JSON.parse(await saved("JSON")).snapshot_time).toBe(10);
	await choose("Show", "copies");
	await choose("Snapshot", "mixture");
	// At time 0 nothing is bound yet: 100 Receptor and 300 Ligand make 400 agents of 2 species.
	await page.getByText("Time 0: 2 species, 400 agents").waitFor();
});

test("a species that fills the whole mixture does not stop the page", async () => {
	// A page of its own, which hides the shared one inside this test and is closed at the end, so
	// the finished run stays as it is for the tests below.
	const page = await open();
	const bond = (a: string, b: string) =>
		`A(${a}[.]), A(${b}[.]) -> A(${a}[1]), A(${b}[1]) @ 1\n`;
	// The snapshot is taken when no c and no a is free. There are as many b as a, so no b is free
	// either, and every one of the 6000 agents has three bonds. This makes species far too large
	// for a drawing.
	await page.getByRole("textbox", { name: "binding.duvov" }).fill(
		`%agent: A(a, b, c)\n%init: 6000 A()\n${bond("a", "b")}${bond("c", "c")}
%mod: |A(c[.])| = 0 && |A(a[.])| = 0 do $SNAPSHOT "gel"; $STOP;`,
	);
	await page.getByRole("button", { name: "Start" }).click();
	await page.getByText("has stopped the run").waitFor();
	await page.getByRole("tab", { name: "Snapshots" }).click();
	await page
		.getByRole("button", { name: /^1 copy of \d/ })
		.first()
		.click();
	await page.getByText("too many to be drawn").waitFor();
	// The way back to the list has to work even when the species was not drawn.
	await page.getByRole("button", { name: "All species" }).click();
	await page
		.getByRole("button", { name: /^1 copy of \d/ })
		.first()
		.waitFor();
	await page.close();
});

test("influences are read by pointing at a rule, in a table, and for some rules only", async () => {
	await tab("Influences of the run").click();
	await page
		.getByRole("figure")
		.getByText(/time 0 to 10/)
		.waitFor();
	// The arrow key moves from `bind` to its neighbour, so the tip has to speak of `pair`: it
	// helps `mark` and is helped by `bind`.
	await button("bind").focus();
	await page.keyboard.press("ArrowRight");
	const tip = page.getByRole("status").filter({ hasText: "is changed by" });
	expect(await tip.innerText()).toMatch(
		/^pair\s+changes\s+\+.*mark\s+is changed by\s+\+.*bind/,
	);

	await choose("Show", "table");
	const row = page.getByRole("row", { name: /× bind/ });
	// The influence of `bind` on itself shows as 0 until "of itself" is checked. Then it is
	// negative, because binding uses up the free sites that the rule needs.
	await expect.poll(() => row.innerText()).toMatch(/bind\s+0\s+\+[\d.]+\s+0/);
	await page.getByLabel("of itself").check();
	await expect.poll(() => row.innerText()).toMatch(/bind\s+−/);
	await button("Rules").click();
	await page.getByRole("checkbox", { name: /^bind/ }).uncheck();
	await page.keyboard.press("Escape");
	expect(await row.count()).toBe(0);
	// Hiding `bind` changes only what is shown. The saved file still has four entries, one more
	// than the model has rules.
	expect(JSON.parse(await saved("JSON")).din_rules.length).toBe(4);
});

test("printed files are read and saved whole, and so is the log", async () => {
	await tab("Outputs").click();
	const lines = page.getByRole("log");
	// The text is polled, because the lines may appear some time after the tab opens.
	await expect
		.poll(() => lines.innerText())
		.toMatch(/^at 0\.\nat 1\.\n.*at 10\.$/s);
	expect(await saved("TXT")).toMatch(/^at 0\.\n.*at 10\.\n$/s);
	await choose("File", "log");
	await expect.poll(() => lines.innerText()).toMatch(/half way/);
});

test("About tells the version, and under which licences the libraries are", async () => {
	await tab("About").click();
	await page.getByText(`Version ${Package.version}`).waitFor();
	const licences = page.getByRole("link", { name: "these licences" });
	// The property `href` gives the full address, also where the attribute is relative, and the
	// request below needs one.
	const address = await licences.evaluate(
		(link: HTMLAnchorElement) => link.href,
	);
	expect(await (await page.request.get(address)).text()).toContain("## preact");
});

test("a page with influences needs nothing but itself", async () => {
	const parts: string[] = [];
	Flux_page.print_html_din(
		{
			din_kind: "RELATIVE",
			din_start: 0,
			din_end: 1,
			din_rules: ["Interventions", "a </script> b", "c"],
			din_hits: Int32Array.of(0, 1, 1),
			din_fluxs: Float64Array.of(0, 0, 0, 0, 0, 2.5, 0, -1, 0),
		},
		(part) => parts.push(part),
	);
	const other = await page.context().newPage();
	// The network is off before the content is set, so a script or style that the page had to
	// fetch would fail to load.
	await other.context().setOffline(true);
	await other.setContent(parts.join(""));
	await other.getByRole("button", { name: "a </script> b" }).waitFor();
	await other.getByText("+2.5", { exact: true }).waitFor();
	// The setting belongs to the context, which the shared page uses as well, so it is taken back.
	await other.context().setOffline(false);
});
