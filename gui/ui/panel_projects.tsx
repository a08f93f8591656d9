/** The open projects, each with a sign of what it does, and what concerns all of them. */
import { useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import type * as Project from "../state/project.ts";
import * as Shell from "../state/shell.ts";
import * as State_project from "../state/state_project.ts";
import { About_modal } from "./about_modal.tsx";
import { Application_menu } from "./application_menu.tsx";
import { Icon } from "./icon.tsx";
import { New_project_modal } from "./new_project_modal.tsx";
import { Panel_preferences_modal } from "./panel_preferences_modal.tsx";
import { Tab_bar, type tab } from "./tab_bar.tsx";
import { Unsaved_modal } from "./unsaved_modal.tsx";

/** How each state of a run looks, and what it is called. */
const states: Record<
	Project.run["state"],
	readonly [look: string, text: string]
> = {
	Idle: ["", "no run"],
	Starting: ["busy", "starting"],
	Running: ["good", "running"],
	Paused: ["warning", "paused"],
	Ended: ["accent", "ended"],
	Failed: ["bad", "failed"],
};

/**
 * Compiling takes over the colour of the dot but not the words: a paused run whose model is being
 * read has a busy dot, and its title still says "paused". Both signals are read while the panel
 * draws, so a change of either redraws the tabs.
 */
function project_tab(project: Project.t): tab<Project.t> {
	const [look, text] = states[project.run.value.state];
	return {
		item: project,
		label: project.id,
		title: `${project.id}: ${text}`,
		sign: <span class={`dot ${project.is_compiling.value ? "busy" : look}`} />,
	};
}

export function Panel_projects() {
	// One place for all dialogs, so opening one replaces another, and undefined means that none is
	// open. Each dialog is given the same close, which empties it.
	const dialog = useSignal<ComponentChildren>(undefined);
	const close = (): void => {
		dialog.value = undefined;
	};
	return (
		<header class="projects">
			{Shell.is_there && (
				<Application_menu
					show_about={() => {
						dialog.value = <About_modal close={close} />;
					}}
				/>
			)}
			<Tab_bar
				name="Projects"
				tabs={State_project.catalog.value.map(project_tab)}
				current={State_project.current.value}
				select={State_project.select_project}
				close={(project) => {
					// Concerns the project of the tab that was closed, which need not be the
					// current one. It is either called at once or handed to the dialog, to be
					// called from there.
					const remove = (): void => State_project.remove_project(project);
					// Peeking reads the values at the moment of the click without subscribing to
					// them. The dialog therefore gets a fixed list, which doesn't follow files
					// that are saved later.
					const unsaved = project.files
						.peek()
						.filter((file) => file.is_unsaved.peek());
					const is_running = State_project.is_running(project);
					// Asks only if something could be lost. A project with all files saved and no
					// run going on disappears without a question; one unsaved file or a run is
					// enough for the dialog.
					if (unsaved.length === 0 && !is_running) remove();
					else
						dialog.value = (
							<Unsaved_modal
								name={project.id}
								files={unsaved}
								is_running={is_running}
								remove={remove}
								close={close}
							/>
						);
				}}
			/>
			<button
				type="button"
				class={State_project.current.value ? "quiet" : "primary"}
				onClick={() => {
					// The button is "primary" only while no project is open, when this is the
					// obvious next step.
					dialog.value = <New_project_modal close={close} />;
				}}
			>
				<Icon shape="add" />
				New project
			</button>
			<span class="rest" />
			<button
				type="button"
				class="quiet"
				onClick={() => {
					dialog.value = <Panel_preferences_modal close={close} />;
				}}
			>
				Preferences
			</button>
			{dialog}
		</header>
	);
}
