/**
 * Where something stands in a model text. Every declaration, name, expression
 * and message carries its range, so that whatever is said about it can be shown
 * at its place.
 */
import * as Json from "./json.ts";
import * as JsonUtil from "./jsonUtil.ts";

/** Lines count from 1, columns (in UTF-16 units) from 0. */
export type position = { readonly line: number; readonly chr: number };

/** `to` is just behind the last character. */
export type t = {
	readonly file: string;
	readonly from: position;
	readonly to: position;
};

export type annoted<T> = readonly [value: T, range: t];

const nowhere: position = { line: 0, chr: 0 };

/** The range of what was made without any text. */
export const dummy: t = { file: "", from: nowhere, to: nowhere };

export const equal = (a: t, b: t): boolean =>
	a.file === b.file &&
	a.from.line === b.from.line &&
	a.from.chr === b.from.chr &&
	a.to.line === b.to.line &&
	a.to.chr === b.to.chr;

/** Ranges cross workers as text, so the dummy one is known by its content. */
export const is_dummy = (range: t): boolean => equal(range, dummy);

/** From the beginning of the first range to the end of the second. */
export function merge(first: t, second: t): t {
	if (is_dummy(first)) return second;
	if (is_dummy(second)) return first;
	return { file: first.file, from: first.from, to: second.to };
}

/** Whether a cursor touches the range; just behind its end still does. */
export const is_included_in = (
	range: t,
	file: string,
	{ line, chr }: position,
): boolean =>
	file === range.file &&
	range.from.line <= line &&
	line <= range.to.line &&
	(line !== range.from.line || range.from.chr <= chr) &&
	(line !== range.to.line || chr <= range.to.chr);

// Values with their range

export const value = <T>([value]: annoted<T>): T => value;

export const range_of = <T>([, range]: annoted<T>): t => range;

export const copy_annot = <T>(
	[, range]: annoted<unknown>,
	value: T,
): annoted<T> => [value, range];

export const map_annot = <A, B>(
	[value, range]: annoted<A>,
	f: (value: A) => B,
): annoted<B> => [f(value), range];

export const annot_with_dummy = <T>(value: T): annoted<T> => [value, dummy];

export const is_annoted_with_dummy = ([, range]: annoted<unknown>): boolean =>
	is_dummy(range);

// Text

export function print({ file, from, to }: t): string {
	const place = file === "" ? "" : `File "${file}", `;
	const lines =
		from.line === to.line
			? `line ${from.line}`
			: `lines ${from.line}-${to.line}`;
	return `${place}${lines}, characters ${from.chr}-${to.chr}:`;
}

/** Short, and on one line: `binding.duvov:3:4-9`. */
export const to_string = ({ file, from, to }: t): string =>
	`${file}:${from.line}:${from.chr}-` +
	(from.line === to.line ? `${to.chr}` : `${to.line}:${to.chr}`);

export const print_annoted = <T>(
	[value, range]: annoted<T>,
	print_value: (value: T) => string,
): string => `${print(range)}\n${print_value(value)}`;

// JSON

/** Numbers that stand for file names where many ranges are written. */
export type file_table = ReadonlyMap<string, number>;

const invalid_location = "Invalid location";

/**
 * The short form of a range. A writer that has a table and a reader that has the
 * names in the same order exchange numbers for the files.
 */
export function compact(
	table?: file_table,
	names: readonly string[] = [],
): JsonUtil.codec<t> {
	return {
		to_json: (range) => {
			if (is_dummy(range)) return null;
			const { file, from, to } = range;
			const members: Json.member[] = [
				["file", table?.get(file) ?? file],
				["bline", from.line],
				["bchr", from.chr],
				["echr", to.chr],
			];
			if (from.line !== to.line) members.unshift(["eline", to.line]);
			return Json.object(members);
		},
		of_json: (json) => {
			if (json === null) return dummy;
			const refuse = () => Json.refuse(invalid_location, json);
			if (!Json.is_object(json) || json.names.length > 5) return refuse();
			const int = (name: string): number => {
				const value = Json.member(json, name);
				return typeof value === "number" ? value : refuse();
			};
			const name = Json.member(json, "file");
			const file = typeof name === "number" ? names[name] : name;
			if (typeof file !== "string") return refuse();
			const from = { line: int("bline"), chr: int("bchr") };
			const last = Json.member(json, "eline") ?? null;
			const line = last === null ? from.line : int("eline");
			return { file, from, to: { line, chr: int("echr") } };
		},
	};
}

const plain_range = compact();

/** A value with its range, which is left out where there is none. */
export function annoted<T>(
	codec: JsonUtil.codec<T>,
	range: JsonUtil.codec<t> = plain_range,
): JsonUtil.codec<annoted<T>> {
	return {
		to_json: ([value, place]) => {
			const val: Json.member = ["val", codec.to_json(value)];
			const loc = range.to_json(place);
			return Json.object(loc === null ? [val] : [val, ["loc", loc]]);
		},
		of_json: (json) => {
			const val = Json.is_object(json) ? Json.member(json, "val") : undefined;
			if (!Json.is_object(json) || val === undefined || json.names.length > 2)
				return Json.refuse(invalid_location, json);
			const loc = Json.member(json, "loc");
			if (json.names.length === 2 && loc === undefined)
				return Json.refuse(invalid_location, json);
			return [
				codec.of_json(val),
				loc === undefined ? dummy : range.of_json(loc),
			];
		},
	};
}

const position = JsonUtil.record<position>("Invalid position", {
	line: JsonUtil.int,
	chr: JsonUtil.int,
});

/** The form that messages carry. */
export const codec: JsonUtil.codec<t> = JsonUtil.record<t>(invalid_location, {
	file: JsonUtil.string,
	from: position,
	to: position,
});

/** The names of the files that ranges refer to. That of no file comes first. */
export const filenames = JsonUtil.map<readonly string[], readonly string[]>(
	JsonUtil.list(JsonUtil.string),
	(names) => ["", ...names],
	(names) => names.slice(1),
);

/**
 * The form of a document in which ranges name their file by its place in the
 * member `filenames`. `with_ranges` makes it from the form of the ranges.
 */
export const document = <T extends { readonly filenames: readonly string[] }>(
	with_ranges: (range: JsonUtil.codec<t>) => JsonUtil.codec<T>,
): JsonUtil.codec<T> => ({
	to_json: (value) => {
		const names = ["", ...value.filenames];
		const table = new Map(names.map((name, i) => [name, i]));
		return with_ranges(compact(table)).to_json(value);
	},
	of_json: (json) => {
		const member = Json.is_object(json) && Json.member(json, "filenames");
		const names = JsonUtil.list(JsonUtil.string).of_json(member || null);
		return with_ranges(compact(undefined, names)).of_json(json);
	},
});
