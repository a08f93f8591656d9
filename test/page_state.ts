/** What the page knows, without a page: as a browser would start it, with tools to play with. */
import { vi } from "vitest";
import type * as Manager from "../core/api/manager.ts";
import * as Result_util from "../core/dataStructures/result_util.ts";
import {
	small_manager as create,
	type small_manager,
} from "./small_manager.ts";

/** A browser's storage. With `room`, it takes no longer texts than that. */
export function storage(
	content: { readonly [key: string]: string } = {},
	room = Infinity,
) {
	const items: { [key: string]: unknown } = { ...content };
	const hidden = (value: unknown) => ({ value, enumerable: false });
	return Object.defineProperties(items, {
		getItem: hidden((key: string) => items[key] ?? null),
		removeItem: hidden((key: string) => delete items[key]),
		setItem: hidden((key: string, text: string) => {
			if (text.length > room) throw new Error("QuotaExceededError");
			items[key] = text;
		}),
	}) as { [key: string]: string };
}

/**
 * Opens the page anew, beside the windows that hold what is `held`. Tools are in the order
 * in which they were started, unless a `manager` makes others.
 */
export async function open_page({
	kept = storage(),
	held = new Set<string>(),
	address = "",
	manager = undefined as (() => Manager.t) | undefined,
} = {}) {
	vi.resetModules();
	const request = (
		key: string,
		_: object,
		hold: (lock: object | null) => unknown,
	) => {
		const lock = held.has(key) ? null : {};
		held.add(key);
		return hold(lock);
	};
	vi.stubGlobal("navigator", { locks: { request } });
	vi.stubGlobal("localStorage", kept);
	vi.stubGlobal("location", { search: address });
	const tools: small_manager[] = [];
	const State_ui = await import("../gui/state/state_ui.ts");
	const modules = {
		Drafts: await import("../gui/state/drafts.ts"),
		Project_tools: await import("../gui/state/project_tools.ts"),
		State_ui,
		State_analysis: await import("../gui/state/state_analysis.ts"),
		State_error: await import("../gui/state/state_error.ts"),
		State_file: await import("../gui/state/state_file.ts"),
		State_influences: await import("../gui/state/state_influences.ts"),
		State_preferences: await import("../gui/state/state_preferences.ts"),
		State_project: await import("../gui/state/state_project.ts"),
		State_simulation: await import("../gui/state/state_simulation.ts"),
	};
	await State_ui.init(() => {
		if (manager !== undefined) return Result_util.ok(manager());
		const started = create();
		tools.push(started);
		return Result_util.ok(started.manager);
	});
	const project = modules.State_project.current.peek();
	if (project === undefined) throw new Error("No project is open");
	return { ...modules, tools, project };
}
