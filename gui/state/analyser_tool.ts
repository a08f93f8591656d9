/** The static analyser of a project, which follows the model that the other tools compile. */
import type * as Manager from "../../core/api/manager.ts";
import type * as Zado_dezira from "../../core/api/zado_dezira.ts";
import type * as Zazuru_davevu from "../../core/api/zazuru_davevu.ts";

/**
 * Whoever has had the model compiled may ask about it at once. A newer model that is on its
 * way already gets the analyser to itself.
 */
export function follow(
	analyser: Zado_dezira.t,
	{
		project_parse,
		project_files,
	}: Pick<Manager.t, "project_parse"> & Pick<Zazuru_davevu.t, "project_files">,
): Manager.analyser & Pick<Manager.t, "project_parse"> {
	let latest = 0;
	return {
		...analyser,
		project_parse: async (...given) => {
			const call = ++latest;
			const answer = await project_parse(...given);
			if (answer.kind === "Error" || call !== latest) return answer;
			const files = await project_files();
			if (files.kind === "Ok" && call === latest)
				analyser.initialise(files.value);
			return answer;
		},
	};
}
