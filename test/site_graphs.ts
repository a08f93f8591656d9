/** Small makers for tests about agents and their bonds. */
import * as Loc from "../core/dataStructures/loc.ts";
import * as NamedDecls from "../core/dataStructures/namedDecls.ts";
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Edges from "../core/site_graphs/edges.ts";
import * as Signature from "../core/site_graphs/signature.ts";

const named = <T>(declarations: [string, T][]): NamedDecls.t<T> =>
	NamedDecls.create(
		declarations.map(([name, value]) => [Loc.annot_with_dummy(name), value]),
	);

/** Signatures from texts like `A(x{u p}, c{0 5})`; numbers are the bounds of a counter. */
export const signatures = (...agents: string[]): Signature.s =>
	Signature.create(
		named(
			agents.map((text) => {
				const [, name, sites] = /^(.*)\((.*)\)$/.exec(text) ?? [];
				return [name, named(sites.split(", ").filter(Boolean).map(site))];
			}),
		),
	);

function site(text: string): [string, Signature.site_sig] {
	const [name, inside] = text.split(/[{}]/);
	const words = inside === undefined ? [] : inside.split(" ");
	const [min, max] = words.map(Number);
	const is_counter = min <= max;
	return [
		name,
		{
			internal_state: named(
				is_counter ? [] : words.map((word) => [word, undefined]),
			),
			links: undefined,
			counter_info: is_counter ? { min, max, default: min } : undefined,
		},
	];
}

/** Draws numbers below a bound, the same ones in every run. */
export function below(seed: number): (bound: number) => number {
	const state = Random_state.make(seed);
	return (bound) => Random_state.int(state, bound);
}

/** Adds the agents of a text like `A(x{1}[1]), A(y[1])`; states are numbers, other sites are free. */
export function add(edges: Edges.t, sigs: Signature.s, text: string): number[] {
	const ends = new Map<string, [id: number, site: number]>();
	return [...text.matchAll(/(\w+)\(([^)]*)\)/g)].map(([, name, sites]) => {
		const type = Signature.num_of_agent(sigs, Loc.annot_with_dummy(name));
		const id = Edges.add_agent(edges, undefined, sigs, type);
		Signature.get(sigs, type).decls.forEach(([site_name], site) => {
			const state = Signature.default_internal_state(sigs, type, site);
			if (state !== undefined) Edges.add_internal(edges, id, site, state);
			Edges.add_free(edges, id, site);
			const written = new RegExp(
				`\\b${site_name}(?:{(\\d+)})?(?:\\[(\\d+)\\])?(?= |,|$)`,
			).exec(sites);
			if (written?.[1] !== undefined)
				Edges.add_internal(edges, id, site, Number(written[1]));
			const bond = written?.[2];
			if (bond === undefined) return;
			const other = ends.get(bond);
			if (other === undefined) ends.set(bond, [id, site]);
			else Edges.add_link(edges, ...other, id, site);
		});
		return id;
	});
}
