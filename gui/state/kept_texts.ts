/**
 * The texts of a project's files in the browser's storage. The page waits while something
 * is written there, and a text may have thirty thousand lines: so it is cut into pieces, of
 * which only those that have changed are written anew.
 */
import * as Storage from "./storage.ts";

/** By the name of the file. */
export type t = ReadonlyMap<string, text>;

type text = { readonly text: string; readonly pieces: readonly piece[] };

type piece = { readonly key: string; readonly length: number };

const longest_piece = 1 << 14;

/** The keys of all pieces begin with that of their project. */
const separator = "/";

export const is_piece = (key: string): boolean => key.includes(separator);

/**
 * Writes what the files have now. The former pieces stay until they are swept away. Answers
 * nothing if there is no room.
 */
export function write(
	owner: string,
	former: t,
	files: readonly (readonly [name: string, text: string])[],
): t | undefined {
	const texts = new Map<string, text>();
	for (const [name, text] of files) {
		const pieces = recut(former.get(name), text, (piece) => {
			const key = owner + separator + Math.random();
			return Storage.write(key, piece) ? key : undefined;
		});
		if (pieces === undefined) return undefined;
		texts.set(name, { text, pieces });
	}
	return texts;
}

const nothing: text = { text: "", pieces: [] };

/** The pieces before and behind a change stay as they are. */
function recut(
	{ text: former, pieces }: text = nothing,
	text: string,
	put: (piece: string) => string | undefined,
): readonly piece[] | undefined {
	const is_still = (start: number, length: number, now: number): boolean =>
		text.startsWith(former.slice(start, start + length), now);
	let [first, from] = [0, 0];
	for (; first < pieces.length; first++) {
		const { length } = pieces[first];
		if (!is_still(from, length, from)) break;
		from += length;
	}
	let [last, to] = [pieces.length, text.length];
	for (; last > first; last--) {
		const { length } = pieces[last - 1];
		const start = to - length;
		if (start < from) break;
		if (!is_still(start + former.length - text.length, length, start)) break;
		to = start;
	}
	const changed: piece[] = [];
	const count = Math.ceil((to - from) / longest_piece);
	for (let n = 1; n <= count; n++) {
		const end = n === count ? to : from + longest_piece;
		const key = put(text.slice(from, end));
		if (key === undefined) return undefined;
		changed.push({ key, length: end - from });
		from = end;
	}
	return [...pieces.slice(0, first), ...changed, ...pieces.slice(last)];
}

export const keys = (texts: t, name: string): readonly string[] =>
	texts.get(name)?.pieces.map(({ key }) => key) ?? [];

export function read(
	files: readonly {
		readonly name: string;
		readonly pieces: readonly string[];
	}[],
): t {
	const texts = new Map<string, text>();
	for (const { name, pieces } of files) {
		const found = pieces.map((key) => Storage.read(key) ?? "");
		texts.set(name, {
			text: found.join(""),
			pieces: found.map(({ length }, n) => ({ key: pieces[n], length })),
		});
	}
	return texts;
}

/** Takes away the pieces of the project that these texts don't have. */
export function sweep(owner: string, texts: t): void {
	const used = new Set([...texts.keys()].flatMap((name) => keys(texts, name)));
	for (const key of Storage.keys())
		if (key.startsWith(owner + separator) && !used.has(key))
			Storage.write(key, undefined);
}
