/** The files of this machine, for the programs that people start. */
import * as fs from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import * as Failure from "../core/dataStructures/failure.ts";
import * as Host from "../core/dataStructures/host.ts";
import type * as Json from "../core/dataStructures/json.ts";

type t = Omit<Host.with_files, "print" | "print_error" | "read_line">;

/** At the end of the name of a file that is going to take the place of another one. */
const new_version = `.${process.pid}~`;

/** The system's refusals say which file they are about. */
function asking<T>(what: string, ask: () => T): T {
	try {
		return ask();
	} catch (error) {
		if (error instanceof Failure.Failure) throw error;
		const reason = (error as Error).message.replaceAll(new_version, "");
		throw new Failure.Failure(`${what}. ${reason}`);
	}
}

const is = (error: unknown, code: string): boolean =>
	(error as NodeJS.ErrnoException).code === code;

const chunk_length = 1 << 16;

/** Text waits until there is enough of it. */
function waiting(write: (bytes: Buffer) => void, close: () => void) {
	let text = "";
	const flush = (): void => {
		if (text === "") return;
		const bytes = Buffer.from(text);
		text = "";
		write(bytes);
	};
	return {
		write: (more: string): void => {
			text += more;
			if (text.length > chunk_length) flush();
		},
		flush,
		close: (): void => {
			try {
				flush();
			} finally {
				close();
			}
		},
	};
}

/**
 * Of what can't be written whole, the last line goes: half of it looks like another one.
 * A stream has no `place`.
 */
function channel(
	name: string,
	file: number,
	place: string | undefined,
): Host.channel {
	let length = 0;
	let whole_lines = 0;
	return waiting(
		(bytes) =>
			asking(`${name} can't be written`, () => {
				try {
					for (let rest = bytes; rest.length > 0; ) {
						const written = fs.writeSync(file, rest);
						const end = rest.subarray(0, written).lastIndexOf("\n") + 1;
						if (end > 0) whole_lines = length + end;
						length += written;
						rest = rest.subarray(written);
					}
				} catch (error) {
					if (place !== undefined) fs.ftruncateSync(file, whole_lines);
					throw error;
				}
			}),
		() => {
			const { nlink } = fs.fstatSync(file);
			fs.closeSync(file);
			if (place !== undefined && (nlink === 0 || !fs.existsSync(place)))
				throw new Failure.Failure(
					`${name} is lost: somebody has moved, deleted or replaced it`,
				);
		},
	);
}

function print_to(
	{ write, close }: Host.channel,
	print: (sink: Json.sink) => void,
): void {
	try {
		print(write);
	} finally {
		close();
	}
}

/** Answers false if another file has come to this place. */
function put(document: string, place: string, may_overwrite: boolean): boolean {
	if (!may_overwrite)
		try {
			fs.linkSync(document, place);
			return true;
		} catch (error) {
			if (is(error, "EEXIST")) return false;
			// Not all file systems have links.
		}
	fs.renameSync(document, place);
	return true;
}

/** `stop` is called when nobody reads it any more. */
function standard_output(stop: () => void): Host.channel {
	const { stdout } = process;
	stdout.on("error", stop);
	const is_file = fs.fstatSync(stdout.fd).isFile();
	return waiting(
		(bytes) => {
			if (!is_file) stdout.write(bytes);
			else
				asking("The standard output can't be written", () =>
					fs.writeFileSync(stdout.fd, bytes),
				);
		},
		() => {},
	);
}

/** Names mean files `here`. */
export function make(here: string, stop: () => void): t {
	const path = (name: string): string => resolve(here, name);

	const real_name = (name: string): string => {
		const full = path(name);
		try {
			return fs.realpathSync.native(full);
		} catch {
			const parent = dirname(full);
			return parent === full ? full : join(real_name(parent), basename(full));
		}
	};

	const kind_of: t["kind_of"] = (name) => {
		if (name === Host.standard_output) return "stream";
		const found = fs.statSync(path(name), { throwIfNoEntry: false });
		if (found?.isDirectory()) return "directory";
		return found && (found.isFile() ? "file" : "stream");
	};

	/** The others can be opened, or not, but not replaced. */
	const may_be_file = (name: string): boolean =>
		["file", undefined].includes(kind_of(name));

	/** Where a file is written that will take this place. */
	const beside = (place: string): string => {
		// A directory may be writable when a file in it is protected.
		if (fs.existsSync(place)) fs.accessSync(place, fs.constants.W_OK);
		return place + new_version;
	};

	/** Whoever still writes to an older file doesn't get in the way of the new one. */
	const open = (place: string, may_overwrite: boolean): number | undefined => {
		try {
			return fs.openSync(place, "wx");
		} catch (error) {
			if (!is(error, "EEXIST")) throw error;
			if (!may_overwrite) return undefined;
			const name = beside(place);
			const file = fs.openSync(name, "w");
			fs.renameSync(name, place);
			return file;
		}
	};

	const create_file: t["create_file"] = (name, may_overwrite) => {
		if (name === Host.standard_output) return standard_output(stop);
		return asking(`${name} can't be written`, () => {
			if (!may_be_file(name))
				return channel(name, fs.openSync(path(name), "w"), undefined);
			const place = real_name(name);
			const file = open(place, may_overwrite);
			return file === undefined ? file : channel(name, file, place);
		});
	};

	return {
		read_file: (name) =>
			asking(`${name} can't be read`, () =>
				fs.readFileSync(path(name), "utf8"),
			),
		read_chunks: function* (name) {
			const reading = `${name} can't be read`;
			const file = asking(reading, () => fs.openSync(path(name), "r"));
			const decoder = new TextDecoder();
			const bytes = new Uint8Array(chunk_length);
			try {
				for (;;) {
					const length = asking(reading, () => fs.readSync(file, bytes));
					if (length === 0) return;
					yield decoder.decode(bytes.subarray(0, length), { stream: true });
				}
			} finally {
				fs.closeSync(file);
			}
		},
		kind_of,
		real_name,
		make_directory: (name) =>
			asking(`${name} can't be made`, () => {
				fs.mkdirSync(path(name), { recursive: true });
			}),
		create_file,
		write_file: (name, may_overwrite, write) =>
			asking(`${name} can't be written`, () => {
				if (!may_be_file(name)) {
					const stream = create_file(name, true);
					if (stream !== undefined) print_to(stream, write);
					return true;
				}
				const place = real_name(name);
				if (!may_overwrite && fs.existsSync(place)) return false;
				const document = beside(place);
				try {
					const file = fs.openSync(document, "w");
					print_to(channel(name, file, document), write);
					return put(document, place, may_overwrite);
				} finally {
					fs.rmSync(document, { force: true });
				}
			}),
	};
}
