/** Kinds of options that set one thing. */
import * as Failure from "../dataStructures/failure.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Reader from "../grammar/reader.ts";
import type * as Superarg from "./superarg.ts";

/** Something that an option sets and its negated key takes back. */
type place<T> = {
	readonly set: (value: T) => void;
	readonly unset: () => void;
};

/** A member of the arguments. Taken back, it is again what it is now. */
export function member<T, K extends keyof T>(args: T, name: K): place<T[K]> {
	const first = args[name];
	const set = (value: T[K]): void => {
		args[name] = value;
	};
	return { set, unset: () => set(first) };
}

/** An option that is given or not. */
export const flag = ({ set }: place<boolean>): Superarg.kind => ({
	kind: "Switch",
	set,
});

/** `read` makes a value of the word behind the option, or refuses it. */
export const value = <T>(
	name: string,
	{ set, unset }: place<T>,
	read: (word: string) => T,
): Superarg.kind => ({
	kind: "Values",
	names: [name],
	set: (word) => set(read(word)),
	unset,
});

export const text = (name: string, place: place<string>): Superarg.kind =>
	value(name, place, (word) => word);

const refuse = (word: string, name: string): never => {
	throw new Failure.Failure(`"${word}" is not a valid value for ${name}`);
};

export const number_of = (word: string, name: string): Nbr.t => {
	const number = Reader.number_of_text(word);
	return number === undefined || Nbr.to_float(number) === undefined
		? refuse(word, name)
		: number;
};

export const float = (name: string, place: place<number>): Superarg.kind =>
	value(name, place, (word) => Number(number_of(word, name).value));

/** Greater than 0. */
export const positive = (name: string, place: place<number>): Superarg.kind =>
	value(name, place, (word) => {
		const number = Number(number_of(word, name).value);
		return number > 0 ? number : refuse(word, `${name}: it has to be above 0`);
	});

/** One of a few words, in capitals or not. */
export const choice = <T>(
	name: string,
	place: place<T>,
	choices: ReadonlyMap<string, T>,
	refusal: string,
): Superarg.kind =>
	value(name, place, (word) => {
		const chosen = choices.get(word.toLowerCase());
		if (chosen === undefined) throw new Failure.Failure(refusal + word);
		return chosen;
	});

export const int = (name: string, place: place<number>): Superarg.kind =>
	value(name, place, (word) =>
		/^[-+]?\d+$/.test(word) && Number.isSafeInteger(Number(word))
			? Number(word)
			: refuse(word, name),
	);
