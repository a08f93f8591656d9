/**
 * What the page and the simulator send each other. A message is a JSON text with the
 * number of a request: `{"id":1,"data":["SimulationContinue","[T] > 20"]}`, and then
 * `{"id":1,"data":["Ok","SimulationContinue",200]}`. One table says what can be asked;
 * the client and the worker both follow from it.
 */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import * as Counter from "../simulation/counter.ts";
import * as Api_types_j from "./api_types_j.ts";
import type * as Manager from "./manager.ts";
import type * as Vezuz_adodezi from "./vezuz_adodezi.ts";

const { int, list, string, unit } = JsonUtil;

/**
 * Stands for an answer that travels beside the text, as it is. It may be longer than any
 * text, and reading it would make the page wait.
 */
export const beside = "beside";

type simulator<ast> = Vezuz_adodezi.t<ast>;

type request<method> = method extends (
	...given: infer given
) => Manager.answer<infer Value>
	? readonly [
			tag: string,
			given: JsonUtil.codec<
				given extends readonly [infer one] ? one : undefined
			>,
			answer: JsonUtil.codec<Value> | typeof beside,
		]
	: never;

const plot_format = JsonUtil.enumeration("Not a format of plots", {
	csv: "csv",
	tsv: "tsv",
	json: "json",
});

/** By the method of the simulator that it asks for. `ast` is the form of models. */
export const requests = <ast>(
	ast: JsonUtil.codec<ast>,
): {
	readonly [method in keyof simulator<ast>]: request<simulator<ast>[method]>;
} => ({
	simulation_load: [
		"SimulationLoad",
		Api_types_j.project_parse_codec(ast),
		Api_types_j.simulation_model_codec,
	],
	simulation_start: [
		"SimulationStart",
		Api_types_j.simulation_parameter_codec,
		Api_types_j.simulation_artifact_codec,
	],
	simulation_pause: ["SimulationPause", unit, unit],
	simulation_continue: ["SimulationContinue", string, unit],
	simulation_stop: ["SimulationStop", unit, unit],
	simulation_delete: ["SimulationDelete", unit, unit],
	simulation_intervention: ["SimulationIntervention", string, string],
	simulation_parameter: [
		"SimulationParameter",
		unit,
		Api_types_j.simulation_parameter_codec,
	],
	simulation_info: ["SimulationInfo", unit, Api_types_j.simulation_info_codec],
	simulation_efficiency: [
		"SimulationEfficiency",
		unit,
		Counter.efficiency_codec,
	],
	simulation_detail_plot: [
		"SimulationDetailPlot",
		Api_types_j.plot_limit_codec,
		beside,
	],
	simulation_plot_table: ["SimulationPlotTable", plot_format, beside],
	simulation_file_text: ["SimulationFileText", JsonUtil.option(string), beside],
	simulation_detail_log_message: ["SimulationDetailLogMessage", unit, string],
	simulation_catalog_snapshot: [
		"SimulationCatalogSnapshot",
		unit,
		list(string),
	],
	simulation_detail_snapshot: ["SimulationDetailSnapshot", string, beside],
	simulation_catalog_file_line: [
		"SimulationCatalogFileLine",
		unit,
		list(string),
	],
	simulation_detail_file_line: [
		"SimulationDetailFileLine",
		string,
		list(string),
	],
	simulation_catalog_din: ["SimulationCatalogDIN", unit, list(string)],
	simulation_detail_din: ["SimulationDetailDIN", string, beside],
	simulation_raw_trace: ["SimulationTrace", unit, beside],
	simulation_outputs_zip: ["SimulationOutputsZip", unit, beside],
});

// Forms

type message<data> = { readonly id: number; readonly data: data };

export const message_codec = <data>(
	data: JsonUtil.codec<data>,
): JsonUtil.codec<message<data>> => JsonUtil.open_record({ id: int, data });

/** The tag of a request, with a value behind it if there is one. */
const tagged = <Value>(
	tag: string,
	value: JsonUtil.codec<Value>,
): JsonUtil.codec<Value> => ({
	to_json: (one) => {
		const json = value.to_json(one);
		return json === null ? tag : [tag, json];
	},
	of_json: (json) => {
		if (json === tag) return value.of_json(null);
		if (Json.is_list(json) && json.length === 2 && json[0] === tag)
			return value.of_json(json[1]);
		return Json.refuse(`This is not about ${tag}`, json);
	},
});

/** A request for whoever treats them all alike. */
type any_request<method> = {
	readonly method: method;
	readonly tag: string;
	readonly given: JsonUtil.codec<unknown>;
	readonly response: JsonUtil.codec<Result_util.t<unknown>>;
	readonly is_beside: boolean;
};

export const all_requests = <ast>(
	ast: JsonUtil.codec<ast>,
): readonly any_request<keyof simulator<ast>>[] => {
	const table = requests(ast);
	return (Object.keys(table) as (keyof simulator<ast>)[]).map((method) => {
		const [tag, given, answer] = table[method];
		const value = answer === beside ? unit : answer;
		return {
			method,
			tag,
			given: tagged(tag, given as JsonUtil.codec<unknown>),
			response: Result_util.codec(
				tagged(tag, value as JsonUtil.codec<unknown>),
				Result_util.messages_codec,
			),
			is_beside: answer === beside,
		};
	});
};
