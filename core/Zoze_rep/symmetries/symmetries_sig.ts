/** Which sites of an agent type nothing tells apart. */
import * as JsonUtil from "../../dataStructures/jsonUtil.ts";

/**
 * Each class is a list of sites in declared order, of which any two can be exchanged in any
 * agent: their bonds, their states, or both at once.
 */
export type site_partition = {
	readonly agent: string;
	readonly over_binding_states: readonly (readonly string[])[];
	readonly over_internal_states: readonly (readonly string[])[];
	readonly over_full_states: readonly (readonly string[])[];
};

const frame = "************";

/** A paragraph for each agent type that has any class. */
export const print = (partitions: readonly site_partition[]): string =>
	partitions
		.flatMap((one) => {
			const classes = [
				...print_classes("for internal states", one.over_internal_states),
				...print_classes("for bindings states", one.over_binding_states),
				...print_classes("(both)", one.over_full_states),
			];
			return classes.length === 0
				? []
				: [frame, `Agent: ${one.agent}`, ...classes, frame];
		})
		.map((line) => `${line}\n`)
		.join("");

const print_classes = (
	what: string,
	classes: readonly (readonly string[])[],
): readonly string[] =>
	classes.length === 0
		? []
		: [
				`  -Equivalence classes of sites ${what}:`,
				...classes.map((sites) => `      {${sites.join()}}`),
			];

const classes = JsonUtil.items(JsonUtil.items(JsonUtil.string));

export const codec = JsonUtil.record<site_partition>(
	JsonUtil.exn_msg_cant_import_from_json("site partition"),
	{
		agent: JsonUtil.string,
		over_binding_states: classes,
		over_internal_states: classes,
		over_full_states: classes,
	},
);
