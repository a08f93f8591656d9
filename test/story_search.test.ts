/** The window, the run and the story compressor work together. */
import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";
import { browser } from "./browser.ts";

const { open } = browser();

test("the window shows why the gene of the example has opened", async () => {
	const page = await open();
	const text = await readFile("examples/signal.duvov", "utf8");
	await page.getByRole("textbox", { name: "binding.duvov" }).fill(text);
	await page.getByRole("tab", { name: "Stories" }).click();
	// This has to be ticked before the start, as it counts for the next run only, and the search
	// needs the trace.
	await page.getByLabel("Keep the trace of the next run").check();
	await page.getByLabel("Pause when").fill("[T] > 5000");
	await page.getByRole("button", { name: "Start", exact: true }).click();
	// The run is expected to end by the model's own intervention, so the pause condition is no
	// more than a late limit.
	await page.getByText("An intervention of the model has stopped").waitFor();
	await page.getByRole("tab", { name: "Stories" }).click();
	await page.getByRole("button", { name: "Find stories" }).click();
	const story = page.getByRole("figure", { name: "Story" });
	await story.getByText("12 events. Observed at time").waitFor();
	// One button for each rule means that the story has no detours in which a rule is applied
	// twice. The exact match keeps "open" from being found inside a longer name.
	for (const rule of ["catch", "strain", "hand on", "land", "open"])
		expect(
			await story.getByRole("button", { name: rule, exact: true }).count(),
		).toBe(1);
});

// 'on' and 'again' do the same under two names, so a past in which an agent was switched on three
// times comes in 2 * 2 * 2 = 8 variants. That is how a tiny model yields hundreds of stories.
test("of many stories, each is drawn once somebody looks at it", async () => {
	const page = await open();
	await page
		.getByRole("textbox", { name: "binding.duvov" })
		.fill(`%agent: A(x{u p})
			%init: 50 A()
			'on' A(x{u/p}) @ 1
			'again' A(x{u/p}) @ 1
			'off' A(x{p/u}) @ 1
			%mod: [true] do $TRACK A(x{p}) [true];`);
	await page.getByRole("tab", { name: "Stories" }).click();
	await page.getByLabel("Keep the trace of the next run").check();
	await page.getByLabel("Pause when").fill("[E] > 1500");
	await page.getByRole("button", { name: "Start", exact: true }).click();
	await page.getByRole("button", { name: "Continue" }).waitFor();
	await page.getByRole("tab", { name: "Stories" }).click();
	await page.getByRole("button", { name: "Find stories" }).click();
	const story = page.getByRole("figure", { name: "Story" });
	// The shortest story has an initial agent, one rule and the observation, and many observations
	// share it.
	await story.getByText(/^3 events\. Observed \d+ times, first at/).waitFor();
	await page.getByText(/stories from \d+ observations/).waitFor();
	// The text awaited next can come only from the newly chosen story: it was observed once,
	// whereas the first was observed many times.
	await page.getByRole("combobox", { name: "Story" }).selectOption("300");
	await story.getByText(/ events\. Observed at time/).waitFor();
});
