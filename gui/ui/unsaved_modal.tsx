/** Asks before something is closed with text that exists nowhere else, or with a run that goes on. */
import type * as Project from "../state/project.ts";
import { Dialog } from "./dialog.tsx";
import * as Downloads from "./downloads.ts";

export function Unsaved_modal({
	name,
	files,
	is_running = false,
	remove,
	close,
}: {
	/** Of what is to be closed. */
	name: string;
	/** Those that are unsaved. */
	files: readonly Project.file[];
	is_running?: boolean;
	remove: () => void;
	close: () => void;
}) {
	return (
		<Dialog
			title={`Close ${name}?`}
			action={files.length > 0 ? "Save and close" : "Close"}
			submit={() => {
				files.forEach(Downloads.save_model_file);
				remove();
			}}
			close={close}
			more={
				files.length > 0 && (
					<button
						type="button"
						onClick={() => {
							remove();
							close();
						}}
					>
						Close without saving
					</button>
				)
			}
		>
			{files.length > 0 && (
				<p>
					What you have written would be lost:{" "}
					{files.map(({ name }) => name).join(", ")}
				</p>
			)}
			{is_running && (
				<p>Its run would end, and what it has computed would be lost.</p>
			)}
		</Dialog>
	);
}
