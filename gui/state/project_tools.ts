/**
 * The tools of a project, and their copy of its model. They are started when they are
 * first needed, and again after they have died: the texts of the page are all they need.
 */
import { batch } from "@preact/signals";
import * as Api_common from "../../core/api/api_common.ts";
import type * as Api_types_j from "../../core/api/api_types_j.ts";
import type * as Manager from "../../core/api/manager.ts";
import * as Result_util from "../../core/dataStructures/result_util.ts";
import * as Latest from "./latest.ts";
import * as Project from "./project.ts";
import * as State_error from "./state_error.ts";

let create_manager = (_: Project.t): Result_util.t<Manager.t> =>
	Api_common.error_result("The tools are not available");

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
	const { manager } = project.tools;
	if (manager !== undefined) return Result_util.ok(manager);
	const created = create_manager(project);
	if (created.kind === "Ok") take(project, created.value);
	return created;
}

function take(project: Project.t, manager: Manager.t): void {
	project.tools.manager = manager;
	manager.on_stories((stories) => {
		project.stories.value = stories;
	});
	manager.on_death((reason) => {
		if (project.tools.manager === manager) lose(project, reason);
	});
}

/** Starts new tools, and ends the old ones with their run. Answers whether that was possible. */
export function replace(project: Project.t): boolean {
	const created = create_manager(project);
	if (created.kind === "Error") {
		State_error.set_errors(project, "run", created.error);
		return false;
	}
	stop(project);
	take(project, created.value);
	project.run.value = Project.no_run;
	Project.forget_results(project);
	compile(project);
	return true;
}

/** New tools get the text at once, unless it may be the text that has killed the old ones. */
function lose(project: Project.t, reason: string): void {
	const had_run = project.run.peek().state !== "Idle";
	const was_compiling = project.is_compiling.peek();
	stop(project);
	batch(() => {
		project.is_compiling.value = false;
		if (had_run)
			project.run.value = {
				...Project.no_run,
				state: "Failed",
				reason: "The run is lost with the tools that it was in.",
			};
		State_error.set_errors(project, "run", [Api_common.error_message(reason)]);
	});
	if (!was_compiling) compile(project);
}

/** Ends the tools; whoever needs them next starts them anew. */
export function stop({ tools }: Project.t): void {
	tools.manager?.terminate();
	tools.manager = undefined;
	tools.copy.clear();
	tools.compilation = undefined;
	Latest.begin(tools.compilations);
	clearTimeout(tools.typing_pause);
	Latest.begin(tools.commands);
}

/** Ends them if they have nothing but the model, which they get again. */
export function release(project: Project.t): void {
	if (project.run.peek().state !== "Idle") return;
	stop(project);
	project.is_compiling.value = false;
}

/** Has the present text compiled, unless it is. Answers whether it has no mistake. */
export function compile(project: Project.t): Promise<boolean> {
	const { tools } = project;
	clearTimeout(tools.typing_pause);
	const manager = running(project);
	if (manager.kind === "Error") {
		State_error.set_errors(project, "model", manager.error);
		return Promise.resolve(false);
	}
	const requests = update_copy(project, manager.value);
	if (requests.length > 0 || tools.compilation === undefined)
		tools.compilation = receive(
			project,
			manager.value,
			requests,
			manager.value.project_parse("Compatible_patterns", []),
		);
	return tools.compilation;
}

/**
 * Asks for all that makes the manager's files those of the page. Requests are carried out
 * in the order in which they are made, so none has to wait for the one before it. A file
 * that has to stand further back gets a place that none has ever had: no two meet.
 */
function update_copy(
	{ files, tools }: Project.t,
	manager: Manager.t,
): readonly Manager.answer<undefined>[] {
	const { copy } = tools;
	const requests: Manager.answer<undefined>[] = [];
	const wanted = Project.model_files(files.peek());
	for (const name of copy.keys())
		if (!wanted.some((file) => file.name === name)) {
			copy.delete(name);
			requests.push(manager.file_delete(name));
		}
	let last = -1;
	for (const file of wanted) {
		const { name } = file;
		const text = file.text.peek();
		const known = copy.get(name);
		const position =
			known !== undefined && known.position > last
				? known.position
				: tools.free_place++;
		if (known === undefined)
			requests.push(manager.file_create(position, name, text));
		else {
			if (known.position !== position)
				requests.push(manager.file_move(position, name));
			if (known.text !== text) requests.push(manager.file_update(name, text));
		}
		copy.set(name, { position, text });
		last = position;
	}
	return requests;
}

/** Shows what the newest answer says; it counts for all who wait for an older one, too. */
async function receive(
	project: Project.t,
	manager: Manager.t,
	requests: readonly Manager.answer<undefined>[],
	model: Manager.answer<Api_types_j.simulation_model>,
): Promise<boolean> {
	const { tools } = project;
	const is_newest = Latest.begin(tools.compilations);
	const texts = Project.model_texts(project.files.peek());
	project.is_compiling.value = true;
	const refused = (await Promise.all(requests)).flatMap((answer) =>
		answer.kind === "Error" ? answer.error : [],
	);
	if (refused.length > 0 && tools.manager === manager)
		await look_at_copy(tools, manager);
	const answer = await model;
	if (!is_newest()) return tools.compilation ?? false;
	batch(() => {
		project.is_compiling.value = false;
		project.read_texts.value = texts;
		if (answer.kind === "Ok") project.model.value = answer.value;
		State_error.set_errors(project, "model", [
			...refused,
			...(answer.kind === "Ok" ? answer.value.warnings : answer.error),
		]);
	});
	return answer.kind === "Ok" && refused.length === 0;
}

/** After a refusal, only the manager knows which files it has. All get their text anew. */
async function look_at_copy(
	{ copy }: Project.tools,
	manager: Manager.t,
): Promise<void> {
	const catalog = await manager.file_catalog();
	copy.clear();
	if (catalog.kind === "Ok")
		for (const { id, position } of catalog.value)
			copy.set(id, { position, text: undefined });
}

/** The same once the person has paused typing for so many milliseconds. */
export function compile_later(project: Project.t, pause: number): void {
	clearTimeout(project.tools.typing_pause);
	project.tools.typing_pause = setTimeout(() => compile(project), pause);
}
