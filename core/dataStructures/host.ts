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

/** A file that grows: what is written may wait until it is flushed or closed. */
export type channel = {
	readonly write: Json.sink;
	readonly flush: () => void;
	readonly close: () => void;
};

/** The name of the standard output, for whoever wants a file there. */
export const standard_output = "/dev/stdout";

/**
 * A place with directories that files can be written to. What the system refuses
 * is a `Failure`.
 */
export type with_files = t & {
	/** The text of a file piece by piece. */
	readonly read_chunks: (name: string) => Iterable<string>;
	/** A stream has a name like a file, but keeps nothing. */
	readonly kind_of: (
		name: string,
	) => "file" | "directory" | "stream" | undefined;
	/** The whole name, with all links followed: it tells whether two names mean one file. */
	readonly real_name: (name: string) => string;
	/** Makes the directory and those that it stands in. */
	readonly make_directory: (name: string) => void;
	/** Opens a new file, which takes the place of one that is there if it may. */
	readonly create_file: (
		name: string,
		may_overwrite: boolean,
	) => channel | undefined;
	/**
	 * Writes a document whole: until it is complete, the place is empty or has the older
	 * one. Answers whether there was a place for it.
	 */
	readonly write_file: (
		name: string,
		may_overwrite: boolean,
		write: (sink: Json.sink) => void,
	) => boolean;
	/**
	 * What the user types after the question, up to the end of the line; `undefined` if
	 * nobody does, or if the user wants an end.
	 */
	readonly read_line: (question: string) => Promise<string | undefined>;
};
