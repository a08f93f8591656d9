/**
 * Cuts model text in the older syntax into tokens. A statement ends with its line,
 * so the end of a line is an end for those who read tokens.
 */
import * as Marks from "../dataStructures/marks.ts";
import * as Klexer4 from "./klexer4.ts";
import type * as Token from "./token.ts";

export type t = Klexer4.t & {
	/** A text whose closing quote is missing: it holds the rest of the model. */
	unclosed: Token.t | undefined;
};

export const make = (text: string): t => ({
	...Klexer4.make(text),
	unclosed: undefined,
});

const { state, link, set, until } = Marks.older;
const words = new Set<string>([set, until]);

export function token(lexer: t): Token.t {
	skip_blanks(lexer);
	const { text, at, line, line_start } = lexer;
	const chr = at - line_start;
	const first = text[at];
	if (first === "\n" || first === undefined)
		return { kind: "end", text: "", line, chr };
	if (first === Marks.label[0]) return quoted(lexer, "label");
	if (first === Marks.text[0]) return quoted(lexer, "string");
	if (
		first === state ||
		(first === link && !text.startsWith(Marks.compare_op.DIFF, at))
	) {
		lexer.at++;
		return { kind: "mark", text: first, line, chr };
	}
	const token = Klexer4.token(lexer);
	return words.has(token.text) ? { ...token, kind: "mark" } : token;
}

/** Goes to the next line that says something; false if there is none. */
export function begin_line(lexer: t): boolean {
	for (;;) {
		skip_blanks(lexer);
		if (lexer.at === lexer.text.length) return false;
		if (lexer.text[lexer.at] !== "\n") return true;
		pass(lexer, lexer.at + 1);
	}
}

/** Whether the next line seems to go on with this one, without a backslash between. */
export const goes_on = (lexer: t): boolean =>
	begin_line(lexer) && /[^%']/.test(lexer.text[lexer.at]);

const blank = /[^\S\n]+|\/\/[^\n]*/y;
/** After a backslash the next line goes on with the statement. */
const continued = /\\[^\S\n]*\n/y;

function skip_blanks(lexer: t): void {
	const { text } = lexer;
	for (;;) {
		blank.lastIndex = continued.lastIndex = lexer.at;
		if (blank.test(text)) lexer.at = blank.lastIndex;
		else if (text.startsWith(Marks.comment[0], lexer.at)) {
			if (!skip_comment(lexer)) return;
		} else if (continued.test(text)) pass(lexer, continued.lastIndex);
		else return;
	}
}

/**
 * A comment may hold others, and texts in which its marks mean nothing. One that
 * does not end is no comment, and false.
 */
function skip_comment(lexer: t): boolean {
	const mark = /\/\*|\*\/|"[^"]*"/g;
	mark.lastIndex = lexer.at;
	let depth = 0;
	do {
		const found = mark.exec(lexer.text);
		if (found === null) return false;
		if (found[0] === Marks.comment[0]) depth++;
		else if (found[0] === Marks.comment[1]) depth--;
	} while (depth > 0);
	pass(lexer, mark.lastIndex);
	return true;
}

/** Goes on to this place, and takes note of the lines in between. */
function pass(lexer: t, end: number): void {
	const lines = lexer.text.slice(lexer.at, end).split("\n");
	lexer.at = end;
	if (lines.length === 1) return;
	lexer.line += lines.length - 1;
	lexer.line_start = end - lines[lines.length - 1].length;
}

/**
 * Ends of lines inside are no part of the text. Without a closing quote it goes on
 * to the end of the model.
 */
function quoted(lexer: t, kind: "label" | "string"): Token.t {
	const { text, at, line, line_start } = lexer;
	const quote = text[at];
	const closing = text.indexOf(quote, at + 1);
	const end = closing === -1 ? text.length : closing;
	const inner = text.slice(at + 1, end);
	pass(lexer, closing === -1 ? end : end + 1);
	const token = {
		kind,
		text: quote + inner.replace(/\r?\n/g, "") + quote,
		line,
		chr: at - line_start,
		to: { line: lexer.line, chr: lexer.at - lexer.line_start },
	};
	if (closing === -1) lexer.unclosed = token;
	return token;
}
