/**
 * One connected site graph with partial information: a few agents, and for each
 * of their sites what is known about it. Every pattern of a model is stored once,
 * whichever way it was written.
 */
import type * as Navigation from "./navigation.ts";

/** The place of a pattern in its environment. Equal patterns have one place. */
export type id = number;

export type link =
	| { readonly kind: "Unspecified" }
	| { readonly kind: "Free" }
	| { readonly kind: "Bound"; readonly node: number; readonly site: number };

/** `state` is -1 where nothing is said. */
export type site = { readonly link: link; readonly state: number };

export type cc = {
	/** By agent type, in the order in which the nodes were made. */
	readonly nodes_by_type: readonly (readonly number[])[];
	/** By node, then by site. */
	readonly nodes: ReadonlyMap<number, readonly site[]>;
	/** A walk that reaches every node from the root. */
	readonly reconstruction_nav: Navigation.t;
};

/** How much patterns that have something in common are shared. */
export type sharing_level =
	"No_sharing" | "Compatible_patterns" | "Max_sharing";
