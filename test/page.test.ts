/*
 * Drives the page in a real browser as a user would, with controls found by their role and visible
 * name. Each test opens a page of its own and shares no state with the others. The page works in
 * the background, so tests wait for a text or control to appear, or poll, before they go on; a
 * plain `expect` on a value looks only once and suits what must hold already. Runs that have to
 * last get a pause condition that is far out of reach.
 */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { browser } from "./browser.ts";

/**
 * `open` gives a new page and takes an optional query for its address.
 */
const { open } = browser();

/**
 * Without `exact` a name also matches as part of a longer one: "Close" would find "Close default"
 * too, and a click on several matches fails.
 */
const button = (page: Page, name: string) =>
	page.getByRole("button", { name, exact: true });
const tab = (page: Page, name: string) =>
	page.getByRole("tab", { name, exact: true });
/**
 * The texts are read at once, without waiting, so a caller polls where the change may take a
 * moment.
 */
const selected_tabs = (page: Page, list: string) =>
	page
		.getByRole("tablist", { name: list })
		.getByRole("tab", { selected: true })
		.allInnerTexts();
/**
 * A click on a message moves the selection to the place it speaks of, and this is how the tests
 * see where it led.
 */
const expect_selection = (page: Page, text: string) =>
	expect.poll(() => page.evaluate(() => String(getSelection()))).toBe(text);

/** It goes on until somebody stops it. */
const endless =
	"%agent: A(x{u p})\n'flip' A(x{u/p}) @ 1\n'flop' A(x{p/u}) @ 1\n%init: 9 A()";

/** Opens a project with a name, and types its model. */
async function new_project(
	page: Page,
	name: string,
	model: string,
): Promise<void> {
	await button(page, "New project").click();
	// The keys go to whatever has the focus, so the click before must have put it into the field
	// for the name.
	await page.keyboard.type(name);
	await page.keyboard.press("Enter");
	await page.getByRole("textbox", { name: `${name}.duvov` }).fill(model);
}

test("a run is started, paused, changed, continued and stopped", async () => {
	const page = await open();
	// Left alone, a run pauses at time 100. This keeps it going until the test stops it.
	await page.getByLabel("Pause when").fill("[T] > 1e9");
	await button(page, "Start").click();
	await expect.poll(() => selected_tabs(page, "Views")).toEqual(["Plot"]);
	// The same place on the page goes on and off, for the keyboard as for the mouse.
	await button(page, "Pause").waitFor();
	// Enter reaches the button that was clicked as Start, provided that it kept the focus while it
	// turned into Pause.
	await page.keyboard.press("Enter");

	const intervention = page.getByLabel("Intervention");
	const status = page.getByRole("status");
	// No such agent is declared. The message in the status line is itself a button, and it leads
	// to the name inside the intervention.
	await intervention.fill("$ADD 50 Nobody()");
	await button(page, "Apply").click();
	await status.getByRole("button").click();
	await expect_selection(page, "Nobody");
	await intervention.fill("$ADD 50 A()");
	await button(page, "Apply").click();
	await status.getByText("Done: $ADD 50 A()").waitFor();

	await button(page, "Continue").click();
	// There is no waiting for the field to change: it has to be disabled as soon as the run goes
	// on.
	expect(await intervention.isDisabled()).toBe(true);
	await button(page, "Stop").click();
	await page.getByText("You have stopped the run.").waitFor();
	// Again the focus has to stay in place: Enter on what was Stop starts a new run.
	await page.keyboard.press("Enter");
	await button(page, "Pause").waitFor();
});

test("a model with mistakes does not start, and a click on each leads to it", async () => {
	const page = await open();
	await new_project(
		page,
		"wrong",
		"%agent: A(x)\n%init: 1 B()\n%init: 1 A(y)\n%init: 1 C()",
	);
	await button(page, "Start").click();
	const messages = page.getByRole("status");
	await messages.getByRole("button", { name: "wrong.duvov 2:10" }).waitFor();
	await expect_selection(page, "B");

	// Going back from the first of the three messages leads round to the last, the one about C.
	await button(page, "Previous message").click();
	await messages.getByRole("button").click();
	await expect_selection(page, "C");
	await button(page, "3 of 3").click();
	await page
		.getByRole("dialog", { name: "All messages" })
		.getByRole("button", { name: "wrong.duvov 3:12" })
		.click();
	await expect_selection(page, "y");
	// Choosing a message must have closed the dialog already, as `count` doesn't wait.
	expect(await page.getByRole("dialog").count()).toBe(0);
	expect(await selected_tabs(page, "Views")).toEqual(["Editor"]);
});

test("projects run side by side, and none is closed with text that was never saved", async () => {
	const page = await open();
	// The tags and the entity must show up letter by letter in the tab and not be read as markup.
	const name = "<b>&amp;</b> a name that is much longer than any tab";
	await new_project(page, name, endless);
	expect(await selected_tabs(page, "Projects")).toEqual([name]);
	await page.getByLabel("Pause when").fill("[T] > 1e9");
	await button(page, "Start").click();
	await button(page, "Pause").waitFor();

	// The arrow key selects the neighbouring tab. The first project goes on running while the
	// second runs to its own pause at time 100.
	await tab(page, name).press("ArrowRight");
	expect(await selected_tabs(page, "Projects")).toEqual(["default"]);
	await button(page, "Start").click();
	await page.getByText("The run has reached time 100.").waitFor();
	await tab(page, "default").press("Home");

	await button(page, `Close ${name}`).click();
	await button(page, "Cancel").click();
	// After Cancel the project is still there and its run hasn't stopped, or the button would say
	// Continue.
	await button(page, "Pause").waitFor();
	await button(page, `Close ${name}`).click();
	await button(page, "Close without saving").click();
	// A run that goes on is worth a question, too.
	await page.getByLabel("Pause when").fill("[T] > 1e9");
	await button(page, "Continue").click();
	await button(page, "Close default").click();
	await page.getByText("Its run would end").waitFor();
	await button(page, "Close").click();
	await page.getByText("No project is open.").waitFor();
	expect(await page.getByRole("tab").count()).toBe(0);
});

test("a project that is closed with the Enter key is saved", async () => {
	const page = await open();
	await new_project(page, "typed", endless);
	await button(page, "Close typed").click();
	// The wait begins before the key is pressed and is awaited only afterwards; otherwise the
	// download could start before anyone listens for it.
	const saved = page.waitForEvent("download");
	await page.keyboard.press("Enter");
	expect((await saved).suggestedFilename()).toBe("typed.duvov");
	await tab(page, "typed").waitFor({ state: "detached" });
});

test("preferences hold once they are set, and for new projects once they are saved", async () => {
	const page = await open();
	const dialog = page.getByRole("dialog", { name: "Preferences" });
	const seed = dialog.getByLabel("Seed");
	// Opens the dialog, tries a wrong seed and then a right one, and leaves with the given key.
	// The field has to be empty at the start, so the second call also proves that Escape in the
	// first dropped the 42.
	const set_seed = async (key: string): Promise<void> => {
		await button(page, "Preferences").click();
		expect(await seed.inputValue()).toBe("");
		// What is no seed isn't dropped behind one's back.
		await seed.fill("1.5");
		// Enter would normally accept and close the dialog, but with 1.5 as a seed it has to stay
		// open.
		await page.keyboard.press("Enter");
		expect(await dialog.isVisible()).toBe(true);
		await seed.fill("42");
		await page.keyboard.press(key);
		await dialog.waitFor({ state: "detached" });
	};
	await set_seed("Escape");
	await set_seed("Enter");
	await button(page, "Start").click();
	await page.getByText("productive").click();
	await page.getByText("Seed 42").waitFor();

	await button(page, "Preferences").click();
	await button(page, "Larger").click();
	await button(page, "Save as default").click();
	// Loading the page again throws away all that it held in memory, so the seed and the size
	// found afterwards come from the saved defaults.
	await page.reload();
	await new_project(page, "next", "");
	await button(page, "Preferences").click();
	expect(await seed.inputValue()).toBe("42");
	await dialog.getByText("114 %").waitFor();
});

test("tools that can't be reached are told, and others can take over", async () => {
	const page = await open("?host=file:///bin/agent");
	const place = page.getByLabel("Simulator");
	// Without a label the dialog is confirmed as it stands.
	const choose = async (label?: string): Promise<void> => {
		await button(page, "Preferences").click();
		if (label !== undefined) await place.selectOption(label);
		await button(page, "Set").click();
		await place.waitFor({ state: "detached" });
	};
	await page.getByText(`This page can't start "/bin/agent"`).waitFor();
	await choose("In this page");
	await page.getByText("No mistakes").waitFor();
	await button(page, "Start").click();
	// Continue shows that the run has come to its pause, so there is a state that the next choices
	// could lose.
	await button(page, "Continue").waitFor();
	// What works isn't given up for nothing, nor for what doesn't work.
	await choose();
	await choose("/bin/agent");
	await page.getByText(`This page can't start "/bin/agent"`).waitFor();
	// Had the paused run been given up, it couldn't go on to time 200.
	await button(page, "Continue").click();
	await page.getByText("The run has reached time 200.").waitFor();
	// A simulator that does work replaces the old one, and the paused run goes with it: the button
	// is back to Start.
	await choose("In the background");
	await button(page, "Start").waitFor();
});

test("a simulator that dies takes nothing with it but its run", async () => {
	const page = await open();
	await page.getByLabel("Pause when").fill("[T] > 1e9");
	await button(page, "Start").click();
	await button(page, "Pause").waitFor();
	const simulator = page.workers().find((tool) => /rorid/.test(tool.url()));
	await simulator?.evaluate(() => {
		// Thrown from a timer, the error is caught by nobody and brings the worker down. Thrown
		// directly, it would only reject `evaluate`.
		setTimeout(() => {
			throw new Error("Out of memory");
		});
	});
	await page.getByText("The run is lost").waitFor();
	await page.getByRole("status").getByText("Out of memory").waitFor();
	// A new run and a new check of the model both have to work after the loss.
	await button(page, "Start").click();
	await button(page, "Pause").waitFor();
	await page.getByText("No mistakes").waitFor();
});

test("neither a long name nor a changed model breaks a row of controls", async () => {
	const page = await open();
	const model = `%init: 1 A()\n%obs: '${"a long name ".repeat(5)}' |A()|\n%agent: A()`;
	await new_project(page, "long", model);
	await button(page, "Start").click();
	// Controls in one row may differ in height, so their vertical middles are compared, rounded to
	// whole pixels. A control pushed onto a second row would have another middle.
	const middle = async (control: Locator) => {
		const box = await control.boundingBox();
		return box && Math.round(box.y + box.height / 2);
	};
	const last = await middle(button(page, "Export"));
	expect(last).toBe(await middle(page.getByLabel("Across")));
	await tab(page, "Editor").click();
	// A line break is enough to make the text differ from the model that is running, which brings
	// up the longer notice.
	await page.getByRole("textbox", { name: "long.duvov" }).press("Enter");
	await page.getByText("Still the old model").waitFor();
	expect(await middle(page.getByText("productive"))).toBe(
		await middle(button(page, "Continue")),
	);
});

test("twenty projects fit into the window", async () => {
	const page = await open();
	for (let i = 0; i < 20; i++) await new_project(page, `project ${i}`, "");
	const sizes = await page.evaluate(() => {
		const { scrollWidth, scrollHeight } = document.documentElement;
		return [scrollWidth, scrollHeight];
	});
	// The document is as large as the window only if nothing sticks out of it, with 21 tabs
	// counting the default project.
	expect(sizes).toEqual([1024, 768]);
	// End goes to the last tab, that of the default project, which was there before the twenty
	// others.
	await page.getByRole("tablist", { name: "Projects" }).press("End");
	expect(await tab(page, "default").isVisible()).toBe(true);
});
