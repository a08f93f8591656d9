/** The story compressor as a program beside the page. */
import { rmSync } from "node:fs";
import { setImmediate } from "node:timers/promises";
import * as Cflow_js_interface from "../core/cflow/cflow_js_interface.ts";
import * as Files from "./files.ts";
import * as Message_loop from "./message_loop.ts";

const files = Files.make("/", () => {});

/**
 * The message to begin a run, with the trace out of a file that nobody else needs. While
 * it is open it can be read without its name, and so it is gone however this program ends.
 */
function* run_of_file(name: string): Generator<string> {
	yield '["RUN", ';
	for (const chunk of files.read_chunks(name)) {
		rmSync(name, { force: true });
		yield chunk;
	}
	yield "]";
}

Message_loop.start((post) => {
	const on_message = Cflow_js_interface.on_message(() => setImmediate(), post);
	return (text) => {
		const [, name] = /^\["RUN", (".*")\]$/.exec(text) ?? [];
		if (name === undefined) {
			on_message(text);
			return;
		}
		const message = run_of_file(JSON.parse(name));
		// Nobody reads on behind the trace, or at all if a newer run has begun.
		on_message(message)?.finally(() => message.return(undefined));
	};
});
