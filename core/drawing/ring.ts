/** What drawings on a circle have in common. Angles go from the top, clockwise. */
import * as Curve from "./curve.ts";
import * as Label_places from "./label_places.ts";
import type * as Sheet from "./sheet.ts";

export const full = 2 * Math.PI;

export const point = (angle: number, radius: number): Curve.point => ({
	x: radius * Math.sin(angle),
	y: -radius * Math.cos(angle),
});

/** The gaps between the arcs take no more of the circle than this. */
const most_for_gaps = 0.2;
const widest_gap = 0.05;

/** Between each of so many arcs and the next one. */
export const gap = (arcs: number): number =>
	Math.min(widest_gap, (most_for_gaps * full) / arcs);

/** How much of the radius a level text at this angle takes. */
export const depth = (angle: number, width: number, em: number): number =>
	Math.abs(Math.sin(angle)) * width + Math.abs(Math.cos(angle)) * em;

export type arc = {
	readonly text: string;
	/** Of its middle. */
	readonly angle: number;
	readonly length: number;
};

export type name = {
	/** Empty where there is no room for one more name. */
	readonly name: Sheet.written;
	readonly is_left: boolean;
	/** A line to it from its arc. */
	readonly leader: string;
};

/** In letters, from the circle to the names. */
export const distance = 1.5;

/** Puts the names of the longest arcs beside the circle, as many as have room. */
export function names(
	arcs: readonly arc[],
	radius: number,
	{ width, height, em, width_of }: Sheet.t,
): readonly name[] {
	const line = 1.3 * em;
	const room = Math.max(0, Math.floor(height / line) - 1);
	const at = radius + distance * em;
	const found = new Map<arc, number>();
	for (const is_left of [false, true]) {
		const side = arcs
			.filter(({ angle }) => angle > Math.PI === is_left)
			.sort((a, b) => b.length - a.length)
			.slice(0, room);
		const places = Label_places.apart(
			side.map(({ angle }) => point(angle, radius + em / 2).y),
			line,
			line - height / 2,
			height / 2 - line,
		);
		side.forEach((arc, i) => {
			found.set(arc, places[i]);
		});
	}
	const texts = Label_places.told_apart(
		arcs.map(({ text }) => text),
		width / 2 - at - em,
		width_of,
	);
	return arcs.map((arc, i) => {
		const { angle } = arc;
		const y = found.get(arc);
		const is_left = angle > Math.PI;
		const edge = point(angle, radius);
		if (y === undefined)
			return { is_left, leader: "", name: { ...edge, text: "" } };
		const side = is_left ? -1 : 1;
		const x = side * at;
		const bend = point(angle, radius + em / 2);
		return {
			is_left,
			leader: Curve.line(
				[edge.x, bend.x, x - (side * em) / 4],
				[edge.y, bend.y, y],
			),
			name: {
				x,
				y: y + 0.35 * em,
				text: texts[i],
			},
		};
	});
}
