/** What holds in every state that the model can reach, in groups with a title each. */
import type * as Public_data from "../../api/public_data.ts";
import type * as Analyzer from "../reachability_analysis/analyzer.ts";
import * as Contact_map_domain from "../reachability_analysis/contact_map_domain.ts";
import * as Parallel_bonds from "../reachability_analysis/parallel_bonds.ts";
import * as Site_across_bonds_domain from "../reachability_analysis/site_across_bonds_domain.ts";
import * as Translation from "../reachability_analysis/translation.ts";

/**
 * Gathers what the domains of the analysis have found into titled groups, in a fixed order that
 * readers of the result see. The questions about states of single sites are restricted to agent
 * types that are present. Most groups pass through `unless_empty` and vanish when they hold
 * nothing, but the two groups of relations stay even then, so users of the list must cope with an
 * empty one.
 */
export function list({
	complex: { handler },
	types,
	views,
	across_bonds,
	parallel_bonds,
	contact_map,
	counters,
}: Analyzer.t): readonly Public_data.lemmas[] {
	// Keeps the numbers of the types, not their entries: if types 0 and 2 of three are there, this
	// is [0, 2].
	const present = types.flatMap(({ is_there }, type) =>
		is_there ? [type] : [],
	);
	return [
		...unless_empty("Counters", counters.ranges()),
		...unless_empty(
			"Parallel bonds",
			Parallel_bonds.relations(parallel_bonds, (...bond) =>
				Contact_map_domain.may_join_itself(contact_map, ...bond),
			),
		),
		...unless_empty(
			"Sites that never have some of their states",
			Translation.states(views, handler, present, false),
		),
		{
			domain_name: "Relations across bonds",
			refinements_list: Site_across_bonds_domain.relations(across_bonds),
		},
		{
			domain_name: "Relations between sites",
			refinements_list: Translation.relations(views, handler),
		},
		...unless_empty(
			"Sites that may have all of their states",
			Translation.states(views, handler, present, true),
		),
	];
}

/**
 * Gives a list of one group or of none, so that the caller can spread it in place.
 */
const unless_empty = (
	domain_name: string,
	refinements_list: readonly Public_data.lemma[],
): readonly Public_data.lemmas[] =>
	refinements_list.length === 0 ? [] : [{ domain_name, refinements_list }];
