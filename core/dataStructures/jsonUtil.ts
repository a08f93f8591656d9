/**
 * How values are written as JSON and read back. A form is declared once, as a
 * codec made of smaller ones; its writer and its reader both follow from the
 * declaration. Readers refuse whatever their writer would not have written, with
 * a message and the offending value.
 *
 * Null stands for nothing: an absent value, an empty list.
 */
import * as Failure from "./failure.ts";
import * as Json from "./json.ts";

export type codec<T> = {
	readonly to_json: (value: T) => Json.t;
	readonly of_json: (json: Json.t) => T;
};

export const exn_msg_cant_import_from_json = (kind: string): string =>
	`Not a correct ${kind}: it can't be read from JSON`;

/** A look-up that fails while a part is read means that the whole is wrong. */
function reading<T>(message: string, whole: Json.t, read: () => T): T {
	try {
		return read();
	} catch (error) {
		if (error instanceof Failure.Not_found) return Json.refuse(message, whole);
		throw error;
	}
}

// Scalars

function scalar<T extends Json.t>(
	kind: string,
	is: (json: Json.t) => json is T,
): codec<T> {
	const message = exn_msg_cant_import_from_json(kind);
	return {
		to_json: (value) => value,
		of_json: (json) => (is(json) ? json : Json.refuse(message, json)),
	};
}

export const string = scalar("string", (json) => typeof json === "string");
export const int = scalar("integer", (json) => typeof json === "number");
export const bool = scalar("boolean", (json) => typeof json === "boolean");

/** A number with a fraction; integers are read too, but never written. */
export const float: codec<number> = {
	to_json: Json.real,
	of_json: (json) => {
		if (typeof json === "number") return json;
		if (Json.is_real(json)) return json.value;
		return Json.refuse(exn_msg_cant_import_from_json("float"), json);
	},
};

/** A boolean written as one of the strings "true" and "false". */
export const bool_word: codec<boolean> = {
	to_json: String,
	of_json: (json) => {
		if (json === "true" || json === "false") return json === "true";
		return Json.refuse(exn_msg_cant_import_from_json("boolean"), json);
	},
};

export const unit: codec<undefined> = {
	to_json: () => null,
	of_json: (json) =>
		json === null
			? undefined
			: Json.refuse(exn_msg_cant_import_from_json("unit"), json),
};

/** JSON kept as it is. */
export const json: codec<Json.t> = {
	to_json: (value) => value,
	of_json: (value) => value,
};

/** Any JSON as its text, for whoever only passes it on. */
export const text: codec<string> = {
	to_json: (text) => ({ kind: "written", text }),
	of_json: Json.to_string,
};

/** Each of some constants, written as a text of its own. */
export function enumeration<T extends string>(
	error_msg: string,
	texts: { readonly [constant in T]: string },
): codec<T> {
	const constants = new Map<Json.t, T>();
	for (const constant in texts) constants.set(texts[constant], constant);
	return {
		to_json: (value) => texts[value],
		of_json: (json) => constants.get(json) ?? Json.refuse(error_msg, json),
	};
}

/** The same form, but whatever is wrong in it, the failure shows all of it. */
export const refused_whole = <T>(
	error_msg: string,
	codec: codec<T>,
): codec<T> => ({
	to_json: codec.to_json,
	of_json: (json) => {
		try {
			return codec.of_json(json);
		} catch (error) {
			if (error instanceof Json.Type_error) return Json.refuse(error_msg, json);
			throw error;
		}
	},
});

/** The same form for another type. */
export const map = <A, B>(
	codec: codec<A>,
	of_b: (b: B) => A,
	to_b: (a: A) => B,
): codec<B> => ({
	to_json: (b) => codec.to_json(of_b(b)),
	of_json: (json) => to_b(codec.of_json(json)),
});

/** The same form for the items of lists that would be too large to be made at once. */
export const delayed = <T>(codec: codec<T>): codec<T> => ({
	to_json: (value) => ({ kind: "delayed", make: () => codec.to_json(value) }),
	of_json: (json) => codec.of_json(Json.is_delayed(json) ? json.make() : json),
});

// Containers

export const option = <T>(codec: codec<T>): codec<T | undefined> => ({
	to_json: (value) => (value === undefined ? null : codec.to_json(value)),
	of_json: (json) => (json === null ? undefined : codec.of_json(json)),
});

export function list<T>(
	codec: codec<T>,
	error_msg: string = exn_msg_cant_import_from_json("list"),
): codec<readonly T[]> {
	return {
		to_json: (values) => values.map(codec.to_json),
		of_json: (json) => {
			if (json === null) return [];
			if (!Json.is_list(json)) return Json.refuse(error_msg, json);
			return reading(error_msg, json, () => json.map(codec.of_json));
		},
	};
}

/** The same for lists that are always written: null is none of them. */
export const items = <T>(
	codec: codec<T>,
	error_msg: string = exn_msg_cant_import_from_json("list"),
): codec<readonly T[]> => ({
	to_json: (values) => values.map(codec.to_json),
	of_json: (json) =>
		Json.is_list(json) ? json.map(codec.of_json) : Json.refuse(error_msg, json),
});

/** An object without the members that say nothing. */
export const smart_assoc = (members: readonly Json.member[]): Json.t =>
	Json.object(members.filter(([, value]) => !is_empty(value)));

const is_empty = (json: Json.t): boolean =>
	json === null ||
	(Json.is_list(json) && json.length === 0) ||
	(Json.is_object(json) && json.names.length === 0);

type fields<T> = { readonly [name in keyof T]-?: codec<T[name]> };

/**
 * A record as an object with exactly these members, written in the order of the
 * declaration and read in any order. `labels` gives members another name than
 * the fields have.
 */
export function record<T extends object>(
	error_msg: string,
	fields: fields<T>,
	labels: { readonly [name in keyof T]?: string } = {},
): codec<T> {
	const names = Object.keys(fields) as (keyof T & string)[];
	const written = names.map((name) => labels[name] ?? name);
	return {
		to_json: (value) =>
			Json.record(
				written,
				names.map((name) => fields[name].to_json(value[name])),
			),
		of_json: (json) => {
			if (!Json.is_object(json) || json.names.length !== names.length)
				return Json.refuse(error_msg, json);
			return reading(error_msg, json, () => {
				const value: Partial<T> = {};
				for (const name of names) {
					const inner = Json.member(json, labels[name] ?? name);
					if (inner === undefined) return Json.refuse(error_msg, json);
					value[name] = fields[name].of_json(inner);
				}
				return value as T;
			});
		},
	};
}

/**
 * An object whose members may be absent where there is a default. The others are
 * written in the order of their declaration, without those that are `undefined`.
 */
export function record_with_defaults<T extends object>(
	error_msg: string,
	defaults: T,
	fields: fields<T>,
): codec<T> {
	const names = Object.keys(fields) as (keyof T & string)[];
	return {
		to_json: (value) =>
			Json.object(
				names
					.filter((name) => value[name] !== undefined)
					.map((name) => [name, fields[name].to_json(value[name])]),
			),
		of_json: (json) => {
			if (!Json.is_object(json)) return Json.refuse(error_msg, json);
			const value = { ...defaults };
			for (const [member, inner] of Json.members(json)) {
				const name = names.find((one) => one === member);
				if (name === undefined)
					return Json.refuse(`${error_msg}: it has no "${member}"`, json);
				value[name] = fields[name].of_json(inner);
			}
			return value;
		},
	};
}

/**
 * An object without its empty members: those that are null, or a list or an object of
 * nothing. Only the `required` ones have to be there to be read.
 */
export function compact_record<T extends object>(
	error_msg: string,
	required: readonly (keyof T & string)[],
	fields: fields<T>,
	labels: { readonly [name in keyof T]?: string } = {},
): codec<T> {
	const names = Object.keys(fields) as (keyof T & string)[];
	const label = (name: keyof T & string) => labels[name] ?? name;
	const known = new Set(names.map(label));
	return {
		to_json: (value) =>
			smart_assoc(
				names.map((name) => [label(name), fields[name].to_json(value[name])]),
			),
		of_json: (json) => {
			if (
				!Json.is_object(json) ||
				json.names.some((member) => !known.has(member)) ||
				required.some((name) => Json.member(json, label(name)) === undefined)
			)
				return Json.refuse(error_msg, json);
			return reading(error_msg, json, () => {
				const value: Partial<T> = {};
				for (const name of names)
					value[name] = fields[name].of_json(
						Json.member(json, label(name)) ?? null,
					);
				return value as T;
			});
		},
	};
}

/**
 * A record of a message: every member is written and has to be there to be read, but
 * a newer program may have added others.
 */
export function open_record<T extends object>(
	fields: fields<T>,
	labels: { readonly [name in keyof T]?: string } = {},
): codec<T> {
	const names = Object.keys(fields) as (keyof T & string)[];
	return {
		to_json: record("", fields, labels).to_json,
		of_json: (json) => {
			if (!Json.is_object(json))
				return Json.refuse("An object was expected", json);
			const members = new Map(Json.members(json));
			const value: Partial<T> = {};
			for (const name of names.toReversed()) {
				const inner = members.get(labels[name] ?? name);
				if (inner === undefined)
					return Json.refuse(`The member "${name}" is missing`, json);
				value[name] = fields[name].of_json(inner);
			}
			return value as T;
		},
	};
}

/** The same for what is kept: members that an older program did not know have their defaults. */
export function lasting_record<T extends object>(
	defaults: T,
	fields: fields<T>,
): codec<T> {
	const { to_json, of_json } = open_record(fields);
	return {
		to_json,
		of_json: (json) => {
			const all = to_json(defaults);
			return of_json(
				Json.is_object(json) && Json.is_object(all)
					? Json.object([...Json.members(all), ...Json.members(json)])
					: json,
			);
		},
	};
}

/** A record as the list of its fields, in the order of their declaration. */
export function row<T extends object>(
	error_msg: string,
	fields: fields<T>,
): codec<T> {
	const names = Object.keys(fields) as (keyof T & string)[];
	return {
		to_json: (value) => names.map((name) => fields[name].to_json(value[name])),
		of_json: (json) => {
			if (!Json.is_list(json) || json.length !== names.length)
				return Json.refuse(error_msg, json);
			const value: Partial<T> = {};
			names.forEach((name, i) => {
				value[name] = fields[name].of_json(json[i]);
			});
			return value as T;
		},
	};
}

/** A pair as an object with two named members. */
export const pair = <A, B>(
	first: codec<A>,
	second: codec<B>,
	{
		lab1 = "first",
		lab2 = "second",
		error_msg = exn_msg_cant_import_from_json("pair"),
	} = {},
): codec<readonly [A, B]> =>
	map(
		record<{ first: A; second: B }>(
			error_msg,
			{ first, second },
			{ first: lab1, second: lab2 },
		),
		([first, second]) => ({ first, second }),
		({ first, second }) => [first, second] as const,
	);

type codecs<T extends readonly unknown[]> = {
	readonly [index in keyof T]: codec<T[index]>;
};

/** Some values, each of its own kind, as a list of just that length. */
export function tuple<T extends readonly unknown[]>(
	error_msg: string,
	...codecs: codecs<T>
): codec<T> {
	return {
		to_json: (values) => codecs.map((codec, i) => codec.to_json(values[i])),
		of_json: (json) => {
			if (!Json.is_list(json) || json.length !== codecs.length)
				return Json.refuse(error_msg, json);
			return codecs.map((codec, i) => codec.of_json(json[i])) as unknown as T;
		},
	};
}

/** The same where a newer program may have added items. */
export function open_tuple<T extends readonly unknown[]>(
	...codecs: codecs<T>
): codec<T> {
	const exact = tuple<T>("Items are missing", ...codecs);
	return {
		to_json: exact.to_json,
		of_json: (json) =>
			exact.of_json(Json.is_list(json) ? json.slice(0, codecs.length) : json),
	};
}

export const compact_pair = <A, B>(
	first: codec<A>,
	second: codec<B>,
): codec<readonly [A, B]> =>
	tuple<readonly [A, B]>(
		exn_msg_cant_import_from_json("compact pair"),
		first,
		second,
	);

type payload<T, kind> = Omit<Extract<T, { readonly kind: kind }>, "kind">;

/**
 * A union told apart by `kind`, as a list that the tag leads and the fields
 * follow, in the order of their declaration.
 */
export function variant<T extends { readonly kind: string }>(
	error_msg: string,
	cases: {
		readonly [kind in T["kind"]]: readonly [
			tag: string | number,
			fields: fields<payload<T, kind>>,
		];
	},
): codec<T> {
	type any_case = readonly [string | number, Record<string, codec<unknown>>];
	const by_tag = new Map<Json.t, readonly [string, any_case]>();
	for (const kind in cases) {
		const one = cases[kind as T["kind"]] as unknown as any_case;
		by_tag.set(one[0], [kind, one]);
	}
	return {
		to_json: (value) => {
			const [tag, fields] = cases[value.kind as T["kind"]];
			const items: Json.t[] = [tag];
			for (const name in fields)
				items.push(
					(fields as any_case[1])[name].to_json(
						(value as Record<string, unknown>)[name],
					),
				);
			return items;
		},
		of_json: (json) => {
			const found = Json.is_list(json) ? by_tag.get(json[0]) : undefined;
			if (!Json.is_list(json) || found === undefined)
				return Json.refuse(error_msg, json);
			const [kind, [, fields]] = found;
			const names = Object.keys(fields);
			if (json.length !== names.length + 1) return Json.refuse(error_msg, json);
			const value: Record<string, unknown> = { kind };
			names.forEach((name, i) => {
				value[name] = fields[name].of_json(json[i + 1]);
			});
			return value as T;
		},
	};
}

// Whole texts

/** Appends the text of a value to a document that is being written. */
export const write = <T>(
	value: NoInfer<T>,
	codec: codec<T>,
	sink: Json.sink,
): void => Json.write(codec.to_json(value), sink);

/** Reads one value and stops right behind it. */
export const read = <T>(lexer: Json.lexer, codec: codec<T>): T =>
	codec.of_json(Json.read(lexer));

export const string_of_write = <T>(
	value: NoInfer<T>,
	codec: codec<T>,
): string => Json.to_string(codec.to_json(value));

export const read_of_string = <T>(text: string, codec: codec<T>): T =>
	codec.of_json(Json.of_string(text));
