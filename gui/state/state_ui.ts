/** Starts what the page knows, and keeps which view is shown. */
import type * as Manager from "../../core/api/manager.ts";
import type * as Result_util from "../../core/dataStructures/result_util.ts";
import * as Log from "./log.ts";
import type * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as State_preferences from "./state_preferences.ts";
import * as State_project from "./state_project.ts";

/** Brings back what was open when the page was closed, or opens the first project. */
export async function init(
	create_manager: () => Result_util.t<Manager.t>,
): Promise<void> {
	Log.init(
		new URLSearchParams(globalThis.location?.search).get("level") ?? undefined,
	);
	State_preferences.init();
	Project_tools.init(create_manager);
	State_project.add_project("default");
}

export function show_tab(project: Project.t, tab: Project.tab): void {
	project.tab.value = tab;
}
