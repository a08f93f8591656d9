/** Compiled models in files of their own, so that they need no compilation again. */
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Counters_info from "../site_graphs/counters_info.ts";
import type * as Configuration from "../terms/configuration.ts";
import * as Model from "../terms/model.ts";
import * as Primitives from "../terms/primitives.ts";

export type t = {
	/** The parameters that the model sets. */
	readonly configurations: readonly Configuration.declaration[];
	readonly model: Model.t;
	/** The variables that interventions change. */
	readonly updated_variables: readonly number[];
	/** Whether an intervention follows stories or species. */
	readonly has_tracking: boolean;
	readonly initial_state: Model.initial_state;
	/** The observables as the model text has them. */
	readonly legend: readonly string[];
};

/** Programs of another format refuse the file. */
const format = 2;

type document = t & {
	readonly format: number;
	/** The model itself is written without them. */
	readonly counters_info: Counters_info.t;
};

const range = Loc.compact();
const word = Loc.annoted(JsonUtil.string, range);

const document = JsonUtil.record<document>("Not a simulation package", {
	format: {
		...JsonUtil.int,
		of_json: (json) => {
			if (json === format) return format;
			return Json.refuse("A package of another version", json);
		},
	},
	configurations: JsonUtil.list(
		JsonUtil.compact_pair<
			Configuration.declaration[0],
			Configuration.declaration[1]
		>(word, JsonUtil.list(word)),
	),
	model: Model.codec,
	counters_info: Counters_info.codec(),
	updated_variables: JsonUtil.list(JsonUtil.int),
	has_tracking: JsonUtil.bool,
	legend: JsonUtil.list(JsonUtil.string),
	initial_state: JsonUtil.list(
		JsonUtil.compact_pair<
			Model.initial_state[number][0],
			Model.initial_state[number][1]
		>(
			Loc.annoted(Primitives.alg_expr_codec(range), range),
			Primitives.rule_codec(range),
		),
	),
});

export const codec: JsonUtil.codec<t> = JsonUtil.map(
	document,
	(one) => ({ ...one, format, counters_info: one.model.domain.counters_info }),
	({ counters_info, model, ...rest }) => ({
		...rest,
		model: { ...model, domain: { ...model.domain, counters_info } },
	}),
);

/** Tells the user what is wrong with a file that is none, and ends the program. */
export function read(host: Host.t, file: string): t {
	try {
		return JsonUtil.read_of_string(host.read_file(file), codec);
	} catch (error) {
		if (error instanceof Failure.Failure)
			host.print_error(`${error.message}\n`);
		else if (
			error instanceof Json.Syntax_error ||
			error instanceof Json.Type_error
		)
			host.print_error(
				`${file} is no simulation package of this program. ${error.message}\n`,
			);
		else throw error;
		throw new Failure.Exit(1);
	}
}
