/** Times of pieces of work. */

/**
 * How many nanoseconds an operation takes: the best of some short spans, as the
 * machine may have other work. `work` answers how many operations it has done.
 */
export function time_of_one(work: () => number): number {
	let best = Number.POSITIVE_INFINITY;
	for (let span = 0; span < 8; span++) {
		const start = performance.now();
		let operations = 0;
		while (performance.now() - start < 50) operations += work();
		best = Math.min(best, (performance.now() - start) / operations);
	}
	return best * 1e6;
}

/** What the work makes, and how many milliseconds it takes. */
export function timed<T>(
	work: () => T,
): readonly [result: T, milliseconds: string] {
	const start = performance.now();
	const result = work();
	return [result, (performance.now() - start).toFixed(0)];
}

/** One line of a report. */
export function show(figure: number, digits: number, text: string): void {
	const shown = figure.toLocaleString("en", {
		minimumFractionDigits: digits,
		maximumFractionDigits: digits,
	});
	console.log(`${shown.padStart(12)} ${text}`);
}
