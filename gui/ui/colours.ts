/** The colours by which drawings tell things apart. */
import * as State_preferences from "../state/state_preferences.ts";

/** So many are in the style sheet. */
const count = 20;

export const series = (place: number): string =>
	`var(--series-${place % count})`;

/** A kind of agent has the same colour wherever it is drawn. */
export function agent(kind: string): string {
	const known = State_preferences.agent_coloring;
	const colour = known.get(kind) ?? series(known.size);
	known.set(kind, colour);
	return colour;
}
