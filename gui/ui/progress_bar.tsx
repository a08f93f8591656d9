/** How far something has come, with words on the bar. */
import type { ComponentChildren } from "preact";

export const Progress_bar = ({
	name,
	percentage,
	children,
}: {
	name: string;
	/** `undefined`: it has no end to come closer to. */
	percentage: number | undefined;
	children: ComponentChildren;
}) => (
	<div class="progress">
		<progress
			aria-label={name}
			class={percentage === undefined ? "endless" : undefined}
			max={100}
			value={percentage ?? 100}
		/>
		<p>{children}</p>
	</div>
);
