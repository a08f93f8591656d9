/** Has the events found that led to what was observed in a run. */
import * as Manager from "../../core/api/manager.ts";
import * as Story_client from "../../core/api/story_client.ts";
import type * as Graph_loggers_sig from "../../core/logging/graph_loggers_sig.ts";
import type * as Project from "./project.ts";
import * as Project_tools from "./project_tools.ts";
import * as State_error from "./state_error.ts";
import * as State_simulation from "./state_simulation.ts";

/** Looks for the stories of the present run, and forgets those that were known. */
export async function launch(project: Project.t): Promise<void> {
	const beginning = {
		...Story_client.initial_state(),
		computing: true,
		log: ["Reading the trace"],
	};
	project.stories.value = beginning;
	project.story_texts.value = project.run_texts.peek();
	change_view(project, { chosen: undefined, is_drawn_anyway: false });
	const trace = await State_simulation.trace_for_stories(project);
	const { modes } = project.story_view.peek();
	const launched =
		trace !== undefined &&
		(await ask(project, (manager) =>
			manager.config_story_computation(modes),
		)) &&
		(await ask(project, async (manager) =>
			manager.raw_launch_story_computation(await Manager.texts_of(trace)),
		));
	if (!launched && project.stories.peek() === beginning)
		project.stories.value = Story_client.initial_state();
}

/** Answers whether it was possible. If not, the messages say why. */
async function ask(
	project: Project.t,
	request: (manager: Manager.t) => Manager.answer<undefined>,
): Promise<boolean> {
	const answer = Project_tools.ask(project, request);
	return (await State_error.wrap(project, "run", answer)).kind === "Ok";
}

/** Whether another run has begun since. */
export const are_outdated = (project: Project.t): boolean =>
	project.story_texts.value !== project.run_texts.value;

export function change_view(
	project: Project.t,
	changed: Partial<Project.story_view>,
): void {
	project.story_view.value = { ...project.story_view.peek(), ...changed };
}

export type chosen = Story_client.story & { readonly id: number };

/** The one that the person wants to see, or else the first of those that were shortened most. */
export function current(project: Project.t): chosen | undefined {
	const { stories } = project.stories.value;
	const { chosen } = project.story_view.value;
	const all = [...stories];
	const [id, story] =
		all.find(([id]) => id === chosen) ??
		all.find(([, { modes }]) => modes.strong) ??
		all.find(([, { modes }]) => modes.weak) ??
		all[0] ??
		[];
	return id === undefined || story === undefined ? undefined : { ...story, id };
}

/** Whether the graph of a large story has yet to be asked for. */
export const is_incomplete = ({ graph, size }: Story_client.story): boolean =>
	size > 0 && graph.nodes.length === 0;

/** All of a story. The tools keep the graph of a large one until somebody needs it. */
export async function graph(
	project: Project.t,
	id: number,
): Promise<Graph_loggers_sig.graph | undefined> {
	const known = project.stories.peek().stories;
	const story = known.get(id);
	if (story === undefined || !is_incomplete(story)) return story?.graph;
	if (!(await ask(project, (manager) => manager.ask_for_graph(id)))) return;
	return new Promise((resolve) => {
		const stop = project.stories.subscribe(({ stories }) => {
			const story = stories === known ? stories.get(id) : undefined;
			if (story !== undefined && is_incomplete(story)) return;
			// The first call comes before there is anything to stop.
			queueMicrotask(() => stop());
			resolve(story?.graph);
		});
	});
}
