/** All that the analyser has found about a model, as the file that a script gets. */
import * as Analyser_requests from "../../api/analyser_requests.ts";
import * as Public_data from "../../api/public_data.ts";
import * as Json from "../../dataStructures/json.ts";
import * as JsonUtil from "../../dataStructures/jsonUtil.ts";
import * as Symmetries_sig from "../symmetries/symmetries_sig.ts";

const { by_method } = Analyser_requests;
const { titled } = Public_data;

type found = {
	readonly "dead rules": readonly Public_data.rule[];
	readonly "dead agents": readonly Public_data.agent_kind[];
	readonly refinement_lemmas: readonly Public_data.lemmas[];
	readonly "separating transitions": readonly Public_data.separating_transition[];
	readonly "scc contact maps": Public_data.polymers;
	readonly "contact map": Public_data.contact_map;
	readonly "influence map": {
		readonly accuracy: Public_data.accuracy_level;
		readonly map: Public_data.influence_map;
	};
	readonly "stochastic flow": readonly string[];
	readonly "symmetric sites": readonly Symmetries_sig.site_partition[];
};

/** What nobody has asked for is missing. */
export type t = Partial<found>;

/** By title, the object with this one member. The file has the members of all. */
const forms: { readonly [title in keyof found]: JsonUtil.codec<found[title]> } =
	{
		"dead rules": by_method.get_dead_rules.answer,
		"dead agents": by_method.get_dead_agents.answer,
		refinement_lemmas: by_method.get_constraints_list.answer,
		"separating transitions":
			by_method.get_non_weakly_reversible_transitions.answer,
		"scc contact maps": by_method.get_polymers.answer,
		"contact map": by_method.get_contact_map.answer,
		"influence map": Public_data.whole_influence_map(Public_data.influences),
		"stochastic flow": titled(
			"stochastic flow",
			JsonUtil.items(JsonUtil.string),
		),
		"symmetric sites": titled(
			"symmetric sites",
			JsonUtil.items(Symmetries_sig.codec),
		),
	};

export const to_json = <title extends keyof found>(
	title: title,
	result: found[title],
): string => JsonUtil.string_of_write(result, forms[title]);

/** Reads the whole file. Members that it doesn't know are passed over. */
export function of_json(json: Json.t): t {
	if (!Json.is_object(json))
		return Json.refuse(
			JsonUtil.exn_msg_cant_import_from_json("state of the analyser"),
			json,
		);
	return Object.fromEntries(
		Object.entries(forms).flatMap(([title, { of_json }]) => {
			const result = Json.member(json, title);
			return result === undefined
				? []
				: [[title, of_json(Json.object([[title, result]]))]];
		}),
	);
}
