/** The work area: one view of the project at a time. */
import type { ComponentType } from "preact";
import type * as Project from "../state/project.ts";
import * as State_ui from "../state/state_ui.ts";
import { Tab_bar } from "./tab_bar.tsx";
import { Tab_editor } from "./tab_editor.tsx";
import { Tab_plot } from "./tab_plot.tsx";

/** In the order of their tabs. A view exists only while it is shown. */
const views: Record<Project.tab, ComponentType<{ project: Project.t }>> = {
	Editor: Tab_editor,
	Plot: Tab_plot,
};

const tabs = (Object.keys(views) as Project.tab[]).map((tab) => ({
	item: tab,
	label: tab,
}));

export function Panel_tabs({ project }: { project: Project.t }) {
	const tab = project.tab.value;
	const View = views[tab];
	return (
		<>
			<Tab_bar
				name="Views"
				class="views"
				tabs={tabs}
				current={tab}
				select={(tab) => State_ui.show_tab(project, tab)}
			/>
			<div class="work" role="tabpanel" aria-label={tab}>
				<View project={project} />
			</div>
		</>
	);
}
