/*
 * Checks results that are either a value or an error, together with a status: their form as text,
 * the refusal of malformed text, the messages made from thrown errors, and the chaining of steps.
 * One codec, for whole numbers and lists of messages, serves the tests of the text form.
 */
import { expect, test } from "vitest";
import * as Api_common from "../core/api/api_common.ts";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import type * as Loc from "../core/dataStructures/loc.ts";
import * as Result_util from "../core/dataStructures/result_util.ts";

const codec = Result_util.codec(JsonUtil.int, Result_util.messages_codec);
const range: Loc.t = {
	file: "f",
	from: { line: 3, chr: 4 },
	to: { line: 3, chr: 9 },
};

test("results travel as text, in either kind of brackets", () => {
	const created = Result_util.ok(7, "Created");
	expect(JsonUtil.string_of_write(created, codec)).toBe('["Ok",7,201]');
	for (const text of ['["Ok",7,201]', ' < "Ok" , 7 , 201 > '])
		expect(Result_util.read(Json.lexer(text), codec)).toEqual(created);
	// No status is given, and the text below ends in 400. The second message has no range, and the
	// field is then left out instead of written as null.
	const failed = Result_util.error([
		{ severity: "error", text: "No such agent", range },
		{ severity: "warning", text: "Unused" },
	] as const);
	const text = JsonUtil.string_of_write(failed, codec);
	expect(text).toBe(
		'["Error",[{"severity":"error","text":"No such agent","range":' +
			'{"file":"f","from":{"line":3,"chr":4},"to":{"line":3,"chr":9}}},' +
			'{"severity":"warning","text":"Unused"}],400]',
	);
	expect(JsonUtil.read_of_string(text, codec)).toEqual(failed);
});

test.each([
	['["Ok",7,203]', "203"],
	['["Maybe",7,200]', "Maybe"],
	['"Ok"', "result"],
	['["Error",[{"severity":"error","colour":"red"}],400]', "colour"],
	['["Error",[{"severity":"loud"}],400]', "loud"],
	['["Error",[{"severity":"quiet"}],400]', "no severity"],
])("%s is refused with a word about %s", (text, word) => {
	expect(() => JsonUtil.read_of_string(text, codec)).toThrow(word);
});

// The work is passed as a function, so that it throws inside `attempt`. All three throw a
// RangeError, but only the first two are about size: `toFixed` takes at most 100 digits, and its
// own message must survive.
test.each([
	[() => "x".repeat(2 ** 30), "There is not enough memory for so much"],
	[() => new Float64Array(2 ** 45), "There is not enough memory for so much"],
	[() => (1).toFixed(101), "RangeError: toFixed"],
])("%s fails with a word that helps", async (work, text) => {
	expect(await Api_common.attempt<unknown>(work)).toMatchObject({
		error: [{ text: expect.stringContaining(text) }],
	});
});

test("a step follows a success only, and its failure has a status of its own", () => {
	const half = (n: number): Result_util.outcome<number, string> =>
		n % 2 === 0
			? { kind: "Ok", value: n / 2 }
			: { kind: "Error", error: `${n} is odd` };
	const six: Result_util.t<number, string> = Result_util.ok(6, "Accepted");
	const three = Result_util.bind(six, half);
	// 6 is halved to 3, and the status of the first result is kept.
	expect(three).toEqual(Result_util.ok(3, "Accepted"));
	expect(Result_util.bind(six, half, { status: "OK" }).status).toBe("OK");
	// 3 is odd, so the step fails and the given error status replaces "Accepted". Without one, the
	// status is "Bad_request", as below.
	const failed = Result_util.bind(three, half, { error_status: "Conflict" });
	expect(failed).toEqual(Result_util.error("3 is odd", "Conflict"));
	expect(Result_util.bind(three, half).status).toBe("Bad_request");
	// After a failure the step is not run, and the very same object comes back.
	expect(Result_util.bind(failed, half)).toBe(failed);
});
