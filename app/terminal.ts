/** The terminal in which somebody has started a program. */
import { once } from "node:events";
import * as fs from "node:fs";
import { dirname, join } from "node:path";
import * as readline from "node:readline";
import { isatty } from "node:tty";
import { fileURLToPath } from "node:url";
import type * as Run from "../core/cli/run.ts";
import * as Failure from "../core/dataStructures/failure.ts";
import * as Files from "./files.ts";

const { env, stderr, stdin, stdout } = process;

// Where the program is, and who has started it

const program = fileURLToPath(import.meta.url);
const project = join(program, "../..");

const is_project = (directory: string): boolean =>
	fs.existsSync(directory) &&
	fs.realpathSync(directory) === fs.realpathSync(project);

/** What npm says may be meant for another program, which has started this one. */
const is_by_npm =
	is_project(process.cwd()) && is_project(dirname(env.npm_package_json ?? ""));

/** npm starts programs in their project; names mean files where the user is. */
const here = (is_by_npm && env.INIT_CWD) || process.cwd();

/** Without "--", npm takes options for its own. What -l and -p mean to it has long names. */
const kept_by_npm = is_by_npm
	? Object.keys(env)
			.filter((name) => name.startsWith("npm_config_"))
			.map((name) => name.slice("npm_config_".length).replaceAll("_", "-"))
			.map((name) => ({ long: "l", parseable: "p" })[name] ?? name)
	: [];

function is_outdated(): boolean {
	const built = fs.statSync(program).mtimeMs;
	return ["core", "app"]
		.map((folder) => join(project, folder))
		.filter((folder) => fs.existsSync(folder))
		.some((folder) =>
			fs
				.readdirSync(folder, { recursive: true, encoding: "utf8" })
				.some(
					(name) =>
						name.endsWith(".ts") &&
						fs.statSync(join(folder, name)).mtimeMs > built,
				),
		);
}

// Interruptions

let is_interrupted = false;
let interrupted_at = Number.NEGATIVE_INFINITY;
/** Whether nobody is there any more who could say how to go on. */
let is_alone = false;
let stop_waiting = (): void => {};

/** Nothing if an interruption comes first. */
const unless_interrupted = <T>(what: Promise<T>): Promise<T | undefined> =>
	Promise.race([
		what.catch(() => undefined),
		new Promise<undefined>((resolve) => {
			stop_waiting = () => resolve(undefined);
		}),
	]);

/** A second Ctrl-C ends a program that hasn't noticed the first one. */
function interrupt(signal: NodeJS.Signals): void {
	is_alone ||= signal !== "SIGINT";
	// What the terminal sends to all, npm may hand on once more.
	const is_echo = performance.now() - interrupted_at < 500;
	if (!is_echo || is_alone) stop_waiting();
	if (is_echo) return;
	interrupted_at = performance.now();
	if (is_interrupted) process.exit(130);
	is_interrupted = true;
}

// What is on the screen

/** Those of the standard streams that lead to one. */
const terminals = [0, 1, 2].filter(isatty);

/** Who reads along may leave early (`| head`): the files are written all the same. */
for (const stream of [stderr, stdout]) stream.on("error", () => {});

let has_progress = false;
function clear_progress(): void {
	if (has_progress) stderr.write("\r\x1b[K");
	has_progress = false;
}

// What is typed

type keyboard = {
	readonly line_editor: readline.Interface;
	readonly lines: AsyncIterator<string>;
	is_open: boolean;
};

let keyboard: keyboard | undefined;

function open_keyboard(): keyboard {
	const is_terminal = stdin.isTTY && stderr.isTTY;
	const line_editor = readline.createInterface({
		input: stdin,
		output: stderr,
		terminal: is_terminal,
	});
	const lines = line_editor[Symbol.asyncIterator]();
	const opened: keyboard = { line_editor, lines, is_open: true };
	line_editor.on("close", () => {
		opened.is_open = false;
	});
	// While a line is edited, Ctrl-C is a key like others.
	line_editor.on("SIGINT", () => {
		stderr.write("\n");
		process.kill(process.pid, "SIGINT");
	});
	stdin.on("error", () => {});
	return opened;
}

async function read_line(question: string): Promise<string | undefined> {
	clear_progress();
	if (is_alone) return undefined;
	keyboard ??= open_keyboard();
	const { line_editor, lines, is_open } = keyboard;
	if (is_open) {
		if (line_editor.terminal) stdin.setRawMode(true);
		line_editor.setPrompt(question);
		line_editor.prompt();
	} else stderr.write(question);
	const line = await unless_interrupted(lines.next());
	if (line_editor.terminal && keyboard.is_open && !is_alone) {
		line_editor.pause();
		stdin.setRawMode(false);
	}
	return line?.value;
}

const terminal: Run.terminal = {
	...Files.make(here, () => {
		is_interrupted = is_alone = true;
	}),
	print: (text) => {
		clear_progress();
		stdout.write(text);
	},
	print_error: (text) => {
		clear_progress();
		stderr.write(text);
	},
	read_line,
	pause: async () => {
		if (process.listenerCount("SIGINT") === 0)
			for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const)
				process.on(signal, interrupt);
		// Who reads along may be slower than the run.
		if (stdout.writableNeedDrain)
			await unless_interrupted(once(stdout, "drain"));
		await new Promise((resolve) => setImmediate(resolve));
		const wants_end = is_interrupted;
		is_interrupted = false;
		return wants_end;
	},
	show_progress: stderr.isTTY
		? (line) => {
				// A line that fills the last column would begin another one.
				const columns = (stderr.columns || 80) - 1;
				stderr.write(`\r${line(columns).slice(0, columns)}\x1b[K`);
				has_progress = true;
			}
		: undefined,
};

/** Does what the words behind the name of the program say. */
export async function start(
	command: (
		terminal: Run.terminal,
		words: readonly string[],
		kept_by_npm: readonly string[],
	) => Promise<void>,
): Promise<void> {
	if (is_outdated())
		terminal.print_error(
			'The sources are newer than this program. "npm run build" makes it anew.\n',
		);
	try {
		await command(terminal, process.argv.slice(2), kept_by_npm);
	} catch (error) {
		if (!(error instanceof Failure.Exit)) throw error;
		process.exitCode = error.status;
	} finally {
		// Nothing more is waited for.
		keyboard?.line_editor.close();
		// Node.js breaks down when it can't leave a terminal as it has found it.
		if (terminals.some((stream) => !isatty(stream))) {
			process.removeAllListeners("SIGHUP");
			process.kill(process.pid, "SIGHUP");
		}
	}
}
