/** What a person can choose of a contact map, in the window and in pages of its own. */
import type { RefObject } from "preact";
import type * as Project from "../state/project.ts";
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
		<label title="Shows the bonds by which a chain of agents can close. Click on bonds to follow a chain.">
			<input
				type="checkbox"
				checked={view.is_by_bond}
				onChange={({ currentTarget }) =>
					change({ is_by_bond: currentTarget.checked })
				}
			/>
			Find cycles
		</label>
		{view.is_by_bond && (
			<label title="Also show the bonds that a chain can go on with">
				<input
					type="checkbox"
					checked={view.with_next}
					onChange={({ currentTarget }) =>
						change({ with_next: currentTarget.checked })
					}
				/>
				next bonds
			</label>
		)}
		<span class="rest" />
		<Export_button
			name={name}
			disabled={disabled}
			formats={pictures(() => panel.current?.querySelector("figure > svg"))}
		/>
	</>
);
