/** The desktop window: a browser without its bars around the page. */
import { spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { createReadStream, unlink } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import type { Readable, Writable } from "node:stream";
import type * as Shell from "../../gui/state/shell.ts";
import * as Bridge from "./bridge.ts";
import * as Browser from "./browser.ts";
import * as Children from "./children.ts";
import * as Pipe from "./pipe.ts";
import * as Server from "./server.ts";

export type settings = Pick<
	Browser.settings,
	"program" | "profile" | "more"
> & {
	/** The folder with the built page. */
	readonly folder: string;
	/** What the page may start. */
	readonly commands?: Children.t["commands"];
	/** The folder in which these leave files for the page. */
	readonly exchange?: string;
	/** Behind the page's address: what it is told at its start. */
	readonly query?: string;
};

export type t = {
	readonly send: (
		method: string,
		params?: Pipe.members,
	) => Promise<Pipe.members>;
	readonly show: () => void;
	readonly close: () => void;
	/** Whether there ever was a window: a machine without a screen has none. */
	readonly closed: Promise<boolean>;
};

/** Always the same, so that the page finds what it has stored. */
export const origin = "http://duvov.localhost";

export async function open({
	folder,
	commands = new Map(),
	exchange = tmpdir(),
	query = "",
	...browser
}: settings): Promise<t> {
	const key = randomBytes(24).toString("base64url");
	let is_in_place = (_: string): void => {};
	/** The page itself, once it has its side of the bridge. */
	const session = new Promise<string>((resolve) => {
		is_in_place = resolve;
	});
	let has_window = false;
	const children = Children.create(commands);
	const ignore = (): void => {};
	const send = async (method: string, params?: Pipe.members) =>
		Pipe.send(pipe, method, params, await session);
	const close = (): void => {
		Pipe.send(pipe, "Browser.close").catch(() => child.kill());
	};
	const { server, port } = await Server.start({
		folder,
		origin,
		key,
		calls: new Map<string, Server.call>([
			["hello", () => Children.end_all(children)],
			["order", Children.order.bind(undefined, children)],
			["listen", Children.listen.bind(undefined, children)],
			["take_file", (name: string) => taken(join(exchange, basename(name)))],
			[
				"edit",
				(what: Shell.edit) =>
					Bridge.press(what, (method, params) => {
						send(method, params).catch(ignore);
					}),
			],
			// Unlike the end of the browser, this asks before text is lost.
			["quit", () => void send("Page.close").catch(ignore)],
		]),
		ready: session,
	});
	const address = `${origin}/${query}`;
	const child = Browser.start({ ...browser, address, port });
	const [, , , to, from] = child.stdio;
	const pipe = Pipe.connect(to as Writable, from as Readable);

	let page: unknown;
	const met = async ({ targetInfo }: Pipe.members): Promise<void> => {
		const { type, targetId, url } = targetInfo as Record<string, string>;
		if (type !== "page") return;
		if (page === undefined) {
			page = targetId;
			has_window = true;
			const { sessionId } = await Pipe.send(pipe, "Target.attachToTarget", {
				targetId,
				flatten: true,
			});
			const id = String(sessionId);
			await Pipe.send(pipe, "Page.enable", {}, id);
			const source = Bridge.script(origin, key);
			const add = "Page.addScriptToEvaluateOnNewDocument";
			await Pipe.send(pipe, add, { source }, id);
			is_in_place(id);
		} else if (targetId !== page && !/^(about:blank|devtools:|$)/.test(url)) {
			// There is one window; whatever else a link leads to opens outside of it.
			await Pipe.send(pipe, "Target.closeTarget", { targetId });
			const { protocol, origin: place, pathname } = new URL(url);
			if (place === origin) {
				if (pathname !== "/") open_outside(join(folder, pathname));
			} else if (/^https?:/.test(protocol)) open_outside(url);
		}
	};
	for (const event of ["Target.targetCreated", "Target.targetInfoChanged"])
		Pipe.on(pipe, event, (target) => {
			met(target).catch(ignore);
		});
	// A browser may outlive its last window.
	Pipe.on(pipe, "Target.targetDestroyed", ({ targetId }) => {
		if (targetId === page) close();
	});
	Pipe.on(pipe, "Inspector.targetCrashed", () => {
		send("Page.reload").catch(ignore);
	});
	Pipe.send(pipe, "Target.setDiscoverTargets", { discover: true }).catch(
		ignore,
	);
	const closed = new Promise<boolean>((resolve) => {
		const end = (): void => {
			server.close();
			server.closeAllConnections();
			Children.end_all(children);
			resolve(has_window);
		};
		child.on("exit", end).on("error", end);
	});
	return {
		send,
		show: () => {
			send("Page.bringToFront").catch(ignore);
		},
		close,
		closed,
	};
}

/** What the file holds. Nobody else needs it. */
const taken = (file: string): Readable =>
	createReadStream(file).on("close", () => unlink(file, () => {}));

/** A page or a file, in whatever the user has chosen for it. */
export function open_outside(address: string): void {
	const [program, ...words] =
		process.platform === "darwin"
			? ["open"]
			: process.platform === "win32"
				? ["cmd", "/c", "start", ""]
				: ["xdg-open"];
	const child = spawn(program, [...words, address], {
		detached: true,
		stdio: "ignore",
	});
	child.on("error", () => {}).unref();
}
