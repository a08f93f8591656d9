/**
 * Messages between two programs, on a stream of text on which each has a delimiter behind
 * it. A worker hands values over beside a text; here they go before it, in messages of
 * their own. These begin with a mark that no JSON text begins with.
 */
import * as Tools from "../dataStructures/tools.ts";

const delimiter = Tools.default_message_delimiter;
const mark_of_part = "+";

/** The text of a message, piece by piece. */
export function* write(text: string, beside?: unknown): Generator<string> {
	if (beside !== undefined)
		for (const part of parts(beside)) {
			yield mark_of_part + JSON.stringify(part);
			yield delimiter;
		}
	yield text;
	yield delimiter;
}

/** Takes the stream in whatever pieces it comes, and hands each message on. */
export function reader(
	receive: (text: string, beside?: unknown) => void,
): (piece: string) => void {
	/** What has come of a message so far. */
	let begun: string[] = [];
	let beside: string[] = [];
	const end_message = (): void => {
		const text = begun.join("");
		begun = [];
		if (text.startsWith(mark_of_part)) {
			beside.push(JSON.parse(text.slice(mark_of_part.length)));
			return;
		}
		const parts = beside;
		beside = [];
		receive(text, parts.length === 0 ? undefined : value_of(parts));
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
		for (let start = 0; start < value.length; start += bytes_of_part)
			yield String.fromCharCode(
				...value.subarray(start, start + bytes_of_part),
			);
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

function value_of([kind, ...texts]: readonly string[]): unknown {
	switch (kind) {
		case "bytes":
			return bytes_of(texts);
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
