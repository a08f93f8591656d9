/**
 * What a person types is kept by the browser as they go, and is back after a reload, a
 * restart or a crash. Each project has an entry of its own, and each entry belongs to one
 * window: a second window neither shows nor overwrites what is open in the first.
 */
import { effect } from "@preact/signals";
import * as JsonUtil from "../../core/dataStructures/jsonUtil.ts";
import * as Disk from "./disk.ts";
import * as Log from "./log.ts";
import * as Parameters from "./parameters.ts";
import * as Project from "./project.ts";
import * as State_error from "./state_error.ts";
import * as State_file from "./state_file.ts";

type file = {
	readonly name: string;
	readonly text: string;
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

const no_file: file = {
	name: "model.duvov",
	text: "",
	is_saved: false,
	is_in_model: true,
};

const no_project = {
	id: "project",
	files: [],
	current_file: undefined,
	parameters: Parameters.of_model,
	intervention: "",
};

const codec = JsonUtil.lasting_record<t>(no_project, {
	id: JsonUtil.string,
	files: JsonUtil.list(
		JsonUtil.lasting_record(no_file, {
			name: JsonUtil.string,
			text: JsonUtil.string,
			is_saved: JsonUtil.bool,
			is_in_model: JsonUtil.bool,
		}),
	),
	current_file: JsonUtil.option(JsonUtil.string),
	parameters: Parameters.codec,
	intervention: JsonUtil.string,
});

const draft = (project: Project.t): t => ({
	id: project.id,
	files: project.files.value.map((file) => ({
		name: file.name,
		text: file.text.value,
		is_saved: !file.is_unsaved.value,
		is_in_model: file.is_in_model.value,
	})),
	current_file: project.current_file.value?.name,
	parameters: project.parameters.value,
	intervention: project.intervention.value,
});

function project_of(draft: t, taken: readonly string[]): Project.t {
	const id = Project.free_name(draft.id, taken);
	const project = Project.create(id, draft.parameters);
	const files = draft.files.map(({ name, text, is_saved, is_in_model }) => {
		const file = Project.create_file(name, text);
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
	keep(project, key);
}

function keep(project: Project.t, key: string): void {
	let timer: ReturnType<typeof setTimeout> | undefined;
	const write = (): void => {
		if (timer === undefined) return;
		clearTimeout(timer);
		timer = undefined;
		Disk.write(key, codec.to_json(draft(project))).then((is_kept) => {
			tell(project, is_kept);
			// There may be room again before anything else is typed.
			if (!is_kept && entries.has(project))
				timer ??= setTimeout(write, 10 * longest_delay);
		});
	};
	const end_watch = effect(() => {
		draft(project);
		timer ??= setTimeout(write, longest_delay);
	});
	const end = (): void => {
		end_watch();
		clearTimeout(timer);
	};
	entries.set(project, { key, write, end });
}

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
	Disk.write(entry.key, undefined);
}

// Coming back

/** The projects that are open in no other window, the newest first. */
export async function restore(): Promise<readonly Project.t[]> {
	await Disk.open();
	const keys = (await Disk.keys())
		.filter((key) => key.startsWith(prefix))
		.toSorted();
	const are_free = await Promise.all(keys.map(claim));
	const projects: Project.t[] = [];
	for (const key of keys.filter((_, k) => are_free[k]))
		try {
			const json = await Disk.read(key);
			if (json === undefined) continue;
			const draft = codec.of_json(json);
			const taken = projects.map(({ id }) => id);
			const project = project_of(draft, taken);
			// Each window that is opened beside others leaves one of these behind.
			if (taken.includes(draft.id) && State_file.is_untouched(project)) {
				Disk.write(key, undefined);
				continue;
			}
			projects.push(project);
			keep(project, key);
		} catch (error) {
			Log.error(`The project under "${key}" can't be read`, error);
		}
	return projects.reverse();
}

/**
 * Makes the entry that of this window, until the window is gone. Answers no if another one
 * has it; a page that is just being reloaded or has just died still has it for a moment.
 */
async function claim(key: string): Promise<boolean> {
	for (let tries = 1; !(await take(key)); tries++) {
		if (tries === 10) return false;
		await new Promise((resolve) => setTimeout(resolve, 50));
	}
	return true;
}

const take = (key: string): Promise<boolean> =>
	new Promise((resolve) => {
		const hold = (lock: Lock | null) => {
			resolve(lock !== null);
			return lock && new Promise(() => {});
		};
		// Only pages from a safe place have locks.
		if (!navigator.locks) resolve(true);
		else navigator.locks.request(key, { ifAvailable: true }, hold);
	});
