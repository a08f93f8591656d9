/*
 * Types command lines into a shell and checks what the built programs leave behind: exit status,
 * both outputs and files. Each test gets a temporary directory from `desk`, and its `type` starts
 * one line there and answers once the process is over. Where a test needs an interruption,
 * `is_time` is asked again and again, often about the size of a file, until the signals go out.
 * The programs come from `build`, so a test sees the state of the last build, not of the sources.
 */
import { spawn } from "node:child_process";
import * as fs from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import * as Models from "./models.ts";

/** A directory of one's own, where somebody types. */
function desk(files: { readonly [name: string]: string } = {}) {
	const here = fs.mkdtempSync(join(tmpdir(), "duvov-"));
	onTestFinished(() => fs.rmSync(here, { recursive: true }));
	const file = (name: string) => join(here, name);
	const all = { "binding.duvov": Models.binding, ...files };
	for (const [name, text] of Object.entries(all))
		fs.writeFileSync(file(name), text);

	/** Once it is time, the program gets the signals. */
	const type = async (
		line: string,
		{
			signals = [] as readonly NodeJS.Signals[],
			is_time = (_text: string): boolean => true,
			env = {} as NodeJS.ProcessEnv,
		} = {},
	) => {
		// Only the first name with a space after it is replaced, as the pattern isn't global:
		// `exec simulate binding.duvov` becomes `exec`, the path of node and the one of
		// `build/simulate.js`. Both are absolute, since the shell starts in the desk and not in
		// the project.
		const command = line.replace(
			/(simulate|analyse)(?= )/,
			(name) => `"${process.execPath}" "${resolve(`build/${name}.js`)}"`,
		);
		// A signal goes to this shell process. With `exec` in the line the program takes the place
		// of the shell and gets the signal itself; lines with a pipe, or with several commands,
		// can't rely on that.
		const program = spawn("sh", ["-c", command], {
			cwd: here,
			env: { ...process.env, ...env },
		});
		let text = "";
		let errors = "";
		program.stdout.on("data", (more) => {
			text += more;
		});
		program.stderr.on("data", (more) => {
			errors += more;
		});
		// Asks ten times a second and stops asking before it sends, so the signals go out once,
		// one right after the other.
		const watch = setInterval(() => {
			if (signals.length === 0 || !is_time(text)) return;
			clearInterval(watch);
			for (const signal of signals) program.kill(signal);
		}, 100);
		onTestFinished(() => {
			program.kill("SIGKILL");
		});
		// `close` comes after the exit and after the end of both outputs, so `text` and `errors`
		// are complete. The status is null if a signal has killed the program.
		const status = await new Promise((resolve) => program.on("close", resolve));
		clearInterval(watch);
		return { status, text, errors };
	};
	return {
		here,
		type,
		read: (name: string) => fs.readFileSync(file(name), "utf8"),
		// Zero for a missing file, so that a condition can ask before the program has made it;
		// `read` would throw.
		size: (name: string) =>
			fs.statSync(file(name), { throwIfNoEntry: false })?.size ?? 0,
		list: () => fs.readdirSync(here),
		remove: (name: string) => fs.rmSync(file(name), { recursive: true }),
		link: (name: string, place: string) => fs.symlinkSync(place, file(name)),
	};
}

/** A table without a row that was cut off. */
const whole = /^time,AB,freeA\n(\d+,\d+,\d+\n)+$/;

// Interruptions

test.each([
	// With some shells npm hands on an interruption that has come already.
	[["SIGINT", "SIGINT"], "data.csv"],
	[["SIGTERM"], "data.csv"],
	[["SIGHUP"], "plot.svg"],
] as const)(
	"after %j a run leaves its files in order",
	async (signals, plot) => {
		const { type, read, size } = desk();
		const { status, text } = await type(
			`exec simulate binding.duvov -o ${plot}`,
			{
				signals,
				is_time: () => size(plot) > 1000,
			},
		);
		expect(status).toBe(0);
		expect(text).toContain("The run was interrupted at time");
		expect(text).toContain(`The plot is in ${plot}.`);
		expect(text).not.toContain("\r");
		expect(read(plot)).toMatch(plot === "data.csv" ? whole : /<\/svg>\n$/);
		expect(read("inputs.duvov")).toMatch(/do \$STOP; \/\/ after event \d+\n$/);
	},
);

test("a run that is killed has written what it had", async () => {
	const { type, read, size, list } = desk({ "old.svg": "old" });
	await type("exec simulate binding.duvov", {
		signals: ["SIGKILL"],
		is_time: () => size("data.csv") > 1000,
	});
	expect(read("data.csv")).toMatch(whole);
	const inputs = read("inputs.duvov");
	expect(inputs).toContain('%def: "seed"');
	await type("exec simulate binding.duvov -o old.svg -mode batch", {
		signals: ["SIGKILL"],
		is_time: () => read("inputs.duvov") !== inputs,
	});
	expect(read("old.svg")).toBe("old");
	// The model, old.svg, data.csv and inputs.duvov: a fifth would be something half done that the
	// kill has left.
	expect(list()).toHaveLength(4);
});

test("Ctrl-C ends a program that is busy with a model, or waits for commands", async () => {
	const states = Array.from({ length: 50_000 }, (_, i) => `s${i}`).join(" ");
	const { type, size } = desk({
		large: `%agent: A(x{${states}}) A(x{s0/s1}) @ 1`,
	});
	const busy = await type("exec simulate large", {
		signals: ["SIGINT"],
		is_time: (text) => text.includes("done"),
	});
	expect(busy.text).not.toContain("The run");
	const waiting = await type("exec simulate binding.duvov -mode interactive", {
		signals: ["SIGINT"],
		is_time: () => size("data.csv") > 0,
	});
	expect(waiting.status).toBe(0);
	expect(waiting.text).toContain("The run was interrupted at time 0.");
});

// Files

test("a full disk costs no row that is written, and is no success", async () => {
	const { type, read, size } = desk();
	// The shell counts blocks, of 512 bytes by POSIX, which makes room for about 10,000 bytes. The
	// table must get past 5000 and still end with a whole row.
	const line = "ulimit -f 20; simulate binding.duvov -l 10000";
	const { status, text, errors } = await type(line);
	expect(status).toBe(2);
	expect(errors).toContain("Warning: data.csv can't be written");
	expect(text).not.toContain("The plot");
	expect(size("data.csv")).toBeGreaterThan(5000);
	expect(read("data.csv")).toMatch(whole);
});

test("files that somebody takes away are missed", async () => {
	const { type, remove, size } = desk();
	let is_removed = false;
	const { status, text, errors } = await type(
		"exec simulate binding.duvov -d out",
		{
			signals: ["SIGINT"],
			is_time: () => {
				// The first look that finds rows takes the directory away, and the next one, a
				// tenth of a second later, lets the signal go. In between the program runs on
				// without its files.
				if (is_removed) return true;
				if (size("out/data.csv") > 0) {
					remove("out");
					is_removed = true;
				}
				return false;
			},
		},
	);
	expect(status).toBe(2);
	expect(errors).toContain("out/data.csv is lost");
	expect(text).not.toContain("The plot");
	expect(size("out/inputs.duvov")).toBeGreaterThan(0);
});

test("of two runs in one directory, none writes into the files of the other", async () => {
	const { type, read, size } = desk();
	let is_time = false;
	const first = type("exec simulate binding.duvov -mode batch", {
		signals: ["SIGINT"],
		is_time: () => is_time,
	});
	await expect.poll(() => size("data.csv")).not.toBe(0);
	const line = "simulate binding.duvov -l 5 -p 1 -mode batch";
	expect((await type(line)).status).toBe(0);
	is_time = true;
	expect((await first).errors).toContain("data.csv is lost");
	// The header, the rows for times 0 to 5 and the empty string after the last line break make 8.
	// Rows of the first run would make it more.
	expect(read("data.csv").split("\n")).toHaveLength(8);
});

test("no link leads a model out of the output directory", async () => {
	const { type, link, list } = desk({
		model: '%agent: A() %mod: do $PRINT "x" > "out/x";',
	});
	link("out", "..");
	const { status, errors } = await type("simulate model -d .");
	expect(status).toBe(3);
	expect(errors).toContain('"out/x" leads out of the output directory');
	expect(list()).not.toContain("inputs.duvov");
});

// What others do with the program

test("a table on the standard output is alone there, and ends with its reader", async () => {
	const { type, read } = desk();
	const line = "simulate binding.duvov -l 3 -p 1 -o /dev/stdout";
	expect((await type(`${line} | cat`)).text).toMatch(whole);
	await type(`echo time,AB,freeA > all.csv; ${line} | tail -n +2 >> all.csv`);
	expect(read("all.csv")).toMatch(whole);
	// `head` leaves after two lines, and the program has to end by itself then, as nobody sends a
	// signal.
	const { text } = await type(
		"simulate binding.duvov -o /dev/stdout 2> words | head -n 2",
	);
	expect(text).toBe("time,AB,freeA\n0,0,100\n");
	expect(read("words")).toContain("The run was interrupted");
});

test("a graph on the standard output is alone there, too", async () => {
	const { type, list } = desk({ "a b.duvov": Models.catalyst });
	const line =
		"analyse 'a b.duvov' -format dot -d 'c d' --output-contact-map /dev/stdout";
	const { status, text, errors } = await type(`${line} | cat`);
	expect(status).toBe(0);
	expect(text).toMatch(/^# This .*\ngraph contact_map \{.*\}\n$/s);
	expect(errors).toContain("c d/influence.dot has the influence map.");
	expect(list()).toEqual(["a b.duvov", "binding.duvov", "c d"]);
});

test("a run whose words nobody reads leaves its files", async () => {
	const { type, read } = desk();
	await type("simulate binding.duvov -l 3 -p 1 | true");
	expect(read("data.csv").split("\n")).toHaveLength(6);
});

test("names mean files where the user is, whoever has started the program", async () => {
	const { here, type, list } = desk();
	// npm starts a script in the project and keeps the user's directory in `INIT_CWD`. It counts
	// only if `npm_package_json` names this project; with another package's, as below, the working
	// directory does.
	const ours = { npm_package_json: resolve("package.json"), INIT_CWD: here };
	const line = "simulate binding.duvov -l 1 -mode batch";
	await type(`cd "${resolve()}" && ${line} -o ours.csv`, { env: ours });
	const others = { npm_package_json: "/package.json", INIT_CWD: "/" };
	await type(`${line} -o others.csv`, { env: others });
	expect(list()).toEqual(expect.arrayContaining(["ours.csv", "others.csv"]));

	// As if somebody had left out the `--`: npm takes `-l 1 -seed 7` for its own options, sets
	// them to true and hands on just the numbers.
	const env = { ...ours, npm_config_long: "true", npm_config_seed: "true" };
	const { status, errors } = await type(
		`cd "${resolve()}" && simulate binding.duvov 1 7`,
		{ env },
	);
	expect(status).toBe(2);
	expect(errors).toMatch(/^npm has kept -l and -seed for itself.* "--"/);
	const flow = "--compute-ODE-flow-of-information";
	const kept = await type(`cd "${resolve()}" && analyse binding.duvov`, {
		env: { ...ours, npm_config_compute_ode_flow_of_information: "true" },
	});
	expect(kept.errors).toContain(`npm has kept ${flow} for itself`);
});
