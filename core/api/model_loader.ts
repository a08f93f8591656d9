/** From the model files of a project to its simulator. */
import type * as LDuvov_compiler from "../compiler/lDuvov_compiler.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Api_common from "./api_common.ts";
import type * as Api_types_j from "./api_types_j.ts";
import type * as Manager from "./manager.ts";
import type * as Vezuz_adodezi from "./vezuz_adodezi.ts";

/** A call of `project_parse`, by what it is going to answer. */
type reading = { answer: Manager.answer<Api_types_j.simulation_model> };

/** The simulator with the model that `read_model` gives. `ast` is the form of that model. */
export function with_model<ast>(
	read_model: () => Manager.answer<ast>,
	simulator: Vezuz_adodezi.t<ast>,
): Vezuz_adodezi.t<ast> & Pick<Manager.t, "project_parse"> {
	let latest: reading = {
		answer: Promise.resolve(
			Api_common.error_result("There is no model to run yet"),
		),
	};
	/** The one that a start waits for: it goes on although a newer one has come. */
	let awaited = latest;

	const read = async (
		reading: reading,
		sharing: Pattern.sharing_level,
		overwritten: LDuvov_compiler.overwrites,
	): Manager.answer<Api_types_j.simulation_model> => {
		const is_wanted = () => reading === latest || reading === awaited;
		const ast = await read_model();
		// Otherwise the start would find this model in the place of its own.
		if (reading !== awaited) await awaited.answer;
		if (!is_wanted()) return latest.answer;
		const compiled = await Api_common.on_ok_then(ast, (ast) =>
			simulator.simulation_load({
				pattern_sharing: sharing,
				ast,
				variable_overwritten: overwritten,
			}),
		);
		return is_wanted() ? compiled : latest.answer;
	};

	return {
		...simulator,
		project_parse: (sharing, overwritten) => {
			const reading = { ...latest };
			latest = reading;
			reading.answer = read(reading, sharing, overwritten);
			return reading.answer;
		},
		simulation_start: async (parameter) => {
			awaited = latest;
			return Api_common.on_ok_then(await awaited.answer, () =>
				simulator.simulation_start(parameter),
			);
		},
	};
}
