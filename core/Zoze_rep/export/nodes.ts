/** Rules, variables and agents as they are told to the page. */
import * as Public_data from "../../api/public_data.ts";
import * as Failure from "../../dataStructures/failure.ts";
import type * as Loc from "../../dataStructures/loc.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import type * as Handler from "../frontend/handler.ts";

export const rule = ({
	id,
	label,
	text,
	position,
	direction,
}: Cctolva_sig.rule): Public_data.rule => ({
	rule_id: id,
	label,
	ast: text,
	position,
	direction,
	rule_hidden: direction === "reverse" && label === "",
});

/** All rules, then all variables. */
export const all = ({
	rules,
	variables,
}: Cctolva_sig.complex): readonly Public_data.node[] => [
	...rules.map((one) => ({ kind: "rule", rule: rule(one) }) as const),
	...variables.map(
		({ label, position }, rule_id) =>
			({
				kind: "variable",
				variable: { rule_id, label, ast: "", position },
			}) as const,
	),
];

/** Each with its place in the text. */
export const positions = (
	nodes: readonly Public_data.node[],
): readonly Loc.annoted<Public_data.node>[] =>
	nodes.map((node) => [
		node,
		(node.kind === "rule" ? node.rule : node.variable).position,
	]);

/** The place of a node among all. The first one stands for `undefined`. */
export function place(
	nodes: readonly Public_data.node[],
	wanted: Public_data.short_node | undefined,
): number {
	if (wanted === undefined) return 0;
	const place = nodes.findIndex((node) => {
		const { kind, id } = Public_data.short_node_of_refined_node(node);
		return kind === wanted.kind && id === wanted.id;
	});
	if (place < 0)
		throw new Failure.Failure(`The model has no ${wanted.kind} ${wanted.id}`);
	return place;
}

/** The node some places behind another one. The first one follows the last. */
export const beside = (
	nodes: readonly Public_data.node[],
	node: Public_data.short_node | undefined,
	distance: 1 | -1,
): Public_data.node | undefined =>
	nodes.length === 0
		? undefined
		: nodes.at((place(nodes, node) + distance) % nodes.length);

export const agent_kind = (
	{ agents }: Handler.t,
	type: number,
): Public_data.agent_kind => ({
	agent_id: type,
	ast: agents[type].name,
	position_list: [agents[type].position],
});
