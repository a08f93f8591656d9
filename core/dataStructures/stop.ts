/** What a step of a walk says: to go on with a value, or to stop with one. */
export type t<A, B> =
	| { readonly kind: "going_on"; readonly value: A }
	| { readonly kind: "stopped"; readonly value: B };

export const continue_with = <A>(value: A): t<A, never> => ({
	kind: "going_on",
	value,
});

export const stop_with = <B>(value: B): t<never, B> => ({
	kind: "stopped",
	value,
});

export const bind_unless_stopped = <A, B, C>(
	outcome: t<A, B>,
	on_going_on: (value: A) => C,
	on_stopped: (value: B) => C,
): C =>
	outcome.kind === "going_on"
		? on_going_on(outcome.value)
		: on_stopped(outcome.value);

/**
 * Thrown inside a walk when the user breaks it off. The walk then ends with what
 * it had before that step.
 */
export class Break extends Error {
	override readonly name = "Break";
}
