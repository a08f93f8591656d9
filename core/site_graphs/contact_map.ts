/**
 * For every site of every agent type: the states that it can take in the model
 * and the sites that it can be bound to.
 */
import type * as Mods from "../dataStructures/mods.ts";
import type * as SetMap from "../dataStructures/setMap.ts";

export type site = {
	readonly states: SetMap.set<number>;
	/** Pairs of agent type and site. */
	readonly partners: SetMap.set<Mods.pair<number>>;
};

/**
 * By agent type, then by site. While a model is compiled the entries are replaced
 * as bonds are met; an entry itself never changes, so that callers see by its
 * identity whether a bond was new.
 */
export type t = site[][];
