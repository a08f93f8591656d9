/** Colours model text while it is typed, by the very tokens that the parser reads. */
import { StreamLanguage, type StringStream } from "@codemirror/language";
import * as Marks from "../../core/dataStructures/marks.ts";
import * as Klexer4 from "../../core/grammar/klexer4.ts";
import type * as Token from "../../core/grammar/token.ts";

/** What a line begins with. */
type state = {
	/** Comments may hold others: so many are open. */
	open_comments: number;
};

const by_kind: Partial<Record<Token.kind, string>> = {
	label: "labelName",
	string: "string",
	integer: "number",
	real: "number",
	comment: "comment",
};

/** The lexer has found these to be marks: the first character tells what they look like. */
function style({ kind, text }: Token.t): string | null {
	if (kind !== "mark") return by_kind[kind] ?? null;
	if (/^[%$A-Za-z]/.test(text)) return "keyword";
	if (text === Marks.rule.arrow || text === Marks.rule.two_way)
		return "operator";
	return /^\[./.test(text) ? "atom" : null;
}

const [open_comment, close_comment] = Marks.comment;
/** Within the quotes of a text the marks of a comment mean nothing. */
const comment_mark = /\/\*|\*\/|"[^"]*"/g;

function comment(stream: StringStream, state: state): string {
	comment_mark.lastIndex = stream.pos;
	do {
		const found = comment_mark.exec(stream.string);
		if (found === null) {
			stream.skipToEnd();
			break;
		}
		stream.pos = comment_mark.lastIndex;
		if (found[0] === open_comment) state.open_comments++;
		else if (found[0] === close_comment) state.open_comments--;
	} while (state.open_comments > 0);
	return "comment";
}

function token(stream: StringStream, state: state): string | null {
	if (state.open_comments > 0) return comment(stream, state);
	if (stream.eatSpace()) return null;
	if (stream.match(open_comment, false)) return comment(stream, state);
	const lexer = { ...Klexer4.make(stream.string), at: stream.pos };
	const token = Klexer4.token(lexer);
	const is_bond = token.kind === "integer" && stream.string[lexer.at] === "]";
	stream.pos = lexer.at;
	return is_bond ? null : style(token);
}

export const duvov_language = StreamLanguage.define<state>({
	name: "Duvov",
	startState: () => ({ open_comments: 0 }),
	token,
	languageData: {
		commentTokens: {
			line: Marks.line_comment,
			block: { open: open_comment, close: close_comment },
		},
	},
});
