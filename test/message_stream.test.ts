/*
 * Turns messages into one stream of text and back, and checks that they survive the trip. What a
 * writer yields piece by piece is joined or interleaved, then fed to a reader, whose callback
 * collects each message once its last piece is in.
 */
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
		["[5]", ["text", Uint8Array.from({ length: 1000 }, (_, i) => i * 7)]],
		["[6]"],
	];
	const write = Message_stream.writer();
	const stream = messages.flatMap((message) => [...write(...message)]).join("");
	// Steps of 1 cut inside every escape and number, while stream.length hands over everything in
	// one read.
	for (const longest of [1, 3, 1000, stream.length]) {
		const received: unknown[] = [];
		const read = Message_stream.reader((...message) => received.push(message));
		for (let start = 0; start < stream.length; start += longest)
			read(stream.slice(start, start + longest));
		expect(received).toEqual(messages);
	}
});

test("a short message passes a long one", () => {
	const write = Message_stream.writer();
	const long = write("long", ["a", "b"]);
	const other = write("other", "c");
	const order = [long, long, other, write("short"), other, long, other, long];
	const received: unknown[] = [];
	const read = Message_stream.reader((...message) => received.push(message));
	// A finished iterator gives undefined, read here as empty text, so the order may ask a message
	// for more pieces than it has.
	for (const messages of order) read(messages.next().value ?? "");
	expect(received).toEqual([["short"], ["other", "c"], ["long", ["a", "b"]]]);
});
