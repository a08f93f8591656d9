/**
 * Local programs as the desktop window starts them, but without a window. As in a browser,
 * some calls break off before or after they have done something.
 */
import { readFileSync, rmSync } from "node:fs";
import { afterAll } from "vitest";
import * as Children from "../app/shell/children.ts";
import type * as Shell from "../gui/state/shell.ts";

const command = (file: string) => [process.execPath, `build/${file}`] as const;
const children = Children.create(
	new Map([
		["DuvovSwitchman", command("duvovSwitchman.js")],
		["Vezova", command("vezova.js")],
	]),
);
afterAll(() => Children.end_all(children));

const calls: Record<string, (...given: never[]) => unknown> = {
	order: Children.order.bind(undefined, children),
	listen: Children.listen.bind(undefined, children),
};

const copy = <Value>(value: Value): Value => structuredClone(value);

let count = 0;
const shell: Shell.t = {
	ask: async (what, ...values) => {
		const place = ++count % 50;
		if (place === 20) throw new Error("Failed to fetch");
		const answer = await calls[what](...(copy(values) as never[]));
		if (place === 40) throw new Error("Failed to fetch");
		return copy(answer);
	},
	take_file: async (name) => {
		const file = new Blob([readFileSync(name)]);
		rmSync(name);
		return file;
	},
};
Object.assign(globalThis, { shell });
