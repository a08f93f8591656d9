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
const end_of_list_mark = "#";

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
		const is_list = Array.isArray(beside);
		for (const item of is_list ? beside : [beside])
			for (const part of parts(item))
				yield `${part_mark}${number} ${JSON.stringify(part)}${delimiter}`;
		const mark = is_list ? end_of_list_mark : end_mark;
		yield `${mark}${number} ${text}${delimiter}`;
	};
}

/** Takes the stream in whatever pieces it comes, and hands each text on. */
export function reader(
	receive: (text: string, beside?: unknown) => void,
): (piece: string) => void {
	/** What has come of a message so far. */
	let begun: string[] = [];
	/** What has come of each value. */
	const values = new Map<string, unknown[]>();
	const end_message = (): void => {
		const message = begun.join("");
		begun = [];
		const mark = message[0];
		if (![part_mark, end_mark, end_of_list_mark].includes(mark)) {
			receive(message);
			return;
		}
		const space = message.indexOf(" ");
		const number = message.slice(1, space);
		const text = message.slice(space + 1);
		const items = values.get(number) ?? [];
		if (mark === part_mark) {
			items.push(item_of(JSON.parse(text)));
			values.set(number, items);
		} else {
			values.delete(number);
			receive(text, mark === end_mark ? items[0] : items);
		}
	};
	return (piece) => {
		piece.split(delimiter).forEach((text, place) => {
			if (place > 0) end_message();
			begun.push(text);
		});
	};
}

// Texts and records are written as they are, bytes as the one text of a list

/** Long bytes come as several items, like any content of a file. */
function* parts(item: unknown): Generator<unknown> {
	if (!(item instanceof Uint8Array)) {
		yield item;
		return;
	}
	for (let start = 0; start < item.length; start += bytes_of_part)
		yield [String.fromCharCode(...item.subarray(start, start + bytes_of_part))];
}

/** A function takes only so many arguments. */
const bytes_of_part = 1 << 15;

const item_of = (part: unknown): unknown =>
	Array.isArray(part)
		? Uint8Array.from(part[0], (character: string) => character.charCodeAt(0))
		: without_null(part);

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
