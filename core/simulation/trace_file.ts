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
import type * as Instantiation from "../site_graphs/instantiation.ts";
import * as Instantiation_codec from "../site_graphs/instantiation_codec.ts";
import * as Model from "../terms/model.ts";
import type * as Trace from "./trace.ts";

// Simulation information

const invalid_info = "Not a correct simulation information";

const info_codec = <profiling>(
	time: JsonUtil.codec<number>,
	profiling: JsonUtil.codec<profiling>,
): JsonUtil.codec<Trace.simulation_info<profiling>> =>
	JsonUtil.map(
		JsonUtil.tuple<
			readonly [id: number, time: number, event: number, profiling: profiling]
		>(invalid_info, JsonUtil.int, time, JsonUtil.int, profiling),
		({ story_id, story_time, story_event, profiling_info }) =>
			[story_id, story_time, story_event, profiling_info] as const,
		([story_id, story_time, story_event, profiling_info]) => ({
			story_id,
			story_time,
			story_event,
			profiling_info,
		}),
	);

/** The form in stories; the time has to be a real there. */
export const simulation_info_codec = <profiling>(
	profiling: JsonUtil.codec<profiling>,
): JsonUtil.codec<Trace.simulation_info<profiling>> =>
	info_codec(
		{
			to_json: Json.real,
			of_json: (json) => {
				if (Json.is_real(json)) return json.value;
				throw new Json.Type_error(invalid_info, json);
			},
		},
		profiling,
	);

/** Enough for times; it also takes less room. */
const time_digits = 13;

const short_time: JsonUtil.codec<number> = {
	...JsonUtil.float,
	to_json: (time) => Json.real(Number(time.toPrecision(time_digits))),
};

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

/**
 * What `step_codec` would write. A run may have a million events a second, and their
 * steps are written without anything in between.
 */
export function write_step(sink: Json.sink, step: Trace.step): void {
	switch (step.kind) {
		case "RuleEvent":
			sink(`[1,${step.rule},${event(step.event)},${info(step.info)}]`);
			return;
		case "InterventionEvent": {
			const name = JSON.stringify(step.name);
			sink(`[2,${name},${event(step.event)},${info(step.info)}]`);
			return;
		}
		case "InitialState":
			sink(`[3,${list(action, step.actions)}]`);
			return;
		default:
			JsonUtil.write(step_codec, sink, step);
	}
}

function list<T>(text: (item: T) => string, items: readonly T[]): string {
	if (items.length === 0) return "[]";
	let all = `[${text(items[0])}`;
	for (let i = 1; i < items.length; i++) all += `,${text(items[i])}`;
	return `${all}]`;
}

const info = ({
	story_id,
	story_time,
	story_event,
}: Trace.simulation_info<undefined>): string => {
	const time = story_time.toPrecision(time_digits);
	const fraction = time.includes(".") ? "" : ".0";
	return `[${story_id},${time}${fraction},${story_event},null]`;
};

const event = (event: Instantiation.event<Agent.t>): string =>
	`[${list(tests, event.tests)},${list(action, event.actions)},${list(side_effect, event.side_effects_src)},${list(site, event.side_effects_dst)},${tests(event.connectivity_tests)}]`;

const agent = ({ id, type }: Agent.t): string => `[${id},${type}]`;

const site = ({ agent, site }: Instantiation.site<Agent.t>): string =>
	`[[${agent.id},${agent.type}],${site}]`;

const binding_type = ({ type, site }: Instantiation.binding_type): string =>
	`[${type},${site}]`;

const tests = (tests: readonly Instantiation.test<Agent.t>[]): string =>
	list(test, tests);

function test(test: Instantiation.test<Agent.t>): string {
	switch (test.kind) {
		case "AgentPresent":
			return `[0,${agent(test.agent)}]`;
		case "HasState":
			return `[1,${site(test.site)},${test.state}]`;
		case "SiteFree":
			return `[2,${site(test.site)}]`;
		case "SiteBound":
			return `[3,${site(test.site)}]`;
		case "BoundToType":
			return `[4,${site(test.site)},${binding_type(test.partner)}]`;
		case "BoundToSite":
			return `[5,${site(test.site)},${site(test.partner)}]`;
	}
}

function action(action: Instantiation.action<Agent.t>): string {
	switch (action.kind) {
		case "CreateAgent":
			return `[0,${agent(action.agent)},${list(created_site, action.sites)}]`;
		case "SetState":
			return `[1,${site(action.site)},${action.state}]`;
		case "LinkSites":
			return `[2,${site(action.site)},${site(action.partner)}]`;
		case "LinkWithFresh":
			return `[3,${site(action.site)},${site(action.partner)}]`;
		case "FreeSite":
			return `[4,${site(action.site)}]`;
		case "RemoveAgent":
			return `[5,${agent(action.agent)}]`;
	}
}

const created_site = ([site, state]: Instantiation.created_site): string =>
	`[${site},${state ?? null}]`;

function side_effect([at, bond]: Instantiation.side_effect<Agent.t>): string {
	switch (bond.kind) {
		case "AnyLink":
			return `[${site(at)},[0]]`;
		case "NoLink":
			return `[${site(at)},[1]]`;
		case "SomeLink":
			return `[${site(at)},[2]]`;
		case "LinkOfType":
			return `[${site(at)},[3,${binding_type(bond.partner)}]]`;
		case "LinkToSite":
			return `[${site(at)},[4,${site(bond.partner)}]]`;
	}
}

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
export function write_head(
	sink: Json.sink,
	model: Model.t,
	uuid?: number,
): void {
	sink(uuid === undefined ? "{" : `{"uuid":"${uuid}",`);
	sink('"dict":');
	Json.write(sink, dictionary);
	sink(',"model":');
	JsonUtil.write(Model.codec, sink, model);
	sink(',"trace":[');
}

/** What closes the list of steps, and the trace. */
export const end = "]}";

// Reading files

function read_key(lexer: Json.lexer, expected: string): void {
	assert_field(Json.read_string(lexer), expected);
	Json.expect(lexer, ":");
}

export function assert_field(key: string, expected: string): void {
	if (key !== expected)
		throw new Failure.Failure(
			`This is no trace: "${expected}" was expected in place of "${key}"`,
		);
}

/** Reads up to the model. A number that can't be read is as good as none. */
export function read_trace_headers(lexer: Json.lexer): number | undefined {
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
	return JsonUtil.read(Model.codec, lexer);
}

/** Goes through the steps of a trace. A run that was cut short may lack the last brace. */
export function fold_trace<Acc>(
	f: (model: Model.t, acc: Acc, step: Trace.step) => Acc,
	start: (model: Model.t) => Acc,
	lexer: Json.lexer,
): readonly [model: Model.t, result: Acc] {
	Json.expect(lexer, "{");
	read_trace_headers(lexer);
	const model = read_model(lexer);
	Json.expect(lexer, ",");
	read_key(lexer, "trace");
	let acc = start(model);
	Json.iter_list(lexer, () => {
		acc = f(model, acc, JsonUtil.read(step_codec, lexer));
	});
	Json.accept(lexer, "}");
	return [model, acc];
}

type files = Pick<Host.with_files, "read_chunks">;

/** Says which file is at fault when one can't be read. */
function reading<T>(file: string, read: () => T): T {
	try {
		return read();
	} catch (error) {
		if (error instanceof Json.Syntax_error || error instanceof Json.Type_error)
			throw new Failure.Failure(
				`The trace ${file} is broken. ${error.message}`,
			);
		throw error;
	}
}

export const fold_trace_file = <Acc>(
	host: files,
	f: (model: Model.t, acc: Acc, step: Trace.step) => Acc,
	start: (model: Model.t) => Acc,
	file: string,
): readonly [model: Model.t, result: Acc] =>
	reading(file, () => fold_trace(f, start, Json.lexer(host.read_chunks(file))));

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
