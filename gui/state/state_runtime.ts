/** Where the tools of the projects work: in workers, in the page, or outside of both. */
import { signal } from "@preact/signals";
import * as Api_common from "../../core/api/api_common.ts";
import type * as Manager from "../../core/api/manager.ts";
import * as Result_util from "../../core/dataStructures/result_util.ts";
import * as Local_programs from "./local_programs.ts";
import type * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as Runtime_processes from "./runtime_processes.ts";
import * as Runtime_web_workers from "./runtime_web_workers.ts";
import * as Shell from "./shell.ts";
import * as State_error from "./state_error.ts";
import * as Url_arguments from "./url_arguments.ts";

export type spec = {
	/** How the page's address names it. No other place has it. */
	readonly id: string;
	readonly label: string;
	/** Starts the tools of a project there. */
	readonly create_manager: (project: Project.t) => Result_util.t<Manager.t>;
};

const web_worker: spec = {
	id: "RuzedUvAraDuzera",
	label: "In the background",
	create_manager: () => Result_util.ok(Runtime_web_workers.web_workers()),
};

const embedded: spec = {
	id: "VaduvErAdazezaz",
	label: "In this page",
	create_manager: () => Result_util.ok(Runtime_web_workers.embedded()),
};

/** Those to choose from, the newest first. */
export const specs = signal<readonly spec[]>([web_worker, embedded]);

/** Serves the tools that are started next. */
export const current = signal(web_worker);

/** Reads the places that the page's address names. The first of them serves from now on. */
export function init(): void {
	const named = Url_arguments.values("host").flatMap((id) => add(id) ?? []);
	if (named.length > 0) current.value = named[0];
}

/** The place of that name, which can be chosen from now on. */
function add(id: string): spec | undefined {
	const known = specs.peek().find((spec) => spec.id === id);
	const spec = known ?? read_spec(id);
	if (known === undefined && spec !== undefined)
		specs.value = [spec, ...specs.peek()];
	return spec;
}

/** What an address stands for. Only the desktop window can start a program. */
function read_spec(id: string): spec | undefined {
	if (!URL.canParse(id)) return undefined;
	const { protocol, host, hostname, pathname, searchParams } = new URL(id);
	const remote = (name: string, reason: string): spec => ({
		id,
		label: searchParams.get("label") ?? name,
		create_manager: () => Api_common.error_result(reason),
	});
	if (protocol === "file:") {
		const program = decodeURIComponent(pathname).replace(/^\/(?=.:)/, "");
		if (Shell.is_there && program === "/DuvovSwitchman")
			return local(id, searchParams.get("label") ?? "In a local program");
		return remote(program, `This page can't start "${program}"`);
	}
	if (protocol !== "http:" && protocol !== "https:") return undefined;
	const address = `${protocol}//${host}${pathname}`.replace(/\/$/, "");
	return remote(hostname, `This page can't use the tools at ${address}`);
}

/** Where programs of their own do the work. If they can't, the page does it from then on. */
function local(id: string, label: string): spec {
	const spec: spec = {
		id,
		label,
		create_manager: (project) => {
			const go_on_without = (reason: string): void => {
				if (current.peek() === spec) current.value = web_worker;
				Project_tools.replace(project);
				const text = `The local simulator can't be started, so this page does its work. ${reason}`;
				State_error.set_errors(project, "run", [{ severity: "warning", text }]);
			};
			const { start } = Local_programs;
			return Result_util.ok(Runtime_processes.processes(start, go_on_without));
		},
	};
	return spec;
}

// The tools of a project

const places = new WeakMap<Manager.t, spec>();

export function create_manager(project: Project.t): Result_util.t<Manager.t> {
	const spec = current.peek();
	const created = spec.create_manager(project);
	if (created.kind === "Ok") places.set(created.value, spec);
	return created;
}

/** Where the tools of the project are, or would be. */
export const place = (project: Project.t | undefined): spec =>
	(project?.tools.manager && places.get(project.tools.manager)) ??
	current.value;

/**
 * Moves the tools of the project to the place of that name, and starts new ones there. Its
 * run does not move with them.
 */
export function set_backend(project: Project.t | undefined, id: string): void {
	const former = place(project);
	const spec = add(id);
	if (spec === undefined || spec === former) return;
	const last = current.peek();
	current.value = spec;
	if (project !== undefined && !Project_tools.replace(project))
		current.value = last;
}
