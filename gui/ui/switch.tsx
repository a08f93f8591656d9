/** Something that is on or off, with its name beside it. */
import type { ComponentChildren } from "preact";

export const Switch = ({
	is_on,
	set,
	title,
	children,
}: {
	is_on: boolean;
	set: (is_on: boolean) => void;
	title?: string;
	children: ComponentChildren;
}) => (
	<label title={title}>
		<input
			type="checkbox"
			checked={is_on}
			onChange={({ currentTarget }) => set(currentTarget.checked)}
		/>
		{children}
	</label>
);
