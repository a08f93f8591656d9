/** What the user is told of a run: how far it is, and in the end how it went. */
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Counter from "../simulation/counter.ts";
import type * as State_interpreter from "../simulation/state_interpreter.ts";
import type * as Configuration from "../terms/configuration.ts";

/** How far the run is; the bar takes the room that the numbers leave. */
export function line(
	columns: number,
	conf: Configuration.t,
	counter: Counter.t,
	seconds: number,
	can_pause: boolean,
): string {
	const events = Pp.counted(counter.events, "event");
	// Both results are fractions, where 1 is the whole run. A limit of time goes before one of
	// events; without either there is no end to measure against, and no bar.
	const done =
		Counter.time_percentage(counter) ?? Counter.event_percentage(counter);
	if (done === undefined) {
		const text = `time ${Nbr.short_text(counter.time, 6)}, ${events}`;
		const hint = `; Ctrl-C ${can_pause ? "pauses" : "ends"} the run`;
		// The hint is left out as a whole when it doesn't fit; the numbers are never cut.
		return text.length + hint.length > columns ? text : text + hint;
	}
	// Assumes that the rest goes as fast as before: 30 seconds for a quarter leave 30 * 0.75 /
	// 0.25 = 90. At 0 the division has no use, so nothing is foretold.
	const left =
		done > 0 ? `, ${duration((seconds * (1 - done)) / done)} left` : "";
	const text = ` ${Math.floor(100 * done)}%, ${events}${left}`;
	// The 2 columns are for the brackets.
	const size = Math.min(conf.progress_size, columns - text.length - 2);
	if (size < 5) return text.trimStart();
	const bar = conf.progress_mark.repeat(Math.round(done * size));
	return `[${bar.padEnd(size)}]${text}`;
}

/**
 * Each unit lasts until its number reaches 100: 100 seconds are "2 min", and 6000 seconds, which
 * are 100 minutes, are "2 h".
 */
function duration(seconds: number): string {
	if (seconds < 100) return `${Math.ceil(seconds)} s`;
	const minutes = seconds / 60;
	return minutes < 100
		? `${Math.round(minutes)} min`
		: `${Math.round(minutes / 60)} h`;
}

/** Why the run is over. */
export function reason(
	counter: Counter.t,
	{
		end,
		end_time = counter.time,
	}: Pick<State_interpreter.t, "end" | "end_time">,
): string {
	const time = Nbr.short_text(end_time, 6);
	switch (end) {
		case "Time_limit":
			return `The run reached its limit, time ${time}.`;
		case "Event_limit":
			return `The run reached its limit of ${Pp.counted(counter.events, "event")} at time ${time}.`;
		case "Intervention":
			return `An intervention stopped the run at time ${time}.`;
		case "Deadlock":
			return `The run ended at time ${time}: no rule can be applied any more.`;
		case undefined:
			return `The run was interrupted at time ${time}.`;
	}
}

/** What it had, and how fast it was. */
export function events(counter: Counter.t, seconds: number): string {
	const { stat, events, init_event } = counter;
	// Events that belong to the initial state are not counted as work of the run.
	const productive = events - init_event;
	// The lower bound keeps a run of no measurable length from dividing by zero.
	const speed = productive / Math.max(seconds, 1e-3);
	// `toPrecision` may answer with an exponent; `Number` turns "1.23e+4" back into 12300.
	const text = `It had ${Pp.counted(productive, "event")}, ${Number(speed.toPrecision(3))} a second`;
	const nulls = Counter.null_events(counter);
	if (nulls === 0) return `${text}.`;
	const causes = [
		[stat.clashing_instance, "one agent was drawn twice"],
		[stat.no_more_binary, "the agents hung together already"],
		[stat.no_more_unary, "the agents did not hang together"],
		[stat.consecutive_blocked, "the event was blocked"],
	] as const;
	// Causes that never occurred are not mentioned.
	const parts = causes.flatMap(([count, cause]) =>
		count > 0 ? [`${Pp.counted(count, "time")} ${cause}`] : [],
	);
	return `${text}, and ${Pp.counted(nulls, "null event")}: ${parts.join(Pp.comma)}.`;
}
