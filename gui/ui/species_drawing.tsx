/** The agents of one species, their sites and bonds, as near as one wants to see them. */
import { type Signal, useSignal } from "@preact/signals";
import { useMemo, useRef } from "preact/hooks";
import * as Drawing_frame from "../../core/drawing/frame.ts";
import * as Mixture from "../../core/drawing/mixture.ts";
import type * as Sheet from "../../core/drawing/sheet.ts";
import * as Snapshot_layout from "../../core/drawing/snapshot_layout.ts";
import * as Species_layout from "../../core/drawing/species_layout.ts";
import type * as Project from "../state/project.ts";
import * as Camera from "./camera.ts";
import * as Colours from "./colours.ts";
import { Drawn_button } from "./drawn_button.tsx";
import { Drawn_label } from "./drawn_label.tsx";
import { Figure } from "./figure.tsx";
import { Frame } from "./frame.tsx";
import { Ground } from "./ground.tsx";
import * as Quantities from "./quantities.ts";
import { names } from "./snapshot_drawing.tsx";
import { Tip } from "./tip.tsx";

/**
 * Draws the agents of a species as circles and their bonds as one path, on a ground seen through a
 * camera. Layout and frame are made anew only when the species or the sheet changes. The transform
 * of the camera tells Details which texts are worth drawing, and Agent_tip where the tip belongs,
 * as the tip stands outside the ground. Pointing at an agent puts it into a signal that the tip
 * reads, and leaving the ground empties it. A species with too many agents gets a sentence
 * instead.
 */
type props = {
	species: Mixture.species;
	view: Project.snapshot_view;
	change: (changed: Partial<Project.snapshot_view>) => void;
};

/** The page would stand still for long, only to show a spot. */
const most_agents = 5000;

/**
 * The size is checked before Drawing is used at all, so no layout is computed for a species that
 * is too large. One with exactly 5000 agents is still drawn.
 */
export const Species_drawing = (props: props) =>
	props.species.size > most_agents ? (
		<p class="empty">
			This species has {Quantities.print(props.species.size)} agents, too many
			to be drawn. The model text shows them.
		</p>
	) : (
		<Figure name="Agents of a species">
			{(sheet) => <Drawing {...props} sheet={sheet} />}
		</Figure>
	);

function Drawing({
	species,
	view: { marked },
	change,
	sheet,
}: props & { sheet: Sheet.t }) {
	const layout = useMemo(
		() => Species_layout.make(Mixture.complex(species), sheet),
		[species, sheet],
	);
	const frame = useMemo(
		() =>
			Drawing_frame.make(
				Snapshot_layout.name([species]),
				species.parts.map(({ kind }) => kind),
				sheet,
			),
		[species, sheet],
	);
	const { width, height, y: top } = frame.inside;
	const ground = useRef<SVGGElement>(null);
	const camera = Camera.useCamera(ground, layout.box, width, height);
	// Handed on as a signal and not read here, so that pointing at an agent draws the tip again
	// but not thousands of circles.
	const current = useSignal<Species_layout.agent | undefined>(undefined);
	return (
		<>
			<Frame
				frame={frame}
				names={names(species.parts, marked, change)}
				sheet={sheet}
			>
				<Ground
					place={ground}
					camera={camera}
					width={width}
					height={height}
					leave={() => {
						current.value = undefined;
					}}
				>
					<path class="bond" d={layout.bonds.join(" ")} />
					<Agents
						agents={layout.agents}
						marked={
							new Set(
								species.parts
									.map(({ kind }) => kind)
									.filter((kind) => marked.has(kind)),
							)
						}
						current={current}
						camera={camera}
					/>
					<Details
						layout={layout}
						camera={camera}
						inside={frame.inside}
						em={sheet.em}
					/>
				</Ground>
			</Frame>
			<Agent_tip current={current} camera={camera} top={top} sheet={sheet} />
		</>
	);
}

/**
 * Without marks nothing is faded. The caller therefore has to pass only marks that the species
 * has: if a kind that is foreign to it were the only mark, all its agents would fade.
 */
const Agents = ({
	agents,
	marked,
	current,
	camera,
}: {
	agents: readonly Species_layout.agent[];
	marked: ReadonlySet<string>;
	current: Signal<Species_layout.agent | undefined>;
	camera: Camera.t;
}) => (
	<g>
		{agents.map((agent, i) => (
			<Drawn_button
				key={i}
				name={agent.full_name}
				class={
					marked.size === 0 || marked.has(agent.kind) ? "agent" : "agent faded"
				}
				x={agent.x}
				y={agent.y}
				is_first={i === 0}
				press={() => camera.go_to(agent.x, agent.y)}
				point_at={() => {
					camera.show(agent.x, agent.y);
					current.value = agent;
				}}
			>
				<circle style={{ color: Colours.agent(agent.kind) }} r={agent.radius} />
			</Drawn_button>
		))}
	</g>
);

/** Smaller letters can't be read, and would only make the page slow. In pixels. */
const least_letters = 7;

/** The texts of all agents that can be seen, if they can be read. */
function Details({
	layout,
	camera: { transform },
	inside,
	em,
}: {
	layout: Species_layout.t;
	camera: Camera.t;
	inside: Drawing_frame.box;
	em: number;
}) {
	const { x: left, y: top, k } = transform.value;
	// With an em of 14, texts are drawn from a scale of 0.5 on, where they are exactly 7 pixels
	// high; at 0.4 they would have 5.6 and are left out.
	if (k * em < least_letters) return null;
	// An agent counts as a square that extends by its reach to each side, and is seen if this
	// square overlaps the inside of the frame. With k 2, left -100, x 40 and reach 5, its right
	// edge is at 2 * 45 - 100 = -10, so it is left out.
	const is_seen = ({ x, y, reach }: Species_layout.agent): boolean =>
		k * (x + reach) + left > 0 &&
		k * (x - reach) + left < inside.width &&
		k * (y + reach) + top > 0 &&
		k * (y - reach) + top < inside.height;
	const height = layout.site_height;
	return (
		<g class="details">
			{layout.agents.map(
				(agent, i) =>
					is_seen(agent) && (
						<g key={i} style={{ color: Colours.agent(agent.kind) }}>
							<text x={agent.x} y={agent.y + 0.35 * em}>
								{agent.name}
							</text>
							{agent.sites.map((label, site) => (
								<Drawn_label key={site} {...label} height={height} em={em} />
							))}
						</g>
					),
			)}
		</g>
	);
}

function Agent_tip({
	current,
	camera: { transform },
	top,
	sheet,
}: {
	current: Signal<Species_layout.agent | undefined>;
	camera: Camera.t;
	top: number;
	sheet: Sheet.t;
}) {
	const agent = current.value;
	if (agent === undefined) return null;
	const { reach } = agent;
	// The corner of the agent's square is both scaled and shifted by the camera, its size only
	// scaled: a reach of 10 at k 1.5 gives a box 30 wide. The top of the frame's inside is added
	// afterwards, as the camera knows nothing of it.
	const [x, y] = transform.value.apply([agent.x - reach, agent.y - reach]);
	const size = 2 * reach * transform.value.k;
	return (
		<Tip box={{ x, y: top + y, width: size, height: size }} sheet={sheet}>
			<span class="code">{agent.full_name}</span>
		</Tip>
	);
}
