/** Short ways to answer, above all that something went wrong. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import type * as Loc from "../dataStructures/loc.ts";
import * as Result_util from "../dataStructures/result_util.ts";

type details = {
	readonly severity?: Result_util.severity;
	readonly range?: Loc.t;
	readonly status?: Result_util.status;
};

export const error_message = (
	text: string,
	{ severity = "error", range }: details = {},
): Result_util.message =>
	range === undefined ? { severity, text } : { severity, text, range };

export const error_result = (
	text: string,
	details: details = {},
): Result_util.t<never> =>
	Result_util.error([error_message(text, details)], details.status);

/** Everything that the failure stands for. */
export const error_result_of_exception = (
	error: unknown,
): Result_util.t<never> =>
	Result_util.error(
		ExceptionDefn.all_of(error).map(Result_util.message_of_exception),
		error instanceof Failure.Not_found ? "Not_found" : "Bad_request",
	);

/** What the work gives, or why it has failed. */
export async function attempt<Value>(
	work: () => Value | Promise<Value>,
): Promise<Result_util.t<Value>> {
	try {
		return Result_util.ok(await work());
	} catch (error) {
		return error_result_of_exception(error);
	}
}

/** Goes on with the value of an answer; an error is passed on. */
export const on_ok_then = async <A, B>(
	result: Result_util.t<A>,
	next: (value: A) => Promise<Result_util.t<B>>,
): Promise<Result_util.t<B>> =>
	result.kind === "Ok" ? next(result.value) : result;

/** The errors of all of them, if there are any. */
export function combine_results(
	results: readonly Result_util.t<undefined>[],
): Result_util.t<undefined> {
	const errors = results.flatMap((result) =>
		result.kind === "Error" ? result.error : [],
	);
	const has_failed = results.some(({ kind }) => kind === "Error");
	return has_failed ? Result_util.error(errors) : Result_util.ok(undefined);
}
