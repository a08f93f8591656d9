/** Numbers in groups that only ever become one. */

/** By number: another one of its group, or itself. */
export type t = Int32Array;

export const create = (size: number): t =>
	new Int32Array(size).map((_, i) => i);

export function find(groups: t, one: number): number {
	let first = one;
	while (groups[first] !== first) {
		groups[first] = groups[groups[first]];
		first = groups[first];
	}
	return first;
}

export function union(groups: t, one: number, other: number): void {
	groups[find(groups, one)] = find(groups, other);
}
