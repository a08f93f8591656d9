/** What the run has printed: the log, and each file that the model writes to. */
import type * as Project from "../state/project.ts";
import * as State_results from "../state/state_results.ts";

export function Tab_outputs({ project }: { project: Project.t }) {
	const { names, current } = project.results.value.Outputs;
	return (
		<div class="view">
			<pre>{current?.content.join("\n")}</pre>
			<div class="row">
				{names.length}
				{State_results.log}
			</div>
		</div>
	);
}
