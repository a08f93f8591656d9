/** Stands where a result would be: it is on its way, or the text says how to get one. */
import type { ComponentChildren } from "preact";
import type * as Project from "../state/project.ts";
import * as State_results from "../state/state_results.ts";

export const No_result = ({
	project,
	kind,
	children,
}: {
	project: Project.t;
	kind: State_results.kind;
	children: ComponentChildren;
}) =>
	project.results.value[kind].current === undefined &&
	State_results.counts(project, kind).all > 0 ? (
		<p class="empty late">Reading…</p>
	) : (
		<p class="empty">{children}</p>
	);
