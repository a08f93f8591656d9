/** The sets and maps that everybody uses, over the common types of keys. */
import * as Balanced_tree from "./balanced_tree.ts";
import * as SetMap from "./setMap.ts";

export type pair<T> = readonly [T, T];

const int_pair_compare = (a: pair<number>, b: pair<number>): number =>
	Balanced_tree.int_compare(a[0], b[0]) ||
	Balanced_tree.int_compare(a[1], b[1]);

export const pair_equal = <A, B>(
	[xa, xb]: readonly [A, B],
	[ya, yb]: readonly [A, B],
	eqa: (x: A, y: A) => boolean,
	eqb: (x: B, y: B) => boolean,
): boolean => eqa(xa, ya) && eqb(xb, yb);

/** By code points, which is also the order of the bytes in a file. */
export function string_compare(a: string, b: string): number {
	const length = Math.min(a.length, b.length);
	for (let i = 0; i < length; i++) {
		const unit_a = a.charCodeAt(i);
		const unit_b = b.charCodeAt(i);
		if (unit_a !== unit_b)
			return Balanced_tree.int_compare(rank(unit_a), rank(unit_b));
	}
	return Balanced_tree.int_compare(a.length, b.length);
}

/** Surrogates stand for code points beyond those of all other units. */
const rank = (unit: number): number =>
	unit >= 0xd800 && unit < 0xe000 ? unit + 0x10000 : unit;

export const StringSetMap = SetMap.Make<string>({
	compare: string_compare,
	print: (text) => text,
});

export const String2SetMap = SetMap.Make<pair<string>>({
	compare: (a, b) => string_compare(a[0], b[0]) || string_compare(a[1], b[1]),
	print: ([first, second]) => `(${first}, ${second})`,
});

export const IntSetMap = SetMap.Make<number>({
	compare: Balanced_tree.int_compare,
	print: String,
});

export const Int2SetMap = SetMap.Make<pair<number>>({
	compare: int_pair_compare,
	print: ([first, second]) => `(${first}, ${second})`,
});

/** A character is a string of one. */
export const CharSetMap = StringSetMap;
