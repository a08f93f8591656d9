/** The model files of a project. The page has their texts, the tools only copies. */
import { batch } from "@preact/signals";
import type * as Loc from "../../core/dataStructures/loc.ts";
import * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as State_error from "./state_error.ts";

/** Adds a file and shows it. If its name is taken, it gets the next free one. */
export function create_file(
	project: Project.t,
	name: string,
	text = "",
): Project.file {
	const files = project.files.peek();
	const file = Project.create_file(
		free_name(files, name),
		text.replace(/\r\n?/g, "\n"),
	);
	batch(() => {
		project.files.value = [...files, file];
		project.current_file.value = file;
	});
	Project_tools.compile(project);
	return file;
}

/** `model.duvov`, or else `model-2.duvov` and so on. */
function free_name(files: readonly Project.file[], name: string): string {
	const [, stem, ending] = /^(.*?)(\.[^.]*)?$/s.exec(name) ?? [];
	let free = name;
	for (let number = 2; files.some((file) => file.name === free); number++)
		free = `${stem}-${number}${ending ?? ""}`;
	return free;
}

export function select_file(project: Project.t, file: Project.file): void {
	project.current_file.value = file;
	Project_tools.compile(project);
}

/**
 * Takes what the person has typed, at every change. The model is compiled once they
 * pause: soon after a line break or while there are mistakes, else later.
 */
export function set_content(
	project: Project.t,
	file: Project.file,
	text: string,
	has_line_break = false,
): void {
	file.text.value = text;
	if (file.is_in_model.peek())
		Project_tools.compile_later(
			project,
			has_line_break || State_error.has_errors(project) ? 1000 : 5000,
		);
}

export function cursor_activity(
	file: Project.file,
	position: Loc.position,
): void {
	file.cursor.value = position;
}

/** Tells that the person has this text now, as a file of their own. */
export function set_saved(file: Project.file, text: string): void {
	file.saved_text.value = text;
}

/** Whether the file is a part of the model. */
export function set_compile(
	project: Project.t,
	file: Project.file,
	is_in_model: boolean,
): void {
	file.is_in_model.value = is_in_model;
	Project_tools.compile(project);
}

/** Takes all files of the project in their new order. */
export function order_files(
	project: Project.t,
	files: readonly Project.file[],
): void {
	project.files.value = files;
	Project_tools.compile(project);
}

/** Closes the file. Ask before, if it is unsaved. */
export function remove_file(project: Project.t, file: Project.file): void {
	const files = project.files.peek();
	const place = files.indexOf(file);
	const remaining = files.filter((other) => other !== file);
	batch(() => {
		project.files.value = remaining;
		if (project.current_file.peek() === file)
			project.current_file.value = remaining[place] ?? remaining.at(-1);
	});
	Project_tools.compile(project);
}
