/** What the run has printed: the log, and each file that the model writes to. */
import type * as Project from "../state/project.ts";
import * as State_results from "../state/state_results.ts";
import * as State_simulation from "../state/state_simulation.ts";
import * as Downloads from "./downloads.ts";
import { Lines } from "./lines.tsx";
import { No_result } from "./no_result.tsx";
import { Result_choice } from "./result_choice.tsx";
import { Widget_export } from "./widget_export.tsx";

/**
 * Shows the lines of the chosen output and lets them be saved. A file that exists but has no lines
 * yet gets the same hint as no file at all, though its export stays enabled, as that depends on
 * `current` alone.
 */
export function Tab_outputs({ project }: { project: Project.t }) {
	const { current } = project.results.value.Outputs;
	// The log is one output among the others, told apart by its reserved name. It is shown as
	// "Log" and saved under the name "log".
	const is_log = current?.name === State_results.log;
	return (
		<div class="view">
			{current && current.content.length > 0 ? (
				<Lines
					key={current.name}
					name={is_log ? "Log" : current.name}
					lines={current.content}
				/>
			) : (
				<No_result project={project} kind="Outputs">
					Nothing has been printed. A line such as{" "}
					<code>
						%mod: alarm 1 do $PRINT ("events " . [E]) &gt; "notes"; repeat
						[true]
					</code>{" "}
					writes a file while the run goes on.
				</No_result>
			)}
			<div class="row">
				<Result_choice project={project} kind="Outputs" label="File" />
				<span class="rest" />
				<Widget_export
					key={current?.name}
					name={is_log ? "log" : Downloads.name_alone(current?.name ?? "")}
					disabled={current === undefined}
					formats={[
						{
							suffix: "txt",
							save: async (file) => {
								// The text is asked for when saving, not put together from the
								// lines on screen. An undefined name stands for the log.
								const text = await State_simulation.file_text(
									project,
									is_log ? undefined : current?.name,
								);
								// Skips an empty text as well as an undefined one, so no empty
								// file is saved.
								if (text) Downloads.save_file(text, "text/plain", file);
							},
						},
					]}
				/>
			</div>
		</div>
	);
}
