/** One window at a time: a second start shows the first one's. */
import net from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** A name that goes with its process, where the system has such names. */
function name_of(what: string): string {
	const safe = what.replace(/\W/g, "_");
	if (process.platform === "linux") return `\0${safe}`;
	return process.platform === "win32"
		? `\\\\.\\pipe\\${safe}`
		: join(tmpdir(), `${safe}.socket`);
}

/** Whether this process is the first with the name; `show` is called for each later one. */
export function is_first(what: string, show: () => void): Promise<boolean> {
	const name = name_of(what);
	const server = net.createServer((socket) => {
		socket.on("error", () => {}).end();
		show();
	});
	return new Promise((resolve) => {
		server.on("error", () => {
			net
				.connect(name)
				.on("error", () => resolve(true))
				.on("connect", () => resolve(false));
		});
		server.listen(name, () => resolve(true));
		// The window keeps the program alive, not this.
		server.unref();
	});
}
