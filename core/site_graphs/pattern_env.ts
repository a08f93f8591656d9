/**
 * Every pattern of a model, and the graph that leads from a changed site of the
 * mixture to the patterns that the change can complete.
 */
import * as DepSet from "../dataStructures/depSet.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Renaming from "../dataStructures/renaming.ts";
import type * as Agent from "./agent.ts";
import type * as Counters_info from "./counters_info.ts";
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

export type point = {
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
	readonly max_obs: number;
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
