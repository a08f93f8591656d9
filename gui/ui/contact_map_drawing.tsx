/**
 * What can bind to what. Whoever points at a kind of agent sees only its own bonds. Or one
 * goes from bond to bond, to see which chains close.
 */
import { type ReadonlySignal, useComputed, useSignal } from "@preact/signals";
import { useMemo, useRef } from "preact/hooks";
import * as Contact_map_layout from "../../core/drawing/contact_map_layout.ts";
import type * as Sheet from "../../core/drawing/sheet.ts";
import type * as Project from "../state/project.ts";
import * as Camera from "./camera.ts";
import * as Colours from "./colours.ts";
import { Drawn_button } from "./drawn_button.tsx";
import { Figure } from "./figure.tsx";
import { Tip } from "./tip.tsx";

type agents = readonly Contact_map_layout.agent[];

type props = {
	/** The same list for as long as it says the same. */
	agents: agents;
	view: Project.contact_map_view;
};

export const Contact_map_drawing = (props: props) => (
	<Figure name="What can bind to what">
		{(sheet) => <Drawing {...props} sheet={sheet} />}
	</Figure>
);

/** What the person points at, if anything: a kind of agent or a bond, by its name. */
type pointed = { readonly agent?: string; readonly bond?: string };

/** `r.Ligand`, as in a model. */
const end_name = (
	agents: agents,
	{ agent, site }: Contact_map_layout.end,
): string => `${agents[agent].sites[site].name}.${agents[agent].name}`;

const bond_name = (
	agents: agents,
	{ from, to }: Contact_map_layout.bond,
): string => `${end_name(agents, from)} – ${end_name(agents, to)}`;

/** More bonds are drawn with finer lines. */
const few = 50;

function Drawing({
	agents,
	view: { is_by_bond, with_next },
	sheet,
}: props & { sheet: Sheet.t }) {
	const { width, height, em } = sheet;
	const layout = useMemo(() => {
		const layout = Contact_map_layout.make(agents, sheet);
		const bonds = layout.bonds.map((bond) => ({
			...bond,
			name: bond_name(agents, bond),
		}));
		return { ...layout, bonds, cycles: Contact_map_layout.in_cycles(bonds) };
	}, [agents, sheet]);
	const box = useMemo(
		() => ({ x: -width / 2, y: -height / 2, width, height }),
		[width, height],
	);
	const ground = useRef<SVGGElement>(null);
	const camera = Camera.useCamera(ground, box, width, height);
	const pointed = useSignal<pointed>({});
	const kept_agent = useSignal<string | undefined>(undefined);
	const kept_bonds = useSignal<ReadonlySet<string>>(new Set());

	const { bonds, cycles } = layout;
	const agent = agents.findIndex(
		({ name }) =>
			name ===
			(pointed.value.agent ?? (is_by_bond ? undefined : kept_agent.value)),
	);
	const followed = bonds.filter(
		({ name }) =>
			is_by_bond &&
			agent < 0 &&
			(name === pointed.value.bond || kept_bonds.value.has(name)),
	);
	const chosen =
		agent >= 0
			? bonds.filter(
					({ from, to }) => from.agent === agent || to.agent === agent,
				)
			: is_by_bond && followed.length === 0
				? cycles
				: followed;
	const next = with_next
		? bonds.filter(
				(bond) =>
					!followed.includes(bond) &&
					followed.some((one) => Contact_map_layout.goes_on(one, bond)),
			)
		: [];
	const is_all = agent < 0 && chosen.length === 0;
	const near = new Set([
		agent,
		...[...chosen, ...next].flatMap(({ from, to }) => [from.agent, to.agent]),
	]);
	const look = (name: string, agent: number): string =>
		is_all || near.has(agent) ? name : `${name} faded`;
	return (
		<>
			{/* biome-ignore lint/a11y/noSvgWithoutTitle: the figure is named, and a title would pop up wherever one points */}
			<svg width={width} height={height}>
				{/* biome-ignore lint/a11y/noStaticElementInteractions: it only takes the tip away */}
				<g
					ref={ground}
					class="ground"
					onMouseLeave={() => {
						pointed.value = {};
					}}
				>
					<rect width={width} height={height} />
					<g
						class={bonds.length > few ? "many" : ""}
						transform={useComputed(() => String(camera.transform.value))}
					>
						<g class={is_all ? "" : "faded"}>
							{bonds.map(({ name, path }) => (
								<path key={name} class="contact" d={path} />
							))}
						</g>
						{next.map(({ name, path }) => (
							<path key={name} class="contact next" d={path} />
						))}
						{chosen.map(({ name, path, from, to }) => {
							const partner = from.agent === agent ? to : from;
							const color =
								agent < 0
									? "var(--accent)"
									: Colours.agent(agents[partner.agent].name);
							return (
								<path
									key={name}
									class="contact chosen"
									style={{ color }}
									d={path}
								/>
							);
						})}
						{layout.sites.map(({ agent, site, is_bound, ...text }) => (
							<Text
								key={`${agent} ${site}`}
								class={look(is_bound ? "site" : "site idle", agent)}
								text={text}
								em={em}
							/>
						))}
						{is_by_bond && (
							<g data-screen-only>
								{bonds.map(({ name, path }, i) => (
									<Drawn_button
										key={name}
										name={name}
										class="way"
										is_first={i === 0}
										is_pressed={kept_bonds.value.has(name)}
										press={() => {
											const changed = new Set(kept_bonds.value);
											if (!changed.delete(name)) changed.add(name);
											kept_bonds.value = changed;
										}}
										point_at={() => {
											pointed.value = { bond: name };
										}}
									>
										<path d={path} />
									</Drawn_button>
								))}
							</g>
						)}
						<g>
							{layout.arcs.map(({ path, leader, name: text }, i) => {
								const { name } = agents[i];
								return (
									<Drawn_button
										key={name}
										name={name}
										class={look("arc kind", i)}
										is_first={i === 0}
										is_pressed={kept_agent.value === name}
										press={() => {
											kept_agent.value =
												kept_agent.value === name ? undefined : name;
										}}
										point_at={() => {
											pointed.value = { agent: name };
										}}
									>
										<path style={{ color: Colours.agent(name) }} d={path} />
										{leader && <path class="leader" d={leader} />}
										{text.text && <Text text={text} em={em} />}
									</Drawn_button>
								);
							})}
						</g>
					</g>
				</g>
			</svg>
			{is_by_bond && cycles.length === 0 && (
				<p class="remark">No chain of bonds can close</p>
			)}
			<Reset camera={camera} />
			<Contact_tip
				agents={agents}
				layout={layout}
				pointed={pointed}
				sheet={sheet}
			/>
		</>
	);
}

const Text = ({
	class: look,
	text: { text, transform, anchor },
	em,
}: {
	class?: string;
	text: Contact_map_layout.text;
	em: number;
}) => (
	<text
		class={look}
		transform={transform}
		text-anchor={anchor}
		y={Contact_map_layout.baseline * em}
	>
		{text}
	</text>
);

/** Is there only for those who have come nearer. */
const Reset = ({ camera: { transform, reset } }: { camera: Camera.t }) =>
	transform.value.k > 1 && (
		<button type="button" class="corner" onClick={reset}>
			Whole map
		</button>
	);

/** More of them would hide the drawing. */
const most_lines = 12;

function Contact_tip({
	agents,
	layout,
	pointed,
	sheet,
}: {
	agents: agents;
	layout: Contact_map_layout.t;
	pointed: ReadonlySignal<pointed>;
	sheet: Sheet.t;
}) {
	const { agent, bond } = pointed.value;
	const place = agents.findIndex(({ name }) => name === agent);
	if (place < 0 && bond === undefined) return null;
	const sites = agents[place]?.sites ?? [];
	// On the other side it covers nothing that one points at.
	const x = layout.arcs[place]?.is_left ? sheet.width : 0;
	return (
		<Tip box={{ x, y: 0, width: 0, height: 0 }} sheet={sheet}>
			<b>{agent ?? bond}</b>
			{sites.slice(0, most_lines).map(({ name, states, partners }) => (
				<span key={name} class="code">
					{name}
					{states.length > 0 && `{${states.join(" ")}}`}
					{partners.length > 0 &&
						`[${partners.map((end) => end_name(agents, end)).join(" ")}]`}
				</span>
			))}
			{sites.length > most_lines && (
				<span>and {sites.length - most_lines} more</span>
			)}
		</Tip>
	);
}
