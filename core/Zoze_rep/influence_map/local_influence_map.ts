/** The part of an influence map around one node. */
import type * as Bidirectional_influence_map from "./bidirectional_influence_map.ts";

/**
 * How many steps may be taken along influences, against them, and in all. What is
 * `undefined` has no bound.
 */
export type bounds = {
	readonly fwd: number | undefined;
	readonly bwd: number | undefined;
	readonly total: number | undefined;
};

/**
 * The nodes within the bounds, in their order. Of each kind of steps, a node keeps the
 * least number with which it was reached.
 */
export function explore(
	{ map, sources }: Bidirectional_influence_map.t,
	origin: number,
	{
		fwd: most_fwd = Infinity,
		bwd: most_bwd = Infinity,
		total: most = Infinity,
	}: bounds,
): readonly number[] {
	const unknown = 0x7fffffff;
	const [fwd, bwd, total] = [0, 1, 2].map(() =>
		new Int32Array(sources.length).fill(unknown),
	);
	fwd[origin] = bwd[origin] = total[origin] = 0;
	const waiting = new Set([origin]);
	for (const node of waiting) {
		waiting.delete(node);
		const walk = (neighbours: Iterable<number>, ahead: number): void => {
			const f = fwd[node] + ahead;
			const b = bwd[node] + 1 - ahead;
			const all = total[node] + 1;
			if (f > most_fwd || b > most_bwd || all > most) return;
			for (const next of neighbours) {
				if (f >= fwd[next] && b >= bwd[next] && all >= total[next]) continue;
				fwd[next] = Math.min(f, fwd[next]);
				bwd[next] = Math.min(b, bwd[next]);
				total[next] = Math.min(all, total[next]);
				waiting.add(next);
			}
		};
		walk(map.wakeup[node].targets, 1);
		walk(map.inhibition[node].targets, 1);
		walk(sources[node], 0);
	}
	const reached: number[] = [];
	total.forEach((steps, node) => {
		if (steps !== unknown) reached.push(node);
	});
	return reached;
}
