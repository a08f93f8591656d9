/**
 * Agents as plain lists of sites: the agents that a rule creates, and initial
 * states. A bond is a number that stands on exactly two sites.
 */

export type agent = {
	readonly type: number;
	/** By site: the bond, `undefined` when the site is free. */
	readonly sites: (number | undefined)[];
	/** By site: the internal state, if the site has one. */
	readonly internals: (number | undefined)[];
};

export type t = readonly agent[];
