/*
 * Writes archives with Fakezip and checks them at fixed byte offsets, by reading them back with
 * fflate, and at the limits of 16-bit fields. Entries go into an open archive, whole or piece by
 * piece through a generator, and close_out turns it into bytes.
 */
import { strFromU8, strToU8, unzipSync } from "fflate";
import { expect, test } from "vitest";
import * as Fakezip from "../core/api/fakezip.ts";

test("an archive has the layout that other programs expect", () => {
	expect(Fakezip.close_out(Fakezip.open_out("empty"))).toEqual(
		Uint8Array.from([0x50, 0x4b, 5, 6, ...new Array(18).fill(0)]),
	);
	const archive = Fakezip.open_out("one", "c");
	const time = new Date(2024, 1, 29, 13, 45, 58);
	Fakezip.add_entry(archive, "a", strToU8("abc"), { time });
	const bytes = Fakezip.close_out(archive);
	// Local header 30 + name 1 + data 3 + data descriptor 16 put the central directory at 50. Its
	// one entry takes 46 + 1, so the end record starts at 97 and takes 22 + 1 with its comment,
	// which makes 120.
	expect(bytes).toHaveLength(120);
	const view = new DataView(bytes.buffer);
	const uint32 = (at: number) => view.getUint32(at, true);
	const crc = 0x352441c2;
	expect([14, 38, 50 + 16].map(uint32)).toEqual([0, crc, crc]);
	// Seconds are halved, months count from 1 though Date counts from 0, and years count from
	// 1980.
	expect(view.getUint16(10, true)).toBe(29 + 45 * 32 + 13 * 2048);
	expect(view.getUint16(12, true)).toBe(29 + 2 * 32 + 44 * 512);
	expect(uint32(97 + 16)).toBe(50);
});

test("what comes in pieces is the same as the whole", () => {
	const archive = Fakezip.open_out("several");
	const text = "α line\n".repeat(1000);
	Fakezip.add_entry(archive, "whole", strToU8(text));
	const entry = Fakezip.add_entry_generator(archive, "dir/pieces", {
		comment: "with a comment",
		extra: Uint8Array.of(1, 0, 0, 0),
	});
	const data = strToU8(text);
	// 1000 lines of 8 bytes make nine pieces, and the one from 6993 on starts with the second byte
	// of an α.
	for (let at = 0; at < data.length; at += 999)
		entry.add(data.subarray(at, at + 999));
	entry.finish();
	expect(() => entry.add(data)).toThrow("entry already finished");
	expect(() => entry.finish()).toThrow("entry already finished");
	const files = unzipSync(Fakezip.close_out(archive));
	expect(Object.keys(files)).toEqual(["whole", "dir/pieces"]);
	for (const file of Object.values(files)) expect(strFromU8(file)).toBe(text);
});

test("what has no place in an archive is refused before anything is written", () => {
	const long = "x".repeat(2 ** 16);
	const archive = Fakezip.open_out("archive");
	const add = (name: string, details?: Fakezip.details) => () =>
		Fakezip.add_entry(archive, name, strToU8(""), details);
	expect(add("a", { level: 1 })).toThrow("fake_zip cannot compress");
	expect(add(long)).toThrow("filename too long");
	expect(add("a", { extra: strToU8(long) })).toThrow("extra data too long");
	expect(add("a", { comment: long })).toThrow("comment too long");
	expect(() => Fakezip.open_out("archive", long)).toThrow("comment too long");
	expect(archive.length).toBe(0);
	add(long.slice(1), { comment: long.slice(1) })();
	// With the entry above this makes 65535, the most that a 16-bit count can hold. Equal names
	// are no obstacle.
	for (let i = 1; i < 2 ** 16 - 1; i++) add("a")();
	expect(Fakezip.close_out(archive).length).toBeGreaterThan(0);
	add("a")();
	expect(() => Fakezip.close_out(archive)).toThrow("too many entries");
});
