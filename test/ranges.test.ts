import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Loc from "../core/dataStructures/loc.ts";

const at = (from: [number, number], to: [number, number]): Loc.t => ({
	file: "f",
	from: { line: from[0], chr: from[1] },
	to: { line: to[0], chr: to[1] },
});
const short = at([3, 4], [3, 9]);
const long = at([3, 4], [5, 2]);

test("ranges have a short form, with numbers for files that are known", () => {
	const compact = Loc.compact(new Map([["f", 1]]), ["e", "f"]);
	for (const [codec, range, text] of [
		[Loc.compact(), short, '{"file":"f","bline":3,"bchr":4,"echr":9}'],
		[compact, long, '{"eline":5,"file":1,"bline":3,"bchr":4,"echr":2}'],
		[compact, Loc.dummy, "null"],
	] as const) {
		expect(JsonUtil.string_of_write(range, codec)).toBe(text);
		expect(JsonUtil.read_of_string(text, codec)).toEqual(range);
	}
});

test.each([
	'{"file":"f","bline":3,"bchr":4,"echr":9,"eline":null,"more":1}',
	'{"file":1,"bline":3,"bchr":4,"echr":9}',
	'{"file":"f","bline":3,"bchr":4}',
	'{"file":"f","bline":3.0,"bchr":4,"echr":9}',
])("%s is no range", (text) => {
	expect(() => JsonUtil.read_of_string(text, Loc.compact())).toThrow(
		"Invalid location",
	);
});

test("a value leaves out the range that it does not have", () => {
	const codec = Loc.annoted(JsonUtil.int);
	expect(JsonUtil.string_of_write([1, Loc.dummy], codec)).toBe('{"val":1}');
	expect(
		JsonUtil.read_of_string(
			'{"loc":{"file":"f","bline":3,"bchr":4,"echr":9},"val":1}',
			codec,
		),
	).toEqual([1, short]);
	expect(() => JsonUtil.read_of_string('{"loc":null}', codec)).toThrow(
		"Invalid location",
	);
});

test.each([
	[3, 3, false],
	[3, 4, true],
	[4, 99, true],
	[5, 2, true],
	[5, 3, false],
])("line %i, column %i touches the range: %s", (line, chr, inside) => {
	expect(Loc.is_included_in(long, "f", { line, chr })).toBe(inside);
	expect(Loc.is_included_in(long, "g", { line, chr })).toBe(false);
});
