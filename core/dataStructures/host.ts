/**
 * What the program asks of the place that it runs in, be it a terminal, a page or a
 * worker.
 */
export type t = {
	/** The whole text of a file. */
	readonly read_file: (name: string) => string;
	readonly print: (text: string) => void;
	readonly print_error: (text: string) => void;
};
