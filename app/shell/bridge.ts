/**
 * What the page may ask of the shell. The page finds it as `shell`, but only in the
 * window that the shell has opened: the key for it is handed over before the page's own
 * scripts, and stays in a closure.
 */
import type * as Shell from "../../gui/state/shell.ts";
import type * as Pipe from "./pipe.ts";
import { call_path } from "./server.ts";

type key = readonly [key: string, code: number, shift?: boolean];

const keys: { readonly [what in Shell.edit]: key } = {
	undo: ["z", 90],
	redo: ["Z", 90, true],
	cut: ["x", 88],
	copy: ["c", 67],
	paste: ["v", 86],
	selectAll: ["a", 65],
};

/** As the browser counts them. */
const modifiers = { Ctrl: 2, Command: 4, Shift: 8 };

/** Only real keys do all of this in fields and in the editor alike. */
export function press(
	what: Shell.edit,
	send: (method: string, params: Pipe.members) => void,
): void {
	const [key, code, shift] = keys[what];
	const is_mac = process.platform === "darwin";
	for (const type of ["rawKeyDown", "keyUp"])
		send("Input.dispatchKeyEvent", {
			type,
			key,
			code: `Key${key.toUpperCase()}`,
			windowsVirtualKeyCode: code,
			modifiers:
				(is_mac ? modifiers.Command : modifiers.Ctrl) +
				(shift ? modifiers.Shift : 0),
			// There, it is the system that knows what the key means.
			...(is_mac && { commands: [what] }),
		});
}

/** Runs in the page, where nothing of this module is known. */
function install(origin: string, path: string, key: string): void {
	if (location.origin !== origin || self !== top) return;
	// Before anything else is asked, the shell knows that this is a new document.
	const hello = new XMLHttpRequest();
	hello.open("POST", `${path}hello`, false);
	hello.setRequestHeader("x-key", key);
	hello.send("[]");
	const call = async (what: string, values: unknown): Promise<Response> => {
		const answer = await fetch(path + what, {
			method: "POST",
			headers: { "x-key": key },
			body: JSON.stringify(values),
		});
		if (!answer.ok) throw new Error(`The window can't do "${what}"`);
		return answer;
	};
	const shell: Shell.t = {
		ask: async (what, ...values) => (await call(what, values)).json(),
		// The browser keeps a large one on the disk.
		take_file: async (name) => (await call("take_file", [name])).blob(),
	};
	Object.defineProperty(self, "shell", { value: Object.freeze(shell) });
	// With these keys, a browser would leave the page or open something beside it.
	const is_mac = navigator.platform.startsWith("Mac");
	const command = is_mac ? "metaKey" : "ctrlKey";
	const letters = is_mac ? /^[dnort]$/i : /^[dhjnortu]$/i;
	addEventListener("keydown", (event) => {
		const refused = event[command] ? letters : /^F[15]$/;
		if (refused.test(event.key)) event.preventDefault();
	});
}

/** The script that gives the page its side of the bridge. */
export const script = (origin: string, key: string): string =>
	`(${install})(${[origin, call_path, key].map((x) => JSON.stringify(x)).join()})`;
