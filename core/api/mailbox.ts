/**
 * What has been asked of a tool in another place, until the answers come, in whatever
 * order. Everybody gets one: if the tool dies, or says what nobody can read, an error.
 */
import * as Failure from "../dataStructures/failure.ts";
import type * as Result_util from "../dataStructures/result_util.ts";
import * as Api_common from "./api_common.ts";
import type * as Manager from "./manager.ts";

/** `received` is an answer that nobody has looked into yet. */
export type t<received> = {
	/** The number of the latest request. */
	last: number;
	readonly waiting: Map<
		number,
		{
			readonly resolve: (answer: received) => void;
			readonly reject: (reason: Failure.Failure) => void;
		}
	>;
	/** Why nothing more can be asked. */
	end: string | undefined;
};

export const create = <received>(): t<received> => ({
	last: 0,
	waiting: new Map(),
	end: undefined,
});

/** `post` sends the request, with the number that its answer will have. */
export async function ask<received, Value>(
	mailbox: t<received>,
	post: (id: number) => void,
	read: (answer: received) => Result_util.t<Value>,
): Manager.answer<Value> {
	if (mailbox.end !== undefined) return Api_common.error_result(mailbox.end);
	const id = ++mailbox.last;
	try {
		const answer = await new Promise<received>((resolve, reject) => {
			mailbox.waiting.set(id, { resolve, reject });
			post(id);
		});
		return read(answer);
	} catch (error) {
		return Api_common.error_result_of_exception(error);
	} finally {
		mailbox.waiting.delete(id);
	}
}

/** An answer that nobody waits for any more is dropped. */
export const receive = <received>(
	{ waiting }: t<received>,
	id: number,
	answer: received,
): void => waiting.get(id)?.resolve(answer);

/** Tells everybody who waits, and whoever asks from now on. */
export function close(mailbox: t<never>, reason: string): void {
	mailbox.end = reason;
	for (const { reject } of mailbox.waiting.values())
		reject(new Failure.Failure(reason));
}

export const is_computing = ({ waiting }: t<never>): boolean =>
	waiting.size > 0;
