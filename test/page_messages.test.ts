/*
 * Checks the messages a person sees: their order, which one is current, when the text is read
 * again and which answer counts. set_errors replaces the messages of one source, "model" or "run",
 * and the current one is found by looking up current_index in errors. The timing test swaps the
 * clock for a fake one, so its seconds pass without waiting.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type * as Result_util from "../core/dataStructures/result_util.ts";
import { open_page } from "./page_state.ts";

const at = (file: string, line: number, chr = 0): Result_util.message => ({
	severity: "error",
	text: `${file}:${line}:${chr}`,
	range: { file, from: { line, chr }, to: { line, chr: chr + 1 } },
});

test("messages are stepped through in the order of the files", async () => {
	const { project, State_error, State_file, State_ui } = await open_page();
	const second = State_file.create_file(project, "b");
	const [first] = project.files.value;
	const general = { severity: "warning", text: "general" } as const;
	State_error.set_errors(project, "model", [
		at("b", 1),
		at(first.name, 12),
		at(first.name, 3, 7),
		general,
		at(first.name, 3, 2),
	]);
	const current = () => {
		const index = State_error.current_index(project);
		return State_error.errors(project)[index]?.text;
	};
	const seen = [current()];
	for (let k = 0; k < 5; k++) {
		State_error.step(project, 1);
		seen.push(current());
	}
	const name = first.name;
	// The messages were handed over unsorted: the one without a range comes first, then the first
	// file by line and column, then b. Five steps over five messages lead round to the start, and
	// one step back from there leads to the last.
	expect(seen).toEqual([
		"general",
		`${name}:3:2`,
		`${name}:3:7`,
		`${name}:12:0`,
		"b:1:0",
		"general",
	]);
	State_error.step(project, -1);
	expect(current()).toBe("b:1:0");
	expect(State_error.errors_of_file(project, first)).toHaveLength(3);
	// An answer to what the person has asked for is shown at once, and replaces only its own.
	State_error.set_errors(project, "run", [
		{ severity: "error", text: "refused" },
	]);
	expect(current()).toBe("refused");
	// It makes way for what is found in the text afterwards.
	State_error.set_errors(project, "model", [general, at("b", 4), at("b", 5)]);
	expect(current()).toBe("b:4:0");
	State_error.set_errors(project, "run", []);
	expect(State_error.errors(project)).toHaveLength(3);
	State_error.set_errors(project, "model", [at("b", 2)]);
	expect(current()).toBe("b:2:0");
	State_file.select_file(project, first);
	State_ui.show_tab(project, "Plot");
	State_error.go_to(project, at("b", 2));
	expect(project.current_file.value).toBe(second);
	expect(project.tab.value).toBe("Editor");
});

test("the model is read five seconds after a letter, and one after a line or with mistakes", async () => {
	const { project, tools, State_file, State_error } = await open_page();
	const [file] = project.files.value;
	vi.useFakeTimers();
	onTestFinished(() => void vi.useRealTimers());
	const pause = async (text: string, has_line_break = false) => {
		State_file.set_content(project, file, text, has_line_break);
		// What set_content itself asks for is dropped, so the loop counts whole seconds until a
		// timer asks. It gives up at 10, which no expected value is.
		tools[0].asked.length = 0;
		let seconds = 0;
		while (tools[0].asked.length === 0 && ++seconds < 10)
			await vi.advanceTimersByTimeAsync(1000);
		return seconds;
	};
	expect(await pause("%token: a")).toBe(5);
	expect(await pause("%token: a\n", true)).toBe(1);
	expect(project.is_read.value).toBe(true);
	State_file.set_content(project, file, "%token");
	// Nobody knows yet whether it has mistakes.
	expect(project.is_read.value).toBe(false);
	expect(await pause("%token")).toBe(5);
	expect(State_error.has_errors(project)).toBe(true);
	// The mistake in "%token" was known when this was typed, so the wait is one second; when
	// "%token" itself was typed no mistake was known yet, and it was five.
	expect(await pause("%token: a")).toBe(1);
	expect(State_error.errors(project)).toEqual([]);
});

test("only the newest answer about the text counts", async () => {
	const { project, tools, State_file, State_error, Project_tools } =
		await open_page();
	const [file] = project.files.value;
	// Only the parse of "%wrong" is held up: the second compile is done before release is called.
	// The older promise then gives true, the result for the newer text, and the late mistake isn't
	// shown.
	const release = tools[0].hold("project_parse");
	State_file.set_content(project, file, "%wrong");
	const old = Project_tools.compile(project);
	State_file.set_content(project, file, "%token: a");
	expect(await Project_tools.compile(project)).toBe(true);
	release();
	expect(await old).toBe(true);
	expect(State_error.errors(project)).toEqual([]);
	expect(project.is_compiling.value).toBe(false);
});
