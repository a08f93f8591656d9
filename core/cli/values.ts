/** Kinds of options that take one value. */
import * as Failure from "../dataStructures/failure.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Superarg from "./superarg.ts";

export const text = (
	name: string,
	set: (value: string) => void,
	unset?: () => void,
): Superarg.kind => ({ kind: "Values", names: [name], set, unset });

const refuse = (value: string, name: string): never => {
	throw new Failure.Failure(`"${value}" is not a valid value for ${name}`);
};

export const number_of = (value: string, name: string): Nbr.t => {
	const number = Nbr.of_text(value);
	if (number === undefined || Nbr.to_float(number) === undefined)
		return refuse(value, name);
	// The language reads integers in the smallest kind that holds them.
	return number.kind === "I64" &&
		BigInt.asIntN(32, number.value) === number.value
		? Nbr.I(Number(number.value))
		: number;
};

export const float = (
	name: string,
	set: (value: number) => void,
): Superarg.kind =>
	text(name, (value) => set(Number(number_of(value, name).value)));

export const int = (name: string, set: (value: number) => void) =>
	text(name, (value) => {
		const number = Number(value);
		set(
			/^[-+]?\d+$/.test(value) && Number.isSafeInteger(number)
				? number
				: refuse(value, name),
		);
	});
