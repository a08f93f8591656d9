/*
 * Checks a table of named declarations from both sides: found by name or number, and refused when
 * a name is wrong. A table built in code and one read from JSON must answer alike. Errors are
 * matched by their place as well as their kind, so every test name carries a position made from
 * its line.
 */
import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import type * as Loc from "../core/dataStructures/loc.ts";
import * as NamedDecls from "../core/dataStructures/namedDecls.ts";

const named = (name: string, line: number): Loc.annoted<string> => [
	name,
	{ file: "f", from: { line, chr: 0 }, to: { line, chr: 1 } },
];

test("declarations are found by name and by number, also after JSON", () => {
	const codec = NamedDecls.codec(JsonUtil.int);
	const text = '[{"name":"y","decl":5},{"name":"__proto__","decl":6}]';
	const sites = NamedDecls.create([
		[named("y", 1), 5],
		[named("__proto__", 2), 6],
	]);
	expect(JsonUtil.string_of_write(sites, codec)).toBe(text);
	for (const table of [sites, JsonUtil.read_of_string(text, codec)]) {
		expect(NamedDecls.elt_id(table, named("__proto__", 9))).toBe(1);
		expect(NamedDecls.elt_name(table, 1)).toBe("__proto__");
		expect(NamedDecls.elt_val(table, 1)).toBe(6);
		expect(() => NamedDecls.elt_val(table, 2)).toThrow("out of bounds");
	}
	for (const wrong of [
		"null",
		'[{"name":"y"}]',
		'[{"name":"y","x":1,"decl":5}]',
	])
		expect(() => JsonUtil.read_of_string(wrong, codec)).toThrow(
			/^Not (a )?correct/,
		);
});

test("a name declared twice, forbidden or unknown is shown at its place", () => {
	const x = [named("x", 1), 0] as const;
	const again = [named("x", 2), 0] as const;
	const at = (line: number) =>
		expect.objectContaining({
			name: "Malformed_Decl",
			range: named("x", line)[1],
		});
	// The second declaration is blamed, not the first.
	expect(() => NamedDecls.create([x, again])).toThrow(at(2));
	expect(() => NamedDecls.create([x], new Set(["x"]))).toThrow(at(1));
	const table = NamedDecls.create([x]);
	expect(() =>
		NamedDecls.elt_id(table, named("z", 3), "site name of agent A"),
	).toThrow("'z' is not a declared site name of agent A");
});
