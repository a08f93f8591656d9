/**
 * Rates as sums with exact numbers, so that two are known to be the same however they
 * are written: `0.005 + 0.005` and `0.01`, `2 * 'k'` and `'k' + 'k'`.
 */
import type * as Nbr from "../../dataStructures/nbr.ts";
import * as Alg_expr from "../../terms/alg_expr.ts";

/** Without common divisors, and `den` is positive. */
export type fraction = { readonly num: bigint; readonly den: bigint };

/**
 * By atom: how many times it is added, which is never 0. An atom is whatever is not worked
 * out; the number that remains counts the atom `one`.
 */
export type t = Map<string, fraction>;

const one = "";

// Numbers

export function fraction(num: bigint, den = 1n): fraction {
	let [divisor, rest] = [num, den];
	while (rest !== 0n) [divisor, rest] = [rest, divisor % rest];
	if (divisor < 0n !== den < 0n) divisor = -divisor;
	return { num: num / divisor, den: den / divisor };
}

/** The number as its text has it: 0.1 is a tenth, which no real is. */
function of_number({ value }: Nbr.t): fraction | undefined {
	const [, whole, decimals = "", exponent = "0"] =
		/^(-?\d+)(?:\.(\d+))?(?:e(.+))?$/.exec(String(value)) ?? [];
	if (whole === undefined) return undefined;
	const digits = BigInt(whole + decimals);
	const power = Number(exponent) - decimals.length;
	return power < 0
		? fraction(digits, 10n ** BigInt(-power))
		: fraction(digits * 10n ** BigInt(power));
}

// Sums

/** Adds the second sum to the first. */
export function sum(total: t, added: t): void {
	for (const [atom, { num, den }] of added) {
		const before = total.get(atom) ?? { num: 0n, den: 1n };
		const after = fraction(
			before.num * den + num * before.den,
			before.den * den,
		);
		if (after.num === 0n) total.delete(atom);
		else total.set(atom, after);
	}
}

export function mul_scal(combination: t, factor: fraction): t {
	const product: t = new Map();
	if (factor.num === 0n) return product;
	for (const [atom, { num, den }] of combination)
		product.set(atom, fraction(num * factor.num, den * factor.den));
	return product;
}

/** The same for equal sums only. */
export const print = (combination: t): string =>
	[...combination]
		.map(([atom, { num, den }]) => `${num}/${den}${atom}`)
		.sort()
		.join("+");

export const atom = (name: string): t => new Map([[name, fraction(1n)]]);

/** The factor, if the sum is nothing but a number. */
function as_number(combination: t): fraction | undefined {
	if (combination.size === 0) return fraction(0n);
	return combination.size === 1 ? combination.get(one) : undefined;
}

// Expressions

/** What the expressions of a model name. */
export type names<mix> = {
	readonly pattern: (mix: mix) => string;
	/** Of a variable that only stands for an expression. Others may change in a run. */
	readonly definition: (
		variable: number,
	) => Alg_expr.annoted<mix, number> | undefined;
	/** A short name for each atom met so far. */
	readonly atoms: Map<string, string>;
};

export const linearise = <mix>(
	names: names<mix>,
	expr: Alg_expr.annoted_either<mix, number>,
): t =>
	Alg_expr.fold<mix, number, t>(
		expr,
		([node], operands) =>
			worked_out(names, node, operands) ??
			atom(atom_name(names, node, operands)),
	);

function worked_out<mix>(
	names: names<mix>,
	node: Alg_expr.either<mix, number>,
	[left, right]: readonly t[],
): t | undefined {
	if (node.kind === "Const") {
		const number = of_number(node.value);
		return number && mul_scal(atom(one), number);
	}
	if (node.kind === "Alg_var") {
		const definition = names.definition(node.id);
		return definition && linearise(names, definition);
	}
	if (node.kind === "Unary" && node.op === "UMINUS")
		return mul_scal(left, fraction(-1n));
	if (node.kind !== "Binary") return undefined;
	switch (node.op) {
		case "SUM":
			sum(left, right);
			return left;
		case "MINUS":
			sum(left, mul_scal(right, fraction(-1n)));
			return left;
		case "MULT": {
			const first = as_number(left);
			if (first) return mul_scal(right, first);
			const second = as_number(right);
			return second && mul_scal(left, second);
		}
		case "DIV": {
			const divisor = as_number(right);
			return divisor && divisor.num !== 0n
				? mul_scal(left, fraction(divisor.den, divisor.num))
				: undefined;
		}
		default:
			return undefined;
	}
}

function atom_name<mix>(
	{ pattern, atoms }: names<mix>,
	node: Alg_expr.either<mix, number>,
	operands: readonly t[],
): string {
	const text = [
		node.kind,
		"op" in node ? node.op : "",
		"id" in node ? node.id : "",
		"mix" in node ? pattern(node.mix) : "",
		"value" in node ? node.value.value : "",
		...operands.map(print),
	].join(" ");
	const name = atoms.get(text) ?? `*${atoms.size}`;
	atoms.set(text, name);
	return name;
}
