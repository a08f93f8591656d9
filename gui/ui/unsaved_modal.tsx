/** Asks before a project is closed with text that exists nowhere else. */
import type * as Project from "../state/project.ts";
import * as State_file from "../state/state_file.ts";
import * as State_project from "../state/state_project.ts";
import { Dialog } from "./dialog.tsx";
import * as Downloads from "./downloads.ts";

export function Unsaved_modal({
	project,
	close,
}: {
	project: Project.t;
	close: () => void;
}) {
	const unsaved = project.files.value.filter((file) => file.is_unsaved.value);
	return (
		<Dialog
			title={`Close ${project.id}?`}
			action="Save and close"
			submit={() => {
				for (const file of unsaved) {
					Downloads.save_file([file.text.value], "text/plain", file.name);
					State_file.set_saved(file, file.text.value);
				}
				State_project.remove_project(project);
			}}
			close={close}
			more={
				<button
					type="button"
					onClick={() => {
						State_project.remove_project(project);
						close();
					}}
				>
					Close without saving
				</button>
			}
		>
			<p>
				What you have written would be lost:{" "}
				{unsaved.map(({ name }) => name).join(", ")}
			</p>
		</Dialog>
	);
}
