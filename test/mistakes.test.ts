/*
 * Compiles faulty models and compares the places of the mistakes with those expected. Each text
 * becomes a file named by its index, is read, and is then compiled; the errors thrown by compiling
 * are flattened into a list and shown as file and line, such as 0:3. The order of that list is
 * part of what is tested.
 */
import { expect, test } from "vitest";
import * as Eval from "../core/compiler/eval.ts";
import * as Named_model from "../core/compiler/named_model.ts";
import * as ExceptionDefn from "../core/dataStructures/exceptionDefn.ts";
import * as Model_text from "../core/grammar/model_text.ts";

/** The mistakes in the order in which they are told. */
async function found(
	...texts: string[]
): Promise<readonly ExceptionDefn.located[]> {
	const files = texts.map((text, i) => ({ name: `${i}`, text }));
	const { ast, messages } = Model_text.read(files);
	// A text that can't even be read fails the test here, so that only mistakes found by compiling
	// are counted.
	expect(messages).toEqual([]);
	try {
		await Eval.compile(
			{},
			Named_model.of_ast(ast, () => {}),
		);
		return [];
	} catch (error) {
		return ExceptionDefn.all_of(error).map((one) => {
			// An error without a place says nothing about the model, so the original one is thrown
			// on.
			if (!ExceptionDefn.is_located(one)) throw error;
			return one;
		});
	}
}

/** Their lines. */
const mistakes = async (...texts: string[]): Promise<readonly string[]> =>
	(await found(...texts)).map(
		({ range: { file, from } }) => `${file}:${from.line}`,
	);

const agents = "%agent: A(x{u p}, y)\n%agent: B(y)\n";

test.each([
	["each statement tells its own", "A(z) @ 1\nQ() @ 1\nA(x{u/q}) @ 'k'", "345"],
	["both directions tell one", "A(z) <-> A(z) @ 1, 1", "3"],
	[
		"every kind of statement is looked at",
		'%plot: \'k\'\n%init: |A()| A()\n%init: 1 C()\n%mod: alarm 0 do $STOP;\n%def: "seed" "x"',
		"34567",
	],
	[
		"what can only be told late is told too",
		"A(x{u}), A(x{u}), A(x{u}) @ 1 {2}\nA(z) @ 1",
		"34",
	],
	["a wrong variable counts as declared", "%var: 'k' 'l'\nA() @ 'k'", "3"],
	[
		"so does a wrong agent",
		"%agent: C(x, x)\nC(x{u/p}) @ 1\n%init: 1 C()",
		"3",
	],
	[
		"so does a wrong rule",
		"'r' A(z) @ 1\n%mod: [true] do $TRACK 'r' [true];",
		"3",
	],
	[
		"what is called like a wrong rule is looked at all the same",
		"'x' A(z) @ 1\n'x' A(y[.]) -> A(y[1]) @ 1\n%init: 1 A(x{q})",
		"345",
	],
	[
		"a name is declared once",
		"%token: t\n%token: t\n%var: 'k' 1\n%var: 'k' 2",
		"46",
	],
])("%s", async (_, text, lines) => {
	expect(await mistakes(agents + text)).toEqual(
		[...lines].map((line) => `0:${line}`),
	);
});

test("mistakes of several files come in the order of the files", async () => {
	expect(await mistakes(`${agents}A(z) @ 1`, "A(z) @ 1\nB(z) @ 1")).toEqual([
		"0:3",
		"1:1",
		"1:2",
	]);
});

test("a repeated name tells where it was declared, and its use makes no mistake", async () => {
	// The message names the file only if the first declaration is in another one. Site z exists
	// only in the repeated declaration of A, yet using it in the last line adds no mistake.
	const [other, same, ...more] = await found(
		agents,
		"%agent: A(z)\n%token: t\n%token: t\nA(z) @ 1",
	);
	expect(other.message).toBe("'A' is already declared in line 1 of 0");
	expect(same.message).toBe("'t' is already declared in line 2");
	expect(more).toEqual([]);
});
