/** What a person can do to the run of a project, and how far it has come. */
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
