/** The open projects, and which of them is shown. */
import { batch, effect, type Signal, signal, untracked } from "@preact/signals";
import * as Drafts from "./drafts.ts";
import * as Parameters from "./parameters.ts";
import * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as Storage from "./storage.ts";

/** The project that was opened last comes first. */
export const catalog = signal<readonly Project.t[]>([]);

export const current = signal<Project.t | undefined>(undefined);

/** Those of a new project. */
export const default_parameters = signal(Parameters.stored());

const current_key = "tolvappCurrentProject";

/** Brings back what was open when the page was left. */
export async function init(): Promise<void> {
	const projects = await Drafts.restore();
	const last = Storage.read(current_key);
	catalog.value = projects;
	current.value = projects.find(({ id }) => id === last) ?? projects[0];
	effect(() => {
		const project = current.value;
		Storage.write(current_key, project?.id);
		if (project !== undefined)
			untracked(() => {
				Project_tools.compile(project);
				put_in_front(project);
			});
	});
}

/**
 * Those that were shown last. Each keeps its tools, which have a copy of its model: those of
 * twenty projects would need gigabytes.
 */
let in_front: readonly Project.t[] = [];
const most_in_front = 4;

function put_in_front(project: Project.t): void {
	const others = in_front.filter(
		(other) => other !== project && catalog.peek().includes(other),
	);
	in_front = [project, ...others].slice(0, most_in_front);
	others.slice(most_in_front - 1).forEach(Project_tools.release);
}

/** Opens a project with one file, or goes to the one that has this name. */
export function add_project(
	id: string,
	file = Project.create_file(`${id}.duvov`, ""),
): Project.t {
	const known = catalog.peek().find((project) => project.id === id);
	const project = known ?? Project.create(id, default_parameters.peek());
	batch(() => {
		if (known === undefined) {
			project.files.value = [file];
			project.current_file.value = file;
			catalog.value = [project, ...catalog.peek()];
			Drafts.begin(project);
		}
		current.value = project;
	});
	return project;
}

export function select_project(project: Project.t): void {
	current.value = project;
}

/** Whether it has text that exists nowhere else. Ask before such a project is closed. */
export const is_unsaved = (project: Project.t): boolean =>
	project.files.value.some((file) => file.is_unsaved.value);

/** Whether it computes what nobody has seen yet. */
export const is_running = (project: Project.t): boolean =>
	project.run.value.state === "Running";

/** Closes it and forgets all that it holds. */
export function remove_project(project: Project.t): void {
	const remaining = catalog.peek().filter((other) => other !== project);
	batch(() => {
		catalog.value = remaining;
		if (current.peek() === project) current.value = remaining[0];
	});
	Drafts.forget(project);
	Project_tools.stop(project);
}

/** Without a project, those of new ones. */
export const parameters = (
	project: Project.t | undefined,
): Signal<Parameters.t> => project?.parameters ?? default_parameters;

export function update_parameters(
	project: Project.t | undefined,
	changed: Partial<Parameters.t>,
): void {
	const changing = parameters(project);
	changing.value = { ...changing.peek(), ...changed };
}

/** New projects begin with the parameters of this one, after a restart too. */
export function set_parameters_as_default(
	project: Project.t | undefined,
): void {
	default_parameters.value = parameters(project).peek();
	Parameters.store(default_parameters.peek());
}
