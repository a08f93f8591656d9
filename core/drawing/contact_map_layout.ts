/**
 * What can bind to what, as a ring: an arc for each kind of agent, the names of its sites
 * inside, and a line for each bond. Lines between the same two kinds run side by side.
 */
import * as D3_shape from "d3-shape";
import * as Contact_map_scc from "../site_graphs/contact_map_scc.ts";
import type * as User_graph from "../site_graphs/user_graph.ts";
import type * as Curve from "./curve.ts";
import * as Label_places from "./label_places.ts";
import * as Ring from "./ring.ts";
import type * as Sheet from "./sheet.ts";

/** A site, by its kind of agent and its place there. */
export type end = { readonly agent: number; readonly site: number };

export type site = {
	readonly name: string;
	readonly states: readonly string[];
	readonly partners: readonly end[];
};

export type agent = {
	readonly name: string;
	readonly sites: readonly site[];
};

/** The links of a contact map name places in its only line. */
export const read = ([
	line = [],
]: User_graph.connected_component): readonly agent[] =>
	line.map((node) => ({
		name: node?.node_type ?? "",
		sites: (node?.node_sites ?? []).map(({ site_name, site_type }) => {
			const port = site_type.kind === "Port" ? site_type.port : undefined;
			const links = port?.port_links;
			return {
				name: site_name,
				states: port?.port_states ?? [],
				partners:
					links?.kind === "Links"
						? links.targets.map(([[, agent], site]) => ({ agent, site }))
						: [],
			};
		}),
	}));

/** Each once, however many ends it is known from. */
export type bond = { readonly from: end; readonly to: end };

export const bonds = (agents: readonly agent[]): readonly bond[] =>
	agents.flatMap(({ sites }, agent) =>
		sites.flatMap(({ partners }, site) =>
			partners
				.filter(
					(to) => to.agent > agent || (to.agent === agent && to.site >= site),
				)
				.map((to) => ({ from: { agent, site }, to })),
		),
	);

/** Both ways in which a chain of agents may take it. */
const links = ({ from, to }: bond): readonly Contact_map_scc.link[] => [
	{ from, to },
	{ from: to, to: from },
];

/** Whether both bonds can meet at one agent. */
export const goes_on = (one: bond, other: bond): boolean =>
	links(one).some((link) =>
		links(other).some((next) => Contact_map_scc.follows(link, next)),
	);

/** The bonds by which a chain can come back to the kind of agent and the site that it began with. */
export function in_cycles<one extends bond>(
	bonds: readonly one[],
): readonly one[] {
	const both_ways = bonds.map(links);
	const returning = new Set(Contact_map_scc.polymers(both_ways.flat()).flat());
	return bonds.filter((_, i) =>
		both_ways[i].some((link) => returning.has(link)),
	);
}

export type text = {
	readonly text: string;
	/** Puts it in its place, turned and in its size. */
	readonly transform: string;
	readonly anchor: "start" | "middle" | "end";
	/** Where each letter begins and how it is turned, if they follow a circle. */
	readonly letters?: readonly (Curve.point & { readonly turn: number })[];
};

export type arc = {
	readonly path: string;
	/** The name. */
	readonly text: text;
	/** A line to the name, if that stands beside the ring. */
	readonly leader: string;
	readonly is_left: boolean;
};

export type site_name = end &
	text & {
		/** Around the name: who points there points at the site. */
		readonly sector: string;
		/** The middle of the name. */
		readonly x: number;
		readonly y: number;
		readonly is_left: boolean;
	};

export type t = {
	/** Everything is placed around the middle of the sheet. */
	readonly arcs: readonly arc[];
	readonly sites: readonly site_name[];
	readonly bonds: readonly (bond & { readonly path: string })[];
};

/** How closely lines follow the way that they share with others. */
const bundling = 0.85;

export function make(agents: readonly agent[], sheet: Sheet.t): t {
	const { width, height, em, width_of } = sheet;
	const gap = Ring.gap(agents.length);
	// An agent without sites has the place of one.
	const places = agents.map(({ sites }) => Math.max(1, sites.length));
	const all = places.reduce((sum, count) => sum + count, 0);
	const step = (Ring.full - gap * agents.length) / all;
	let next = gap / 2;
	const sectors = places.map((count) => {
		const startAngle = next;
		const endAngle = startAngle + count * step;
		next = endAngle + gap;
		return { startAngle, endAngle, middle: (startAngle + endAngle) / 2 };
	});
	const angle = ({ agent, site }: end): number =>
		sectors[agent].startAngle + (site + 0.5) * step;

	const widths = agents.map(({ name }) => width_of(name));
	const radius_beside = (room: number): number =>
		Math.max(4 * em, Math.min(height / 2 - em, width / 2 - room));
	const largest = Math.min(radius_beside(em), 0.4 * width);
	const are_inside = widths.every(
		(width, i) => width + em / 2 < places[i] * step * (largest - em),
	);
	const radius = are_inside
		? largest
		: radius_beside(
				(Ring.distance + 1) * em + Math.min(Math.max(...widths), width / 5),
			);
	const inner = radius - (are_inside ? 2 : 1.2) * em;

	const { sites, ends } = site_names(agents, angle, step, inner, sheet);
	const half = Math.min(inner, ...ends.flat()) / 2;
	const shape = D3_shape.arc<{ startAngle: number; endAngle: number }>()
		.innerRadius(inner)
		.outerRadius(radius);
	const names = are_inside
		? agents.map(({ name }, i) =>
				inside(name, sectors[i].middle, (inner + radius) / 2, sheet),
			)
		: beside(
				agents.map(({ name }, i) => ({
					text: name,
					angle: sectors[i].middle,
					length: places[i],
				})),
				radius,
				sheet,
			);
	const path = bond_path(
		({ agent, site }) => [angle({ agent, site }), ends[agent][site]],
		(agent) => [sectors[agent].middle, half],
	);
	return {
		arcs: names.map((name, i) => ({
			...name,
			path: String(shape(sectors[i])),
		})),
		sites,
		bonds: bonds(agents).map((bond) => ({ ...bond, path: path(bond) })),
	};
}

/** An angle, and how far from the middle. */
type place = [angle: number, away: number];

/** Lines from one agent to another go by a place that each of the two has for all of its own. */
function bond_path(
	place_of: (end: end) => place,
	way_of: (agent: number) => place,
) {
	const line = D3_shape.lineRadial().curve(D3_shape.curveBundle.beta(bundling));
	const loop = D3_shape.lineRadial().curve(D3_shape.curveCardinalClosed);
	return ({ from, to }: bond): string => {
		const start = place_of(from);
		const end = place_of(to);
		const middle = (start[0] + end[0]) / 2;
		const away = Math.min(start[1], end[1]);
		if (from.agent !== to.agent)
			return String(
				line([start, way_of(from.agent), [0, 0], way_of(to.agent), end]),
			);
		if (from.site !== to.site) {
			const apart = Math.abs(start[0] - end[0]) / Math.PI;
			return String(
				line([start, [middle, away * Math.max(0.3, 0.8 - apart)], end]),
			);
		}
		return String(
			loop([
				start,
				[middle - loop_width, 0.85 * away],
				[middle, 0.75 * away],
				[middle + loop_width, 0.85 * away],
			]),
		);
	};
}

/** To each side, of a line from a site to itself. */
const loop_width = 0.08;

// Names of agents

/** Letter by letter along the arc and never upside down, or level if it is short enough. */
function inside(
	text: string,
	angle: number,
	radius: number,
	{ em, width_of }: Sheet.t,
): Omit<arc, "path"> {
	const is_left = angle > Math.PI;
	const width = width_of(text);
	const middle = Ring.point(angle, radius);
	if (width < 1.5 * em) {
		const transform = `translate(${middle.x} ${middle.y})`;
		return {
			text: { text, transform, anchor: "middle" },
			leader: "",
			is_left,
		};
	}
	// Below, the letters stand with their feet outwards and go against the clock.
	const side = middle.y > 0 ? -1 : 1;
	const feet = radius - side * baseline * em;
	let next = angle - (side * width) / 2 / radius;
	const letters = [...text].map((letter) => {
		const begin = next;
		next += (side * width_of(letter)) / radius;
		const upright = (begin + next) / 2 + (side < 0 ? Math.PI : 0);
		return { ...Ring.point(begin, feet), turn: degrees(upright) };
	});
	return {
		text: { text, transform: "", anchor: "start", letters },
		leader: "",
		is_left,
	};
}

const beside = (
	arcs: readonly Ring.arc[],
	radius: number,
	sheet: Sheet.t,
): readonly Omit<arc, "path">[] =>
	Ring.names(arcs, radius, sheet).map(({ name, leader, is_left }) => ({
		text: {
			text: name.text,
			transform: `translate(${name.x} ${name.y - baseline * sheet.em})`,
			anchor: is_left ? "end" : "start",
		},
		leader,
		is_left,
	}));

/** From the middle of a line of text down to where its letters stand, in letters. */
export const baseline = 0.35;

const degrees = (angle: number): number => (angle * 180) / Math.PI;

// Names of sites

/** Of letters that can be made out from nearby. Smaller ones would only slow the page down. */
const least_size = 0.05;

/**
 * Level if they have room side by side. Otherwise they stand like spokes, in letters as small
 * as the sites are many: whoever comes nearer can read them. Also answers how far from the
 * middle the line of each site ends.
 */
function site_names(
	agents: readonly agent[],
	angle: (end: end) => number,
	step: number,
	inner: number,
	{ em, width_of }: Sheet.t,
) {
	const longest = inner / 1.7;
	const edge = inner - em / 2;
	const size_of_spokes = Math.min(1, (0.6 * step * inner) / em);
	if (size_of_spokes < least_size)
		return {
			sites: [],
			ends: agents.map(({ sites }) => sites.map(() => edge - em / 4)),
		};
	const all = agents.flatMap(({ sites }, agent) =>
		sites.map(({ name }, site) => {
			const text = Label_places.shortened(
				name,
				longest,
				width_of,
				Label_places.in_the_middle,
			);
			const at = angle({ agent, site });
			const width = width_of(text);
			const depth = Ring.depth(at, width, em);
			const middle = Ring.point(at, edge - depth / 2);
			return { agent, site, text, at, width, depth, middle };
		}),
	);
	const is_level = all.every((one, i) => {
		const other = all[(i + 1) % all.length];
		return (
			one === other ||
			Math.abs(one.middle.x - other.middle.x) >
				(one.width + other.width) / 2 + em / 2 ||
			Math.abs(one.middle.y - other.middle.y) > 1.2 * em
		);
	});
	const size = is_level ? 1 : size_of_spokes;
	const deepest = Math.max(0, ...all.map(({ width }) => width)) * size;
	const ends = agents.map(({ sites }) => sites.map(() => 0));
	const sector = D3_shape.arc<{ at: number; end: number }>()
		.innerRadius(({ end }) => end)
		.outerRadius(inner)
		.startAngle(({ at }) => at - step / 2)
		.endAngle(({ at }) => at + step / 2);
	const sites = all.map(
		({ agent, site, text, at, width, depth, middle }): site_name => {
			const end = edge - (is_level ? depth : deepest) - em / 4;
			ends[agent][site] = end;
			const is_left = at > Math.PI;
			const name = {
				agent,
				site,
				text,
				is_left,
				sector: String(sector({ at, end })),
			};
			if (is_level)
				return {
					...name,
					...middle,
					transform: `translate(${middle.x} ${middle.y})`,
					anchor: "middle",
				};
			const { x, y } = Ring.point(at, edge);
			const turn = degrees(at) + (is_left ? 90 : -90);
			return {
				...name,
				...Ring.point(at, edge - (width * size) / 2),
				transform: `translate(${x} ${y}) rotate(${turn}) scale(${size})`,
				anchor: is_left ? "start" : "end",
			};
		},
	);
	return { sites, ends };
}

/** `{u p}`, as in a model. */
export const states_text = ({ states }: site): string =>
	states.length > 0 ? `{${states.join(" ")}}` : "";

type label = end & {
	readonly text: string;
	/** Its middle. */
	readonly x: number;
	readonly y: number;
	readonly width: number;
	readonly height: number;
};

/**
 * These sites with their states, in letters that can be read however small their names are.
 * Each stands as near to its site as the others on the same side allow.
 */
export const written_states = (
	agents: readonly agent[],
	sites: readonly site_name[],
	{ width: room, height: most, em, width_of }: Sheet.t,
): readonly label[] =>
	[false, true].flatMap((is_left) => {
		const height = 1.5 * em;
		const side = sites.filter((site) => site.is_left === is_left);
		const places = Label_places.apart(
			side.map(({ y }) => y),
			height,
			(height - most) / 2,
			(most - height) / 2,
		);
		return side.map(({ agent, site, x }, i) => {
			const known = agents[agent].sites[site];
			const text = Label_places.shortened(
				Label_places.shortened(known.name, room / 3, width_of) +
					states_text(known),
				room - 2 * em,
				width_of,
			);
			const width = width_of(text) + em;
			const farthest = (room - width) / 2;
			return {
				agent,
				site,
				text,
				x: Math.max(-farthest, Math.min(farthest, x)),
				y: places[i],
				width,
				height,
			};
		});
	});
