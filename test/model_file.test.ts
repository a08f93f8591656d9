/*
 * Runs the compiler on files held in a record, through a host that gathers what is printed in two
 * strings, so that output and errors can be compared as plain text. The examples test takes a
 * shorter way: it hands the real files straight to the parser, which must report no error.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import * as Model_file from "../core/cli/model_file.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";

/** Reads the files from the last to the first, and tells what is printed. */
function compile(files: { readonly [name: string]: string }) {
	const printed = { text: "", errors: "" };
	const host = {
		read_file: (name: string) => files[name],
		print: (text: string) => {
			printed.text += text;
		},
		print_error: (text: string) => {
			printed.errors += text;
		},
	};
	const add = (compil: Ast.parsing_compil, file: string) =>
		Model_file.compile(host, compil, file, "V4");
	// One model is threaded through the calls, starting empty. For a and b, b is parsed first, yet
	// the names come out as a, b, because an earlier file goes in front of what is already there.
	const run = () => Object.keys(files).reduceRight(add, Ast.empty_compil);
	return { run, printed };
}

test("a model may stand in several files", () => {
	const { run, printed } = compile({ a: "%token: x", b: "%token: y" });
	const { filenames, tokens } = run();
	expect(filenames).toEqual(["a", "b"]);
	expect(tokens.map(([name]) => name)).toEqual(["x", "y"]);
	expect(printed.text).toBe("Parsing b...\ndone\nParsing a...\ndone\n");
});

test("every error is shown with its line, and ends the program", () => {
	// The line ends are \r\n, but the excerpts must show no trace of them. The tab counts as one
	// character, so [lgo] begins at 8 and ends before 13.
	const { run, printed } = compile({
		f: "%token: t\r\n\t%plot: [lgo] 2\r\n%var: k",
	});
	expect(run).toThrow(expect.objectContaining({ status: 3 }));
	expect(printed).toEqual({
		text: "Parsing f...\ndone\n",
		errors: `
File "f", line 2, characters 8-13:
	%plot: [lgo] 2
	       ^^^^^
Unknown primitive: [lgo]. Did you mean '[log]'?

File "f", line 3, characters 7-7:
%var: k
       ^
Illegal definition of variable 'k', I was expecting an expression
`,
	});
});

test.each(readdirSync("examples"))("the example %s reads well", (name) => {
	const text = readFileSync(`examples/${name}`, "utf8");
	expect(Kparser4.model(text, name).errors).toEqual([]);
});
