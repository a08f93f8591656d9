/** Where the tools write: names, directories and the question before a file is lost. */
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import type * as Json from "../dataStructures/json.ts";
import * as Tools from "../dataStructures/tools.ts";
import * as Model_file from "./model_file.ts";

export type t = {
	readonly host: Host.with_files;
	/** Relative names start here; empty for where the user is. */
	output_directory: string;
	/** Once given, it holds for all files but those that are taken. */
	overwrite_permission: boolean;
	/** The first part of the names of the story compressor's files. */
	story_file: string;
	/** The real names of the files that have been read or written: each has one use. */
	readonly taken: Set<string>;
	/** By name, the number for its next file. */
	readonly numbers: Map<string, number>;
	/** What went wrong with files that are not complete therefore. */
	readonly failures: unknown[];
};

/** The files that have been `read` are left as they are. */
export const create = (host: Host.with_files, read: readonly string[]): t => ({
	host,
	output_directory: "",
	overwrite_permission: false,
	story_file: "stories",
	taken: new Set(read.map(host.real_name)),
	numbers: new Map(),
	failures: [],
});

// Names

const is_absolute = (name: string): boolean =>
	/^([/\\]|[A-Za-z]:[/\\])/.test(name);

export const path = ({ output_directory }: t, name: string): string =>
	output_directory === "" || is_absolute(name)
		? name
		: `${output_directory}/${name}`;

/** Gives the name its ending. An empty name means that there is no file. */
export const with_extension = (name: string, extension: string): string =>
	name === "" || name.endsWith(extension) ? name : name + extension;

/** A name in the same directory as a file. */
export const beside = (file: string, name: string): string =>
	file.replace(/[^/\\]*$/, "") + name;

/**
 * Whether a name leads out of the output directory. Only the user may name other
 * places: models come from other people.
 */
export function leads_out(files: t, name: string): boolean {
	const { host, output_directory } = files;
	const directory = host
		.real_name(output_directory || ".")
		.replace(/[/\\]$/, "");
	const place = host.real_name(path(files, name));
	// What is a drive on one machine is refused on all of them.
	return (
		/^([/\\]|[A-Za-z]:)/.test(name) ||
		!place.startsWith(directory) ||
		!/[/\\]/.test(place.charAt(directory.length))
	);
}

// Directories

const mk_dir_r = ({ host }: t, name: string): void => {
	if (name !== "" && host.kind_of(name) === undefined)
		host.make_directory(name);
};

export function set_dir(files: t, name: string): void {
	if (files.host.kind_of(name) === "file") {
		files.host.print_error(`${name} is a file, no directory\n`);
		throw new Failure.Exit(1);
	}
	mk_dir_r(files, name);
	files.output_directory = name;
}

// Questions

const agreement: ReadonlySet<string> = new Set(["y", "Y", "yes", "YES", "Yes"]);

/** Asks before a file is overwritten. Any answer but yes ends the program. */
async function check_not_exists(files: t, name: string): Promise<void> {
	const { host } = files;
	const file = path(files, name);
	if (name === "" || host.kind_of(file) !== "file") return;
	const answer = await host.read_line(
		`${file} is there already. Overwrite it? (y/N) `,
	);
	if (answer === undefined)
		throw new Failure.Failure(
			'\nWithout an answer nothing is overwritten. With "-mode batch" nothing is asked',
		);
	if (!agreement.has(answer)) throw new Failure.Exit(1);
	files.overwrite_permission = true;
}

export async function check_files_exist(
	files: t,
	batch: boolean,
	names: readonly string[],
): Promise<void> {
	if (batch) files.overwrite_permission = true;
	else for (const name of names) await check_not_exists(files, name);
}

// Files

const parent = (file: string): string => file.replace(/[/\\]?[^/\\]*$/, "");

/** Opens or writes a file, unless it has another use already. */
function take<T>(
	files: t,
	file: string,
	use: (file: string, may_overwrite: boolean) => T | undefined,
): T | undefined {
	const place = files.host.real_name(file);
	if (files.taken.has(place)) return undefined;
	mk_dir_r(files, parent(file));
	const result = use(file, files.overwrite_permission);
	if (result !== undefined) files.taken.add(place);
	return result;
}

/** The file that the user has named, and no other. */
function take_named<T>(
	files: t,
	name: string,
	use: (file: string, may_overwrite: boolean) => T | undefined,
): T {
	const file = path(files, name);
	const is_taken = files.taken.has(files.host.real_name(file));
	const result = take(files, file, use);
	if (result !== undefined) return result;
	throw new Failure.Failure(
		is_taken
			? `${file} can't be written: this run has another use for it`
			: `${file} is there already`,
	);
}

/**
 * A file that wasn't there, unless files may be overwritten. If the plain name is taken,
 * the facultative part is added, and then numbers.
 */
function take_fresh<T>(
	files: t,
	name: string,
	extension: string,
	use: (file: string, may_overwrite: boolean) => T | undefined,
	facultative = "",
): T {
	const base = Tools.chop_suffix_or_extension(path(files, name), extension);
	const names = Tools.possible_names(
		base + extension,
		facultative,
		extension,
		files.numbers,
	);
	for (;;) {
		const result = take(files, names.next().value, use);
		if (result !== undefined) return result;
	}
}

export const open_out_file = (files: t, name: string): Host.channel =>
	take_named(files, name, files.host.create_file);

export const open_out_fresh = (
	files: t,
	name: string,
	extension: string,
): Host.channel => take_fresh(files, name, extension, files.host.create_file);

// Documents

/** Whatever prints a document. */
type print = (sink: Json.sink) => void;

const write =
	({ host }: t, print: print) =>
	(file: string, may_overwrite: boolean): string | undefined =>
		host.write_file(file, may_overwrite, print) ? file : undefined;

export const write_out_file = (files: t, name: string, print: print): string =>
	take_named(files, name, write(files, print));

/** For a document that is written later on: nothing else gets this name. */
export const reserve = (files: t, name: string): string =>
	take_named(files, name, (file) => file);

/** Answers the name of the file. */
export const write_out_fresh = (
	files: t,
	name: string,
	extension: string,
	print: print,
	facultative?: string,
): string =>
	take_fresh(files, name, extension, write(files, print), facultative);

/** Writes a document once more, in the place of what this run has written before. */
export function write_again(files: t, file: string, print: print): void {
	mk_dir_r(files, parent(file));
	files.host.write_file(file, true, print);
}

// Failures

/**
 * Does something to one file. If that fails, the user is told and the others go on.
 * Answers whether it was done.
 */
export function attempt({ host, failures }: t, act: () => void): boolean {
	try {
		act();
		return true;
	} catch (error) {
		failures.push(error);
		const message = Failure.reason(error);
		host.print_error(Model_file.print_warning(host, undefined, message));
		return false;
	}
}

/** A file that is left alone from its first failure on. */
export type output = Host.channel & { readonly is_whole: () => boolean };

export function apart(files: t, { write, flush, close }: Host.channel): output {
	let is_whole = true;
	const go_on = (act: () => void): void => {
		if (is_whole) is_whole = attempt(files, act);
	};
	return {
		write: (text) => go_on(() => write(text)),
		flush: () => go_on(flush),
		close: () => go_on(close),
		is_whole: () => is_whole,
	};
}

// Files of the story compressor

/** Answers the name of the file. */
export function write_story_file(
	files: t,
	parts: readonly string[],
	extension: string,
	print: print,
): string {
	const base = Tools.chop_suffix_or_extension(files.story_file, extension);
	const name = [base, ...parts].join("_") + extension;
	return write_out_fresh(files, name, extension, print);
}

/** For what the story compressor tells about its own work. */
export const open_profiling_file = (files: t): Host.channel =>
	open_out_fresh(files, "profiling", ".txt");
