import { expect, test } from "vitest";
import * as Message_stream from "../core/api/message_stream.ts";

const delimiter = "\u001e";

test("messages and what goes with them arrive whole, however the stream is cut", () => {
	const messages: readonly (readonly [text: string, beside?: unknown])[] = [
		['{"id":1}'],
		["", ["a", "", `"quoted"${delimiter}\n`]],
		["[2]", { legend: ["é"], series: [[0, undefined], []] }],
		["[3]", []],
		["[4]", `+${delimiter}`],
		["[5]", Uint8Array.from({ length: 40_000 }, (_, i) => i * 7)],
		["[6]"],
	];
	const stream = messages
		.flatMap((message) => [...Message_stream.write(...message)])
		.join("");
	for (const longest of [1, 3, 1000, stream.length]) {
		const received: unknown[] = [];
		const read = Message_stream.reader((...message) => received.push(message));
		for (let start = 0; start < stream.length; start += longest)
			read(stream.slice(start, start + longest));
		expect(received).toEqual(messages.map(([text, beside]) => [text, beside]));
	}
});
