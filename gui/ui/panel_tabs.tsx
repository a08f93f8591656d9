/** The work area: one view of the project at a time. */
import type { ComponentType } from "preact";
import type * as Project from "../state/project.ts";
import * as State_results from "../state/state_results.ts";
import * as State_ui from "../state/state_ui.ts";
import { Tab_about } from "./tab_about.tsx";
import { Tab_bar, type tab } from "./tab_bar.tsx";
import { Tab_editor } from "./tab_editor.tsx";
import { Tab_influences } from "./tab_influences.tsx";
import { Tab_outputs } from "./tab_outputs.tsx";
import { Tab_plot } from "./tab_plot.tsx";
import { Tab_snapshots } from "./tab_snapshots.tsx";
import { Tab_stories } from "./tab_stories.tsx";

/** In the order of their tabs. A view exists only while it is shown. */
const views: Record<Project.tab, ComponentType<{ project: Project.t }>> = {
	Editor: Tab_editor,
	Plot: Tab_plot,
	Snapshots: Tab_snapshots,
	"Influences of the run": Tab_influences,
	Outputs: Tab_outputs,
	Stories: Tab_stories,
	About: Tab_about,
};

const tabs = Object.keys(views) as Project.tab[];

/** Says how many results there are, and how many of them nobody has seen yet. */
function tab_of(project: Project.t, label: Project.tab): tab<Project.tab> {
	const tab = { item: label, label };
	if (!State_results.is_kind(label)) return tab;
	const { all, unseen } = State_results.counts(project, label);
	if (all === 0) return tab;
	const text = unseen > 0 ? `${unseen} new` : String(all);
	return {
		...tab,
		title: `${label}: ${text}`,
		badge: (
			<span class="badge" aria-hidden="true">
				{text}
			</span>
		),
	};
}

export function Panel_tabs({ project }: { project: Project.t }) {
	const tab = project.tab.value;
	const View = views[tab];
	return (
		<>
			<Tab_bar
				name="Views"
				class="views"
				tabs={tabs.map((tab) => tab_of(project, tab))}
				current={tab}
				select={(tab) => State_ui.show_tab(project, tab)}
			/>
			<div class="work" role="tabpanel" aria-label={tab}>
				<View project={project} />
			</div>
		</>
	);
}
