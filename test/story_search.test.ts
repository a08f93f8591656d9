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
	await page.getByLabel("Keep the trace of the next run").check();
	await page.getByLabel("Pause when").fill("[T] > 5000");
	await page.getByRole("button", { name: "Start", exact: true }).click();
	await page.getByText("An intervention of the model has stopped").waitFor();
	await page.getByRole("tab", { name: "Stories" }).click();
	await page.getByRole("button", { name: "Find stories" }).click();
	const story = page.getByRole("figure", { name: "Story" });
	await story.getByText("12 events. Observed at time").waitFor();
	for (const rule of ["catch", "strain", "hand on", "land", "open"])
		expect(
			await story.getByRole("button", { name: rule, exact: true }).count(),
		).toBe(1);
});
