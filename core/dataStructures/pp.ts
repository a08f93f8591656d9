/** How printers put the texts of several things together. */
import * as Marks from "./marks.ts";

export const comma = `${Marks.separator} `;
export const space = " ";
export const line_break = "\n";

/** Between effects; the last one is followed by `Marks.end_of_effect` alone. */
export const terminator = `${Marks.end_of_effect} `;

/** Stands for a collection without elements, where nothing would be unclear. */
export const empty_set = "∅";

/** `trailing` closes every list that has an element. */
export const list = <T>(
	elements: readonly T[],
	separator: string,
	print: (element: T, index: number) => string,
	trailing = "",
): string =>
	elements.length === 0 ? "" : elements.map(print).join(separator) + trailing;

/** Each element behind its place: `[0: a; 1: b]`. */
export const plain_array = <T>(
	elements: readonly T[],
	print: (element: T) => string,
): string => `[${elements.map((x, i) => `${i}: ${print(x)}`).join("; ")}]`;

/** Parts that say nothing leave no blank. */
export const words = (...parts: readonly string[]): string =>
	parts.filter((part) => part !== "").join(space);

export const option = <T>(
	value: T | undefined,
	print: (value: T) => string,
	before = "",
): string => (value === undefined ? "" : before + print(value));

/** `1 event`, `2 events` */
export const counted = (
	count: number,
	one: string,
	several = `${one}s`,
): string => `${count} ${count === 1 ? one : several}`;

/** A text as it has to stand in the graph description language. */
export const dot_text = (text: string): string =>
	`"${text.replace(/["\\]/g, "\\$&")}"`;
