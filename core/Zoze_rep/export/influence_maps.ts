/** Influence maps as they are told to the page, and as text for a file. */
import * as Public_data from "../../api/public_data.ts";
import * as Failure from "../../dataStructures/failure.ts";
import * as JsonUtil from "../../dataStructures/jsonUtil.ts";
import * as Bidirectional_influence_map from "../influence_map/bidirectional_influence_map.ts";
import * as Influence_map from "../influence_map/influence_map.ts";
import * as Local_influence_map from "../influence_map/local_influence_map.ts";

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
	const keys = nodes.map((node) => {
		const short = Public_data.short_node_of_refined_node(node);
		return `{"key":${JsonUtil.string_of_write(short, Public_data.short_node)},"value":[`;
	});
	const places = new Map<number, string>();
	for (let label = -map.most_agents; label < map.most_agents; label++)
		places.set(
			label,
			JsonUtil.string_of_write(convert_label(label), Public_data.location),
		);
	const half = (relation: Influence_map.relation): string => {
		const sources: string[] = [];
		relation.forEach((influences, source) => {
			const targets: string[] = [];
			for (const { target, labels } of Influence_map.by_target(
				map,
				influences,
			)) {
				const pairs = labels.map(
					([one, other]) => `[${places.get(one)},${places.get(other)}]`,
				);
				targets.push(`${keys[target]}${pairs.join()}]}`);
			}
			if (targets.length > 0)
				sources.push(`${keys[source]}${targets.join()}]}`);
		});
		return `[${sources.join()}]`;
	};
	return JsonUtil.string_of_write(
		{
			accuracy,
			map: {
				nodes,
				wakeup: half(map.wakeup),
				inhibition: half(map.inhibition),
			},
		},
		Public_data.whole_influence_map,
	);
}

// Around a node

export type t = {
	readonly map: Influence_map.t;
	readonly neighbours: Bidirectional_influence_map.t;
};

export function make(map: Influence_map.t): t {
	return { map, neighbours: Bidirectional_influence_map.convert(map) };
}

/** The nodes within the bounds, and all influences among them; with one step, those of the origin. */
export function around(
	nodes: readonly Public_data.node[],
	{ map, neighbours }: t,
	origin: number,
	bounds: Local_influence_map.bounds,
): Pick<Public_data.local_influence_map, "origin" | "map"> {
	if (nodes.length === 0)
		throw new Failure.Failure("The model has neither rules nor variables");
	const reached = Local_influence_map.explore(neighbours, origin, bounds);
	const is_reached = new Set(reached);
	const key = (node: number) =>
		Public_data.short_node_of_refined_node(nodes[node]);
	const half = (relation: Influence_map.relation): Public_data.influences =>
		reached.flatMap((source) => {
			const value = [...Influence_map.by_target(map, relation[source])].flatMap(
				({ target, labels }) =>
					is_reached.has(target) &&
					(bounds.total !== 1 || source === origin || target === origin)
						? [
								{
									key: key(target),
									value: labels.map(
										([one, other]) =>
											[convert_label(one), convert_label(other)] as const,
									),
								},
							]
						: [],
			);
			return value.length === 0 ? [] : [{ key: key(source), value }];
		});
	return {
		origin: nodes[origin],
		map: {
			nodes: reached.map((node) => nodes[node]),
			wakeup: half(map.wakeup),
			inhibition: half(map.inhibition),
		},
	};
}
