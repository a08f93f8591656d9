/**
 * Gives the page its files, and lets it call the shell. The server listens on this
 * machine alone. It answers nothing that is asked for under another name than its own,
 * and only the window's page has the key that calls need.
 */
import { readFile } from "node:fs/promises";
import http from "node:http";
import type { AddressInfo } from "node:net";
import { extname, join, normalize } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";

/**
 * Only the page has the key for it, and the page gives it what it takes. It gets the result
 * as JSON, or what a stream holds.
 */
export type call = (...values: never[]) => unknown;

export type settings = {
	/** The folder with the built page. */
	readonly folder: string;
	/** Without it, the address that the server happens to get. */
	readonly origin?: string;
	readonly port?: number;
	readonly key?: string;
	readonly calls?: ReadonlyMap<string, call>;
	/** The first answer waits for this. */
	readonly ready?: Promise<unknown>;
};

export type t = { readonly server: http.Server; readonly port: number };

const types = new Map([
	[".html", "text/html"],
	[".js", "text/javascript"],
	[".txt", "text/plain; charset=utf-8"],
	[".css", "text/css"],
	[".json", "application/json"],
	[".svg", "image/svg+xml"],
	[".png", "image/png"],
]);

/** Calls of the page go to `/~/NAME`. */
export const call_path = "/~/";

export async function start(settings: settings): Promise<t> {
	let origin = settings.origin ?? "";
	const server = http.createServer((request, response) => {
		answer(settings, origin, request, response).catch(() => response.destroy());
	});
	// Whoever wants to reach another machine through this one can't.
	server.on("connect", (_, socket) => socket.destroy());
	await new Promise<void>((resolve, reject) => {
		server.once("error", reject);
		server.listen(settings.port ?? 0, "127.0.0.1", resolve);
	});
	const { port } = server.address() as AddressInfo;
	origin ||= `http://127.0.0.1:${port}`;
	return { server, port };
}

async function answer(
	settings: settings,
	origin: string,
	request: http.IncomingMessage,
	response: http.ServerResponse,
): Promise<void> {
	const end = (status: number, body?: string | Buffer, type?: string): void => {
		response
			.writeHead(status, {
				"cache-control": "no-cache",
				...(type && { "content-type": type }),
			})
			.end(body);
	};
	const { host, origin: asker } = request.headers;
	const address = request.url ?? "";
	const url = URL.canParse(address, origin) ? new URL(address, origin) : null;
	if (url?.origin !== origin || host !== new URL(origin).host) return end(403);
	if (url.pathname.startsWith(call_path)) {
		const { key, calls } = settings;
		if (
			key === undefined ||
			request.method !== "POST" ||
			asker !== origin ||
			request.headers["x-key"] !== key
		)
			return end(403);
		const call = calls?.get(url.pathname.slice(call_path.length));
		if (call === undefined) return end(404);
		const values = JSON.parse(await text_of(request)) as never[];
		const result = await call(...values);
		if (result instanceof Readable) return pipeline(result, response);
		return end(200, JSON.stringify(result ?? null), "application/json");
	}
	await settings.ready;
	const name = url.pathname === "/" ? "/index.html" : url.pathname;
	try {
		// A normal path that begins at the root leads to nothing above it.
		const file = join(settings.folder, normalize(decodeURIComponent(name)));
		const type = types.get(extname(file)) ?? "application/octet-stream";
		end(200, await readFile(file), type);
	} catch {
		end(404);
	}
}

async function text_of(request: http.IncomingMessage): Promise<string> {
	let text = "";
	for await (const part of request.setEncoding("utf8")) text += part;
	return text;
}
