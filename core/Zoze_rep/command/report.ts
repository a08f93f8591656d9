/** What the analyser has found: in words for people, or as JSON for scripts. */

import type * as Analyser_requests from "../../api/analyser_requests.ts";
import * as Findings from "../../api/findings.ts";
import type * as Public_data from "../../api/public_data.ts";
import * as Loc from "../../dataStructures/loc.ts";
import * as Chains from "../../drawing/chains.ts";
import type * as Export from "../export/export.ts";
import * as Symmetric_sites from "../export/symmetric_sites.ts";
import type * as Symmetries_sig from "../symmetries/symmetries_sig.ts";
import type * as Get_option from "./get_option.ts";
import * as State_summary from "./state_summary.ts";

/**
 * Turns results into titled sections for people or into JSON objects for scripts. `parts` pairs
 * each kind of finding with the option that asks for it and with functions that fetch it in either
 * form, so nothing is computed until one of them is called. `print` joins sections into text, and
 * `print_json` merges the objects into a single one. The helpers at the end put the findings into
 * sentences, with places in the model where there are any.
 */
const { to_json } = State_summary;

/** A title with lines below it. */
type section = readonly [title: string, lines: readonly string[]];

/** Some of what can be found. */
type part = {
	/** Names the work that it takes. */
	readonly name: string;
	readonly is_wanted: boolean;
	/** Absent for a graph, which has a file of its own. */
	readonly sections?: () => readonly section[];
	/** The same for scripts, each as the object that `State_summary` has for it. */
	readonly objects: () => readonly string[];
};

export function parts(
	{ results, reports }: Export.t,
	args: Get_option.t,
	symmetric_sites: () => readonly Symmetries_sig.site_partition[],
): readonly part[] {
	const accuracy = args.contact_map_accuracy;
	return [
		{
			name: "what can happen",
			is_wanted: args.reachability,
			// `never` gives one section even if nothing was found, while `always` gives one for
			// each group that has something to say, possibly none.
			sections: () => [never(results), ...always(results)],
			objects: () => [
				to_json("dead rules", results.get_dead_rules()),
				to_json("dead agents", results.get_dead_agents()),
				to_json("refinement_lemmas", results.get_constraints_list()),
			],
		},
		{
			name: "steps without return",
			is_wanted: args.steps_without_return,
			sections: () => [steps_without_return(results)],
			objects: () => [
				to_json(
					"separating transitions",
					results.get_non_weakly_reversible_transitions(),
				),
			],
		},
		{
			name: "chains without end",
			is_wanted: args.potential_cycles,
			// The first accuracy decides which bonds count as possible, the second whether the
			// reachability analysis is used as well. With low for both, that analysis is not run
			// for the chains.
			sections: () => [chains(results.get_polymers(accuracy, accuracy))],
			objects: () => [
				to_json("scc contact maps", results.get_polymers(accuracy, accuracy)),
			],
		},
		{
			name: "the contact map",
			is_wanted: args.contact_map,
			objects: () => [
				to_json("contact map", results.get_contact_map(accuracy)),
			],
		},
		{
			name: "the influence map",
			is_wanted: args.influence_map,
			// This result is already JSON text, so it doesn't pass through `to_json`.
			objects: () => [
				results.get_influence_map_raw(args.influence_map_accuracy),
			],
		},
		{
			name: "the flow of information",
			is_wanted: args.stochastic_flow,
			sections: () => [
				["Sites that rules use together", reports.sites_used_together()],
			],
			objects: () => [
				to_json("stochastic flow", reports.sites_used_together()),
			],
		},
		{
			name: "sites that nothing tells apart",
			is_wanted: args.symmetries,
			// Splitting `a\nb\n` gives `a`, `b` and an empty piece after the last line break,
			// which the slice drops. An empty text leaves no lines at all, and `print` then says
			// "None".
			sections: () => [
				[
					"Sites that nothing tells apart",
					Symmetric_sites.print(symmetric_sites()).split("\n").slice(0, -1),
				],
			],
			objects: () => [to_json("symmetric sites", symmetric_sites())],
		},
	];
}

/**
 * Each section ends with a line break and the join adds another, which leaves one blank line
 * between sections.
 */
export const print = (sections: readonly section[]): string =>
	sections
		.map(([title, lines]) => {
			const told = lines.length === 0 ? ["None"] : lines;
			return `${title}\n${told.map((line) => `  ${line}\n`).join("")}`;
		})
		.join("\n");

/**
 * Strips the outer braces of each object and puts the members into one: `{"a":1}` and `{"b":2}`
 * become `{"a":1,` and `"b":2}` on two lines. Each text must therefore start and end with its
 * brace and have at least one member, or a stray comma appears. Without objects the result is
 * `{}`.
 */
export const print_json = (objects: readonly string[]): string =>
	`{${objects.map((object) => object.slice(1, -1)).join(",\n")}}\n`;

// In words. The analyser has the last one first, people read from the beginning.

/** With its place in the model, if it has one. */
const placed = (range: Loc.t, sentence: string): string =>
	Loc.is_dummy(range) ? sentence : `${Loc.to_string(range)} ${sentence}`;

/**
 * `reverse` works in place, but on the new array from `map`, so the kept results stay in their
 * order for later calls.
 */
const never = (results: Analyser_requests.results): section => [
	"What never happens",
	[
		...results
			.get_dead_rules()
			.map((rule) => placed(rule.position, Findings.dead_rule(rule)))
			.reverse(),
		...results
			.get_dead_agents()
			.map((agent) =>
				placed(agent.position_list[0], Findings.dead_agent(agent)),
			)
			.reverse(),
	],
];

/**
 * Some groups are listed by the analyser even when they are empty. They are dropped here, or they
 * would be printed as holding "None".
 */
const always = (results: Analyser_requests.results): readonly section[] =>
	results
		.get_constraints_list()
		.filter(({ refinements_list }) => refinements_list.length > 0)
		.map(({ domain_name, refinements_list }) => [
			`What always holds: ${domain_name}`,
			refinements_list.map(Findings.constraint),
		]);

/**
 * The array comes straight from the kept results, so it has to be copied while reversing. Turning
 * it round in place would change the order for the JSON form and for the next call.
 */
const steps_without_return = (results: Analyser_requests.results): section => [
	"Steps without return",
	results
		.get_non_weakly_reversible_transitions()
		.toReversed()
		.flatMap((found) => {
			// Two or more steps get a line each below the sentence, indented by two spaces here
			// and by two more in `print`.
			const [rule, steps] = found;
			const sentence = Findings.steps_without_return(found);
			return [
				placed(rule.position, sentence),
				...(steps.length === 1
					? []
					: steps.map(([before, after]) => `  ${before} to ${after}`)),
			];
		}),
];

const chains = (polymers: Public_data.polymers): section => [
	"Chains that can grow without end",
	Chains.make(polymers).map(
		({ agents, bonds }) => `${agents.join(", ")}: ${bonds.join(", ")}`,
	),
];
