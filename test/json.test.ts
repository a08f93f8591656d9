/*
 * Checks reading and writing of JSON at two levels: text to plain values and back, and codecs that
 * turn values into typed data. Text may come and go in chunks, so several tests look at where a
 * chunk ends or what has been made by then. The last test covers codecs for messages that may hold
 * more than the reader knows.
 */
import { expect, test } from "vitest";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";

// A plain JavaScript object would put the key "2" before "10" and keep only one of the two "2"
// members. Writing back the same text shows that members are kept as a list.
test("integers, reals, member order and repetitions survive", () => {
	const text =
		'{"10":1,"2":[1.0,-0.5,1e-7,{}],"a\\u001e\\"é":null,"2":[true,false,[]]}';
	expect(Json.to_string(Json.of_string(text))).toBe(text);
	expect(Json.of_string("2")).toBe(2);
	expect(Json.of_string("2.0")).toEqual(Json.real(2));
});

test("a document may be cut into chunks anywhere", () => {
	const text = ' {"a\\\\b" : [ -12.5e3 , 407, "x\\ny", null ], "c":true} ';
	const whole = Json.of_string(text);
	// Size 1 cuts at every place, also within an escape, a number or the word null; the larger
	// sizes mix whole and cut tokens.
	for (let size = 1; size < 9; size++) {
		const chunks: string[] = [];
		for (let i = 0; i < text.length; i += size)
			chunks.push(text.slice(i, i + size));
		expect(Json.of_string(chunks)).toEqual(whole);
	}
});

test("the items of a large document are made one after the other", () => {
	// An item this long fills a chunk by itself, so the count of items made at each chunk tells
	// whether the writer waits before it makes the next.
	const item = "x".repeat(100_000);
	let made = 0;
	const codec = JsonUtil.list(
		JsonUtil.delayed(
			JsonUtil.map(
				JsonUtil.string,
				(value: number) => {
					made++;
					return item + value;
				},
				(text) => Number(text.slice(item.length)),
			),
		),
	);
	const made_before: number[] = [];
	const chunks: string[] = [];
	JsonUtil.write([7, 8, 9], codec, (text) => {
		made_before.push(made);
		chunks.push(text);
	});
	expect(made_before.slice(0, 3)).toEqual([1, 2, 3]);
	expect(codec.of_json(Json.of_string(chunks))).toEqual([7, 8, 9]);
});

test("depth is no danger to the stack", () => {
	const depth = 300_000;
	// A reader or writer that called itself for each level would overflow the stack at this depth.
	const text = "[".repeat(depth) + "]".repeat(depth);
	expect(Json.to_string(Json.of_string(text))).toBe(text);
});

test.each([
	"",
	"[1,]",
	"[1 2]",
	'{"a"}',
	"01",
	"1.",
	"nul",
	'"a\nb"',
	'"a',
	"[] []",
	"99999999999999999999",
])("%j is refused", (text) => {
	expect(() => Json.of_string(text)).toThrow(Json.Syntax_error);
});

test("a message may come from a newer program, but lacks nothing", () => {
	const point = JsonUtil.open_record<{ at: number; name: string | undefined }>(
		{ at: JsonUtil.float, name: JsonUtil.option(JsonUtil.string) },
		{ at: "x" },
	);
	const text = '{"x":2.0,"name":null}';
	expect(JsonUtil.string_of_write({ at: 2, name: undefined }, point)).toBe(
		text,
	);
	// The unknown "colour" is skipped, members may come in any order, the last "x" wins, and the
	// words after the closing brace are not read.
	const newer = '{"colour":[1],"name":"a","x":1,"x":2} and more';
	expect(JsonUtil.read(Json.lexer(newer), point)).toEqual({ at: 2, name: "a" });
	// An optional member has to be there as null when it has no value; leaving it out is an error.
	expect(() => JsonUtil.read_of_string('{"x":1}', point)).toThrow('"name" is');
	const pair = JsonUtil.open_tuple(JsonUtil.int, JsonUtil.string);
	expect(JsonUtil.read_of_string('[1,"a",2]', pair)).toEqual([1, "a"]);
	expect(() => JsonUtil.read_of_string("[1]", pair)).toThrow("missing");
});
