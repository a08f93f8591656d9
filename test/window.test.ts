/*
 * Drives the built page in a real browser, and the shell around it, from outside. Most tests call
 * opened, which starts a window and adds two ways to reach the page: evaluating an expression and
 * clicking a button by its label. Since page and programs work at their own pace, results are
 * mostly polled for. The last tests need no window: they start the simulator, the window program
 * or the server directly. The build has to exist beforehand.
 */
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sparticuz from "@sparticuz/chromium";
import { afterAll, expect, onTestFinished, test } from "vitest";
import type * as Children from "../app/shell/children.ts";
import * as Server from "../app/shell/server.ts";
import * as Window from "../app/shell/window.ts";

/**
 * One folder for all profiles. Tests that open a window twice under one name find there what the
 * first has stored, and everything is removed at the end.
 */
const profiles = mkdtempSync(join(tmpdir(), "duvov-window-"));
afterAll(() => rmSync(profiles, { recursive: true }));

const simulator = [process.execPath, "build/duvovSwitchman.js"] as const;

/** The built page in a window, for tests that compute something there or click on something. */
async function opened(
	profile: string,
	host = "",
	command: Children.command = simulator,
): Promise<
	Window.t & {
		readonly value: (expression: string) => Promise<unknown>;
		readonly click: (name: string) => Promise<void>;
	}
> {
	const window = await Window.open({
		program: await sparticuz.executablePath(),
		// It takes no `--app`.
		more: ["--headless", `${Window.origin}/?host=${encodeURIComponent(host)}`],
		commands: new Map([["DuvovSwitchman", command]]),
		profile: join(profiles, profile),
		folder: "build/page",
	});
	const value = async (expression: string): Promise<unknown> => {
		// A promise is awaited in the page and its result comes back. Only plain values such as
		// strings and numbers do: an object would stay in the page and leave value undefined.
		const { result } = await window.send("Runtime.evaluate", {
			expression,
			awaitPromise: true,
		});
		return (result as { readonly value: unknown }).value;
	};
	// The page is ready once its editor has the focus. Before that, a click could look for buttons
	// that aren't there yet.
	await expect.poll(() => value("document.activeElement.role")).toBe("textbox");
	const click = async (name: string): Promise<void> => {
		// Takes the first button whose label begins with the name and gives its middle as text
		// like "40,12", since an array would not come back as a plain value.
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
		// Pressing and releasing go through the browser's own input, so the focus moves as it
		// would under a real mouse.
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
	const first = await opened("kept");
	expect(await first.value("location.origin")).toBe(Window.origin);
	await first.value("localStorage.setItem('kept', 'yes')");
	// A plain POST from a script of the page isn't enough to quit, although it comes from the
	// right origin. The menu further down does quit.
	const refused = "fetch('/~/quit', {method: 'POST'}).then((r) => r.status)";
	expect(await first.value(refused)).toBe(403);
	// What was stored a moment ago reaches the disk a little later.
	await new Promise((resolve) => setTimeout(resolve, 1500));
	await first.click("Menu");
	await first.click("Quit");
	expect(await first.closed).toBe(true);
	// The same profile name means the same folder, so this window starts with what the first one
	// has stored.
	const second = await opened("kept");
	expect(await second.value("localStorage.getItem('kept')")).toBe("yes");
	second.close();
	await second.closed;
});

test("the menu acts where a person is, and leaves them there", async () => {
	const window = await opened("menu");
	const text = "document.activeElement.innerText";
	// Everything is read from the focused element. If the menu kept the focus after a click, the
	// text here would be that of a button and Undo would seem to fail.
	const before = await window.value(text);
	await window.send("Input.insertText", { text: "typed" });
	expect(await window.value(text)).toContain("typed");
	await window.click("Menu");
	await window.click("Undo");
	await expect.poll(() => window.value(text)).toBe(before);
	await window.click("Menu");
	await window.click("Select All");
	// A line from the model shows that the editor's text was selected and not just the label of
	// the menu.
	await expect
		.poll(() => window.value("String(getSelection())"))
		.toContain("%agent: B(x)");
	window.close();
	await window.closed;
});

/** What runs for the page, by its number and name. */
const programs = (): readonly string[] =>
	execFileSync("ps", ["-A", "-o", "ppid=,pid=,args="], { encoding: "utf8" })
		.split("\n")
		.map((line) => line.trim().split(/\s+/))
		.filter(
			([parent, , name]) => parent === `${process.pid}` && /^[DV]/.test(name),
		)
		.map(([, id, name]) => `${name} ${id}`);

test("a program works for the page, and ends with it", async () => {
	const window = await opened("programs", "file:///DuvovSwitchman");
	const text = () => window.value("document.body.innerText");
	await window.click("Start");
	await expect.poll(text).toContain("has reached time 100");
	// Keeps the file in the page instead of offering it as a download, so that its text can be
	// read from here.
	await window.value(`URL.createObjectURL = (file) => {
		self.saved = file;
		return "";
	}`);
	await window.click("All outputs");
	await expect.poll(() => window.value("saved.text()")).toContain("plot.csv");
	// Only direct children of this process whose command begins with D or V are listed, so other
	// processes that happen to run don't disturb the count.
	const [first, ...others] = programs();
	expect(others).toEqual([]);
	const [name, id] = first.split(" ");
	expect(name).toBe("DuvovSwitchman");

	// SIGKILL can't be caught, so the program has no chance to say goodbye and the shell has to
	// notice its end by itself.
	process.kill(Number(id), "SIGKILL");
	await expect
		.poll(text)
		.toContain("The simulator has died. SIGKILL has ended it.");
	await window.click("Start");
	await expect.poll(text).toContain("has reached time 100");
	const [second] = programs();
	// The name is the same, so it is the process number that shows that Start has begun a new
	// program.
	expect(second).not.toBe(first);

	await window.send("Page.reload");
	// Reloading ends the program of the old page and starts one for the new page. Both take a
	// moment, hence the polling.
	await expect.poll(programs).not.toContain(second);
	await expect.poll(programs).toHaveLength(1);
	window.close();
	await window.closed;
	await expect.poll(programs).toEqual([]);
});

test.each([
	[["/nowhere/simulator"], "ENOENT"],
	[[process.execPath, "-e", "process.exit(3)"], "It has ended with code 3"],
] as const)(
	"without %j, the page does the work itself",
	async (command, reason) => {
		// The reason serves as the name of the profile too, so the two cases don't see each
		// other's storage.
		const window = await opened(reason, "file:///DuvovSwitchman", command);
		const text = () => window.value("document.body.innerText");
		await expect.poll(text).toContain("can't be started");
		expect(await text()).toContain(reason);
		await window.click("Start");
		await expect.poll(text).toContain("has reached time 100");
		// The run has finished although no program could be started, and the message doesn't stay
		// behind.
		expect(await text()).not.toContain("can't be started");
		await window.click("New project");
		await window.click("Create project");
		await expect.poll(text).toContain("No mistakes");
		window.close();
		await window.closed;
	},
);

test("a program ends when nobody is left who could ask it anything", async () => {
	const [program, ...words] = simulator;
	const child = spawn(program, words);
	// Ends the input right behind the request. The program must then finish on its own, with code
	// 0 and no signal.
	child.stdin.end('[1,["FileCatalog"]]');
	expect(await once(child, "close")).toEqual([0, null]);
});

test("where no window can open the page is served, until Ctrl-C", async () => {
	const program = spawn(process.execPath, ["build/window.js"], {
		// What stands in for the browser ends at once, and no other one is found.
		env: { DUVOV_BROWSER: process.execPath, PATH: "", XDG_DATA_HOME: profiles },
	});
	// Ends the program even when an expectation below fails. After a normal end this does nothing.
	onTestFinished(() => void program.kill("SIGKILL"));
	const [text] = await once(program.stdout, "data");
	// The address is read from the first thing that the program prints, as it isn't known
	// beforehand.
	const [address] = /http:\S+/.exec(String(text)) ?? [];
	expect((await fetch(String(address))).status).toBe(200);
	program.kill("SIGINT");
	// No exit code but a signal: the interruption itself ended the program.
	expect(await once(program, "exit")).toEqual([null, "SIGINT"]);
});

test("a browser that dies loses half a second of what was typed", async () => {
	const text = "document.activeElement.innerText";
	const first = await opened("killed");
	await first.send("Input.insertText", { text: "// typed" });
	// A second is longer than the half second that may be lost, so the text must be on disk by
	// now.
	await new Promise((resolve) => setTimeout(resolve, 1000));
	// A browser that crashes may never answer properly, so the call isn't awaited and its failure
	// is ignored; closed tells when it is gone.
	first.send("Browser.crash").catch(() => {});
	await first.closed;
	const second = await opened("killed");
	await expect.poll(() => second.value(text)).toContain("// typed");
	second.close();
	await second.closed;
});

test("the server answers only who asks for its own files by its own name", async () => {
	const { server, port } = await Server.start({ folder: "build/page" });
	const status = async (path: string, headers = {}) =>
		(await fetch(`http://127.0.0.1:${port}${path}`, { headers })).status;
	// In the third path the slashes are encoded, which keeps fetch from resolving the dots itself,
	// so the server gets to see them.
	expect([
		await status("/"),
		await status("/none.js"),
		await status("/%2e%2e%2f%2e%2e%2fpackage.json"),
		await status("/~/quit"),
	]).toEqual([200, 404, 404, 403]);
	// The same server and port under another host name, which is enough to be refused.
	const other = await fetch(`http://localhost:${port}/`);
	expect(other.status).toBe(403);
	server.close();
});
