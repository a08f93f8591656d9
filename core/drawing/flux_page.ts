/** A flux map as a page that draws it. */
import type * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Pp_html from "../dataStructures/pp_html.ts";
import * as Fluxmap from "../simulation/fluxmap.ts";
import * as Resource_strings from "./resource_strings.ts";

const controls = `<p>
<select id="correction">
<option value="none">as recorded</option>
<option value="hits">by event</option>
<option value="time">by time</option>
</select>
<label><input type="checkbox" id="self_influence"> with what rules do to themselves</label>
<button type="button" id="toggle_rules">the other rules</button>
<button type="button" id="export">save as JSON</button>
</p>
<svg id="flux"></svg>
<div id="rules"></div>`;

const subtitle = `from time <span id="begin_time"></span> to <span id="end_time"></span>, <span id="nb_events"></span> events`;

const start = `const map = new fluxMap({
	selectCorrectionId: "correction",
	checkboxSelfInfluenceId: "self_influence",
	toggleRulesId: "toggle_rules",
	rulesCheckboxesId: "rules",
	beginTimeId: "begin_time",
	endTimeId: "end_time",
	nbEventsId: "nb_events",
	svgId: "flux",
});
document
	.getElementById("export")
	.addEventListener("click", () => map.exportJSON("flux_map.json"));`;

/** Needs nothing but a browser. */
export const print_html_din = (map: Fluxmap.t, sink: Json.sink): void =>
	Pp_html.graph_page(
		{
			title: "Dynamic influence map",
			subtitle,
			header: "<style>body { font-family: sans-serif }</style>",
			core: (sink) => {
				sink(`${controls}
<script>
${Resource_strings.save_file}
${Resource_strings.flux}
${start}
map.setFlux(`);
				// In a page, the text "</script>" would end the script wherever it stands.
				const in_script: Json.sink = (text) =>
					sink(text.replaceAll("<", "\\u003c"));
				JsonUtil.write(map, Fluxmap.codec, in_script);
				sink(");\n</script>");
			},
		},
		sink,
	);
