/** What is there when a run begins. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import type * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import type * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Trace from "../trace/trace.ts";
import * as Graph_state from "./graph_state.ts";
import * as Rule_interpreter from "./rule_interpreter.ts";

/** So many copies are made between two pauses. */
const copies_at_once = 1 << 17;

/** Fills an empty mixture. `pause` lets other work go first. */
export async function fill(
	graph: Graph_state.t,
	initial_state: Model.initial_state,
	pause: () => Promise<void>,
): Promise<void> {
	for (const [copies, rule] of initial_state) {
		const amount = amount_of(graph, copies, rule);
		for (let done = 0; done === 0 || done < amount; done += copies_at_once) {
			await pause();
			add_copies(graph, rule, Math.min(copies_at_once, amount - done));
		}
	}
}

function amount_of(
	graph: Graph_state.t,
	[copies, range]: Loc.annoted<Primitives.alg_expr>,
	rule: Primitives.elementary_rule,
): number {
	const amount = Graph_state.value_alg(graph, copies);
	const count = Nbr.to_count(amount);
	if (count >= 0 && count <= Rule_interpreter.most_copies) return count;
	const what = Dezad_uzizovo.created_agents(graph.model, rule);
	throw new ExceptionDefn.Malformed_Decl(
		`A run can't begin with ${Nbr.short_text(Number(amount.value))} copies of ${what}`,
		range,
	);
}

function add_copies(
	graph: Graph_state.t,
	rule: Primitives.elementary_rule,
	copies: number,
): void {
	const agent_types: number[] = [];
	for (const change of rule.inserted)
		if (change.kind === "Agent" && change.agent.kind === "Fresh")
			agent_types.push(change.agent.type);
	const origin: Trace.event_kind = { kind: "Init", agent_types };
	for (let i = 0; i < copies; i++) {
		const outcome = Rule_interpreter.apply_given_rule(graph, rule, origin);
		if (outcome !== "Applied")
			throw new ExceptionDefn.Internal_Error(
				`A part of the initial state can't be made: ${outcome}`,
			);
	}
}
