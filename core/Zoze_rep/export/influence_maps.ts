/** Influence maps as they are told to the page, and as text for a file. */
import * as Public_data from "../../api/public_data.ts";
import * as Failure from "../../dataStructures/failure.ts";
import * as JsonUtil from "../../dataStructures/jsonUtil.ts";
import type * as Graph_loggers_sig from "../../logging/graph_loggers_sig.ts";
import type * as Bidirectional_influence_map from "../influence_map/bidirectional_influence_map.ts";
import * as Influence_map from "../influence_map/influence_map.ts";
import * as Local_influence_map from "../influence_map/local_influence_map.ts";

/**
 * Gives influence maps three forms: JSON text of the whole, a graph to draw, and the part around
 * one node as data. All of them walk the same relations, where the entry at a node's place holds
 * its targets, and `first` marks off the stretch of `pairs` that belongs to each target. A pair
 * stands for two labels, and a negative label means a side effect: 2 is agent 2 directly, while -1
 * is a side effect on agent 0 and -3 one on agent 2.
 */
const convert_label = (label: number): Public_data.location =>
	label < 0
		? { kind: "Side_effect", agent: -1 - label }
		: { kind: "Direct", agent: label };

// All

/** Written straight from the numbers: there may be a million influences. */
export function text(
	accuracy: Public_data.accuracy_level,
	nodes: readonly Public_data.node[],
	map: Influence_map.t,
): string {
	// Each text opens an entry and leaves its list unclosed. It serves the node both as source and
	// as target, so every node is written out just once.
	const keys = nodes.map((node) => {
		const short = Public_data.short_node_of_refined_node(node);
		return `{"key":${JsonUtil.string_of_write(short, Public_data.short_node)},"value":[`;
	});
	const place = (label: number): string =>
		JsonUtil.string_of_write(convert_label(label), Public_data.location);
	// Indexed by the number of a pair and filled on first use. Both halves share it, so a pair
	// that recurs is converted once.
	const texts_of_pairs: string[] = [];
	const half = (relation: Influence_map.relation): string => {
		const sources: string[] = [];
		relation.forEach(({ targets, first, pairs }, source) => {
			if (targets.length === 0) return;
			let text = keys[source];
			targets.forEach((target, i) => {
				text += (i === 0 ? "" : ",") + keys[target];
				// With `first` as [0, 2, 3], target 0 has pairs 0 and 1 and target 1 has pair 2.
				// The last target also reads `first[i + 1]`, so `first` needs one entry more than
				// `targets`.
				for (let next = first[i]; next < first[i + 1]; next++) {
					const pair = pairs[next];
					texts_of_pairs[pair] ??=
						`[${Influence_map.labels(map, pair).map(place)}]`;
					text += (next === first[i] ? "" : ",") + texts_of_pairs[pair];
				}
				text += "]}";
			});
			// Closes the list of targets and the entry of the source. A source without targets has
			// left the loop before and gets no entry.
			sources.push(`${text}]}`);
		});
		return `[${sources.join()}]`;
	};
	// Both halves are JSON already, hence `JsonUtil.text` in the place where a map held as data
	// has `Public_data.influences`.
	return JsonUtil.string_of_write(
		{
			accuracy,
			map: {
				nodes,
				wakeup: half(map.wakeup),
				inhibition: half(map.inhibition),
			},
		},
		Public_data.whole_influence_map(JsonUtil.text),
	);
}

/** An arrow leads to what a rule helps, and a red bar to what it hinders. */
export function graph(
	nodes: readonly Public_data.node[],
	map: Influence_map.t,
): Graph_loggers_sig.graph {
	const id = (place: number): string => String(place + 1);
	// A rule with an empty label is shown by its text; `||` is needed since `??` would keep the
	// empty string.
	const names = nodes.map((node) =>
		node.kind === "variable"
			? node.variable.label
			: node.rule.label || node.rule.ast,
	);
	const edges = (
		relation: Influence_map.relation,
		verb: string,
		looks: Graph_loggers_sig.directives,
	): readonly Graph_loggers_sig.edge[] =>
		relation.flatMap(({ targets }, source) =>
			Array.from(targets, (target) => ({
				source: id(source),
				target: id(target),
				directives: {
					...looks,
					contextual_help: `${names[source]} ${verb} ${names[target]}`,
				},
			})),
		);
	return {
		nodes: nodes.map((node, place) => ({
			id: id(place),
			directives: {
				label: names[place],
				...(node.kind === "variable"
					? { shape: "ellipse", color: "palegreen" }
					: {
							shape: "box",
							color: "lightskyblue",
							contextual_help: node.rule.ast,
						}),
			},
		})),
		edges: [
			...edges(map.wakeup, "helps", { color: "green" }),
			...edges(map.inhibition, "hinders", { color: "red", arrowhead: "tee" }),
		],
	};
}

// Around a node

/** The nodes within the bounds, and all influences among them; with one step, those of the origin. */
export function around(
	nodes: readonly Public_data.node[],
	map: Bidirectional_influence_map.t,
	origin: number,
	bounds: Local_influence_map.bounds,
): Pick<Public_data.local_influence_map, "origin" | "map"> {
	// The origin may be 0 even if there is no node at all, so this has to come before anything
	// looks it up.
	if (nodes.length === 0)
		throw new Failure.Failure("The model has neither rules nor variables");
	const reached = Local_influence_map.explore(map, origin, bounds);
	const is_reached = new Set(reached);
	const key = (node: number) =>
		Public_data.short_node_of_refined_node(nodes[node]);
	const half = (relation: Influence_map.relation): Public_data.influences =>
		reached.flatMap((source) => {
			const { targets, first, pairs } = relation[source];
			const value: Public_data.influences[number]["value"][number][] = [];
			const add = (i: number): void => {
				// `subarray` gives a typed array, whose own `map` could hold only numbers, so
				// `Array.from` builds the list of label pairs.
				const ways = Array.from(
					pairs.subarray(first[i], first[i + 1]),
					(pair) => {
						const [one, other] = Influence_map.labels(map.map, pair);
						return [convert_label(one), convert_label(other)] as const;
					},
				);
				value.push({ key: key(targets[i]), value: ways });
			};
			// With a total of one step, influences between two neighbours are left out. If the
			// origin is 4 and 7 and 9 are reached, 7 to 4 stays but 7 to 9 goes, while the origin
			// keeps its arrows to all reached nodes.
			if (bounds.total === 1 && source !== origin) {
				const i = targets.indexOf(origin);
				if (i >= 0) add(i);
			} else
				targets.forEach((target, i) => {
					if (is_reached.has(target)) add(i);
				});
			return value.length === 0 ? [] : [{ key: key(source), value }];
		});
	return {
		origin: nodes[origin],
		map: {
			nodes: reached.map((node) => nodes[node]),
			wakeup: half(map.map.wakeup),
			inhibition: half(map.map.inhibition),
		},
	};
}
