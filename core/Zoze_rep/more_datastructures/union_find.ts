/** Numbers in groups that only ever become one. */

/** By number: another one of its group, or itself. */
export type t = number[];

export const create = (size: number): t =>
	Array.from({ length: size }, (_, i) => i);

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
