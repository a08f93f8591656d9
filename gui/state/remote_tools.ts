/**
 * The tools of a project that work outside of the page. They live and die together: once
 * one of them is gone, whoever waits for any of them is told.
 */
import * as Mailbox from "../../core/api/mailbox.ts";
import type * as Manager from "../../core/api/manager.ts";

export type receive = (text: string, beside?: unknown) => void;

/** Starts a tool. What it sends is a text, with a value beside some. */
export type connect<tool extends string> = (
	tool: tool,
	receive: receive,
	on_death: (reason: string) => void,
) => {
	readonly post: (text: string) => void;
	readonly terminate: () => void;
};

export type t<tool extends string> = {
	/** Answers how to send it something. */
	readonly start: (tool: tool, receive: receive) => (text: string) => void;
	readonly life: Pick<
		Manager.t,
		"is_running" | "is_computing" | "terminate" | "on_death"
	>;
};

export const closed = "The project has been closed";

/** The mailboxes hold what has been asked of the tools; `others` end with them. */
export function create<tool extends string>(
	connect: connect<tool>,
	mailboxes: readonly Mailbox.t<never>[],
	others: readonly { readonly terminate: () => void }[],
): t<tool> {
	const connections = [...others];
	let is_running = true;
	let tell_death: (reason: string) => void;
	const death = new Promise<string>((resolve) => {
		tell_death = resolve;
	});
	const end = (reason: string): void => {
		is_running = false;
		for (const mailbox of mailboxes) Mailbox.close(mailbox, reason);
		for (const { terminate } of connections) terminate();
	};
	return {
		start: (tool, receive) => {
			const die = (problem: string): void => {
				if (!is_running) return;
				const reason = `The ${tool} has died. ${problem}`;
				end(reason);
				tell_death(reason);
			};
			const receive_or_die: receive = (...message) => {
				try {
					receive(...message);
				} catch (error) {
					die(`Nobody understands what it says: ${error}`);
				}
			};
			const connection = connect(tool, receive_or_die, die);
			connections.push(connection);
			return connection.post;
		},
		life: {
			is_running: () => is_running,
			is_computing: () => mailboxes.some(Mailbox.is_computing),
			terminate: () => end(closed),
			on_death: (listener) => {
				death.then(listener);
			},
		},
	};
}
