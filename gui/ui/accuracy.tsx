/** How exact the analyser is to be. What is more exact may take longer. */
import type * as Public_data from "../../core/api/public_data.ts";

export const Accuracy = ({
	label = "Accuracy",
	levels,
	chosen,
	choose,
}: {
	label?: string;
	levels: readonly Public_data.accuracy_level[];
	chosen: Public_data.accuracy_level;
	choose: (level: Public_data.accuracy_level) => void;
}) => (
	<label>
		{label}
		<select
			value={chosen}
			onChange={({ currentTarget }) =>
				choose(currentTarget.value as Public_data.accuracy_level)
			}
		>
			{levels.map((level) => (
				<option key={level} value={level}>
					{level}
				</option>
			))}
		</select>
	</label>
);
