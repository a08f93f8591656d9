/**
 * The species of a snapshot as a map: each has a cell as large as its share, and in it
 * a rectangle for each kind of agent. Those too small to be seen share one cell.
 */
import {
	type HierarchyRectangularNode,
	hierarchy,
	treemap,
} from "d3-hierarchy";
import * as Axis from "./axis.ts";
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

export type box = {
	readonly x: number;
	readonly y: number;
	readonly width: number;
	readonly height: number;
};

export type part = box &
	Mixture.part & {
		/** Empty where it has no room. */
		readonly name: string;
	};

export type cell = box & {
	/** One, or all that are too small. */
	readonly species: readonly Mixture.species[];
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

export function make(
	sorted: readonly Mixture.species[],
	{ measure, skipped }: choices,
	{ width, height, em, width_of }: Sheet.t,
): readonly cell[] {
	const species = sorted.slice(skipped);
	const { shown, rest } = split(species, measure, width * height);
	type node = {
		readonly species?: readonly Mixture.species[];
		readonly part?: Mixture.part;
		readonly amount?: number;
		readonly children?: readonly node[];
	};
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
	const children = species
		.slice(0, shown)
		.map((one) => node([one], one.parts, amount(one, measure)));
	if (shown < species.length)
		children.push(node(species.slice(shown), all_parts(species, shown), rest));

	const title_height = 1.5 * em;
	const has_title = (cell: HierarchyRectangularNode<node>): boolean =>
		cell.y1 - cell.y0 > 2 * title_height && cell.x1 - cell.x0 > 2 * em;
	const place = treemap<node>()
		.size([width, height])
		.round(true)
		.paddingOuter((cell) => (cell.depth === 1 ? 1 : 0))
		.paddingTop((cell) =>
			cell.depth === 0 ? 0 : has_title(cell) ? title_height : 1,
		);
	const root = place(hierarchy<node>({ children }).sum((n) => n.amount ?? 0));
	return (root.children ?? []).map((cell) => {
		const { species = [] } = cell.data;
		const room = cell.x1 - cell.x0 - em;
		return {
			...box(cell),
			species,
			title: has_title(cell)
				? Label_places.shortened(title(species), room, width_of)
				: "",
			parts: (cell.children ?? []).flatMap((child) => {
				const { part } = child.data;
				if (part === undefined) return [];
				const place = box(child);
				const has_room = place.height > 1.3 * em && place.width > 2 * em;
				const name = has_room
					? Label_places.shortened(part_name(part), place.width - em, width_of)
					: "";
				return [{ ...place, ...part, name }];
			}),
		};
	});
}

const box = <T>({ x0, y0, x1, y1 }: HierarchyRectangularNode<T>): box => ({
	x: x0,
	y: y0,
	width: x1 - x0,
	height: y1 - y0,
});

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
	from: number,
): readonly Mixture.part[] {
	const counts = new Map<string, number>();
	for (const { copies, parts } of species.slice(from))
		for (const { kind, count } of parts)
			counts.set(kind, (counts.get(kind) ?? 0) + copies * count);
	return Mixture.parts(counts);
}

// Texts

const number = (value: number): string => Axis.number_texts([value])[0];

const title = (species: readonly Mixture.species[]): string =>
	species.length === 1
		? number(species[0].copies)
		: `${number(species.length)} more species`;

/** `2 Receptor` */
const part_name = ({ kind, count }: Mixture.part): string =>
	count === 1 ? kind : `${number(count)} ${kind}`;

/** `2 Receptor, Ligand` */
export const name = (parts: readonly Mixture.part[]): string =>
	parts.map(part_name).join(", ");
