/** Rules, variables and agents as they are told to the page. */
import type * as Public_data from "../../api/public_data.ts";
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

/** All rules, then all variables, with their places in the text. */
export const positions = ({
	rules,
	variables,
}: Cctolva_sig.complex): readonly Loc.annoted<Public_data.node>[] => [
	...rules.map(
		(one) => [{ kind: "rule", rule: rule(one) }, one.position] as const,
	),
	...variables.map(
		({ label, position }, rule_id) =>
			[
				{ kind: "variable", variable: { rule_id, label, ast: "", position } },
				position,
			] as const,
	),
];

export const agent_kind = (
	{ agents }: Handler.t,
	type: number,
): Public_data.agent_kind => ({
	agent_id: type,
	ast: agents[type].name,
	position_list: [agents[type].position],
});
