/** What `?.` and `??` leave to do with values that may be absent. */
import * as Failure from "./failure.ts";

/**
 * Only undefined counts as absent: 0, "" and null still reach `f`.
 */
export const map = <A, B>(
	value: A | undefined,
	f: (value: A) => B,
): B | undefined => (value === undefined ? undefined : f(value));

/**
 * The error comes from a function, so it is built only when the value is absent.
 */
export function unsome_or_raise<T>(
	value: T | undefined,
	failure: () => Error = () => new Failure.Not_found("Nothing there"),
): T {
	if (value === undefined) throw failure();
	return value;
}

/**
 * Two absent values are equal, an absent and a present one are not; `equal` sees only present
 * ones.
 */
export const equal = <T>(
	a: T | undefined,
	b: T | undefined,
	equal: (a: T, b: T) => boolean,
): boolean => (a === undefined || b === undefined ? a === b : equal(a, b));
