/**
 * What can bind to what. Whoever points at a kind of agent or at a site sees only its own
 * bonds, and a click keeps them. Or one goes from bond to bond, to see which chains close.
 */
import { type ReadonlySignal, type Signal, useSignal } from "@preact/signals";
import { useMemo, useRef } from "preact/hooks";
import * as Contact_map_layout from "../../core/drawing/contact_map_layout.ts";
import type * as Sheet from "../../core/drawing/sheet.ts";
import type * as Project from "../state/project.ts";
import * as Camera from "./camera.ts";
import * as Colours from "./colours.ts";
import { Drawn_button } from "./drawn_button.tsx";
import { Drawn_label } from "./drawn_label.tsx";
import { Figure } from "./figure.tsx";
import { Ground } from "./ground.tsx";
import { Tip } from "./tip.tsx";

/**
 * Bonds, arcs and places refer to an agent by its index in this list, and to a site by its index
 * in that agent's `sites`.
 */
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

/** A kind of agent, or one of its sites. */
type place = {
	/**
	 * `Ligand` for a kind, `r.Ligand` for a site. What is pointed at or kept is found again by
	 * this name.
	 */
	readonly name: string;
	readonly agent: number;
	/**
	 * Left out for a whole kind of agent.
	 */
	readonly site?: number;
	readonly is_left: boolean;
};

/** What the person points at, if anything, by its name. */
type pointed = { readonly place?: string; readonly bond?: string };

/** `r.Ligand`, as in a model. */
const end_name = (
	agents: agents,
	{ agent, site }: Contact_map_layout.end,
): string => `${agents[agent].sites[site].name}.${agents[agent].name}`;

/**
 * Serves as the key of the drawn paths and as the entry in `kept_bonds`, besides being read by
 * people.
 */
const bond_name = (
	agents: agents,
	{ from, to }: Contact_map_layout.bond,
): string => `${end_name(agents, from)} – ${end_name(agents, to)}`;

/**
 * A place without a site takes in every site of its agent, because `site` is then compared with
 * itself. So `{ agent: 2 }` holds the end at agent 2, site 5, but `{ agent: 2, site: 1 }` doesn't.
 */
const is_in = (
	{ agent, site }: Contact_map_layout.end,
	places: readonly place[],
): boolean =>
	places.some(
		(place) => place.agent === agent && (place.site ?? site) === site,
	);

/**
 * Names and not objects: `make_map` builds new objects whenever the agents or the sheet change,
 * and what was kept has to be found among those too.
 */
type names = ReadonlySet<string>;

/** Keeps what is pressed, until it is pressed once more. */
function press(kept: Signal<names>, name: string): void {
	// A signal tells its readers only when it gets another value. Changing the old set in place
	// would redraw nothing.
	const changed = new Set(kept.value);
	if (!changed.delete(name)) changed.add(name);
	kept.value = changed;
}

/** The drawing, with the names of all that one may point at. */
function make_map(agents: agents, sheet: Sheet.t) {
	const layout = Contact_map_layout.make(agents, sheet);
	const bonds = layout.bonds.map((bond) => ({
		...bond,
		name: bond_name(agents, bond),
	}));
	// Takes the bonds that already have names, since `Bonds` draws these by name and path like any
	// others.
	const cycles = Contact_map_layout.in_cycles(bonds);
	// The arcs come in the order of the agents, so the index of an arc is that of its agent.
	const arcs = layout.arcs.map((arc, agent) => ({
		...arc,
		agent,
		name: agents[agent].name,
	}));
	const sites = layout.sites.map((site) => ({
		...site,
		name: end_name(agents, site),
	}));
	const places: readonly place[] = [...arcs, ...sites];
	return { arcs, sites, bonds, cycles, places };
}

type map = ReturnType<typeof make_map>;

type choice = {
	readonly pointed: Signal<pointed>;
	readonly kept_places: Signal<names>;
	readonly kept_bonds: Signal<names>;
};

/** The places that are looked at, the bonds that stand out, and those that go on from them. */
function find_chosen(
	{ places, bonds, cycles }: map,
	{ is_by_bond, with_next }: Project.contact_map_view,
	{ pointed, kept_places, kept_bonds }: choice,
) {
	const { place, bond } = pointed.value;
	// Pointing at a place goes before all that is kept. Kept places count only while one doesn't
	// go by bonds, but pointing at a place works in both cases.
	const looked_at = places.filter(({ name }) =>
		place === undefined
			? !is_by_bond && kept_places.value.has(name)
			: name === place,
	);
	// The bond under the pointer is treated as if it were already pressed, which shows beforehand
	// what a click would keep.
	const followed = bonds.filter(
		({ name }) =>
			is_by_bond &&
			place === undefined &&
			(name === bond || kept_bonds.value.has(name)),
	);
	// Places come first, then followed bonds, and the cycles are what one sees before following
	// anything. A looked-at place without bonds leaves this empty, and everything but that place
	// fades.
	const chosen =
		looked_at.length > 0
			? bonds.filter(
					({ from, to }) => is_in(from, looked_at) || is_in(to, looked_at),
				)
			: is_by_bond && followed.length === 0
				? cycles
				: followed;
	// Depends on `followed` alone. So there is nothing next while a place is pointed at, while
	// only the cycles are shown, or when one doesn't go by bonds, even if `with_next` is still on.
	const next = with_next
		? bonds.filter(
				(bond) =>
					!followed.includes(bond) &&
					followed.some((one) => Contact_map_layout.goes_on(one, bond)),
			)
		: [];
	return { looked_at, chosen, next };
}

/** More bonds are drawn with finer lines. */
const few = 50;

function Drawing({ agents, view, sheet }: props & { sheet: Sheet.t }) {
	const { width, height, em } = sheet;
	const map = useMemo(() => make_map(agents, sheet), [agents, sheet]);
	// The camera starts anew whenever it gets another box object. Without the memo, each movement
	// of the pointer would redraw this and throw away the zoom. The origin is in the middle: a
	// width of 800 goes from -400 to 400.
	const box = useMemo(
		() => ({ x: -width / 2, y: -height / 2, width, height }),
		[width, height],
	);
	const ground = useRef<SVGGElement>(null);
	// The box is as large as the sheet, so the camera begins at scale 1 and can't go below it.
	// `Reset` relies on this.
	const camera = Camera.useCamera(ground, box, width, height);
	const pointed = useSignal<pointed>({});
	// Both sets live side by side, so that switching between places and bonds and back loses
	// neither choice.
	const kept_places = useSignal<names>(new Set());
	const kept_bonds = useSignal<names>(new Set());
	const choice = { pointed, kept_places, kept_bonds };
	const found = find_chosen(map, view, choice);
	const shown = { agents, map, found, choice, em };
	return (
		<>
			{/* biome-ignore lint/a11y/noSvgWithoutTitle: the figure is named, and a title would pop up wherever one points */}
			<svg width={width} height={height}>
				<Ground
					place={ground}
					camera={camera}
					width={width}
					height={height}
					leave={() => {
						// Only the pointing ends here; what was clicked stays.
						pointed.value = {};
					}}
				>
					<g class={map.bonds.length > few ? "many" : ""}>
						<Bonds {...shown} />
						{view.is_by_bond && <Ways {...shown} />}
						<Places {...shown} />
						<g class="details">
							{Contact_map_layout.written_states(
								agents,
								map.sites.filter(({ name }) => kept_places.value.has(name)),
								sheet,
							).map(({ agent, site, ...label }) => (
								<g
									key={`${agent} ${site}`}
									style={{ color: Colours.agent(agents[agent].name) }}
								>
									<Drawn_label {...label} em={em} />
								</g>
							))}
						</g>
					</g>
				</Ground>
			</svg>
			{map.bonds.length === 0 ? (
				<p class="remark">Nothing can bind to anything</p>
			) : (
				view.is_by_bond &&
				map.cycles.length === 0 && (
					<p class="remark">No chain of bonds can close</p>
				)
			)}
			<Reset camera={camera} />
			<Contact_tip
				agents={agents}
				places={map.places}
				pointed={pointed}
				sheet={sheet}
			/>
		</>
	);
}

type found = ReturnType<typeof find_chosen>;

type shown = {
	agents: agents;
	map: map;
	found: found;
	choice: choice;
	em: number;
};

/**
 * Nothing stands out, so nothing may fade either. This is also so when one goes by bonds and there
 * are no cycles.
 */
const is_all = ({ looked_at, chosen }: found): boolean =>
	looked_at.length === 0 && chosen.length === 0;

/**
 * What stands out is drawn a second time over the complete set, as later parts of an SVG cover
 * earlier ones.
 */
const Bonds = ({ agents, map: { bonds }, found }: shown) => (
	<>
		<g class={is_all(found) ? "" : "faded"}>
			{bonds.map(({ name, path }) => (
				<path key={name} class="contact" d={path} />
			))}
		</g>
		{found.next.map(({ name, path }) => (
			<path key={name} class="contact next" d={path} />
		))}
		{found.chosen.map(({ name, path, from, to }) => {
			// A bond takes the colour of the agent at its far end, which tells the partners of the
			// looked-at place apart. If both ends are looked at, `to` counts as the far one.
			const partner = is_in(from, found.looked_at) ? to : from;
			const color =
				found.looked_at.length === 0
					? "var(--accent)"
					: Colours.agent(agents[partner.agent].name);
			return (
				<path key={name} class="contact chosen" style={{ color }} d={path} />
			);
		})}
	</>
);

/** The same bonds for whoever goes from one to the next. */
const Ways = ({ map: { bonds }, choice: { pointed, kept_bonds } }: shown) => (
	<g data-screen-only>
		{bonds.map(({ name, path }, i) => (
			<Drawn_button
				key={name}
				name={name}
				class="way"
				is_first={i === 0}
				is_pressed={kept_bonds.value.has(name)}
				press={() => press(kept_bonds, name)}
				point_at={() => {
					// Replaces the whole object, so that a place and a bond are not pointed at
					// together.
					pointed.value = { bond: name };
				}}
			>
				<path d={path} />
			</Drawn_button>
		))}
	</g>
);

/** The sites, and around them the kinds of agents. */
function Places({
	agents,
	map,
	found,
	choice: { pointed, kept_places },
	em,
}: shown) {
	const { looked_at, chosen, next } = found;
	const ends = [...chosen, ...next].flatMap(({ from, to }) => [from, to]);
	// Indexes of agents: an arc stays clear if one of its sites has a shown bond, or if it or one
	// of its sites is looked at.
	const near = new Set([...ends, ...looked_at].map(({ agent }) => agent));
	const met = new Set(ends.map((end) => end_name(agents, end)));
	const look = (name: string, is_near: boolean): string =>
		is_all(found) || is_near ? name : `${name} faded`;
	const button = (name: string, i: number) => ({
		name,
		is_first: i === 0,
		is_pressed: kept_places.value.has(name),
		press: () => press(kept_places, name),
		point_at: () => {
			pointed.value = { place: name };
		},
	});
	return (
		<>
			<g>
				{map.sites.map((site, i) => {
					// The second test is for sites without a shown bond: they are still met when
					// they, or their whole kind, are looked at.
					const is_met = met.has(site.name) || is_in(site, looked_at);
					const is_idle =
						agents[site.agent].sites[site.site].partners.length === 0;
					return (
						<Drawn_button
							key={site.name}
							{...button(site.name, i)}
							class={`${look("site", is_met)}${is_idle ? " idle" : ""}${is_met ? " met" : ""}`}
						>
							<path data-screen-only class="sector" d={site.sector} />
							<Text text={site} em={em} />
						</Drawn_button>
					);
				})}
			</g>
			<g>
				{map.arcs.map(({ name, path, leader, text }, i) => (
					<Drawn_button
						key={name}
						{...button(name, i)}
						class={look("arc kind", near.has(i))}
					>
						<path style={{ color: Colours.agent(name) }} d={path} />
						{leader && <path class="leader" d={leader} />}
						{text.text && <Text text={text} em={em} />}
					</Drawn_button>
				))}
			</g>
		</>
	);
}

/**
 * With `letters`, each letter gets its own position and turn from the lists in `x`, `y` and
 * `rotate`. Otherwise the text is set as a whole, by `transform` and the baseline.
 */
const Text = ({
	text: { text, transform, anchor, letters },
	em,
}: {
	text: Contact_map_layout.text;
	em: number;
}) => (
	<text
		transform={transform}
		text-anchor={anchor}
		x={letters?.map(({ x }) => x).join(" ")}
		y={letters?.map(({ y }) => y).join(" ") ?? Contact_map_layout.baseline * em}
		rotate={letters?.map(({ turn }) => turn).join(" ")}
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

/**
 * Reads `pointed` itself. For a bond there is no agent and hence no sites, and its name is all
 * that is told.
 */
function Contact_tip({
	agents,
	places,
	pointed,
	sheet,
}: {
	agents: agents;
	places: readonly place[];
	pointed: ReadonlySignal<pointed>;
	sheet: Sheet.t;
}) {
	const { place: name, bond } = pointed.value;
	const place = places.find((place) => place.name === name);
	if (place === undefined && bond === undefined) return null;
	const agent = place && agents[place.agent];
	// A kind lists all its sites, as `i` is then compared with itself; a site lists only its own
	// line. Of 15 sites, 12 are written, followed by "and 3 more".
	const sites = agent?.sites.filter((_, i) => (place?.site ?? i) === i) ?? [];
	// On the other side it covers nothing that one points at.
	const x = place?.is_left ? sheet.width : 0;
	return (
		<Tip box={{ x, y: 0, width: 0, height: 0 }} sheet={sheet}>
			<b>{agent?.name ?? bond}</b>
			{sites.slice(0, most_lines).map((site) => (
				<span key={site.name} class="code">
					{site.name}
					{Contact_map_layout.states_text(site)}
					{site.partners.length > 0 &&
						`[${site.partners.map((end) => end_name(agents, end)).join(" ")}]`}
				</span>
			))}
			{sites.length > most_lines && (
				<span>and {sites.length - most_lines} more</span>
			)}
		</Tip>
	);
}
