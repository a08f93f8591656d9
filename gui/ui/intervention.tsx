/** Changes a run that could go on, and hands over what it has left. */
import type * as Project from "../state/project.ts";
import * as State_simulation from "../state/state_simulation.ts";
import * as Downloads from "./downloads.ts";
import { Model_field } from "./model_field.tsx";

export function Intervention({ project }: { project: Project.t }) {
	// Only the Trace button depends on this; its tooltip gives the reason when no trace is kept.
	const { has_trace } = project.run.value;
	// Blocks the text field and Apply alone. The outputs can be fetched whatever this says, since
	// their button has no such condition.
	const is_disabled = !State_simulation.can_be_changed(project.run.value);
	return (
		<form
			class="row"
			onSubmit={(event) => {
				// Enter in the field submits as well as a click on Apply, and without this the
				// browser would load the page anew.
				event.preventDefault();
				// No text is passed, because each keystroke has already gone through
				// set_intervention.
				State_simulation.intervene_simulation(project);
			}}
		>
			<Model_field
				project={project}
				field="intervention"
				name="Intervention"
				is_name_shown={false}
				text={project.intervention.value}
				proposal="Do something to the paused run: $ADD 50 A()"
				disabled={is_disabled}
				change={(text) => State_simulation.set_intervention(project, text)}
			/>
			<button type="submit" disabled={is_disabled}>
				Apply
			</button>
			<button
				type="button"
				class="quiet"
				disabled={!has_trace}
				title={has_trace ? undefined : "This run keeps no trace"}
				onClick={async () => {
					// May come back with nothing, and then no file is offered.
					const trace = await State_simulation.trace(project);
					if (trace)
						Downloads.save_file(
							trace,
							"application/octet-stream",
							"trace.json",
						);
				}}
			>
				Trace
			</button>
			<button
				type="button"
				class="quiet"
				onClick={async () => {
					// Like the trace, this may yield nothing. The result is put into an array of
					// its own for save_file, whereas the trace is handed over as it comes.
					const outputs = await State_simulation.outputs(project);
					if (outputs)
						Downloads.save_file([outputs], "application/zip", "outputs.zip");
				}}
			>
				All outputs
			</button>
		</form>
	);
}
