/**
 * Every pattern of a model, and the graph that leads from a changed site of the
 * mixture to the patterns that the change can complete.
 */
import * as DepSet from "../dataStructures/depSet.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as List_util from "../dataStructures/list_util.ts";
import * as Renaming from "../dataStructures/renaming.ts";
import type * as Agent from "./agent.ts";
import * as Counters_info from "./counters_info.ts";
import * as Navigation from "./navigation.ts";
import * as Pattern from "./pattern.ts";
import * as Signature from "./signature.ts";

/** What more the mixture must show for a larger pattern to be there. */
export type transition = {
	readonly nav: Navigation.t;
	readonly dst: Pattern.id;
	/** From the nodes of the larger pattern to those known after the walk. */
	readonly inj: Renaming.t;
};

export type roots = {
	readonly nodes: readonly number[];
	readonly type: number;
};

type point = {
	readonly content: Pattern.cc;
	/** The images of the root under all symmetries; only for patterns in use. */
	readonly roots: roots | undefined;
	readonly deps: DepSet.t;
	readonly sons: readonly transition[];
};

/** A pattern that says one thing, and its walk. */
export type elementary = readonly [step: Navigation.step, id: Pattern.id];

export type t = {
	readonly signatures: Signature.s;
	readonly counters_info: Counters_info.t;
	/** The k-th node of a type has the k-th number of its list in every pattern. */
	readonly id_by_type: readonly (readonly number[])[];
	readonly dag: readonly point[];
	/** By agent type and site: the patterns that say one thing, about this site. */
	readonly elementaries: readonly (readonly (readonly elementary[])[])[];
	/** By agent type: the pattern of one such agent with nothing said. */
	readonly single_agents: readonly (
		| readonly [id: Pattern.id, deps: DepSet.t]
		| undefined
	)[];
};

export const get = (env: t, id: Pattern.id): point =>
	Failure.element(env.dag, id, "Pattern_env.get");

/** What one thing that the mixture shows says by itself. */
export function navigate(
	env: t,
	agent: Agent.t,
	site: number,
	seen: Navigation.arrow,
):
	| {
			readonly id: Pattern.id;
			readonly point: point;
			readonly renaming: Renaming.t;
	  }
	| undefined {
	for (const [step, id] of env.elementaries[agent.type][site]) {
		const renaming = Navigation.step_matches_edge(step, agent, site, seen);
		if (renaming !== undefined) return { id, point: get(env, id), renaming };
	}
	return undefined;
}

// JSON

const incorrect = "Incorrect update domain";

const number_or_nothing = (
	error_msg: string,
): JsonUtil.codec<number | undefined> =>
	JsonUtil.refused_whole(error_msg, JsonUtil.option(JsonUtil.int));

const link: JsonUtil.codec<Pattern.link> = {
	to_json: (link) => {
		if (link.kind === "Unspecified") return null;
		return link.kind === "Free" ? [] : [link.node, link.site];
	},
	of_json: (json) => {
		if (json === null) return Pattern.unspecified;
		if (Json.is_list(json) && json.length === 0) return Pattern.free;
		const [node, site] = partner.of_json(json);
		return { kind: "Bound", node, site };
	},
};

const partner = JsonUtil.tuple<readonly [node: number, site: number]>(
	incorrect,
	JsonUtil.int,
	JsonUtil.int,
);

/** A pattern without what follows from the rest. */
type content = {
	/** By number of the node: its agent type. */
	readonly sorts: readonly (number | undefined)[];
	/** For each node: its sites. */
	readonly nodes: readonly (readonly Pattern.site[])[];
};

function content_of(pattern: Pattern.cc): content {
	const { types } = pattern;
	const ids = [...types.keys()].sort((a, b) => a - b);
	const sorts: (number | undefined)[] = new Array((ids.at(-1) ?? -1) + 1);
	sorts.fill(undefined);
	for (const [id, type] of types) sorts[id] = type;
	return { sorts, nodes: ids.map((id) => Pattern.sites_of(pattern, id)) };
}

function of_content(
	agent_types: number,
	{ sorts, nodes }: content,
): Pattern.cc {
	const nodes_by_type = new Map<number, number[]>();
	const sites = new Map<number, readonly Pattern.site[]>();
	for (const [id, type] of sorts.entries()) {
		if (type === undefined) continue;
		const sites_of_node = nodes[sites.size];
		if (!(type >= 0 && type < agent_types) || sites_of_node === undefined)
			return Json.refuse(incorrect, type);
		sites.set(id, sites_of_node);
		List_util.add_to_group(nodes_by_type, type, id);
	}
	return Pattern.create(nodes_by_type, sites);
}

export const transition_codec = JsonUtil.record<transition>(
	"Incorrect transition",
	{ dst: JsonUtil.int, inj: Renaming.codec, nav: Navigation.codec },
);

type written = {
	readonly signatures: Signature.s;
	readonly single_agents: readonly (Pattern.id | undefined)[];
	readonly elementaries: t["elementaries"];
	readonly dag: readonly (Omit<point, "content"> & {
		readonly content: content;
	})[];
	/** The last pattern whose instances a run keeps. */
	readonly max_obs: number;
	readonly id_by_type: t["id_by_type"];
};

const ints = JsonUtil.list(JsonUtil.int);

const written = JsonUtil.record<written>(incorrect, {
	signatures: Signature.codec,
	single_agents: JsonUtil.list(number_or_nothing("Incorrect single agent")),
	elementaries: JsonUtil.list(
		JsonUtil.list(
			JsonUtil.list(
				JsonUtil.tuple<elementary>(
					incorrect,
					Navigation.step_codec,
					JsonUtil.int,
				),
			),
		),
	),
	dag: JsonUtil.list(
		JsonUtil.record<written["dag"][number]>(incorrect, {
			content: JsonUtil.record<content>(incorrect, {
				sorts: JsonUtil.list(number_or_nothing("Incorrect node type")),
				nodes: JsonUtil.list(
					JsonUtil.list(
						JsonUtil.row<Pattern.site>(incorrect, {
							link,
							state: JsonUtil.option(JsonUtil.int),
						}),
					),
				),
			}),
			roots: JsonUtil.option(
				JsonUtil.record<roots>(incorrect, { nodes: ints, type: JsonUtil.int }),
			),
			deps: DepSet.codec,
			sons: JsonUtil.list(transition_codec),
		}),
	),
	max_obs: JsonUtil.int,
	id_by_type: JsonUtil.list(ints),
});

/** The counters are not written; they follow from the signatures. */
export const codec: JsonUtil.codec<t> = JsonUtil.map(
	written,
	({ counters_info: _, ...env }) => ({
		...env,
		max_obs: Math.max(
			0,
			env.dag.findLastIndex(({ roots }) => roots !== undefined),
		),
		single_agents: env.single_agents.map((pattern) => pattern?.[0]),
		dag: env.dag.map((point) => ({
			...point,
			content: content_of(point.content),
		})),
	}),
	({ max_obs: _, ...env }) => ({
		...env,
		counters_info: Counters_info.of_signature(env.signatures),
		single_agents: env.single_agents.map((id) =>
			id === undefined
				? undefined
				: [id, Failure.element(env.dag, id, incorrect).deps],
		),
		dag: env.dag.map((point) => ({
			...point,
			content: of_content(env.signatures.agents.decls.length, point.content),
		})),
	}),
);
