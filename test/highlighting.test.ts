/*
 * Parses short texts of the model language, collects what the highlighter colours, and compares
 * that with a list written by hand. Text without a colour is missing from the list, so the cases
 * also tell what must stay plain, such as $DINNER or a label that is never closed.
 */
import { classHighlighter, highlightTree } from "@lezer/highlight";
import { expect, test } from "vitest";
import { duvov_language } from "../gui/ui/duvov_language.ts";

/** The coloured pieces of a text, each behind its colour's name. */
function colours(text: string): string {
	const pieces: string[] = [];
	const tree = duvov_language.parser.parse(text);
	highlightTree(tree, classHighlighter, (from, to, name) => {
		// From a name such as tok-keyword, all up to the last tok- is cut off.
		pieces.push(`${name.replace(/.*tok-/, "")} ${text.slice(from, to)}`);
	});
	return pieces.join(", ");
}

test.each([
	["%agent: R(y{u p})", "keyword %agent:"],
	["%init:", "keyword %init:"],
	[
		"'a rule' R(l[1/.]) @ 2.5e-3",
		"labelName 'a rule', number 1, number 2.5e-3",
	],
	["-0x1F * [log] [E+]", "number 0x1F, atom [log], atom [E+]"],
	["A() -> B() <-> . - 1", "operator ->, operator <->, number 1"],
	["undo repeat A1", "keyword repeat"],
	['$DIN "a" $DINNER [true]', 'keyword $DIN, string "a", atom [true]'],
	["'open A()", ""],
	["/* /* */ 1 */ 2", "comment /* /* */ 1 */, number 2"],
	[
		'/* "*/" 1\n\n2 */ 3 // 4',
		'comment /* "*/" 1, comment 2 */, number 3, comment // 4',
	],
])("%s", (text, pieces) => {
	expect(colours(text)).toBe(pieces);
});
