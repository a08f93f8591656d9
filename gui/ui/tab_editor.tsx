/** Where the model is written. */
import type * as Project from "../state/project.ts";
import { Editor } from "./editor.tsx";
import { Editor_menu_file } from "./editor_menu_file.tsx";

export function Tab_editor({ project }: { project: Project.t }) {
	const file = project.current_file.value;
	return (
		<div class="view">
			<div class="row">
				<Editor_menu_file project={project} />
			</div>
			{file ? (
				<Editor project={project} file={file} />
			) : (
				<p class="empty">
					No file is open. A model begins with a new one, or with one of yours.
				</p>
			)}
		</div>
	);
}
