/**
 * A snapshot as drawings look at it. Its text may be tens of megabytes long, and a person
 * looks at little of that: what each species consists of is counted at once, and its
 * sites and bonds are read when it is shown.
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
	readonly written: written_species;
};

/** The agents of one kind. Lists of parts have the greatest first. */
export type part = { readonly kind: string; readonly count: number };

// As it is written

type written = {
	readonly snapshot_event: number;
	readonly snapshot_time: number;
	readonly snapshot_agents: readonly (readonly [
		copies: number,
		species: written_species,
	])[];
	readonly snapshot_tokens: t["tokens"];
};

type written_species = readonly (readonly written_agent[])[];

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

/** Of a snapshot that a run has written. */
export function read(text: string): t {
	const written: written = JSON.parse(text);
	const all = new Map<string, number>();
	const species = written.snapshot_agents.map(([copies, species]) => {
		const counts = new Map<string, number>();
		let size = 0;
		for (const line of species)
			for (const { node_type } of line) {
				counts.set(node_type, (counts.get(node_type) ?? 0) + 1);
				size++;
			}
		for (const [kind, count] of counts)
			all.set(kind, (all.get(kind) ?? 0) + copies * count);
		return { copies, size, parts: parts(counts), written: species };
	});
	return {
		event: written.snapshot_event,
		time: written.snapshot_time,
		species,
		parts: parts(all),
		tokens: written.snapshot_tokens,
	};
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

/** Its agents with their sites, states and bonds. */
export const complex = ({ written }: species): User_graph.connected_component =>
	written.map((line) =>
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
