/**
 * Problems that a tool finds while it works. It goes on with what it has, and whoever
 * started the work looks at the problems in the end.
 */
import type * as Loc from "../dataStructures/loc.ts";

type problem = {
	readonly message: string;
	/** The place in the model that it is about. */
	readonly range: Loc.t | undefined;
};

/**
 * The first argument of whatever may find a problem. A tool adds what else its functions
 * need everywhere. Other settings for a part of the work are a new context around the
 * same `errors`.
 */
export type context = { readonly errors: { list: readonly problem[] } };

export const create = (): context => ({ errors: { list: [] } });

/** The list is replaced, so that it is another one wherever something has been added. */
export function warn(
	{ errors }: context,
	message: string,
	range?: Loc.t,
): void {
	errors.list = [...errors.list, { message, range }];
}
