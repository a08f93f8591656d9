/**
 * Steps without return: what a rule does to one agent, if no chain of such steps leads
 * from its end back to its beginning. They are read from what is reachable; a step is
 * looked at through as few sites as show that nothing undoes it.
 */
import * as Public_data from "../../api/public_data.ts";
import * as Graphs from "../../dataStructures/graphs.ts";
import * as List_util from "../../dataStructures/list_util.ts";
import * as Boolean_mvbdu from "../abstract_domains/boolean_mvbdu.ts";
import * as Views_bdu from "../abstract_domains/views_bdu.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Site_graphs from "../frontend/site_graphs.ts";
import type * as Analyzer from "./analyzer.ts";
import * as Views_domain from "./views_domain.ts";

const most_combinations = 2000;
const most_told = 20;

/** What a rule does to an agent's sites in one group. */
type move = Views_domain.move & { readonly named: readonly number[] };

/** One combination becomes another one; both are sets of one row. */
type step = readonly [before: number, after: number];

/** The rules with such steps, the last one first. */
export function steps_without_return(
	analysis: Analyzer.t,
): readonly (readonly [
	rule: Cctolva_sig.rule,
	steps: Public_data.separating_transition[1],
])[] {
	const { complex, steps, views } = analysis;
	const moves_of = ({ agents }: Cctolva_sig.change): readonly move[] =>
		agents.flatMap((agent) =>
			Views_domain.moves(views, agent).map((move) => ({
				...move,
				named: agent.named,
			})),
		);
	const moves = steps.map(({ change, is_applied }) =>
		is_applied ? moves_of(change) : [],
	);
	const by_group = new Map<number, move[]>();
	for (const move of moves.flat())
		List_util.add_to_group(by_group, move.group, move);
	const look = views_of_groups(views, by_group);
	return complex.rules
		.map((rule) => {
			const told = new Map<string, readonly [string, string]>();
			const own = [rule.id, ...steps[rule.id].releases];
			for (const move of own.flatMap((step) => moves[step]))
				for (const step of without_return(views, look, move)) {
					const [before, after] = step.map((set) => print(analysis, set));
					if (told.size < most_told)
						told.set(`${before} ${after}`, [before, after]);
				}
			return [rule, [...told.values()]] as const;
		})
		.filter(([, steps]) => steps.length > 0)
		.reverse();
}

function print({ complex, views }: Analyzer.t, set: number): string {
	const { handler } = complex;
	const [row] = Views_bdu.rows(views.sets, set);
	const type = handler.sites[row[0][0]].agent_type;
	return Public_data.print_site_graph([
		Site_graphs.with_values(handler, type, row),
	]);
}

// Through some sites of a group

/** Some sites of a group. Many moves take the same steps there. */
type view = {
	readonly steps: (move: move) => readonly step[];
	readonly has_return: (step: step) => boolean;
};

/** Answers `undefined` where there is too much to look at. */
type look = (group: number, sites: Boolean_mvbdu.list) => view | undefined;

function without_return(
	views: Views_domain.t,
	look: look,
	move: move,
): readonly step[] {
	const { sets, groups } = views;
	const group = groups[move.group];
	const changed = group.filter((site) => move.changed.sites.has(site));
	const named = group.filter((site) => move.named.includes(site));
	for (const sites of [changed, named, group]) {
		const list = Boolean_mvbdu.list(sets, sites);
		const view = look(move.group, list);
		if (view === undefined) continue;
		const steps = view.steps(move);
		const lasting = steps.filter((step) => !view.has_return(step));
		if (lasting.length === steps.length || sites === group) return lasting;
	}
	return [];
}

function steps_through(
	sets: Boolean_mvbdu.t,
	{ before, changed, after }: move,
	sites: Boolean_mvbdu.list,
): readonly step[] {
	const given = Boolean_mvbdu.keep(sets, after, sites);
	return Views_bdu.rows(sets, Boolean_mvbdu.keep(sets, before, sites))
		.map((pairs): step => {
			const row = Views_bdu.row(sets, pairs);
			return [row, Views_bdu.replace(sets, row, changed, given)];
		})
		.filter(([before, after]) => before !== after);
}

/** Looks at each group through the same sites only once. */
function views_of_groups(
	{ sets, reached }: Views_domain.t,
	moves: ReadonlyMap<number, readonly move[]>,
): look {
	const known = new Map<string, ReturnType<look>>();
	const compute: look = (group, sites) => {
		const combinations = Boolean_mvbdu.keep(sets, reached[group], sites);
		if (Views_bdu.count(sets, combinations) > most_combinations)
			return undefined;
		const places = new Map<number, number>();
		const successors: number[][] = [];
		const place = (row: number): number => {
			let place = places.get(row);
			if (place === undefined) {
				place = successors.push([]) - 1;
				places.set(row, place);
			}
			return place;
		};
		const known = new Map<string, readonly step[]>();
		const steps = (move: move): readonly step[] => {
			const before = Boolean_mvbdu.keep(sets, move.before, sites);
			const after = Boolean_mvbdu.keep(sets, move.after, sites);
			const key = `${before} ${after}`;
			let steps = known.get(key);
			if (steps === undefined) {
				steps =
					after === Boolean_mvbdu.all ? [] : steps_through(sets, move, sites);
				known.set(key, steps);
				for (const [before, after] of steps)
					successors[place(before)].push(place(after));
			}
			return steps;
		};
		for (const move of moves.get(group) ?? []) steps(move);
		const parts = Graphs.strongly_connected_parts(successors);
		return {
			steps,
			has_return: ([before, after]) =>
				parts[place(before)] === parts[place(after)],
		};
	};
	return (group, sites) => {
		const key = `${group} ${sites.id}`;
		if (!known.has(key)) known.set(key, compute(group, sites));
		return known.get(key);
	};
}
