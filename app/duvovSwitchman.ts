/** The model files and the simulator of a project, as a program beside the page. */
import { writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import * as Switchman from "../core/api/switchman.ts";
import * as Message_loop from "./message_loop.ts";

/** Where it leaves files for other programs. Whoever has read one removes it. */
const [, , folder = tmpdir()] = process.argv;

let files = 0;

async function write_file(text: readonly string[]): Promise<string> {
	const name = join(folder, `${process.pid}-${++files}.json`);
	await writeFile(name, text);
	return name;
}

Message_loop.start((post) =>
	Switchman.on_message(() => setImmediate(), write_file, post),
);
