/** Small operations on integers, lists and names that many modules share. */
import * as Failure from "./failure.ts";
import * as List_util from "./list_util.ts";
import * as Marks from "./marks.ts";

type compare<T> = (a: T, b: T) => number;

// Integers

/**
 * Mixes two integers into one of 32 bits, for hashing. It is the power for some
 * exponents only: `pow(2, 3)` is 8, but `pow(2, 2)` is 2.
 */
export function pow(base: number, exponent: number): number {
	Failure.assert(exponent >= 0, "Tools.pow: negative exponent");
	let result = 1;
	let factor = 1;
	for (let k = exponent; k > 0; k = Math.floor(k / 2))
		if (k % 2 === 0) factor = Math.imul(factor, result);
		else result = Math.imul(base, Math.imul(result, result));
	return Math.imul(result, factor);
}

/** The power, as far as 64 bits hold it. */
export const pow64 = (base: bigint, exponent: number): bigint =>
	BigInt.asIntN(64, base ** BigInt(exponent));

export function gcd_2(a: number, b: number): number {
	let [x, y] = [Math.abs(a), Math.abs(b)];
	while (y !== 0) [x, y] = [y, x % y];
	return x;
}

export const lcm = (integers: readonly number[]): number =>
	integers.reduce(
		(all, n) => (n === 0 ? 0 : Math.abs((all / gcd_2(all, n)) * n)),
		1,
	);

/** The runs of neighbours in `[from, to]` for which `holds`, by their ends. */
export function get_interval_list(
	from: number,
	to: number,
	holds: (n: number) => boolean,
): readonly (readonly [first: number, last: number])[] {
	const intervals: [number, number][] = [];
	for (let n = from; n <= to; n++) {
		if (!holds(n)) continue;
		const last = intervals.at(-1);
		if (last?.[1] === n - 1) last[1] = n;
		else intervals.push([n, n]);
	}
	return intervals;
}

// Classes of elements

/** The smaller of two counts that is not zero, with what it counts. */
export const min_pos_int_not_zero = <T>(
	a: readonly [count: number, counted: T],
	b: readonly [count: number, counted: T],
): readonly [count: number, counted: T] =>
	a[0] === 0 || (b[0] !== 0 && b[0] < a[0]) ? b : a;

/**
 * The smallest class that is not empty, from both sides; two empty ones if all
 * are. Nothing if the classes do not have the same sizes throughout.
 */
export function array_min_equal_not_null<A, B>(
	a: readonly (readonly A[])[],
	b: readonly (readonly B[])[],
): readonly [readonly A[], readonly B[]] | undefined {
	if (a.length !== b.length) return undefined;
	let smallest: readonly [readonly A[], readonly B[]] = [[], []];
	for (let i = 0; i < a.length; i++) {
		const size = a[i].length;
		if (size !== b[i].length) return undefined;
		const least = smallest[0].length;
		if (size > 0 && (least === 0 || size < least)) smallest = [a[i], b[i]];
	}
	return smallest;
}

// Lists

export function array_fold_left2i<A, B, Acc>(
	a: readonly A[],
	b: readonly B[],
	start: Acc,
	f: (acc: Acc, i: number, a: A, b: B) => Acc,
): Acc {
	if (a.length !== b.length)
		throw new Failure.Invalid_argument(
			"Tools.array_fold_left2i: arrays of different lengths",
		);
	return a.reduce((acc, x, i) => f(acc, i, x, b[i]), start);
}

/** Sorts by small numbers; elements with the same one keep their order. */
export const sort_by_priority =
	<T>(priority: (element: T) => number) =>
	(elements: readonly T[]): readonly T[] =>
		elements.toSorted((a, b) => priority(a) - priority(b));

/** The distinct elements, the greatest first. */
export const remove_double_elements = <T>(
	elements: readonly T[],
	compare: compare<T>,
): readonly T[] =>
	List_util.remove_consecutive_double(
		elements.toSorted((a, b) => compare(b, a)),
		compare,
	);

/** Adds up the counts of neighbours with the same key. */
function smash_duplicate_in_ordered_list<K>(
	counted: readonly (readonly [key: K, count: number])[],
	compare: compare<K>,
): readonly (readonly [key: K, count: number])[] {
	const smashed: (readonly [K, number])[] = [];
	for (const [key, count] of counted) {
		const last = smashed.at(-1);
		if (last === undefined || compare(last[0], key) !== 0)
			smashed.push([key, count]);
		else smashed[smashed.length - 1] = [key, last[1] + count];
	}
	return smashed;
}

/** Visits every order of the elements; equal ones count as different. */
export function fold_over_permutations<T, Acc>(
	elements: readonly T[],
	start: Acc,
	f: (acc: Acc, order: readonly T[]) => Acc,
): Acc {
	let acc = start;
	const visit = (rest: readonly T[], chosen: readonly T[]): void => {
		if (rest.length === 0) acc = f(acc, chosen);
		rest.forEach((x, i) => {
			visit(rest.toSpliced(i, 1), [x, ...chosen]);
		});
	};
	visit(elements, []);
	return acc;
}

/** How often each element occurs, in increasing order. */
const occurrences = <T>(elements: readonly T[], compare: compare<T>) =>
	smash_duplicate_in_ordered_list(
		elements.toSorted(compare).map((x) => [x, 1]),
		compare,
	);

/** Combines `f` of the number of times that each element occurs; 1 for none. */
export const get_product_image_occ = <T>(
	elements: readonly T[],
	compare: compare<T>,
	start: number,
	combine: (acc: number, image: number) => number,
	f: (occurrences: number) => number,
): number =>
	elements.length === 0
		? 1
		: occurrences(elements, compare).reduce(
				(acc, [, count]) => combine(acc, f(count)),
				start,
			);

/** The same over two lists, up to where the first of them ends. */
export function get_product_image_occ_2<T>(
	first: readonly T[],
	second: readonly T[],
	compare: compare<T>,
	start: number,
	combine: (acc: number, image: number) => number,
	f: (in_first: number, in_second: number) => number,
): number {
	const a = occurrences(first, compare);
	const b = occurrences(second, compare);
	let acc = start;
	let i = 0;
	let j = 0;
	while (i < a.length && j < b.length) {
		const order = compare(a[i][0], b[j][0]);
		const in_first = order <= 0 ? a[i++][1] : 0;
		const in_second = order >= 0 ? b[j++][1] : 0;
		acc = combine(acc, f(in_first, in_second));
	}
	return acc;
}

// Names

/** Whether a name has to stand between quotes in model text. */
export const not_an_id = (name: string): boolean =>
	!/^([A-Za-z]|_(?=.))[A-Za-z0-9_]*$/.test(name) || Marks.reserved.has(name);

/** Ends each message where messages follow each other on one stream of text. */
export const default_message_delimiter = "\u001e";

/** What stands before the first such character and, if there is one, behind it. */
export function string_split_on_char(
	text: string,
	mark: string,
): readonly [before: string, after: string | undefined] {
	const at = text.indexOf(mark);
	return at === -1
		? [text, undefined]
		: [text.slice(0, at), text.slice(at + mark.length)];
}

export const extension = (file: string): string =>
	/[^./\\](\.[^./\\]*)$/.exec(file)?.[1] ?? "";

export function chop_suffix_or_extension(file: string, ending: string): string {
	const end = file.endsWith(ending) ? ending : extension(file);
	return file.slice(0, file.length - end.length);
}

/**
 * Names for a file: the plain one, then with the optional part, then with a number as
 * well. By name, `numbers` has the first that nobody was given yet.
 */
export function* possible_names(
	name: string,
	optional_part = "",
	ending = extension(name),
	numbers = new Map<string, number>(),
): Generator<string, never> {
	let base = chop_suffix_or_extension(name, ending);
	yield base + ending;
	if (optional_part !== "") {
		base += `_${optional_part}`;
		yield base + ending;
	}
	for (;;) {
		const number = numbers.get(base + ending) ?? 0;
		numbers.set(base + ending, number + 1);
		yield `${base}~${number}${ending}`;
	}
}

/** The first of these names that is not taken. */
export function find_available_name(
	name: string,
	already_there: (file: string) => boolean,
	optional_part?: string,
	ending?: string,
): string {
	const names = possible_names(name, optional_part, ending);
	let file = names.next().value;
	while (already_there(file)) file = names.next().value;
	return file;
}
