/**
 * What the page may ask of the shell. The page finds it as `shell`, but only in the
 * window that the shell has opened: the key for it is handed over before the page's own
 * scripts, and stays in a closure.
 */
import type * as Pipe from "./pipe.ts";
import { call_path } from "./server.ts";

export type edit = "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll";

export type t = {
	/** Does what the key for it does, to whatever has the focus. */
	readonly edit: (what: edit) => void;
	readonly quit: () => void;
};

type key = readonly [key: string, code: number, modifiers: number];

const ctrl = 2;
const shift = 8;

const keys: { readonly [what in edit]: key } = {
	undo: ["z", 90, ctrl],
	redo: ["Z", 90, ctrl + shift],
	cut: ["x", 88, ctrl],
	copy: ["c", 67, ctrl],
	paste: ["v", 86, ctrl],
	selectAll: ["a", 65, ctrl],
};

/** Only real keys do all of this in fields and in the editor alike. */
export function press(
	what: string,
	send: (method: string, params: Pipe.members) => void,
): void {
	if (!Object.hasOwn(keys, what)) return;
	const [key, code, modifiers] = keys[what as edit];
	for (const type of ["rawKeyDown", "keyUp"])
		send("Input.dispatchKeyEvent", {
			type,
			key,
			code: `Key${key.toUpperCase()}`,
			windowsVirtualKeyCode: code,
			modifiers,
		});
}

/** Runs in the page, where nothing of this module is known. */
function install(origin: string, path: string, key: string): void {
	if (location.origin !== origin || self !== top) return;
	const call = (name: string, ...values: unknown[]): void => {
		fetch(path + name, {
			method: "POST",
			headers: { "x-key": key },
			body: JSON.stringify(values),
		}).catch(() => {});
	};
	const shell: t = {
		edit: (what) => call("edit", what),
		quit: () => call("quit"),
	};
	Object.defineProperty(self, "shell", { value: Object.freeze(shell) });
}

/** The script that gives the page its side of the bridge. */
export const script = (origin: string, key: string): string =>
	`(${install})(${[origin, call_path, key].map((x) => JSON.stringify(x)).join()})`;
