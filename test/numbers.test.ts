import { expect, test } from "vitest";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import type * as Operator from "../core/dataStructures/operator.ts";

const { F, I, I64 } = Nbr;
const big = 2n ** 62n;

// Division stays an integer when it is exact, 6 by 2, and turns real otherwise, 7 by 2. Sums and
// products wrap around in the wider size of the two: 2147483647 + 1 is negative in 32 bits, but
// not with an I64. A power does not wrap; it becomes real when it does not fit.
test.each<[Nbr.t, Operator.bin_alg_op, Nbr.t, Nbr.t]>([
	[I(7), "DIV", I(2), F(3.5)],
	[I(6), "DIV", I(2), I(3)],
	[I(6), "DIV", I64(2n), I64(3n)],
	[F(6), "DIV", I(2), F(3)],
	[I(1), "DIV", I(0), F(Infinity)],
	[I64(5n), "MODULO", I(0), F(NaN)],
	[I(-7), "MODULO", I(2), I(-1)],
	[I(2147483647), "SUM", I(1), I(-2147483648)],
	[I(2147483647), "SUM", I64(1n), I64(2147483648n)],
	[I64(big), "SUM", I64(big), I64(-2n * big)],
	[I(123456789), "MULT", I(987654321), I(-67153019)],
	[I(2), "POW", I(2), I(4)],
	[I(2), "POW", I(-1), F(0.5)],
	[I(10), "POW", I(10), F(1e10)],
	[I64(10n), "POW", I(18), I64(10n ** 18n)],
	[I64(10n), "POW", I(19), F(1e19)],
	[I(1), "MIN", F(2.5), F(1)],
	[I(1), "MAX", I64(3n), I64(3n)],
])("%o %s %o is %o", (x, op, y, result) => {
	expect(Nbr.of_bin_alg_op(op)(x, y)).toEqual(result);
});

// INT cuts towards zero, so -2.7 gives -2. The smallest 32-bit integer has no positive counterpart
// and stays as it is.
test.each<[Operator.un_alg_op, Nbr.t, Nbr.t]>([
	["INT", F(-2.7), I(-2)],
	["INT", F(Infinity), I(0)],
	["INT", I64(5n), I64(5n)],
	["LOG", I(1), F(0)],
	["UMINUS", I(0), I(0)],
	["UMINUS", I(-2147483648), I(-2147483648)],
])("%s of %o is %o", (op, x, result) => {
	expect(Nbr.of_un_alg_op(op)(x)).toEqual(result);
});

test("integers of two sizes need an operation on 64 bits to stay integers", () => {
	const plus = (x: number, y: number) => x + y;
	// No operation for 64 bits is given, so both are made real and F is used.
	expect(Nbr.cast_bin_op(I(1), I64(2n), { F: plus, I: plus })).toEqual(F(3));
});

test("numbers of all kinds have one order", () => {
	// The list is sorted, so the sign of i - j is the expected answer for any pair; NaN comes
	// lowest and equals itself.
	const ascending = [F(NaN), F(-Infinity), I(-1), I(3), I64(big), F(1e30)];
	ascending.forEach((x, i) => {
		ascending.forEach((y, j) => {
			expect(Nbr.compare(x, y)).toBe(Math.sign(i - j));
		});
	});
	expect(Nbr.is_equal(I(3), F(3))).toBe(true);
	// Against a real, the integer is made real too, and 2 ** 62 + 1 rounds to 2 ** 62. Two
	// integers are compared exactly.
	expect(Nbr.is_equal(I64(big + 1n), F(Number(big)))).toBe(true);
	expect(Nbr.is_equal(I64(big + 1n), I64(big))).toBe(false);
});

// Twelve significant digits are kept, so 999999999999.9 rounds up to 1e+12. A dot is added to
// whole values to mark them as real.
test.each([
	[1, "1."],
	[-0, "-0."],
	[0.5, "0.5"],
	[0.1 + 0.2, "0.3"],
	[0.0001, "0.0001"],
	[0.00001, "1e-05"],
	[-1.5e-7, "-1.5e-07"],
	[123456789012, "123456789012."],
	[999999999999.9, "1e+12"],
	[1.25e100, "1.25e+100"],
	[-Infinity, "-inf"],
	[NaN, "nan"],
])("the real %d is written %s", (value, text) => {
	expect(Nbr.print(F(value))).toBe(text);
});

test("every number comes back from JSON with its kind", () => {
	// The kind shows in the spelling: 1.0 is real, 1 is I, and an I64 is put in quotes.
	for (const [x, text] of [
		[F(1), "1.0"],
		[I(1), "1"],
		[I64(5n), '"5"'],
		[I64(-2n * big), '"-9223372036854775808"'],
		[F(0.1 + 0.2), "0.30000000000000004"],
		[F(-Infinity), '"-inf"'],
		[F(NaN), '"nan"'],
	] as const) {
		expect(JsonUtil.string_of_write(x, Nbr.codec)).toBe(text);
		expect(JsonUtil.read_of_string(text, Nbr.codec)).toEqual(x);
	}
	for (const json of ["five", "", "1 2", null, [1]])
		expect(() => Nbr.codec.of_json(json)).toThrow(Json.Type_error);
});
