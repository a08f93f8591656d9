/** The analyser as whoever sends it requests sees it. */
import * as Analyser_requests from "../core/api/analyser_requests.ts";
import * as Json from "../core/dataStructures/json.ts";
import * as Ast_json from "../core/grammar/ast_json.ts";
import * as Model_text from "../core/grammar/model_text.ts";
import * as Export from "../core/Zoze_rep/export/export.ts";
import * as Requests from "../core/Zoze_rep/export/requests.ts";
import type * as Settings from "../core/Zoze_rep/reachability_analysis/settings.ts";
import { compile } from "./compile.ts";

/** All that it knows of a model that compiles, for whoever asks it without requests. */
export function analysed(text: string, settings?: Settings.t): Export.t {
	compile(text);
	const { ast } = Model_text.read([{ name: "model", text }]);
	return Export.create(() => ast, settings);
}

/** Answers what is asked about this model; an error is thrown. */
export function analyser(text: string): Analyser_requests.results {
	compile(text);
	const { ast } = Model_text.read([{ name: "model", text }]);
	const state = Requests.create();
	const ask = (request: Json.t): Json.t => {
		const { code, data } = Requests.answer(state, request);
		if (code === "ERROR") throw new Error(Json.to_string(data));
		return Json.of_string(Json.to_string(data));
	};
	ask([Analyser_requests.initialise, Ast_json.codec.to_json(ast)]);
	const methods = Analyser_requests.requests.map(
		({ method, tag, given, answer }) => {
			const call = (...values: unknown[]) =>
				answer.of_json(
					ask([tag, ...given.map((form, i) => form.to_json(values[i]))]),
				);
			return [method, call];
		},
	);
	return Object.fromEntries(methods);
}
