/** Where the model is written, and beside it what is known of the model. */
import type { ComponentType } from "preact";
import type * as Project from "../state/project.ts";
import { Editor } from "./editor.tsx";
import { Editor_menu_file } from "./editor_menu_file.tsx";
import { Icon } from "./icon.tsx";
import { Subtab_constraints } from "./subtab_constraints.tsx";
import { Subtab_contact_map } from "./subtab_contact_map.tsx";
import { Subtab_influences } from "./subtab_influences.tsx";
import { Subtab_polymers } from "./subtab_polymers.tsx";
import { Tab_bar } from "./tab_bar.tsx";

/** In the order of their tabs. A panel exists only while it is shown. */
const panels: Record<Project.panel, ComponentType<{ project: Project.t }>> = {
	"Contact map": Subtab_contact_map,
	Influences: Subtab_influences,
	Constraints: Subtab_constraints,
	Polymers: Subtab_polymers,
};

/**
 * `Object.keys` keeps the order in which `panels` is written, which makes that record the one
 * place to reorder or add tabs. The cast is needed because `Object.keys` gives plain strings.
 */
const tabs = Object.keys(panels) as Project.panel[];

/**
 * Both signals are read while rendering, so opening another file or changing the width draws the
 * tab again. At full width `Analysis` is not rendered at all, which also unmounts the panel in it
 * and ends its effects.
 */
export function Tab_editor({ project }: { project: Project.t }) {
	const file = project.current_file.value;
	const is_wide = project.is_editor_wide.value;
	return (
		<div class="halves">
			<div class="view">
				<div class="row">
					<Editor_menu_file project={project} />
					<span class="rest" />
					<button
						type="button"
						class="quiet"
						aria-label="Full width"
						title={is_wide ? "Show the analysis" : "Full width"}
						aria-pressed={is_wide}
						onClick={() => {
							// Turns round the value that this rendering has read; the new value
							// renders the button with the opposite meaning.
							project.is_editor_wide.value = !is_wide;
						}}
					>
						<Icon shape="wide" />
					</button>
				</div>
				{file ? (
					<Editor project={project} file={file} />
				) : (
					<p class="empty">
						No file is open. A model begins with a new one, or with one of
						yours.
					</p>
				)}
			</div>
			{!is_wide && <Analysis project={project} />}
		</div>
	);
}

/**
 * The panel's name serves as key into `panels`, as item and label of the tab, and as label of the
 * tab panel.
 */
function Analysis({ project }: { project: Project.t }) {
	const panel = project.panel.value;
	// The capital letter matters: JSX would take a lowercase name for an HTML element.
	const Panel = panels[panel];
	return (
		<div class="view">
			<Tab_bar
				name="Analysis"
				class="views"
				tabs={tabs.map((panel) => ({ item: panel, label: panel }))}
				current={panel}
				select={(panel) => {
					// Another name gives another component type, so Preact removes the old panel
					// with its local state and mounts the new one.
					project.panel.value = panel;
				}}
			/>
			<div class="work" role="tabpanel" aria-label={panel}>
				<Panel project={project} />
			</div>
		</div>
	);
}
