/** A flux map as a page that shows it, with the same drawing as the window of this program. */
import script from "../../build/flux_page.js?raw";
import licences from "../../build/flux_page_licences.txt?raw";
import type * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Pp_html from "../dataStructures/pp_html.ts";
import * as Fluxmap from "../simulation/fluxmap.ts";

/** Needs nothing but a browser. */
export const print_html_din = (map: Fluxmap.t, sink: Json.sink): void =>
	Pp_html.scripted_page(
		"Influences between rules",
		(sink) => JsonUtil.write(map, Fluxmap.codec, sink),
		{ script, licences },
		sink,
	);
