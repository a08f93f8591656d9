/**
 * Events as JSON. Traces hold them with the agents of the mixture, compiled rules
 * with those of the rule. The two forms differ in one place: traces write null for
 * the state of a created site that has none, other documents leave it out.
 */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import type * as Instantiation from "./instantiation.ts";

/**
 * One call builds all four over the same agent codec, and `event` is put together from the other
 * three, so a change to `site` shows in tests, actions and side effects alike.
 */
type codecs<agent> = {
	readonly site: JsonUtil.codec<Instantiation.site<agent>>;
	readonly test: JsonUtil.codec<Instantiation.test<agent>>;
	readonly action: JsonUtil.codec<Instantiation.action<agent>>;
	readonly event: JsonUtil.codec<Instantiation.event<agent>>;
};

/** For traces. */
export const compact = <agent>(agent: JsonUtil.codec<agent>): codecs<agent> =>
	codecs(
		agent,
		JsonUtil.tuple<Instantiation.created_site>(
			invalid_created_site,
			JsonUtil.int,
			JsonUtil.option(JsonUtil.int),
		),
	);

/** For everything else. */
export const tree = <agent>(agent: JsonUtil.codec<agent>): codecs<agent> =>
	codecs(agent, short_created_site);

/**
 * `compact` and `tree` stand above this constant but read it only when called. A call while this
 * module is still loading would throw.
 */
const invalid_created_site = "Invalid action information";

/**
 * Site 3 in state 1 is written [3, 1], and site 3 without a state [3]. Reading [3] gives the state
 * undefined, since destructuring finds no second item.
 */
const short_created_site: JsonUtil.codec<Instantiation.created_site> = {
	to_json: ([site, state]) => (state === undefined ? [site] : [site, state]),
	of_json: (json) => {
		if (Json.is_list(json) && json.every((item) => typeof item === "number")) {
			const [site, state] = json;
			if (json.length === 1 || json.length === 2) return [site, state];
		}
		// An empty list gets here too: `every` holds for it, but its length is neither 1 nor 2. So
		// does [3, null], as null is no number.
		return Json.refuse(invalid_created_site, json);
	},
};

/**
 * It names no agent, so it needs no agent codec and one constant serves every call of `codecs`.
 */
const binding_type = JsonUtil.row<Instantiation.binding_type>(
	"Not a binding type",
	{ type: JsonUtil.int, site: JsonUtil.int },
);

function codecs<agent>(
	agent: JsonUtil.codec<agent>,
	created_site: JsonUtil.codec<Instantiation.created_site>,
): codecs<agent> {
	const state = JsonUtil.int;
	const site = JsonUtil.row<Instantiation.site<agent>>("Incorrect quark", {
		agent,
		site: JsonUtil.int,
	});
	// Each number is also the place of its name in `dictionary`: BoundToType is 4 and stands at
	// index 4 of the tests there. The two must change together.
	const test = JsonUtil.variant<Instantiation.test<agent>>("Wrong test", {
		AgentPresent: [0, { agent }],
		HasState: [1, { site, state }],
		SiteFree: [2, { site }],
		SiteBound: [3, { site }],
		BoundToType: [4, { site, partner: binding_type }],
		BoundToSite: [5, { site, partner: site }],
	});
	// LinkSites and LinkWithFresh have the same fields, so only the number tells them apart.
	// `created_site` is used in CreateAgent alone.
	const action = JsonUtil.variant<Instantiation.action<agent>>("Wrong action", {
		CreateAgent: [
			0,
			{ agent, sites: JsonUtil.items(created_site, invalid_created_site) },
		],
		SetState: [1, { site, state }],
		LinkSites: [2, { site, partner: site }],
		LinkWithFresh: [3, { site, partner: site }],
		FreeSite: [4, { site }],
		RemoveAgent: [5, { agent }],
	});
	// The partner is a type with a site in case 3, but a site of a particular agent in case 4.
	const bond = JsonUtil.variant<Instantiation.binding_state<agent>>(
		"Incorrect binding state",
		{
			AnyLink: [0, {}],
			NoLink: [1, {}],
			SomeLink: [2, {}],
			LinkOfType: [3, { partner: binding_type }],
			LinkToSite: [4, { partner: site }],
		},
	);
	const incorrect_event = "Incorrect event";
	const items = <T>(codec: JsonUtil.codec<T>) =>
		JsonUtil.items(codec, incorrect_event);
	// `tests` is a list of lists, while `connectivity_tests` is flat.
	const event = JsonUtil.row<Instantiation.event<agent>>(incorrect_event, {
		tests: items(items(test)),
		actions: items(action),
		side_effects_src: items(
			JsonUtil.tuple<Instantiation.side_effect<agent>>(
				incorrect_event,
				site,
				bond,
			),
		),
		side_effects_dst: items(site),
		connectivity_tests: items(test),
	});
	return { site, test, action, event };
}

/** What the parts of an event and the tags in it are, for whoever reads a trace. */
export const dictionary: Json.member = [
	"event",
	Json.object([
		[
			"parts",
			[
				"tests",
				"actions",
				"side_effects_src",
				"side_effects_dst",
				"connectivity_tests",
			],
		],
		[
			"tests",
			[
				"AgentPresent",
				"HasState",
				"SiteFree",
				"SiteBound",
				"BoundToType",
				"BoundToSite",
			],
		],
		[
			"actions",
			[
				"CreateAgent",
				"SetState",
				"LinkSites",
				"LinkWithFresh",
				"FreeSite",
				"RemoveAgent",
			],
		],
		["links", ["AnyLink", "NoLink", "SomeLink", "LinkOfType", "LinkToSite"]],
	]),
];
