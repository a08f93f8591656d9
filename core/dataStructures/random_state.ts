/**
 * The seeded generator behind everything that is drawn. The same seed gives the
 * same numbers in a page, in a worker and in Node.js, so a run can be repeated
 * anywhere.
 */
import * as Failure from "./failure.ts";

/**
 * Three mixed words and a counter (the small fast counting generator). A typed
 * array keeps them 32-bit integers on every engine.
 */
export type t = Int32Array;

/** Seeds are integers up to 2^53; neighbouring ones give unrelated numbers. */
export function make(seed: number | readonly number[]): t {
	const state = Int32Array.of(0, 0, 0, 1);
	for (const part of typeof seed === "number" ? [seed] : seed) {
		state[0] ^= part;
		state[1] ^= Math.floor(part / 2 ** 32);
		for (let round = 0; round < 15; round++) next(state);
	}
	return state;
}

/** A seed that nobody chose, to be shown so that the run can be repeated. */
export const make_self_init = (): number =>
	crypto.getRandomValues(new Uint32Array(1))[0] >>> 1;

export const copy = (state: t): t => state.slice();

/** 32 random bits. */
function next(state: t): number {
	const b = state[1];
	const c = state[2];
	const bits = (((state[0] + b) | 0) + state[3]) | 0;
	state[0] = b ^ (b >>> 9);
	state[1] = c + (c << 3);
	state[2] = ((c << 21) | (c >>> 11)) + bits;
	state[3]++;
	return bits;
}

/** 53 random bits, as an integer. */
const next_53 = (state: t): number =>
	(next(state) >>> 5) * 2 ** 26 + (next(state) >>> 6);

/** An integer from 0 to `bound` - 1, each equally likely; bounds go up to 2^53. */
export function int(state: t, bound: number): number {
	if (!(bound >= 1 && bound <= 2 ** 30)) return large_int(state, bound);
	for (;;) {
		const bits = next(state) >>> 2;
		const value = bits % bound;
		// The last, incomplete stretch of `bound` numbers would favour small values.
		if (bits - value <= 2 ** 30 - bound) return value;
	}
}

function large_int(state: t, bound: number): number {
	if (!(bound >= 1 && bound <= 2 ** 53))
		throw new Failure.Invalid_argument(
			`No integer can be drawn below ${bound}`,
		);
	for (;;) {
		const bits = next_53(state);
		const value = bits % bound;
		if (bits - value <= 2 ** 53 - bound) return value;
	}
}

/** A real from 0 up to, but never equal to, `bound`, in steps of `bound` / 2^53. */
export const float = (state: t, bound: number): number =>
	next_53(state) * 2 ** -53 * bound;

// Waiting times

/**
 * The area under exp(-x) is covered by 256 layers of one size. Nearly every point of
 * a layer lies under the curve for sure, so that hardly any draw has to compute it.
 * `right` tells where each layer ends, `height` how high the curve is there; the
 * lowest layer stands for the tail as well.
 */
const tail = 7.69711747013105;
const layer_size = 0.003949659822581557;
const right = new Float64Array(257);
const height = new Float64Array(257);
right[0] = layer_size * Math.exp(tail);
right[1] = tail;
for (let i = 2; i < 256; i++)
	right[i] = -Math.log(layer_size / right[i - 1] + Math.exp(-right[i - 1]));
for (let i = 0; i < 257; i++) height[i] = Math.exp(-right[i]);

/** The time until something happens that happens once in a unit of time on average. */
export function waiting_time(state: t): number {
	for (let before = 0; ; ) {
		const bits = next(state);
		const layer = bits & 255;
		const part = ((bits >>> 8) * 2 ** 29 + (next(state) >>> 3)) * 2 ** -53;
		const time = part * right[layer];
		if (time < right[layer + 1]) return before + time;
		// What has not happened by the tail begins anew there.
		if (layer === 0) before += tail;
		else if (
			height[layer] + float(state, height[layer + 1] - height[layer]) <
			Math.exp(-time)
		)
			return before + time;
	}
}
