/** What the analyser says beside the text about rules that help or hinder each other. */
import { readFile } from "node:fs/promises";
import { beforeAll, expect, test } from "vitest";
import * as Runtime_web_workers from "../gui/state/runtime_web_workers.ts";
import { browser } from "./browser.ts";
import { open_page } from "./page_state.ts";
import { turn } from "./tools_here.ts";

const declared = `%agent: A(x, s{u p})
%agent: B(x)
%init: 10 A(), B()
`;
const bind = "'bind' A(x[.]), B(x[.]) <-> A(x[1]), B(x[1]) @ 1, 1\n";
const mark = "'mark' A(x[_], s{u/p}) @ 1\n";
const marked = "%obs: 'marked' |A(s{p})|\n";
/**
 * The cursor positions in the tests rely on the lines: 'bind' and its way back are on 4, 'mark' on
 * 5 and 'marked' on 6.
 */
const model = declared + bind + mark + marked;

async function open_project() {
	const { project, State_file, State_influences, Project_tools } =
		await open_page({ manager: () => Runtime_web_workers.embedded(turn) });
	const [file] = project.files.value;
	const write = (text: string) => {
		State_file.set_content(project, file, text);
		return Project_tools.compile(project);
	};
	return { project, file, write, State_file, State_influences };
}

test("what the cursor stands on is looked at, wherever it moves in the model", async () => {
	const { project, file, write, State_file, State_influences } =
		await open_project();
	const origin = () => {
		const node = State_influences.origin(project);
		return node && State_influences.name_of(node);
	};
	// undefined means that there is no good answer, which is different from the empty list of a
	// rule that helps nobody.
	const helped = () => {
		const { answer } = project.influences.value;
		return answer?.kind === "Ok"
			? State_influences.sphere(answer.value).positive_on.map(
					State_influences.name_of,
				)
			: undefined;
	};
	State_influences.follow(project);
	await write(model);
	// Behind the rule, where its rate is
	State_file.cursor_activity(file, { line: 4, chr: bind.length - 1 });
	await expect.poll(helped).toEqual(["bind_rev", "mark"]);
	expect(origin()).toBe("bind");
	// The way back has the same place, and stays while the cursor is there.
	State_influences.step(project, "next");
	project.to_select.value = undefined;
	State_file.cursor_activity(file, { line: 4, chr: 3 });
	await expect.poll(helped).toEqual(["bind"]);
	State_file.cursor_activity(file, { line: 1, chr: 0 });
	expect([origin(), helped()]).toEqual([undefined, undefined]);

	State_file.cursor_activity(file, { line: 5, chr: 3 });
	await expect.poll(helped).toEqual(["marked"]);
	// From here on the cursor no longer chooses, so 'mark' has to be found again in each new text.
	// In the first one it comes before 'bind' and no longer after it.
	project.influence_view.value = {
		...project.influence_view.value,
		is_at_cursor: false,
	};
	await write(declared + marked + mark + bind);
	// While the nodes of the new text are awaited, the origin could still come from the old ones.
	await expect.poll(() => project.nodes.value.is_awaited).toBe(false);
	expect(origin()).toBe("mark");
	await expect.poll(helped).toEqual(["marked"]);
	const renamed = mark.replace("mark", "label");
	// A new name for the same rule in the same place is followed. Without the rule there is no
	// origin, but the choice is not lost: 'mark' is the origin again when it comes back.
	for (const [text, expected] of [
		[declared + marked + renamed + bind, "label"],
		[declared + marked + bind, undefined],
		[declared + marked + mark + bind, "mark"],
	] as const) {
		await write(text);
		await expect.poll(() => project.nodes.value.is_awaited).toBe(false);
		expect(origin()).toBe(expected);
	}
});

test("one comes to every rule and back to the first, though two do the same", async () => {
	const { project, write, State_influences } = await open_project();
	const twice = "A(s{u/p}) @ 1\n";
	State_influences.follow(project);
	await write(declared + twice + twice + marked);
	await expect.poll(() => project.nodes.value.answer?.kind).toBe("Ok");
	const lines = (["first", "next", "next", "next", "previous"] as const).map(
		(step) => {
			State_influences.step(project, step);
			return project.to_select.value?.range.from.line;
		},
	);
	expect(lines).toEqual([4, 5, 6, 4, 6]);
});

const { open } = browser();
/**
 * The tests below share this page, and the first of them needs it as beforeAll leaves it, with no
 * rule chosen yet.
 */
let page: Awaited<ReturnType<typeof open>>;

beforeAll(async () => {
	page = await open();
	await page.getByRole("textbox", { name: "binding.duvov" }).fill(model);
	await page.getByRole("tab", { name: "Influences", exact: true }).click();
});

const title = (name: string) => page.getByRole("heading", { name, level: 2 });
const influence = (list: string, name: string | RegExp) =>
	page.getByRole("list", { name: list }).getByRole("button", { name });
const selected = () => page.evaluate(() => String(getSelection()));

test("a click goes on to what a rule helps, and selects it in the text", async () => {
	await page.getByText("Put the cursor on a rule").waitFor();
	await page.getByText("'bind'").click();
	await title("bind").waitFor();
	await influence("Helps", "mark").click();
	await title("mark").waitFor();
	await expect.poll(selected).toContain("'mark' A(x[_], s{u/p})");
	await influence("Hindered by", "bind_rev").waitFor();
});

test("by keyboard, one goes on without leaving the influences", async () => {
	await page.getByRole("button", { name: "First rule" }).press("Enter");
	// A name given as a string fits any heading that contains it, so "bind" alone would also fit
	// bind_rev.
	await title("bind A(x[.])").waitFor();
	await influence("Helps", "bind_rev").focus();
	// Arrows move within a list, from bind_rev to mark. Tab goes on to another one, where bind_rev
	// stands as what hinders mark.
	await page.keyboard.press("ArrowDown");
	await page.keyboard.press("Enter");
	await title("mark").waitFor();
	await page.keyboard.press("Tab");
	await page.keyboard.press("Enter");
	await title("bind_rev").waitFor();
});

test("the whole map is saved", async () => {
	await page.getByRole("button", { name: "Export…" }).click();
	// The waiting starts before the click, or a quick download could be missed. Without exact,
	// "Export" would also fit the button "Export…".
	const saving = page.waitForEvent("download");
	await page.getByRole("button", { name: "Export", exact: true }).click();
	const download = await saving;
	expect(download.suggestedFilename()).toBe("default-influences.json");
	const text = await readFile(await download.path(), "utf8");
	// The four are bind, bind_rev, mark and the observable marked.
	expect(JSON.parse(text)["influence map"].map.nodes).toHaveLength(4);
	await page.keyboard.press("Escape");
});
