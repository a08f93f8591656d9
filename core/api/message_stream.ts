/**
 * Messages between two programs, on a stream of text on which each has a delimiter behind
 * it. A worker hands values over beside a text; here they go before it, in messages of
 * their own. Others may go between these, so that nobody has to wait for a large value.
 */
import * as Tools from "../dataStructures/tools.ts";

const delimiter = Tools.default_message_delimiter;

// No JSON text begins like this. Behind the mark stands the number of the value.
const part_mark = "+";
const end_mark = "=";

/** Gives the messages for a text, each with its delimiter. */
export function writer(): (
	text: string,
	beside?: unknown,
) => Generator<string> {
	let last = 0;
	return function* (text, beside) {
		if (beside === undefined) {
			yield text + delimiter;
			return;
		}
		const number = ++last;
		for (const part of parts(beside))
			yield `${part_mark}${number} ${JSON.stringify(part)}${delimiter}`;
		yield `${end_mark}${number} ${text}${delimiter}`;
	};
}

/** Takes the stream in whatever pieces it comes, and hands each text on. */
export function reader(
	receive: (text: string, beside?: unknown) => void,
): (piece: string) => void {
	/** What has come of a message so far. */
	let begun: string[] = [];
	/** What has come of each value. */
	const values = new Map<string, string[]>();
	const end_message = (): void => {
		const message = begun.join("");
		begun = [];
		const mark = message[0];
		if (mark !== part_mark && mark !== end_mark) {
			receive(message);
			return;
		}
		const space = message.indexOf(" ");
		const number = message.slice(1, space);
		const text = message.slice(space + 1);
		const parts = values.get(number) ?? [];
		if (mark === part_mark) {
			parts.push(JSON.parse(text));
			values.set(number, parts);
		} else {
			values.delete(number);
			receive(text, value_of(parts));
		}
	};
	return (piece) => {
		piece.split(delimiter).forEach((text, place) => {
			if (place > 0) end_message();
			begun.push(text);
		});
	};
}

// Values as texts, of which the first one tells the kind. Each is short enough to be one

function* parts(value: unknown): Generator<string> {
	if (value instanceof Uint8Array) {
		yield "bytes";
		yield* texts_of_bytes(value);
	} else if (Array.isArray(value) && value[0] instanceof Uint8Array) {
		yield "pieces of bytes";
		for (const piece of value) yield* texts_of_bytes(piece);
	} else if (Array.isArray(value)) {
		yield "texts";
		yield* value;
	} else if (typeof value === "string") {
		yield "text";
		yield value;
	} else {
		yield "record";
		yield JSON.stringify(value);
	}
}

/** A function takes only so many arguments. */
const bytes_of_part = 1 << 15;

function* texts_of_bytes(bytes: Uint8Array): Generator<string> {
	for (let start = 0; start < bytes.length; start += bytes_of_part)
		yield String.fromCharCode(...bytes.subarray(start, start + bytes_of_part));
}

function value_of([kind, ...texts]: readonly string[]): unknown {
	switch (kind) {
		case "bytes":
			return bytes_of(texts);
		case "pieces of bytes":
			return [bytes_of(texts)];
		case "texts":
			return texts;
		case "text":
			return texts[0];
		default:
			return without_null(JSON.parse(texts[0]));
	}
}

function bytes_of(texts: readonly string[]): Uint8Array {
	const length = texts.reduce((sum, text) => sum + text.length, 0);
	const bytes = new Uint8Array(length);
	let place = 0;
	for (const text of texts)
		for (let i = 0; i < text.length; i++) bytes[place++] = text.charCodeAt(i);
	return bytes;
}

/** JSON has no other word for `undefined`. */
function without_null(json: unknown): unknown {
	if (Array.isArray(json)) return json.map(without_null);
	if (typeof json !== "object") return json;
	return json === null
		? undefined
		: Object.fromEntries(
				Object.entries(json).map(([name, inner]) => [
					name,
					without_null(inner),
				]),
			);
}
