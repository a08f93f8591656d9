/**
 * Declarations known by name and by number: agents, sites, states, variables,
 * tokens. The number is the place in the order of declaration.
 */
import * as ExceptionDefn from "./exceptionDefn.ts";
import * as Failure from "./failure.ts";
import * as JsonUtil from "./jsonUtil.ts";
import * as Loc from "./loc.ts";
import * as Spelling from "./spelling.ts";

export type t<V> = {
	readonly decls: readonly (readonly [name: string, value: V])[];
	/** The number of every name. */
	readonly finder: ReadonlyMap<string, number>;
};

/** Refuses names that are forbidden or were declared before. */
export function create<V>(
	declarations: readonly (readonly [name: Loc.annoted<string>, value: V])[],
	forbidden: { has(name: string): boolean } = new Set<string>(),
): t<V> {
	const finder = new Map<string, number>();
	const decls = declarations.map(([[name, range], value], id) => {
		if (forbidden.has(name) || finder.has(name))
			throw new ExceptionDefn.Malformed_Decl(
				`'${name}' is already declared`,
				range,
			);
		finder.set(name, id);
		return [name, value] as const;
	});
	return { decls, finder };
}

export const size = <V>({ decls }: t<V>): number => decls.length;

export const elt_name = <V>({ decls }: t<V>, id: number): string =>
	Failure.element(decls, id, "NamedDecls.elt_name")[0];

export const elt_val = <V>({ decls }: t<V>, id: number): V =>
	Failure.element(decls, id, "NamedDecls.elt_val")[1];

/** `kind` says in the message what was looked for: "site name of agent A". */
export function elt_id<V>(
	{ finder }: t<V>,
	[name, range]: Loc.annoted<string>,
	kind = "element",
): number {
	const id = finder.get(name);
	if (id === undefined)
		throw new ExceptionDefn.Malformed_Decl(
			`'${name}' is not a declared ${kind}${Spelling.hint(name, finder.keys())}`,
			range,
		);
	return id;
}

export const map = <A, B>(
	{ decls, finder }: t<A>,
	f: (value: A) => B,
): t<B> => ({
	decls: decls.map(([name, value]) => [name, f(value)]),
	finder,
});

export const print = <V>(
	{ decls }: t<V>,
	separator: string,
	print_element: (id: number, name: string, value: V) => string,
): string =>
	decls
		.map(([name, value], id) => print_element(id, name, value))
		.join(separator);

export function codec<V>(value: JsonUtil.codec<V>): JsonUtil.codec<t<V>> {
	const element = JsonUtil.record<{ name: string; decl: V }>(
		"Not a correct element of named declarations",
		{ name: JsonUtil.string, decl: value },
	);
	return JsonUtil.map(
		JsonUtil.items(element, "Not correct named declarations"),
		({ decls }) => decls.map(([name, decl]) => ({ name, decl })),
		(elements) =>
			create(
				elements.map(({ name, decl }) => [Loc.annot_with_dummy(name), decl]),
			),
	);
}
