/*
 * Checks that typed texts arrive unharmed in two places: the tools that read the model, and the
 * browser's storage from which a later page is built. A test opens a page with open_page, changes
 * files through State_file, and then looks at what tools[0] hold, at the messages, or at a second
 * page opened on the same `kept` storage. Drafts.write_all forces pending writes out, so a test
 * that reopens without it has to wait for them.
 */
import { expect, test, vi } from "vitest";
import * as Random_state from "../core/dataStructures/random_state.ts";
import { open_page, storage } from "./page_state.ts";

test("whatever is done to the files, the tools have the model of the page", async () => {
	const { project, tools, State_file, Project_tools } = await open_page();
	const random = Random_state.make(1);
	const below = (limit: number): number => Random_state.int(random, limit);
	const requests = ["create", "move", "update", "delete"] as const;
	for (let step = 0; step < 1000; step++) {
		const files = project.files.value;
		// The draw may be one past the last index, which gives undefined and so a new file; with
		// an empty list that is the only outcome. New names come from 0 to 3, so they often clash.
		const file = files[below(files.length + 1)];
		if (file === undefined)
			State_file.create_file(project, `${below(4)}`, `%token: t${step}`);
		else
			[
				() => State_file.set_content(project, file, `%token: t${step}`),
				() => State_file.set_compile(project, file, below(2) === 0),
				() => State_file.remove_file(project, file),
				() => State_file.order_files(project, files.toReversed()),
				() =>
					State_file.order_files(project, [
						file,
						...files.filter((other) => other !== file),
					]),
			][below(5)]();
		// Answers come before, between and after the next changes.
		if (below(3) === 0) await Project_tools.compile(project);
		// The chance is drawn anew for each request at each step, one in 40, and false lifts an
		// earlier refusal. At steps 0, 10, 20 and so on the second condition lifts all four, so
		// the comparison below is made with tools that refuse nothing.
		for (const request of requests)
			tools[0].refuse(`file_${request}`, below(40) === 0 && step % 10 !== 0);
		if (step % 10 !== 0) continue;
		// After a refusal, the next change mends everything.
		await Project_tools.compile(project);
		await Project_tools.compile(project);
		const model = project.files.value.filter((file) => file.is_in_model.value);
		expect(tools[0].files()).toEqual(
			model.map(({ name, text }) => [name, text.value]),
		);
	}
});

type page = Awaited<ReturnType<typeof open_page>>;

const texts = ({ State_project }: page) =>
	State_project.catalog.value.map((project) => [
		project.id,
		project.files.value.map(({ name, text }) => [name, text.value]),
	]);

test.each<[event: string, happens: (page: page) => unknown]>([
	["nothing else", () => {}],
	["another file", (page) => page.State_file.create_file(page.project, "b")],
	["another project", (page) => page.State_project.add_project("p")],
	["a run", (page) => page.State_simulation.start_simulation(page.project)],
	[
		"a file out of the model",
		({ State_file, project }) =>
			State_file.set_compile(project, project.files.value[0], false),
	],
	[
		"a refused request",
		({ Project_tools, project, tools }) => {
			// The page has one project at this point, so tools[0] are its tools. The compile is
			// handed back to be awaited, so the refusal has happened before the texts are
			// compared.
			tools[0].refuse("file_update");
			return Project_tools.compile(project);
		},
	],
	["dead tools", ({ tools }) => tools[0].die("out of memory")],
])(
	"what was typed before %s is there, after a reload too",
	async (_, happens) => {
		// Both pages share this storage, but each gets its own empty set of held locks, so the
		// second is a reload and not another window.
		const kept = storage();
		const page = await open_page({ kept });
		const [file] = page.project.files.value;
		page.State_file.set_content(page.project, file, "%token: typed");
		await happens(page);
		expect(file.text.value).toBe("%token: typed");
		const left = texts(page);
		page.Drafts.write_all();
		expect(texts(await open_page({ kept }))).toEqual(left);
	},
);

test("a browser that dies loses half a second", async () => {
	const kept = storage();
	const page = await open_page({ kept });
	const [file] = page.project.files.value;
	page.State_file.set_content(page.project, file, "%token: typed");
	// Nothing calls write_all here: the page has 600 milliseconds to write by itself. The
	// storage's methods aren't enumerable, so the JSON holds only the kept texts.
	await vi.waitFor(() => expect(JSON.stringify(kept)).toMatch("typed"), 600);
	const reopened = await open_page({ kept });
	expect(reopened.project.files.value[0].is_unsaved.value).toBe(true);
	// What is closed doesn't come back.
	reopened.State_project.remove_project(reopened.project);
	expect(JSON.stringify(kept)).not.toMatch("typed");
});

test("a browser without room says so until there is some", async () => {
	// A single text of more than 2000 characters makes setItem throw: the 3000 slashes don't fit,
	// the two that follow do.
	const { State_error, State_file, Drafts, project } = await open_page({
		kept: storage({}, 2000),
	});
	const [file] = project.files.value;
	const said = () => State_error.errors(project).map(({ text }) => text);
	State_file.set_content(project, file, "/".repeat(3000));
	Drafts.write_all();
	await expect.poll(said).toEqual([expect.stringMatching(/no room/)]);
	State_file.set_content(project, file, "//");
	Drafts.write_all();
	await expect.poll(said).toEqual([]);
});

test("a project is back although an older program knew less of it", async () => {
	const files = [{ name: "a.duvov", text: "%token: t", is_saved: true }];
	const parameters = { seed: 7 };
	const text = JSON.stringify({ id: "old", files, parameters });
	const page = await open_page({ kept: storage({ "tolvappProject 1": text }) });
	expect(texts(page)).toEqual([["old", [["a.duvov", "%token: t"]]]]);
	expect(page.project.parameters.value).toMatchObject({ seed: 7 });
});

test("files keep names of their own, and texts have one kind of line end", async () => {
	const { State_file, project } = await open_page();
	const names = () => project.files.value.map(({ name }) => name);
	// The example makes way for the first file that is opened.
	const opened = State_file.create_file(project, "a.duvov", "%token: a\r\n");
	expect(names()).toEqual(["a.duvov"]);
	expect(opened.text.value).toBe("%token: a\n");
	State_file.create_file(project, "a.duvov", "%token: b");
	State_file.create_file(project, "a.duvov");
	expect(names()).toEqual(["a.duvov", "a-2.duvov", "a-3.duvov"]);
	// The one that comes next is shown instead of the one that is closed.
	State_file.select_file(project, opened);
	State_file.remove_file(project, opened);
	expect(project.current_file.value?.name).toBe("a-2.duvov");
});

test("files in an older encoding lose nothing, and one that is gone leaves the others", async () => {
	const { State_error, State_file, project } = await open_page();
	const file = (name: string, text: string) => ({
		name,
		// Buffer.from may use a slice of a shared pool, whose buffer would hold foreign bytes; the
		// copy has one of exactly the right length.
		read: async () => Uint8Array.from(Buffer.from(text, "latin1")).buffer,
	});
	const gone = { name: "b", read: () => Promise.reject(new Error("gone")) };
	// The single byte b5 isn't valid UTF-8 and has to be read as Latin-1, while c2 b5 is µ in
	// UTF-8 and must not turn into two characters.
	const files = [file("a", "// 5 \xb5M"), gone, file("c", "// \xc2\xb5")];
	await State_file.open_files(project, files);
	expect(project.files.value.map(({ text }) => text.value)).toEqual([
		"// 5 µM",
		"// µ",
	]);
	expect(State_error.errors(project)).toEqual([
		{ severity: "error", text: expect.stringMatching(/^b can't.*gone/) },
	]);
});

test("each window has projects of its own; the next start brings back all", async () => {
	// The locks in `held` are never released, so the three pages count as windows open side by
	// side. The last one types nothing.
	const browser = { kept: storage(), held: new Set<string>() };
	for (const typed of ["// first", "// second", undefined]) {
		const { Drafts, State_file, State_project, project } =
			await open_page(browser);
		expect(State_project.catalog.value).toHaveLength(1);
		const [file] = project.files.value;
		if (typed !== undefined) State_file.set_content(project, file, typed);
		Drafts.write_all();
	}
	// This page starts with no locks held, as after all windows are closed. Both typed projects
	// come back in it, the newer first, and the untouched third window adds none.
	const later = await open_page({ kept: browser.kept });
	expect(texts(later)).toEqual([
		["default-2", [["binding.duvov", "// second"]]],
		["default", [["binding.duvov", "// first"]]],
	]);
});
