/** What can bind to what. Whoever points at a kind of agent sees only its own bonds. */
import { type Signal, useComputed, useSignal } from "@preact/signals";
import { useMemo, useRef } from "preact/hooks";
import * as Contact_map_layout from "../../core/drawing/contact_map_layout.ts";
import type * as Sheet from "../../core/drawing/sheet.ts";
import * as Camera from "./camera.ts";
import * as Colours from "./colours.ts";
import { Drawn_button } from "./drawn_button.tsx";
import { Figure } from "./figure.tsx";
import { Tip } from "./tip.tsx";

type props = {
	/** The same list for as long as it says the same. */
	agents: readonly Contact_map_layout.agent[];
};

export const Contact_map_drawing = (props: props) => (
	<Figure name="What can bind to what" class="contacts">
		{(sheet) => <Drawing {...props} sheet={sheet} />}
	</Figure>
);

function Drawing({ agents, sheet }: props & { sheet: Sheet.t }) {
	const { width, height, em } = sheet;
	const layout = useMemo(
		() => Contact_map_layout.make(agents, sheet),
		[agents, sheet],
	);
	const box = useMemo(
		() => ({ x: -width / 2, y: -height / 2, width, height }),
		[width, height],
	);
	const ground = useRef<SVGGElement>(null);
	const camera = Camera.useCamera(ground, box, width, height);
	const pointed = useSignal<number | undefined>(undefined);
	const kept = useSignal<number | undefined>(undefined);
	const current = pointed.value ?? kept.value;
	const touches = ({ from, to }: Contact_map_layout.bond): boolean =>
		current === undefined || from.agent === current || to.agent === current;
	const seen = layout.bonds.filter(touches);
	const is_near = (agent: number): boolean =>
		current === undefined ||
		agent === current ||
		seen.some(({ from, to }) => from.agent === agent || to.agent === agent);
	const look = (name: string, is_seen: boolean): string =>
		is_seen ? name : `${name} faded`;
	return (
		<>
			{/* biome-ignore lint/a11y/noSvgWithoutTitle: the figure is named, and a title would pop up wherever one points */}
			<svg width={width} height={height}>
				{/* biome-ignore lint/a11y/noStaticElementInteractions: it only takes the tip away */}
				<g
					ref={ground}
					class="ground"
					onMouseLeave={() => {
						pointed.value = undefined;
					}}
				>
					<rect width={width} height={height} />
					<g transform={useComputed(() => String(camera.transform.value))}>
						{layout.bonds.map((bond) => (
							<path
								key={bond.path}
								class={look("contact", touches(bond))}
								d={bond.path}
							/>
						))}
						{layout.sites.map(
							({ agent, site, text, transform, anchor, is_bound }) => (
								<text
									key={`${agent} ${site}`}
									class={look(is_bound ? "site" : "site idle", is_near(agent))}
									transform={transform}
									text-anchor={anchor}
									y={0.35 * em}
								>
									{text}
								</text>
							),
						)}
						<g>
							{layout.arcs.map(({ path, leader, name, is_left }, i) => (
								<Drawn_button
									key={agents[i].name}
									name={agents[i].name}
									class={look(
										is_left ? "arc kind left" : "arc kind",
										is_near(i),
									)}
									is_first={i === 0}
									is_pressed={kept.value === i}
									press={() => {
										kept.value = kept.value === i ? undefined : i;
									}}
									point_at={() => {
										pointed.value = i;
									}}
								>
									<path
										style={{ color: Colours.agent(agents[i].name) }}
										d={path}
									/>
									<path class="leader" d={leader} />
									<text x={name.x} y={name.y}>
										{name.text}
									</text>
								</Drawn_button>
							))}
						</g>
					</g>
				</g>
			</svg>
			<Agent_tip
				agents={agents}
				layout={layout}
				pointed={pointed}
				sheet={sheet}
			/>
		</>
	);
}

/** More of them would hide the drawing. */
const most_lines = 12;

function Agent_tip({
	agents,
	layout,
	pointed,
	sheet,
}: props & {
	layout: Contact_map_layout.t;
	pointed: Signal<number | undefined>;
	sheet: Sheet.t;
}) {
	const place = pointed.value;
	const agent = place === undefined ? undefined : agents[place];
	if (place === undefined || agent === undefined) return null;
	const { name, sites } = agent;
	// On the other side it covers nothing that one points at.
	const x = layout.arcs[place].is_left ? sheet.width : 0;
	return (
		<Tip box={{ x, y: 0, width: 0, height: 0 }} sheet={sheet}>
			<b>{name}</b>
			{sites.slice(0, most_lines).map(({ name, states, partners }) => (
				<span key={name} class="code">
					{name}
					{states.length > 0 && `{${states.join(" ")}}`}
					{partners.length > 0 &&
						`[${partners
							.map(({ agent, site }) => {
								const { name, sites } = agents[agent];
								return `${sites[site].name}.${name}`;
							})
							.join(" ")}]`}
				</span>
			))}
			{sites.length > most_lines && (
				<span>and {sites.length - most_lines} more sites</span>
			)}
		</Tip>
	);
}
