/**
 * Runs a simulation event by event, and the interventions of its model: what is to
 * be done at certain times, or as soon as something holds.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Alg_dependencies from "../terms/alg_dependencies.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import type * as Interventions from "../terms/interventions.ts";
import type * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Counter from "./counter.ts";
import type * as Data from "./data.ts";
import * as Fluxmap from "./fluxmap.ts";
import * as Outdated from "./outdated.ts";
import * as Plot_line from "./plot_line.ts";
import * as Rule_interpreter from "./rule_interpreter.ts";
import type * as Trace from "./trace.ts";
import * as Waiting from "./waiting.ts";

/** The next time at which an intervention is looked at: a multiple of its period. */
type alarm = {
	readonly time: number;
	readonly multiple: number;
	readonly intervention: number;
};

/** Why a run has come to its end. */
export type end =
	| "Time_limit"
	| "Event_limit"
	/** An intervention has stopped it. */
	| "Intervention"
	/** No rule can be applied, and nothing else is going to happen. */
	| "Deadlock";

type flux_map = { readonly file: string; readonly flux: Fluxmap.flux };

export type t = {
	/** The earliest comes first. */
	readonly stopping_times: alarm[];
	/** By intervention: whether it may still fire. */
	readonly perturbations_alive: boolean[];
	/** By intervention: whether it has fired while the clock stood still. */
	readonly has_fired: boolean[];
	/** To be looked at after the next event, whatever that changes. */
	readonly force_test_perturbations: Set<number>;
	flux_maps: readonly flux_map[];
	readonly with_delta_activities: boolean;
	/** By intervention: its text, once somebody has asked for it. */
	readonly names: string[];
	end: end | undefined;
};

export type settings = {
	/** Whether to tell when no rule can be applied any more. */
	readonly report_when_stuck: boolean;
	/** So many draws of a rule may come to nothing in a row before its instances are counted. */
	readonly max_null_events: number;
};

export const default_settings: settings = {
	report_when_stuck: true,
	max_null_events: 1000,
};

export function empty(
	with_delta_activities: boolean,
	counter: Counter.t,
	model: Model.t,
): t {
	const { interventions } = model;
	const stopping_times: alarm[] = [];
	interventions.forEach(({ alarm, condition, repeat }, intervention) => {
		if (alarm !== undefined) {
			const period = Number(alarm.value);
			const multiple = 1 + Math.floor(counter.init_time / period);
			const time = multiple * period;
			insert({ time, multiple, intervention }, stopping_times);
			return;
		}
		for (const asked of [condition, repeat])
			if (Alg_dependencies.has_time_equality(model, asked))
				throw new ExceptionDefn.Malformed_Decl(
					"The clock jumps from event to event: only an intervention with an alarm can wait for one point in time",
					Loc.range_of(asked),
				);
	});
	return {
		stopping_times,
		perturbations_alive: interventions.map(() => true),
		has_fired: interventions.map(() => false),
		force_test_perturbations: new Set(),
		flux_maps: [],
		with_delta_activities,
		names: [],
		end: undefined,
	};
}

/** Alarms at one time go off in the order of their interventions. */
function insert(alarm: alarm, alarms: alarm[]): void {
	const place = alarms.findIndex(
		({ time, intervention }) =>
			time > alarm.time ||
			(time === alarm.time && intervention > alarm.intervention),
	);
	alarms.splice(place === -1 ? alarms.length : place, 0, alarm);
}

// Starting

/** Copies of what a rule creates, or amounts of tokens. */
export type initial_state = readonly (readonly [
	copies: Primitives.alg_expr,
	rule: Primitives.elementary_rule,
])[];

/**
 * Fills the mixture and looks at every intervention once. Answers whether one of
 * them has ended the run already. `pause` lets other work go first.
 */
export async function initialize(
	pause: () => Promise<void>,
	outputs: Data.outputs,
	graph: Rule_interpreter.t,
	state: t,
	initial_state: initial_state,
): Promise<boolean> {
	for (const [copies, rule] of initial_state) {
		await pause();
		add_copies(outputs, graph, rule, Rule_interpreter.value_alg(graph, copies));
	}
	Waiting.clear(graph.outdated.interventions);
	const is_stopped = graph.model.interventions.some((_, id) =>
		look_at(outputs, graph, state, id),
	);
	settle(graph, state);
	Plot_line.output(outputs, graph, graph.counter.time);
	return is_stopped;
}

function add_copies(
	outputs: Data.outputs,
	graph: Rule_interpreter.t,
	rule: Primitives.elementary_rule,
	copies: Nbr.t,
): void {
	const agent_types: number[] = [];
	for (const change of rule.inserted)
		if (change.kind === "Agent" && change.agent.kind === "Fresh")
			agent_types.push(change.agent.type);
	const origin: Trace.event_kind = { kind: "Init", agent_types };
	Nbr.iteri(
		() => {
			const outcome = Rule_interpreter.apply_given_rule(
				outputs,
				graph,
				rule,
				origin,
			);
			if (outcome !== "Applied")
				throw new ExceptionDefn.Internal_Error(
					`A part of the initial state can't be made: ${outcome}`,
				);
		},
		undefined,
		copies,
	);
}

// The next event

/** Does one step of the run. Answers whether that was the last one. */
export function one_event(
	outputs: Data.outputs,
	settings: settings,
	graph: Rule_interpreter.t,
	state: t,
): boolean {
	const { counter, random_state } = graph;
	if (!Counter.check_events(counter)) return ends(state, "Event_limit");
	const activity = Rule_interpreter.activity(graph);
	// Until the next event of rules that fire at random, at the sum of their rates.
	const dt = -Math.log(1 - Random_state.float(random_state, 1)) / activity;
	const time = activity > 0 ? counter.time + dt : Number.POSITIVE_INFINITY;
	const { max_time = Number.POSITIVE_INFINITY } = counter;
	const [alarm] = state.stopping_times;
	if (alarm !== undefined && alarm.time <= time && alarm.time <= max_time)
		return perturbate_with_backtrack(outputs, graph, state, alarm);
	if (activity === 0 && settings.report_when_stuck) report_deadlock(outputs, graph);
	if (time > max_time) {
		Plot_line.fill(outputs, graph, max_time - counter.time);
		counter.time = max_time;
		return ends(state, "Time_limit");
	}
	if (activity === 0) return ends(state, "Deadlock");

	Plot_line.fill(outputs, graph, dt);
	counter.time = time;
	const slot = Random_tree.random(random_state, graph.activities);
	const rule = slot >> 1;
	const is_unary = slot % 2 === 1;
	const outcome = Rule_interpreter.apply_drawn_instance(
		outputs,
		graph,
		rule,
		is_unary,
	);
	if (outcome !== "Applied") {
		...
	}
}
