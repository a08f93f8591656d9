import { expect, test } from "vitest";
import * as Zuravo_dev from "../core/api/zuravo_dev.ts";
import * as Json from "../core/dataStructures/json.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Ast_json from "../core/grammar/ast_json.ts";

/** A worker; each request is answered by what has been posted since. */
function worker() {
	const posted: string[] = [];
	let pauses = 0;
	const handle = Zuravo_dev.on_message(
		async () => {
			pauses++;
			await new Promise((resolve) => setTimeout(resolve));
		},
		(text) => posted.push(text),
	);
	return {
		handle,
		posted,
		pauses: () => pauses,
		ask: async (...command: Json.t[]): Promise<string> => {
			posted.length = 0;
			await handle(Json.to_string([7, command]));
			return posted.join();
		},
	};
}

const ok = (value: string) => `[7,["Ok",${value},200]]`;
const refused = /^\[7,\["Error",\[\{"severity":"error","text":"/;

test("model files are made, moved, changed and listed", async () => {
	const { ask } = worker();
	const steps = [
		["FileCatalog", [], "[]"],
		["FileCreate", [1, "a", "%token: t"], "null"],
		["FileCreate", [1, "b", ""], /Place 1 .*a/],
		["FileCreate", [-1, "b", ""], /-1/],
		["FileCreate", [0, "b", "%token: u"], "null"],
		["FileCatalog", [], '[{"id":"b","position":0},{"id":"a","position":1}]'],
		["FileMove", [0, "a"], /Place 0 .*b/],
		["FileGet", ["a"], '["%token: t",1]'],
		["FileMove", [1, "a"], "null"],
		["FileMove", [3, "a"], "null"],
		["FileUpdate", ["a", "%token: v"], "null"],
		["FileGet", ["a"], '["%token: v",3]'],
		// A file that is created again leaves its former place.
		["FileCreate", [1, "a", "%token: w"], "null"],
		["FileDelete", ["b"], "null"],
		["FileCatalog", [], '[{"id":"a","position":1}]'],
		["FileGet", ["b"], /"b/],
		["FileMove", [5, "b"], /"b/],
		["FileUpdate", ["b", ""], /"b/],
		["FileDelete", ["b"], /"b/],
	] as const;
	for (const [directive, args, expected] of steps) {
		const answer = await ask(directive, ...args);
		if (typeof expected === "string") expect(answer).toBe(ok(expected));
		else {
			expect(answer).toMatch(refused);
			expect(answer.replaceAll("\\", "")).toMatch(expected);
		}
	}
});

test("a project is read in the order of its files, and only when one has changed", async () => {
	const { ask, pauses } = worker();
	const empty = Json.to_string(Ast_json.codec.to_json(Ast.empty_compil));
	expect(await ask("ProjectParse")).toBe(ok(empty));
	await ask("FileCreate", 1, "second", "%var: 'y' 2 * 'x'\n");
	await ask("FileCreate", 0, "first", "%var: 'x' 1\n");
	const parsed = await ask("ProjectParse");
	expect(parsed.indexOf('"x"')).toBeLessThan(parsed.indexOf('"y"'));
	expect(parsed).toMatch(/"first","second"/);
	expect(pauses()).toBe(2);
	expect(await ask("ProjectParse")).toBe(parsed);
	expect(pauses()).toBe(2);

	await ask("FileUpdate", "first", "%var: 'x' 1 1\n%token: t\n%var: 3\n");
	await ask("FileUpdate", "second", "%plot: )\n");
	const errors = await ask("ProjectParse");
	expect(errors).toMatch(refused);
	const places = [...errors.matchAll(/"file":"(\w+)".*?"line":(\d+)/g)].map(
		([, file, line]) => `${file} ${line}`,
	);
	expect(places).toEqual(["first 1", "first 3", "second 1"]);

	// What is given in place of the files is not read again.
	const model = Json.of_string(parsed.slice(9, -6));
	expect(await ask("ProjectOverwrite", "all", model)).toBe(ok("null"));
	expect(await ask("ProjectParse")).toBe(parsed);
	expect(await ask("FileCatalog")).toBe(ok('[{"id":"all","position":0}]'));
	expect(await ask("FileGet", "all")).toMatch(/%var:.*%var:/);
	expect(pauses()).toBe(4);
});

test("other requests go first while a project is read, and it is read again if they change it", async () => {
	const { ask, handle, posted } = worker();
	await ask("FileCreate", 0, "a", "%token: t");
	posted.length = 0;
	const reading = handle('[1,["ProjectParse"]]');
	await handle('[2,["FileUpdate","a","%token: u"]]');
	await reading;
	expect(posted.map((text) => text.slice(0, 8))).toEqual([
		'[2,["Ok"',
		'[1,["Ok"',
	]);
	expect(posted[1]).toMatch('"t"');
	expect(await ask("ProjectParse")).toMatch('"u"');
});

test("whatever can't be read is answered, under its number if it has one", async () => {
	const { handle, posted } = worker();
	const cases = [
		['[4,["Nope"]]', /^\[4,\["Error",\[.*"Invalid directive: Nope"/],
		['[5,["FileGet"]]', /^\[5,\["Error",\[.*"Exception raised: /],
		['[5,["FileGet",3]]', /^\[5,\["Error",\[.*"Exception raised: /],
		['[6,["FileGet"', /^\[6,\["Error",\[.*"Exception raised: /],
		[
			"hello",
			/^".*\\nMessage format must be \[ id, \[\\"Request\\", ... \] \]"$/,
		],
		[
			'["7",[]]',
			/^".*\\nMessage format must be \[ id, \[\\"Request\\", ... \] \]"$/,
		],
	] as const;
	for (const [text, expected] of cases) {
		posted.length = 0;
		await handle(text);
		expect(posted).toHaveLength(1);
		expect(posted[0]).toMatch(expected);
	}
});
