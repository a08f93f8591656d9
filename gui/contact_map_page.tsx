/** The script of a page that shows what can bind to what and needs nothing but itself. */
import { useSignal } from "@preact/signals";
import { useRef } from "preact/hooks";
import type * as Contact_map_layout from "../core/drawing/contact_map_layout.ts";
import * as Result_page from "./result_page.tsx";
import type * as Project from "./state/project.ts";
import { Contact_map_controls } from "./ui/contact_map_controls.tsx";
import { Contact_map_drawing } from "./ui/contact_map_drawing.tsx";

/**
 * Parses the agents from the page's JSON once, and they stay as they are. What changes is the
 * view, a signal that the controls write and the drawing reads, so a change renders both again.
 */
function Contacts({ agents }: { agents: readonly Contact_map_layout.agent[] }) {
	const panel = useRef<HTMLDivElement>(null);
	const view = useSignal<Project.contact_map_view>({
		accuracy: "medium",
		is_by_bond: false,
		with_next: false,
	});
	return (
		<div class="view" ref={panel}>
			<div class="row">
				<Contact_map_controls
					view={view.value}
					change={(changed) => {
						// A change may hold some fields only: with_next alone leaves accuracy at
						// "medium". Signals compare by identity, so it takes a new object to
						// render again.
						view.value = { ...view.value, ...changed };
					}}
					name="contacts"
					disabled={false}
					panel={panel}
				/>
			</div>
			<Contact_map_drawing agents={agents} view={view.value} />
		</div>
	);
}

Result_page.show((json) => <Contacts agents={JSON.parse(json)} />);
