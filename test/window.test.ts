import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sparticuz from "@sparticuz/chromium";
import { afterAll, expect, test } from "vitest";
import * as Server from "../app/shell/server.ts";
import * as Window from "../app/shell/window.ts";

const profile = mkdtempSync(join(tmpdir(), "duvov-window-"));
afterAll(() => rmSync(profile, { recursive: true }));

/** The built page in a window, for tests that compute something there or click on something. */
async function opened(): Promise<
	Window.t & {
		readonly value: (expression: string) => Promise<unknown>;
		readonly click: (name: string) => Promise<void>;
	}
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
		.poll(() => value("document.activeElement.role"), { timeout: 20_000 })
		.toBe("textbox");
	const click = async (name: string): Promise<void> => {
		const place = `(() => {
			const all = [...document.querySelectorAll("button")];
			const box = all
				.find((one) => (one.ariaLabel ?? one.innerText).startsWith("${name}"))
				.getBoundingClientRect();
			return [box.x + box.width / 2, box.y + box.height / 2].join();
		})()`;
		const [x, y] = String(await value(place))
			.split(",")
			.map(Number);
		for (const type of ["mousePressed", "mouseReleased"])
			await window.send("Input.dispatchMouseEvent", {
				type,
				x,
				y,
				button: "left",
				clickCount: 1,
			});
	};
	return { ...window, value, click };
}

test("the window keeps what the page stores, and its page alone reaches the shell", async () => {
	const first = await opened();
	expect(await first.value("location.origin")).toBe(Window.origin);
	await first.value("localStorage.setItem('kept', 'yes')");
	const refused = "fetch('/~/quit', {method: 'POST'}).then((r) => r.status)";
	expect(await first.value(refused)).toBe(403);
	// What was stored a moment ago reaches the disk a little later.
	await new Promise((resolve) => setTimeout(resolve, 1500));
	await first.click("Menu");
	await first.click("Quit");
	expect(await first.closed).toBe(true);
	const second = await opened();
	expect(await second.value("localStorage.getItem('kept')")).toBe("yes");
	second.close();
	await second.closed;
});

test("the menu acts where a person is, and leaves them there", async () => {
	const window = await opened();
	const text = "document.activeElement.innerText";
	const before = await window.value(text);
	await window.send("Input.insertText", { text: "typed" });
	expect(await window.value(text)).toContain("typed");
	await window.click("Menu");
	await window.click("Undo");
	await expect.poll(() => window.value(text)).toBe(before);
	await window.click("Menu");
	await window.click("Select All");
	await expect
		.poll(() => window.value("String(getSelection())"))
		.toContain("%agent: B(x)");
	window.close();
	await window.closed;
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
