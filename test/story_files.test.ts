/*
 * Checks the files that stories are written to, on a terminal and disk kept in memory. Stories are
 * made either right after a simulation, when the model's own settings ask for them, or later by a
 * separate command that reads a stored trace.
 */
import { expect, test } from "vitest";
import * as Story_command from "../core/cflow/story_command.ts";
import * as Rorid from "../core/cli/rorid.ts";
import { terminal } from "./terminal.ts";

/**
 * The first rule's name has a quote and angle brackets, which a page must not take for markup.
 */
const model = `%agent: A(x{u p}, y{u p})
%init: 1 A()
'"<on>' A(x{u/p}) @ 1
'off' A(x{p/u}) @ 1
'far' A(x{p}, y{u/p}) @ 0.01
%mod: [E] = 0 do $TRACK A(y{p}) [true];
%mod: |A(y{p})| = 1 do $STOP;`;

test("a model may ask for stories, and gets a file for each", async () => {
	const { host, disk, screen } = terminal({
		model: `${model}
			%def: "trace_file" "t.json" %def: "stories" "weak" "strong"
			%def: "story_file" "s" %def: "story_format" "json"`,
	});
	const simulate = (...words: string[]) =>
		Rorid.command(host, ["model", ...words], [], Story_command.tell_of_run);
	await simulate("-seed", "1");
	expect(screen.text).toContain("1 weak story, of 4 events\n");
	// A `Map` keeps its keys in the order of insertion, so the list also fixes the order in which
	// the files are written.
	const names = [...disk.keys()].filter((name) => name.startsWith("s_"));
	expect(names).toEqual([
		..."0.json 0.dot model.json data.csv".split(" ").map((n) => `s_weak_${n}`),
		..."0.json 0.dot model.json data.csv"
			.split(" ")
			.map((n) => `s_strong_${n}`),
	]);
	const story = JSON.parse(disk.get("s_weak_0.json") ?? "");
	// The start, the two rules and the observation are the 4 events, listed from the last to the
	// first. Each is caused by the one before it.
	expect(story.events.map(([number]: [number]) => number)).toEqual([
		4, 3, 2, 1,
	]);
	expect(story.causes).toEqual([
		{ from: 4, to: 3 },
		{ from: 3, to: 2 },
		{ from: 2, to: 1 },
	]);
	expect(story.conflicts).toEqual([]);
});

test("a trace can be told of again, as pages that show names as they are", async () => {
	const { host, disk, simulate, screen } = terminal({ model });
	await simulate("model -trace t.json -seed 1");
	const stories = (...words: string[]) => Story_command.command(host, words);
	await stories("t.json", "--causal", "--no-strong");
	expect([...disk.keys()].filter((name) => name.includes("strong"))).toEqual(
		[],
	);
	// Special characters appear as numbered entities, so a browser shows the name just as the
	// model has it.
	const page = disk.get("stories_weak_0.html") ?? "";
	expect(page).toContain("<title>&#34;&#60;on&#62;</title>");
	expect(page.match(/class="outline"/g)).toHaveLength(4);
	await expect(stories("t.json", "-format", "gif")).rejects.toThrow();
	expect(screen.errors).toContain("gif");
	// Without its last 100 characters the trace is no longer complete, and the error has to name
	// the file.
	disk.set("cut.json", disk.get("t.json")?.slice(0, -100) ?? "");
	await expect(stories("cut.json")).rejects.toThrow();
	expect(screen.errors).toContain("The trace cut.json is broken. ");
});
