/**
 * How long the page makes a person wait, with a model as large as people have them and with
 * one ten times that size. What the page itself works on counts, whatever else the machine
 * does: a letter or a frame waits for the longest stretch of that.
 */
import sparticuz from "@sparticuz/chromium";
import { type Browser, chromium, type Page } from "playwright-core";
import { preview } from "vite";
import { show } from "./measure.ts";
import * as Models from "./models.ts";

/** The model has ten rules and twelve lines for each type of agent. */
const model = (types: number, observables: number): string =>
	Models.cascade(types, 10 * types) +
	Array.from(
		{ length: observables },
		(_, i) => `%obs: 'K${i % types}, ${i}' |K${i % types}(b{on})|\n`,
	).join("");

type event = {
	readonly name: string;
	readonly pid: number;
	readonly tid: number;
	/** In microseconds of the thread's own time. */
	readonly tdur?: number;
	readonly args: { readonly name?: string };
};

/** The longest stretch in milliseconds for which the page serves nobody while this is done. */
async function longest_wait(
	browser: Browser,
	page: Page,
	work: () => Promise<unknown>,
): Promise<number> {
	await browser.startTracing(page, { categories: ["toplevel"] });
	await work();
	const trace = String(await browser.stopTracing());
	const events: readonly event[] = JSON.parse(trace).traceEvents;
	const thread = ({ pid, tid }: event): string => `${pid} ${tid}`;
	const of_page = new Set(
		events
			.filter(({ args }) => args.name === "CrRendererMain")
			.map((event) => thread(event)),
	);
	return events
		.filter(
			(event) => event.name.endsWith("::RunTask") && of_page.has(thread(event)),
		)
		.reduce((most, { tdur = 0 }) => Math.max(most, tdur / 1000), 0);
}

async function measure(
	browser: Browser,
	address: string,
	text: string,
): Promise<void> {
	console.log(`A model of ${text.split("\n").length} lines`);
	const page = await browser.newPage();
	await page.route("**/model.duvov", (route) => route.fulfill({ body: text }));
	const waits = async (what: string, work: () => Promise<unknown>) => {
		show(await longest_wait(browser, page, work), 0, `ms at once: ${what}`);
	};
	const seconds = async (what: string, work: () => Promise<unknown>) => {
		const start = performance.now();
		await work();
		show((performance.now() - start) / 1000, 1, `s ${what}`);
	};
	const button = (name: string) =>
		page.getByRole("button", { name, exact: true });
	const tab = (name: string) => page.getByRole("tab", { name, exact: true });
	const status = page.getByRole("status");

	await waits("opening it", async () => {
		await page.goto(`${address}?model=model.duvov`);
		await seconds("until it has been read", () =>
			status.getByText("No mistakes").waitFor({ timeout: 0 }),
		);
	});
	await page.getByRole("textbox", { name: "model.duvov" }).click();
	await waits("typing", () =>
		page.keyboard.type("// what somebody types", { delay: 50 }),
	);
	await page.keyboard.type("\n%init: 1 Nobody()\n");
	await seconds("from the last key to the mark at a mistake", () =>
		status.getByText("Nobody").waitFor({ timeout: 0 }),
	);
	await waits("scrolling", async () => {
		for (let turn = 0; turn < 20; turn++) await page.mouse.wheel(0, 900);
	});
	for (let undone = 0; undone < 3; undone++)
		await page.keyboard.press("Control+Z");
	await status.getByText("No mistakes").waitFor({ timeout: 0 });

	await page.getByLabel("Pause when").fill("[T] > 1e6");
	await waits("the first points of the plot", async () => {
		await button("Start").click();
		await page.locator(".line").first().waitFor({ state: "attached" });
	});
	await waits("the growing plot", () => page.waitForTimeout(5000));
	await waits("from tab to tab", async () => {
		for (const name of ["Editor", "Plot", "Editor", "Plot"])
			await tab(name).click();
	});
	await page.close();
}

const server = await preview({
	build: { outDir: "build/page" },
	preview: { port: 0, host: "127.0.0.1" },
});
const browser = await chromium.launch({
	executablePath: await sparticuz.executablePath(),
});
const [address = ""] = server.resolvedUrls?.local ?? [];
await measure(browser, address, model(250, 20));
await measure(browser, address, model(2500, 300));
await browser.close();
await server.close();
