/** Speaks to a browser over the pipe that only its starter has. */
import type { Readable, Writable } from "node:stream";

/** What a command answers, or what an event tells. */
export type members = { readonly [name: string]: unknown };

type waiting = {
	readonly resolve: (result: members) => void;
	readonly reject: (error: Error) => void;
};

type message = {
	readonly id?: number;
	readonly method?: string;
	readonly params?: members;
	readonly result?: members;
	readonly error?: { readonly message: string };
};

export type t = {
	readonly to: Writable;
	/** By the number of the command. */
	readonly waiting: Map<number, waiting>;
	readonly listeners: Map<string, (event: members) => void>;
	last: number;
};

/** Each message is JSON, with a zero byte behind it. */
export function connect(to: Writable, from: Readable): t {
	const pipe: t = { to, waiting: new Map(), listeners: new Map(), last: 0 };
	for (const stream of [to, from]) stream.on("error", () => {});
	let parts: Buffer[] = [];
	from.on("data", (bytes: Buffer) => {
		let start = 0;
		for (;;) {
			const end = bytes.indexOf(0, start);
			if (end === -1) break;
			parts.push(bytes.subarray(start, end));
			receive(pipe, JSON.parse(Buffer.concat(parts).toString()));
			parts = [];
			start = end + 1;
		}
		if (start < bytes.length) parts.push(bytes.subarray(start));
	});
	from.on("close", () => {
		for (const { reject } of pipe.waiting.values())
			reject(new Error("The browser has ended"));
	});
	return pipe;
}

function receive({ waiting, listeners }: t, message: message): void {
	const { id, method, params = {}, result = {}, error } = message;
	if (id === undefined) {
		if (method !== undefined) listeners.get(method)?.(params);
		return;
	}
	const command = waiting.get(id);
	waiting.delete(id);
	if (error === undefined) command?.resolve(result);
	else command?.reject(new Error(error.message));
}

/** `sessionId` names the page that the command is for, if it is for one. */
export const send = (
	pipe: t,
	method: string,
	params: members = {},
	sessionId?: string,
): Promise<members> =>
	new Promise((resolve, reject) => {
		const id = ++pipe.last;
		pipe.waiting.set(id, { resolve, reject });
		pipe.to.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
	});

export const on = (
	{ listeners }: t,
	event: string,
	listener: (event: members) => void,
): void => {
	listeners.set(event, listener);
};
