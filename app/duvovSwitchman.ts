/** The model files and the simulator of a project, as a program beside the page. */
import { writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { getHeapStatistics } from "node:v8";
import type * as Manager from "../core/api/manager.ts";
import * as Results from "../core/api/results.ts";
import * as Switchman from "../core/api/switchman.ts";
import * as Message_loop from "./message_loop.ts";

/** Where it leaves files for others. Whoever has read one removes it. */
const [, , folder = tmpdir()] = process.argv;

let files = 0;

async function write_file(content: Manager.content): Promise<string> {
	const name = join(folder, `${process.pid}-${++files}`);
	// Here, nothing is kept elsewhere.
	await writeFile(name, content as readonly (string | Uint8Array)[]);
	return name;
}

/** A worker of a page may use 4 GB; with so many times the memory, a run may keep as much more. */
const times = Math.max(
	1,
	Math.floor(getHeapStatistics().heap_size_limit / 4e9),
);
const { numbers, bytes } = Results.room_in_page;
const room = { numbers: times * numbers, bytes: times * bytes };

Message_loop.start((post) =>
	Switchman.on_message(() => setImmediate(), write_file, post, room),
);
