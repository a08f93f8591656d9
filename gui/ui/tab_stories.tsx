/** Why something has happened in the run: which events led to it, and which of them had to. */
import { useEffect, useRef } from "preact/hooks";
import * as Story_client from "../../core/api/story_client.ts";
import * as JsonUtil from "../../core/dataStructures/jsonUtil.ts";
import * as Pp from "../../core/dataStructures/pp.ts";
import * as Story_layout from "../../core/drawing/story_layout.ts";
import * as Graph_json from "../../core/logging/graph_json.ts";
import * as Graph_loggers from "../../core/logging/graph_loggers.ts";
import type * as Project from "../state/project.ts";
import * as State_project from "../state/state_project.ts";
import * as State_stories from "../state/state_stories.ts";
import * as Downloads from "./downloads.ts";
import { Lines } from "./lines.tsx";
import { Popover } from "./popover.tsx";
import { Progress_bar } from "./progress_bar.tsx";
import { Story_drawing } from "./story_drawing.tsx";
import { Switch } from "./switch.tsx";
import { type format, pictures, Widget_export } from "./widget_export.tsx";

type props = { project: Project.t };

/**
 * Takes a chosen story through its stages. A complete one within the size limit is drawn at once.
 * An incomplete one of that size mounts `Story_on_its_way`, which asks for the graph. A larger one
 * goes to `Large_story`, which waits for consent before it asks. Once the graph is there,
 * `can_be_drawn` turns true and the drawing takes their place.
 */
export function Tab_stories({ project }: props) {
	const panel = useRef<HTMLDivElement>(null);
	const story = State_stories.current(project);
	// Also part of the export's key, so the widget starts afresh when pictures join or leave its
	// formats.
	const is_drawn = story !== undefined && can_be_drawn(project, story);
	return (
		<div class="view" ref={panel}>
			<Search project={project} />
			{story === undefined ? (
				<No_story project={project} />
			) : is_drawn ? (
				<Story_drawing story={story} />
			) : story.size <= Story_layout.most_events ? (
				<Story_on_its_way key={story.id} project={project} story={story} />
			) : (
				<Large_story project={project} story={story} />
			)}
			<div class="row">
				<Choice project={project} current={story?.id} />
				<span class="rest" />
				<Widget_export
					key={`${story?.id} ${is_drawn}`}
					name={story ? `story-${story.id}` : "story"}
					disabled={story === undefined}
					formats={[
						...(is_drawn
							? pictures(() => panel.current?.querySelector("figure > svg"))
							: []),
						...documents(project, story),
					]}
				/>
			</div>
		</div>
	);
}

/**
 * Each entry holds the key in `modes`, the name on the switch and its explanation. `as const`
 * keeps the keys as literal types, without which `modes[mode]` would not type-check.
 */
const kinds = [
	["causal", "causal", "All events that led to it"],
	["weak", "weakly compressed", "Only the events that it needed"],
	[
		"strong",
		"strongly compressed",
		"Fewer still, as if agents of one kind could stand in for each other",
	],
] as const;

/** Which stories are to be found, and how far that has come. */
function Search({ project }: props) {
	// The modes are copied as a whole for each switch, since `change_view` gets the complete
	// `modes` object. A search can start only with a trace and at least one mode switched on.
	const { modes } = project.story_view.value;
	const { log, stories } = project.stories.value;
	return (
		<div class="row">
			{kinds.map(([mode, name, meaning]) => (
				<Switch
					key={mode}
					title={meaning}
					is_on={modes[mode]}
					set={(is_on) =>
						State_stories.change_view(project, {
							modes: { ...modes, [mode]: is_on },
						})
					}
				>
					{name}
				</Switch>
			))}
			<button
				type="button"
				disabled={
					!project.run.value.has_trace || !Object.values(modes).includes(true)
				}
				onClick={() => State_stories.launch(project)}
			>
				Find stories
			</button>
			<Progress project={project} />
			{stories.size > 0 && (
				<Popover name="Log">
					{() => <p class="lines">{log.toReversed().join("\n")}</p>}
				</Popover>
			)}
		</div>
	);
}

/**
 * With figures at hand it shows a bar: 30 of 120 gives 25 percent. A total of 0 is divided by as
 * 1, so that 0 of 0 gives 0 and not NaN, and the "of" part is left out.
 */
function Progress({ project }: props) {
	const { computing, progress, log, stories } = project.stories.value;
	if (computing && progress)
		return (
			<Progress_bar
				name="Stories"
				percentage={(100 * progress.current) / Math.max(1, progress.total)}
			>
				<b>{Pp.counted(stories.size, "story", "stories")}</b>
				<span>
					{progress.current}
					{progress.total > 0 && ` of ${progress.total}`} {progress.bool}
				</span>
			</Progress_bar>
		);
	// Reached when nothing is computed, or when a search has no figures yet; only the latter shows
	// the dot. With stories present, a warning takes the place of the log line if they belong to
	// an earlier run. `log[0]` is the line that stands last in the reversed lists.
	return (
		<>
			{computing && <span class="dot busy" title="Looking for stories" />}
			{stories.size > 0 &&
				(State_stories.are_outdated(project) ? (
					<span class="rest warning">Stories of an earlier run</span>
				) : (
					<span class="rest cut">{log[0]}</span>
				))}
		</>
	);
}

/** Says what to do next to get one. */
function No_story({ project }: props) {
	const { computing, log } = project.stories.value;
	const { has_trace, info } = project.run.value;
	// A search that is going on, or one of this run that has left a log, comes before all hints:
	// its log shows why there is no story. The log of an earlier run is passed over. An empty log
	// gets a line of its own, so the list isn't blank.
	if (computing || (log.length > 0 && !State_stories.are_outdated(project)))
		return (
			<Lines
				name="Log"
				lines={log.length > 0 ? log.toReversed() : ["Reading the trace"]}
			/>
		);
	// Without a trace nothing can be searched, so this offers to keep one. The switch changes a
	// parameter for the next run and adds nothing to the present one.
	if (!has_trace)
		return (
			<div class="empty">
				<p>
					A story tells which events have led to something, and which of them
					were needed. Stories are found in the trace of a run.
				</p>
				<Switch
					is_on={project.parameters.value.store_trace}
					set={(is_on) =>
						State_project.update_parameters(project, { store_trace: is_on })
					}
				>
					Keep the trace of the next run
				</Switch>
			</div>
		);
	// Zero tracked events and missing information about the run both lead to the second hint.
	return info?.simulation_info_progress.simulation_progress_tracked_events ? (
		<p class="empty">
			Press Find stories to see what led to each tracked event.
		</p>
	) : (
		<p class="empty">
			Nothing has been tracked in this run. The line{" "}
			<code>%mod: [true] do $TRACK A(x[1]), B(x[1]) [true];</code> tracks each
			new pair of A and B from the start, and stories tell what led to it.
		</p>
	);
}

/**
 * Completeness is needed in either case; `is_drawn_anyway` lifts only the limit on size. A large
 * story therefore still waits for its graph after consent.
 */
const can_be_drawn = (project: Project.t, story: Story_client.story): boolean =>
	!State_stories.is_incomplete(story) &&
	(story.size <= Story_layout.most_events ||
		project.story_view.value.is_drawn_anyway);

/** The tools keep the graphs of most stories until somebody looks at them. */
function Story_on_its_way({
	project,
	story,
}: props & { story: State_stories.chosen }) {
	// The braces keep the result of `graph`, which `documents` awaits, from being returned: Preact
	// would take it for a cleanup. The request is repeated only for another story or project.
	useEffect(() => {
		State_stories.graph(project, story.id);
	}, [project, story.id]);
	return <p class="empty late">Reading…</p>;
}

/**
 * Once drawing is agreed to, the button gives way to a note, so the graph isn't asked for twice
 * from here.
 */
const Large_story = ({
	project,
	story,
}: props & { story: State_stories.chosen }) => (
	<div class="empty">
		<p>
			This story has {story.size} events, more than a drawing can make clear.
		</p>
		{project.story_view.value.is_drawn_anyway ? (
			<p class="late">Reading…</p>
		) : (
			<button
				type="button"
				onClick={() => {
					State_stories.change_view(project, { is_drawn_anyway: true });
					// Both calls are needed: the first lifts the limit, the second fetches the
					// graph. Either alone would leave `can_be_drawn` false for an incomplete large
					// story.
					State_stories.graph(project, story.id);
				}}
			>
				Draw it anyway
			</button>
		)}
	</div>
);

/**
 * Lists the stories in reverse order of their insertion into the map. Choosing one takes back
 * `is_drawn_anyway`, so consent to draw one large story doesn't carry over to the next. The select
 * gives its value as a string, hence the conversion to a number.
 */
function Choice({ project, current }: props & { current: number | undefined }) {
	const { stories } = project.stories.value;
	return (
		<label>
			Story
			<select
				class="wide"
				disabled={stories.size === 0}
				value={current}
				onChange={({ currentTarget }) =>
					State_stories.change_view(project, {
						chosen: Number(currentTarget.value),
						is_drawn_anyway: false,
					})
				}
			>
				{[...stories].toReversed().map(([id, { modes, size }]) => (
					<option key={id} value={id}>
						{id}: {Pp.counted(size, "event")},{" "}
						{Story_client.print_compression_modes(modes).toLowerCase()}
					</option>
				))}
			</select>
		</label>
	);
}

/** The story itself, in the forms that other programs read. */
function documents(
	project: Project.t,
	story: State_stories.chosen | undefined,
): readonly format[] {
	// Makes a format whose printer takes the parameters of `print_dot`: graph, title, header lines
	// and sink. The JSON form uses only the graph and the sink.
	const document = (
		suffix: string,
		type: string,
		print: (...given: Parameters<typeof Graph_loggers.print_dot>) => void,
	): format => ({
		suffix,
		save: async (file) => {
			if (story === undefined) return;
			// Asks for the graph at the time of saving, so a story can be exported even if it has
			// not been drawn. If no graph comes, no file is made.
			const graph = await State_stories.graph(project, story.id);
			if (graph === undefined) return;
			const parts: string[] = [];
			const title = Story_layout.title(story);
			// The pieces are gathered first and saved together once the printer has returned.
			print(graph, `story ${story.id}`, [title], (part) => parts.push(part));
			Downloads.save_file(parts, type, file);
		},
	});
	return [
		document("dot", "text/plain", Graph_loggers.print_dot),
		document("json", "application/json", (graph, _title, _header, sink) =>
			JsonUtil.write(graph, Graph_json.codec, sink),
		),
	];
}
