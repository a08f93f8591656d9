/**
 * When a run begins and ends, and when its plot has a point. Whoever starts it has the
 * first word, then the model; what neither says follows from the rest.
 */
import * as Failure from "../dataStructures/failure.ts";
import type * as Configuration from "../terms/configuration.ts";
import * as Counter from "./counter.ts";
import * as Plot from "./plot.ts";

/** Times, or numbers of events when the run counts in events. */
export type wishes = {
	readonly initial_value?: number | undefined;
	readonly limit?: number | undefined;
	readonly plot_period?: number | undefined;
	readonly counts_events?: boolean;
};

/** `given` is the time of the file that gives the initial state. */
export const start_time = (
	{ initial_value, counts_events }: wishes,
	{ initial_time }: Configuration.t,
	given?: number,
): number =>
	(counts_events ? undefined : initial_value) ?? given ?? initial_time ?? 0;

/** The clock of a run that begins at this time. */
export function counter(
	wishes: wishes,
	conf: Configuration.t,
	start: number,
	rules: number,
): Counter.t {
	const first_event = Math.trunc(
		(wishes.counts_events ? wishes.initial_value : undefined) ??
			conf.initial_event ??
			0,
	);
	const end = limit(wishes, conf, start, first_event);
	return Counter.create({
		init_t: start,
		init_e: first_event,
		max_time: end?.kind === "DT" ? end.time : undefined,
		max_event: end?.kind === "DE" ? end.events : undefined,
		plot_period: plot_period(wishes, conf, start, end),
		nb_rules: rules,
	});
}

function limit(
	{ limit, counts_events }: wishes,
	conf: Configuration.t,
	start: number,
	first_event: number,
): Configuration.period | undefined {
	if (limit === Number.POSITIVE_INFINITY) return undefined;
	const end: Configuration.period | undefined =
		limit === undefined
			? conf.limit
			: counts_events
				? { kind: "DE", events: Math.trunc(limit) }
				: { kind: "DT", time: limit };
	const refuse = (unit: string, first: number, last: number): never => {
		throw new Failure.Failure(
			`The run can't begin at ${unit} ${first} and end at ${unit} ${last}`,
		);
	};
	if (end?.kind === "DT" && end.time < start) refuse("time", start, end.time);
	if (end?.kind === "DE" && end.events < first_event)
		refuse("event", first_event, end.events);
	return end;
}

/** Without a word about it, a run has a point in every unit of time; a short one has more. */
function plot_period(
	{ plot_period, counts_events }: wishes,
	conf: Configuration.t,
	start: number,
	end: Configuration.period | undefined,
): Configuration.period {
	if (plot_period !== undefined)
		return counts_events
			? { kind: "DE", events: Math.ceil(plot_period) }
			: { kind: "DT", time: plot_period };
	if (conf.plot_period !== undefined) return conf.plot_period;
	if (counts_events || end?.kind === "DE") return { kind: "DE", events: 1 };
	const length = end?.kind === "DT" ? end.time - start : 0;
	const time = length > 0 ? Math.min(1, Plot.round_length(length / 100)) : 1;
	return { kind: "DT", time };
}
