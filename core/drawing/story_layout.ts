/**
 * A story as a drawing: a shape for each event, below all that had to come before it. Other
 * graphs can be drawn in the same way.
 */
import { curveBasis, line } from "d3-shape";
import type * as Story_client from "../api/story_client.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import type * as Graph_loggers_sig from "../logging/graph_loggers_sig.ts";
import type * as Curve from "./curve.ts";
import type * as Frame from "./frame.ts";
import type * as Layers from "./layers.ts";
import type * as Sheet from "./sheet.ts";

/** Nobody reads a drawing of more events. */
export const most_events = 300;

/** What the colours of events mean. */
export const kinds: readonly {
	readonly text: string;
	readonly colour: Graph_loggers_sig.color;
}[] = [
	{ text: "at the start", colour: "palegreen" },
	{ text: "rule", colour: "lightskyblue" },
	{ text: "intervention", colour: "green" },
	{ text: "observation", colour: "red" },
];

/**
 * `14 events. Observed at time 5.2 (event 33), 8 (event 40)`. If there are more than so many
 * observations, the title says only how many.
 */
export function title(
	{ size, infos }: Story_client.story,
	most = Number.POSITIVE_INFINITY,
): string {
	const times = new Map(
		infos.flat().map((info) => [info.story_event, info.story_time]),
	);
	const observed = [...times]
		.sort(([a], [b]) => a - b)
		.slice(0, times.size > most ? 1 : undefined)
		.map(([event, time]) => `${Nbr.short_text(time, 4)} (event ${event})`)
		.join(Pp.comma);
	const often = times.size > most ? `${times.size} times, first ` : "";
	return `${Pp.counted(size, "event")}. Observed ${often}at time ${observed}`;
}

// Sizes, in letters

const longest_line = 18;
/** Of the text of an edge. */
const most_letters = 100;
const box_height = 2.2;
/** By which a box is higher for each line but the first. */
const more_height = 1.5;
const line_height = 1.3;
const distance = 1.8;
const head_length = 0.65;
const head_width = 0.55;

const text_of = ({ id, directives }: Graph_loggers_sig.node): string =>
	directives.label ?? id;

type measure = Pick<Sheet.t, "em" | "width_of">;

/**
 * The text of a box is there whole, since any part of it may be what tells it from others. Long
 * ones are broken at blanks.
 */
function lines_of(text: string, { em, width_of }: measure): readonly string[] {
	const lines: string[] = [];
	for (const word of text.split(" ")) {
		const longer = `${lines.at(-1)} ${word}`;
		if (lines.length > 0 && width_of(longer) <= longest_line * em)
			lines[lines.length - 1] = longer;
		else lines.push(word);
	}
	return lines;
}

/** None for an edge without a text. */
const lines_of_edge = (
	{ directives: { label = "" } }: Graph_loggers_sig.edge,
	measure: measure,
): readonly string[] =>
	label === ""
		? []
		: lines_of(
				label.length > most_letters
					? `${label.slice(0, most_letters)}…`
					: label,
				measure,
			);

/** Below each other, with their middle at a place. */
const written = (
	lines: readonly string[],
	{ x, y }: Curve.point,
	{ em }: measure,
): readonly Sheet.written[] =>
	lines.map((text, line) => ({
		x,
		y: y + (0.35 + line_height * (line - (lines.length - 1) / 2)) * em,
		text,
	}));

/** Whoever would prevent an event comes after it. */
const leads_back = ({ directives }: Graph_loggers_sig.edge): boolean =>
	directives.arrowhead === "tee";

/** What has to find its place. */
export function boxes(
	{ nodes, edges }: Graph_loggers_sig.graph,
	measure: measure,
): Layers.graph {
	const { em, width_of } = measure;
	const places = new Map(nodes.map(({ id }, i) => [id, i]));
	const place = (id: string): number => places.get(id) ?? 0;
	return {
		boxes: nodes.map((node) => {
			const { shape } = node.directives;
			if (shape === "invisible") return { width: em, height: em };
			const lines = lines_of(text_of(node), measure);
			const text = Math.max(...lines.map(width_of));
			const round = lines.length === 1 ? 1.2 : 1.5;
			const width = (shape === "ellipse" ? round : 1) * text + 1.5 * em;
			const height = (box_height + more_height * (lines.length - 1)) * em;
			return { width, height: shape === "circle" ? width : height };
		}),
		edges: edges.map((edge) =>
			leads_back(edge)
				? [place(edge.target), place(edge.source)]
				: [place(edge.source), place(edge.target)],
		),
		texts: edges.map((edge) => {
			const lines = lines_of_edge(edge, measure);
			return lines.length === 0
				? { width: 0, height: 0 }
				: {
						width: Math.max(...lines.map(width_of)) + em,
						height: 1.4 * em * lines.length,
					};
		}),
		distance: distance * em,
	};
}

export type event = Curve.point & {
	readonly width: number;
	readonly height: number;
	/** Around its place. */
	readonly outline: string;
	readonly colour: Graph_loggers_sig.color;
	/** Below each other, around its place. */
	readonly lines: readonly Sheet.written[];
	readonly full_text: string;
	/** The texts of the events that it needed, without those that they needed. */
	readonly causes: readonly string[];
};

export type edge = {
	readonly path: string;
	/** The outlines of its ends. */
	readonly ends: string;
	readonly linestyle: Graph_loggers_sig.linestyle;
	readonly colour: Graph_loggers_sig.color | undefined;
	/** Its middle is at their place. */
	readonly lines: readonly Sheet.written[];
	readonly full_text: string;
};

export type t = {
	readonly events: readonly event[];
	readonly edges: readonly edge[];
	/** Around all of it. */
	readonly box: Frame.box;
};

/** Where to look first if not all of it can be seen: there is an event above all others. */
export function beginning({ events, box }: t): number {
	const middle = box.x + box.width / 2;
	const top = Math.min(...events.map(({ y }) => y));
	const places = events.filter(({ y }) => y === top).map(({ x }) => x);
	return places.reduce(
		(a, b) => (Math.abs(a - middle) <= Math.abs(b - middle) ? a : b),
		places[0] ?? middle,
	);
}

/** Puts the story where its boxes have found their places. */
export function make(
	graph: Graph_loggers_sig.graph,
	{ boxes, edges }: Layers.graph,
	layers: Layers.t,
	measure: measure,
): t {
	const { em } = measure;
	const outlines = graph.nodes.map(({ directives }, i) =>
		corners(directives.shape, boxes[i].width / 2, boxes[i].height / 2),
	);
	const rim = (box: number, towards: Curve.point): Curve.point =>
		crossing(layers.boxes[box], outlines[box], towards);
	const causes = graph.nodes.map((): string[] => []);
	graph.edges.forEach(({ directives }, i) => {
		const [from, to] = edges[i];
		if (directives.linestyle !== "dotted")
			causes[to].push(text_of(graph.nodes[from]));
	});
	const { width, height } = layers;
	return {
		box: { x: -em, y: -em, width: width + 2 * em, height: height + 2 * em },
		events: graph.nodes.map((node, i) => {
			const { shape, fillcolor, color, contextual_help } = node.directives;
			const is_visible = shape !== "invisible";
			const text = is_visible ? text_of(node) : "";
			const roof = boxes[i].height / 12;
			const middle =
				shape === "house" ? roof : shape === "invhouse" ? -roof : 0;
			return {
				...layers.boxes[i],
				...boxes[i],
				outline: is_visible ? polygon(outlines[i]) : "",
				colour: fillcolor ?? color ?? "white",
				lines: written(lines_of(text, measure), { x: 0, y: middle }, measure),
				full_text: text + Pp.option(contextual_help, String, ": "),
				causes: causes[i],
			};
		}),
		edges: graph.edges.map((edge, i) => {
			const { directives } = edge;
			const is_turned = leads_back(edge);
			const [from, to] = is_turned ? edges[i].toReversed() : edges[i];
			const between = is_turned
				? layers.edges[i].toReversed()
				: layers.edges[i];
			const last = between.at(-1) ?? layers.boxes[from];
			const first = between[0] ?? layers.boxes[to];
			const tail = end(
				directives.arrowtail ?? "undirected",
				rim(from, first),
				first,
				em,
			);
			const head = end(
				directives.arrowhead ?? "normal",
				rim(to, last),
				last,
				em,
			);
			return {
				path: curve([tail.line_end, ...between, head.line_end]) ?? "",
				ends: tail.outline + head.outline,
				linestyle: directives.linestyle ?? "plain",
				colour: directives.color,
				lines: written(lines_of_edge(edge, measure), layers.texts[i], measure),
				full_text: directives.contextual_help ?? directives.label ?? "",
			};
		}),
	};
}

const curve = line<Curve.point>(
	({ x }) => x,
	({ y }) => y,
)
	.curve(curveBasis)
	.digits(1);

const polygon = (points: readonly Curve.point[]): string =>
	`M${points.map(({ x, y }) => `${x.toFixed(1)} ${y.toFixed(1)}`).join("L")}Z`;

/** So many can't be told from a curve. */
const corners_of_ellipse = 48;

/** The outline of a shape that is twice as wide and high as that, around its middle. */
function corners(
	shape: Graph_loggers_sig.shape | undefined,
	x: number,
	y: number,
): readonly Curve.point[] {
	const points = (...pairs: readonly (readonly [number, number])[]) =>
		pairs.map(([across, down]) => ({ x: across * x, y: down * y }));
	switch (shape) {
		case "house":
			return points([-1, 1], [1, 1], [1, -0.6], [0, -1], [-1, -0.6]);
		case "invhouse":
			return points([-1, -1], [1, -1], [1, 0.6], [0, 1], [-1, 0.6]);
		case "ellipse":
		case "circle":
			return Array.from({ length: corners_of_ellipse }, (_, i) => {
				const angle = (2 * Math.PI * i) / corners_of_ellipse;
				return { x: x * Math.cos(angle), y: y * Math.sin(angle) };
			});
		default:
			return points([-1, -1], [1, -1], [1, 1], [-1, 1]);
	}
}

/** Where the way from the middle of a shape to a point outside leaves it. */
function crossing(
	middle: Curve.point,
	outline: readonly Curve.point[],
	towards: Curve.point,
): Curve.point {
	const x = towards.x - middle.x;
	const y = towards.y - middle.y;
	// How much of the way lies before the line through each side; it leaves by the nearest.
	const share = Math.min(
		...outline.map((a, i) => {
			const b = outline[(i + 1) % outline.length];
			const across = (b.x - a.x) * y - (b.y - a.y) * x;
			const share = (a.y * (b.x - a.x) - a.x * (b.y - a.y)) / across;
			return share > 0 ? share : 1;
		}),
	);
	return { x: middle.x + share * x, y: middle.y + share * y };
}

/** How an edge ends at a point, and where its line does so. */
function end(
	kind: Graph_loggers_sig.headkind,
	tip: Curve.point,
	before: Curve.point,
	em: number,
): { readonly outline: string; readonly line_end: Curve.point } {
	const length = Math.hypot(tip.x - before.x, tip.y - before.y) || 1;
	const x = ((tip.x - before.x) / length) * em;
	const y = ((tip.y - before.y) / length) * em;
	/** So far back from the tip, and so far to the side. */
	const point = (back: number, aside: number): Curve.point => ({
		x: tip.x - back * x - aside * y,
		y: tip.y - back * y + aside * x,
	});
	const side = head_width / 2;
	switch (kind) {
		case "undirected":
			return { outline: "", line_end: tip };
		case "tee": {
			const bar = [
				point(0.1, side),
				point(0.1, -side),
				point(0.3, -side),
				point(0.3, side),
			];
			return { outline: polygon(bar), line_end: point(0.2, 0) };
		}
		case "normal":
		case "vee": {
			const notch = point(kind === "vee" ? head_length / 2 : head_length, 0);
			const head = [
				tip,
				point(head_length, side),
				notch,
				point(head_length, -side),
			];
			return { outline: polygon(head), line_end: notch };
		}
	}
}
