/**
 * The model as all analyses see it. A rule finds some agents and leaves others behind;
 * the n-th agent is the same one before and after. Sites are numbered over all types,
 * and what a site may be is a number, too: its value.
 */
import type * as Loc from "../../dataStructures/loc.ts";
import type * as Handler from "./handler.ts";

/** A site of an agent of the rule, by the place of the agent. */
export type end = { readonly agent: number; readonly site: number };

/** What is said of a site: that its value lies between two, which count themselves. */
export type state = {
	readonly from: number;
	readonly to: number;
	/** The other end of the bond, if it is one of the rule's agents. */
	readonly partner: end | undefined;
	/** By how much a counter has changed. */
	readonly added: number;
};

/** By site. Nothing is known of a site that isn't there. */
export type side = ReadonlyMap<number, state>;

export type agent = {
	readonly type: number;
	/** What the rule says something of, or writes where it creates the agent. */
	readonly named: readonly number[];
	/** `undefined` for an agent that the rule creates. */
	readonly left: side | undefined;
	/**
	 * `undefined` for one that it removes. A site that the rule leaves alone has the same
	 * state here as on the left; a created agent says something of every site.
	 */
	readonly right: side | undefined;
};

export type bond = readonly [end, end];

export type change = {
	readonly agents: readonly agent[];
	readonly made: readonly bond[];
	readonly kept: readonly bond[];
	readonly broken: readonly bond[];
	/** Where somebody may lose a partner without being named by the rule. */
	readonly lost: readonly end[];
};

export type rule = change & {
	readonly id: number;
	/** Empty for a rule without a name. */
	readonly label: string;
	readonly text: string;
	readonly position: Loc.t;
	readonly direction: "direct" | "reverse";
};

export const name_of_rule = ({ label, text }: rule): string => label || text;

export type variable = {
	readonly label: string;
	readonly text: string;
	readonly position: Loc.t;
	/** What it counts, as a rule that changes nothing; `undefined` if it is anything else. */
	readonly pattern: change | undefined;
};

export type complex = {
	readonly handler: Handler.t;
	/** One for each direction: those of the text, then those of its interventions. */
	readonly rules: readonly rule[];
	/** The mixtures that a run begins with, each as what creates it. */
	readonly initial: readonly change[];
	readonly variables: readonly variable[];
};
