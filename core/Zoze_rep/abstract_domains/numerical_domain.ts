/**
 * What can be done with some numbers that belong together, whatever is known of them. The
 * first one is always 1. Values are never changed, and the same one comes back where
 * nothing is new.
 */
import type * as Intervalles from "./intervalles.ts";

export type t<value> = {
	readonly point: (values: readonly number[]) => value;
	readonly range: (value: value, variable: number) => Intervalles.range;
	/** Leaves the values within the range; `undefined` if there is none. */
	readonly test: (
		value: value,
		variable: number,
		range: Intervalles.range,
	) => value | undefined;
	readonly add: (value: value, variable: number, amount: number) => value;
	/** The number may be anything within the range. */
	readonly forget: (
		value: value,
		variable: number,
		range: Intervalles.range,
	) => value;
	/**
	 * All that either of them allows. Where the second exceeds the first, the first goes on to
	 * the next limit at once, so that it doesn't grow for ever.
	 */
	readonly join: (
		a: value,
		b: value,
		limits: readonly (readonly number[])[],
	) => value;
	/** Uses all that is known to narrow the ranges; `undefined` if no value is left. */
	readonly tighten: (value: value) => value | undefined;
};
