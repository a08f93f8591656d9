/**
 * Patterns that many rules need, such as an enzyme that is free. Their number is a
 * factor that the activities of all these rules have in common: each rule belongs to
 * the group of one such pattern, and when that comes or goes, only the group changes.
 */
import * as List_util from "../dataStructures/list_util.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import type * as Primitives from "../terms/primitives.ts";

export type group = {
	readonly pattern: Pattern.id;
	readonly rules: readonly number[];
};

/** Telling fewer rules one by one takes no longer. */
const least_readers = 8;

export function groups(
	rules: readonly Primitives.elementary_rule[],
): readonly group[] {
	const readers = new Map<Pattern.id, number>();
	const factors = rules.map(({ connected_components: patterns }) =>
		// Of a pattern that stands there twice, the number counts squared.
		patterns.filter(
			(pattern) => patterns.indexOf(pattern) === patterns.lastIndexOf(pattern),
		),
	);
	for (const pattern of factors.flat())
		readers.set(pattern, (readers.get(pattern) ?? 0) + 1);
	const rules_of = new Map<Pattern.id, number[]>();
	factors.forEach((patterns, rule) => {
		let most = least_readers - 1;
		let shared: Pattern.id | undefined;
		for (const pattern of patterns) {
			const count = readers.get(pattern) ?? 0;
			if (count <= most) continue;
			most = count;
			shared = pattern;
		}
		if (shared !== undefined) List_util.add_to_group(rules_of, shared, rule);
	});
	return [...rules_of].map(([pattern, rules]) => ({ pattern, rules }));
}
