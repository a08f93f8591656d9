/** What the analyser finds, where a person writes. */
import { expect, test } from "vitest";
import * as Runtime_web_workers from "../gui/state/runtime_web_workers.ts";
import { browser } from "./browser.ts";
import { open_page } from "./page_state.ts";
import { turn } from "./tools_here.ts";

/**
 * Only A(x{u}) is there at the start. 'on' makes p but nothing makes q, so 'off' is dead; B and
 * Ion never appear, so the rules that need them are dead too. The tests rely on the lines: agents
 * on 1 to 3, rules on 4 to 7, %init on 8.
 */
const model = `%agent: A(x{u p q}, y)
%agent: B(x)
%agent: Ion(x)
'on' A(x{u/p}) @ 1
'off' A(x{q/u}) @ 1
A(x{p}, y[.]), B(x[.]) <-> A(x{p}, y[1]), B(x[1]) @ 1, 1
'ion' Ion(x[.]), A(y[.]) <-> Ion(x[1]), A(y[1]) @ 1, 1
%init: 1 A(x{u})
`;

async function open_model() {
	const page = await open_page({
		manager: () => Runtime_web_workers.embedded(turn),
	});
	const { project, State_error, State_file, Project_tools } = page;
	const [file] = project.files.value;
	return {
		...page,
		write: (text: string) => {
			State_file.set_content(project, file, text);
			return Project_tools.compile(project);
		},
		marks: () =>
			State_error.errors_of_file(project, file).map(
				({ text, range }) => `${range?.from.line} ${text}`,
			),
	};
}

test("what never happens is marked once at its place, if the person wants it", async () => {
	const { project, write, marks, State_project } = await open_model();
	await write(model);
	const agents = ["2 There is never a B.", "3 There is never an Ion."];
	const rules = [
		"5 'off' can never apply.",
		"6 A(x{p}, y[.]), B(x[.]) -> A(x{p}, y[1]), B(x[1]) can never apply.",
		"7 'ion' can never apply.",
	];
	await expect.poll(marks).toEqual([...agents, ...rules]);
	// With dead rules hidden, the marks on agents stay. 'on' gets a mark because 'off', its only
	// way back, can never apply.
	State_project.update_parameters(project, {
		show_dead_rules: false,
		show_non_weakly_reversible_transitions: true,
	});
	await expect
		.poll(marks)
		.toEqual([
			...agents,
			"4 'on' turns A(x{u}) into A(x{p}), and nothing leads back.",
		]);
});

test("who writes the rules first is told what they name, until something is there", async () => {
	const { project, write, State_analysis } = await open_model();
	const chain = "%agent: A(l, r)\nA(l[./1]), A(r[./1]) @ 1\n";
	const { polymer_view, contact_map, polymers } = project;
	polymer_view.value = { ...polymer_view.value, accuracy_scc: "low" };
	State_analysis.follow_contact_map(project);
	State_analysis.follow_polymers(project);
	// Gives 0 for an answer that failed or is still awaited, so that the answer to the previous
	// text can't pass for the new one.
	const found = () =>
		[contact_map.value, polymers.value].map(({ answer, is_awaited }) =>
			answer?.kind === "Ok" && !is_awaited ? answer.value.map.flat().length : 0,
		);
	// Without %init the contact map is answered at low accuracy, with an A present at medium. The
	// counts have to be the same for both.
	for (const start of ["", "%init: 1 A()\n"]) {
		await write(chain + start);
		await expect.poll(found).toEqual([1, 2]);
		const { answer } = contact_map.value;
		expect(answer).toMatchObject({
			value: { accuracy: start === "" ? "low" : "medium" },
		});
	}
});

test("marks are about the present text", async () => {
	const { write, marks } = await open_model();
	await write(model);
	await expect.poll(marks).toHaveLength(5);
	await write(`${model}%init: 1 Nobody()`);
	// A mistake leaves only its own mark: the five findings about the text before it are gone.
	await expect.poll(marks).toEqual([expect.stringMatching(/^9 .*Nobody/)]);
	// The answer about a model comes too late if there is another one.
	write(model);
	// The write before is not awaited, so its answer may still be on the way. B and Ion are there
	// now, which leaves only 'off' dead; if the earlier answer won, there would be five marks.
	await write(`${model}%init: 1 B(), Ion()`);
	await expect.poll(marks).toEqual(["5 'off' can never apply."]);
	// Rules may be written before anything that they apply to.
	await write(model.replace(/%init.*/, ""));
	await expect.poll(marks).toEqual([]);
});

test("an analyser that fails is one message, until the next text", async () => {
	const { project, tools, State_analysis, State_error, State_file, ...page } =
		await open_page();
	const [file] = project.files.value;
	const write = (text: string) => {
		State_file.set_content(project, file, text);
		return page.Project_tools.compile(project);
	};
	// Refused before the first text is compiled, so that the first request already fails.
	tools[0].refuse("get_contact_map");
	State_analysis.follow_contact_map(project);
	await write("%agent: A()");
	const texts = () => State_error.errors(project).map(({ text }) => text);
	await expect.poll(texts).toEqual(["get_contact_map is refused"]);
	await expect.poll(() => project.contact_map.value.answer?.kind).toBe("Error");
	expect(texts()).toHaveLength(1);
	tools[0].refuse("get_contact_map", false);
	// The refusal is lifted first, so the new text gets an Ok answer, and the old message has to
	// be gone with it.
	await write("%agent: B()");
	await expect.poll(() => project.contact_map.value.answer?.kind).toBe("Ok");
	expect(texts()).toEqual([]);
});

const { open } = browser();

test("constraints are sentences, and clicks on one lead from rule to rule", async () => {
	const page = await open();
	const text = page.getByRole("textbox", { name: "binding.duvov" });
	await text.fill(model);
	await page.getByRole("tab", { name: "Constraints" }).click();
	const sentence = page
		.getByRole("region", { name: "Sites that never have some of their states" })
		.getByRole("button")
		.filter({ hasText: "Whenever A(x), then A(x{u}) or A(x{p})" });
	// Each click selects the next rule that names A, in the order of the text, and after 'ion'
	// comes 'on' again. The rule without a label is known by how its text starts.
	for (const rule of ["'on'", "'off'", "A(x{p}, y[.])", "'ion'", "'on'"]) {
		await sentence.click();
		await expect
			.poll(() =>
				page.evaluate((rule) => String(getSelection()).startsWith(rule), rule),
			)
			.toBe(true);
	}
	// A text with a mistake has no constraints of its own, so those of the last good model stay,
	// with a notice.
	await text.fill(`${model}%init: 1 Nobody()\n`);
	await page.getByText("From the last model without mistakes").waitFor();
	expect(await sentence.isVisible()).toBe(true);
});

test("of hundreds of constraints, the first are there at once and the others on request", async () => {
	const page = await open();
	const sites = Array.from({ length: 300 }, (_, i) => `x${i}{u}`).join();
	await page
		.getByRole("textbox", { name: "binding.duvov" })
		.fill(`%agent: Many(${sites})\n%init: 1 Many()\n`);
	await page.getByRole("tab", { name: "Constraints" }).click();
	const more = page.getByRole("button", { name: "Show more of the other 100" });
	await more.press("Enter");
	await page.getByText("Whenever Many(x99)").waitFor();
	expect(await more.count()).toBe(0);
	await page.keyboard.press("Tab");
	// Sorted as text, 200 names come before x279: x0, 111 that start with x1, x2, seven groups of
	// 11 from x20 to x26, x27, and x270 to x278. So Tab leads from the button that is gone to the
	// first new sentence.
	expect(await page.locator(":focus").innerText()).toContain("Many(x279)");
});
