/**
 * A model text on its way from tokens to a syntax tree: how far it has been read,
 * and what to tell the modeller where it can't go on.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import type * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Ast from "./ast.ts";
import * as Slips from "./slips.ts";
import * as Token from "./token.ts";

/** Where the two syntaxes differ. */
export type syntax = {
	/** What follows the name of a site, in a mixture and where it is declared. */
	readonly site: (
		reader: t,
		name: Loc.annoted<string>,
	) => Ast.site<Ast.counter>;
	readonly declared_site: (
		reader: t,
		name: Loc.annoted<string>,
	) => Ast.site<Ast.counter_sig>;
	readonly between_token_changes: string;
	readonly malformed_token_change: string;
	readonly missing_rate?: string;
	/**
	 * What is said of anything that can't be read in a statement, an effect or a
	 * rate, by the mark that opens it.
	 */
	readonly messages: ReadonlyMap<string, string>;
	/** What may be behind an error. */
	readonly slips: typeof Slips.of_both;
	/** What to say of a token that is none, and nothing of the others. */
	readonly problem: (token: Token.t) => string | undefined;
};

/** What a message says first: `Malformed agent 'A'`, or nothing; or all it says. */
type construct = string | { readonly message: string };

export type t = {
	readonly syntax: syntax;
	readonly file: string;
	/** Cuts the next token off the text, or a comment. */
	readonly cut: () => Token.t;
	/** Those of the statement that is being read, and some that were looked at. */
	readonly tokens: Token.t[];
	/** How many of them have been read. */
	at: number;
	/** Those of the statement before. */
	behind: readonly Token.t[];
	construct: construct;
};

export const make = (syntax: syntax, file: string, cut: () => Token.t): t => ({
	syntax,
	file,
	cut,
	tokens: [],
	at: 0,
	behind: [],
	construct: "",
});

export function begin_statement(reader: t): void {
	reader.behind = reader.tokens.splice(0, reader.at);
	reader.at = 0;
	reader.construct = "";
}

// Looking at what comes next

/** The next token, or one further ahead. */
export function next(reader: t, ahead = 0): Token.t {
	const { tokens, at } = reader;
	while (tokens.length <= at + ahead) {
		const token = reader.cut();
		if (token.kind !== "comment") tokens.push(token);
	}
	return tokens[at + ahead];
}

export const sees = (reader: t, kind: Token.kind, ahead = 0): boolean =>
	next(reader, ahead).kind === kind;

export function sees_mark(reader: t, mark: string, ahead = 0): boolean {
	const token = next(reader, ahead);
	return token.text === mark && token.kind === "mark";
}

/** Whether the mark comes next in two tokens that touch each other. */
export const sees_joined = (reader: t, [first, second]: string): boolean =>
	sees_mark(reader, first) &&
	sees_mark(reader, second, 1) &&
	Token.is_joined(next(reader), next(reader, 1));

export const is_at_end = (reader: t): boolean => sees(reader, "end");

// Ranges

export const range_of_next = (reader: t): Loc.t =>
	Token.range(next(reader), reader.file);

/** Goes past the next token, of which only the range matters. */
export function take_range(reader: t): Loc.t {
	const range = range_of_next(reader);
	reader.at++;
	return range;
}

/** From the token at this place to the last one read. */
export function range_from(reader: t, place: number): Loc.t {
	const { from } = Token.range(reader.tokens[place], reader.file);
	const { to } = Token.range(reader.tokens[reader.at - 1], reader.file);
	return { file: reader.file, from, to };
}

// What can't be read

/** Whether a new statement seems to begin here, in a line of its own. */
function is_new_statement(reader: t): boolean {
	const { text, line } = next(reader);
	return (
		line > reader.tokens[reader.at - 1].line &&
		(text.startsWith("%") ||
			sees(reader, "label") ||
			(sees(reader, "name") && sees_mark(reader, Marks.sites[0], 1)))
	);
}

/**
 * Refuses the next token. A statement that breaks off is marked where it does, not
 * at the innocent one behind it.
 */
export function refuse(reader: t, message: string): never {
	const { syntax, behind, tokens, at, file } = reader;
	const breaks_off = at > 0 && (is_at_end(reader) || is_new_statement(reader));
	const rest = breaks_off ? [] : [0, 1, 2].map((ahead) => next(reader, ahead));
	const read = tokens.slice(0, at);
	const slip = Slips.advice(
		syntax.slips,
		shares_line(reader) ? [...behind, ...read] : read,
		rest,
	);
	if (breaks_off) {
		const { to } = Token.range(tokens[at - 1], file);
		const place = { file, from: to, to };
		throw new ExceptionDefn.Syntax_Error(message + slip, place);
	}
	throw new ExceptionDefn.Syntax_Error(
		(syntax.problem(rest[0]) ?? message) + (slip || Token.remedy(rest[0])),
		range_of_next(reader),
	);
}

/** Whether the statement begins in the line in which the one before ended. */
const shares_line = ({ behind, tokens }: t): boolean =>
	behind.at(-1)?.line === tokens[0].line;

/**
 * Refuses a statement that can't be read, and looks as if it belonged to the one
 * before: nobody writes two rules in one line.
 */
export function refuse_rest(reader: t): void {
	if (!shares_line(reader) || reader.tokens[0].text.startsWith("%")) return;
	reader.at = 0;
	refuse(reader, "I was expecting an operator or a new line");
}

/** What a message says first, then what should have stood there. */
export function expectation({ construct }: t, what: string): string {
	if (typeof construct === "object") return construct.message;
	return `${construct === "" ? "" : `${construct}, `}I was expecting ${what}`;
}

export const expected = (reader: t, what: string): never =>
	refuse(reader, expectation(reader, what));

/**
 * Reads something whose errors begin with this text, unless it is part of something
 * that has a message for everything. Its own message for everything goes first.
 */
export function within<T>(reader: t, construct: construct, read: () => T): T {
	const outer = reader.construct;
	if (typeof outer === "string" || typeof construct === "object")
		reader.construct = construct;
	const result = read();
	reader.construct = outer;
	return result;
}

/** Reads what the next mark opens, with the syntax's own message for it. */
export function opened<T>(reader: t, read: () => T): T {
	const message = reader.syntax.messages.get(next(reader).text);
	return message === undefined ? read() : within(reader, { message }, read);
}

// Reading on

/** Goes past the mark if it is there. */
export function accept(reader: t, mark: string): boolean {
	if (!sees_mark(reader, mark)) return false;
	reader.at++;
	return true;
}

export function accept_joined(reader: t, mark: string): boolean {
	if (!sees_joined(reader, mark)) return false;
	reader.at += 2;
	return true;
}

export function expect(reader: t, mark: string, what = `'${mark}'`): void {
	if (!accept(reader, mark)) expected(reader, what);
}

/** The next token's text with its place, if it is of this kind. */
export function take(
	reader: t,
	kind: "name" | "label" | "string",
): Loc.annoted<string> | undefined {
	const token = next(reader);
	if (token.kind !== kind) return undefined;
	reader.at++;
	const text = kind === "name" ? token.text : token.text.slice(1, -1);
	return [text, Token.range(token, reader.file)];
}

export const name = (reader: t, what: string): Loc.annoted<string> =>
	take(reader, "name") ?? expected(reader, what);

/** What the token stands for, whichever of its texts was written. */
export function meaning({ kind, text }: Token.t): string {
	const synonyms: { readonly [text: string]: string } = Marks.synonym;
	return kind === "mark" ? (synonyms[text] ?? text) : text;
}

/**
 * The number that comes next, if there is one, with the sign given. `.5` is cut in
 * two, as a dot means so much else.
 */
export function number(reader: t, sign = ""): Nbr.t | undefined {
	const token = next(reader);
	let text = meaning(token);
	if (text === Marks.constant.pi) text = "3.14159265";
	else if (sees_mark(reader, ".")) {
		const digits = next(reader, 1);
		if (digits.kind !== "integer" || !Token.is_joined(token, digits))
			return undefined;
		text += digits.text;
		reader.at++;
	} else if (
		token.kind !== "integer" &&
		token.kind !== "real" &&
		text !== Marks.constant.infinity
	)
		return undefined;
	reader.at++;
	return number_of_text(sign + text);
}

/** Integers have 32 bits if they fit, then 64; what is greater is a real. */
export function number_of_text(text: string): Nbr.t | undefined {
	const number = Nbr.of_text(
		text.replace(/0x[\da-f]+$/i, (hex) => `${BigInt(hex)}`),
	);
	if (number?.kind !== "I64") return number;
	const small = Nbr.I(Nbr.to_int(number));
	return Nbr.is_equal(small, number) ? small : number;
}

/** An integer, which may be negative. */
export function integer(reader: t, what: string): Loc.annoted<number> {
	const start = reader.at;
	const sign = accept(reader, Marks.un_alg_op.UMINUS) ? "-" : "";
	if (!sees(reader, "integer")) expected(reader, what);
	const number = number_of_text(sign + next(reader).text);
	if (number?.kind !== "I") return expected(reader, "a smaller number");
	reader.at++;
	return [number.value, range_from(reader, start)];
}

// After an error

/** With these a line goes on with the statement of the line before. */
const continuations = new Set<string>([
	Marks.rule.arrow,
	Marks.rule.two_way,
	Marks.rule.rate,
	Marks.separator,
	Marks.sites[1],
	Marks.intervention.do,
	Marks.intervention.repeat,
	...Object.values(Marks.effect),
]);

/**
 * Leaves out the rest of the line in which the error was found, and the lines that
 * go on with its statement.
 */
export function skip_line(reader: t, error: ExceptionDefn.Syntax_Error): void {
	const has_begun = reader.at > 0;
	const skip = (line: number): void => {
		while (!is_at_end(reader) && next(reader).line <= line) reader.at++;
	};
	skip(error.range.to.line);
	while (has_begun && continuations.has(next(reader).text))
		skip(next(reader).line);
}
