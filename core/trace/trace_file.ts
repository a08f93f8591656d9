/**
 * Traces as JSON. A file holds the model, then the steps in their order; they are
 * written while the run goes on and read one by one, so that no side ever holds a
 * whole trace.
 */
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Agent from "../site_graphs/agent.ts";
import * as Instantiation_codec from "../site_graphs/instantiation_codec.ts";
import * as Model from "../terms/model.ts";
import type * as Trace from "./trace.ts";

// Simulation information

const invalid_info = "Not a correct simulation information";

const info_codec = <profiling>(
	time: JsonUtil.codec<number>,
	profiling: JsonUtil.codec<profiling>,
): JsonUtil.codec<Trace.simulation_info<profiling>> =>
	JsonUtil.row<Trace.simulation_info<profiling>>(invalid_info, {
		story_id: JsonUtil.int,
		story_time: time,
		story_event: JsonUtil.int,
		profiling_info: profiling,
	});

/** The form in stories; the time has to be a real there. */
export const simulation_info_codec = <profiling>(
	profiling: JsonUtil.codec<profiling>,
): JsonUtil.codec<Trace.simulation_info<profiling>> =>
	info_codec(
		{
			to_json: Json.real,
			of_json: (json) => {
				if (Json.is_real(json)) return json.value;
				return Json.refuse(invalid_info, json);
			},
		},
		profiling,
	);

const time_digits = 13;

const short_time: JsonUtil.codec<number> = {
	...JsonUtil.float,
	to_json: (time) => Json.real(Number(time.toPrecision(time_digits))),
};

/** The same number as the short form of a time, in less time but perhaps more digits. */
export function time_text(time: number): string {
	const text = time.toPrecision(time_digits);
	return text.length > time_digits ? text : `${text}.0`;
}

// Steps

type written_step =
	Exclude<Trace.step, { kind: "EmptyStep" }> | { readonly kind: "EmptyStep" };

function codec(
	{ action, event, test }: ReturnType<typeof Instantiation_codec.tree<Agent.t>>,
	info: JsonUtil.codec<Trace.simulation_info<undefined>>,
): JsonUtil.codec<Trace.step> {
	const { int, list, string } = JsonUtil;
	return JsonUtil.map<written_step, Trace.step>(
		JsonUtil.variant<written_step>("Invalid step", {
			Substitution: [0, { id: int, of: int }],
			RuleEvent: [1, { rule: int, event, info }],
			InterventionEvent: [2, { name: string, event, info }],
			InitialState: [3, { actions: list(action) }],
			Observation: [4, { name: string, tests: list(list(test)), info }],
			EmptyStep: [5, {}],
		}),
		(step) => step,
		(step) => (step.kind === "EmptyStep" ? { ...step, text: "" } : step),
	);
}

/** The form in traces. The text of an empty step is not written. */
export const step_codec: JsonUtil.codec<Trace.step> = codec(
	Instantiation_codec.compact(Agent.codec),
	info_codec(short_time, JsonUtil.unit),
);

/** The form in stories. */
export const tree_step_codec: JsonUtil.codec<Trace.step> = codec(
	Instantiation_codec.tree(Agent.codec),
	simulation_info_codec(JsonUtil.unit),
);

// Writing files

/** What the lists in a trace hold, for whoever reads one without this program. */
export const dictionary: Json.t = Json.object([
	Agent.dictionary,
	Instantiation_codec.dictionary,
	[
		"simulation_info",
		["story_id", "story_time", "story_event", "profiling_info"],
	],
	[
		"step",
		[
			["Substitution", "agent_id", "agent_id"],
			["Rule", "rule_id", "event", "simulation_info"],
			["Intervention", "name", "event", "simulation_info"],
			["Init", "actions"],
			["Observation", "name", "tests", "simulation_info"],
			["Dummy"],
		],
	],
]);

/** Everything before the first step. The steps follow, with commas between them. */
export function init_trace_file(
	model: Model.t,
	sink: Json.sink,
	uuid?: number,
): void {
	sink(uuid === undefined ? "{" : `{"uuid":"${uuid}",`);
	sink('"dict":');
	Json.write(dictionary, sink);
	sink(',"model":');
	JsonUtil.write(model, Model.codec, sink);
	sink(',"trace":[');
}

/** What closes the list of steps, and the trace. */
export const end = "]}";

// Reading files

function read_key(lexer: Json.lexer, expected: string): void {
	assert_field(Json.read_string(lexer), expected);
	Json.expect(lexer, ":");
}

function assert_field(key: string, expected: string): void {
	if (key !== expected)
		throw new Failure.Failure(
			`This is no trace: "${expected}" was expected in place of "${key}"`,
		);
}

/** Reads up to the model. A number that can't be read is as good as none. */
function read_trace_headers(lexer: Json.lexer): number | undefined {
	let key = Json.read_string(lexer);
	let uuid: number | undefined;
	if (key === "uuid") {
		Json.expect(lexer, ":");
		const text = Json.read_string(lexer);
		if (/^-?\d+$/.test(text)) uuid = Number(text);
		Json.expect(lexer, ",");
		key = Json.read_string(lexer);
	}
	assert_field(key, "dict");
	Json.expect(lexer, ":");
	Json.read(lexer);
	Json.expect(lexer, ",");
	return uuid;
}

function read_model(lexer: Json.lexer): Model.t {
	read_key(lexer, "model");
	return JsonUtil.read(lexer, Model.codec);
}

/** Reads the model of a trace. The steps behind it are read as they are asked for. */
export function read_trace(lexer: Json.lexer): {
	readonly model: Model.t;
	readonly steps: Iterable<Trace.step>;
} {
	Json.expect(lexer, "{");
	read_trace_headers(lexer);
	const model = read_model(lexer);
	Json.expect(lexer, ",");
	read_key(lexer, "trace");
	return { model, steps: read_steps(lexer) };
}

/** A run that was cut short may lack the last brace. */
function* read_steps(lexer: Json.lexer): Generator<Trace.step, void> {
	yield* Json.items(lexer, (lexer) => JsonUtil.read(lexer, step_codec));
	Json.accept(lexer, "}");
}

export function fold_trace<Acc>(
	lexer: Json.lexer,
	start: (model: Model.t) => Acc,
	f: (model: Model.t, acc: Acc, step: Trace.step) => Acc,
): readonly [model: Model.t, result: Acc] {
	const { model, steps } = read_trace(lexer);
	let acc = start(model);
	for (const step of steps) acc = f(model, acc, step);
	return [model, acc];
}

type files = Pick<Host.with_files, "read_chunks">;

/** Says which file is at fault when one can't be read. */
export const explained = (file: string, error: unknown): unknown =>
	error instanceof Json.Syntax_error || error instanceof Json.Type_error
		? new Failure.Failure(`The trace ${file} is broken. ${error.message}`)
		: error;

function reading<T>(file: string, read: () => T): T {
	try {
		return read();
	} catch (error) {
		throw explained(file, error);
	}
}

export const fold_trace_file = <Acc>(
	host: files,
	file: string,
	start: (model: Model.t) => Acc,
	f: (model: Model.t, acc: Acc, step: Trace.step) => Acc,
): readonly [model: Model.t, result: Acc] =>
	reading(file, () => fold_trace(Json.lexer(host.read_chunks(file)), start, f));

/** The beginning of the file only. */
export const get_headers_from_file = (
	host: files,
	file: string,
): readonly [uuid: number | undefined, model: Model.t] =>
	reading(file, () => {
		const lexer = Json.lexer(host.read_chunks(file));
		Json.expect(lexer, "{");
		const uuid = read_trace_headers(lexer);
		return [uuid, read_model(lexer)];
	});
