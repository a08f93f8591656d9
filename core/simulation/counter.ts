/**
 * The clock of a run: the simulated time, the number of events, the limits of
 * both, and the points of the plot that fall due on the way. It also counts the
 * draws that came to nothing, by their cause.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import type * as Configuration from "../terms/configuration.ts";

export type efficiency = {
	/** By rule: how many draws in a row have come to nothing. */
	readonly consecutive: number[];
	/** Refused from outside. */
	consecutive_blocked: number;
	/** For two complexes, but the agents hung together. */
	no_more_binary: number;
	/** For one complex, but the agents were apart. */
	no_more_unary: number;
	/** The same agent was drawn twice. */
	clashing_instance: number;
	/** No draw at all: the clock was set to the time of an alarm. */
	time_correction: number;
};

export type t = {
	time: number;
	events: number;
	/** The number of the latest observation for a story, -1 before the first. */
	stories: number;
	/** The latest plot point, counted in periods from the start. */
	last_point: number;
	/** From this time on the next one is due, if points come at regular times. */
	next_point: number;
	/** When the event takes place that has just been drawn. */
	next_time: number;
	readonly stat: efficiency;
	readonly init_time: number;
	readonly init_event: number;
	/** From one plot point to the next. */
	readonly plot_period: Configuration.period;
	/** A run that has reached a limit may be given another one. */
	max_time: number | undefined;
	max_event: number | undefined;
};

export const create = ({
	init_t = 0,
	init_e = 0,
	max_time,
	max_event,
	plot_period,
	nb_rules,
}: {
	readonly init_t?: number;
	readonly init_e?: number;
	readonly max_time?: number | undefined;
	readonly max_event?: number | undefined;
	readonly plot_period: Configuration.period;
	readonly nb_rules: number;
}): t => ({
	time: init_t,
	events: init_e,
	stories: -1,
	last_point: 0,
	next_point: due_time(init_t, plot_period, 1),
	next_time: init_t,
	stat: {
		consecutive: new Array(nb_rules).fill(0),
		consecutive_blocked: 0,
		no_more_binary: 0,
		no_more_unary: 0,
		clashing_instance: 0,
		time_correction: 0,
	},
	init_time: init_t,
	init_event: init_e,
	plot_period,
	max_time,
	max_event,
});

// Asking

export const current_time = ({ time }: t): number => time;
export const current_event = ({ events }: t): number => events;

/** The limit itself is still part of the run. */
const check_time = ({ time, max_time }: t): boolean =>
	max_time === undefined || time <= max_time;

/** Whether there may be one more event. */
export const check_events = ({ events, max_event }: t): boolean =>
	max_event === undefined || events < max_event;

/** How much of the run is done, as a fraction; nothing without a limit. */
export const time_percentage = ({
	time,
	init_time,
	max_time,
}: t): number | undefined => fraction(time, init_time, max_time);

export const event_percentage = ({
	events,
	init_event,
	max_event,
}: t): number | undefined => fraction(events, init_event, max_event);

function fraction(
	now: number,
	start: number,
	end: number | undefined,
): number | undefined {
	if (end === undefined) return undefined;
	return end > start ? Math.min(1, (now - start) / (end - start)) : 1;
}

export const tracked_events = ({ stories }: t): number | undefined =>
	stories < 0 ? undefined : stories + 1;

export const null_events = ({ stat }: Pick<t, "stat">): number =>
	stat.consecutive_blocked +
	stat.no_more_binary +
	stat.no_more_unary +
	stat.clashing_instance;

export function limit({
	max_time,
	max_event,
}: t): Configuration.period | undefined {
	if (max_time !== undefined) return { kind: "DT", time: max_time };
	return max_event === undefined
		? undefined
		: { kind: "DE", events: max_event };
}

// Plot points

/**
 * The time of the next plot point, if it falls due by then; it counts as written. A
 * point belongs to the mixture as it is before the event at its end.
 */
export function next_due(counter: t, until: number): number | undefined {
	const { plot_period: period, init_time, init_event } = counter;
	const { max_time = Number.POSITIVE_INFINITY } = counter;
	if (period.kind === "DT") {
		if (!(Math.min(max_time, until) >= counter.next_point)) return undefined;
		const point = ++counter.last_point;
		counter.next_point = due_time(init_time, period, point + 1);
		return Math.min(max_time, init_time + point * period.time);
	}
	const point = Math.floor((counter.events - init_event) / period.events);
	const due = point - counter.last_point;
	if (!(due > 0)) return undefined;
	if (due > 1)
		throw new Failure.Invalid_argument(
			`Counter.next_due: ${due} plot points at one event`,
		);
	counter.last_point = point;
	return counter.time;
}

/**
 * A little before the point itself: 3 * 0.1 is more than 0.3, and a plot would lose
 * its last point, or the point at an alarm would come too late.
 */
const due_time = (
	init_time: number,
	period: Configuration.period,
	point: number,
): number =>
	period.kind === "DT" && period.time > 0
		? init_time + (point - 1e-9) * period.time
		: Number.POSITIVE_INFINITY;

// Moving on

/** Within this time no more plot points fall due than can be written in a moment. */
export const longest_step = ({ plot_period, next_point }: t): number =>
	plot_period.kind === "DT" && next_point < Number.POSITIVE_INFINITY
		? 100 * plot_period.time
		: Number.POSITIVE_INFINITY;

/**
 * Within this time, what reads the clock hardly changes: a small share of what the plot
 * shows as one step, or of a unit of time.
 */
export const short_step = ({ plot_period }: t): number =>
	(plot_period.kind === "DT" && plot_period.time > 0 ? plot_period.time : 1) /
	100;

/**
 * A time that is still to come, but before this one. It has no more digits than it
 * needs for that, though not fewer than users see.
 */
export function time_before({ time }: t, end: number): number {
	const scale = Math.abs(time) || Math.min(end, 1) || 1;
	const size = 1 + Math.floor(Math.log10(scale));
	for (let digits = 6; ; digits++) {
		const unit = 10 ** (size - digits);
		const next = (Math.floor(time / unit) + 1) * unit;
		if (next < end || digits === 15) return Number(next.toPrecision(15));
	}
}

/** Sets the clock to the time of an alarm. Answers whether the run may go on. */
export function one_time_correction_event(counter: t, time: number): boolean {
	counter.time = time;
	counter.stat.time_correction++;
	return check_time(counter) && check_events(counter);
}

/** An event of a rule of the model. */
export function one_event(counter: t, rule: number): void {
	counter.events++;
	counter.stat.consecutive[rule] = 0;
}

export type null_cause = Exclude<
	keyof efficiency,
	"consecutive" | "time_correction"
>;

/** Answers how many draws of the rule have now come to nothing in a row. */
export function one_null_event(
	counter: t,
	rule: number,
	cause: null_cause,
): number {
	counter.stat[cause]++;
	return ++counter.stat.consecutive[rule];
}

// Text and JSON

/** One line for each figure. */
export function print_efficiency(counter: Pick<t, "stat" | "events">): string {
	const { stat, events } = counter;
	const all = null_events(counter) + stat.time_correction;
	if (all === 0) return "";
	const share = (part: number, whole: number): string =>
		`${Nbr.short_text((100 * part) / whole, 4)}%`;
	const lines = [`${share(events, all + events)} of all draws were events`];
	const cause = (count: number, text: string): void => {
		if (count > 0) lines.push(`${share(count, all)} of the others: ${text}`);
	};
	cause(stat.no_more_unary, "the agents were in two complexes");
	cause(stat.no_more_binary, "the agents were in one complex");
	cause(stat.clashing_instance, "one agent was drawn for two");
	cause(stat.time_correction, "the clock was set to an alarm");
	return lines.join(Pp.line_break);
}

export const efficiency_codec: JsonUtil.codec<efficiency> =
	JsonUtil.record<efficiency>("Not a valid simulation efficiency", {
		consecutive: JsonUtil.map(
			JsonUtil.list(JsonUtil.int),
			(counts: number[]) => counts,
			(counts) => [...counts],
		),
		consecutive_blocked: JsonUtil.int,
		no_more_binary: JsonUtil.int,
		no_more_unary: JsonUtil.int,
		clashing_instance: JsonUtil.int,
		time_correction: JsonUtil.int,
	});
