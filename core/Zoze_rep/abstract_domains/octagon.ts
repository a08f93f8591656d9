/**
 * What is known of some numbers: how large each sum and each difference of two can be.
 *
 * Each number x stands here twice, as x and as -x, side by side. The bound in the row a and
 * the column b says that a - b is not larger, so that in the row x and the column -x it
 * says how large x can be, twice. Rows stand one behind the other.
 */
import type * as Intervalles from "./intervalles.ts";

export type t = {
	readonly bounds: Float64Array;
	/** The same numbers with the least bounds, once somebody has needed them. */
	closed: Float64Array | undefined;
};

/** The place of -a among all signed numbers. */
const minus = (a: number): number => a ^ 1;

const size = (bounds: Float64Array): number => Math.sqrt(bounds.length);

export function point(values: readonly number[]): t {
	const signed = [1, ...values].flatMap((value) => [value, -value]);
	const bounds = Float64Array.from(
		signed.flatMap((a) => signed.map((b) => a - b)),
	);
	return { bounds, closed: bounds };
}

export const range = (value: t, variable: number): Intervalles.range =>
	range_of(close(value), variable);

function range_of(bounds: Float64Array, variable: number): Intervalles.range {
	const x = 2 * variable;
	const width = size(bounds);
	return [
		-Math.floor(bounds[(x + 1) * width + x] / 2),
		Math.floor(bounds[x * width + x + 1] / 2),
	];
}

export function test(
	value: t,
	variable: number,
	[from, to]: Intervalles.range,
): t | undefined {
	const known = close(value);
	const range = range_of(known, variable);
	if (from > range[1] || to < range[0]) return undefined;
	if (from <= range[0] && range[1] <= to) return value;
	const bounds = known.slice();
	const x = 2 * variable;
	if (to < range[1]) restrict(bounds, x, 2 * to);
	if (from > range[0]) restrict(bounds, x + 1, -2 * from);
	return strengthen(bounds) ? { bounds, closed: bounds } : undefined;
}

/** Takes the way over a bound on 2a wherever it is shorter. */
function restrict(bounds: Float64Array, a: number, bound: number): void {
	const width = size(bounds);
	for (let i = 0; i < width; i++) {
		const way = bounds[i * width + a] + bound;
		if (way === Infinity) continue;
		for (let j = 0; j < width; j++) {
			const longer = way + bounds[minus(a) * width + j];
			if (longer < bounds[i * width + j]) bounds[i * width + j] = longer;
		}
	}
}

export function add(value: t, variable: number, amount: number): t {
	const bounds = close(value).slice();
	const width = size(bounds);
	for (const [a, distance] of [
		[2 * variable, amount],
		[2 * variable + 1, -amount],
	])
		for (let b = 0; b < width; b++) {
			bounds[a * width + b] += distance;
			bounds[b * width + a] -= distance;
		}
	return { bounds, closed: bounds };
}

export function forget(
	value: t,
	variable: number,
	[from, to]: Intervalles.range,
): t {
	const bounds = close(value).slice();
	const width = size(bounds);
	const x = 2 * variable;
	for (const a of [x, x + 1])
		for (let b = 0; b < width; b++)
			if (a !== b) bounds[a * width + b] = bounds[b * width + a] = Infinity;
	bounds[x * width + x + 1] = 2 * to;
	bounds[(x + 1) * width + x] = -2 * from;
	strengthen(bounds);
	return { bounds, closed: bounds };
}

/** The bounds that grow are not made smaller by others: they would never stop growing. */
export function join(a: t, b: t, limits: readonly (readonly number[])[]): t {
	const added = close(b);
	const width = size(added);
	const signed = limits.flatMap((limits) => [
		limits,
		limits.map((limit) => -limit).reverse(),
	]);
	let { bounds } = a;
	added.forEach((bound, place) => {
		if (bound <= bounds[place]) return;
		if (bounds === a.bounds) bounds = bounds.slice();
		bounds[place] = next_limit(
			signed[Math.floor(place / width)],
			signed[minus(place % width)],
			bound,
		);
	});
	return bounds === a.bounds ? a : { bounds, closed: undefined };
}

/** The least sum of two limits that a bound doesn't exceed. */
const next_limit = (
	limits: readonly number[],
	others: readonly number[],
	bound: number,
): number =>
	limits.reduce(
		(least, limit) =>
			Math.min(
				least,
				limit + (others.find((other) => limit + other >= bound) ?? Infinity),
			),
		Infinity,
	);

/** All bounds are as narrow as they can be already. */
export const tighten = (value: t): t => value;

// The least bounds

/** Lets all bounds restrict each other. */
function close(value: t): Float64Array {
	if (value.closed) return value.closed;
	const bounds = value.bounds.slice();
	const width = size(bounds);
	for (let over = 0; over < width; over++)
		for (let i = 0; i < width; i++) {
			const way = bounds[i * width + over];
			if (way === Infinity) continue;
			for (let j = 0; j < width; j++) {
				const longer = way + bounds[over * width + j];
				if (longer < bounds[i * width + j]) bounds[i * width + j] = longer;
			}
		}
	strengthen(bounds);
	value.closed = bounds;
	return bounds;
}

/** Lets the ranges, which are whole numbers, restrict the sums; false if a range is empty. */
function strengthen(bounds: Float64Array): boolean {
	const width = size(bounds);
	const most = Float64Array.from({ length: width }, (_, a) =>
		Math.floor(bounds[a * width + minus(a)] / 2),
	);
	for (let a = 0; a < width; a++) {
		if (most[a] + most[minus(a)] < 0) return false;
		for (let b = 0; b < width; b++) {
			const sum = most[a] + most[minus(b)];
			if (a !== b && sum < bounds[a * width + b]) bounds[a * width + b] = sum;
		}
	}
	return true;
}
