/**
 * The numbers of models. Integers stay exact for as long as the operations allow
 * it; with a real anywhere in an operation, the result is a real.
 */
import * as Failure from "./failure.ts";
import * as Json from "./json.ts";
import type * as JsonUtil from "./jsonUtil.ts";
import * as Marks from "./marks.ts";
import * as Operator from "./operator.ts";

/** A real, a 32-bit integer, a 64-bit integer. */
export type t =
	| { readonly kind: "F"; readonly value: number }
	| { readonly kind: "I"; readonly value: number }
	| { readonly kind: "I64"; readonly value: bigint };

export const F = (value: number): t => ({ kind: "F", value });

/** Of a real, its integer part; what 32 bits can't hold wraps around. */
export const I = (value: number): t => ({ kind: "I", value: value | 0 });

export const I64 = (value: bigint): t => ({
	kind: "I64",
	value: BigInt.asIntN(64, value),
});

export const zero = I(0);
export const one = I(1);

// Kinds of operands

type binary<T> = (x: T, y: T) => T;

/** An operation as it is done on each kind of number. */
type binary_op = {
	readonly F: binary<number>;
	readonly I?: binary<number>;
	readonly I64?: binary<bigint>;
};

/**
 * Applies the operation for the widest kind among the operands. Where there is
 * none for integers, the one for reals serves.
 */
export function cast_bin_op(x: t, y: t, op: binary_op): t {
	if (x.kind === "I" && y.kind === "I") {
		if (op.I) return I(op.I(x.value, y.value));
	} else if (x.kind !== "F" && y.kind !== "F" && op.I64)
		return I64(op.I64(BigInt(x.value), BigInt(y.value)));
	return F(op.F(Number(x.value), Number(y.value)));
}

type unary<T> = (x: T) => T;

/** A real without an operation of its own becomes a 32-bit integer. */
function cast_un_op(
	x: t,
	op: {
		readonly F?: unary<number>;
		readonly I?: unary<number>;
		readonly I64?: unary<bigint>;
	},
): t {
	if (x.kind === "I64" && op.I64) return I64(op.I64(x.value));
	if (x.kind === "I" && op.I) return I(op.I(x.value));
	if (op.F) return F(op.F(Number(x.value)));
	if (x.kind === "F" && op.I) return I(op.I(x.value | 0));
	throw new Failure.Invalid_argument(`Nbr.cast_un_op: nothing for ${x.kind}`);
}

// Order

/** A total order of the numeric values; NaN equals itself and comes first. */
export function compare(x: t, y: t): number {
	if (x.kind !== "F" && y.kind !== "F") return order(x.value, y.value);
	const a = Number(x.value);
	const b = Number(y.value);
	if (Number.isNaN(a) || Number.isNaN(b))
		return Number(Number.isNaN(b)) - Number(Number.isNaN(a));
	return order(a, b);
}

const order = (a: number | bigint, b: number | bigint): number =>
	a < b ? -1 : a > b ? 1 : 0;

export const is_equal = (x: t, y: t): boolean => compare(x, y) === 0;

const is_zero = (x: t): boolean => Number(x.value) === 0;

export function of_compare_op(x: t, y: t, op: Operator.compare_op): boolean {
	switch (op) {
		case "GREATER":
			return compare(x, y) > 0;
		case "SMALLER":
			return compare(x, y) < 0;
		case "EQUAL":
			return is_equal(x, y);
		case "DIFF":
			return !is_equal(x, y);
	}
}

// Arithmetic

const sum: binary_op = {
	F: (x, y) => x + y,
	I: (x, y) => x + y,
	I64: (x, y) => x + y,
};

const difference: binary_op = {
	F: (x, y) => x - y,
	I: (x, y) => x - y,
	I64: (x, y) => x - y,
};

const product: binary_op = {
	F: (x, y) => x * y,
	I: Math.imul,
	I64: (x, y) => x * y,
};

const quotient: binary_op = {
	F: (x, y) => x / y,
	I: (x, y) => x / y,
	I64: (x, y) => x / y,
};

const remainder: binary_op = {
	F: (x, y) => x % y,
	I: (x, y) => x % y,
	I64: (x, y) => x % y,
};

const smaller: binary_op = {
	F: Math.min,
	I: Math.min,
	// biome-ignore lint/complexity/useMathMinMax: Math takes no 64-bit integers
	I64: (x, y) => (x < y ? x : y),
};

const greater: binary_op = {
	F: Math.max,
	I: Math.max,
	// biome-ignore lint/complexity/useMathMinMax: Math takes no 64-bit integers
	I64: (x, y) => (x > y ? x : y),
};

export const add = (x: t, y: t): t => cast_bin_op(x, y, sum);
export const sub = (x: t, y: t): t => cast_bin_op(x, y, difference);
export const mult = (x: t, y: t): t => cast_bin_op(x, y, product);
export const min = (x: t, y: t): t => cast_bin_op(x, y, smaller);
export const max = (x: t, y: t): t => cast_bin_op(x, y, greater);

/** Has the sign of `x`; NaN if `y` is zero. */
export const rem = (x: t, y: t): t =>
	is_zero(y) ? F(Number.NaN) : cast_bin_op(x, y, remainder);

/** Integers stay integers if nothing remains. */
export const div = (x: t, y: t): t =>
	is_zero(rem(x, y))
		? cast_bin_op(x, y, quotient)
		: cast_bin_op(x, y, { F: quotient.F });

/** An integer if both are and the power fits in their kind, a real otherwise. */
export function pow(x: t, y: t): t {
	const real = Number(x.value) ** Number(y.value);
	if (x.kind === "F" || y.kind === "F" || y.value < 0) return F(real);
	if (x.kind === "I" && y.kind === "I")
		return (real | 0) === real ? I(real) : F(real);
	if (Math.abs(real) > 2 ** 63) return F(real);
	const exact = BigInt(x.value) ** BigInt(y.value);
	return BigInt.asIntN(64, exact) === exact ? I64(exact) : F(real);
}

export const neg = (x: t): t =>
	cast_un_op(x, { F: (x) => -x, I: (x) => -x, I64: (x) => -x });

const binary_operations: {
	readonly [op in Operator.bin_alg_op]: (x: t, y: t) => t;
} = {
	MULT: mult,
	SUM: add,
	DIV: div,
	MINUS: sub,
	POW: pow,
	MODULO: rem,
	MIN: min,
	MAX: max,
};

export const of_bin_alg_op = (op: Operator.bin_alg_op): ((x: t, y: t) => t) =>
	binary_operations[op];

const unary_operations: { readonly [op in Operator.un_alg_op]: (x: t) => t } = {
	LOG: (x) => cast_un_op(x, { F: Math.log }),
	SQRT: (x) => cast_un_op(x, { F: Math.sqrt }),
	EXP: (x) => cast_un_op(x, { F: Math.exp }),
	SINUS: (x) => cast_un_op(x, { F: Math.sin }),
	COSINUS: (x) => cast_un_op(x, { F: Math.cos }),
	TAN: (x) => cast_un_op(x, { F: Math.tan }),
	INT: (x) => cast_un_op(x, { I: (x) => x, I64: (x) => x }),
	UMINUS: neg,
};

export const of_un_alg_op = (op: Operator.un_alg_op): ((x: t) => t) =>
	unary_operations[op];

// Plain numbers

/** Nothing for NaN, which is no value that a run could work with. */
export function to_float(x: t): number | undefined {
	const value = Number(x.value);
	return Number.isNaN(value) ? undefined : value;
}

/** The integer part, wrapped around to 32 bits. */
export const to_int = (x: t): number =>
	x.kind === "I64" ? Number(BigInt.asIntN(32, x.value)) : x.value | 0;

/**
 * How many things the number stands for. That is its integer part, but what is within a
 * rounding error of an integer is that integer: 0.29 * 100 gives a little less than 29.
 */
export function to_count(x: t): number {
	const value = Number(x.value);
	const nearest = Math.round(value);
	return Math.abs(value - nearest) <= 1e-12 * Math.abs(nearest)
		? nearest
		: Math.trunc(value);
}

/** Applies the function as many times as the number says. */
export function iteri<A>(times: t, start: A, f: (acc: A, i: number) => A): A {
	const end = to_count(times);
	let acc = start;
	for (let i = 0; i < end; i++) acc = f(acc, i);
	return acc;
}

// Text

/** The number with so many significant digits, without zeros at its end. */
export function short_text(value: number, digits = 12): string {
	if (Number.isNaN(value)) return "nan";
	if (!Number.isFinite(value))
		return value < 0 ? `-${Marks.constant.infinity}` : Marks.constant.infinity;
	if (Object.is(value, -0)) return "-0";
	// Most numbers in plots are counts, which have ten digits at most.
	if (digits >= 10 && (value | 0) === value) return String(value);
	const rounded = Number(value.toPrecision(digits));
	const size = Math.abs(rounded);
	if (size === 0 || (size >= 1e-4 && size < 10 ** digits))
		return String(rounded);
	return rounded.toExponential().replace(/(?<=e[-+])(?=\d$)/, "0");
}

/** The same with a point where it would read as an integer: `1.` */
function float_text(value: number, digits?: number): string {
	const text = short_text(value, digits);
	return /^-?\d+$/.test(text) ? `${text}.` : text;
}

export const print = (x: t): string =>
	x.kind === "F" ? float_text(x.value) : String(x.value);

/** Enough to tell any two reals apart. */
const all_digits = 17;

/**
 * The number as a part of an expression, which reads back as the same number. A
 * negative one holds its neighbours like a negation does; the language has no word
 * for NaN, but can compute it.
 */
export function print_operand(x: t): Operator.printed {
	if (Number.isNaN(x.value))
		return Operator.print_bin_alg_op(
			"DIV",
			print_operand(zero),
			print_operand(zero),
		);
	const text = x.kind === "F" ? float_text(x.value, all_digits) : print(x);
	const level = text.startsWith(Marks.un_alg_op.UMINUS)
		? Operator.level.negation
		: Operator.level.atom;
	return { text, level, is_number: true };
}

// JSON

/** Reads what `print` writes; nothing for any other text. */
export function of_text(text: string): t | undefined {
	if (/^[-+]?\d+$/.test(text)) {
		const value = BigInt(text.replace("+", ""));
		if (BigInt.asIntN(64, value) === value) return I64(value);
	}
	if (/^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i.test(text))
		return F(Number(text));
	const special = /^([-+]?)(inf|infinity|nan)$/i.exec(text);
	if (special === null) return undefined;
	if (special[2].toLowerCase() === "nan") return F(Number.NaN);
	return F(special[1] === "-" ? -Infinity : Infinity);
}

/** Integers of 64 bits are strings, and so are reals that JSON has no form for. */
export const codec: JsonUtil.codec<t> = {
	to_json: (x) => {
		if (x.kind === "I") return x.value;
		if (x.kind === "I64") return String(x.value);
		return Number.isFinite(x.value) ? Json.real(x.value) : float_text(x.value);
	},
	of_json: (json) => {
		if (typeof json === "number")
			return (json | 0) === json ? I(json) : I64(BigInt(json));
		if (Json.is_real(json)) return F(json.value);
		const number = typeof json === "string" ? of_text(json) : undefined;
		if (number === undefined) return Json.refuse("Not a number", json);
		return number;
	},
};
