/**
 * A walk over a pattern, bond by bond, that can be followed in a mixture. The
 * agents of the mixture under the nodes met so far are kept in a renaming, which
 * each step extends in place; after a step that fails it is of no use any more.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Renaming from "../dataStructures/renaming.ts";
import * as Agent from "./agent.ts";
import * as Edges from "./edges.ts";
import type * as Instantiation from "./instantiation.ts";
import type * as Signature from "./signature.ts";

export type source =
	/** An agent that the walk already knows. */
	| { readonly kind: "Existing"; readonly id: number }
	/** An agent that this step introduces. */
	| { readonly kind: "Fresh"; readonly agent: Agent.t };

export type port = { readonly source: source; readonly site: number };

/** What the port must show. */
export type arrow =
	| { readonly kind: "ToNothing" }
	| { readonly kind: "ToNode"; readonly port: port }
	| { readonly kind: "ToInternal"; readonly state: number };

export type step = { readonly port: port; readonly arrow: arrow };

export type t = readonly step[];

export const existing = (id: number): source => ({ kind: "Existing", id });
export const fresh = (agent: Agent.t): source => ({ kind: "Fresh", agent });

export const id_of = (source: source): number =>
	source.kind === "Existing" ? source.id : source.agent.id;

// Following a walk in a mixture

/** Whether the site shows what the arrow says; extends the renaming. */
function dst_is_okay(
	renaming: Renaming.t,
	edges: Edges.t,
	id: number,
	site: number,
	arrow: arrow,
): boolean {
	if (arrow.kind === "ToNothing") return Edges.is_free(edges, id, site);
	if (arrow.kind === "ToInternal")
		return Edges.is_internal(edges, id, site, arrow.state);
	const { source, site: partner_site } = arrow.port;
	if (source.kind === "Existing") {
		const partner = Renaming.apply(renaming, source.id);
		return Edges.link_exists(edges, id, site, partner, partner_site);
	}
	const { agent } = source;
	const found = Edges.exists_fresh(edges, id, site, agent.type, partner_site);
	return (
		found !== undefined && Renaming.imperative_add(renaming, agent.id, found)
	);
}

/** The root is the agent under the node that a walk begins with. */
function injection_for_one_more_edge(
	root: Agent.t | undefined,
	renaming: Renaming.t,
	edges: Edges.t,
	{ port: { source, site }, arrow }: step,
): boolean {
	if (source.kind === "Existing") {
		const id = Renaming.apply(renaming, source.id);
		return dst_is_okay(renaming, edges, id, site, arrow);
	}
	return (
		root?.type === source.agent.type &&
		Renaming.imperative_add(renaming, source.agent.id, root.id) &&
		dst_is_okay(renaming, edges, root.id, site, arrow)
	);
}

/** The agents of the mixture under the nodes of the walk, if it can be followed. */
export function follow(
	navigation: t,
	root: Agent.t,
	edges: Edges.t,
): Renaming.t | undefined {
	const renaming = Renaming.empty();
	return navigation.every((step, i) =>
		injection_for_one_more_edge(
			i === 0 ? root : undefined,
			renaming,
			edges,
			step,
		),
	)
		? renaming
		: undefined;
}

/** The same walk between agents of the mixture. */
export function concretize(
	navigation: t,
	root: Agent.t,
	edges: Edges.t,
): t | undefined {
	const renaming = follow(navigation, root, edges);
	if (renaming === undefined) return undefined;
	const concrete = ({ source, site }: port): port => ({
		source: existing(Renaming.apply(renaming, id_of(source))),
		site,
	});
	return navigation.map(({ port, arrow }) => ({
		port: concrete(port),
		arrow:
			arrow.kind === "ToNode"
				? { kind: "ToNode", port: concrete(arrow.port) }
				: arrow,
	}));
}

/** Whether a step between agents of the mixture still holds. */
export function check_edge(
	edges: Edges.t,
	{ port: { source, site }, arrow }: step,
): boolean {
	const id = id_of(source);
	if (arrow.kind === "ToNothing") return Edges.is_free(edges, id, site);
	if (arrow.kind === "ToInternal")
		return Edges.is_internal(edges, id, site, arrow.state);
	const { port } = arrow;
	return Edges.link_exists(edges, id, site, id_of(port.source), port.site);
}

type end = Instantiation.site<Agent.t>;

/**
 * The agents under the nodes of a pattern that says one thing, if a site of the
 * mixture shows it. A bond is recognised from either end.
 */
export function step_matches_edge(
	{ port, arrow }: step,
	agent: Agent.t,
	site: number,
	seen: arrow,
): Renaming.t | undefined {
	const here = { agent, site };
	if (arrow.kind === "ToNode" && seen.kind === "ToNode") {
		const { source, site: partner_site } = seen.port;
		const partner = source.kind === "Fresh" ? source.agent : agent;
		const there = { agent: partner, site: partner_site };
		return (
			lay_over([port, here], [arrow.port, there]) ??
			lay_over([port, there], [arrow.port, here])
		);
	}
	const same =
		arrow.kind === "ToInternal" && seen.kind === "ToInternal"
			? arrow.state === seen.state
			: arrow.kind === seen.kind;
	return same ? lay_over([port, here]) : undefined;
}

function lay_over(
	...ends: readonly (readonly [port, end])[]
): Renaming.t | undefined {
	const renaming = Renaming.empty();
	const all_fit = ends.every(
		([{ source, site }, end]) =>
			site === end.site &&
			(source.kind === "Existing"
				? Renaming.apply(renaming, source.id) === end.agent.id
				: source.agent.type === end.agent.type &&
					Renaming.imperative_add(renaming, source.agent.id, end.agent.id)),
	);
	return all_fit ? renaming : undefined;
}

// Walks over other nodes

/**
 * Gives the nodes of a walk other numbers. Nodes that the walk introduces keep
 * theirs unless it is taken; the renaming learns them.
 */
export const rename = (navigation: t, renaming: Renaming.t): t =>
	navigation.map(({ port, arrow }) => ({
		port: { source: rename_id(renaming, port.source), site: port.site },
		arrow:
			arrow.kind === "ToNode"
				? {
						kind: "ToNode",
						port: {
							source: rename_id(renaming, arrow.port.source),
							site: arrow.port.site,
						},
					}
				: arrow,
	}));

function rename_id(renaming: Renaming.t, source: source): source {
	if (source.kind === "Existing")
		return existing(Renaming.apply(renaming, source.id));
	const { id, type } = source.agent;
	const taken = Renaming.to_list(renaming).map(([, image]) => image);
	const free = taken.includes(id) ? Math.max(...taken) + 1 : id;
	Failure.assert(
		Renaming.imperative_add(renaming, id, free),
		"Navigation.rename_id: the new number is taken",
	);
	return fresh({ id: free, type });
}

/**
 * Looks for the steps of `goals` in another walk, whatever their order there.
 * Answers how the nodes correspond and the steps that are left over; these are no
 * walk any more, as one may come before the step that introduces its agent.
 */
export function is_subnavigation(
	navigation: t,
	renaming: Renaming.t,
	goals: t,
): { readonly renaming: Renaming.t; readonly rest: t } | undefined {
	let known = renaming;
	let rest = navigation;
	for (const goal of goals) {
		let at = 0;
		let extended: Renaming.t | undefined;
		for (; at < rest.length; at++) {
			extended = compatible_point(known, rest[at], goal);
			if (extended !== undefined) break;
		}
		if (extended === undefined) return undefined;
		known = extended;
		rest = [...rest.slice(0, at).reverse(), ...rest.slice(at + 1)];
	}
	return { renaming: known, rest };
}

/** The renaming under which two steps say the same. */
function compatible_point(
	renaming: Renaming.t,
	step: step,
	goal: step,
): Renaming.t | undefined {
	const { arrow } = step;
	const known = same_port(renaming, step.port, goal.port);
	if (known === undefined || arrow.kind !== goal.arrow.kind) return undefined;
	if (arrow.kind === "ToNode" && goal.arrow.kind === "ToNode")
		return same_port(known, arrow.port, goal.arrow.port);
	if (arrow.kind === "ToInternal" && goal.arrow.kind === "ToInternal")
		return arrow.state === goal.arrow.state ? known : undefined;
	return known;
}

function same_port(
	renaming: Renaming.t,
	port: port,
	goal: port,
): Renaming.t | undefined {
	if (port.site !== goal.site) return undefined;
	const node = id_of(port.source);
	if (Renaming.mem(renaming, node))
		return Renaming.apply(renaming, node) === id_of(goal.source)
			? renaming
			: undefined;
	return port.source.kind === "Fresh" &&
		goal.source.kind === "Fresh" &&
		port.source.agent.type === goal.source.agent.type
		? Renaming.add(renaming, node, goal.source.agent.id)
		: undefined;
}

// Text

/** `type_of` knows the nodes that the walk does not introduce itself. */
export function print(
	navigation: t,
	signatures: Signature.s,
	type_of: (node: number) => number,
): string {
	const introduced = new Map<number, number>();
	const introduce = ({ source }: port): void => {
		if (source.kind === "Fresh")
			introduced.set(source.agent.id, source.agent.type);
	};
	const agent = ({ source }: port): Agent.t => {
		const id = id_of(source);
		return { id, type: introduced.get(id) ?? type_of(id) };
	};
	return navigation
		.map(({ port, arrow }) => {
			introduce(port);
			if (arrow.kind === "ToNode") introduce(arrow.port);
			const { site } = port;
			const node = agent(port);
			const before = `${print_id(signatures, port.source)} `;
			if (arrow.kind === "ToInternal")
				return (
					before + Agent.print_internal(node, signatures, site, arrow.state)
				);
			const shown =
				arrow.kind === "ToNothing"
					? Marks.link.free
					: Agent.print_site(agent(arrow.port), signatures, arrow.port.site) +
						Marks.link.of +
						print_id(signatures, arrow.port.source);
			return (
				before +
				Agent.print_site(node, signatures, site) +
				Marks.within(Marks.in_link, shown)
			);
		})
		.join(Pp.comma);
}

/** A known agent is its number, a new one has its type beside it. */
const print_id = (signatures: Signature.s, source: source): string =>
	source.kind === "Existing"
		? String(source.id)
		: Agent.print(source.agent, signatures, true);

// JSON

const incorrect_port = "Incorrect navigation port";

const port_codec: JsonUtil.codec<port> = {
	to_json: ({ source, site }) => [
		source.kind === "Existing" ? source.id : Agent.codec.to_json(source.agent),
		site,
	],
	of_json: (json) => {
		if (!Json.is_list(json) || json.length !== 2)
			return Json.refuse(incorrect_port, json);
		const [source, site] = json;
		if (typeof site !== "number") return Json.refuse(incorrect_port, json);
		return {
			source:
				typeof source === "number"
					? existing(source)
					: fresh(Agent.codec.of_json(source)),
			site,
		};
	},
};

const arrow_codec: JsonUtil.codec<arrow> = {
	to_json: (arrow) => {
		if (arrow.kind === "ToNothing") return null;
		return arrow.kind === "ToInternal"
			? arrow.state
			: port_codec.to_json(arrow.port);
	},
	of_json: (json) => {
		if (json === null) return { kind: "ToNothing" };
		return typeof json === "number"
			? { kind: "ToInternal", state: json }
			: { kind: "ToNode", port: port_codec.of_json(json) };
	},
};

export const step_codec = JsonUtil.row<step>("Incorrect navigation step", {
	port: port_codec,
	arrow: arrow_codec,
});

export const codec: JsonUtil.codec<t> = JsonUtil.list(step_codec);
