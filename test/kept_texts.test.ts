import { expect, test, vi } from "vitest";
import * as Random_state from "../core/dataStructures/random_state.ts";
import { storage } from "./page_state.ts";

test("of long texts that change, only a part is written, and all of them can be read", async () => {
	const kept = storage({ "p/old": "left by a crash" });
	vi.stubGlobal("localStorage", kept);
	// The module has to be evaluated after the storage is stubbed, so the registry is emptied and
	// the import comes only now.
	vi.resetModules();
	const Kept_texts = await import("../gui/state/kept_texts.ts");
	const random = Random_state.make(1);
	const below = (limit: number): number => Random_state.int(random, limit);
	const lines = (count: number): string =>
		Array.from({ length: count }, () => `%token: t${below(3)}\n`).join("");
	const files = new Map([
		["long", lines(30_000)],
		["short", ""],
	]);
	let texts: ReturnType<typeof Kept_texts.read> = new Map();
	for (let step = 0; step < 300; step++) {
		const before = new Set(Object.keys(kept));
		const written = Kept_texts.write("p", texts, [...files]);
		if (written === undefined) throw new Error("There is room enough");
		const added = Object.keys(kept).filter((key) => !before.has(key));
		// The first step writes everything, 30,000 lines of 11 characters, and is exempt. Later
		// steps may add fewer than 100,000 characters.
		if (step > 0)
			expect(added.map((key) => kept[key]).join("").length).toBeLessThan(1e5);
		texts = written;
		Kept_texts.sweep("p", texts);

		const names = [...files.keys()];
		const read = Kept_texts.read(
			names.map((name) => ({ name, pieces: Kept_texts.keys(texts, name) })),
		);
		expect(read).toEqual(texts);
		for (const [name, text] of files)
			expect(read.get(name)?.text === text, `step ${step}`).toBe(true);
		const pieces = names.flatMap((name) => Kept_texts.keys(texts, name));
		// No other key may remain, which includes "p/old" from the start.
		expect(Object.keys(kept).sort()).toEqual(pieces.sort());

		// Up to 1,998 lines go in and up to 39,998 characters come out. Either factor can be 0, so
		// some steps only insert, only delete or change nothing.
		const name = names[below(2)];
		const text = files.get(name) ?? "";
		const place = below(text.length + 1);
		files.set(
			name,
			text.slice(0, place) +
				lines(below(3) * below(1000)) +
				text.slice(place + below(3) * below(20_000)),
		);
	}
});
