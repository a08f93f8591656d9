/** The built page in a real browser, for tests that do what a person does. */
import sparticuz from "@sparticuz/chromium";
import { type BrowserContext, chromium, type Page } from "playwright-core";
import { preview } from "vite";
import { afterAll, beforeAll } from "vitest";

/**
 * One browser for all tests of a file. Each call opens the page anew, with an empty
 * storage unless it is given the one of an earlier page.
 */
export function browser(): {
	readonly open: (address?: string, known?: BrowserContext) => Promise<Page>;
} {
	let close = async (): Promise<void> => {};
	let context: () => Promise<BrowserContext>;
	let origin = "";
	beforeAll(async () => {
		const server = await preview({
			logLevel: "warn",
			build: { outDir: "build/page" },
			preview: { port: 0, host: "127.0.0.1" },
		});
		origin = server.resolvedUrls?.local[0] ?? "";
		const started = await chromium.launch({
			executablePath: await sparticuz.executablePath(),
		});
		context = () =>
			started.newContext({ viewport: { width: 1024, height: 768 } });
		close = async () => {
			await started.close();
			await server.close();
		};
	});
	afterAll(() => close());
	return {
		open: async (address = "", known) => {
			const page = await (known ?? (await context())).newPage();
			page.on("pageerror", (error) => {
				throw error;
			});
			await page.goto(origin + address);
			return page;
		},
	};
}
