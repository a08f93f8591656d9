/**
 * What becomes of one agent, seen through a group of its sites: the combinations that it
 * may have there, and which rules lead from one to the next. Like the steps without return,
 * it is read from what is reachable.
 *
 * With macrotransitions, a step shows only the sites that matter to it. Steps that don't
 * disturb each other are then not combined with each other, and twenty sites that change
 * freely are forty combinations in place of a million.
 */
import * as List_util from "../../dataStructures/list_util.ts";
import * as Boolean_mvbdu from "../abstract_domains/boolean_mvbdu.ts";
import * as Views_bdu from "../abstract_domains/views_bdu.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import type * as Analyzer from "./analyzer.ts";
import type * as Covering_classes from "./covering_classes.ts";
import * as Views_domain from "./views_domain.ts";

/** A rule, or a mixture that the run begins with: its step in the analysis. */
type cause = number;

/** Combinations are sets of one row. */
export type t = {
	readonly type: number;
	readonly nodes: readonly number[];
	readonly edges: readonly {
		readonly from: number;
		readonly to: number;
		readonly cause: cause;
	}[];
	/** How agents appear, and how they vanish. */
	readonly creation: readonly end[];
	readonly final: readonly end[];
	/** By combination: those that show less of the same agents, but no others between. */
	readonly subframes: ReadonlyMap<number, readonly number[]>;
};

export type end = { readonly node: number; readonly cause: cause };

/** More than this nobody can look at. */
export const most_nodes = 500;

/** What a rule does to an agent, seen through a group. */
type deed = {
	readonly cause: cause;
	readonly named: readonly number[];
} & (
	| ({ readonly kind: "Change" } & Views_domain.move)
	| { readonly kind: "Creation"; readonly after: number }
	| { readonly kind: "Removal"; readonly before: number }
);

/**
 * One for each group of sites that something changes, unless another one shows them all. It
 * is `undefined` where there are too many combinations.
 */
export function all(
	analysis: Analyzer.t,
	use_macrotransitions: boolean,
): readonly (readonly [
	group: Covering_classes.group,
	system: t | undefined,
])[] {
	const { views } = analysis;
	const deeds = deeds_by_group(analysis);
	/** A site that is always the same has nothing to show. */
	const groups = views.groups.map((group) =>
		group.filter((site) => Views_domain.all_values(views, site).length > 1),
	);
	return groups.flatMap((group, i) => {
		const own = deeds.get(i) ?? [];
		const is_shown =
			group.length > 0 &&
			own.some(({ kind }) => kind === "Change") &&
			!groups.some((other, j) => is_part(group, other, j < i));
		return is_shown
			? [[group, make(analysis, i, group, own, use_macrotransitions)] as const]
			: [];
	});
}

/** Of equal groups, only later ones are parts. */
const is_part = (
	group: Covering_classes.group,
	other: Covering_classes.group,
	is_earlier: boolean,
): boolean =>
	(is_earlier ? group.length <= other.length : group.length < other.length) &&
	group.every((site) => other.includes(site));

function deeds_by_group({
	complex: { handler, rules, initial },
	steps,
	views,
}: Analyzer.t): ReadonlyMap<number, readonly deed[]> {
	const deeds = new Map<number, deed[]>();
	const groups_of_type = new Map<number, number[]>();
	views.groups.forEach(([site], group) => {
		List_util.add_to_group(
			groups_of_type,
			handler.sites[site].agent_type,
			group,
		);
	});
	const add = (cause: cause, agent: Cctolva_sig.agent): void => {
		const { type, named, left, right } = agent;
		for (const move of Views_domain.moves(views, agent))
			List_util.add_to_group(deeds, move.group, {
				kind: "Change",
				cause,
				named,
				...move,
			});
		if (left && right) return;
		for (const group of groups_of_type.get(type) ?? [])
			List_util.add_to_group(
				deeds,
				group,
				left
					? {
							kind: "Removal",
							cause,
							named,
							before: Views_domain.removed(views, agent, group),
						}
					: {
							kind: "Creation",
							cause,
							named,
							after: Views_domain.created(views, agent, group),
						},
			);
	};
	for (let cause = 0; cause < rules.length + initial.length; cause++) {
		const { change, releases, is_applied } = steps[cause];
		if (!is_applied) continue;
		for (const agent of change.agents) add(cause, agent);
		for (const release of releases)
			for (const agent of steps[release].change.agents) add(cause, agent);
	}
	return deeds;
}

function make(
	{ views, complex }: Analyzer.t,
	number: number,
	group: Covering_classes.group,
	deeds: readonly deed[],
	use_macrotransitions: boolean,
): t | undefined {
	const { sets } = views;
	const whole = Boolean_mvbdu.list(sets, group);
	const reached = Boolean_mvbdu.keep(sets, views.reached[number], whole);
	const nodes = new Set<number>();
	const node = (row: number): number => {
		const node = with_implied(sets, reached, group, row);
		nodes.add(node);
		return node;
	};
	const edges = new Map<string, t["edges"][number]>();
	const creation = new Map<string, end>();
	const final = new Map<string, end>();
	const add_end = (ends: typeof final, row: number, cause: cause): void => {
		const end = { node: node(row), cause };
		ends.set(`${cause} ${end.node}`, end);
	};
	for (const deed of deeds) {
		const { cause } = deed;
		if (deed.kind === "Creation") {
			add_end(creation, Boolean_mvbdu.keep(sets, deed.after, whole), cause);
			continue;
		}
		const sites = use_macrotransitions
			? Boolean_mvbdu.list(sets, sites_that_matter(sets, group, deed, deeds))
			: whole;
		const before = Boolean_mvbdu.keep(sets, deed.before, sites);
		if (Views_bdu.count(sets, before) > most_nodes) return undefined;
		const rows = Views_bdu.rows(sets, before).map((row) =>
			Views_bdu.row(sets, row),
		);
		if (deed.kind === "Removal")
			for (const row of rows) add_end(final, row, cause);
		else {
			const after = Boolean_mvbdu.keep(sets, deed.after, whole);
			for (const row of rows) {
				const from = node(row);
				const to = node(Views_bdu.replace(sets, from, deed.changed, after));
				if (from !== to)
					edges.set(`${cause} ${from} ${to}`, { from, to, cause });
			}
		}
		if (nodes.size > most_nodes) return undefined;
	}
	return {
		type: complex.handler.sites[group[0]].agent_type,
		nodes: [...nodes],
		edges: [...edges.values()],
		creation: [...creation.values()],
		final: [...final.values()],
		subframes: subframes(sets, [...nodes]),
	};
}

/** Adds the sites that always have one value beside those of the row. */
function with_implied(
	sets: Boolean_mvbdu.t,
	reached: number,
	group: Covering_classes.group,
	row: number,
): number {
	const fitting = Boolean_mvbdu.and(sets, reached, row);
	return group.reduce((row, site) => {
		const list = Boolean_mvbdu.list(sets, [site]);
		const values = Boolean_mvbdu.keep(sets, fitting, list);
		return Views_bdu.count(sets, values) === 1
			? Boolean_mvbdu.and(sets, row, values)
			: row;
	}, row);
}

/**
 * The sites that the deed names, and those that others change which it may hinder, or which
 * may hinder it.
 */
function sites_that_matter(
	sets: Boolean_mvbdu.t,
	group: Covering_classes.group,
	deed: deed,
	others: readonly deed[],
): Covering_classes.group {
	const sites = new Set(deed.named);
	if (deed.kind === "Change")
		for (const other of others) {
			if (other.kind !== "Change" || commute(deed, other)) continue;
			if (
				Boolean_mvbdu.and(sets, deed.before, other.before) !==
				Boolean_mvbdu.none
			)
				for (const site of other.changed.sites) sites.add(site);
		}
	return group.filter((site) => sites.has(site));
}

type change = deed & { readonly kind: "Change" };

/** Neither changes what the other one names. */
const commute = (one: change, other: change): boolean =>
	!one.named.some((site) => other.changed.sites.has(site)) &&
	!other.named.some((site) => one.changed.sites.has(site));

function subframes(
	sets: Boolean_mvbdu.t,
	nodes: readonly number[],
): t["subframes"] {
	const larger = new Map(
		nodes.map((node) => [
			node,
			new Set(
				nodes.filter(
					(other) =>
						other !== node && Boolean_mvbdu.and(sets, node, other) === node,
				),
			),
		]),
	);
	return new Map(
		[...larger].flatMap(([node, all]) => {
			const next = [...all].filter(
				(one) => ![...all].some((between) => larger.get(between)?.has(one)),
			);
			return next.length === 0 ? [] : [[node, next]];
		}),
	);
}
