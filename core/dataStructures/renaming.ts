/**
 * One-to-one maps between small numbers: how the agents of a pattern are placed
 * on those of another pattern or of the mixture.
 */
import * as Failure from "./failure.ts";
import * as Json from "./json.ts";
import type * as JsonUtil from "./jsonUtil.ts";
import * as Pp from "./pp.ts";

/**
 * `pairs` holds each number that has an image and behind it the image, in increasing
 * order of the numbers. Renamings are short and many, and in a model with thousands of
 * agent types their numbers are large: so nothing stands for those between.
 */
export type t = {
	readonly pairs: number[];
	/** Whether every pair ever added maps a number to itself. */
	identity: boolean;
};

const none = -1;

/** A number was asked for that has no image. */
export class Unmapped extends Error {
	override readonly name = "Renaming.Unmapped";
}

/** Two numbers have the same image. */
export class NotBijective extends Error {
	override readonly name = "Renaming.NotBijective";
}

/** A number already had an image when another was added. */
export class Clashing extends Error {
	override readonly name = "Renaming.Clashing";
}

export const empty = (): t => ({ pairs: [], identity: true });

export function identity(numbers: readonly number[]): t {
	const renaming = empty();
	for (const number of numbers) unsafe_imperative_add(renaming, number, number);
	return renaming;
}

// Looking up

/** Where the pair of a number stands, or would have to. */
function place(pairs: readonly number[], source: number): number {
	const { length } = pairs;
	if (length === 0 || pairs[length - 2] < source) return length;
	// Most renamings leave no gaps.
	const likely = 2 * (source - pairs[0]);
	if (likely >= 0 && likely < length && pairs[likely] === source) return likely;
	let from = 0;
	let to = length / 2;
	while (from < to) {
		const middle = (from + to) >> 1;
		if (pairs[2 * middle] < source) from = middle + 1;
		else to = middle;
	}
	return 2 * from;
}

/** The image of a number, -1 if it has none. */
export function find({ pairs }: t, source: number): number {
	const at = place(pairs, source);
	return at < pairs.length && pairs[at] === source ? pairs[at + 1] : none;
}

export const mem = (renaming: t, source: number): boolean =>
	find(renaming, source) !== none;

export function apply(renaming: t, source: number): number {
	const image = find(renaming, source);
	if (image === none) throw new Unmapped(`${source} has no image`);
	return image;
}

/**
 * The image of the least number that has one, -1 without any. All placements of
 * one connected pattern differ in it.
 */
export const first_image = ({ pairs }: t): number =>
	pairs.length === 0 ? none : pairs[1];

/** All images in increasing order. */
export const image = (renaming: t): readonly number[] =>
	[...new Set(to_list(renaming).map(([, image]) => image))].sort(
		(a, b) => a - b,
	);

/** In increasing order of the sources. */
export function to_list({
	pairs,
}: t): readonly (readonly [source: number, image: number])[] {
	const list: [number, number][] = [];
	for (let at = 0; at < pairs.length; at += 2)
		list.push([pairs[at], pairs[at + 1]]);
	return list;
}

// Adding

/**
 * Adds a pair in place, even if that gives an image to a second number; the
 * result is false then. An earlier image of the same number is replaced or, in
 * debug mode, refused.
 */
export function imperative_add(
	renaming: t,
	source: number,
	image: number,
	debug_mode = false,
): boolean {
	if (debug_mode && mem(renaming, source))
		throw new Clashing(`${source} has an image already`);
	// Where every number is its own image, the image need not be searched.
	const is_new = renaming.identity
		? !mem(renaming, image)
		: !is_image(renaming, image);
	unsafe_imperative_add(renaming, source, image);
	return is_new;
}

function is_image({ pairs }: t, image: number): boolean {
	for (let at = 1; at < pairs.length; at += 2)
		if (pairs[at] === image) return true;
	return false;
}

/** For a caller who knows that the image is new. */
export function unsafe_imperative_add(
	renaming: t,
	source: number,
	image: number,
): void {
	if (!(source >= 0 && image >= 0))
		throw new Failure.Invalid_argument(`Renaming: ${source} to ${image}`);
	const { pairs } = renaming;
	const at = place(pairs, source);
	if (at === pairs.length) pairs.push(source, image);
	else if (pairs[at] === source) pairs[at + 1] = image;
	else pairs.splice(at, 0, source, image);
	if (source !== image) renaming.identity = false;
}

/** The renaming with one more pair, nothing if the image is taken. */
export function add(renaming: t, source: number, image: number): t | undefined {
	const longer = copy(renaming);
	return imperative_add(longer, source, image) ? longer : undefined;
}

export const copy = ({ pairs, identity }: t): t => ({
	pairs: pairs.slice(),
	identity,
});

// Putting together

/**
 * First the one, then the other. After an identity that is the second renaming
 * itself, unless the result is to be extended.
 */
export function compose(first: t, second: t, extensible = false): t {
	if (first.identity && !extensible) return second;
	const pairs = first.pairs.slice();
	for (let at = 1; at < pairs.length; at += 2) {
		const next = find(second, pairs[at]);
		if (next !== none) pairs[at] = next;
	}
	return { pairs, identity: first.identity && second.identity };
}

/** The inverse of an identity is that identity itself. */
export function inverse(renaming: t): t {
	if (renaming.identity) return renaming;
	const inverted = empty();
	for (const [source, image] of to_list(renaming)) {
		if (mem(inverted, image))
			throw new NotBijective(`${image} is the image of two numbers`);
		unsafe_imperative_add(inverted, image, source);
	}
	return inverted;
}

/** Each number goes to the next one, and `stop` back to the first. */
export function cyclic_permutation_from_list(
	stop: number,
	numbers: readonly number[],
): t {
	if (numbers.length === 0)
		throw new Failure.Failure(
			"Renaming.cyclic_permutation_from_list: empty list",
		);
	const last = numbers.indexOf(stop);
	Failure.assert(last >= 0, `${stop} is not in the cycle`);
	const cycle = empty();
	for (let i = 0; i < last; i++)
		unsafe_imperative_add(cycle, numbers[i], numbers[i + 1]);
	unsafe_imperative_add(cycle, stop, numbers[0]);
	return cycle;
}

// Text

const print_pair = ([source, image]: readonly [number, number]): string =>
	`${source}->${image}`;

/** What is renamed; numbers that stay the same are left out. */
export const print = (renaming: t): string =>
	to_list(renaming)
		.filter(([source, image]) => source !== image)
		.map(print_pair)
		.join(Pp.comma);

/** Every number from 0 on, those without an image as nothing: `[0->2, , 2->5, 3]`. */
export function print_full(renaming: t): string {
	const texts: string[] = [];
	for (const [source, image] of to_list(renaming)) {
		while (texts.length < source) texts.push("");
		texts.push(source === image ? `${source}` : print_pair([source, image]));
	}
	return `[${texts.join(Pp.comma)}]`;
}

/** A list of pairs, the largest source first. */
export const codec: JsonUtil.codec<t> = {
	to_json: (renaming) => to_list(renaming).toReversed(),
	of_json: (json) => {
		if (!Json.is_list(json)) return Json.refuse("Incorrect renaming", json);
		const renaming = empty();
		for (const item of json) {
			const [source, image] =
				Json.is_list(item) && item.length === 2 ? item : [];
			const is_correct =
				typeof source === "number" &&
				typeof image === "number" &&
				source >= 0 &&
				image >= 0 &&
				imperative_add(renaming, source, image);
			if (!is_correct) return Json.refuse("Incorrect renaming item", item);
		}
		return renaming;
	},
};
