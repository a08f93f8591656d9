import { expect, test } from "vitest";
import { browser } from "./browser.ts";

const { open } = browser();

test("the page opens", async () => {
	const page = await open();
	expect(await page.title()).toBe("Duvov");
	expect(await page.getByRole("main").count()).toBe(1);
});
