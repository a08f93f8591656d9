/**
 * The agents that a rule speaks of before it is applied: one that its left side
 * matches, or one that it creates.
 */
import type * as Agent from "./agent.ts";

export type t =
	/** The node of a pattern; `component` is the pattern's place in the rule. */
	| {
			readonly kind: "Existing";
			readonly agent: Agent.t;
			readonly component: number;
	  }
	/** An agent of this type, numbered within the rule. */
	| { readonly kind: "Fresh"; readonly type: number; readonly id: number };
