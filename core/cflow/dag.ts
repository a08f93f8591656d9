/** Stories as graphs, by which it is seen that two of them tell the same. */
import * as IntLists from "../dataStructures/intLists.ts";
import * as List_util from "../dataStructures/list_util.ts";
import type * as Graph_loggers_sig from "../logging/graph_loggers_sig.ts";
import * as Causal from "./causal.ts";
import * as Graph_closure from "./graph_closure.ts";
import * as Story_trace from "./story_trace.ts";

/**
 * The events can be replayed in any order that respects both kinds of predecessors, and
 * none of these follows from the others.
 */
export type graph = {
	readonly labels: readonly Story_trace.label[];
	/** By event: the place of its label. */
	readonly kinds: Int32Array;
	readonly causes: Graph_closure.relation;
	readonly conflicts: Graph_closure.relation;
};

export function graph_of_trace(story: Story_trace.t): graph {
	const { causes, conflicts } = Causal.relate(story);
	const { size } = causes;
	const both = IntLists.create(size, causes.end + conflicts.end);
	for (let event = 0; event < size; event++) {
		for (const cause of IntLists.get(causes, event)) IntLists.push(both, cause);
		for (const other of IntLists.get(conflicts, event))
			IntLists.push(both, other);
		IntLists.close(both);
	}
	const order = Graph_closure.reduction(both);
	const without_causes = IntLists.create(size);
	for (let event = 0; event < size; event++) {
		const direct_causes = IntLists.get(causes, event);
		for (const other of IntLists.get(order, event))
			if (!direct_causes.includes(other)) IntLists.push(without_causes, other);
		IntLists.close(without_causes);
	}
	return {
		labels: story.labels,
		kinds: Int32Array.from({ length: size }, (_, event) =>
			Story_trace.place_of_label(story, event),
		),
		causes: Graph_closure.reduction(causes),
		conflicts: without_causes,
	};
}

// For whoever draws it

const styles: {
	readonly [kind in Story_trace.label["kind"]]: Graph_loggers_sig.directives;
} = {
	Observation: { shape: "ellipse", color: "red" },
	Rule: { shape: "invhouse", color: "lightskyblue" },
	Init: { shape: "house", color: "palegreen" },
	Intervention: { shape: "invhouse", color: "green" },
};

/** The later event would have prevented the earlier one. */
const conflict: Graph_loggers_sig.directives = {
	linestyle: "dotted",
	arrowhead: "tee",
};

export function print({
	labels,
	kinds,
	causes,
	conflicts,
}: graph): Graph_loggers_sig.graph {
	const id = (event: number): string => String(event + 1);
	const edges: Graph_loggers_sig.edge[] = [];
	kinds.forEach((_, event) => {
		for (const cause of IntLists.get(causes, event))
			edges.push({ source: id(cause), target: id(event), directives: {} });
		for (const earlier of IntLists.get(conflicts, event))
			edges.push({
				source: id(event),
				target: id(earlier),
				directives: conflict,
			});
	});
	return {
		nodes: Array.from(kinds, (place, event) => ({
			id: id(event),
			directives: { label: labels[place].text, ...styles[labels[place].kind] },
		})),
		edges,
	};
}

// Known stories

/** What has to be known of a story to see whether it is new. */
export type candidate = {
	readonly size: number;
	/** Mostly another one for every other story. */
	readonly outline: number;
	/** Makes the trace of the story anew: it may be large. */
	readonly trace: () => Story_trace.t;
};

export type known_story = candidate & {
	readonly id: number;
	graph: graph | undefined;
};

export type table = {
	/** By label: a number that all labels with its kind and text share. */
	readonly names: Int32Array;
	readonly stories: known_story[];
	/** By outline. */
	readonly alike: Map<number, known_story[]>;
};

export function init_table(labels: readonly Story_trace.label[]): table {
	const first_places = new Map<string, number>();
	const names = labels.map(({ kind, text }, place) => {
		const name = `${kind} ${text}`;
		if (!first_places.has(name)) first_places.set(name, place);
		return first_places.get(name) ?? place;
	});
	return { names: Int32Array.from(names), stories: [], alike: new Map() };
}

export function graph_of_story(story: known_story): graph {
	story.graph ??= graph_of_trace(story.trace());
	return story.graph;
}

/** The story as it is known; a new one gets the next number. */
export function add_story(table: table, candidate: candidate): known_story {
	const { names, stories, alike } = table;
	const story = { ...candidate, id: stories.length, graph: undefined };
	const known = alike
		.get(story.outline)
		?.find(
			(other) =>
				other.size === story.size &&
				are_same(names, graph_of_story(other), graph_of_story(story)),
		);
	if (known !== undefined) return known;
	stories.push(story);
	List_util.add_to_group(alike, story.outline, story);
	return story;
}

/**
 * By event: its share in the outlines of all stories that have its whole past. It tells the
 * label, and the length of the longest way to the event.
 */
export function outlines(
	{ names }: table,
	trace: Story_trace.t,
	causes: Graph_closure.relation,
): Int32Array {
	const depths = new Int32Array(causes.size);
	return depths.map((_, event) => {
		let depth = 0;
		for (let at = causes.begins[event]; at < causes.begins[event + 1]; at++)
			depth = Math.max(depth, depths[causes.items[at]] + 1);
		depths[event] = depth;
		return mixed(names[Story_trace.place_of_label(trace, event)], depth);
	});
}

export const outline = (shares: Int32Array): number =>
	shares.reduce((sum, share) => (sum + share) | 0, 0);

const mixed = (a: number, b: number): number => {
	const product = Math.imul(a ^ Math.imul(b + 1, 0x9e3779b1), 0x85ebca6b);
	return product ^ (product >>> 15);
};

// Telling stories apart

/** By event: a number that only events with the same part in the story have. */
type colors = Int32Array;

/** Nobody reads larger stories, and whatever looks the same in them will do. */
const largest_exact = 1000;

/**
 * Whether the events can be matched so that labels and both kinds of edges agree. Where
 * several have the same part, they are matched one after the other.
 */
function are_same(names: Int32Array, first: graph, second: graph): boolean {
	const colored = (graph: graph): colors =>
		refined(
			graph,
			graph.kinds.map((place) => names[place]),
		);
	let left = colored(first);
	let right = colored(second);
	while (are_permuted(left, right)) {
		if (left.length > largest_exact) return true;
		const event = first_repeated(left);
		if (event < 0) return is_match(first, second, left, right);
		const color = left[event];
		left = marked(first, left, event);
		right = counterpart(second, right, color, left) ?? nobody;
	}
	return false;
}

const nobody: colors = new Int32Array();

/** One of the events of this color, marked so that it is like the other story. */
function counterpart(
	graph: graph,
	colors: colors,
	color: number,
	other: colors,
): colors | undefined {
	for (let event = 0; event < colors.length; event++) {
		if (colors[event] !== color) continue;
		const candidate = marked(graph, colors, event);
		if (are_permuted(candidate, other)) return candidate;
	}
	return undefined;
}

const marked = (graph: graph, colors: colors, event: number): colors =>
	refined(graph, colors.with(event, mixed(colors[event], 1)));

function first_repeated(colors: colors): number {
	const seen = new Set<number>();
	return colors.findIndex((color) => {
		if (seen.has(color)) return true;
		seen.add(color);
		return false;
	});
}

function are_permuted(first: colors, second: colors): boolean {
	const sorted = second.toSorted();
	return (
		first.length === second.length &&
		first.toSorted().every((color, i) => color === sorted[i])
	);
}

/** Tells events apart by those before and behind them, until that changes nothing more. */
function refined({ causes, conflicts }: graph, start: colors): colors {
	const colors = start.slice();
	const size = colors.length;
	for (let known = 0; ; ) {
		for (let event = 0; event < size; event++) {
			let sum = 0;
			for (const cause of IntLists.get(causes, event))
				sum += mixed(colors[cause], 2);
			for (const other of IntLists.get(conflicts, event))
				sum += mixed(colors[other], 3);
			colors[event] = mixed(colors[event], sum | 0);
		}
		const behind = new Int32Array(size);
		for (let event = size - 1; event >= 0; event--) {
			colors[event] = mixed(colors[event], behind[event]);
			for (const cause of IntLists.get(causes, event))
				behind[cause] += mixed(colors[event], 4);
			for (const other of IntLists.get(conflicts, event))
				behind[other] += mixed(colors[event], 5);
		}
		const different = new Set(colors).size;
		if (different === known) return colors;
		known = different;
	}
}

function is_match(
	first: graph,
	second: graph,
	left: colors,
	right: colors,
): boolean {
	const places = new Map(Array.from(right, (color, event) => [color, event]));
	const partners = left.map((color) => places.get(color) ?? -1);
	const agree = (one: Graph_closure.relation, other: Graph_closure.relation) =>
		partners.every((partner, event) => {
			const expected = IntLists.get(other, partner);
			const found = IntLists.get(one, event);
			return (
				found.length === expected.length &&
				found.every((earlier) => expected.includes(partners[earlier]))
			);
		});
	return (
		agree(first.causes, second.causes) &&
		agree(first.conflicts, second.conflicts)
	);
}
