/** Below every view: the run of the project, and what there is to say about its model. */
import type * as Project from "../state/project.ts";
import { Intervention } from "./intervention.tsx";
import { Message_line } from "./message_line.tsx";
import { Run_row } from "./run_row.tsx";

export const Panel_run = ({ project }: { project: Project.t }) => (
	<footer>
		<Run_row project={project} />
		{project.run.value.info && <Intervention project={project} />}
		<Message_line project={project} />
	</footer>
);
