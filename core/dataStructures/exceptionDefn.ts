/** The failures that are shown to the modeller at their place in the text. */
import * as Failure from "./failure.ts";
import * as Loc from "./loc.ts";

class Located extends Error {
	readonly range: Loc.t;

	constructor(message: string, range: Loc.t) {
		super(message);
		this.range = range;
	}
}

/** The text is no model. */
export class Syntax_Error extends Located {
	override readonly name = "Syntax_Error";
}

/** A declaration, or the use of one, that does not fit the model. */
export class Malformed_Decl extends Located {
	override readonly name = "Malformed_Decl";
}

/** Something that always holds did not: the program itself is wrong. */
export class Internal_Error extends Located {
	override readonly name = "Internal_Error";

	constructor(message: string, range: Loc.t = Loc.dummy) {
		super(message, range);
	}
}

export type located = Syntax_Error | Malformed_Decl | Internal_Error;

/** Whether this failure says where in the text it belongs. */
export const is_located = (error: unknown): error is located =>
	error instanceof Located;

/** Whether the text is at fault, and not the program. */
export const is_in_text = (
	error: unknown,
): error is Syntax_Error | Malformed_Decl =>
	error instanceof Syntax_Error || error instanceof Malformed_Decl;

/** Everything that is wrong with a text. */
export class Mistakes extends Error {
	override readonly name = "Mistakes";
	readonly all: readonly located[];

	constructor(all: readonly located[]) {
		super(all.map(({ message }) => message).join("\n"));
		this.all = all;
	}
}

/** A failure may stand for several, each with a place of its own. */
export const all_of = (error: unknown): readonly unknown[] =>
	error instanceof Mistakes
		? error.all
		: [is_too_large(error) ? new Failure.Failure(full) : error];

const full = "There is not enough memory for so much";

/** What JavaScript says when something can't grow any more. */
const is_too_large = (error: unknown): boolean =>
	error instanceof RangeError &&
	/allocation failed|^Invalid .*length|maximum size/.test(error.message);
