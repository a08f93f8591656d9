/**
 * JSON as this system needs it. Integers and reals stay apart (`2` is not
 * `2.0`), the members of an object keep their order and their repetitions, and
 * values nested a hundred thousand deep are no danger to the stack. Documents
 * too large for one text are written to a sink piece by piece and read from a
 * lexer over chunks.
 */

/** An integer is a plain number; everything else that is numeric is a real. */
export type t =
	| null
	| boolean
	| string
	| number
	| real
	| members
	| readonly t[]
	| delayed
	| written;

export type real = { readonly kind: "real"; readonly value: number };

/**
 * An object: its names, and in the same order their values. Objects made alike
 * share their names, which spares most of the memory of large documents.
 */
export type members = {
	readonly kind: "object";
	readonly names: readonly string[];
	readonly values: readonly t[];
};

/**
 * A part of a document that is made only when it is its turn to be written, so that
 * not all of a large one has to be there at once. Readers never meet any.
 */
export type delayed = { readonly kind: "delayed"; readonly make: () => t };

/** A part that is at hand as its text. Readers never make any. */
export type written = { readonly kind: "written"; readonly text: string };

export type member = readonly [name: string, value: t];

/** Large tables are mostly empty. */
const zero: real = { kind: "real", value: 0 };

export const real = (value: number): t =>
	Object.is(value, 0) ? zero : { kind: "real", value };

export const record = (names: readonly string[], values: readonly t[]): t => ({
	kind: "object",
	names,
	values,
});

export const object = (members: readonly member[]): t =>
	record(
		members.map(([name]) => name),
		members.map(([, value]) => value),
	);

export const members = ({ names, values }: members): readonly member[] =>
	names.map((name, i) => [name, values[i]]);

export const is_list = (json: t): json is readonly t[] => Array.isArray(json);

const is = (kind: string, json: t): boolean =>
	typeof json === "object" &&
	json !== null &&
	"kind" in json &&
	json.kind === kind;

export const is_object = (json: t): json is members => is("object", json);

export const is_real = (json: t): json is real => is("real", json);

export const is_delayed = (json: t): json is delayed => is("delayed", json);

/** The value of the first member with this name, `undefined` without one. */
export const member = (
	{ names, values }: members,
	name: string,
): t | undefined => values[names.indexOf(name)];

/** A value that is JSON, but not the JSON that was expected there. */
export class Type_error extends Error {
	override readonly name = "Json.Type_error";
	readonly value: t;

	constructor(message: string, value: t) {
		super(message);
		this.value = value;
	}
}

/** Ends a reader that was given other JSON than it expects. */
export function refuse(message: string, value: t): never {
	throw new Type_error(message, value);
}

/** A text that is no JSON, or goes on where it should have ended. */
export class Syntax_error extends Error {
	override readonly name = "Json.Syntax_error";
}

// Writing

/** Where text goes as it is made: an array of chunks, a file, a message. */
export type sink = (text: string) => void;

/** Texts are handed to the sink once they have grown to this length. */
const chunk_length = 1 << 16;

export function write(json: t, sink: sink): void {
	type open = {
		readonly names: readonly string[] | undefined;
		readonly values: readonly t[];
		next: number;
	};
	const stack: open[] = [];
	const name_texts = new Map<string, string>();
	let text = "";
	let value: t = json;
	for (;;) {
		if (is_list(value)) {
			text += "[";
			stack.push({ names: undefined, values: value, next: 0 });
		} else if (is_object(value)) {
			text += "{";
			stack.push({ names: value.names, values: value.values, next: 0 });
		} else if (is_delayed(value)) {
			value = value.make();
			continue;
		} else text += scalar_text(value);
		for (;;) {
			const top = stack[stack.length - 1];
			if (top === undefined) {
				sink(in_one_piece(text));
				return;
			}
			const { names, values, next } = top;
			if (next === values.length) {
				text += names === undefined ? "]" : "}";
				stack.pop();
				continue;
			}
			if (next > 0) text += ",";
			if (names !== undefined) text += name_text(names[next], name_texts);
			value = values[next];
			top.next++;
			break;
		}
		if (text.length > chunk_length) {
			sink(in_one_piece(text));
			text = "";
		}
	}
}

/**
 * A text put together from others is kept as a tree of them, many times as large,
 * until somebody looks at a character. The answer has to matter, or the engine
 * leaves the look out; JSON never begins with a zero.
 */
const in_one_piece = (text: string): string =>
	text.charCodeAt(0) === 0 ? "" : text;

function name_text(name: string, known: Map<string, string>): string {
	let text = known.get(name);
	if (text === undefined) {
		text = `${JSON.stringify(name)}:`;
		known.set(name, text);
	}
	return text;
}

function scalar_text(
	value: null | boolean | string | number | real | written,
): string {
	if (typeof value === "string") return JSON.stringify(value);
	if (typeof value === "object" && value !== null)
		return value.kind === "written" ? value.text : real_text(value.value);
	return String(value);
}

/** The shortest text that reads back as the same real, and as a real. */
function real_text(value: number): string {
	if (!Number.isFinite(value))
		throw new Type_error("JSON has no infinite numbers", String(value));
	const text = Object.is(value, -0) ? "-0" : String(value);
	return /[.e]/.test(text) ? text : `${text}.0`;
}

export function to_string(json: t): string {
	const chunks: string[] = [];
	write(json, (text) => chunks.push(text));
	return chunks.join("");
}

// Reading

/**
 * A place in a text that arrives in chunks. Only the chunk being read and what
 * an unfinished word needs is in memory.
 */
export type lexer = {
	text: string;
	position: number;
	/** How much text came before `text`; for messages. */
	passed: number;
	readonly chunks: Iterator<string>;
};

export function lexer(chunks: string | Iterable<string>): lexer {
	const all = typeof chunks === "string" ? [chunks] : chunks;
	return { text: "", position: 0, passed: 0, chunks: all[Symbol.iterator]() };
}

/** Makes more text available behind the position; false at the end. */
function refill(lexer: lexer): boolean {
	for (;;) {
		const next = lexer.chunks.next();
		if (next.done) return false;
		if (next.value === "") continue;
		lexer.passed += lexer.position;
		lexer.text = lexer.text.slice(lexer.position) + next.value;
		lexer.position = 0;
		return true;
	}
}

function fail(lexer: lexer, message: string): never {
	throw new Syntax_error(
		`${message} at character ${lexer.passed + lexer.position}`,
	);
}

/** The code of the character at the position, after white space; -1 at the end. */
function peek(lexer: lexer): number {
	for (;;) {
		const { text } = lexer;
		let position = lexer.position;
		while (position < text.length) {
			const code = text.charCodeAt(position);
			if (code !== 32 && code !== 10 && code !== 13 && code !== 9) {
				lexer.position = position;
				return code;
			}
			position++;
		}
		lexer.position = position;
		if (!refill(lexer)) return -1;
	}
}

/** Passes the mark if it is the next thing in the text, and says whether it was. */
export function accept(lexer: lexer, mark: string): boolean {
	if (peek(lexer) !== mark.charCodeAt(0)) return false;
	lexer.position++;
	return true;
}

export function expect(lexer: lexer, mark: string): void {
	if (!accept(lexer, mark)) fail(lexer, `"${mark}" expected`);
}

/** Reads the items of a list one at a time, so that none has to stay. */
export function* items<T>(
	lexer: lexer,
	read_item: (lexer: lexer) => T,
): Generator<T, void> {
	expect(lexer, "[");
	if (accept(lexer, "]")) return;
	do yield read_item(lexer);
	while (accept(lexer, ","));
	expect(lexer, "]");
}

export function read_string(lexer: lexer): string {
	if (peek(lexer) !== 34) fail(lexer, "A string was expected");
	let length = 1;
	for (;;) {
		const { text, position } = lexer;
		let escaped = false;
		let end = position + length;
		for (; end < text.length; end++) {
			const code = text.charCodeAt(end);
			if (code === 34) {
				lexer.position = end + 1;
				const inner = text.slice(position + 1, end);
				if (!escaped && length === 1) return inner;
				return unescaped(lexer, text.slice(position, end + 1));
			}
			if (code === 92) {
				escaped = true;
				if (end + 1 === text.length) break;
				end++;
			} else if (code < 32) {
				lexer.position = end;
				fail(lexer, "Control character in a string");
			}
		}
		length = end - position;
		if (!refill(lexer)) fail(lexer, "Unterminated string");
	}
}

function unescaped(lexer: lexer, quoted: string): string {
	try {
		return JSON.parse(quoted) as string;
	} catch {
		return fail(lexer, "Wrong escape in a string");
	}
}

const number_form = /^-?(0|[1-9][0-9]*)(\.[0-9]+)?([eE][-+]?[0-9]+)?$/;

function read_number(lexer: lexer): t {
	// Most numbers are short integers that end before the chunk does.
	const { text, position } = lexer;
	let value = 0;
	let end = position;
	let code = text.charCodeAt(end);
	for (; code >= 48 && code <= 57; code = text.charCodeAt(++end))
		value = 10 * value + code - 48;
	const length = end - position;
	const is_short =
		length === 1 ||
		(length > 1 && length < 16 && text.charCodeAt(position) !== 48);
	const is_integer = code !== 46 && code !== 101 && code !== 69;
	if (is_short && is_integer && end < text.length) {
		lexer.position = end;
		return value;
	}
	return read_any_number(lexer);
}

function read_any_number(lexer: lexer): t {
	for (;;) {
		const { text, position } = lexer;
		let end = position;
		let is_integer = true;
		for (; end < text.length; end++) {
			const code = text.charCodeAt(end);
			if (code >= 48 && code <= 57) continue;
			if (code === 46 || code === 101 || code === 69) is_integer = false;
			else if (code !== 43 && code !== 45) break;
		}
		if (end === text.length && refill(lexer)) continue;
		const word = text.slice(position, end);
		if (!number_form.test(word)) fail(lexer, "Wrong number");
		const value = Number(word);
		if (is_integer && !Number.isSafeInteger(value))
			fail(lexer, "Integer too large");
		lexer.position += end - position;
		return is_integer ? (value === 0 ? 0 : value) : real(value);
	}
}

function read_word(lexer: lexer): t {
	while (lexer.text.length - lexer.position < 5 && refill(lexer));
	for (const [word, value] of words)
		if (lexer.text.startsWith(word, lexer.position)) {
			lexer.position += word.length;
			return value;
		}
	return fail(lexer, "A JSON value was expected");
}

const words = [
	["null", null],
	["true", true],
	["false", false],
] as const;

/** Reads one value and stops right behind it. */
export function read(lexer: lexer): t {
	/** Where the parts of a list or an object begin among those not yet put together. */
	type open = { readonly value: number; readonly name: number | undefined };
	const stack: open[] = [];
	const values: t[] = [];
	const names: string[] = [];
	let values_end = 0;
	let names_end = 0;
	/** By depth: the names of the last object there. The next one is often alike. */
	const last_names: (readonly string[])[] = [];
	for (;;) {
		const code = peek(lexer);
		let value: t;
		if (code === 91) {
			lexer.position++;
			if (!accept(lexer, "]")) {
				stack.push({ value: values_end, name: undefined });
				continue;
			}
			value = [];
		} else if (code === 123) {
			lexer.position++;
			if (!accept(lexer, "}")) {
				stack.push({ value: values_end, name: names_end });
				names[names_end++] = read_name(lexer);
				continue;
			}
			value = object([]);
		} else if (code === 34) value = read_string(lexer);
		else if (code === 45 || (code >= 48 && code <= 57))
			value = read_number(lexer);
		else value = read_word(lexer);
		for (;;) {
			const top = stack[stack.length - 1];
			if (top === undefined) return value;
			values[values_end++] = value;
			if (accept(lexer, ",")) {
				if (top.name !== undefined) names[names_end++] = read_name(lexer);
				break;
			}
			stack.pop();
			const parts = values.slice(top.value, values_end);
			values_end = top.value;
			if (top.name === undefined) {
				expect(lexer, "]");
				value = parts;
				continue;
			}
			expect(lexer, "}");
			const depth = stack.length;
			if (!are_at(top.name, names, names_end, last_names[depth]))
				last_names[depth] = names.slice(top.name, names_end);
			names_end = top.name;
			value = record(last_names[depth], parts);
		}
	}
}

function are_at(
	from: number,
	names: readonly string[],
	end: number,
	known: readonly string[] | undefined,
): boolean {
	if (known?.length !== end - from) return false;
	for (let i = from; i < end; i++)
		if (known[i - from] !== names[i]) return false;
	return true;
}

function read_name(lexer: lexer): string {
	const name = read_string(lexer);
	expect(lexer, ":");
	return name;
}

/** Reads a text that holds one value and nothing behind it. */
export function of_string(text: string | Iterable<string>): t {
	const source = lexer(text);
	const json = read(source);
	if (peek(source) !== -1) fail(source, "The text should end");
	return json;
}
