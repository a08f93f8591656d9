import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Raw_mixture from "../core/site_graphs/raw_mixture.ts";
import * as Signature from "../core/site_graphs/signature.ts";
import { signatures } from "./site_graphs.ts";

const sigs = signatures(
	"M(c{1 9}, x{u p})",
	`${Signature.counter_agent_name}(a, b)`,
);

const vocabulary = { signatures: sigs, counters_info: [] };

const agent = (
	type: number,
	sites: (number | undefined)[],
	state?: number,
): Raw_mixture.agent => ({ type, sites, internals: [undefined, state] });

const counted = agent(0, [7, undefined], 1);
const chain = [agent(1, [7, 3]), agent(1, [3, 12]), agent(1, [12, undefined])];

test("a chain of counter agents is printed as a value, in whatever order it stands", () => {
	const orders = [
		[0, 1, 2],
		[0, 2, 1],
		[1, 0, 2],
		[1, 2, 0],
		[2, 0, 1],
		[2, 1, 0],
	];
	for (const order of orders) {
		const mixture = [counted, ...order.map((i) => chain[i])];
		expect(Raw_mixture.print(mixture, false, true, vocabulary)).toBe(
			"M(c{=3}, x{p}[.])+",
		);
	}
	expect(
		Raw_mixture.print([counted, chain[0]], true, false, vocabulary),
	).toContain("M(c[7], x{p}[.]), ");
});

test("created agents pass through JSON", () => {
	const text = '[{"type":0,"sites":[7,null],"internals":[null,1]}]';
	const read = (json: string) =>
		JsonUtil.read_of_string(json, Raw_mixture.codec);
	expect(read(text)).toEqual([counted]);
	expect(JsonUtil.string_of_write([counted], Raw_mixture.codec)).toBe(text);
	for (const [wrong, message] of [
		["5", "Invalid raw_mixture"],
		["[5]", "Invalid raw_agent"],
		[text.replace("7", '"7"'), "Invalid site link"],
		[text.replace("1]", "true]"), "Invalid internal state"],
	])
		expect(() => read(wrong)).toThrow(message);
});
