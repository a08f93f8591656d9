/** What a person does with the files of a model. */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { browser } from "./browser.ts";

const { open } = browser();

/**
 * The exact match is needed because Playwright otherwise accepts parts of a name in any case, and
 * "New" would also find "new.duvov".
 */
const button = (page: Page, name: string) =>
	page.getByRole("button", { name, exact: true });

/** The text of the editor, which is named after its file. */
const text_of = (page: Page, file: string) =>
	page.getByRole("textbox", { name: file, exact: true });

/**
 * The button that opens the list of files bears the name of the file being shown, so the caller
 * has to pass that name. Tests type right after this call, which relies on the new file's editor
 * having the focus.
 */
async function create_file(
	page: Page,
	shown: string,
	name: string,
): Promise<void> {
	await button(page, shown).click();
	await page.getByRole("textbox", { name: "Name of a new file" }).fill(name);
	await button(page, "New").click();
}

/**
 * As when creating a file, the shown name opens the dialog. The second search stays inside the
 * dialog, because the button outside it bears a file name as well.
 */
async function select_file(
	page: Page,
	shown: string,
	name: string,
): Promise<void> {
	await button(page, shown).click();
	await page
		.getByRole("dialog", { name: "Files" })
		.getByRole("button", { name, exact: true })
		.click();
}

test("each file keeps its text, its undo and its cursor", async () => {
	const page = await open();
	await create_file(page, "binding.duvov", "a.duvov");
	await page.keyboard.type("%agent: A()");
	// Leaves the cursor between the parentheses. Nothing is clicked in the text after coming back,
	// so the x lands there only if the cursor was kept.
	await page.keyboard.press("ArrowLeft");
	await create_file(page, "a.duvov", "b.duvov");
	await page.keyboard.type("%agent: B()");
	await page.keyboard.press("Control+z");
	await page.keyboard.press("Control+z");
	// An emptied editor still reads as one line break.
	expect(await text_of(page, "b.duvov").innerText()).toBe("\n");
	await select_file(page, "b.duvov", "a.duvov");
	await page.keyboard.type("x");
	expect(await text_of(page, "a.duvov").innerText()).toBe("%agent: A(x)");
	await page.keyboard.press("Control+z");
	expect(await text_of(page, "a.duvov").innerText()).toBe("%agent: A()");
});

test("a mistake is marked, tells what is wrong, and is reached from its message", async () => {
	const page = await open();
	await create_file(page, "binding.duvov", "marks.duvov");
	await page.keyboard.type("%agent: M(m)\n%init: 1 M()\n'r' M(m[.]) @ 'k'\n");
	const message = page.getByRole("status").getByRole("button");
	// Places are shown counted from 1: 'k' begins after 14 characters of the third line, hence
	// 3:15.
	expect(await message.innerText()).toContain("marks.duvov 3:15");
	await text_of(page, "marks.duvov").getByText("'k'").hover();
	// The last line of the message is the explanation itself; hovering over the mistake must show
	// the same sentence in the panel.
	const sentence = (await message.innerText()).split("\n").at(-1) ?? "";
	await page.getByRole("tabpanel").getByText(sentence).waitFor();
	await select_file(page, "marks.duvov", "binding.duvov");
	// Another file is shown at this point, so the click has to switch files and also select 'k',
	// for the typed number to take its place.
	await message.click();
	await page.keyboard.type("0.5");
	await page.getByText("No mistakes").waitFor();
	expect(await text_of(page, "marks.duvov").innerText()).toContain("@ 0.5");
});

test("files from the disk make up the model in the order that they are given", async () => {
	const page = await open();
	await button(page, "binding.duvov").click();
	// The wait begins before the click and is awaited after it; begun later, it could miss the
	// event.
	const chooser = page.waitForEvent("filechooser");
	await button(page, "Open…").click();
	const file = (name: string, text: string) => ({
		name,
		mimeType: "text/plain",
		buffer: Buffer.from(text),
	});
	// The first file uses 'n' and the second declares it, so the model is wrong in the given order
	// and becomes right once the second is moved up.
	await (await chooser).setFiles([
		file("rates.duvov", "%var: 'k' 2 * 'n'"),
		file("numbers.duvov", "%var: 'n' 1"),
	]);
	const status = page.getByRole("status");
	await status.getByText("'n' is not").waitFor();
	await button(page, "numbers.duvov").click();
	await button(page, "Move numbers.duvov up").click();
	await status.getByText("No mistakes").waitFor();
	// A file left out of the model no longer declares anything for the others, so the first
	// mistake returns.
	await page
		.getByRole("listitem")
		.filter({ hasText: "numbers" })
		.getByLabel("in the model")
		.uncheck();
	await status.getByText("'n' is not").waitFor();
});

test("what was typed last is saved, or asked for before it is closed", async () => {
	const page = await open();
	await create_file(page, "binding.duvov", "new.duvov");
	await page.keyboard.type("%agent: New()");
	// With the plot in front instead of the editor, the shortcut must still save the file that was
	// being edited, including its last keystrokes.
	await page.getByRole("tab", { name: "Plot" }).click();
	const saving = page.waitForEvent("download");
	await page.keyboard.press("Control+s");
	const download = await saving;
	expect(download.suggestedFilename()).toBe("new.duvov");
	expect(await readFile(await download.path(), "utf8")).toBe("%agent: New()");
	await page.getByRole("tab", { name: "Editor" }).click();
	// Typed after saving, so closing the file would lose it; this is what makes the question
	// appear.
	await page.keyboard.type("// more");
	await button(page, "new.duvov").click();
	await button(page, "Close new.duvov").click();
	const question = page.getByRole("dialog", { name: "Close new.duvov?" });
	await question.getByRole("button", { name: "Cancel" }).click();
	expect(await text_of(page, "new.duvov").innerText()).toContain("// more");
});
