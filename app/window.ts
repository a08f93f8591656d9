/** `npm start`: the page in a window of its own, or else in the user's browser. */
import { homedir } from "node:os";
import { join } from "node:path";
import * as Browser from "./shell/browser.ts";
import * as Only from "./shell/only.ts";
import * as Server from "./shell/server.ts";
import * as Window from "./shell/window.ts";

const folder = join(import.meta.dirname, "page");

/** Where programs keep their own things. */
function profile(): string {
	const { XDG_DATA_HOME, LOCALAPPDATA } = process.env;
	const home = homedir();
	const place =
		XDG_DATA_HOME ??
		LOCALAPPDATA ??
		(process.platform === "darwin"
			? join(home, "Library", "Application Support")
			: join(home, ".local", "share"));
	return join(place, "duvov", "window");
}

/** The same port if it is free, since a browser stores things by address. */
async function serve(): Promise<void> {
	const { port } = await Server.start({ folder, port: 47653 }).catch(() =>
		Server.start({ folder }),
	);
	const address = `http://127.0.0.1:${port}/`;
	console.log(
		`No Chromium, Chrome or Edge can open a window here. Duvov is at ${address} as long as this command runs.`,
	);
	Window.open_outside(address);
}

const program = Browser.find(process.env);
if (program === undefined) await serve();
else {
	let window: Window.t | undefined;
	const place = profile();
	if (await Only.is_first(`duvov ${place}`, () => window?.show())) {
		window = await Window.open({ program, profile: place, folder });
		const signals = ["SIGINT", "SIGTERM", "SIGHUP"];
		for (const signal of signals) process.on(signal, window.close);
		const was_open = await window.closed;
		for (const signal of signals) process.off(signal, window.close);
		if (!was_open) await serve();
	}
}
