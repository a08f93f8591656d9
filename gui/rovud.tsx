/** The page: it starts what it knows, and shows it. */
import { Fragment, render } from "preact";
import * as State_preferences from "./state/state_preferences.ts";
import * as State_project from "./state/state_project.ts";
import * as State_runtime from "./state/state_runtime.ts";
import * as State_ui from "./state/state_ui.ts";
import * as Downloads from "./ui/downloads.ts";
import { Panel_projects } from "./ui/panel_projects.tsx";
import { Panel_run } from "./ui/panel_run.tsx";
import { Panel_tabs } from "./ui/panel_tabs.tsx";
import "./rovud.css";

/**
 * Draws the open project, or a hint if there is none. Rendering reads the signals and so follows
 * them; the project's id as key builds the panels anew for another project, so that none of their
 * local state passes over.
 */
function Rovud() {
	const project = State_project.current.value;
	return (
		<main style={{ zoom: State_preferences.magnification.value }}>
			<Panel_projects />
			{project ? (
				<Fragment key={project.id}>
					<Panel_tabs project={project} />
					<Panel_run project={project} />
				</Fragment>
			) : (
				<div class="work view">
					<p class="empty">
						No project is open. A new one begins with an empty model.
					</p>
				</div>
			)}
		</main>
	);
}

addEventListener("beforeunload", (event) => {
	const projects = State_project.catalog.peek();
	// Cancelling the event makes the browser ask before it leaves, and one project is enough for
	// that, even if it isn't the current one.
	if (
		projects.some(State_project.is_unsaved) ||
		projects.some(State_project.is_running)
	)
		event.preventDefault();
});

addEventListener("keydown", (event) => {
	if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== "s")
		return;
	// Comes before the search for a file, so that the browser's own save dialog stays away even
	// with no project open.
	event.preventDefault();
	const file = State_project.current.peek()?.current_file.peek();
	if (file !== undefined) Downloads.save_model_file(file);
});

State_runtime.init();
State_ui.init(State_runtime.create_manager);
render(<Rovud />, document.body);
