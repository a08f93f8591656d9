/** The model files of a project. The page has their texts, the tools only copies. */
import { batch } from "@preact/signals";
import type * as Loc from "../../core/dataStructures/loc.ts";
import type * as Result_util from "../../core/dataStructures/result_util.ts";
import example from "../../examples/binding.duvov?raw";
import * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as State_error from "./state_error.ts";

/** What the first project begins with. */
export const create_example = (): Project.file =>
	Project.create_file("binding.duvov", example);

/** Whether the project still is as it begins: with an empty file, or with the example. */
export function is_untouched(project: Project.t): boolean {
	const files = project.files.peek();
	return files.length === 1 && ["", example].includes(files[0].text.peek());
}

/** Adds a file and shows it. */
export function create_file(
	project: Project.t,
	name: string,
	text = "",
): Project.file {
	const file = add_file(project, name, text);
	Project_tools.compile(project);
	return file;
}

/** Adds those that can be read, and shows the last one. The messages tell of the others. */
export async function open_files(
	project: Project.t,
	files: readonly {
		readonly name: string;
		readonly read: () => Promise<ArrayBuffer>;
	}[],
): Promise<void> {
	const messages: Result_util.message[] = [];
	const found = await Promise.all(
		files.map(async ({ name, read }) => {
			try {
				return { name, text: decoded(await read()) };
			} catch (error) {
				const text = `${name} can't be opened: ${error}`;
				messages.push({ severity: "error", text });
				return [];
			}
		}),
	);
	batch(() => {
		for (const { name, text } of found.flat()) add_file(project, name, text);
		State_error.set_errors(project, "files", messages);
	});
	Project_tools.compile(project);
}

/** Older files may be in another encoding; then each byte is a character, and none is lost. */
function decoded(bytes: ArrayBuffer): string {
	try {
		return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
	} catch {
		return new TextDecoder("latin1").decode(bytes);
	}
}

/**
 * If its name is taken, it gets the next free one. The first text that is opened takes the
 * place of what the project has begun with.
 */
function add_file(
	project: Project.t,
	name: string,
	text: string,
): Project.file {
	const others =
		text !== "" && is_untouched(project) ? [] : project.files.peek();
	const file = Project.create_file(
		Project.free_name(
			name,
			others.map((other) => other.name),
		),
		text.replace(/\r\n?/g, "\n"),
	);
	batch(() => {
		project.files.value = [...others, file];
		project.current_file.value = file;
		State_error.set_errors(project, "files", []);
	});
	return file;
}

/** Opens the model files at these addresses. */
export const load_models = (
	project: Project.t,
	addresses: readonly string[],
): Promise<void> =>
	open_files(
		project,
		addresses.map((address) => ({
			name: name_of(address),
			read: async () => {
				const response = await fetch(address);
				if (!response.ok) throw new Error(`status ${response.status}`);
				return response.arrayBuffer();
			},
		})),
	);

/** The last part of the path. */
export function name_of(address: string): string {
	const { pathname } = new URL(address, "http://localhost");
	const name = pathname.split("/").at(-1) || "model.duvov";
	try {
		return decodeURIComponent(name);
	} catch {
		// The sign of a code may stand for itself.
		return name;
	}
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
