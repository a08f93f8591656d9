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
	/** Once given, it holds for all files. */
	overwrite_permission: boolean;
	/** The first part of the names of the story compressor's files. */
	story_file: string;
	/** What went wrong with files that are not complete therefore. */
	readonly failures: unknown[];
};

export const create = (host: Host.with_files): t => ({
	host,
	output_directory: "",
	overwrite_permission: false,
	story_file: "stories",
	failures: [],
});

/** The ending of model files. */
export const model_extension = ".duvov";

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
	if (name === "" || host.kind_of(file) === undefined) return;
	host.print_error(`${file} is there already. Overwrite it? (y/N) `);
	const answer = await host.read_line();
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

function create_file(
	files: t,
	name: string,
	may_overwrite: boolean,
): Host.channel | undefined {
	mk_dir_r(files, name.replace(/[/\\]?[^/\\]*$/, ""));
	return files.host.create_file(name, may_overwrite);
}

export function open_out_file(files: t, name: string): Host.channel {
	const channel = create_file(files, path(files, name), true);
	Failure.assert(channel !== undefined, "files may be overwritten here");
	return channel;
}

/**
 * Opens a file that wasn't there, unless files may be overwritten. If the plain name
 * is taken, the facultative part is added, and then numbers.
 */
export function open_out_fresh(
	files: t,
	name: string,
	parts: readonly string[],
	facultative: string,
	extension: string,
): Host.channel {
	const base = Tools.chop_suffix_or_extension(path(files, name), extension);
	let channel: Host.channel | undefined;
	Tools.find_available_name(
		[base, ...parts].join("_") + extension,
		(file) => {
			channel = create_file(files, file, files.overwrite_permission);
			return channel === undefined;
		},
		facultative,
		extension,
	);
	Failure.assert(channel !== undefined, "the name was found by opening it");
	return channel;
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
		const message = error instanceof Error ? error.message : String(error);
		host.print_error(Model_file.print_warning(host, undefined, message));
		return false;
	}
}

/** The same file, which is left alone from its first failure on. */
export function apart(files: t, { write, close }: Host.channel): Host.channel {
	let is_sound = true;
	const go_on = (act: () => void): void => {
		if (is_sound) is_sound = attempt(files, act);
	};
	return {
		write: (text) => go_on(() => write(text)),
		close: () => go_on(close),
	};
}

// Files of the story compressor

export function write_story_file(
	files: t,
	parts: readonly string[],
	extension: string,
	print: (sink: Json.sink) => void,
): void {
	const channel = open_out_fresh(files, files.story_file, parts, "", extension);
	print(channel.write);
	channel.close();
}

/** For what the story compressor tells about its own work. */
export const open_profiling_file = (files: t): Host.channel =>
	open_out_file(files, "profiling.txt");
