/** Queues that are never changed: `push` and `pop` return the queue to go on with. */

/** New elements lead `pushed`; the oldest leads `popped`, refilled when empty. */
export type t<T> = { readonly pushed: list<T>; readonly popped: list<T> };

type list<T> = { readonly head: T; readonly tail: list<T> } | undefined;

export const empty: t<never> = { pushed: undefined, popped: undefined };

export const is_empty = ({ pushed, popped }: t<unknown>): boolean =>
	pushed === undefined && popped === undefined;

export const push = <T>({ pushed, popped }: t<T>, element: T): t<T> => ({
	pushed: { head: element, tail: pushed },
	popped,
});

/** The oldest element and the queue without it; an empty queue stays as it is. */
export function pop<T>(
	queue: t<T>,
): readonly [rest: t<T>, oldest: T | undefined] {
	if (is_empty(queue)) return [queue, undefined];
	let { pushed, popped } = queue;
	if (popped === undefined)
		for (; pushed !== undefined; pushed = pushed.tail)
			popped = { head: pushed.head, tail: popped };
	return [{ pushed, popped: popped?.tail }, popped?.head];
}
