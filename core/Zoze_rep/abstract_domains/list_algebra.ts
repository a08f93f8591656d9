/** Lists of sites, the smallest first. */

/** Orders lists by their first difference; a part comes before the whole. */
export function compare(a: readonly number[], b: readonly number[]): number {
	let place = 0;
	while (place < a.length && a[place] === b[place]) place++;
	return (a[place] ?? -1) - (b[place] ?? -1);
}
