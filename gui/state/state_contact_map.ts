/** What can bind to what: asked of the analyser only while somebody looks at it. */
import { computed, effect, untracked } from "@preact/signals";
import type * as Manager from "../../core/api/manager.ts";
import * as Zado_dezira from "../../core/api/zado_dezira.ts";
import * as Latest from "./latest.ts";
import type * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as State_error from "./state_error.ts";

/** Asks anew for each model without mistakes, until the answer is called. */
export function follow(project: Project.t): () => void {
	const looks = Latest.create();
	const chosen = computed(() => project.contact_map_view.value.accuracy);
	return effect(() => {
		const accuracy = chosen.value;
		// Only a model without mistakes replaces the last one.
		project.model.value;
		untracked(async () => {
			if (project.read_texts.value === undefined) return;
			const is_newest = Latest.begin(looks);
			let asked: Manager.t | undefined;
			const answer = await Project_tools.ask(project, (manager) => {
				asked = manager;
				return manager.get_contact_map(accuracy);
			});
			// New tools get the model again, which leads here once more.
			const is_lost = asked !== project.tools.manager;
			if (!is_newest() || is_lost || Zado_dezira.is_overtaken(answer)) return;
			if (answer.kind === "Ok") project.contact_map.value = answer.value;
			else if (State_error.has_mistakes(project)) return;
			State_error.set_errors(
				project,
				"contact map",
				answer.kind === "Ok" ? [] : answer.error,
			);
		});
	});
}
