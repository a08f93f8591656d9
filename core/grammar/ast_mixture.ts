/**
 * Mixtures as they were written: the two sides of a rule that was written as one,
 * agents marked as created or removed, and the graph that the bond numbers draw.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as User_graph from "../site_graphs/user_graph.ts";
import type * as Ast from "./ast.ts";

/** Names the reverse direction of a two-way rule. */
export const reverse_label = (label: string): string => `${label}_rev`;

// Created and removed agents

/** The mixture with this mark on all its agents. */
export const marked = (mod: Ast.agent_mod, mixture: Ast.mixture): Ast.mixture =>
	mixture.map((group) =>
		group.map((agent) => (agent.kind === "Absent" ? agent : { ...agent, mod })),
	);

// The sides of a rule

/** What a rule in edit notation finds, and what it leaves behind. */
export function split_mixture(
	mixture: Ast.mixture,
): readonly [left: Ast.mixture, right: Ast.mixture] {
	// Both sides grow in step, so the same group and position mean the same agent left and right.
	// For a created A, a removed B and a plain C, left becomes absent, B, C and right becomes A,
	// absent, C.
	const left: Ast.agent[][] = [];
	const right: Ast.agent[][] = [];
	for (const group of mixture) {
		const before: Ast.agent[] = [];
		const after: Ast.agent[] = [];
		for (const agent of group) {
			if (agent.kind === "Absent") continue;
			// Fills the position on the side where the agent does not exist, and keeps the place
			// of its name.
			const nobody: Ast.agent = {
				kind: "Absent",
				range: Loc.range_of(agent.name),
			};
			const unmarked: Ast.agent = { ...agent, mod: "NoMod" };
			if (agent.mod === "Create") {
				before.push(nobody);
				after.push(unmarked);
			} else if (agent.mod === "Erase") {
				before.push(unmarked);
				after.push(nobody);
			} else {
				// The order is reversed once for both sides, so sites still correspond by index.
				// toReversed makes a copy and leaves the given mixture as it was.
				const sites = agent.sites.toReversed();
				before.push({ ...agent, sites: sites.map(site_before) });
				after.push({ ...agent, sites: sites.map(site_after) });
			}
		}
		left.push(before);
		right.push(after);
	}
	return [left, right];
}

/**
 * Has to be spread after the port's own fields, or the old modifications would survive.
 */
const unchanged = { port_int_mod: undefined, port_link_mod: undefined };

/**
 * The left side keeps the test and drops the change; site_after does the opposite. A counter
 * tested for 2 and changed by 3 gives a test for 2 with change 0 here, and no test with change 3
 * there.
 */
const site_before = (site: Ast.site<Ast.counter>): Ast.site<Ast.counter> =>
	site.kind === "Port"
		? { kind: "Port", port: { ...site.port, ...unchanged } }
		: {
				kind: "Counter",
				counter: { ...site.counter, counter_delta: Loc.annot_with_dummy(0) },
			};

function site_after(site: Ast.site<Ast.counter>): Ast.site<Ast.counter> {
	if (site.kind === "Counter")
		return {
			kind: "Counter",
			counter: { ...site.counter, counter_test: undefined },
		};
	const { port_int_mod, port_link_mod } = site.port;
	// A modification replaces the whole list of states or links; without one, the old list stays.
	// State u changed to p leaves only p. A freed link holds no place of its own, hence the dummy.
	return {
		kind: "Port",
		port: {
			...site.port,
			...unchanged,
			port_int: port_int_mod ? [port_int_mod] : site.port.port_int,
			port_link: port_link_mod
				? [link_after(port_link_mod, Loc.dummy)]
				: site.port.port_link,
		},
	};
}

/** A new bond has its own place in the text. */
export const link_after = (
	mod: Ast.link_mod,
	range: Loc.t,
): Loc.annoted<Ast.link> =>
	mod.kind === "Free"
		? [{ kind: "FREE" }, range]
		: Loc.map_annot(mod.bond, (bond) => ({
				kind: "Bond",
				bond,
				annotation: undefined,
			}));

/** Whether the left agent names every port that the right one does. */
export function no_more_site_on_right(
	left: readonly Ast.site<Ast.counter>[],
	right: readonly Ast.site<Ast.counter>[],
): boolean {
	// Counters are left out, and neither order nor repetition counts. With x and y on the left, y
	// alone on the right passes and z does not.
	const ports = (sites: readonly Ast.site<Ast.counter>[]) =>
		sites.flatMap((site) =>
			site.kind === "Port" ? [Loc.value(site.port.port_name)] : [],
		);
	const named = new Set(ports(left));
	return ports(right).every((name) => named.has(name));
}

// The graph

/** Every bond number has to stand at exactly two sites. */
export function mixture_to_user_graph(
	mixture: Ast.mixture,
): User_graph.connected_component {
	type end = {
		readonly at: User_graph.coordinates;
		readonly targets: User_graph.coordinates[];
	};
	// Bonds met at one site so far, with the list that was given to that site.
	const open = new Map<number, end>();
	// The first site of a bond receives an empty list that is filled later, when the second is
	// met, so this very array must end up in the graph and not a copy. With bond 1 at sites p and
	// q, p gets an empty list, then q is pushed into it and q gets a list with p.
	const partners = (
		bond: number,
		at: User_graph.coordinates,
	): readonly User_graph.coordinates[] => {
		const first = open.get(bond);
		if (first === undefined) {
			const targets: User_graph.coordinates[] = [];
			open.set(bond, { at, targets });
			return targets;
		}
		open.delete(bond);
		first.targets.push(at);
		return [first.at];
	};
	// Absent agents stay as undefined instead of being dropped, since coordinates are indexes of
	// group, agent and site.
	const graph = mixture.map((group, line) =>
		group.map((agent, place) =>
			agent.kind === "Absent"
				? undefined
				: {
						node_type: Loc.value(agent.name),
						node_id: undefined,
						node_sites: agent.sites.map((site, i) =>
							user_site(site, (bond) => partners(bond, [[line, place], i])),
						),
					},
		),
	);
	// Can only be checked after all groups, as a bond may close in a later one.
	Failure.assert(open.size === 0, "Every bond has two ends");
	return graph;
}

type partners = (bond: number) => readonly User_graph.coordinates[];

function user_site(
	site: Ast.site<Ast.counter>,
	partners: partners,
): User_graph.cc_site {
	// Only an equality test fixes a value; any other test, or none, gives 0.
	if (site.kind === "Counter") {
		const test = site.counter.counter_test?.[0];
		return {
			site_name: Loc.value(site.counter.counter_name),
			site_type: {
				kind: "Counter",
				value: test?.kind === "CEQ" ? test.value : 0,
			},
		};
	}
	const { port_name, port_int, port_link } = site.port;
	Failure.assert(port_link.length < 2, "A site has one link state");
	// A single entry without a name means any state and becomes undefined, whereas a port with no
	// entries gets an empty list.
	const any_state =
		port_int.length === 1 && Loc.value(port_int[0]) === undefined;
	return {
		site_name: Loc.value(port_name),
		site_type: {
			kind: "Port",
			port: {
				port_links: user_links(port_link[0]?.[0], partners),
				port_states: any_state
					? undefined
					: port_int.flatMap(([state]) => state ?? []),
			},
		},
	};
}

function user_links(
	link: Ast.link | undefined,
	partners: partners,
): User_graph.port_links {
	// partners records each call, so it must run once for each bonded site and for no other link.
	// A missing link counts as unspecified, not as free.
	switch (link?.kind) {
		case undefined:
		case "ANY":
		case "ANY_FREE":
			return { kind: "Unspecified" };
		case "SOME":
			return { kind: "Bound_somewhere" };
		case "FREE":
			return { kind: "Links", targets: [] };
		case "Bond":
			return { kind: "Links", targets: partners(link.bond) };
		case "Bond_type":
			return {
				kind: "Bound_to_type",
				site_name: Loc.value(link.site),
				agent_type: Loc.value(link.agent_type),
			};
	}
}
