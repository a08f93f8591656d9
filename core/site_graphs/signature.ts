/**
 * The declared vocabulary of a model: agent types, their sites, the states and
 * partners that a site may have, and the bounds of counters. Everything is
 * numbered in the order of its declaration.
 *
 * Counters are chains of a hidden agent type, with a site towards the counted
 * site (before) and one towards the next agent of the chain (after).
 */
import type * as NamedDecls from "../dataStructures/namedDecls.ts";

export type counter_info = {
	/** `undefined`: unbounded. */
	readonly min: number | undefined;
	readonly max: number | undefined;
	readonly default: number;
};

export type site_sig = {
	readonly internal_state: NamedDecls.t<undefined>;
	/**
	 * By agent type, from the site's own type on, then by site: whether they may be
	 * bound. `undefined`: to any site. Bonds to earlier types stand there.
	 */
	readonly links: readonly (readonly boolean[])[] | undefined;
	readonly counter_info: counter_info | undefined;
};

/** The sites of one agent type. */
export type t = NamedDecls.t<site_sig>;

export type counter_agent_info = {
	readonly id: number;
	readonly arity: 2;
	readonly ports: readonly [before: number, after: number];
};

/** All agent types. */
export type s = {
	readonly agents: NamedDecls.t<t>;
	readonly counter_agent_info: counter_agent_info | undefined;
};
