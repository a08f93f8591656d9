/** Cuts model text in the newer syntax into tokens. */
import * as Marks from "../dataStructures/marks.ts";
import * as Token from "./token.ts";

/** A text, and how far it has been cut. */
export type t = {
	readonly text: string;
	at: number;
	line: number;
	line_start: number;
};

export const make = (text: string): t => ({
	text,
	at: 0,
	line: 1,
	// A mark of the encoding that some editors put in front is no character of the line.
	line_start: text.startsWith("\ufeff") ? 1 : 0,
});

/**
 * The signs of more than one character that mean the same wherever they stand.
 * `||` may also close one pattern count and open the next, and `<-` compare with a
 * negative number: they are left in two tokens, for the parser to join.
 */
const long_signs = [
	Marks.rule.two_way,
	Marks.rule.arrow,
	Marks.bin_bool_op.AND,
	Marks.compare_op.DIFF,
	Marks.counter.at_least,
	Marks.counter.at_most,
	Marks.counter.change,
];

const short_signs = new Set("@,(){}[]|.+*-^/<>=:#;?_");

const name = String.raw`(?:[A-Za-z]|_\w)\w*`;

/** The next piece of text, whatever it is; its first character tells its kind. */
const piece = new RegExp(
	[
		String.raw`\/\/[^\r\n]*`,
		name,
		String.raw`0[xX][\da-fA-F]+`,
		String.raw`\d+(?:\.\d*)?(?:[eE][-+]?\d+)?`,
		String.raw`'[^'\r\n]*'?`,
		String.raw`"[^"\r\n]*"?`,
		String.raw`%\w*:?`,
		String.raw`\$\w*`,
		String.raw`\[${name}[-+]?\]`,
		...long_signs.map((sign) => sign.replace(/[+|^$]/g, "\\$&")),
		"[^]",
	].join("|"),
	"uy",
);

const is_closed = (text: string): boolean =>
	text.length > 1 && text.endsWith(text[0]);

const word = (text: string, otherwise: keyof typeof Token.words): Token.kind =>
	Token.words[otherwise].has(text) ? "mark" : otherwise;

function kind(text: string): Token.kind {
	const first = text[0];
	if (text.startsWith(Marks.line_comment)) return "comment";
	if (/[A-Za-z]/.test(first)) return Marks.reserved.has(text) ? "mark" : "name";
	if (/\d/.test(first)) return /^(\d+|0x.*)$/i.test(text) ? "integer" : "real";
	if (text.length === 1 && short_signs.has(first)) return "mark";
	switch (first) {
		case "_":
			return "name";
		case "'":
			return is_closed(text) ? "label" : "unterminated_label";
		case '"':
			return is_closed(text) ? "string" : "unterminated_string";
		case "%":
			return word(text, "unknown_directive");
		case "$":
			return word(text, "unknown_intervention");
		case "[":
			return word(text, "unknown_primitive");
		default:
			return long_signs.includes(text as (typeof long_signs)[number])
				? "mark"
				: "unknown_character";
	}
}

/** The next token, which may be a comment; the end comes as often as it is asked. */
export function token(lexer: t): Token.t {
	const { text } = lexer;
	skip_blanks(lexer);
	const { at, line, line_start } = lexer;
	const chr = at - line_start;
	if (at === text.length) return { kind: "end", text: "", line, chr };
	if (text.startsWith(Marks.comment[0], at)) return comment(lexer);
	piece.lastIndex = at;
	piece.test(text);
	lexer.at = piece.lastIndex;
	const found = text.slice(at, lexer.at);
	return { kind: kind(found), text: found, line, chr };
}

function skip_blanks(lexer: t): void {
	for (; lexer.at < lexer.text.length; lexer.at++) {
		const character = lexer.text[lexer.at];
		if (character === "\n") {
			lexer.line++;
			lexer.line_start = lexer.at + 1;
		} else if (character !== " " && character.trim() !== "") return;
	}
}

/** A comment may hold others, and texts in which its marks mean nothing. */
function comment(lexer: t): Token.t {
	const { text, at, line, line_start } = lexer;
	const opening = { line, chr: at - line_start };
	const mark = /\/\*|\*\/|"[^"\r\n]*"?|\n/g;
	mark.lastIndex = at;
	let problem: Token.t | undefined;
	let depth = 0;
	do {
		const found = mark.exec(text);
		if (found === null) {
			lexer.at = text.length;
			return (
				problem ?? {
					kind: "unterminated_comment",
					text: Marks.comment[0],
					...opening,
				}
			);
		}
		const [inside] = found;
		if (inside === "\n") {
			lexer.line++;
			lexer.line_start = mark.lastIndex;
		} else if (inside === "/*") depth++;
		else if (inside === "*/") depth--;
		else if (!is_closed(inside)) {
			problem ??= {
				kind: "unterminated_string_in_comment",
				text: inside,
				line: lexer.line,
				chr: found.index - lexer.line_start,
			};
			mark.lastIndex = found.index + 1;
		}
	} while (depth > 0);
	lexer.at = mark.lastIndex;
	return (
		problem ?? { kind: "comment", text: text.slice(at, lexer.at), ...opening }
	);
}
