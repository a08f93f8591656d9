import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sparticuz from "@sparticuz/chromium";
import { afterAll, expect, test } from "vitest";
import * as Server from "../app/shell/server.ts";
import * as Window from "../app/shell/window.ts";

const profile = mkdtempSync(join(tmpdir(), "duvov-window-"));
afterAll(() => rmSync(profile, { recursive: true }));

/** Opens the built page, and computes something there. */
async function opened(): Promise<
	Window.t & { readonly value: (expression: string) => Promise<unknown> }
> {
	const window = await Window.open({
		program: await sparticuz.executablePath(),
		// It takes no `--app`.
		more: ["--headless", `${Window.origin}/`],
		profile,
		folder: "build/page",
	});
	const value = async (expression: string): Promise<unknown> => {
		const { result } = await window.send("Runtime.evaluate", {
			expression,
			awaitPromise: true,
		});
		return (result as { readonly value: unknown }).value;
	};
	await expect
		.poll(() => value("document.title"), { timeout: 20_000 })
		.toBe("Duvov");
	return { ...window, value };
}

test("the window keeps what the page stores, and its page alone reaches the shell", async () => {
	const first = await opened();
	expect(await first.value("location.origin")).toBe(Window.origin);
	await first.value("localStorage.setItem('kept', 'yes')");
	const refused = "fetch('/~/quit', {method: 'POST'}).then((r) => r.status)";
	expect(await first.value(refused)).toBe(403);
	// What was stored a moment ago reaches the disk a little later.
	await new Promise((resolve) => setTimeout(resolve, 1500));
	await first.value("shell.quit()");
	expect(await first.closed).toBe(true);
	const second = await opened();
	expect(await second.value("localStorage.getItem('kept')")).toBe("yes");
	second.close();
	await second.closed;
});

test("a browser that dies loses half a second of what was typed", async () => {
	const editor = "document.querySelector('.cm-content')";
	const first = await opened();
	await expect.poll(() => first.value(`${editor} !== null`)).toBe(true);
	await first.value(`${editor}.focus()`);
	await first.value("document.execCommand('insertText', false, '// typed')");
	await new Promise((resolve) => setTimeout(resolve, 1000));
	first.send("Browser.crash").catch(() => {});
	await first.closed;
	const second = await opened();
	await expect
		.poll(() => second.value(`${editor}?.textContent`))
		.toMatch("// typed");
	second.close();
	await second.closed;
});

test("the server answers only who asks for its own files by its own name", async () => {
	const { server, port } = await Server.start({ folder: "build/page" });
	const status = async (path: string, headers = {}) =>
		(await fetch(`http://127.0.0.1:${port}${path}`, { headers })).status;
	expect([
		await status("/"),
		await status("/none.js"),
		await status("/%2e%2e%2f%2e%2e%2fpackage.json"),
		await status("/~/quit"),
	]).toEqual([200, 404, 404, 403]);
	const other = await fetch(`http://localhost:${port}/`);
	expect(other.status).toBe(403);
	server.close();
});
