/*
 * Takes the examples out of LANGUAGE.md and holds the page to them. Together its code must show
 * the marks of the language, its first model must run and write its files, and the other models
 * must end with the values that their comments promise. The models are gathered while the module
 * loads, because each of the others becomes a test of its own.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import * as Marks from "../core/dataStructures/marks.ts";
import { terminal } from "./terminal.ts";

const page = readFileSync("LANGUAGE.md", "utf8");

/** Examples that declare agents begin a new model, the others go on with the last. */
const models: string[] = [];
// The first example has to begin with "%agent:", since one that doesn't is joined to the model
// before it.
for (const [, text] of page.matchAll(/^```\n(.*?)^```$/gms))
	models.push(text.startsWith("%agent:") ? text : models.pop() + text);
const [long_model, ...others] = models;

test("the page shows every mark of the language", () => {
	// The page need not show this one mark, so it is left out of the table.
	const { no_minimum, ...counter } = Marks.counter;
	const marks = [
		Marks.statement,
		Marks.intervention,
		Marks.effect,
		[Marks.set_token, Marks.to_file],
		Marks.agent,
		Marks.link,
		counter,
		Marks.rule,
		Marks.bin_alg_op,
		Marks.un_alg_op,
		Marks.state_alg_op,
		Marks.bin_bool_op,
		Marks.un_bool_op,
		Marks.compare_op,
		Marks.constant,
	].flatMap((table) => Object.values<string>(table));
	// Comments are cut off first, so that a mark in one doesn't count as shown. Then fenced blocks
	// and inline code are kept and the prose is dropped.
	const code = page
		.replace(/ {2}\/\/.*/g, "")
		.match(/^```\n.*?^```$|`[^`]+`/gms);
	expect(marks.filter((mark) => !code?.join("").includes(mark))).toEqual([]);
});

test("its long model runs, and writes what it says", async () => {
	const { simulate, screen, disk } = terminal({ model: long_model });
	expect(await simulate("model -mode batch")).toBe(0);
	expect(screen.errors).toBe("");
	expect([...disk.keys()]).toEqual(
		expect.arrayContaining(["all.duvov", "notes", "map.json", "bound"]),
	);
});

test.each(others)("it is right about\n%s", async (text) => {
	const { simulate, table } = terminal({ model: text });
	expect(await simulate("model -l 40 -p 1 -mode batch")).toBe(0);
	const [names, ...rows] = table();
	// A line with a quoted name and "// ends at" is a promise about the last row of the table.
	// Values are compared as text, and a name without a column gives undefined and fails.
	for (const [, name, value] of text.matchAll(/'(.*)'.*\/\/ ends at (.*)/g))
		expect([name, rows.at(-1)?.[names.indexOf(name)]]).toEqual([name, value]);
});
