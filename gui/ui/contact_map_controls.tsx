/** What a person can choose of a contact map, in the window and in pages of its own. */
import type { RefObject } from "preact";
import type * as Project from "../state/project.ts";
import { Switch } from "./switch.tsx";
import { Export_button, pictures } from "./widget_export.tsx";

export const Contact_map_controls = ({
	view,
	change,
	name,
	disabled,
	panel,
}: {
	view: Project.contact_map_view;
	change: (changed: Partial<Project.contact_map_view>) => void;
	/** Proposed for files. */
	name: string;
	/** While there is nothing to save. */
	disabled: boolean;
	/** The drawing is inside. */
	panel: RefObject<HTMLElement | null>;
}) => (
	<>
		<Switch
			title="Shows the bonds by which a chain of agents can close. Click on bonds to follow a chain."
			is_on={view.is_by_bond}
			set={(is_on) => change({ is_by_bond: is_on })}
		>
			Find cycles
		</Switch>
		{view.is_by_bond && (
			<Switch
				title="Also show the bonds that a chain can go on with"
				is_on={view.with_next}
				set={(is_on) => change({ with_next: is_on })}
			>
				next bonds
			</Switch>
		)}
		<span class="rest" />
		<Export_button
			name={name}
			disabled={disabled}
			formats={pictures(() => panel.current?.querySelector("figure > svg"))}
		/>
	</>
);
