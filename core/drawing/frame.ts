/** What stands around a drawing: a title above it, and below it what its colours mean. */
import * as Label_places from "./label_places.ts";
import type * as Sheet from "./sheet.ts";

export type box = {
	readonly x: number;
	readonly y: number;
	readonly width: number;
	readonly height: number;
};

export type t = {
	readonly title: Sheet.written;
	/** Each with room for a square before it. */
	readonly names: readonly Sheet.written[];
	/** What is left for the drawing. */
	readonly inside: box;
	/** More than that of the sheet if the names need it. */
	readonly height: number;
};

const least_height = 12;

export function make(
	title: string,
	names: readonly string[],
	{ width, height, em, width_of }: Sheet.t,
): t {
	const line = 1.5 * em;
	const texts = Label_places.told_apart(names, width / 6, width_of);
	const square = 1.2 * em;
	const rows = Label_places.in_rows(
		texts.map((text) => width_of(text) + square),
		1.5 * em,
		width - 2 * em,
	);
	const names_height =
		names.length === 0 ? 0 : line * ((rows.at(-1)?.row ?? 0) + 1) + em / 2;
	const top = 2 * em;
	const inside_height = Math.max(
		height - top - names_height,
		least_height * em,
	);
	const bottom = top + inside_height;
	return {
		title: {
			x: em,
			y: 1.4 * em,
			text: Label_places.shortened(title, width - 2 * em, width_of),
		},
		names: texts.map((text, i) => ({
			text,
			x: em + rows[i].x + square,
			y: bottom + line * (rows[i].row + 1),
		})),
		inside: { x: 0, y: top, width, height: inside_height },
		height: bottom + names_height,
	};
}
