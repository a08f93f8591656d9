/**
 * What helps or hinders one rule or variable, and what it helps or hinders itself. Whoever
 * follows these influences comes from one to the next, and sees where it stands in the text.
 */
import { batch, computed, effect, untracked } from "@preact/signals";
import * as Public_data from "../../core/api/public_data.ts";
import * as Loc from "../../core/dataStructures/loc.ts";
import * as Turns from "../turns.ts";
import type * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as State_analysis from "./state_analysis.ts";
import * as State_error from "./state_error.ts";

type node = Public_data.node;

/** A rule without a name is known by what it does. */
export const name_of = (node: node): string =>
	node.kind === "rule" ? node.rule.label || node.rule.ast : node.variable.label;

const content = (node: node): Public_data.variable =>
	node.kind === "rule" ? node.rule : node.variable;

const key = ({ kind, id }: Public_data.short_node): string => `${kind} ${id}`;

const key_of = (node: node): string =>
	key(Public_data.short_node_of_refined_node(node));

/** The origin of the influences in the present model, where it may have another number. */
export function origin(project: Project.t): node | undefined {
	const { origin } = project.influence_view.value;
	if (origin === undefined) return;
	const nodes = State_analysis.nodes(project).map(Loc.value);
	if (nodes.includes(origin)) return origin;
	const find = (is_same: (node: node) => boolean): node | undefined =>
		nodes.find((node) => node.kind === origin.kind && is_same(node));
	const { label, ast } = content(origin);
	return (
		find((node) => name_of(node) === name_of(origin)) ??
		find((node) => content(node).ast === ast) ??
		// A rule without a name that has been changed still has its place.
		find(
			(node) =>
				content(node).label === label && key_of(node) === key_of(origin),
		)
	);
}

/** Asks for the influences that touch the origin, until the answer is called. */
export function follow(project: Project.t): () => void {
	const accuracy = computed(() => project.influence_view.value.accuracy);
	const is_at_cursor = computed(
		() => project.influence_view.value.is_at_cursor,
	);
	const present = computed(() => origin(project));
	const ends = [
		State_analysis.follow_nodes(project),
		effect(() => {
			const file = project.current_file.value;
			const cursor = file?.cursor.value;
			// Each text that is read brings new ones, and with them it is time to look again.
			const { is_awaited } = project.nodes.value;
			if (is_at_cursor.value && file && cursor && !is_awaited)
				untracked(() => look_at(project, file.name, cursor));
		}),
		State_analysis.follow(project, project.influences, () => {
			const chosen = accuracy.value;
			const node = present.value;
			if (node === undefined) return;
			const origin = Public_data.short_node_of_refined_node(node);
			return async (manager) =>
				manager.get_local_influence_map(
					await State_analysis.accuracy_so_far(manager, chosen, "medium"),
					undefined,
					undefined,
					1,
					origin,
				);
		}),
	];
	return () => {
		for (const end of ends) end();
	};
}

/** The influences, or why nobody knows them: without rules and variables there are none. */
export function finding(
	project: Project.t,
): Project.finding<Public_data.local_influence_map> {
	const nodes = project.nodes.value;
	const influences = project.influences.value;
	return {
		answer: nodes.answer?.kind === "Error" ? nodes.answer : influences.answer,
		is_awaited: nodes.is_awaited || influences.is_awaited,
	};
}

function look_at(project: Project.t, file: string, cursor: Loc.position): void {
	const is_about_to_move = project.to_select.value !== undefined;
	if (
		project.is_read.value &&
		!State_error.has_mistakes(project) &&
		!is_about_to_move
	)
		set_origin(project, node_at(project, file, cursor));
}

/** Both directions of a rule stand at one place: the one that is looked at stays. */
function node_at(
	project: Project.t,
	file: string,
	cursor: Loc.position,
): node | undefined {
	const nodes = State_analysis.nodes(project);
	const touching = nodes.filter(([, range]) =>
		Loc.is_included_in(range, file, cursor),
	);
	const near =
		touching.length > 0
			? touching
			: nodes.filter(([, range]) =>
					Loc.is_included_in(whole_lines(range), file, cursor),
				);
	const present = origin(project);
	return (near.find(([node]) => node === present) ?? near.at(0))?.[0];
}

const whole_lines = ({ file, from, to }: Loc.t): Loc.t => ({
	file,
	from: { ...from, chr: 0 },
	to: { ...to, chr: Infinity },
});

function set_origin(project: Project.t, origin: node | undefined): void {
	const view = project.influence_view.value;
	if (view.origin !== origin)
		project.influence_view.value = { ...view, origin };
}

/** Looks at this one, which the editor selects. */
export function go_to(
	project: Project.t,
	node: node,
	keeps_focus: boolean,
): void {
	batch(() => {
		set_origin(project, node);
		State_error.focus_range(project, content(node).position, keeps_focus);
	});
}

/** Goes to the first one of all, or to a neighbour of the origin. They stand in a ring. */
export function step(
	project: Project.t,
	step: "first" | "next" | "previous",
): void {
	const nodes = State_analysis.nodes(project).map(Loc.value);
	const here = origin(project);
	const place =
		step === "first" || here === undefined
			? 0
			: nodes.indexOf(here) + (step === "next" ? 1 : -1);
	const node = nodes.at(place % nodes.length);
	if (node !== undefined) go_to(project, node, true);
}

/** What touches the origin, each in the order of the model. */
export type sphere = {
	/** What it helps. */
	readonly positive_on: readonly node[];
	readonly negative_on: readonly node[];
	/** What helps it. */
	readonly positive_by: readonly node[];
	readonly negative_by: readonly node[];
};

/** An influence of the origin on itself only counts as one that it has. */
export function sphere({
	origin,
	map: { nodes, wakeup, inhibition },
}: Public_data.local_influence_map): sphere {
	const known = new Map(nodes.map((node) => [key_of(node), node]));
	const center = origin && key_of(origin);
	const around = (influences: Public_data.influences) => {
		const on: node[] = [];
		const by: node[] = [];
		for (const { key: from, value: targets } of influences)
			for (const { key: to } of targets) {
				const is_from_origin = key(from) === center;
				const other = known.get(key(is_from_origin ? to : from));
				if (other === undefined) continue;
				if (is_from_origin) on.push(other);
				else if (key(to) === center) by.push(other);
			}
		return { on, by };
	};
	const positive = around(wakeup);
	const negative = around(inhibition);
	return {
		positive_on: positive.on,
		negative_on: negative.on,
		positive_by: positive.by,
		negative_by: negative.by,
	};
}

/** All influences of the model, as the JSON text of a file. Without an answer, the messages say why. */
export async function whole_map(
	project: Project.t,
): Promise<readonly Blob[] | undefined> {
	const { accuracy } = project.influence_view.value;
	project.is_handing_over.value = true;
	const answer = await State_error.wrap(
		project,
		"analysis",
		Project_tools.ask(project, (manager) =>
			manager.get_influence_map_raw(accuracy),
		),
	);
	const parts = answer.kind === "Ok" ? await in_parts(answer.value) : undefined;
	project.is_handing_over.value = false;
	return parts;
}

/** In letters. */
const length_of_part = 1e6;

/** It may have 100 MB. The page would stand still while a browser takes that as a whole. */
async function in_parts(text: string): Promise<readonly Blob[]> {
	const pause = Turns.between_events();
	const parts: Blob[] = [];
	let from = 0;
	while (from < text.length) {
		let to = from + length_of_part;
		// Some letters have two halves.
		if ((text.codePointAt(to - 1) ?? 0) > 0xffff) to++;
		parts.push(new Blob([text.slice(from, to)]));
		from = to;
		await pause();
	}
	return parts;
}
