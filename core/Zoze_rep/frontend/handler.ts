/** What the numbers of agent types, sites and values stand for. */
import type * as Loc from "../../dataStructures/loc.ts";

export type agent_type = {
	readonly name: string;
	/** The place of its declaration. */
	readonly position: Loc.t;
	/** By name; of a site with states and bonds, the states come first. */
	readonly sites: readonly number[];
	readonly by_name: ReadonlyMap<string, named_site>;
};

/** A name stands for states, for bonds or for both, or else for a counter. */
export type named_site = {
	readonly states: number | undefined;
	readonly bonds: number | undefined;
	readonly counter: number | undefined;
};

export type site = {
	readonly agent_type: number;
	readonly name: string;
} & (
	| { readonly kind: "States"; readonly states: readonly string[] }
	/** A site with the value 0 is free, one with the value n has the n-th partner. */
	| { readonly kind: "Bonds"; readonly partners: readonly number[] }
	| {
			readonly kind: "Counter";
			readonly min: number;
			readonly max: number;
			readonly default: number;
	  }
);

export type t = {
	readonly agents: readonly agent_type[];
	readonly agent_by_name: ReadonlyMap<string, number>;
	readonly sites: readonly site[];
};

export const free = 0;

// Names. Nothing stands for one that is not declared.

export const agent_type = (
	{ agent_by_name }: t,
	name: Loc.annoted<string>,
): number | undefined => agent_by_name.get(name[0]);

const no_site: named_site = {
	states: undefined,
	bonds: undefined,
	counter: undefined,
};

export const site = (
	{ agents }: t,
	type: number,
	name: Loc.annoted<string>,
): named_site => agents[type].by_name.get(name[0]) ?? no_site;

/** The numbers of all types. */
export const types_by_name = ({ agents }: t): readonly number[] =>
	agents
		.map((_, type) => type)
		.sort((a, b) => (agents[a].name < agents[b].name ? -1 : 1));

// Values

/** How many values the site may have. A counter is followed in other ways. */
export function values({ sites }: t, site: number): number {
	const one = sites[site];
	if (one.kind === "States") return one.states.length;
	return one.kind === "Bonds" ? one.partners.length + 1 : 0;
}

/** The sites that a site may be bound to. */
export function partners({ sites }: t, site: number): readonly number[] {
	const one = sites[site];
	return one.kind === "Bonds" ? one.partners : [];
}

/** The value of a site that is bound to this one. */
export const bound_to = (handler: t, site: number, partner: number): number =>
	partners(handler, site).indexOf(partner) + 1;
