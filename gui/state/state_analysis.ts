/**
 * What the analyser finds in the model while it is being written. It is asked once a model
 * without mistakes has been read, and only for what somebody wants to see.
 */
import { batch, computed, effect, untracked } from "@preact/signals";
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

/**
 * A rule and its way back stand at one place, which gets one mark. The analyser names the
 * last rule first, so that it is the rule and not its way back that remains.
 */
function messages(found: readonly mark[]): readonly Result_util.message[] {
	const by_place = new Map<string, Result_util.message>();
	for (const [text, range] of found)
		if (!Loc.is_dummy(range))
			by_place.set(Loc.to_string(range), { severity: "info", text, range });
	return [...by_place.values()];
}

export function init(): void {
	const tasks = Latest.create();
	// Each has a signal of its own, so that no other parameter has the model looked at anew.
	const switches = marks.map(({ is_shown }) =>
		computed(() =>
			is_shown(State_project.parameters(State_project.current.value).value),
		),
	);
	effect(() => {
		const project = State_project.current.value;
		const is_newest = Latest.begin(tasks);
		if (project === undefined) return;
		project.read_texts.value;
		const shown = marks.filter((_, kind) => switches[kind].value);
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
	const found = new Map<Project.origin, readonly Result_util.message[]>();
	if (await project.tools.compilation) {
		const map = await Project_tools.ask(project, (manager) =>
			manager.get_contact_map("medium"),
		);
		if (Zado_dezira.is_overtaken(map)) return;
		// Whoever writes first the rules, and last what there is at the start, would see all of
		// the text greyed until then.
		const is_begun = map.kind === "Error" || map.value.map.flat().length > 0;
		for (const { origin, find } of is_begun ? shown : []) {
			if (!is_newest()) return;
			const answer = await Project_tools.ask(project, find);
			if (Zado_dezira.is_overtaken(answer)) return;
			found.set(
				origin,
				Result_util.fold(answer, messages, (error) => error),
			);
			if (answer.kind === "Error") break;
		}
	}
	if (!is_newest()) return;
	batch(() => {
		for (const { origin } of marks)
			State_error.set_errors(project, origin, found.get(origin) ?? []);
	});
}

// What always holds

/**
 * Asks what holds in each model without mistakes, until the answer is called. What is known
 * of the last one stays while the text has mistakes.
 */
export function follow_constraints(project: Project.t): () => void {
	const looks = Latest.create();
	return effect(() => {
		project.model.value;
		const is_newest = Latest.begin(looks);
		untracked(async () => {
			await project.tools.compilation;
			if (!is_newest()) return;
			const [nodes, groups] = await Promise.all([
				Project_tools.ask(project, (manager) =>
					manager.get_pos_of_rules_and_vars(),
				),
				Project_tools.ask(project, (manager) => manager.get_constraints_list()),
			]);
			const answer = Result_util.bind(nodes, (nodes) =>
				Result_util.map(groups, (groups) => ({ groups, nodes })),
			);
			const is_of_no_use =
				answer.kind === "Error" &&
				(State_error.has_mistakes(project) || Zado_dezira.is_overtaken(answer));
			if (is_newest() && !is_of_no_use) project.constraints.value = answer;
		});
	});
}

/** Where the rules stand that name this agent, in their order. */
export function places_of_agent(
	{ nodes }: Project.constraints,
	agent: string,
): readonly Loc.t[] {
	const places = new Map<string, Loc.t>();
	for (const [node, range] of nodes)
		if (node.kind === "rule" && agents_of(node.rule.ast).has(agent))
			places.set(Loc.to_string(range), range);
	return [...places.values()];
}

const agents_of = (ast: string): ReadonlySet<string> =>
	new Set([...ast.matchAll(/([\w~+-]+)\(/g)].map(([, agent]) => agent));
