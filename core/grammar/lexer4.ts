/** Cuts model text in the newer syntax into tokens. */
import * as Marks from "../dataStructures/marks.ts";
import type * as Token from "./token.ts";

const directives = new Set<string>(Object.values(Marks.statement));
const effects = new Set<string>(Object.values(Marks.effect));
const primitives = new Set<string>([
	...Object.values(Marks.un_alg_op),
	...Object.values(Marks.bin_alg_op),
	...Object.values(Marks.state_alg_op),
	...Object.values(Marks.un_bool_op),
	...Object.values(Marks.constant),
	...Object.keys(Marks.synonym),
]);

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
		String.raw`[^\S\n]+`,
		String.raw`\/\/[^\r\n]*`,
		name,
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

function kind(text: string): Token.kind {
	const first = text[0];
	if (/[A-Za-z]/.test(first)) return Marks.reserved.has(text) ? "mark" : "name";
	if (/\d/.test(first)) return /^\d+$/.test(text) ? "integer" : "real";
	if (text.length === 1 && short_signs.has(first)) return "mark";
	switch (first) {
		case "_":
			return "name";
		case "'":
			return is_closed(text) ? "label" : "unterminated_label";
		case '"':
			return is_closed(text) ? "string" : "unterminated_string";
		case "%":
			return directives.has(text) ? "mark" : "unknown_directive";
		case "$":
			return effects.has(text) ? "mark" : "unknown_intervention";
		case "[":
			return primitives.has(text) ? "mark" : "unknown_primitive";
		default:
			return long_signs.includes(text as (typeof long_signs)[number])
				? "mark"
				: "unknown_character";
	}
}

/** The tokens in their order, comments among them; the last one is the end. */
export function tokens(text: string): readonly Token.t[] {
	const tokens: Token.t[] = [];
	let line = 1;
	let line_start = 0;
	let at = 0;

	const add = (kind: Token.kind, text: string, from: number): void => {
		tokens.push({ kind, text, line, chr: from - line_start });
	};

	/** A comment may hold others, and texts in which its marks mean nothing. */
	const comment = (): void => {
		const inside = /\/\*|\*\/|"[^"\r\n]*"?|\n/g;
		inside.lastIndex = at;
		const opening = { kind: "comment", line, chr: at - line_start } as const;
		const own = tokens.length;
		let depth = 0;
		do {
			const found = inside.exec(text);
			if (found === null) {
				tokens.length = own;
				tokens.push({
					...opening,
					kind: "unterminated_comment",
					text: text.slice(at).split(/\r?\n/, 1)[0],
				});
				at = text.length;
				return;
			}
			const [mark] = found;
			if (mark === "\n") {
				line++;
				line_start = inside.lastIndex;
			} else if (mark === "/*") depth++;
			else if (mark === "*/") depth--;
			else if (!is_closed(mark))
				add("unterminated_string_in_comment", mark, found.index);
		} while (depth > 0);
		tokens.push({ ...opening, text: text.slice(at, inside.lastIndex) });
		at = inside.lastIndex;
	};

	while (at < text.length) {
		if (text.startsWith(Marks.comment[0], at)) {
			comment();
			continue;
		}
		piece.lastIndex = at;
		const [found] = piece.exec(text) as RegExpExecArray;
		if (found === "\n") {
			line++;
			line_start = at + 1;
		} else if (found.startsWith(Marks.line_comment)) add("comment", found, at);
		else if (/\S/.test(found)) add(kind(found), found, at);
		at += found.length;
	}
	add("end", "", at);
	return tokens;
}
