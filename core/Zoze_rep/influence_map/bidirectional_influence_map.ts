/** An influence map that can also be followed backwards. */
import * as Influence_map from "./influence_map.ts";
import type * as Quark from "./quark.ts";

export type t = {
	readonly map: Influence_map.t;
	/** By node: whoever influences it, in either way. */
	readonly sources: readonly (readonly number[])[];
};

export function make(
	quarks: Quark.t,
	may_happen: (influence: Influence_map.influence) => boolean,
): t {
	const map = Influence_map.make(quarks, may_happen);
	const sources: number[][] = map.wakeup.map(() => []);
	for (const relation of [map.wakeup, map.inhibition])
		relation.forEach(({ targets }, source) => {
			for (const target of targets) sources[target].push(source);
		});
	return { map, sources };
}
