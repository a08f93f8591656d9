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

export type t = {
	/** The earliest comes first. */
	readonly stopping_times: alarm[];
	/** By intervention: whether it may still fire. */
	readonly perturbations_alive: boolean[];
	/** By intervention: whether it has fired while the clock stood still. */
	readonly has_fired: boolean[];
	/** Those whose condition depends on the time. */
	readonly time_dependent_perts: readonly number[];
	/** To be looked at after the next event, whatever that changes. */
	readonly force_test_perturbations: Set<number>;
	flux_maps: readonly {
		readonly file: string;
		readonly flux: Fluxmap.flux;
	}[];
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
		time_dependent_perts: time_dependent(model),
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

function time_dependent(model: Model.t): readonly number[] {
	const variables = new Set<number>();
	const interventions = new Set<number>();
	const add = (readers: Model.t["dependencies_in_time"]): void => {
		for (const { kind, id } of readers)
			if (kind === "ALG") variables.add(id);
			else if (kind === "MODIF") interventions.add(id);
	};
	add(model.dependencies_in_time);
	// The loop also visits what is added on the way.
	for (const id of variables) add(model.algs_reverse_dependencies[id]);
	return [...interventions].sort((a, b) => a - b);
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
	let stops = false;
	graph.model.interventions.forEach((_, id) => {
		stops ||= perturbate(outputs, graph, state, id);
	});
	settle(graph, state);
	Plot_line.output(outputs, graph, graph.counter.time);
	return stops;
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
