/** Asks for the name of a new project. */
import * as Project from "../state/project.ts";
import * as State_project from "../state/state_project.ts";
import { Dialog } from "./dialog.tsx";

export function New_project_modal({ close }: { close: () => void }) {
	// Serves both as the placeholder and as the name taken if the field is left empty, so what is
	// shown in grey is what one gets.
	const proposed = Project.free_name(
		"project",
		State_project.catalog.value.map(({ id }) => id),
	);
	// A name is trimmed first, so one of blanks alone counts as empty too.
	return (
		<Dialog
			title="New project"
			action="Create project"
			submit={(chosen) =>
				State_project.add_project(String(chosen.get("name")).trim() || proposed)
			}
			close={close}
		>
			<label>
				Name
				<input class="rest" name="name" placeholder={proposed} />
			</label>
		</Dialog>
	);
}
