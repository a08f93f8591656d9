/**
 * Which interventions of a run are due: those whose alarm goes off, and those whose
 * condition holds as soon as it does. Functions that look at them answer whether one of
 * them stops the run.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Alg_dependencies from "../terms/alg_dependencies.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import type * as Model from "../terms/model.ts";
import * as Activities from "./activities.ts";
import * as Effects from "./effects.ts";
import * as Graph_state from "./graph_state.ts";
import * as Waiting from "./waiting.ts";

/** The next time at which an intervention is looked at: a multiple of its period. */
type alarm = {
	readonly time: number;
	readonly multiple: number;
	readonly intervention: number;
};

export type t = {
	/** The earliest comes first. */
	readonly alarms: alarm[];
	/** By intervention: whether it may still fire. */
	readonly perturbations_alive: boolean[];
	/** By intervention: whether it has yet to fire at the present moment. */
	readonly perturbations_not_done_yet: boolean[];
	/** To be looked at after the next event, whatever that changes. */
	readonly force_test_perturbations: Set<number>;
	/** By intervention: its text, once somebody has asked for it. */
	readonly names: string[];
};

/** For a run that begins at this time. */
export function create(model: Model.t, init_time: number): t {
	const { interventions } = model;
	const alarms: alarm[] = [];
	interventions.forEach(({ alarm, condition, repeat }, intervention) => {
		if (alarm !== undefined) {
			const period = Number(alarm.value);
			const multiple = 1 + Math.floor(init_time / period);
			const first = alarm_at(multiple, period, intervention);
			// 0.3 / 0.1 is less than 3, and a run from there on would begin with an alarm.
			const next = alarm_at(multiple + 1, period, intervention);
			insert(alarms, first.time > init_time ? first : next);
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
		alarms,
		perturbations_alive: interventions.map(() => true),
		perturbations_not_done_yet: interventions.map(() => true),
		force_test_perturbations: new Set(),
		names: [],
	};
}

export const copy = (due: t): t => ({
	...due,
	alarms: [...due.alarms],
	perturbations_alive: [...due.perturbations_alive],
	perturbations_not_done_yet: [...due.perturbations_not_done_yet],
	force_test_perturbations: new Set(due.force_test_perturbations),
});

// Alarms

/** 3 * 0.1 is more than 0.3, and would come after a run that ends there. */
const alarm_at = (
	multiple: number,
	period: number,
	intervention: number,
): alarm => ({
	time: Number((multiple * period).toPrecision(15)),
	multiple,
	intervention,
});

/** Alarms at one time go off in the order of their interventions. */
function insert(alarms: alarm[], alarm: alarm): void {
	const place = alarms.findIndex(
		({ time, intervention }) =>
			time > alarm.time ||
			(time === alarm.time && intervention > alarm.intervention),
	);
	alarms.splice(place === -1 ? alarms.length : place, 0, alarm);
}

/** When the next alarm goes off. */
export const next_alarm = ({ alarms }: t): number =>
	alarms.at(0)?.time ?? Number.POSITIVE_INFINITY;

/** The next alarm goes off: the clock shows its time. */
export function go_off(due: t, graph: Graph_state.t): boolean {
	const alarm = due.alarms.shift();
	if (alarm === undefined) return false;
	const { intervention, multiple } = alarm;
	const is_stopped = between_events(due, graph, () =>
		perturbate(due, graph, intervention, true),
	);
	const period = graph.model.interventions[intervention].alarm;
	if (period !== undefined && due.perturbations_alive[intervention])
		insert(
			due.alarms,
			alarm_at(multiple + 1, Number(period.value), intervention),
		);
	return is_stopped;
}

// Looking at them

/** Looks at every intervention once, when the run begins. */
export function begin(due: t, graph: Graph_state.t): boolean {
	Waiting.clear(graph.outdated_elements.interventions);
	const is_stopped = graph.model.interventions.some(
		(_, id) => perturbate(due, graph, id, true) || look_at_outdated(due, graph),
	);
	settle(due, graph);
	return is_stopped;
}

/** Looks at whatever the latest event may have made due. */
export function after_event(due: t, graph: Graph_state.t): boolean {
	const { interventions } = graph.outdated_elements;
	if (interventions.length === 0 && due.force_test_perturbations.size === 0)
		return false;
	for (const id of due.force_test_perturbations) Waiting.add(interventions, id);
	due.force_test_perturbations.clear();
	if (!is_any_due(graph)) {
		Waiting.clear(interventions);
		return false;
	}
	const is_stopped = look_at_outdated(due, graph);
	settle(due, graph);
	return is_stopped;
}

/** Few events make a condition hold, and the others need no more than this. */
function is_any_due(graph: Graph_state.t): boolean {
	const { items, length } = graph.outdated_elements.interventions;
	for (let i = 0; i < length; i++) {
		const { condition } = graph.model.interventions[items[i]];
		if (Graph_state.value_bool(graph, Loc.value(condition))) return true;
	}
	return false;
}

/**
 * Looks at whatever is due because time has gone by, or because of what is done now.
 * `act` answers whether that stops the run already.
 */
export function between_events(
	due: t,
	graph: Graph_state.t,
	act = () => false,
): boolean {
	hold_back(due, graph);
	const is_stopped = act() || look_at_outdated(due, graph);
	settle(due, graph);
	return is_stopped;
}

/**
 * That the clock has moved is no reason to fire again: what has fired since the latest
 * event waits for the next one, unless its condition has ceased to hold meanwhile.
 */
function hold_back(
	{ force_test_perturbations }: t,
	graph: Graph_state.t,
): void {
	const { interventions } = graph.outdated_elements;
	const outdated = interventions.items.slice(0, interventions.length);
	Waiting.clear(interventions);
	for (const id of outdated) {
		const { condition } = graph.model.interventions[id];
		if (
			force_test_perturbations.has(id) &&
			Graph_state.value_bool(graph, Loc.value(condition))
		)
			continue;
		force_test_perturbations.delete(id);
		Waiting.add(interventions, id);
	}
}

function look_at_outdated(due: t, graph: Graph_state.t): boolean {
	const { interventions } = graph.outdated_elements;
	while (interventions.length > 0) {
		const outdated = interventions.items.slice(0, interventions.length).sort();
		Waiting.clear(interventions);
		for (const [i, id] of outdated.entries())
			if (perturbate(due, graph, id, false)) {
				// A run that goes on after all still owes them a look.
				for (const other of outdated.subarray(i + 1))
					due.force_test_perturbations.add(other);
				return true;
			}
	}
	return false;
}

/** After all interventions of one moment. */
function settle({ perturbations_not_done_yet }: t, graph: Graph_state.t): void {
	perturbations_not_done_yet.fill(true);
	Activities.update_outdated_activities(graph);
}

/** Applies the effects of the intervention if its condition holds. */
function perturbate(
	due: t,
	graph: Graph_state.t,
	id: number,
	is_its_time: boolean,
): boolean {
	const { perturbations_alive, perturbations_not_done_yet, names } = due;
	const intervention = graph.model.interventions[id];
	const has_alarm = intervention.alarm !== undefined;
	if (
		!perturbations_alive[id] ||
		!perturbations_not_done_yet[id] ||
		(has_alarm && !is_its_time) ||
		!Graph_state.value_bool(graph, Loc.value(intervention.condition))
	)
		return false;
	perturbations_not_done_yet[id] = false;
	names[id] ??= Dezad_uzizovo.name_of_perturbation(graph.model, intervention);
	if (Loc.value(intervention.repeat).kind === "False")
		Effects.prepare(graph, intervention.effect);
	const is_stopped = intervention.effect.some((effect) =>
		Effects.do_modification(graph, effect, names[id]),
	);
	perturbations_alive[id] = Graph_state.value_bool(
		graph,
		Loc.value(intervention.repeat),
	);
	if (!perturbations_alive[id]) graph.outdated_elements.is_deaf[id] = 1;
	else if (!has_alarm) due.force_test_perturbations.add(id);
	return is_stopped;
}
