/**
 * What a model file says about its runs: `%def: "seed" "7"`. The command line has
 * the last word.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import type * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";

/** So many events, or so much simulated time. */
export type period =
	| { readonly kind: "DE"; readonly events: number }
	| { readonly kind: "DT"; readonly time: number };

export type t = {
	/** How long the progress bar is, and what it is made of. */
	readonly progress_size: number;
	readonly progress_mark: string;
	/** Whether the end of a run in which nothing can happen any more is told. */
	readonly report_when_stuck: boolean;
	readonly initial_time: number | undefined;
	/** How many draws of a rule may fail in a row before all its instances are listed. */
	readonly max_null_events: number;
	readonly plot_file: string | undefined;
	readonly plot_period: period | undefined;
	readonly seed: number | undefined;
	readonly trace_file: string | undefined;
	readonly activities_file: string | undefined;
	/** The time or the number of events at which a run ends. */
	readonly limit: period | undefined;
	/** How many events have happened before the run starts. */
	readonly initial_event: number | undefined;
};

export const default_configuration: t = {
	progress_size: 50,
	progress_mark: "#",
	report_when_stuck: true,
	initial_time: undefined,
	max_null_events: 100,
	plot_file: undefined,
	plot_period: undefined,
	seed: undefined,
	trace_file: undefined,
	activities_file: undefined,
	limit: undefined,
	initial_event: undefined,
};

/** Which kinds of stories are asked for. */
export type story_compression = {
	readonly none: boolean;
	readonly weak: boolean;
	readonly strong: boolean;
};

/** The kind of files that they are written to. */
export type story_format = "dot" | "html" | "json";

export const no_stories: story_compression = {
	none: false,
	weak: false,
	strong: false,
};

export type parsed = {
	readonly conf: t;
	readonly story_compression: story_compression;
	readonly story_format: story_format;
	readonly story_file: string;
};

type value = Loc.annoted<string>;

export type declaration = readonly [
	name: Loc.annoted<string>,
	values: readonly value[],
];

// Reading

/** Of two declarations of one parameter the later one holds. */
export const parse = (declarations: readonly declaration[]): parsed =>
	declarations.reduce(add, {
		conf: default_configuration,
		story_compression: no_stories,
		story_format: "dot",
		story_file: "stories",
	});

function add(parsed: parsed, [[name, range], values]: declaration): parsed {
	const set = (conf: Partial<t>): parsed => ({
		...parsed,
		conf: { ...parsed.conf, ...conf },
	});
	const single = <T>(convert: (value: value) => T): T =>
		get_value(range, name, values, convert);
	switch (name) {
		case "progress_size":
			return set({ progress_size: single(int) });
		case "progress_mark":
			return set({ progress_mark: single(character) });
		case "report_when_stuck":
			return set({ report_when_stuck: single(bool) });
		case "initial_time":
			return set({ initial_time: single(float) });
		case "max_null_events":
			return set({ max_null_events: single(int) });
		case "plot_file":
			return set({ plot_file: single(text) });
		case "plot_period": {
			const plot_period = period(range, name, values);
			if (Number(values[0][0]) <= 0) refuse(values[0], "greater than 0");
			return set({ plot_period });
		}
		case "seed":
			return set({ seed: single(int) });
		case "trace_file":
			return set({ trace_file: single(text) });
		case "activities_file":
			return set({ activities_file: single(text) });
		case "limit":
			return set({ limit: period(range, name, values) });
		case "initial_event":
			return set({ initial_event: single(int) });
		case "stories":
			return { ...parsed, story_compression: compressions(values) };
		case "story_format":
			return { ...parsed, story_format: single(format) };
		case "story_file":
			return { ...parsed, story_file: single(text) };
		default:
			throw new ExceptionDefn.Malformed_Decl(
				`There is no parameter "${name}"`,
				range,
			);
	}
}

/** Converts the one value that the parameter must have. */
function get_value<T>(
	range: Loc.t,
	name: string,
	values: readonly value[],
	convert: (value: value) => T,
): T {
	if (values.length !== 1)
		throw new ExceptionDefn.Malformed_Decl(
			`Wrong number of values for the parameter ${name}`,
			range,
		);
	return convert(values[0]);
}

const refuse = ([text, range]: value, expected: string): never => {
	throw new ExceptionDefn.Malformed_Decl(
		`The value "${text}" should be ${expected}`,
		range,
	);
};

const text = ([text]: value): string => text;

const int = (value: value): number =>
	/^[-+]?\d+$/.test(value[0]) && Number.isSafeInteger(Number(value[0]))
		? Number(value[0])
		: refuse(value, "an integer");

const float = (value: value): number =>
	value[0].trim() !== "" && Number.isFinite(Number(value[0]))
		? Number(value[0])
		: refuse(value, "a real number");

const bool = (value: value): boolean =>
	value[0] === "true" ||
	(value[0] !== "false" && refuse(value, "true or false"));

const character = (value: value): string =>
	[...value[0]].length === 1 ? value[0] : refuse(value, "a single character");

const format = (value: value): story_format =>
	value[0] === "dot" || value[0] === "html" || value[0] === "json"
		? value[0]
		: refuse(value, "dot, html or json");

/** A length of time, or a number with its unit. */
function period(range: Loc.t, name: string, values: readonly value[]): period {
	const [length, unit] = values;
	if (values.length === 2 && unit[0] === "events")
		return { kind: "DE", events: int(length) };
	if (values.length === 2 && unit[0] !== "time")
		return refuse(unit, "events or time");
	const lengths = values.length === 2 ? [length] : values;
	const time = get_value(range, name, lengths, float);
	return { kind: "DT", time };
}

function compressions(values: readonly value[]): story_compression {
	const asked = { ...no_stories };
	for (const value of values) {
		const [kind] = value;
		if (kind !== "none" && kind !== "weak" && kind !== "strong")
			refuse(value, "none, weak or strong");
		else asked[kind] = true;
	}
	return asked;
}

// Text

/** As statements that `parse` reads back to the same configuration. */
export function print(conf: t): string {
	const entry = (name: string, ...values: readonly (string | number)[]) =>
		Pp.words(
			Marks.statement.parameter,
			...[name, ...values].map((word) => Marks.within(Marks.text, `${word}`)),
		) + Pp.line_break;
	const optional = (name: string, value: string | number | undefined) =>
		Pp.option(value, (value) => entry(name, value));
	const optional_period = (name: string, period: period | undefined) =>
		Pp.option(period, (period) =>
			period.kind === "DE"
				? entry(name, period.events, "events")
				: entry(name, period.time, "time"),
		);
	return [
		optional("seed", conf.seed),
		entry("report_when_stuck", `${conf.report_when_stuck}`),
		entry("max_null_events", conf.max_null_events),
		entry("progress_size", conf.progress_size),
		entry("progress_mark", conf.progress_mark),
		optional("initial_time", conf.initial_time),
		optional_period("plot_period", conf.plot_period),
		optional("plot_file", conf.plot_file),
		optional("trace_file", conf.trace_file),
		optional("activities_file", conf.activities_file),
		optional_period("limit", conf.limit),
		optional("initial_event", conf.initial_event),
	].join("");
}
