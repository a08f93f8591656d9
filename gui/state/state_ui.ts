/** Starts what the page knows, and keeps which view of a project is shown. */
import type * as Manager from "../../core/api/manager.ts";
import type * as Result_util from "../../core/dataStructures/result_util.ts";
import * as Drafts from "./drafts.ts";
import * as Log from "./log.ts";
import type * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as State_analysis from "./state_analysis.ts";
import * as State_file from "./state_file.ts";
import * as State_preferences from "./state_preferences.ts";
import * as State_project from "./state_project.ts";
import * as State_simulation from "./state_simulation.ts";
import * as Url_arguments from "./url_arguments.ts";

/**
 * Opens the models that the page's address names, and whatever was open when the page was
 * left. Without either, there is an example.
 */
export async function init(
	create_manager: (project: Project.t) => Result_util.t<Manager.t>,
): Promise<void> {
	Log.init(Url_arguments.value("level"));
	State_preferences.init();
	Project_tools.init(create_manager);
	State_simulation.init();
	await State_project.init();
	State_analysis.init();
	globalThis.addEventListener?.("pagehide", Drafts.write_all);
	const models = Url_arguments.values("model");
	if (models.length > 0) {
		// After a reload, the project is there, with all that was typed into it.
		const id = State_file.name_of(models[0]).replace(/\.[^.]*$/, "");
		const is_known = State_project.catalog
			.peek()
			.some((project) => project.id === id);
		const project = State_project.add_project(id);
		if (!is_known) await State_file.load_models(project, models);
	} else if (State_project.current.peek() === undefined)
		State_project.add_project("default", State_file.create_example());
}

export function show_tab(project: Project.t, tab: Project.tab): void {
	project.tab.value = tab;
}
