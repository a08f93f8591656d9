/*
 * Runs the story tool against a fake compressor that records what is posted and can be made to die
 * on demand. The state handed to the listener shows whether the tool has noticed.
 */
import { expect, test, vi } from "vitest";
import type * as Story_client from "../core/api/story_client.ts";
import * as Story_tool from "../gui/state/story_tool.ts";

test("a story compressor that has died is replaced for the next search", async () => {
	const started: {
		readonly posted: string[];
		readonly die: (reason: string) => void;
		is_alive: boolean;
	}[] = [];
	const tool = Story_tool.create((_, die) => {
		const one = { posted: [] as string[], die, is_alive: true };
		started.push(one);
		return {
			post: (parts) => one.posted.push(parts.join("")),
			terminate: () => {
				one.is_alive = false;
			},
		};
	});
	let known: Story_client.state | undefined;
	tool.on_stories((state) => {
		known = state;
	});
	const launch = () => tool.raw_launch_story_computation(["{", "}"]);

	await launch();
	await launch();
	// The second launch reuses the living compressor.
	expect(started.length).toBe(1);
	// States reach the listener with a delay, hence the wait before the compressor dies.
	await vi.waitUntil(() => known?.computing);
	started[0].die("Out of memory");
	await vi.waitUntil(() => !known?.computing);
	expect(known?.log).toEqual(["The story compressor has died. Out of memory"]);

	await launch();
	// The parts are wrapped into one request, and the new compressor gets none of the old ones.
	expect(started[1].posted).toEqual(['["RUN", {}]']);
	tool.terminate();
	expect([known?.computing, started[1].is_alive]).toEqual([false, false]);
	// After terminate, a launch answers with an error instead of throwing.
	expect((await launch()).kind).toBe("Error");
});
