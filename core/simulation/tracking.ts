/**
 * What somebody wants to know of whenever it arises: patterns that stories are told
 * about, and species that are written to a file.
 */
import type * as Instantiation from "../site_graphs/instantiation.ts";
import type * as Matching_agent from "../site_graphs/matching_agent.ts";
import type * as Pattern from "../site_graphs/pattern.ts";

type tests = readonly (readonly Instantiation.test<Matching_agent.t>[])[];

export type entry = {
	/** Of the observable, or of the file. */
	readonly name: string;
	readonly patterns: readonly Pattern.id[];
	readonly tests: tests;
};

/** By pattern: the entries that it has a part in, the latest first. */
type entries = Map<Pattern.id, readonly entry[]>;

export type t = {
	/** Only in runs that keep a trace. */
	readonly tracked_patterns: entries | undefined;
	readonly tracked_species: entries;
};

export const create = (with_trace: boolean): t => ({
	tracked_patterns: with_trace ? new Map() : undefined,
	tracked_species: new Map(),
});

export const is_idle = ({ tracked_patterns, tracked_species }: t): boolean =>
	tracked_species.size === 0 &&
	(tracked_patterns === undefined || tracked_patterns.size === 0);

/** An effect that is repeated goes on with what it has begun. */
export function add(entries: entries, entry: entry): void {
	for (const pattern of new Set(entry.patterns)) {
		const known = entries.get(pattern) ?? [];
		const is_known = known.some(
			({ name, tests }) => name === entry.name && tests === entry.tests,
		);
		if (!is_known) entries.set(pattern, [entry, ...known]);
	}
}

export const remove_by_name = (entries: entries, name: string): void =>
	keep(entries, [...entries.keys()], (entry) => entry.name !== name);

/** The entries that have just these patterns, in this order. */
export const remove_by_patterns = (
	entries: entries,
	patterns: readonly Pattern.id[],
): void =>
	keep(entries, patterns, (entry) =>
		patterns.some((pattern, i) => entry.patterns[i] !== pattern),
	);

function keep(
	entries: entries,
	patterns: readonly Pattern.id[],
	is_kept: (entry: entry) => boolean,
): void {
	for (const pattern of patterns) {
		const kept = (entries.get(pattern) ?? []).filter(is_kept);
		if (kept.length > 0) entries.set(pattern, kept);
		else entries.delete(pattern);
	}
}
