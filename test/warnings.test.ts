/*
 * Shows where a model is warned of by putting marks around those places in its last line. The
 * tables hold lines that are already marked: a test strips the marks, compiles the rest and
 * expects the same marks back. A line without marks therefore says that no warning may come. The
 * examples and the shared models must not give any.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import * as Eval from "../core/compiler/eval.ts";
import * as Named_model from "../core/compiler/named_model.ts";
import * as Model_text from "../core/grammar/model_text.ts";
import * as Models from "./models.ts";

/** The last line with the places that are warned of between marks. */
async function warnings(text: string, start_time = 0): Promise<string> {
	// Starts and ends go into one flat list, and the number of the line is dropped, so an expected
	// range has to lie in the last line.
	const places: number[] = [];
	const warn = (range: { from: { chr: number }; to: { chr: number } }) =>
		places.push(range.from.chr, range.to.chr);
	const { ast } = Model_text.read([{ name: "", text }]);
	await Eval.compile(
		{
			start_time,
			outputs: (output) => {
				// Warnings come from two sides: as outputs of the compilation here, and through
				// warn while the model is given its names.
				if (output.kind === "Warning" && output.range) warn(output.range);
			},
		},
		Named_model.of_ast(ast, warn),
	);
	let line = text.trimEnd().split("\n").at(-1) ?? "";
	// From right to left, so a mark that is put in doesn't shift the places still to come. In this
	// order ends have even indices and starts odd ones, as long as no two ranges overlap.
	places.sort((a, b) => b - a);
	for (const [i, place] of places.entries())
		line = `${line.slice(0, place)}${i % 2 ? "«" : "»"}${line.slice(place)}`;
	return line;
}

const agents =
	"%agent: A(x, y{u p})\n%agent: B(x)\n%init: 1 A(x[1]), B(x[1])\n";

test.each([
	"A(«x»), B(«x») -> A(x[1]), B(x[1]) @ 1",
	"A(x[.]), B() -> A(x[1]), B(«x»[1]) @ 1",
	"A(«x»[/1]), B(x[./1]) @ 1",
	"%mod: do $APPLY 1 A(«x»), . -> A(x[1]), B(x[1]);",
	"A(x[.]), B(x[.]) <-> A(x[1]), B(x[1]) @ 1, 1",
	"A(x[#]), B(x[#]) -> A(x[1]), B(x[1]) @ 1",
	"A(x, y{u}) -> A(x, y{p}) @ 1",
	"A(x[_]) -> A(x[.]) @ 1",
	"A(), . -> A(), B() @ 1",
])("sites that are bound without a look at their bond: %s", async (rule) => {
	expect(await warnings(agents + rule.replace(/[«»]/g, ""))).toBe(rule);
});

test.each([
	["«%mod: alarm 5 do $STOP;»"],
	["«%mod: alarm 5 do $STOP; repeat [E] < 9»"],
	["%mod: alarm 25 do $STOP;"],
	["%mod: alarm 5 [T] = 5 do $STOP;"],
	["%mod: alarm 5 do $PLOTENTRY; repeat [true]"],
])("alarms in a run that starts at time 20: %s", async (marked) => {
	const text = marked.replace(/[«»]/g, "");
	// Starting at 20, an alarm at 5 is already over, while one at 25 is still to come. Starting at
	// 0, none of these lines is warned of.
	expect(await warnings(text, 20)).toBe(marked);
	expect(await warnings(text)).toBe(text);
});

/**
 * Read while the file loads, because test.each needs its table before any test runs. The path is
 * relative, so the tests have to be started in the folder that holds the examples.
 */
const examples = readdirSync("examples").map(
	(name) => [name, readFileSync(`examples/${name}`, "utf8")] as const,
);

test.each([...examples, ...Object.entries(Models)])(
	"there is nothing to warn of in %s",
	async (_, text) => {
		// A warning from an earlier line leaves its marks in the last line too, at its end if that
		// line is shorter, so none is missed.
		expect(await warnings(text)).not.toMatch(/[«»]/);
	},
);
