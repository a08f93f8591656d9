/** A contact map as a page that shows it, with the same drawing as the window of this program. */
import script from "../../build/contact_map_page.js?raw";
import licences from "../../build/contact_map_page_licences.txt?raw";
import type * as Json from "../dataStructures/json.ts";
import * as Pp_html from "../dataStructures/pp_html.ts";
import type * as Contact_map_layout from "./contact_map_layout.ts";

/** Needs nothing but a browser. */
export const print_html = (
	agents: readonly Contact_map_layout.agent[],
	sink: Json.sink,
): void =>
	Pp_html.scripted_page(
		"What can bind to what",
		(sink) => sink(JSON.stringify(agents)),
		{ script, licences },
		sink,
	);
