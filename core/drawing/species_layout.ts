/**
 * One species with all that can be said of it: a disc for each agent, its sites around the
 * rim, and lines between those that are bound to each other.
 */
import {
	forceCollide,
	forceLink,
	forceManyBody,
	forceSimulation,
	type SimulationLinkDatum,
} from "d3-force";
import { hierarchy, tree } from "d3-hierarchy";
import * as User_graph from "../site_graphs/user_graph.ts";
import * as Curve from "./curve.ts";
import type * as Frame from "./frame.ts";
import * as Label_places from "./label_places.ts";
import type * as Sheet from "./sheet.ts";

/**
 * A site's `x` and `y` are the middle of its label, and that middle lies on the rim of the disc.
 * `width` is the measured text plus one `em`, so half an `em` is left free at either end.
 */
export type site = Curve.point & {
	readonly width: number;
	/** `y{p}` */
	readonly text: string;
};

export type agent = Curve.point & {
	readonly kind: string;
	readonly radius: number;
	/** The radius with all that stands out of the disc. */
	readonly reach: number;
	readonly name: string;
	/** `R(l[r.L], y{p}[.])` */
	readonly full_name: string;
	readonly sites: readonly site[];
};

export type t = {
	readonly agents: readonly agent[];
	/** Lines from site to site. */
	readonly bonds: readonly string[];
	/** Around all of it. */
	readonly box: Frame.box;
	/**
	 * All sites share this height, already multiplied by `em`, so it is kept once here and not in
	 * each site.
	 */
	readonly site_height: number;
};

/** The other end of the bond of each site, by agent and site. */
type partner = { readonly agent: number; readonly site: number };

/**
 * An agent while its place is still sought. `texts` and `partners` follow the order of the node's
 * sites, so one index serves both. `x` and `y` start at 0 and are overwritten in turn by `spread`,
 * the simulation and `lay_flat`.
 */
type body = Pick<agent, "kind" | "radius" | "reach" | "name" | "full_name"> & {
	readonly texts: readonly { readonly text: string; readonly width: number }[];
	readonly partners: readonly (partner | undefined)[];
	x: number;
	y: number;
};

/**
 * Needs at least one agent, since the walk in `spread` starts from agent 0 and the box is taken
 * from the outermost agents.
 */
export function make(
	species: User_graph.connected_component,
	sheet: Pick<Sheet.t, "em" | "width_of">,
): t {
	const bodies = read(species, sheet);
	arrange(bodies, sheet.em);
	const agents = bodies.map((body): agent => {
		// The angles depend on where the partners stand, so they can only be found once `arrange`
		// has moved every body for the last time.
		const angles = site_angles(bodies, body);
		return {
			kind: body.kind,
			x: body.x,
			y: body.y,
			radius: body.radius,
			reach: body.reach,
			name: body.name,
			full_name: body.full_name,
			sites: body.texts.map((text, i) => ({
				...text,
				x: body.x + body.radius * Math.cos(angles[i]),
				y: body.y + body.radius * Math.sin(angles[i]),
			})),
		};
	});
	const bonds = bodies.flatMap(({ partners }, a) =>
		partners.flatMap((partner, s) => {
			if (partner === undefined) return [];
			// A bond is noted at both of its ends but drawn only from the lower one. If site 2 of
			// agent 0 is bound to site 0 of agent 1, the line is made at agent 0 and skipped at
			// agent 1, because 0 < 1. Within one agent the lower site number decides.
			if (partner.agent < a || (partner.agent === a && partner.site <= s))
				return [];
			const from = agents[a].sites[s];
			const to = agents[partner.agent].sites[partner.site];
			const bend = partner.agent === a ? round(agents[a], from, to) : 0;
			return [Curve.bent(from, to, bend)];
		}),
	);
	const left = Math.min(...bodies.map(({ x, reach }) => x - reach));
	const top = Math.min(...bodies.map(({ y, reach }) => y - reach));
	return {
		agents,
		bonds,
		box: {
			x: left,
			y: top,
			width: Math.max(...bodies.map(({ x, reach }) => x + reach)) - left,
			height: Math.max(...bodies.map(({ y, reach }) => y + reach)) - top,
		},
		site_height: site_height * sheet.em,
	};
}

/** How far a line from one site of an agent to another has to bend to go round it. */
function round(agent: agent, from: Curve.point, to: Curve.point): number {
	// The sign of a cross product tells on which side of the line the middle of the disc lies.
	// From (0, 0) to (2, 0) with the middle at (1, 1), 2 · 1 > 0 · 1 holds and the bend is
	// negative. A middle exactly on the line gives the positive bend.
	const is_right =
		(to.x - from.x) * (agent.y - from.y) > (to.y - from.y) * (agent.x - from.x);
	return (is_right ? -2 : 2) * agent.radius;
}

// Sizes, in letters

const site_height = 1.4;
const longest_name = 10;
const longest_site = 7;

function read(
	species: User_graph.connected_component,
	{ em, width_of }: Pick<Sheet.t, "em" | "width_of">,
): readonly body[] {
	const first_agents: number[] = [];
	let count = 0;
	for (const line of species) {
		first_agents.push(count);
		count += line.length;
	}
	const sizes = new Map<string, Pick<body, "radius" | "reach">>();
	const shortened = (text: string, most: number): string =>
		Label_places.shortened(
			text,
			most * em,
			width_of,
			Label_places.in_the_middle,
		);
	return species.flat().flatMap((node) => {
		if (node === undefined) return [];
		const name = shortened(node.node_type, longest_name);
		const texts = node.node_sites.map((site) => {
			const text = shortened(site_text(site), longest_site);
			return { text, width: width_of(text) + em };
		});
		// Agents with the same shortened texts have the same size, so the search in `size_of` runs
		// once for each such group. The line break keeps the texts apart: `a`, `bc` must not share
		// a key with `ab`, `c`.
		const key = [name, ...texts.map(({ text }) => text)].join("\n");
		let size = sizes.get(key);
		if (size === undefined) {
			size = size_of(width_of(name), texts, em);
			sizes.set(key, size);
		}
		const partners = node.node_sites.map(({ site_type }) => {
			if (site_type.kind === "Counter") return undefined;
			const { port_links } = site_type.port;
			if (port_links.kind !== "Links" || port_links.targets.length === 0)
				return undefined;
			// Only the first target counts; further ones get no line.
			const [[line, place], site] = port_links.targets[0];
			return { agent: first_agents[line] + place, site };
		});
		return [
			{
				kind: node.node_type,
				name,
				full_name: full_name(species, node),
				texts,
				partners,
				...size,
				x: 0,
				y: 0,
			},
		];
	});
}

/** In place of the numbers of its bonds stands what it is bound to. */
function full_name(
	species: User_graph.connected_component,
	agent: User_graph.cc_node,
): string {
	// The agent is printed alone, where the number of a bond would have no other end to match. So
	// each linked port is copied with the type and site name of its partner instead; counters and
	// ports without a target stay as they are.
	const node_sites = agent.node_sites.map((site): User_graph.cc_site => {
		if (site.site_type.kind === "Counter") return site;
		const { port_links, port_states } = site.site_type.port;
		if (port_links.kind !== "Links" || port_links.targets.length === 0)
			return site;
		const [[line, place], at] = port_links.targets[0];
		const partner = species[line][place];
		return {
			site_name: site.site_name,
			site_type: {
				kind: "Port",
				port: {
					port_states,
					port_links: {
						kind: "Bound_to_type",
						site_name: partner?.node_sites[at]?.site_name ?? "",
						agent_type: partner?.node_type ?? "",
					},
				},
			},
		};
	});
	return User_graph.print_cc([[{ ...agent, node_sites }]]);
}

function site_text({ site_name, site_type }: User_graph.cc_site): string {
	if (site_type.kind === "Counter") return `${site_name} ${site_type.value}`;
	// Without states only the name is left; name `y` with the state `p` gives `y p`.
	const { port_states = [] } = site_type.port;
	return [site_name, ...port_states].join(" ");
}

/** Of the equal angles between sites, each may give up so much to look at its partner. */
const most_turned = 1 / 6;

/** So large that the sites, wherever they stand, cover neither each other nor the name. */
function size_of(
	name_width: number,
	sites: readonly { readonly width: number }[],
	em: number,
): Pick<body, "radius" | "reach"> {
	const turns = 24;
	// The smallest angle that `site_angles` can leave between neighbours: each may turn towards
	// the other by a sixth of the equal angle. Four sites stand 90° apart, of which 60° are sure
	// to remain. Without sites this is infinite, but then `next` is never looked at.
	const step = ((1 - 2 * most_turned) * 2 * Math.PI) / sites.length;
	const widest = Math.max(0, ...sites.map(({ width }) => width));
	const height = site_height * em;
	// Labels count as boxes, and it is enough that they are clear of each other in one direction.
	// With `em` 10, `widest` 40 and `other` 20, they need 32.5 across or 16.5 down.
	const is_apart = (across: number, down: number, other: number): boolean =>
		Math.abs(across) >= (widest + other) / 2 + em / 4 ||
		Math.abs(down) >= height + em / 4;
	const has_room = (radius: number): boolean => {
		// The final turn of the sites is not known yet, so the radius has to do for 24 turns, 15°
		// apart.
		for (let turn = 0; turn < turns; turn++) {
			const [one, next] = [0, step].map((angle) => {
				const turned = angle + (turn / turns) * 2 * Math.PI;
				return { x: radius * Math.cos(turned), y: radius * Math.sin(turned) };
			});
			if (!is_apart(one.x, one.y, name_width)) return false;
			if (sites.length > 1 && !is_apart(next.x - one.x, next.y - one.y, widest))
				return false;
		}
		return true;
	};
	// The disc holds at least the name with half an `em` on either side: a name of 50 with `em` 10
	// starts at 30. From there it grows by quarters of an `em` until there is room.
	let radius = Math.max(1.5 * em, name_width / 2 + em / 2);
	while (!has_room(radius)) radius += em / 4;
	// Labels are centred on the rim, so half of one stands out, sideways or upwards, whichever is
	// more.
	return { radius, reach: radius + Math.max(widest / 2, height / 2) + em / 4 };
}

// Places of agents

/** Chains are stretched, rings are round, and nobody stands on anybody else. */
function arrange(bodies: readonly body[], em: number): void {
	// Two bonds between the same agents count as one neighbour, and a bond of an agent with itself
	// as none, since it can't pull anything.
	const neighbours = bodies.map(({ partners }, agent) => [
		...new Set(
			partners.flatMap((partner) =>
				partner === undefined || partner.agent === agent ? [] : partner.agent,
			),
		),
	]);
	spread(bodies, neighbours);
	const links = neighbours.flatMap((others, source) =>
		others
			.filter((target) => source < target)
			.map((target): SimulationLinkDatum<body> => ({ source, target })),
	);
	const gap = 2 * em;
	const widest = Math.max(...bodies.map(({ reach }) => reach));
	// Large species get fewer steps to limit the work: up to 150 agents 200, for 300 agents 100,
	// from 1000 on 30. The decay below is fitted to this number, so that the simulation has just
	// cooled to 0.001 at the last step.
	const steps = Math.max(30, Math.min(200, Math.floor(30_000 / bodies.length)));
	// Only the array is copied; the bodies are shared, and the simulation writes their new places
	// into them. The links start with indices, which `forceLink` replaces by the bodies before it
	// asks for distances.
	forceSimulation([...bodies])
		.force(
			"bonds",
			forceLink<body, SimulationLinkDatum<body>>(links).distance(
				({ source, target }) =>
					(source as body).radius + (target as body).radius + gap,
			),
		)
		.force(
			"distance",
			forceManyBody<body>()
				.strength(({ reach }) => -10 * reach)
				.distanceMax(12 * widest),
		)
		.force(
			"room",
			forceCollide<body>(({ reach }) => reach + gap / 4),
		)
		.alphaDecay(1 - 0.001 ** (1 / steps))
		.stop()
		.tick(steps);
	lay_flat(bodies);
}

/** From the middle outwards, as a tree that leaves out the bonds that close rings. */
function spread(
	bodies: readonly body[],
	neighbours: readonly (readonly number[])[],
): void {
	/** All agents from this one on, the farthest last, each with the one before it. */
	const walk = (first: number): ReadonlyMap<number, number> => {
		// A map can grow while its keys are walked, so it serves as the queue of a breadth-first
		// search too. The first agent points to itself.
		const seen = new Map([[first, first]]);
		for (const agent of seen.keys())
			for (const next of neighbours[agent])
				if (!seen.has(next)) seen.set(next, agent);
		return seen;
	};
	// The farthest agent from anywhere is one end of a longest path in a tree, and the farthest
	// from there is the other. For the chain 0-1-2-3-4 that gives 4, then 0, and the middle is 2.
	// With rings the middle is only a good guess.
	const end = [...walk(0).keys()].at(-1) ?? 0;
	const from_end = walk(end);
	const path = [[...from_end.keys()].at(-1) ?? 0];
	while (path[path.length - 1] !== end)
		path.push(from_end.get(path[path.length - 1]) ?? end);
	const middle = path[Math.floor(path.length / 2)];

	type node = { readonly agent: number; readonly children: node[] };
	const nodes = new Map<number, node>();
	// Agents come in the order of the walk, so the node before each is already there to take it as
	// a child.
	for (const [agent, before] of walk(middle)) {
		const node: node = { agent, children: [] };
		nodes.set(agent, node);
		if (agent !== middle) nodes.get(before)?.children.push(node);
	}
	const distance = 2 * Math.max(...bodies.map(({ reach }) => reach));
	const root = nodes.get(middle);
	if (root === undefined) return;
	// The tree's first coordinate is used as an angle and its second is ignored. Dividing by depth
	// lets agents farther out stand at smaller angles, where the circle is longer.
	const place = tree<node>()
		.size([2 * Math.PI, 1])
		.separation((a, b) => (a.parent === b.parent ? 1 : 2) / a.depth);
	for (const { data, x: angle, depth } of place(hierarchy(root))) {
		bodies[data.agent].x = depth * distance * Math.cos(angle);
		bodies[data.agent].y = depth * distance * Math.sin(angle);
	}
}

/** Sheets are wider than high. */
function lay_flat(bodies: readonly body[]): void {
	const mean = (of: (body: body) => number): number =>
		bodies.reduce((sum, body) => sum + of(body), 0) / bodies.length;
	const x = mean((body) => body.x);
	const y = mean((body) => body.y);
	const across = mean((body) => (body.x - x) ** 2);
	const down = mean((body) => (body.y - y) ** 2);
	const both = mean((body) => (body.x - x) * (body.y - y));
	// This turns the direction in which the agents are spread most onto the horizontal. For (0, 0)
	// and (0, 10), `across` is 0 and `down` 25, so the angle is -90° and the upright pair lies
	// flat.
	const angle = -Math.atan2(2 * both, across - down) / 2;
	for (const body of bodies) {
		// Both differences are taken first, since `body.x` is overwritten before `body.y` is
		// worked out.
		const [dx, dy] = [body.x - x, body.y - y];
		body.x = dx * Math.cos(angle) - dy * Math.sin(angle);
		body.y = dx * Math.sin(angle) + dy * Math.cos(angle);
	}
}

// Places of sites

/** The angle of each site: bound ones look as nearly as possible at their partners. */
function site_angles(bodies: readonly body[], body: body): readonly number[] {
	const { partners } = body;
	const step = (2 * Math.PI) / partners.length;
	// A site bound within its own agent has no direction to look in and is treated as free.
	const wanted = partners.map((partner) => {
		const other = partner && bodies[partner.agent];
		return other === undefined || other === body
			? undefined
			: Math.atan2(other.y - body.y, other.x - body.x);
	});
	const bound = [...wanted.keys()].flatMap((site) => {
		const angle = wanted[site];
		return angle === undefined ? [] : [{ site, angle }];
	});
	const free = [...wanted.keys()].filter((site) => wanted[site] === undefined);
	/** With the slots turned so that the first of them has this angle. */
	const try_turn = (turn: number) => {
		const slots = [...wanted.keys()].map((slot) => turn + slot * step);
		const given = bound.map(({ site, angle }) => {
			// 0 for a slot that points straight at the partner, 2 for the opposite one. Cosine and
			// sine make full turns between the angles harmless.
			const away = slots.map((slot) => 1 - Math.cos(angle - slot));
			const nearest = away.indexOf(Math.min(...away));
			// A slot is taken out once given away, so no two sites share one; what remains is for
			// the free sites.
			const [slot] = slots.splice(nearest, 1);
			return { site, slot, miss: Math.sin(angle - slot), cost: away[nearest] };
		});
		return { slots, given, cost: sum(given.map(({ cost }) => cost)) };
	};
	if (bound.length === 0) return try_turn(-Math.PI / 2).slots;
	const { slots, given } = bound
		.map(({ angle }) => try_turn(angle))
		.reduce((a, b) => (b.cost < a.cost ? b : a));
	// First all sites turn together by the mean miss, then each bound one by what is left, within
	// a sixth of a step. With four sites and misses 0.8 and 0, all turn by 0.4, and the remaining
	// ±0.4 is cut to about ±0.26. `size_of` relies on this limit.
	const turn = sum(given.map(({ miss }) => miss)) / given.length;
	const most = most_turned * step;
	const angles = new Array<number>(partners.length);
	for (const { site, slot, miss } of given)
		angles[site] = slot + turn + Math.max(-most, Math.min(most, miss - turn));
	free.forEach((site, i) => {
		angles[site] = slots[i] + turn;
	});
	return angles;
}

const sum = (numbers: readonly number[]): number =>
	numbers.reduce((sum, number) => sum + number, 0);
