/** `npm run simulate -- MODEL...`: the simulator in a terminal. */
import * as fs from "node:fs";
import { resolve } from "node:path";
import * as readline from "node:readline";
import * as Rorid from "../core/cli/rorid.ts";
import type * as Run from "../core/cli/run.ts";
import * as Failure from "../core/dataStructures/failure.ts";
import type * as Host from "../core/dataStructures/host.ts";

/** npm starts programs in the project; names mean files where the user is. */
const here = process.env.INIT_CWD ?? process.cwd();
const path = (name: string): string => resolve(here, name);

/** The system's refusals say which file they are about. */
function asking<T>(what: string, ask: () => T): T {
	try {
		return ask();
	} catch (error) {
		throw new Failure.Failure(`${what}. ${(error as Error).message}`);
	}
}

const chunk_length = 1 << 16;

/** Text waits until there is enough of it, or for a second. */
function channel(name: string, file: number): Host.channel {
	let text = "";
	let written = performance.now();
	const flush = (): void => {
		asking(`${name} can't be written`, () => fs.writeFileSync(file, text));
		text = "";
		written = performance.now();
	};
	return {
		write: (more) => {
			text += more;
			if (text.length > chunk_length || performance.now() - written > 1000)
				flush();
		},
		close: () => {
			flush();
			fs.closeSync(file);
		},
	};
}

function* read_chunks(name: string): Generator<string> {
	const file = asking(`${name} can't be read`, () =>
		fs.openSync(path(name), "r"),
	);
	const decoder = new TextDecoder();
	const bytes = new Uint8Array(chunk_length);
	try {
		for (;;) {
			const length = fs.readSync(file, bytes, 0, bytes.length, null);
			if (length === 0) return;
			yield decoder.decode(bytes.subarray(0, length), { stream: true });
		}
	} finally {
		fs.closeSync(file);
	}
}

let is_interrupted = false;
let interrupted_at = Number.NEGATIVE_INFINITY;
let stop_waiting = (): void => {};

/** A second Ctrl-C ends a program that hasn't noticed the first one. */
process.on("SIGINT", () => {
	// What the terminal sends to all, npm may hand on once more.
	if (performance.now() - interrupted_at < 500) return;
	interrupted_at = performance.now();
	if (is_interrupted) process.exit(130);
	is_interrupted = true;
	stop_waiting();
});

let typed: readline.Interface | undefined;
let typed_lines: AsyncIterator<string> | undefined;

/** Ctrl-C ends the waiting. */
function read_line(): Promise<string | undefined> {
	typed ??= readline.createInterface({ input: process.stdin });
	typed_lines ??= typed[Symbol.asyncIterator]();
	const line = typed_lines.next().then(({ value }) => value);
	const interruption = new Promise<undefined>((resolve) => {
		stop_waiting = () => resolve(undefined);
	});
	return Promise.race([line, interruption]);
}

const { stderr, stdout } = process;
/** Who reads along may leave early (`| head`): the files are written all the same. */
for (const stream of [stderr, stdout]) stream.on("error", () => {});

let has_progress = false;
function clear_progress(): void {
	if (has_progress) stderr.write("\r\x1b[K");
	has_progress = false;
}

const terminal: Run.terminal = {
	read_file: (name) =>
		asking(`${name} can't be read`, () => fs.readFileSync(path(name), "utf8")),
	read_chunks,
	print: (text) => {
		clear_progress();
		stdout.write(text);
	},
	print_error: (text) => {
		clear_progress();
		stderr.write(text);
	},
	kind_of: (name) => {
		try {
			return fs.statSync(path(name)).isDirectory() ? "directory" : "file";
		} catch {
			return undefined;
		}
	},
	make_directory: (name) =>
		asking(`${name} can't be made`, () => {
			fs.mkdirSync(path(name), { recursive: true });
		}),
	create_file: (name, may_overwrite) =>
		asking(`${name} can't be written`, () => {
			try {
				const file = fs.openSync(path(name), may_overwrite ? "w" : "wx");
				return channel(name, file);
			} catch (error) {
				if ((error as NodeJS.ErrnoException).code === "EEXIST")
					return undefined;
				throw error;
			}
		}),
	read_line,
	pause: () =>
		new Promise((resolve) =>
			setImmediate(() => {
				resolve(is_interrupted);
				is_interrupted = false;
			}),
		),
	show_progress: stderr.isTTY
		? (line) => {
				// A line that fills the last column would begin another one.
				const columns = (stderr.columns || 80) - 1;
				stderr.write(`\r${line(columns).slice(0, columns)}\x1b[K`);
				has_progress = true;
			}
		: undefined,
};

try {
	await Rorid.command(terminal, process.argv.slice(2));
} catch (error) {
	if (!(error instanceof Failure.Exit)) throw error;
	process.exitCode = error.status;
} finally {
	// Nothing more is waited for.
	typed?.close();
}
