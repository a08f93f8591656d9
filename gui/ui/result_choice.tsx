/** Which of several results of one kind is shown. */
import type * as Project from "../state/project.ts";
import * as State_results from "../state/state_results.ts";

export function Result_choice({
	project,
	kind,
	label,
	choose,
}: {
	project: Project.t;
	kind: State_results.kind;
	label: string;
	/** Is told before another one comes. */
	choose?: () => void;
}) {
	const { names, current } = project.results.value[kind];
	return (
		<label>
			{label}
			<select
				disabled={names.length === 0}
				value={current?.name}
				onChange={({ currentTarget }) => {
					choose?.();
					State_results.choose(project, kind, currentTarget.value);
				}}
			>
				{names.map((name) => (
					<option key={name} value={name}>
						{name === State_results.log ? "log" : name}
					</option>
				))}
			</select>
		</label>
	);
}
