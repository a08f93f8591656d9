/** `npm start`: the page in a window of its own, or else in the user's browser. */
import { mkdirSync, rmSync } from "node:fs";
import { homedir, totalmem } from "node:os";
import { join } from "node:path";
import * as Browser from "./shell/browser.ts";
import type * as Children from "./shell/children.ts";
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

const place = profile();

/** Where local programs leave files for each other, as long as there is a window. */
const exchange = join(place, "..", "exchange");

const clear_exchange = (): void =>
	rmSync(exchange, { recursive: true, force: true });

/** The tools that the page may start as programs. Each may use most of the memory. */
const tool = (file: string): Children.command => [
	process.execPath,
	`--max-old-space-size=${Math.floor((0.75 * totalmem()) / 2 ** 20)}`,
	join(import.meta.dirname, file),
	exchange,
];

const commands = new Map([
	["DuvovSwitchman", tool("duvovSwitchman.js")],
	["Vezova", tool("vezova.js")],
]);

/** Names the first to the page, which takes them for its tools. */
const query = `?${new URLSearchParams({ host: "file:///DuvovSwitchman?label=Local" })}`;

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
	if (await Only.is_first(`duvov ${place}`, () => window?.show())) {
		// An earlier window may have been killed.
		clear_exchange();
		mkdirSync(exchange, { recursive: true });
		window = await Window.open({
			program,
			profile: place,
			folder,
			commands,
			exchange,
			query,
		});
		const signals = ["SIGINT", "SIGTERM", "SIGHUP"];
		for (const signal of signals) process.on(signal, window.close);
		const was_open = await window.closed;
		for (const signal of signals) process.off(signal, window.close);
		clear_exchange();
		if (!was_open) await serve();
	}
}
