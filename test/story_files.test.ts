import { expect, test } from "vitest";
import * as Story_command from "../core/cflow/story_command.ts";
import * as Rorid from "../core/cli/rorid.ts";
import { terminal } from "./terminal.ts";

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
	expect(screen.text).toContain("1 weak story, of 4 events: s_weak_0.dot\n");
	const names = [...disk.keys()].filter((name) => name.startsWith("s_"));
	expect(names).toEqual([
		..."0.json 0.dot model.json data.csv".split(" ").map((n) => `s_weak_${n}`),
		..."0.json 0.dot model.json data.csv"
			.split(" ")
			.map((n) => `s_strong_${n}`),
	]);
	const story = JSON.parse(disk.get("s_weak_0.json") ?? "");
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
	const page = disk.get("stories_weak_0.html") ?? "";
	expect(page).toContain("<title>&#34;&#60;on&#62;</title>");
	expect(page.match(/class="outline"/g)).toHaveLength(4);
	await expect(stories("t.json", "-format", "gif")).rejects.toThrow();
	expect(screen.errors).toContain("gif");
	disk.set("cut.json", disk.get("t.json")?.slice(0, -100) ?? "");
	await expect(stories("cut.json")).rejects.toThrow();
	expect(screen.errors).toContain("The trace cut.json is broken. ");
});

const flips = (events: number): string =>
	`%agent: A(x{u p})
	%init: 1 A()
	'on' A(x{u/p}) @ 1
	'off' A(x{p/u}) @ 1
	%mod: [E] = ${events} do $TRACK A(x{p}) [true];`;

test("whoever ends a long search keeps the stories found by then", async () => {
	const { host, disk, simulate, screen } = terminal({ model: flips(0) });
	await simulate("model -trace t.json -u event -l 3000");
	let wishes = 0;
	const pause = async () =>
		screen.progress[2]?.includes("observations") && wishes++ === 1;
	await expect(
		Story_command.command({ ...host, pause }, ["t.json", "--causal"]),
	).rejects.toThrow();
	const table = disk.get("stories_causal_data.csv") ?? "";
	const found = table.split("\n").length - 2;
	expect(found).toBeGreaterThan(0);
	expect(found).toBeLessThan(1500);
	expect(disk.has("stories_causal_0.html")).toBe(true);
});

test("a story that nobody can look at gets a file only on demand", async () => {
	const { host, disk, simulate, screen } = terminal({ model: flips(10_000) });
	await simulate("model -trace t.json -u event -l 10003");
	const tell = (...words: string[]) =>
		Story_command.command(host, [
			"t.json",
			"--causal",
			"--no-strong",
			...words,
		]);
	const graphs = () => [...disk.keys()].filter((name) => name.endsWith(".dot"));
	await tell();
	expect(graphs()).toEqual([]);
	expect(disk.get("stories_causal_data.csv")).toContain(",10005\n");
	expect(screen.text).toContain("the format dot has all of them");
	await tell("-format", "dot");
	expect(graphs()).toContain("stories_causal_0.dot");
});
