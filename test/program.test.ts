import { spawn } from "node:child_process";
import {
	existsSync,
	mkdtempSync,
	readFileSync,
	rmSync,
	writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import * as Models from "./models.ts";

/** A user in a directory of their own, who may grow impatient once a file is there. */
async function simulate(
	words: string,
	{
		interrupted_at = undefined as string | undefined,
		/** With some shells npm hands on an interruption that has come already. */
		is_echoed = false,
		is_read = true,
	} = {},
) {
	const here = mkdtempSync(join(tmpdir(), "duvov-"));
	onTestFinished(() => rmSync(here, { recursive: true }));
	const file = (name: string) => join(here, name);
	writeFileSync(file("binding.duvov"), Models.binding);
	const program = spawn(
		process.execPath,
		["build/simulate.js", ...words.split(" ")],
		{ env: { ...process.env, INIT_CWD: here } },
	);
	if (!is_read) program.stdout.destroy();
	let text = "";
	program.stdout.on("data", (more) => {
		text += more;
	});
	program.stderr.on("data", (more) => {
		text += more;
	});
	const watch = setInterval(() => {
		if (interrupted_at === undefined || !existsSync(file(interrupted_at)))
			return;
		program.kill("SIGINT");
		if (is_echoed) setTimeout(() => program.kill("SIGINT"), 1);
	}, 500);
	const status = await new Promise((resolve) => program.on("close", resolve));
	clearInterval(watch);
	return {
		status,
		text,
		read: (name: string) => readFileSync(file(name), "utf8"),
	};
}

test("files are where the user is", async () => {
	const { status, read } = await simulate("binding.duvov -l 3 -p 1 -d a/b");
	expect(status).toBe(0);
	expect(read("a/b/data.csv").split("\n")).toHaveLength(6);
	expect(read("a/b/inputs.duvov")).toContain('%def: "seed"');
});

test("a run whose words nobody reads leaves its files", async () => {
	const { status, read } = await simulate("binding.duvov -l 3 -p 1", {
		is_read: false,
	});
	expect(status).toBe(0);
	expect(read("data.csv").split("\n")).toHaveLength(6);
});

test("Ctrl-C ends a run in order", async () => {
	const { status, text, read } = await simulate("binding.duvov", {
		interrupted_at: "data.csv",
		is_echoed: true,
	});
	expect(status).toBe(0);
	expect(text).toContain("The run was interrupted at time");
	expect(text).not.toContain("\r");
	const rows = read("data.csv").trimEnd().split("\n");
	expect(rows.at(-1)?.split(",")).toHaveLength(3);
	expect(rows.length).toBeGreaterThan(2);
});

test("Ctrl-C ends a run that waits for commands", async () => {
	const { status, text } = await simulate("binding.duvov -mode interactive", {
		interrupted_at: "inputs.duvov",
	});
	expect(status).toBe(0);
	expect(text).toContain("The run was interrupted at time 0.");
});

test("a file that isn't there is named", async () => {
	const { status, text } = await simulate("unbinding.duvov");
	expect(status).toBe(2);
	expect(text).toContain("unbinding.duvov can't be read");
});
