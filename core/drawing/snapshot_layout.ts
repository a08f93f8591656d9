/**
 * The species of a snapshot as a map: each has a cell as large as its share, and in it
 * a rectangle for each kind of agent. Those too small to be seen share one cell.
 */
import {
	type HierarchyRectangularNode,
	hierarchy,
	treemap,
} from "d3-hierarchy";
import * as User_graph from "../site_graphs/user_graph.ts";
import * as Axis from "./axis.ts";
import type * as Frame from "./frame.ts";
import * as Label_places from "./label_places.ts";
import * as Mixture from "./mixture.ts";
import type * as Sheet from "./sheet.ts";

/** What the size of a cell stands for. */
export type measure = "copies" | "agents";

export type choices = {
	readonly measure: measure;
	/** So many of the largest species are left out. */
	readonly skipped: number;
};

export type part = Frame.box &
	Mixture.part & {
		/** Empty where it has no room. */
		readonly name: string;
	};

export type cell = Frame.box & {
	/** One, or all that are too small. */
	readonly species: readonly Mixture.species[];
	/** `14 copies of 2 R, L` */
	readonly name: string;
	/** Stands above the parts; empty where it has no room. */
	readonly title: string;
	readonly parts: readonly part[];
};

/** The largest first. */
export const sorted = (
	{ species }: Mixture.t,
	measure: measure,
): readonly Mixture.species[] =>
	species.toSorted(
		(a, b) => amount(b, measure) - amount(a, measure) || b.size - a.size,
	);

const amount = ({ copies, size }: Mixture.species, measure: measure): number =>
	measure === "copies" ? copies : copies * size;

/** In pixels; a person has to be able to point at a cell. */
const least_area = 12 * 12;
/** More than these would make the page slow, and nobody would look at each. */
const most_cells = 2000;
/** The cell for the small ones takes no more of the room than this. */
const most_for_rest = 0.25;

/** What the treemap is made of: cells, and the parts in them. */
type node = {
	readonly species?: readonly Mixture.species[];
	readonly part?: Mixture.part;
	readonly amount?: number;
	readonly children?: readonly node[];
};

export function make(
	sorted: readonly Mixture.species[],
	{ measure, skipped }: choices,
	{ width, height, em, width_of }: Sheet.t,
): readonly cell[] {
	const title_height = 1.5 * em;
	const has_title = ({ x0, y0, x1, y1 }: HierarchyRectangularNode<node>) =>
		y1 - y0 > 2 * title_height && x1 - x0 > 2 * em;
	const place = treemap<node>()
		.size([width, height])
		.round(true)
		.paddingOuter((cell) => (cell.depth === 1 ? 1 : 0))
		.paddingTop((cell) =>
			cell.depth === 0 ? 0 : has_title(cell) ? title_height : 1,
		);
	const children = nodes(sorted.slice(skipped), measure, width * height);
	const root = place(hierarchy<node>({ children }).sum((n) => n.amount ?? 0));

	/** The first of the texts that fits, from the longest to the shortest. */
	const fitting = (texts: readonly string[], width: number): string =>
		texts.find((text) => width_of(text) + em <= width) ?? "";
	return (root.children ?? []).map((cell) => {
		const { species = [] } = cell.data;
		const place = box(cell);
		return {
			...place,
			species,
			name: name(species),
			title: has_title(cell) ? fitting(titles(species), place.width) : "",
			parts: (cell.children ?? []).flatMap((child) => {
				const { part } = child.data;
				if (part === undefined) return [];
				const place = box(child);
				const names = place.height > 1.3 * em ? part_names(part) : [];
				return [{ ...place, ...part, name: fitting(names, place.width) }];
			}),
		};
	});
}

const box = <T>({
	x0,
	y0,
	x1,
	y1,
}: HierarchyRectangularNode<T>): Frame.box => ({
	x: x0,
	y: y0,
	width: x1 - x0,
	height: y1 - y0,
});

/** One for each species that is large enough, and one for all others. */
function nodes(
	species: readonly Mixture.species[],
	measure: measure,
	area: number,
): readonly node[] {
	const { shown, rest } = split(species, measure, area);
	const node = (
		species: readonly Mixture.species[],
		parts: readonly Mixture.part[],
		amount: number,
	): node => {
		const size = parts.reduce((sum, { count }) => sum + count, 0);
		return {
			species,
			children: parts.map((part) => ({
				part,
				amount: (amount * part.count) / size,
			})),
		};
	};
	const nodes = species
		.slice(0, shown)
		.map((one) => node([one], one.parts, amount(one, measure)));
	const others = species.slice(shown);
	if (others.length > 0) nodes.push(node(others, all_parts(others), rest));
	return nodes;
}

/** How many are large enough to be shown, and what the others count for together. */
function split(
	species: readonly Mixture.species[],
	measure: measure,
	area: number,
): { readonly shown: number; readonly rest: number } {
	const amounts = species.map((one) => amount(one, measure));
	let others = amounts.reduce((sum, amount) => sum + amount, 0);
	let sum = 0;
	let shown = 0;
	let rest = 0;
	for (const amount of amounts) {
		const sum_with_it = sum + amount;
		const rest_without_it = Math.min(
			others - amount,
			(sum_with_it * most_for_rest) / (1 - most_for_rest),
		);
		const share = amount / (sum_with_it + rest_without_it);
		if (shown > 0 && share * area < least_area) break;
		if (shown === most_cells) break;
		sum = sum_with_it;
		others -= amount;
		rest = rest_without_it;
		shown++;
	}
	// However small, it can be pointed at.
	return { shown, rest: Math.max(rest, (sum * least_area * 4) / area) };
}

function all_parts(
	species: readonly Mixture.species[],
): readonly Mixture.part[] {
	const counts = new Map<string, number>();
	for (const { copies, parts } of species)
		for (const { kind, count } of parts)
			counts.set(kind, (counts.get(kind) ?? 0) + copies * count);
	return Mixture.parts(counts);
}

// Texts

const number = Axis.number_text;

/** Stands above the map, and tells how many species have all marked kinds of agents. */
export function title(
	{ time, species, parts, tokens }: Mixture.t,
	skipped: number,
	marked: ReadonlySet<string>,
): string {
	const agents = parts.reduce((sum, { count }) => sum + count, 0);
	const seen = skipped === 0 ? "" : `${number(species.length - skipped)} of `;
	const found = species.filter((one) => Mixture.has_all(one, marked));
	return [
		`Time ${number(time, 4)}: ${seen}${number(species.length)} species`,
		`${number(agents)} agents`,
		...tokens.map(([name, quantity]) => `${number(quantity, 4)} ${name}`),
		...(marked.size > 0
			? [`${number(found.length)} species with ${[...marked].join(" and ")}`]
			: []),
	].join(", ");
}

export const copies = (count: number): string =>
	count === 1 ? "1 copy" : `${number(count)} copies`;

/** The text of a larger species has no room anywhere. */
const most_agents = 6;

/** The shorter ones are for small cells. */
function titles(species: readonly Mixture.species[]): readonly string[] {
	const [one] = species;
	if (species.length > 1)
		return [`${number(species.length)} more species`, number(species.length)];
	const count = number(one.copies);
	const text =
		one.size <= most_agents ? [User_graph.print_cc(Mixture.complex(one))] : [];
	return [
		...text.map((text) => `${count} × ${text}`),
		copies(one.copies),
		count,
	];
}

/** `14 copies of 2 R, L` */
export const name = (species: readonly Mixture.species[]): string =>
	species.length === 1
		? `${copies(species[0].copies)} of ${species[0].parts.map(part_name).join(", ")}`
		: `${number(species.length)} more species`;

/** `2 Receptor` */
const part_name = ({ kind, count }: Mixture.part): string =>
	count === 1 ? kind : `${number(count)} ${kind}`;

/** Few letters are enough to recognise a name by. */
const part_names = (part: Mixture.part): readonly string[] => {
	const number = part_name(part).slice(0, -part.kind.length);
	const shorter = [12, 8, 5].filter(
		(letters) => letters < part.kind.length - 1,
	);
	return [
		part_name(part),
		...shorter.map(
			(letters) => number + Label_places.in_the_middle(part.kind, letters),
		),
	];
};
