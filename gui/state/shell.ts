/** The desktop window around the page. In a browser, there is none. */

/** What the window gives to the page, before any script of the page runs. */
export type t = {
	/** Asks the window for something, by its name. */
	readonly ask: (
		what: string,
		...values: readonly unknown[]
	) => Promise<unknown>;
	/** A file that a local program has left for the page. It is gone after that. */
	readonly take_file: (name: string) => Promise<Blob>;
};

const { shell } = globalThis as { readonly shell?: t };

export const is_there = shell !== undefined;

export const ask: t["ask"] = async (what, ...values) =>
	shell?.ask(what, ...values);

export const take_file: t["take_file"] = async (name) => {
	if (shell === undefined) throw new Error("Only the window has files");
	return shell.take_file(name);
};

/** Nobody waits for an answer. */
const tell = (...request: Parameters<t["ask"]>): void => {
	ask(...request).catch(() => {});
};

export type edit = "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll";

/** Does what the key for it does, to whatever has the focus. */
export const edit = (what: edit): void => tell("edit", what);

/** Closes the window, as its own button does. */
export const quit = (): void => tell("quit");
