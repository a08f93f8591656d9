/** The script of a page that shows what can bind to what and needs nothing but itself. */
import { useSignal } from "@preact/signals";
import { render } from "preact";
import { useRef } from "preact/hooks";
import type * as Contact_map_layout from "../core/drawing/contact_map_layout.ts";
import styles from "./rovud.css?inline";
import type * as Project from "./state/project.ts";
import { Contact_map_controls } from "./ui/contact_map_controls.tsx";
import { Contact_map_drawing } from "./ui/contact_map_drawing.tsx";

function Page({ agents }: { agents: readonly Contact_map_layout.agent[] }) {
	const panel = useRef<HTMLDivElement>(null);
	const view = useSignal<Project.contact_map_view>({
		accuracy: "medium",
		is_by_bond: false,
		with_next: false,
	});
	return (
		<main>
			<style>{styles}</style>
			<div class="work">
				<div class="view" ref={panel}>
					<div class="row">
						<Contact_map_controls
							view={view.value}
							change={(changed) => {
								view.value = { ...view.value, ...changed };
							}}
							name="contacts"
							disabled={false}
							panel={panel}
						/>
					</div>
					<Contact_map_drawing agents={agents} view={view.value} />
				</div>
			</div>
		</main>
	);
}

const text =
	document.querySelector("script[type='application/json']")?.textContent ?? "";
render(<Page agents={JSON.parse(text)} />, document.body);
