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
