/** What the sites of an agent have to do with each other, told in as few words as possible. */
import type * as Public_data from "../../api/public_data.ts";
import * as Boolean_mvbdu from "../abstract_domains/boolean_mvbdu.ts";
import * as List_algebra from "../abstract_domains/list_algebra.ts";
import * as Views_bdu from "../abstract_domains/views_bdu.ts";
import * as Handler from "../frontend/handler.ts";
import * as Site_graphs from "../frontend/site_graphs.ts";
import * as Views_domain from "./views_domain.ts";

// Relations between sites

const most_listed = 16;
const most_lines = 50;

export function relations(
	domain: Views_domain.t,
	handler: Handler.t,
): readonly Public_data.lemma[] {
	const { sets } = domain;
	return parts(domain).flatMap((part) => {
		const lines: line[] = [];
		if (!tell(sets, part, [], lines)) return [];
		const type = handler.sites[Views_bdu.sites(sets, part)[0]].agent_type;
		const graph = (pairs: readonly Views_bdu.pair[]) => [
			Site_graphs.with_values(handler, type, pairs),
		];
		return lines.map(({ given, set }) => ({
			hyp: graph(given),
			refinement: Views_bdu.rows(sets, set).map((row) =>
				graph([...given, ...row]),
			),
		}));
	});
}

/** What some sites have to do with each other, without those that larger parts imply. */
function parts({ sets, reached }: Views_domain.t): readonly number[] {
	const by_sites = new Map<string, number>();
	for (const set of reached)
		for (const part of Views_bdu.factors(sets, set)) {
			const key = Views_bdu.sites(sets, part).join();
			const other = by_sites.get(key) ?? Boolean_mvbdu.all;
			by_sites.set(key, Boolean_mvbdu.and(sets, part, other));
		}
	const found = [...by_sites.values()]
		.map((set) => ({ set, sites: Views_bdu.sites(sets, set) }))
		.filter(({ sites }) => sites.length > 1);
	const is_implied = ({ set, sites }: (typeof found)[number]): boolean => {
		const list = Boolean_mvbdu.list(sets, sites);
		return found.some((other) => {
			if (
				other.sites.length <= sites.length ||
				!sites.every((site) => other.sites.includes(site))
			)
				return false;
			const said = Boolean_mvbdu.keep(sets, other.set, list);
			return Boolean_mvbdu.and(sets, said, set) === said;
		});
	};
	return found
		.filter((part) => !is_implied(part))
		.sort((a, b) => List_algebra.compare(a.sites, b.sites))
		.map(({ set }) => set);
}

/** With the given values, some other sites have those of the set. */
type line = { readonly given: readonly Views_bdu.pair[]; readonly set: number };

/**
 * Lists a small part. Of a larger one it tells what holds for each value of one site, the
 * one that leaves the least text. Answers false once there are too many lines.
 */
function tell(
	sets: Boolean_mvbdu.t,
	part: number,
	given: readonly Views_bdu.pair[],
	lines: line[],
): boolean {
	if (lines.length > most_lines) return false;
	if (Views_bdu.count(sets, part) <= most_listed) {
		lines.push({ given, set: part });
		return true;
	}
	let best: readonly line[] = [];
	let least = Infinity;
	for (const site of Views_bdu.sites(sets, part)) {
		const remaining = remaining_lines(sets, part, site);
		const length = text_length(sets, remaining);
		if (length >= least) continue;
		best = remaining;
		least = length;
	}
	return (
		best.every((line) =>
			tell(sets, line.set, [...given, ...line.given], lines),
		) && lines.length <= most_lines
	);
}

/** What is left to tell for each value of the site. */
function remaining_lines(
	sets: Boolean_mvbdu.t,
	part: number,
	site: number,
): readonly line[] {
	const list = Boolean_mvbdu.list(sets, [site]);
	const values = Views_bdu.values(sets, Boolean_mvbdu.keep(sets, part, list));
	return values.flatMap((value): line[] => {
		const given = [[site, value]] as const;
		const chosen = Boolean_mvbdu.and(sets, part, Views_bdu.row(sets, given));
		const rest = Boolean_mvbdu.forget(sets, chosen, list);
		/** The sites with one possible value. */
		let settled = Boolean_mvbdu.all;
		const open: line[] = [];
		for (const set of Views_bdu.factors(sets, rest)) {
			const sites = Views_bdu.sites(sets, set);
			const before = Boolean_mvbdu.keep(
				sets,
				part,
				Boolean_mvbdu.list(sets, sites),
			);
			if (Views_bdu.count(sets, set) === 1)
				settled = Boolean_mvbdu.and(sets, settled, set);
			else if (sites.length > 1 || before !== set) open.push({ given, set });
		}
		return settled === Boolean_mvbdu.all
			? open
			: [{ given, set: settled }, ...open];
	});
}

const text_length = (sets: Boolean_mvbdu.t, lines: readonly line[]): number =>
	lines.reduce(
		(sum, { set }) =>
			sum + Views_bdu.count(sets, set) * Views_bdu.sites(sets, set).length,
		0,
	);

// Single sites

/**
 * The values that each site of these types has had: of sites that have had all that the model
 * names, or of the others.
 */
export const states = (
	domain: Views_domain.t,
	handler: Handler.t,
	types: readonly number[],
	has_had_all: boolean,
): readonly Public_data.lemma[] =>
	[...types]
		.sort((a, b) => (handler.agents[a].name < handler.agents[b].name ? -1 : 1))
		.flatMap((type) =>
			handler.agents[type].sites
				.filter((site) => is_worth_telling(handler, site))
				.flatMap((site) => {
					const values = Views_domain.all_values(domain, site);
					const is_whole = values.length >= all_states(handler, site);
					if (is_whole !== has_had_all) return [];
					const graph = (said: Site_graphs.said) => [
						Site_graphs.agent(handler, type, [[site, said]]),
					];
					return {
						hyp: graph(Site_graphs.nothing),
						refinement: values.map((value) => graph(Site_graphs.value(value))),
					};
				}),
		);

/** How many a site may be expected to have: free and bound at least, if it can be bound. */
const all_states = (handler: Handler.t, site: number): number =>
	Math.max(
		handler.sites[site].kind === "Bonds" ? 2 : 1,
		Handler.values(handler, site),
	);

/** A site with states may not be meant to have bonds. */
function is_worth_telling(handler: Handler.t, site: number): boolean {
	const { kind, agent_type, name } = handler.sites[site];
	if (kind !== "Bonds") return kind === "States";
	const { states } = handler.agents[agent_type].by_name.get(name) ?? {};
	return states === undefined || Handler.partners(handler, site).length > 0;
}
