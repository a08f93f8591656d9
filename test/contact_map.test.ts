import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Contact_map from "../core/site_graphs/contact_map.ts";
import * as Signature from "../core/site_graphs/signature.ts";
import { signatures } from "./site_graphs.ts";

const read = (text: string) => JsonUtil.read_of_string(text, Contact_map.codec);

test("a contact map is printed as declarations, without what is behind counters", () => {
	const sigs = signatures(
		"A(x{u p}, y, c{0 5})",
		"B(a)",
		`${Signature.counter_agent_name}(a, b)`,
	);
	const text =
		"[[[[0,1],[[0,1],[1,0]]],[[],[[0,0]]],[[],[[2,0]]]],[[[],[[0,0]]]]," +
		"[[[],[[0,2],[2,1]]],[[],[[2,0]]]]]";
	expect(JsonUtil.string_of_write(read(text), Contact_map.codec)).toBe(text);
	expect(Contact_map.print_duvov(read(text), false, sigs)).toBe(
		"%agent: A(x{u p}[y.A a.B], y[x.A], c{=0/+=5})\n%agent: B(a[x.A])",
	);
	expect(Contact_map.print_duvov(read(text), true, sigs)).toContain("c[a.");
});

test.each([
	[
		"two agents bound twice",
		"[[[[],[[1,0]]],[[],[[1,1]]]],[[[],[[0,0]]],[[],[[0,1]]]]]",
		"B.a-a.A.b-b.",
	],
	["two sites of one agent", "[[[[],[[0,1]]],[[],[[0,0]]]]]", "A.a-b."],
	["a site bound to itself", "[[[[],[[0,0]]]]]", ""],
	["a chain", "[[[[],[[1,0]]]],[[[],[[0,0]]]]]", ""],
	["nobody", "[]", ""],
])("cycles of bonds: %s", (_, text, cycles) => {
	const sigs = signatures("A(a, b)", "B(a, b)");
	expect(Contact_map.print_cycles(read(text), sigs)).toBe(cycles);
});

test.each([
	["5", "Type_error"],
	["[5]", "Type_error"],
	["[[5]]", "Type_error"],
	['[[[["u"],[]]]]', "Type_error"],
	["[[[[],[[1]]]]]", "Type_error"],
	["[[[[]]]]", "Not_found"],
])("%s is no contact map", (text, name) => {
	expect(() => read(text)).toThrow(
		expect.objectContaining({ name: expect.stringContaining(name) }),
	);
});
