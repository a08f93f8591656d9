/** Which kinds of agents can bind to each other, and by which sites. */
import { useEffect, useMemo, useRef } from "preact/hooks";
import * as Public_data from "../../core/api/public_data.ts";
import * as Contact_map_layout from "../../core/drawing/contact_map_layout.ts";
import type * as Project from "../state/project.ts";
import * as State_analysis from "../state/state_analysis.ts";
import { Accuracy } from "./accuracy.tsx";
import { Contact_map_controls } from "./contact_map_controls.tsx";
import { Contact_map_drawing } from "./contact_map_drawing.tsx";
import { Last_model } from "./last_model.tsx";

/**
 * Reads the answer of the analysis into agents to draw, and keeps what a person chooses in the
 * view of the project, from which controls and drawing take it. An answer that is missing or not
 * Ok counts as an empty map, which disables the controls and draws nothing. An answer of another
 * accuracy than the chosen one is still shown, marked as a result so far.
 */
export function Subtab_contact_map({ project }: { project: Project.t }) {
	useEffect(() => State_analysis.follow_contact_map(project), [project]);
	const panel = useRef<HTMLDivElement>(null);
	const finding = project.contact_map.value;
	const { answer } = finding;
	// Depends on the answer alone, so the drawing gets the same agents when only the view changes.
	const agents = useMemo(
		() =>
			Contact_map_layout.read(answer?.kind === "Ok" ? answer.value.map : []),
		[answer],
	);
	const view = project.contact_map_view.value;
	const change = (changed: Partial<Project.contact_map_view>): void => {
		// A new object is needed: a signal tells its readers nothing if the old one is changed in
		// place.
		project.contact_map_view.value = { ...view, ...changed };
	};
	const is_empty = agents.length === 0;
	return (
		<div class="view" ref={panel}>
			<div class="row">
				<Accuracy
					levels={Public_data.contact_map_accuracy_levels}
					chosen={view.accuracy}
					choose={(accuracy) => change({ accuracy })}
				/>
				<Contact_map_controls
					view={view}
					change={change}
					name={`${project.id}-contacts`}
					disabled={is_empty}
					panel={panel}
				/>
			</div>
			<Last_model
				project={project}
				finding={finding}
				is_so_far={
					answer?.kind === "Ok" && answer.value.accuracy !== view.accuracy
				}
				empty="What can bind to what is drawn here, once there is a model without mistakes that has agents."
			>
				{() => !is_empty && <Contact_map_drawing agents={agents} view={view} />}
			</Last_model>
		</div>
	);
}
