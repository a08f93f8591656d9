/** What there is to say about a project: mistakes, warnings, and refused requests. */
import { batch } from "@preact/signals";
import type * as Loc from "../../core/dataStructures/loc.ts";
import type * as Result_util from "../../core/dataStructures/result_util.ts";
import type * as Project from "./project.ts";

type message = Result_util.message;

/** All messages: first those without a place, then in the order of the files. */
export function errors(project: Project.t): readonly message[] {
	const messages = Object.values(project.messages.value).flat();
	const places = new Map(
		project.files.value.map(({ name }, place) => [name, place]),
	);
	const place = ({ range }: message): number =>
		range === undefined ? -1 : (places.get(range.file) ?? -1);
	return messages.sort(
		(a, b) =>
			place(a) - place(b) ||
			(a.range === undefined || b.range === undefined
				? 0
				: a.range.from.line - b.range.from.line ||
					a.range.from.chr - b.range.from.chr),
	);
}

/** Those that the editor marks in a file. */
export const errors_of_file = (
	project: Project.t,
	file: Project.file,
): readonly message[] =>
	errors(project).filter(({ range }) => range?.file === file.name);

export const is_error = ({ severity }: message): boolean =>
	severity === "error" || severity === "app";

export const has_errors = (project: Project.t): boolean =>
	Object.values(project.messages.value).some((about) => about.some(is_error));

/** Whether the present text is no model, so that only the last one is known. */
export const has_mistakes = (project: Project.t): boolean =>
	project.messages.value.model.some(is_error);

const asked_for: ReadonlySet<Project.origin> = new Set([
	"intervention",
	"run",
	"files",
	"draft",
]);

/** Replaces the messages of this origin. */
export function set_errors(
	project: Project.t,
	origin: Project.origin,
	messages: readonly message[],
): void {
	const former = project.messages.peek();
	if (messages.length === 0 && former[origin].length === 0) return;
	const current = errors(project)[current_index(project)];
	const is_answer = [...asked_for].some((origin) =>
		former[origin].includes(current),
	);
	project.messages.value = { ...former, [origin]: messages };
	// Answers to what the person has just asked for are shown at once, and make way for
	// mistakes in what they have written since.
	const next = asked_for.has(origin)
		? messages[0]
		: is_answer && messages.find(is_error);
	if (next) project.message_index.value = errors(project).indexOf(next);
}

/** Tells what has gone wrong, if anything has. */
export async function wrap<Value>(
	project: Project.t,
	origin: Project.origin,
	answer: Promise<Result_util.t<Value>>,
): Promise<Result_util.t<Value>> {
	const result = await answer;
	set_errors(project, origin, result.kind === "Ok" ? [] : result.error);
	return result;
}

/** The place of the current message in the list, which may have become shorter. */
export function current_index(project: Project.t): number {
	const index = project.message_index.value;
	return index < errors(project).length ? index : 0;
}

/** Makes the next message the current one, or the one before it with -1. */
export function step(project: Project.t, by: 1 | -1): void {
	const { length } = errors(project);
	if (length > 0)
		project.message_index.value =
			(current_index(project) + by + length) % length;
}

/** Opens the file in the editor, which selects the range, and takes the focus unless told otherwise. */
export function focus_range(
	project: Project.t,
	range: Loc.t,
	is_aside = false,
): void {
	const file = project.files.peek().find(({ name }) => name === range.file);
	if (file === undefined) return;
	batch(() => {
		project.current_file.value = file;
		project.tab.value = "Editor";
		project.to_select.value = { field: "editor", range, is_aside };
	});
}

/** Shows what the message is about. A range without a file is in one of the fields. */
export function go_to(project: Project.t, message: message): void {
	const { range } = message;
	if (range === undefined) return;
	if (range.file !== "") focus_range(project, range);
	else
		project.to_select.value = {
			field: project.messages.peek().intervention.includes(message)
				? "intervention"
				: "pause_condition",
			range,
		};
}

export function go_to_first_mistake(project: Project.t): void {
	const messages = errors(project);
	const index = messages.findIndex(
		(message) =>
			is_error(message) && project.messages.peek().model.includes(message),
	);
	if (index < 0) return;
	project.message_index.value = index;
	go_to(project, messages[index]);
}
