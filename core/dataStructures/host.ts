/**
 * What the program asks of the place that it runs in, be it a terminal, a page or a
 * worker.
 */
import type * as Json from "./json.ts";

export type t = {
	/** The whole text of a file. */
	readonly read_file: (name: string) => string;
	readonly print: (text: string) => void;
	readonly print_error: (text: string) => void;
};

/** A file that is being written. */
export type channel = {
	readonly write: Json.sink;
	readonly close: () => void;
};

/**
 * A place with directories that files can be written to. What the system refuses
 * is a `Failure`.
 */
export type with_files = t & {
	/** The text of a file piece by piece. */
	readonly read_chunks: (name: string) => Iterable<string>;
	readonly kind_of: (name: string) => "file" | "directory" | undefined;
	/** Makes the directory and those that it stands in. */
	readonly make_directory: (name: string) => void;
	/** Opens a new file, or one that is there if that may be overwritten. */
	readonly create_file: (
		name: string,
		may_overwrite: boolean,
	) => channel | undefined;
	/**
	 * What the user types, up to the end of the line; `undefined` if nobody does, or if
	 * the user wants an end.
	 */
	readonly read_line: () => Promise<string | undefined>;
};
