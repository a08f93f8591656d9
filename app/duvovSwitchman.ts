/** The model files and the simulator of a project, as a program beside the page. */
import { writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import type * as Manager from "../core/api/manager.ts";
import * as Switchman from "../core/api/switchman.ts";
import * as Message_loop from "./message_loop.ts";

/** Where it leaves files for other programs. Whoever has read one removes it. */
const [, , folder = tmpdir()] = process.argv;

let files = 0;

async function write_file(content: Manager.content): Promise<string> {
	const name = join(folder, `${process.pid}-${++files}.json`);
	// Here, nothing is kept elsewhere.
	await writeFile(name, content as readonly (string | Uint8Array)[]);
	return name;
}

/** More than in a page, but the page still has to take the results that somebody saves. */
const room = { numbers: 100_000_000, bytes: 3_000_000_000 };

Message_loop.start((post) =>
	Switchman.on_message(() => setImmediate(), write_file, post, room),
);
