/** Who is next to whom in an influence map. */
import * as Influence_map from "./influence_map.ts";

/** By node: those that it influences in either way, and those that influence it. */
export type t = {
	readonly direct: readonly (readonly number[])[];
	readonly reverse: readonly (readonly number[])[];
};

export function convert(map: Influence_map.t): t {
	const direct: number[][] = map.wakeup.map(() => []);
	const reverse: number[][] = map.wakeup.map(() => []);
	for (const relation of [map.wakeup, map.inhibition])
		relation.forEach((influences, source) => {
			for (const { target } of Influence_map.by_target(map, influences)) {
				direct[source].push(target);
				reverse[target].push(source);
			}
		});
	return { direct, reverse };
}
