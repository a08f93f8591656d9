/** How a person looks at the plot of a run, and saves it. */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { browser } from "./browser.ts";

const { open } = browser();

/**
 * All tests look at this one page, so what one of them sets is still there for the next. Tests
 * that change the window of points empty the field again.
 */
let page: Page;

beforeAll(async () => {
	page = await open();
	await page.getByRole("button", { name: "Start" }).click();
	// The run must be over before any test starts, since they count its points and compare
	// pictures of it.
	await page.getByText("The run has reached time 100").waitFor();
});

const drawing = () => page.getByRole("figure");

/** The texts of the drawing: numbers at the axes, their title, names of curves. */
const texts = async (): Promise<readonly string[]> =>
	drawing()
		.locator("text")
		.evaluateAll((texts) =>
			texts.map((text) => text.lastChild?.textContent ?? ""),
		);

/**
 * The name of the figure tells its window, so waiting for it also waits until the drawing has
 * changed.
 */
const between = (from: number, to: number) =>
	page.getByRole("figure", { name: `Plot between t = ${from} and t = ${to}` });

async function saved(format: string): Promise<Buffer> {
	await page.getByRole("combobox", { name: "Format" }).selectOption(format);
	// The wait is set up before the click and awaited after it; otherwise a quick download could
	// be over before anyone listens.
	const saving = page.waitForEvent("download");
	await page.getByRole("button", { name: "Export" }).click();
	const download = await saving;
	expect(download.suggestedFilename()).toBe(`plot.${format.toLowerCase()}`);
	return readFile(await download.path());
}

test("it shows the whole run, and each curve by its name", async () => {
	await between(0, 100).waitFor();
	const shown = ["0", "100", "time", "pairs", "free A"];
	expect(await texts()).toEqual(expect.arrayContaining(shown));
});

test("a picture of it looks like the page", async () => {
	const on_page = await drawing().screenshot();
	const pictures = [on_page, await saved("PNG"), await saved("SVG")];
	const types = ["image/png", "image/png", "image/svg+xml"];
	const sources = pictures.map(
		(picture, i) => `data:${types[i]};base64,${picture.toString("base64")}`,
	);
	// The function runs in the page and can't see variables of the test, so the pictures are
	// passed as data URLs.
	const differences = await page.evaluate(async (sources) => {
		const pixels = sources.map(async (source) => {
			const image = new Image();
			image.src = source;
			await image.decode();
			const { width, height } = image;
			// Drawing each picture on a canvas gives its pixels as four bytes each, whatever its
			// format was.
			const pen = new OffscreenCanvas(width, height).getContext("2d");
			pen?.drawImage(image, 0, 0);
			return pen?.getImageData(0, 0, width, height).data ?? [];
		});
		const [on_page, ...saved] = await Promise.all(pixels);
		return saved.map((picture) => {
			let different = 0;
			// Edges may be smoothed differently, so a byte counts as different only beyond 40 of
			// 255, and fewer than one in a thousand may be.
			for (let i = 0; i < on_page.length; i++)
				if (Math.abs(on_page[i] - picture[i]) > 40) different++;
			return different / on_page.length;
		});
	}, sources);
	for (const difference of differences) expect(difference).toBeLessThan(0.001);
});

test("its points are saved as tables, all of them", async () => {
	await page.getByLabel("Points").fill("5");
	const lines = (await saved("CSV")).toString().trim().split("\n");
	// One header and the points at times 0 to 100 make 1 + 101 lines, although a window of 5
	// points was asked for.
	expect(lines.length).toBe(102);
	expect(lines[0]).toBe("time,pairs,free A");
	expect((await saved("TSV")).toString()).toContain("time\tpairs\t");
	expect(JSON.parse((await saved("JSON")).toString()).series.length).toBe(101);
	await page.getByLabel("Points").fill("");
});

test("a window of points can be anywhere in the run", async () => {
	const points = page.getByLabel("Points");
	await points.fill("20");
	await points.press("Enter");
	await between(81, 100).waitFor();
	await page.getByLabel("from").fill("10");
	// Both ends belong to the window, so 20 points from 10 on end at 29.
	await between(10, 29).waitFor();
	await points.fill("-3");
	await points.press("Enter");
	// A negative number is refused, and the field goes back to the last one that held.
	expect(await points.inputValue()).toBe("20");
	await points.fill("");
	// An empty field means the whole run again.
	await points.press("Enter");
	await between(0, 100).waitFor();
});

test("a curve is a line, marks, both or hidden, and stays so in the picture", async () => {
	const name = drawing().getByRole("button", { name: "pairs" });
	await name.focus();
	// Each press goes one look further, starting from the plain line. After hidden comes the line
	// again, which the click below brings back.
	for (const look of ["marks", "a line with marks", "hidden"]) {
		await page.keyboard.press("Enter");
		// The title changes some time after the key is pressed, so it is asked for repeatedly.
		await expect
			.poll(() => name.locator("title").textContent())
			.toContain(`pairs: ${look}`);
	}
	expect((await saved("SVG")).toString()).not.toContain("pairs");
	await name.click();
	expect((await saved("SVG")).toString()).toContain("pairs");
});

test("an observable goes across, and either axis is logarithmic", async () => {
	await page.getByLabel("Across").selectOption("pairs");
	expect(await texts()).toEqual(expect.arrayContaining(["pairs", "free A"]));
	expect(await texts()).toContain("0");
	await page.getByLabel("log x").check();
	await page.getByLabel("log y").check();
	// A logarithmic axis has no place for 0, so neither axis may show it now.
	expect(await texts()).not.toContain("0");
});
