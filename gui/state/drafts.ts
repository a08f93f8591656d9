/**
 * What a person types is kept by the browser as they go, and is back after a reload, a
 * restart or a crash. Each project has an entry of its own, and each entry belongs to one
 * window: a second window neither shows nor overwrites what is open in the first.
 */
import { effect } from "@preact/signals";
import * as Json from "../../core/dataStructures/json.ts";
import * as JsonUtil from "../../core/dataStructures/jsonUtil.ts";
import * as Kept_texts from "./kept_texts.ts";
import * as Log from "./log.ts";
import * as Parameters from "./parameters.ts";
import * as Project from "./project.ts";
import * as State_error from "./state_error.ts";
import * as State_file from "./state_file.ts";
import * as Storage from "./storage.ts";

type file = {
	readonly name: string;
	/** Of its text, as `Kept_texts` has them. */
	readonly pieces: readonly string[];
	readonly is_saved: boolean;
	readonly is_in_model: boolean;
};

type t = {
	readonly id: string;
	readonly files: readonly file[];
	readonly current_file: string | undefined;
	readonly parameters: Parameters.t;
	readonly intervention: string;
};

const codec = JsonUtil.open_record<t>({
	id: JsonUtil.string,
	files: JsonUtil.list(
		JsonUtil.open_record<file>({
			name: JsonUtil.string,
			pieces: JsonUtil.list(JsonUtil.string),
			is_saved: JsonUtil.bool,
			is_in_model: JsonUtil.bool,
		}),
	),
	current_file: JsonUtil.option(JsonUtil.string),
	parameters: Parameters.codec,
	intervention: JsonUtil.string,
});

const draft = (project: Project.t, texts: Kept_texts.t): t => ({
	id: project.id,
	files: project.files.value.map((file) => ({
		name: file.name,
		pieces: Kept_texts.keys(texts, file.name),
		is_saved: !file.is_unsaved.value,
		is_in_model: file.is_in_model.value,
	})),
	current_file: project.current_file.value?.name,
	parameters: project.parameters.value,
	intervention: project.intervention.value,
});

function project_of(
	draft: t,
	texts: Kept_texts.t,
	taken: readonly string[],
): Project.t {
	const id = Project.free_name(draft.id, taken);
	const project = Project.create(id, draft.parameters);
	const files = draft.files.map(({ name, is_saved, is_in_model }) => {
		const file = Project.create_file(name, texts.get(name)?.text ?? "");
		if (!is_saved) file.saved_text.value = undefined;
		file.is_in_model.value = is_in_model;
		return file;
	});
	project.files.value = files;
	project.current_file.value =
		files.find(({ name }) => name === draft.current_file) ?? files[0];
	project.intervention.value = draft.intervention;
	return project;
}

// Keeping

type entry = {
	readonly key: string;
	/** Writes what has changed since the last time. */
	readonly write: () => void;
	/** Ends the watch for changes. */
	readonly end: () => void;
};

const entries = new Map<Project.t, entry>();

const prefix = "tolvappProject ";

/** In milliseconds: no more typing than this is lost if the browser dies. */
const longest_delay = 500;

/** Keeps a new project from now on. Entries are in the order in which they were made. */
export function begin(project: Project.t): void {
	const key = `${prefix}${Date.now()} ${Math.random()}`;
	claim(key);
	keep(project, key, new Map());
}

function keep(project: Project.t, key: string, kept: Kept_texts.t): void {
	let timer: ReturnType<typeof setTimeout> | undefined;
	const write = (): void => {
		if (timer === undefined) return;
		clearTimeout(timer);
		timer = undefined;
		const texts = Kept_texts.write(key, kept, texts_of(project));
		// Until this is written, all that was kept before is still there.
		if (texts && Storage.write(key, written(draft(project, texts))))
			kept = texts;
		Kept_texts.sweep(key, kept);
		tell(project, kept === texts);
	};
	const end_watch = effect(() => {
		draft(project, kept);
		texts_of(project);
		timer ??= setTimeout(write, longest_delay);
	});
	const end = (): void => {
		end_watch();
		clearTimeout(timer);
	};
	entries.set(project, { key, write, end });
}

const texts_of = ({ files }: Project.t) =>
	files.value.map(({ name, text }) => [name, text.value] as const);

const written = (draft: t): string => Json.to_string(codec.to_json(draft));

/** Warns once that the browser has no room for the project, for as long as that is so. */
function tell(project: Project.t, is_kept: boolean): void {
	const is_told = project.messages.peek().draft.length > 0;
	if (is_kept !== is_told) return;
	const text =
		"The browser has no room to keep this project until the next start. Save its files before you leave.";
	State_error.set_errors(
		project,
		"draft",
		is_kept ? [] : [{ severity: "warning", text }],
	);
}

/** Keeps at once what has been typed, before the page goes. */
export function write_all(): void {
	for (const { write } of entries.values()) write();
}

export function forget(project: Project.t): void {
	const entry = entries.get(project);
	if (entry === undefined) return;
	entry.end();
	entries.delete(project);
	remove(entry.key);
}

function remove(key: string): void {
	Storage.write(key, undefined);
	Kept_texts.sweep(key, new Map());
}

// Coming back

/** The projects that are open in no other window, the newest first. */
export async function restore(): Promise<readonly Project.t[]> {
	const keys = Storage.keys()
		.filter((key) => key.startsWith(prefix) && !Kept_texts.is_piece(key))
		.sort();
	const are_free = await Promise.all(keys.map(claim));
	const projects: Project.t[] = [];
	keys.forEach((key, k) => {
		const text = are_free[k] ? Storage.read(key) : undefined;
		if (text === undefined) return;
		try {
			const draft = codec.of_json(Json.of_string(text));
			const taken = projects.map(({ id }) => id);
			const texts = Kept_texts.read(draft.files);
			const project = project_of(draft, texts, taken);
			// Each window that is opened beside others leaves one of these behind.
			if (taken.includes(draft.id) && State_file.is_untouched(project)) {
				remove(key);
				return;
			}
			projects.push(project);
			keep(project, key, texts);
		} catch (error) {
			Log.error(`The project under "${key}" can't be read`, error);
		}
	});
	return projects.reverse();
}

/**
 * Makes the entry that of this window, until the window is gone. Answers no if another one
 * has it; a page that is just being reloaded still has it for a moment.
 */
function claim(key: string): Promise<boolean> {
	const locks = globalThis.navigator?.locks;
	if (locks === undefined) return Promise.resolve(true);
	return new Promise((resolve) => {
		locks
			.request(key, { signal: AbortSignal.timeout(500) }, () => {
				resolve(true);
				return new Promise(() => {});
			})
			.catch(() => resolve(false));
	});
}
