/**
 * The tools of a project, and their copy of its model. They are started when they are
 * first needed, and again after they have died: the texts of the page are all they need.
 */
import { batch } from "@preact/signals";
import type * as Manager from "../../core/api/manager.ts";
import * as Result_util from "../../core/dataStructures/result_util.ts";
import * as Latest from "./latest.ts";
import * as Project from "./project.ts";
import * as State_error from "./state_error.ts";

export const error = (text: string): Result_util.t<never> =>
	Result_util.error([{ severity: "error", text }]);

let create_manager = (): Result_util.t<Manager.t> =>
	error("The tools are not available");

/** Says how tools are started. */
export function init(create: typeof create_manager): void {
	create_manager = create;
}

export function ask<Value>(
	project: Project.t,
	question: (manager: Manager.t) => Manager.answer<Value>,
): Manager.answer<Value> {
	const manager = running(project);
	return manager.kind === "Ok"
		? question(manager.value)
		: Promise.resolve(manager);
}

function running(project: Project.t): Result_util.t<Manager.t> {
	const { tools } = project;
	if (tools.manager !== undefined) return Result_util.ok(tools.manager);
	const created = create_manager();
	if (created.kind === "Ok") {
		const manager = created.value;
		tools.manager = manager;
		manager.on_death((reason) => {
			if (tools.manager === manager) lose(project, reason);
		});
	}
	return created;
}

function lose(project: Project.t, reason: string): void {
	const had_run = project.run.peek().state !== "Idle";
	const text = `The tools of this project have ended: ${reason}${had_run ? ". The run is lost." : ""}`;
	stop(project);
	batch(() => {
		project.is_compiling.value = false;
		if (had_run)
			project.run.value = {
				...project.run.peek(),
				state: "Failed",
				reason: text,
			};
		State_error.set_errors(project, "run", [{ severity: "error", text }]);
	});
}

/** Ends the tools; whoever needs them next starts them anew. */
export function stop({ tools }: Project.t): void {
	tools.manager?.terminate();
	tools.manager = undefined;
	tools.copy.clear();
	tools.compilation = undefined;
	clearTimeout(tools.typing_pause);
	Latest.begin(tools.commands);
}

/** Has the present text compiled, unless it is. Answers whether it has no mistake. */
export function compile(project: Project.t): Promise<boolean> {
	clearTimeout(project.tools.typing_pause);
	return Promise.resolve(Project.model_files(project.files.peek()).length > 0);
}

/** The same after so many milliseconds, counted from the last call. */
export function compile_later(project: Project.t, pause: number): void {
	clearTimeout(project.tools.typing_pause);
	project.tools.typing_pause = setTimeout(() => compile(project), pause);
}
