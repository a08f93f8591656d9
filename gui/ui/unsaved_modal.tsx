/** Asks before something is closed with text that exists nowhere else. */
import type * as Project from "../state/project.ts";
import { Dialog } from "./dialog.tsx";
import * as Downloads from "./downloads.ts";

export function Unsaved_modal({
	name,
	files,
	remove,
	close,
}: {
	/** Of what is to be closed. */
	name: string;
	/** Those that are unsaved. */
	files: readonly Project.file[];
	remove: () => void;
	close: () => void;
}) {
	return (
		<Dialog
			title={`Close ${name}?`}
			action="Save and close"
			submit={() => {
				files.forEach(Downloads.save_model_file);
				remove();
			}}
			close={close}
			more={
				<button
					type="button"
					onClick={() => {
						remove();
						close();
					}}
				>
					Close without saving
				</button>
			}
		>
			<p>
				What you have written would be lost:{" "}
				{files.map(({ name }) => name).join(", ")}
			</p>
		</Dialog>
	);
}
