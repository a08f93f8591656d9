/** A program that answers messages: they come on its input, and answers go to its output. */
import { once } from "node:events";
import * as Message_stream from "../core/api/message_stream.ts";

const { stdin, stdout } = process;

export type post = (text: string, beside?: unknown) => void;

/** The program ends when nobody is there any more who could send it anything. */
export function start(
	on_message: (post: post) => (text: string) => unknown,
): void {
	const messages_of = Message_stream.writer();
	// Each answer waits by itself until there is room for more of it.
	stdout.setMaxListeners(0);
	const post: post = async (text, beside) => {
		for (const message of messages_of(text, beside))
			if (!stdout.write(message)) await once(stdout, "drain");
	};
	stdin.setEncoding("utf8");
	stdin.on("data", Message_stream.reader(on_message(post)));
	for (const stream of [stdin, stdout])
		stream.on("close", () => process.exit()).on("error", () => process.exit());
}
