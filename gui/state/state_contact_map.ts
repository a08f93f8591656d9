/** What can bind to what: asked of the analyser only while somebody looks at it. */
import { effect, untracked } from "@preact/signals";
import * as Zado_dezira from "../../core/api/zado_dezira.ts";
import * as Latest from "./latest.ts";
import type * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as State_error from "./state_error.ts";

/** Asks anew for each model without mistakes, until the answer is called. */
export function follow(project: Project.t): () => void {
	const looks = Latest.create();
	return effect(() => {
		const accuracy = project.contact_map_accuracy.value;
		// Only a model without mistakes replaces the last one.
		project.model.value;
		untracked(async () => {
			if (project.read_texts.value === undefined) return;
			const is_newest = Latest.begin(looks);
			const answer = await Project_tools.ask(project, (manager) =>
				manager.get_contact_map(accuracy),
			);
			if (!is_newest() || Zado_dezira.is_overtaken(answer)) return;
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
