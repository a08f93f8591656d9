/**
 * What the analyser finds in the model while it is being written. It is asked once a model
 * without mistakes has been read, and only for what somebody wants to see.
 */
import { batch, effect, untracked } from "@preact/signals";
import type * as Manager from "../../core/api/manager.ts";
import type * as Public_data from "../../core/api/public_data.ts";
import * as Zado_dezira from "../../core/api/zado_dezira.ts";
import * as Loc from "../../core/dataStructures/loc.ts";
import * as Result_util from "../../core/dataStructures/result_util.ts";
import * as Latest from "./latest.ts";
import type * as Parameters from "./parameters.ts";
import type * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as State_error from "./state_error.ts";
import * as State_project from "./state_project.ts";

// Marks in the text

type mark = readonly [text: string, range: Loc.t];

const marks: readonly {
	readonly origin: Project.origin;
	readonly is_shown: (parameters: Parameters.t) => boolean;
	readonly find: (manager: Manager.t) => Manager.answer<readonly mark[]>;
}[] = [
	{
		origin: "dead rules",
		is_shown: ({ show_dead_rules }) => show_dead_rules,
		find: async (manager) =>
			Result_util.map(await manager.get_dead_rules(), (rules) =>
				rules.map((rule) => [`${name(rule)} can never apply.`, rule.position]),
			),
	},
	{
		origin: "dead agents",
		is_shown: ({ show_dead_agents }) => show_dead_agents,
		find: async (manager) =>
			Result_util.map(await manager.get_dead_agents(), (agents) =>
				agents.flatMap(({ ast, position_list }) =>
					position_list.map(
						(range) =>
							[`There is never ${article(ast)} ${ast}.`, range] as const,
					),
				),
			),
	},
	{
		origin: "steps without return",
		is_shown: (parameters) => parameters.show_non_weakly_reversible_transitions,
		find: async (manager) =>
			Result_util.map(
				await manager.get_non_weakly_reversible_transitions(),
				(found) =>
					found.map(([rule, steps]) => [
						describe_steps(rule, steps),
						rule.position,
					]),
			),
	},
];

const name = ({ label, ast }: Public_data.rule): string =>
	label === "" ? ast : `'${label}'`;

const article = (noun: string): string => (/^[aeiou]/i.test(noun) ? "an" : "a");

function describe_steps(
	...[rule, steps]: Public_data.separating_transition
): string {
	const [[before, after]] = steps;
	return steps.length === 1
		? `${name(rule)} turns ${before} into ${after}, and nothing leads back.`
		: `${name(rule)} takes ${steps.length} steps that nothing leads back from, like ${before} to ${after}.`;
}

/** A rule and its way back stand at one place, which gets the mark of the first. */
function messages(found: readonly mark[]): readonly Result_util.message[] {
	const by_place = new Map<string, Result_util.message>();
	for (const [text, range] of found) {
		const place = Loc.to_string(range);
		if (!Loc.is_dummy(range) && !by_place.has(place))
			by_place.set(place, { severity: "info", text, range });
	}
	return [...by_place.values()];
}

export function init(): void {
	const tasks = Latest.create();
	effect(() => {
		const project = State_project.current.value;
		const is_newest = Latest.begin(tasks);
		if (project === undefined) return;
		project.read_texts.value;
		const shown = marks.filter(({ is_shown }) =>
			is_shown(project.parameters.value),
		);
		// Whatever is found about an older text would stand at wrong places.
		if (project.is_read.value)
			untracked(() => mark_text(project, shown, is_newest));
	});
}

async function mark_text(
	project: Project.t,
	shown: typeof marks,
	is_newest: () => boolean,
): Promise<void> {
	const has_model = await project.tools.compilation;
	const found = new Map<Project.origin, readonly Result_util.message[]>();
	if (has_model)
		for (const { origin, find } of shown) {
			if (!is_newest()) return;
			const answer = await Project_tools.ask(project, find);
			if (Zado_dezira.is_overtaken(answer)) return;
			if (answer.kind === "Ok") found.set(origin, messages(answer.value));
		}
	if (!is_newest()) return;
	batch(() => {
		for (const { origin } of marks)
			State_error.set_errors(project, origin, found.get(origin) ?? []);
	});
}
