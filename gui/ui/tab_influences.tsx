/** How the rules have influenced each other during the run. */
import type * as Json from "../../core/dataStructures/json.ts";
import * as JsonUtil from "../../core/dataStructures/jsonUtil.ts";
import * as Flux_page from "../../core/drawing/flux_page.ts";
import * as Fluxmap from "../../core/simulation/fluxmap.ts";
import type * as Project from "../state/project.ts";
import * as State_simulation from "../state/state_simulation.ts";
import * as Downloads from "./downloads.ts";
import { Flux_view } from "./flux_view.tsx";
import { No_result } from "./no_result.tsx";
import { Result_choice } from "./result_choice.tsx";
import type { format } from "./widget_export.tsx";

/**
 * Shows the chosen map with `Flux_view`, or a hint while there is none. What is drawn comes from
 * `current.content`, but the exports of `documents` ask for the map again by its name.
 */
export function Tab_influences({ project }: { project: Project.t }) {
	const { current } = project.results.value["Influences of the run"];
	const view = project.flux_view.value;
	if (current === undefined)
		return (
			<div class="view">
				<No_result project={project} kind="Influences of the run">
					No influences between rules have been recorded. The line{" "}
					<code>%mod: [true] do $DIN "influences" [true];</code> does so from
					the start.
				</No_result>
			</div>
		);
	// The view is passed down whole and comes back as partial changes, which are merged into a new
	// object so that the signal notices them.
	return (
		<Flux_view
			map={current.content}
			view={view}
			change={(changed) => {
				project.flux_view.value = { ...view, ...changed };
			}}
			name={Downloads.stem(current.name)}
			documents={documents(project, current.name)}
		>
			<Result_choice
				project={project}
				kind="Influences of the run"
				label="Map"
			/>
		</Flux_view>
	);
}

/** The map itself, in the forms that other programs read, and as a page to hand on. */
const documents = (project: Project.t, name: string): readonly format[] => {
	// Makes one export format out of a suffix, a media type and a printer. The printers differ
	// only in how they write a map to the sink.
	const document = (
		suffix: string,
		type: string,
		print: (map: Fluxmap.t, sink: Json.sink) => void,
	): format => ({
		suffix,
		// Nothing is fetched or printed before somebody saves. Without a text for that name, no
		// file is made.
		save: async (file) => {
			const text = await State_simulation.flux_map(project, name);
			if (text === undefined) return;
			const parts: string[] = [];
			// The text is decoded first, since every printer takes a map; this holds for JSON too,
			// which is read and then written anew.
			const map = JsonUtil.read_of_string(text, Fluxmap.codec);
			// The printer hands over its output piece by piece, and the order of the pieces is the
			// order in the file.
			print(map, (part) => parts.push(part));
			Downloads.save_file(parts, type, file);
		},
	});
	return [
		document("json", "application/json", (map, sink) =>
			JsonUtil.write(map, Fluxmap.codec, sink),
		),
		document("dot", "text/plain", Fluxmap.print_dot_din),
		document("html", "text/html", Flux_page.print_html_din),
	];
};
