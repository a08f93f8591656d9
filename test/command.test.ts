import { expect, test } from "vitest";
import * as Models from "./models.ts";
import { terminal } from "./terminal.ts";

const models = {
	"binding.duvov": Models.binding,
	"catalyst.duvov": Models.catalyst,
	"tokens.duvov": Models.tokens,
	"counters.duvov": Models.counters,
	"interventions.duvov": Models.interventions,
};

test("a run leaves a plot and tells how it went", async () => {
	const { simulate, table, screen } = terminal(models);
	expect(await simulate("binding.duvov -l 20 -p 0.5 -seed 7")).toBe(0);
	const [header, ...rows] = table();
	expect(header).toEqual(["time", "AB", "freeA"]);
	expect(rows.map(([time]) => Number(time))).toEqual(
		Array.from({ length: 41 }, (_, i) => i / 2),
	);
	expect(rows[0]).toEqual(["0", "0", "100"]);
	for (const [, pairs, free] of rows)
		expect(Number(pairs) + Number(free)).toBe(100);
	expect(screen.errors).toBe("");
	expect(screen.text).toMatch(
		/The run reached its limit, time 20\. It had \d+ events, \d+ a second\. The seed was 7\. The plot is in data\.csv\.\n$/,
	);
});

test.each(Object.keys(models))(
	"the inputs that a run of %s leaves repeat it",
	async (model) => {
		const { simulate, disk } = terminal(models);
		const options = "-l 18 -mode batch --no-log";
		expect(await simulate(`${model} -l 18 -o first.csv`)).toBe(0);
		expect(await simulate(`inputs.duvov ${options} -o second.csv`)).toBe(0);
		expect(disk.get("second.csv")?.split("\n").slice(1)).toEqual(
			disk.get("first.csv")?.split("\n").slice(1),
		);
	},
);
