/**
 * A snapshot as drawings look at it. Its text may be tens of megabytes long, and a person
 * looks at little of that: the agents of each species are counted at once, and all else
 * that is written of a species is read when it is shown.
 */
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Data from "../simulation/data.ts";
import type * as User_graph from "../site_graphs/user_graph.ts";

export type t = {
	readonly event: number;
	readonly time: number;
	readonly species: readonly species[];
	/** Of all species and copies together. */
	readonly parts: readonly part[];
	readonly tokens: readonly (readonly [name: string, quantity: number])[];
};

export type species = {
	readonly copies: number;
	/** How many agents one copy has. */
	readonly size: number;
	readonly parts: readonly part[];
	/** Where its agents are in the text of the snapshot. */
	readonly text: string;
	readonly from: number;
	readonly to: number;
};

/** The agents of one kind. Lists of parts have the greatest first. */
export type part = { readonly kind: string; readonly count: number };

// Reading. Names in a model have no quotes and no brackets, so marks are only what they seem

const before_species = '"snapshot_agents":[';
const after_species = '],"snapshot_tokens":';
const before_kind = '"node_type":"';
/** Behind the last agent of a species come the ends of three lists, and another species. */
const between_species = "}]]],[";

/** Takes the text just as a run has written it, without any blank. */
export function read(text: string): t {
	const start = text.indexOf(before_species) + before_species.length;
	const end = text.lastIndexOf(after_species);
	const rest: {
		readonly snapshot_event: number;
		readonly snapshot_time: number;
		readonly snapshot_tokens: t["tokens"];
	} = JSON.parse(text.slice(0, start) + text.slice(end));
	const all = new Map<string, number>();
	const species: species[] = [];
	let at = start;
	while (at < end) {
		const next = text.indexOf(between_species, at);
		const last = next === -1 ? end : next + between_species.length - 2;
		const one = read_species(text, at + 1, last - 1);
		for (const { kind, count } of one.parts)
			all.set(kind, (all.get(kind) ?? 0) + one.copies * count);
		species.push(one);
		at = last + 1;
	}
	return {
		event: rest.snapshot_event,
		time: rest.snapshot_time,
		species,
		parts: parts(all),
		tokens: rest.snapshot_tokens,
	};
}

/** `12,[[AGENT,AGENT]]` */
function read_species(text: string, start: number, to: number): species {
	const from = text.indexOf(",", start) + 1;
	const counts = new Map<string, number>();
	let size = 0;
	let at = text.indexOf(before_kind, from);
	while (at !== -1 && at < to) {
		const name = at + before_kind.length;
		const end = text.indexOf('"', name);
		const kind = text.slice(name, end);
		counts.set(kind, (counts.get(kind) ?? 0) + 1);
		size++;
		at = text.indexOf(before_kind, end);
	}
	const copies = Number(text.slice(start, from - 1));
	return { copies, size, parts: parts(counts), text, from, to };
}
export const parts = (counts: ReadonlyMap<string, number>): readonly part[] =>
	Array.from(counts, ([kind, count]) => ({ kind, count })).sort(
		(a, b) => b.count - a.count || (a.kind < b.kind ? -1 : 1),
	);

/** Whether it has agents of all these kinds. */
export const has_all = (
	{ parts }: species,
	kinds: ReadonlySet<string>,
): boolean => parts.filter(({ kind }) => kinds.has(kind)).length === kinds.size;

type written_agent = {
	readonly node_type: string;
	readonly node_id?: number;
	readonly node_sites: readonly {
		readonly site_name: string;
		readonly site_type:
			| readonly ["counter", value: number]
			| readonly [
					"port",
					{
						readonly port_links: readonly User_graph.coordinates[];
						readonly port_states: readonly string[];
					},
			  ];
	}[];
};

/** Its agents with their sites, states and bonds. */
export function complex({
	text,
	from,
	to,
}: species): User_graph.connected_component {
	const written: readonly (readonly written_agent[])[] = JSON.parse(
		text.slice(from, to),
	);
	return written.map((line) =>
		line.map(({ node_type, node_id, node_sites }) => ({
			node_type,
			node_id,
			node_sites: node_sites.map(
				({ site_name, site_type: [kind, content] }) => ({
					site_name,
					site_type:
						kind === "counter"
							? { kind: "Counter", value: content }
							: {
									kind: "Port",
									port: {
										port_links: { kind: "Links", targets: content.port_links },
										port_states: content.port_states,
									},
								},
				}),
			),
		})),
	);
}

/** All of it, for whoever writes it in another form. */
export const snapshot = (mixture: t): Data.snapshot => ({
	snapshot_event: mixture.event,
	snapshot_time: mixture.time,
	snapshot_agents: mixture.species.map((species) => [
		species.copies,
		complex(species),
	]),
	snapshot_tokens: mixture.tokens.map(([name, quantity]) => [
		name,
		Number.isSafeInteger(quantity)
			? Nbr.I64(BigInt(quantity))
			: Nbr.F(quantity),
	]),
});
