/** The events of a story, each below those that had to come before it. */
import { type Signal, useSignal } from "@preact/signals";
import { useLayoutEffect, useMemo, useRef } from "preact/hooks";
import type * as Story_client from "../../core/api/story_client.ts";
import * as Drawing_frame from "../../core/drawing/frame.ts";
import type * as Layers from "../../core/drawing/layers.ts";
import type * as Sheet from "../../core/drawing/sheet.ts";
import * as Story_layout from "../../core/drawing/story_layout.ts";
import type * as Graph_loggers_sig from "../../core/logging/graph_loggers_sig.ts";
import * as Camera from "./camera.ts";
import { Drawn_button } from "./drawn_button.tsx";
import { Figure } from "./figure.tsx";
import { Frame, type name } from "./frame.tsx";
import { Ground } from "./ground.tsx";
import { Tip } from "./tip.tsx";

/**
 * Draws a story in two steps: a worker computes layers from the boxes of the events, then its
 * answer is made into a layout and drawn on a ground seen through a camera. Until there is a
 * layout for the graph at hand, a waiting text stands in its place. Title and legend come before
 * the frame, and the frame before the camera, which needs the room left inside. The events and the
 * tip share the event pointed at through a signal.
 */
type props = { story: Story_client.story };

export const Story_drawing = ({ story }: props) => (
	<Figure name="Story">
		{(sheet) => <Drawing story={story} sheet={sheet} />}
	</Figure>
);

function Drawing({ story, sheet }: props & { sheet: Sheet.t }) {
	const layout = useLayout(story.graph, sheet);
	// Laid_out is a component of its own because its hooks need a layout, and hooks must not be
	// called in some drawings and left out in others.
	return layout ? (
		<Laid_out story={story} layout={layout} sheet={sheet} />
	) : (
		<p class="empty late">Drawing…</p>
	);
}

/** Comes from a worker, which ends as soon as nobody waits for it. */
function useLayout(
	graph: Graph_loggers_sig.graph,
	sheet: Sheet.t,
): Story_layout.t | undefined {
	// The layout is kept together with its graph, so that after a change of story the old layout
	// is recognised and not shown for the new one. Graphs are compared by identity, not by
	// content.
	const last = useSignal<
		| { readonly graph: typeof graph; readonly layout: Story_layout.t }
		| undefined
	>(undefined);
	useLayoutEffect(() => {
		const boxes = Story_layout.boxes(graph, sheet);
		const worker = new Worker(new URL("../layers_worker.ts", import.meta.url), {
			type: "module",
		});
		// The closure keeps `boxes`, so the answer is joined with the very boxes it was computed
		// from. One answer is all that is awaited, after which the worker ends.
		worker.onmessage = ({ data }: MessageEvent<Layers.t>) => {
			worker.terminate();
			const layout = Story_layout.make(graph, boxes, data, sheet);
			last.value = { graph, layout };
		};
		worker.postMessage(boxes);
		// Runs before the effect starts again and when the component goes away, so that no worker
		// goes on computing for an old graph or sheet. Ending one that has already ended does
		// nothing.
		return () => worker.terminate();
	}, [graph, sheet, last]);
	// In another window size, the drawing is the same until there is a new one.
	return last.value?.graph === graph ? last.value.layout : undefined;
}

/** What the colours and lines mean, of those that there are. */
const legend = ({ events, edges }: Story_layout.t): readonly name[] => [
	...Story_layout.kinds.filter(({ colour }) =>
		events.some((event) => event.colour === colour),
	),
	...(edges.some(({ linestyle }) => linestyle === "dotted")
		? [{ text: "order only", colour: undefined }]
		: []),
];

/** So many have room in one line. */
const most_times = 4;

/** Texts can just be read. */
const least = 0.8;

function Laid_out({
	story,
	layout,
	sheet,
}: props & { layout: Story_layout.t; sheet: Sheet.t }) {
	// The frame depends on this list. Were it made anew in each drawing, the frame would be, too.
	const names = useMemo(() => legend(layout), [layout]);
	const title = Story_layout.title(story, most_times);
	const frame = useMemo(
		() =>
			Drawing_frame.make(
				title,
				names.map(({ text }) => text),
				sheet,
			),
		[title, names, sheet],
	);
	const { width, height, y: top } = frame.inside;
	const ground = useRef<SVGGElement>(null);
	const beginning = useMemo(() => Story_layout.beginning(layout), [layout]);
	const camera = Camera.useCamera(
		ground,
		layout.box,
		width,
		height,
		least,
		beginning,
	);
	// Only the tip reads it while drawing, so that pointing does not draw all events and edges
	// again.
	const current = useSignal<Story_layout.event | undefined>(undefined);
	return (
		<>
			<Frame frame={frame} names={names} sheet={sheet}>
				<Ground
					place={ground}
					camera={camera}
					width={width}
					height={height}
					leave={() => {
						current.value = undefined;
					}}
				>
					{layout.edges.map(({ path, ends, linestyle }, i) => (
						<g key={i}>
							<path class={`edge ${linestyle}`} d={path} />
							<path class="ends" d={ends} />
						</g>
					))}
					<Events events={layout.events} current={current} camera={camera} />
				</Ground>
			</Frame>
			<Event_tip current={current} camera={camera} top={top} sheet={sheet} />
		</>
	);
}

const Events = ({
	events,
	current,
	camera,
}: {
	events: readonly Story_layout.event[];
	current: Signal<Story_layout.event | undefined>;
	camera: Camera.t;
}) => (
	<g>
		{events.map((event, i) => (
			<Drawn_button
				key={i}
				name={event.full_text}
				class="event"
				x={event.x}
				y={event.y}
				is_first={i === 0}
				press={() => camera.go_to(event.x, event.y)}
				point_at={() => {
					camera.show(event.x, event.y);
					current.value = event;
				}}
			>
				<path
					class="outline"
					style={{ color: event.colour }}
					d={event.outline}
				/>
				{event.lines.map(({ y, text }) => (
					<text key={y} y={y}>
						{text}
					</text>
				))}
			</Drawn_button>
		))}
	</g>
);

function Event_tip({
	current,
	camera: { transform },
	top,
	sheet,
}: {
	current: Signal<Story_layout.event | undefined>;
	camera: Camera.t;
	top: number;
	sheet: Sheet.t;
}) {
	const event = current.value;
	if (event === undefined) return null;
	// The tip stands outside the ground and is not moved with it. Reading the transform here lets
	// it follow the camera.
	const { k } = transform.value;
	const width = event.width * k;
	const height = event.height * k;
	const [x, y] = transform.value.apply([event.x, event.y]);
	// The place of an event is its centre, so half the scaled size is taken off to get the corner.
	// An event 100 wide at k 0.8 whose centre comes to x 200 gets a box 80 wide that begins at
	// 160.
	const box = { x: x - width / 2, y: top + y - height / 2, width, height };
	return (
		<Tip box={box} sheet={sheet}>
			<b>{event.full_text}</b>
			{event.causes.length > 0 && (
				<span>follows from {event.causes.join(", ")}</span>
			)}
		</Tip>
	);
}
