/**
 * What a run leaves besides its plot: snapshots, influence maps and printed files. Each
 * kind has a view of its own, and is asked for only while that is shown.
 */
import type * as Manager from "../../core/api/manager.ts";
import * as Result_util from "../../core/dataStructures/result_util.ts";
import type * as Flux_layout from "../../core/drawing/flux_layout.ts";
import * as Mixture from "../../core/drawing/mixture.ts";
import type * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";

export type kind = keyof Project.contents;

/** The name of the log among the printed files. */
export const log = "";

type source<content> = {
	readonly names: (manager: Manager.t) => Manager.answer<readonly string[]>;
	/** Answers `last` if nothing has changed since, so that nothing is drawn anew. */
	readonly content: (
		manager: Manager.t,
		name: string,
		last: content | undefined,
	) => Manager.answer<content>;
};

const sources: { readonly [of in kind]: source<Project.contents[of]> } = {
	Snapshots: {
		names: (manager) => manager.simulation_catalog_snapshot(),
		content: async (manager, name, last) =>
			last
				? Result_util.ok(last)
				: Result_util.map(
						await manager.simulation_detail_snapshot(name),
						Mixture.read,
					),
	},
	"Influences of the run": {
		names: (manager) => manager.simulation_catalog_din(),
		content: async (manager, name, last) =>
			Result_util.map(await manager.simulation_detail_din(name), (text) => {
				const map: Flux_layout.map = JSON.parse(text);
				const is_same =
					map.din_end === last?.din_end &&
					map.din_hits.join() === last.din_hits.join();
				return is_same ? last : map;
			}),
	},
	Outputs: {
		names: async (manager) =>
			Result_util.map(await manager.simulation_catalog_file_line(), (files) => [
				log,
				...files,
			]),
		content: async (manager, name, last) => {
			const lines =
				name === log
					? Result_util.map(
							await manager.simulation_detail_log_message(),
							(text) => (text === "" ? [] : text.split("\n")),
						)
					: await manager.simulation_detail_file_line(name);
			// Of a long file come the last lines, and before them how many are left out.
			return Result_util.map(lines, (lines) =>
				lines.length === last?.length && lines[0] === last[0] ? last : lines,
			);
		},
	},
};

export const is_kind = (tab: Project.tab): tab is kind => tab in sources;

/** Asks for what this view shows. It is shown once the answer is called. */
export async function look<of extends kind>(
	project: Project.t,
	kind: of,
): Promise<() => void> {
	const source: source<Project.contents[of]> = sources[kind];
	const answer = await Project_tools.ask(project, source.names);
	const names = answer.kind === "Ok" ? answer.value : [];
	const name = chosen(project, kind, names);
	const last = project.results.peek()[kind].current;
	const content =
		name === undefined
			? undefined
			: await Project_tools.ask(project, (manager) =>
					source.content(
						manager,
						name,
						last?.name === name ? last.content : undefined,
					),
				);
	return () => {
		const results = project.results.peek();
		const current =
			name !== undefined && content?.kind === "Ok"
				? { name, content: content.value }
				: undefined;
		if (
			current?.name === last?.name &&
			current?.content === last?.content &&
			names.join("\n") === results[kind].names.join("\n")
		)
			return;
		project.results.value = { ...results, [kind]: { names, current } };
	};
}

/** The one that the person wants to see, or else the newest; printed files before the log. */
function chosen(
	project: Project.t,
	kind: kind,
	names: readonly string[],
): string | undefined {
	const name = project.chosen_results.peek()[kind];
	if (name !== undefined && names.includes(name)) return name;
	return names.find((name) => name !== log) ?? names[0];
}

export function choose(project: Project.t, kind: kind, name: string): void {
	project.chosen_results.value = {
		...project.chosen_results.peek(),
		[kind]: name,
	};
}

// What is new

/** How many there are, and how many of them have come since the person last looked. */
export function counts(
	project: Project.t,
	kind: kind,
): { readonly all: number; readonly unseen: number } {
	const all = count(project, kind);
	const seen = project.seen_results.value[kind] ?? 0;
	return { all, unseen: Math.max(0, all - seen) };
}

function count(project: Project.t, kind: kind): number {
	const outputs = project.run.value.info?.simulation_info_output;
	if (outputs === undefined) return 0;
	switch (kind) {
		case "Snapshots":
			return outputs.simulation_output_snapshots;
		case "Influences of the run":
			return outputs.simulation_output_dins;
		case "Outputs":
			return (
				outputs.simulation_output_file_lines +
				Math.min(1, outputs.simulation_output_log_messages)
			);
	}
}

/** Whoever looks at a view has seen all that there is in it. */
export function see(project: Project.t): void {
	const kind = project.tab.value;
	if (!is_kind(kind)) return;
	const all = count(project, kind);
	const seen = project.seen_results.peek();
	if (seen[kind] !== all) project.seen_results.value = { ...seen, [kind]: all };
}
