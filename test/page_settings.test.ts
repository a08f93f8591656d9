/*
 * Checks what a person's settings and the page's address do to later projects and pages. A change
 * acts on the open page at once, and set_parameters_as_default writes it to the storage, where
 * later pages read it and replace values they can't use. The last test goes from addresses through
 * fetch to files, and then reopens the page.
 */
import { expect, test, vi } from "vitest";
import { open_page, storage } from "./page_state.ts";

test("the font size stays within its bounds, and is kept if that is wanted", async () => {
	const kept = storage();
	const { State_preferences } = await open_page({ kept });
	const sizes = [0, 0.2, 0.2, 0.2, 0.9, 0.2, -5].map((delta) => {
		State_preferences.update_font_size(delta);
		return State_preferences.font_size.value;
	});
	// The bounds are 0.2 and 3: 2.9 + 0.2 stops at 3, and 3 - 5 at 0.2. The sums are rounded too,
	// as 1.4 + 0.2 in floating point is 1.5999999999999999.
	expect(sizes).toEqual([1.4, 1.6, 1.8, 2, 2.9, 3, 0.2]);
	State_preferences.update_font_size(1.8);
	State_preferences.set_parameters_as_default();
	expect(kept.tolvappFontSize).toBe("2.");
});

// Too large a number is brought down to 3, while a text that gives no finite number leaves the
// default of 1.4.
test.each([
	["2.", 2],
	["5", 3],
	["large", 1.4],
	["", 1.4],
	["Infinity", 1.4],
])("a kept font size of %j is one of %s", async (tolvappFontSize, size) => {
	const { State_preferences } = await open_page({
		kept: storage({ tolvappFontSize }),
	});
	expect(State_preferences.font_size.value).toBe(size);
});

test("each project has its parameters, and new ones have the defaults", async () => {
	const kept = storage({ tolvappPlotPeriod: "-1", tolvappDefaultSeed: "1.5" });
	const { project, ...page } = await open_page({ kept });
	expect(project.parameters.value).toMatchObject({
		plot_period: undefined,
		seed: undefined,
	});
	const chosen = { plot_period: 1, seed: 12, store_trace: true };
	page.State_project.update_parameters(project, chosen);
	expect(
		page.State_project.add_project("b").parameters.value,
	).not.toMatchObject(chosen);
	page.State_project.set_parameters_as_default(project);
	expect(page.State_project.add_project("c").parameters.value).toMatchObject(
		chosen,
	);
	expect(kept).toMatchObject({
		tolvappPlotPeriod: "1.",
		tolvappDefaultSeed: "12",
		tolvappStoreTrace: "true",
	});
	page.State_project.update_parameters(project, { seed: undefined });
	page.State_project.set_parameters_as_default(project);
	// Having no seed is kept as a missing key, not as a text for undefined.
	expect(kept).not.toHaveProperty("tolvappDefaultSeed");
	const later = await open_page({ kept });
	expect(later.State_project.add_project("d").parameters.value).toEqual({
		...project.parameters.value,
	});
});

test("the page opens the models of its address, and after a reload what became of them", async () => {
	vi.stubGlobal("fetch", async (address: string) =>
		address.endsWith("gone")
			? new Response("", { status: 404 })
			: new Response(`// ${address}`),
	);
	// A file's name is the last part of the path, without the query and with %20 decoded. In
	// "5%.duvov" the percent sign starts no valid escape, so the name stays as it is. The address
	// in between gets a 404 and must not keep the others from opening.
	const addresses = [
		"http://h/x/cell%20a.duvov?v=1",
		"http://h/gone",
		"5%.duvov",
	];
	const address = `?${new URLSearchParams(addresses.map((one) => ["model", one]))}`;
	const kept = storage();
	const { project, tools, Drafts, State_error, State_file } = await open_page({
		kept,
		address,
	});
	// Once for the empty project, and once for all files.
	expect(
		tools[0].asked.filter((name) => name === "project_parse"),
	).toHaveLength(2);
	expect(project.id).toBe("cell a");
	expect(
		project.files.value.map(({ name, text }) => [name, text.value]),
	).toEqual([
		["cell a.duvov", `// ${addresses[0]}`],
		["5%.duvov", "// 5%.duvov"],
	]);
	expect(State_error.errors(project)).toEqual([
		{ severity: "error", text: expect.stringMatching(/gone.*404/) },
	]);
	State_file.set_content(project, project.files.value[0], "// typed");
	Drafts.write_all();
	const later = await open_page({ kept, address });
	// The same address must not open its models a second time: the reload shows the one kept
	// project, with the typed text.
	expect(later.State_project.catalog.value).toHaveLength(1);
	expect(later.project.files.value.map(({ text }) => text.value)).toEqual([
		"// typed",
		"// 5%.duvov",
	]);
});
