import { posix } from "node:path";
import * as Rorid from "../core/cli/rorid.ts";
import type * as Run from "../core/cli/run.ts";
import * as Failure from "../core/dataStructures/failure.ts";

/** A user at a terminal who answers questions, and a directory with these files. */
export function terminal(
	files: { readonly [name: string]: string },
	{
		answers = [] as readonly string[],
		patience = Number.POSITIVE_INFINITY,
		/** Files with this in their names can be opened, but not written. */
		full = undefined as string | undefined,
	} = {},
) {
	const disk = new Map(Object.entries(files));
	/** The progress is that of the latest look, for a few widths. */
	const screen = { text: "", errors: "", progress: [] as string[] };
	const to_answer = [...answers];
	let pauses = 0;
	const read_file = (name: string): string => {
		const text = disk.get(name);
		if (text === undefined) throw new Failure.Failure(`no ${name}`);
		return text;
	};
	const refuse_if_full = (name: string): void => {
		if (full !== undefined && name.includes(full))
			throw new Failure.Failure(`${name} can't be written`);
	};
	const host: Run.terminal = {
		read_file,
		read_chunks: (name) => read_file(name).match(/[\s\S]{1,1000}/g) ?? [],
		print: (text) => {
			screen.text += text;
		},
		print_error: (text) => {
			screen.errors += text;
		},
		kind_of: (name) => {
			if (disk.has(name)) return "file";
			const is_parent = [...disk.keys()].some((f) => f.startsWith(`${name}/`));
			return is_parent ? "directory" : undefined;
		},
		real_name: (name) => posix.resolve("/home", name),
		make_directory: () => {},
		create_file: (name, may_overwrite) => {
			if (disk.has(name) && !may_overwrite) return undefined;
			disk.set(name, "");
			let text = "";
			// What was never flushed is lost.
			const flush = (): void => {
				disk.set(name, text);
			};
			const write = (more: string): void => {
				refuse_if_full(name);
				text += more;
			};
			return { write, flush, close: flush };
		},
		write_file: (name, may_overwrite, write) => {
			if (disk.has(name) && !may_overwrite) return false;
			let text = "";
			write((more) => {
				text += more;
			});
			refuse_if_full(name);
			disk.set(name, text);
			return true;
		},
		read_line: async (question) => {
			screen.errors += question;
			return to_answer.shift();
		},
		pause: async () => ++pauses > patience,
		show_progress: (line) => {
			screen.progress = [20, 40, 80].map(line);
		},
	};
	/** Types the words behind the name of a program. */
	const start = async (
		command: typeof Rorid.command,
		line: string,
	): Promise<number> => {
		screen.text = "";
		screen.errors = "";
		pauses = 0;
		try {
			await command(host, line.split(" "));
			return 0;
		} catch (error) {
			if (error instanceof Failure.Exit) return error.status;
			throw error;
		}
	};
	/** What follows `npm run simulate --`. */
	const simulate = (line: string) => start(Rorid.command, line);
	/** The rows of a plot, the header first. */
	const table = (name = "data.csv"): string[][] =>
		read_file(name)
			.trimEnd()
			.split("\n")
			.map((row) => row.split(","));
	return { host, disk, screen, start, simulate, table };
}
