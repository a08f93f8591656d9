/**
 * Failures that have no place in a model text. A failure that has one is in
 * `ExceptionDefn`.
 */

/** A caller gave an argument outside what the operation accepts. */
export class Invalid_argument extends Error {
	override readonly name = "Invalid_argument";
}

/** A look-up found nothing. */
export class Not_found extends Error {
	override readonly name = "Not_found";
}

/** An operation could not do what it was asked to. */
export class Failure extends Error {
	override readonly name = "Failure";
}

/** Something that always holds did not: the program itself is wrong. */
export class Assertion_failure extends Error {
	override readonly name = "Assertion_failure";
}

export function assert(holds: boolean, what: string): asserts holds {
	if (!holds) throw new Assertion_failure(what);
}

/** What went wrong, whatever was thrown. */
export const reason = (error: unknown): string =>
	error instanceof Error ? error.message : String(error);

/** The element of an array, where reading outside it has to fail. */
export function element<T>(
	array: ArrayLike<T>,
	index: number,
	what: string,
): T {
	if (!(index >= 0 && index < array.length))
		throw new Invalid_argument(`${what}: ${index} is out of bounds`);
	return array[index];
}

/** The program is to end with this status. It has already said why. */
export class Exit extends Error {
	override readonly name = "Exit";
	readonly status: number;

	constructor(status: number) {
		super(`The program ends with status ${status}`);
		this.status = status;
	}
}
