/** What happened in a run, step by step, as stories are made from it. */
import type * as Agent from "../site_graphs/agent.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";

export type simulation_info<profiling> = {
	readonly story_id: number;
	readonly story_time: number;
	readonly story_event: number;
	readonly profiling_info: profiling;
};

export type event_kind =
	/** An elementary rule. */
	| { readonly kind: "Rule"; readonly rule: number }
	/** The types of the agents that the initial state creates. */
	| { readonly kind: "Init"; readonly agent_types: readonly number[] }
	| { readonly kind: "Intervention"; readonly name: string };

type event = Instantiation.event<Agent.t>;
type info = simulation_info<undefined>;

export type step =
	/** In the next real step the first identifier stands for the second agent. */
	| { readonly kind: "Substitution"; readonly id: number; readonly of: number }
	| {
			readonly kind: "RuleEvent";
			readonly rule: number;
			readonly event: event;
			readonly info: info;
	  }
	| {
			readonly kind: "InterventionEvent";
			readonly name: string;
			readonly event: event;
			readonly info: info;
	  }
	| {
			readonly kind: "InitialState";
			readonly actions: readonly Instantiation.action<Agent.t>[];
	  }
	| {
			readonly kind: "Observation";
			readonly name: string;
			readonly tests: readonly (readonly Instantiation.test<Agent.t>[])[];
			readonly info: info;
	  }
	| { readonly kind: "EmptyStep"; readonly text: string };

// Asking

type test = Instantiation.test<Agent.t>;
type action = Instantiation.action<Agent.t>;
type side_effect = Instantiation.side_effect<Agent.t>;

/** In the order in which things happened. */
export const compare_infos = (
	a: simulation_info<unknown>,
	b: simulation_info<unknown>,
): number =>
	a.story_event - b.story_event ||
	a.story_time - b.story_time ||
	a.story_id - b.story_id;

/** Nothing for steps that stand for no moment of the run. */
export const simulation_info_of_step = (step: step): info | undefined =>
	"info" in step ? step.info : undefined;

export function tests_of_step(step: step): readonly test[] {
	if (step.kind === "Observation") return step.tests.flat();
	if (!("event" in step)) return [];
	const { tests, connectivity_tests } = step.event;
	return [...tests.flat(), ...connectivity_tests];
}

export function actions_of_step(
	step: step,
): readonly [actions: readonly action[], broken: readonly side_effect[]] {
	if ("event" in step) return [step.event.actions, step.event.side_effects_src];
	return [step.kind === "InitialState" ? step.actions : [], []];
}

export const created_agents_of_actions = (
	actions: readonly action[],
): readonly Agent.t[] =>
	actions.flatMap((action) =>
		action.kind === "CreateAgent" ? [action.agent] : [],
	);
