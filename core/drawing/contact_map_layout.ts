/**
 * What can bind to what, as a ring: an arc for each kind of agent, the names of its sites
 * inside, and a line for each bond. Lines between the same two kinds run side by side.
 */
import * as D3_shape from "d3-shape";
import type * as User_graph from "../site_graphs/user_graph.ts";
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

export type site_name = end & {
	readonly text: string;
	/** Puts the text in its place, in its size. */
	readonly transform: string;
	readonly anchor: "start" | "middle" | "end";
	/** Of a letter, as a share of the page's. */
	readonly size: number;
	readonly is_bound: boolean;
};

export type t = {
	/** Everything is placed around the middle of the sheet. */
	readonly arcs: readonly (Ring.name & { readonly path: string })[];
	readonly sites: readonly site_name[];
	readonly bonds: readonly (bond & { readonly path: string })[];
};

/** How closely lines follow the way that they share with others. */
const bundling = 0.85;

export function make(agents: readonly agent[], sheet: Sheet.t): t {
	const { width, height, em, width_of } = sheet;
	const widest = Math.max(0, ...agents.map(({ name }) => width_of(name)));
	const beside = (Ring.distance + 1) * em + Math.min(widest, width / 6);
	const radius = Math.max(
		4 * em,
		Math.min(height / 2 - em, width / 2 - beside),
	);
	const inner = radius - 1.2 * em;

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

	const { sites, ends } = site_names(agents, angle, step, inner, sheet);
	const shape = D3_shape.arc<{ startAngle: number; endAngle: number }>()
		.innerRadius(inner)
		.outerRadius(radius);
	const names = Ring.names(
		agents.map(({ name }, i) => ({
			text: name,
			angle: sectors[i].middle,
			length: places[i],
		})),
		radius,
		sheet,
	);
	const line = D3_shape.lineRadial().curve(D3_shape.curveBundle.beta(bundling));
	const loop = D3_shape.lineRadial().curve(D3_shape.curveCardinalClosed);
	const path = ({ from, to }: bond): string => {
		const start: [number, number] = [angle(from), ends[from.agent][from.site]];
		const end: [number, number] = [angle(to), ends[to.agent][to.site]];
		if (from.agent === to.agent && from.site === to.site) {
			const [at, away] = start;
			const side = Math.min(step / 2, em / away);
			return String(
				loop([
					start,
					[at - side, away - 1.5 * em],
					[at, away - 2.5 * em],
					[at + side, away - 1.5 * em],
				]),
			);
		}
		const through = (agent: number): [number, number] => [
			sectors[agent].middle,
			inner / 2,
		];
		return String(
			line(
				from.agent === to.agent
					? [start, through(from.agent), end]
					: [start, through(from.agent), [0, 0], through(to.agent), end],
			),
		);
	};
	return {
		arcs: names.map((name, i) => ({
			...name,
			path: String(shape(sectors[i])),
		})),
		sites,
		bonds: bonds(agents).map((bond) => ({ ...bond, path: path(bond) })),
	};
}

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
	const longest = inner / 3;
	const edge = inner - em / 2;
	const all = agents.flatMap(({ sites }, agent) =>
		sites.map(({ name, partners }, site) => {
			const text = Label_places.shortened(name, longest, width_of);
			const at = angle({ agent, site });
			const width = width_of(text);
			const depth = Ring.depth(at, width, em);
			const middle = Ring.point(at, edge - depth / 2);
			const is_bound = partners.length > 0;
			return { agent, site, text, is_bound, at, width, depth, middle };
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
	const size = is_level ? 1 : Math.min(1, (0.6 * step * inner) / em);
	const deepest = Math.max(0, ...all.map(({ width }) => width)) * size;
	const ends = agents.map(({ sites }) => sites.map(() => 0));
	const sites = all.map(
		({ agent, site, text, is_bound, at, depth, middle }): site_name => {
			ends[agent][site] = edge - (is_level ? depth : deepest) - em / 4;
			const name = { agent, site, text, is_bound, size };
			if (is_level)
				return {
					...name,
					transform: `translate(${middle.x} ${middle.y})`,
					anchor: "middle",
				};
			const { x, y } = Ring.point(at, edge);
			const is_left = at > Math.PI;
			const turn = (at * 180) / Math.PI + (is_left ? 90 : -90);
			return {
				...name,
				transform: `translate(${x} ${y}) rotate(${turn}) scale(${size})`,
				anchor: is_left ? "start" : "end",
			};
		},
	);
	return { sites, ends };
}
