/** Draws a key with a chance in proportion to its weight. No operation changes a map. */
import * as Failure from "./failure.ts";
import * as Mods from "./mods.ts";
import * as Random_state from "./random_state.ts";
import type * as SetMap from "./setMap.ts";

const { Map: Weights } = Mods.IntSetMap;

/** The weights are integers. */
export type t = SetMap.map<number, number>;

export const { empty, is_empty, add, remove, mem } = Weights;

/** The sum of all weights. */
export const accval = (map: t): number =>
	Weights.fold(map, 0, (sum, _, weight) => sum + weight);

export function random(map: t, random_state: Random_state.t): number {
	const all = accval(map);
	if (all <= 0) throw new Failure.Invalid_argument("ValMap.random: no weight");
	let rest = Random_state.int(random_state, all);
	const drawn = Weights.bindings(map).find(([, weight]) => {
		rest -= weight;
		return rest < 0;
	});
	return drawn?.[0] ?? -1;
}

export const print = (map: t): string => Weights.print(map, String);
