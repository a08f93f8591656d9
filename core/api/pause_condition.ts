/**
 * The condition under which a run pauses, as the user has typed it. What it says of
 * the clock, as in `[T] > 100`, becomes a limit of the run: that costs no time at every
 * event, the plot ends there, and one can tell how far the run is.
 */
import * as Loc from "../dataStructures/loc.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Kparser4 from "../grammar/kparser4.ts";

type condition = Loc.annoted<Ast.bool_expr>;

export type t = {
	readonly text: string;
	readonly max_time: number | undefined;
	readonly max_event: number | undefined;
	/** What else makes the run pause. */
	readonly rest: condition | undefined;
};

export function read(text: string): t {
	let max_time = Number.POSITIVE_INFINITY;
	let max_event = Number.POSITIVE_INFINITY;
	let rest: condition | undefined;
	const alternatives = [Kparser4.standalone_bool_expr(text)];
	for (const one of alternatives) {
		const [condition, range] = one;
		if (condition.kind === "Binary_bool" && condition.op === "OR") {
			alternatives.push(condition.left, condition.right);
			continue;
		}
		const limit = limit_of(condition);
		if (limit?.of === "TIME_VAR") max_time = Math.min(max_time, limit.value);
		else if (limit?.of === "EVENT_VAR")
			max_event = Math.min(max_event, Math.floor(limit.value) + 1);
		else
			rest =
				rest === undefined
					? one
					: [
							{ kind: "Binary_bool", op: "OR", left: rest, right: one },
							Loc.merge(Loc.range_of(rest), range),
						];
	}
	const finite = (limit: number) =>
		limit === Number.POSITIVE_INFINITY ? undefined : limit;
	return {
		text,
		max_time: finite(max_time),
		max_event: finite(max_event),
		rest,
	};
}

/** Of a condition like `[T] > 100`. */
function limit_of(
	condition: Ast.bool_expr,
): { readonly of: string; readonly value: number } | undefined {
	if (condition.kind !== "Compare" || condition.op !== "GREATER")
		return undefined;
	const [left] = condition.left;
	const [right] = condition.right;
	return left.kind === "State" && right.kind === "Const"
		? { of: left.op, value: Number(right.value.value) }
		: undefined;
}
