/** An influence map that can also be followed backwards. */
import type * as Influence_map from "./influence_map.ts";

export type t = {
	readonly map: Influence_map.t;
	/** By node: whoever influences it, in either way. */
	readonly sources: readonly (readonly number[])[];
};

export function convert(map: Influence_map.t): t {
	const sources: number[][] = map.wakeup.map(() => []);
	for (const relation of [map.wakeup, map.inhibition])
		relation.forEach(({ targets }, source) => {
			for (const target of targets) sources[target].push(source);
		});
	return { map, sources };
}
