/**
 * What the analyser finds in the model while it is being written. It is asked about each
 * model without mistakes, and only for what somebody wants to see.
 */
import {
	batch,
	computed,
	effect,
	type Signal,
	untracked,
} from "@preact/signals";
import * as Findings from "../../core/api/findings.ts";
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

type question<Value> = (manager: Manager.t) => Manager.answer<Value>;

/**
 * Puts a question about the last model without mistakes. Nothing comes back if a newer answer
 * is about to come, or if there has been no such model yet. Whoever asks an analyser that has
 * failed hears the same: that is one message.
 */
async function ask<Value>(
	project: Project.t,
	question: question<Value>,
	is_newest: () => boolean,
): Promise<Result_util.t<Value> | undefined> {
	const { compilation } = project.tools;
	await compilation;
	if (compilation === undefined || !is_newest()) return;
	let asked: Manager.t | undefined;
	const answer = await Project_tools.ask(project, (manager) => {
		asked = manager;
		return question(manager);
	});
	// New tools get the model again, and everybody asks again then.
	const is_lost = asked !== project.tools.manager;
	if (!is_newest() || is_lost || Zado_dezira.is_overtaken(answer)) return;
	if (answer.kind === "Error") {
		if (State_error.has_mistakes(project)) return;
		State_error.set_errors(project, "analysis", answer.error);
	}
	return answer;
}

/**
 * Keeps the answer to a question for as long as somebody looks at it, until the function that
 * comes back is called. It is put again whenever a signal changes that `choose` reads. The last
 * answer stays until the next one is there, and while the text has mistakes. It goes with its
 * question: else it would be back for a moment with the next one.
 */
export function follow<Value>(
	project: Project.t,
	finding: Signal<Project.finding<Value>>,
	choose: () => question<Value> | undefined,
): () => void {
	const tasks = Latest.create();
	return effect(() => {
		const question = choose();
		const is_newest = Latest.begin(tasks);
		if (question === undefined) {
			finding.value = { answer: undefined, is_awaited: false };
			return;
		}
		untracked(async () => {
			finding.value = { ...finding.value, is_awaited: true };
			const answer = await ask(project, question, is_newest);
			if (is_newest())
				finding.value = {
					answer: answer ?? finding.value.answer,
					is_awaited: false,
				};
		});
	});
}

/**
 * Whoever writes the rules first, and last what there is at the start, would hear until then
 * that nothing can happen. They get a less exact answer, about what the rules name.
 */
export async function accuracy_so_far(
	manager: Manager.t,
	chosen: Public_data.accuracy_level,
	until_then: Public_data.accuracy_level,
): Promise<Public_data.accuracy_level> {
	if (chosen === "low" || chosen === until_then) return chosen;
	const map = await manager.get_contact_map("medium");
	return map.kind === "Ok" && is_empty(map.value) ? until_then : chosen;
}

const is_empty = ({ map }: Public_data.contact_map): boolean =>
	map.flat().length === 0;

export function follow_contact_map(project: Project.t): () => void {
	// Nothing else that is chosen there needs another map.
	const accuracy = computed(() => project.contact_map_view.value.accuracy);
	return follow(project, project.contact_map, () => {
		const chosen = accuracy.value;
		project.model.value;
		return async (manager) =>
			manager.get_contact_map(await accuracy_so_far(manager, chosen, "low"));
	});
}

export const follow_constraints = (project: Project.t): (() => void) =>
	follow(project, project.constraints, () => {
		project.model.value;
		return (manager) => manager.get_constraints_list();
	});

export const follow_polymers = (project: Project.t): (() => void) =>
	follow(project, project.polymers, () => {
		const { accuracy_cm, accuracy_scc } = project.polymer_view.value;
		project.model.value;
		return async (manager) =>
			manager.get_polymers(
				await accuracy_so_far(manager, accuracy_cm, "low"),
				await accuracy_so_far(manager, accuracy_scc, "low"),
			);
	});

export const follow_nodes = (project: Project.t): (() => void) =>
	follow(project, project.nodes, () => {
		project.model.value;
		return (manager) => manager.get_pos_of_rules_and_vars();
	});

/** Where the rules stand that name this agent, in their order. */
export function places_of_agent(
	project: Project.t,
	agent: string,
): readonly Loc.t[] {
	const places = new Map<string, Loc.t>();
	for (const [node, range] of nodes(project))
		if (node.kind === "rule" && agents_of(node.rule.ast).has(agent))
			places.set(Loc.to_string(range), range);
	return [...places.values()];
}

const agents_of = (ast: string): ReadonlySet<string> =>
	new Set([...ast.matchAll(/([\w~+-]+)\(/g)].map(([, agent]) => agent));

/** The rules and variables of the last model without mistakes, as far as they are known. */
export function nodes({
	nodes,
}: Project.t): readonly Loc.annoted<Public_data.node>[] {
	const { answer } = nodes.value;
	return answer?.kind === "Ok" ? answer.value : [];
}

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
				rules.map((rule) => [Findings.dead_rule(rule), rule.position]),
			),
	},
	{
		origin: "dead agents",
		is_shown: ({ show_dead_agents }) => show_dead_agents,
		find: async (manager) =>
			Result_util.map(await manager.get_dead_agents(), (agents) =>
				agents.flatMap((agent) =>
					agent.position_list.map(
						(range) => [Findings.dead_agent(agent), range] as const,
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
					found.map((steps) => [
						Findings.steps_without_return(steps),
						steps[0].position,
					]),
			),
	},
];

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
	State_error.set_errors(project, "analysis", []);
	const is_model = await project.tools.compilation;
	const answer = is_model
		? await ask(project, (manager) => find_marks(manager, shown), is_newest)
		: Result_util.ok(no_marks);
	if (answer === undefined || !is_newest()) return;
	const found = answer.kind === "Ok" ? answer.value : no_marks;
	batch(() => {
		for (const { origin } of marks)
			State_error.set_errors(project, origin, found.get(origin) ?? []);
	});
}

type found = ReadonlyMap<Project.origin, readonly Result_util.message[]>;

const no_marks: found = new Map();

async function find_marks(
	manager: Manager.t,
	shown: typeof marks,
): Manager.answer<found> {
	const map = await manager.get_contact_map("medium");
	if (map.kind === "Error") return map;
	// Else all of the text would be greyed while its first half is being written.
	if (is_empty(map.value)) return Result_util.ok(no_marks);
	const found = new Map<Project.origin, readonly Result_util.message[]>();
	for (const { origin, find } of shown) {
		const answer = await find(manager);
		if (answer.kind === "Error") return answer;
		found.set(origin, messages(answer.value));
	}
	return Result_util.ok(found);
}
